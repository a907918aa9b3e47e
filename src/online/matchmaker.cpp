#include "online/matchmaker.h"

#include <fmt/format.h>

#include "online/players.h"

namespace warfleet::online {

using soci::into;
using soci::use;

static constexpr int64_t lifeMs = 10'000, arrivalMs = 15'000, longWaitMs = 60'000;
static constexpr int64_t anyArenaAfterMs = 5'000;  // after this time without an opponent, any arena will do

// The status of waiting players from addresses with too many no-shows. They are matched last, and only with each other
// or with players who have waited for longWaitMs. The game sees them as IN_PROGRESS, like all who are waiting.
static constexpr int waitingLast = -1;

static Refusal NotFound() { return {grpc::StatusCode::NOT_FOUND, "There is no such ticket."}; }

void MatchmakerService::RememberAddress(const std::string& player, const std::string& address) {
  constexpr size_t maxPlayers = 100'000;
  const MutexLock lock(_mutex);
  if (_addresses.size() > maxPlayers) _addresses.clear();
  _addresses[player] = address;
}

void MatchmakerService::RecordNoShow(const std::string& player) {
  const MutexLock lock(_mutex);
  if (const auto address = _addresses.find(player); address != _addresses.end()) _noShows.Add(address->second, player);
}

int MatchmakerService::StatusWhileWaiting(const std::string& address) {
  return _noShows.TooManyFrom(address) ? waitingLast : Ticket::IN_PROGRESS;
}

// Replaces the ticket that the player had before.
static void InsertTicket(const Records::Session& session, const std::string& player, const Ticket& ticket, int status) {
  const int64_t now = Now();
  session.Execute(
      "INSERT INTO tickets (ticket_id, player_id, queue, map, created, expires, status, ip, port, backfill_id)"
      " VALUES (:id, :player, :queue, :map, :now, :expires, :status, '', 0, '')"
      " ON CONFLICT (player_id) DO UPDATE SET ticket_id = excluded.ticket_id, queue = excluded.queue,"
      " map = excluded.map, created = excluded.created, expires = excluded.expires,"
      " status = excluded.status, ip = excluded.ip, port = excluded.port, backfill_id = excluded.backfill_id",
      HashOf(ticket.ticket_id()), player, ticket.queue(), ticket.map(), now, now + lifeMs, status);
}

Reactor* MatchmakerService::CreateTicket(Context* context, const Ticket* request, Ticket* ticket) {
  return _desk.Answer(context, "Matchmaker.CreateTicket", [=, this](const std::string& player) {
    constexpr size_t longestQueue = 64;
    if (request->queue().size() > longestQueue) throw Invalid("A queue's name has at most 64 bytes.");

    const std::string address = _desk.ClientAddressOf(*context);
    RememberAddress(player, address);
    *ticket = *request;
    ticket->set_ticket_id(RandomId());
    InsertTicket(Records::Session(_desk.records), player, *ticket, StatusWhileWaiting(address));
  });
}

// Keeps a waiting player's ticket from expiring. Once a server is found, the time to reach it isn't extended.
static void RenewTicket(const Records::Session& session, const std::string& player, const std::string& id, int status) {
  const int64_t now = Now();
  session.Execute(
      "UPDATE tickets SET expires = :expires, status = :status"
      " WHERE ticket_id = :id AND player_id = :player AND expires > :now AND status <> :found",
      now + lifeMs, status, id, player, now, int{Ticket::FOUND});
}

struct StoredTicket {
  int status = 0, port = 0;
  std::string ip, queue;
  int64_t created = 0;
};

static StoredTicket ReadTicket(const Records::Session& session, const std::string& player, const std::string& id) {
  const int64_t now = Now();
  StoredTicket ticket;
  *session << "SELECT status, ip, port, queue, created FROM tickets"
              " WHERE ticket_id = :id AND player_id = :player AND expires > :now",
      use(id), use(player), use(now), into(ticket.status), into(ticket.ip), into(ticket.port), into(ticket.queue),
      into(ticket.created);
  if (!session->got_data()) throw NotFound();
  return ticket;
}

// Returns whether this player and another one have waited so long that a free server would have taken them both.
static bool AreServersTaken(const Records::Session& session, const StoredTicket& ticket) {
  constexpr int64_t usualWaitMs = anyArenaAfterMs + 3000;  // servers ask for players every second
  const int64_t now = Now();
  const int64_t longAgo = now - usualWaitMs;
  if (ticket.created >= longAgo) return false;

  const std::optional<int> waitingSinceThen = session.Read<int>(
      "SELECT COUNT(*) FROM tickets WHERE status = :status AND queue = :queue"
      " AND created < :longAgo AND expires > :now",
      int{Ticket::IN_PROGRESS}, ticket.queue, longAgo, now);
  return waitingSinceThen >= 2;
}

static void Describe(const Records::Session& session, const StoredTicket& stored, Ticket& ticket) {
  const bool hasServer = stored.status == Ticket::FOUND;
  ticket.set_status(hasServer ? Ticket::FOUND : Ticket::IN_PROGRESS);
  ticket.set_ip(stored.ip);
  ticket.set_port(stored.port);
  if (!hasServer && AreServersTaken(session, stored)) ticket.set_message("All servers are taken.");
}

// Waiting players ask for their ticket again and again, which also keeps it alive.
Reactor* MatchmakerService::GetTicket(Context* context, const Ticket* request, Ticket* ticket) {
  return _desk.Answer(context, "Matchmaker.GetTicket", [=, this](const std::string& player) {
    const std::string hashedId = HashOf(request->ticket_id());
    const std::string address = _desk.ClientAddressOf(*context);
    RememberAddress(player, address);
    const Records::Session session(_desk.records);
    const int status = StatusWhileWaiting(address);  // players from an address with many no-shows are matched last
    RenewTicket(session, player, hashedId, status);
    Describe(session, ReadTicket(session, player, hashedId), *ticket);
    ticket->set_ticket_id(request->ticket_id());
  });
}

Reactor* MatchmakerService::DeleteTicket(Context* context, const Ticket* request, Nothing*) {
  return _desk.Answer(context, "Matchmaker.DeleteTicket", [=, this](const std::string& player) {
    const Records::Session session(_desk.records);
    session.Execute("DELETE FROM tickets WHERE ticket_id = :id AND player_id = :player", HashOf(request->ticket_id()),
                    player);
  });
}

// Lists in `backfill` the players who are assigned to this server but haven't arrived yet.
static void ListPlayers(const Records::Session& session, const std::string& id, int64_t now, Backfill& backfill) {
  backfill.clear_players();
  const auto rows = session.ReadRows<std::string, std::string, int, double>(
      "SELECT t.ticket_id, t.player_id, t.map, COALESCE(s.value, 0) FROM tickets t"
      " LEFT JOIN scores s ON s.player_id = t.player_id WHERE t.backfill_id = :id AND t.expires > :now",
      id, now);
  for (const auto& [ticket, playerId, map, rating] : rows) {
    Ticket& player = *backfill.add_players();
    player.set_ticket_id(ticket);
    player.set_player_id(playerId);
    player.set_map(map);
    player.set_rating(static_cast<float>(rating));
  }
}

// The tickets with the given status, and also normal ones that have waited for longWaitMs. That is longer than a
// no-show can keep an opponent waiting, so players to whom this has happened are still matched with other normal
// players first.
struct Candidates {
  int status;
  const std::string& queue;
  int64_t now;
  int64_t longAgo = now - longWaitMs;
};

// Returns the part of a query that selects the candidates. The query must bind the queue's name.
static std::string From(const Candidates& candidates) {
  return fmt::format(
      " FROM tickets WHERE queue = :queue AND expires > {} AND (status = {} OR (status = {} AND created < {}))",
      candidates.now, candidates.status, int{Ticket::IN_PROGRESS}, candidates.longAgo);
}

static constexpr int anyArena = -1;

// Candidates who could play each other.
struct Group {
  int map = anyArena;
  int players = 0;
  int64_t oldest = 0;  // when the player who has waited longest began to wait
};

// Finds an arena in which enough players are waiting. If there are several, prefers the one with the longest wait.
static std::optional<Group> FindFullArena(const Records::Session& session, const Candidates& candidates, int players) {
  Group group;
  *session << "SELECT map, COUNT(*), MIN(created)" << From(candidates)
           << " GROUP BY map HAVING COUNT(*) >= :players ORDER BY MIN(created) LIMIT 1",
      use(candidates.queue), use(players), into(group.map), into(group.players), into(group.oldest);
  return session->got_data() ? std::optional(group) : std::nullopt;
}

// Returns the players who have found no opponent in their own arena for a while.
static Group FindLonely(const Records::Session& session, const Candidates& candidates) {
  const int64_t since = candidates.now - anyArenaAfterMs;
  Group lonely;
  *session << "SELECT COUNT(*), COALESCE(MIN(created), 0)" << From(candidates) << " AND created < :since",
      use(candidates.queue), use(since), into(lonely.players), into(lonely.oldest);
  return lonely;
}

// Returns the arena for the next match: usually one in which enough players are waiting. Players without an opponent in
// their own arena ("lonely") are matched with each other (anyArena), and play in the arena that costs nothing.
static std::optional<int> FindArena(const Records::Session& session, const Candidates& candidates, int players) {
  const std::optional<Group> full = FindFullArena(session, candidates, players);
  const Group lonely = FindLonely(session, candidates);
  const bool canPlayEachOther = lonely.players >= players;
  if (!full) return canPlayEachOther ? std::optional(anyArena) : std::nullopt;

  const bool beganMuchEarlier = lonely.players > 0 && lonely.oldest + anyArenaAfterMs < full->oldest;
  if (!beganMuchEarlier) return full->map;
  // After a long wait, even a single lonely player gets a turn, against whoever has waited longest elsewhere.
  const bool hasWaitedLong = lonely.oldest < candidates.longAgo;
  return canPlayEachOther || hasWaitedLong ? anyArena : full->map;
}

// Returns the arena of the players who are already on the server or on their way, or nullopt if there are none.
static std::optional<int> ArenaInUse(const Backfill& request, const Backfill& assigned) {
  if (request.has_map()) return request.map();
  if (assigned.players_size() > 0) return assigned.players(0).map();
  return std::nullopt;
}

// Returns the tickets that have waited longest for this arena, or in all arenas if `map` is anyArena.
static std::vector<std::string> FindTickets(const Records::Session& session, const Candidates& candidates, int map,
                                            int count) {
  const std::string andInArena = map == anyArena ? "" : " AND map = " + std::to_string(map);
  const auto rows = session.ReadRows<std::string>(
      "SELECT ticket_id" + From(candidates) + andInArena + " ORDER BY created LIMIT :count", candidates.queue, count);
  std::vector<std::string> tickets;
  for (const auto& [ticket] : rows) tickets.push_back(ticket);
  return tickets;
}

// Returns the tickets of the players who should come to a server. `map` is the arena if others are already there; then,
// those with the status waitingLast have to wait. Otherwise, they get their turn if nobody else can be matched.
static std::vector<std::string> ChoosePlayers(const Records::Session& session, const std::string& queue,
                                              std::optional<int> map, int count, int64_t now) {
  for (const int status : {int{Ticket::IN_PROGRESS}, waitingLast}) {
    const Candidates candidates{status, queue, now};
    if (!map) map = FindArena(session, candidates, count);
    if (map) return FindTickets(session, candidates, *map, count);
  }
  return {};
}

// Sends the players to the server, except those whom another server has taken in the meantime.
static void Assign(const Records::Session& session, const std::vector<std::string>& tickets, const Backfill& server,
                   int64_t now) {
  const int found = Ticket::FOUND;
  for (const std::string& ticket : tickets) {
    session.Execute(
        "UPDATE tickets SET status = :found, ip = :ip, port = :port, backfill_id = :backfill, expires = :expires"
        " WHERE ticket_id = :id AND status <> :sameFound",
        found, server.ip(), server.port(), server.backfill_id(), now + arrivalMs, ticket, found);
  }
}

// Removes the tickets of players who have arrived at the server or are overdue, and records the no-shows.
void MatchmakerService::UpdateArrivals(const Records::Session& session, const Backfill& request, int64_t now) {
  const std::string& id = request.backfill_id();
  for (const std::string& ticket : request.arrived())
    session.Execute("DELETE FROM tickets WHERE ticket_id = :ticket AND backfill_id = :id", ticket, id);
  for (const std::string& player : request.absent()) RecordNoShow(player);

  const auto late = session.ReadRows<std::string>(
      "DELETE FROM tickets WHERE backfill_id = :id AND expires <= :now RETURNING player_id", id, now);
  for (const auto& [player] : late) RecordNoShow(player);
}

// Fills the server's remaining room with waiting players, and adds them to the list of those who are on their way.
static void CallPlayers(const Records::Session& session, const Backfill& request, int64_t now, Backfill& assigned) {
  if (assigned.players_size() >= request.room()) return;
  const int missing = request.room() - assigned.players_size();
  const std::optional<int> map = ArenaInUse(request, assigned);
  Assign(session, ChoosePlayers(session, request.queue(), map, missing, now), request, now);
  ListPlayers(session, request.backfill_id(), now, assigned);
}

static void CheckKey(const Backfill& request, const std::string& key) {
  if (key.empty() || HashOf(request.servers_key()) != HashOf(key))  // hashed, so that timing doesn't reveal the key
    throw Refusal{grpc::StatusCode::PERMISSION_DENIED, "Only the operators' servers may do that.", NOT_PERMITTED};
}

// A server reports arrivals and the match that was played, and receives the players who are on their way. It needs no
// account, because that could expire while the server runs for weeks.
Reactor* MatchmakerService::ApproveBackfill(Context* context, const Backfill* request, Backfill* backfill) {
  return _desk.AnswerAnyone(context, "Matchmaker.ApproveBackfill", [=, this] {
    CheckKey(*request, _desk.settings.serversKey);
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    UpdateArrivals(session, *request, now);
    const bool hasPlayedMatch = request->played_size() == 2;
    if (hasPlayedMatch)
      CountMatch(session, request->backfill_id(), {request->played(0), request->played(1)},
                 _desk.settings.matchCountsAfterInS, request->won());
    ListPlayers(session, request->backfill_id(), now, *backfill);
    CallPlayers(session, *request, now, *backfill);
  });
}

}  // namespace warfleet::online
