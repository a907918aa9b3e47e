#include "online/matchmaker.h"

#include "online/players.h"

namespace warfleet::online {

using soci::into;
using soci::use;

static constexpr int64_t lifeMs = 10'000, arrivalMs = 15'000, longWaitMs = 60'000;
static constexpr int64_t anyArenaAfterMs = 5'000;  // after this time without an opponent, any arena will do

// The status of tickets from addresses with too many no-shows. These players are matched last, and only with each other
// or with players who have waited for longWaitMs. The game sees them as IN_PROGRESS (0), like all who are waiting.
static constexpr int lowPriority = -1;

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

Reactor* MatchmakerService::CreateTicket(Context* context, const Ticket* request, Ticket* ticket) {
  return _desk.Answer(context, "Matchmaker.CreateTicket", [=, this](const std::string& player) {
    constexpr size_t longestQueue = 64;
    if (request->queue().size() > longestQueue)
      throw Refusal{grpc::StatusCode::INVALID_ARGUMENT, "A queue's name has at most 64 bytes.", VALIDATION};

    const std::string id = RandomId();
    const std::string hashedId = HashOf(id);
    const int64_t now = Now();
    const int64_t expires = now + lifeMs;
    const int map = request->map();
    const std::string address = _desk.ClientAddressOf(*context);
    RememberAddress(player, address);
    const int status = _noShows.TooManyFrom(address) ? lowPriority : Ticket::IN_PROGRESS;
    const Records::Session session(_desk.records);
    *session << "INSERT INTO tickets"
                " (ticket_id, player_id, queue, map, created, expires, status, ip, port, backfill_id)"
                " VALUES (:id, :player, :queue, :map, :now, :expires, :status, '', 0, '')"
                " ON CONFLICT (player_id) DO UPDATE SET ticket_id = excluded.ticket_id, queue = excluded.queue,"
                " map = excluded.map, created = excluded.created, expires = excluded.expires,"
                " status = excluded.status, ip = excluded.ip, port = excluded.port,"
                " backfill_id = excluded.backfill_id",
        use(hashedId), use(player), use(request->queue()), use(map), use(now), use(expires), use(status);

    *ticket = *request;
    ticket->set_ticket_id(id);
  });
}

// Returns whether all servers seem to be in use. A free server asks for players every second, and takes any two who
// have waited for anyArenaAfterMs, so no two would wait for much longer. `ticket` must be one of them.
static bool AreServersTaken(soci::session& session, const std::string& ticket, int64_t now) {
  constexpr int64_t serverDelayMs = 3000;
  const int64_t createdBefore = now - anyArenaAfterMs - serverDelayMs;
  int waiting = 0;
  session << "SELECT COUNT(*) FROM tickets WHERE status = " << Ticket::IN_PROGRESS
          << " AND created < :before AND expires > :now"
             // If this ticket is newer, the inner query finds no queue, and nothing is counted.
             " AND queue = (SELECT queue FROM tickets WHERE ticket_id = :id AND created < :sameBefore)",
      use(createdBefore), use(now), use(ticket), use(createdBefore), into(waiting);
  return waiting >= 2;
}

Reactor* MatchmakerService::GetTicket(Context* context, const Ticket* request, Ticket* ticket) {
  return _desk.Answer(context, "Matchmaker.GetTicket", [=, this](const std::string& player) {
    const std::string hashedId = HashOf(request->ticket_id());
    const int64_t now = Now();
    const int64_t expires = now + lifeMs;
    const std::string address = _desk.ClientAddressOf(*context);
    RememberAddress(player, address);
    const int statusWhileWaiting = _noShows.TooManyFrom(address) ? lowPriority : Ticket::IN_PROGRESS;
    const Records::Session session(_desk.records);
    // Renews the ticket and its priority until a server is found. The time to reach that server isn't extended.
    *session << "UPDATE tickets SET expires = :expires, status = :status"
                " WHERE ticket_id = :id AND player_id = :player AND expires > :now AND status <> "
             << Ticket::FOUND,
        use(expires), use(statusWhileWaiting), use(hashedId), use(player), use(now);

    int status = 0, port = 0;
    std::string ip;
    *session << "SELECT status, ip, port FROM tickets WHERE ticket_id = :id AND player_id = :player AND expires > :now",
        use(hashedId), use(player), use(now), into(status), into(ip), into(port);
    if (!session->got_data()) throw NotFound();

    const bool hasServer = status == Ticket::FOUND;
    ticket->set_ticket_id(request->ticket_id());
    ticket->set_status(hasServer ? Ticket::FOUND : Ticket::IN_PROGRESS);
    ticket->set_ip(ip);
    ticket->set_port(port);
    if (!hasServer && AreServersTaken(*session, hashedId, now)) ticket->set_message("All servers are taken.");
  });
}

Reactor* MatchmakerService::DeleteTicket(Context* context, const Ticket* request, Nothing*) {
  return _desk.Answer(context, "Matchmaker.DeleteTicket", [=, this](const std::string& player) {
    const std::string hashedId = HashOf(request->ticket_id());
    const Records::Session session(_desk.records);
    *session << "DELETE FROM tickets WHERE ticket_id = :id AND player_id = :player", use(hashedId), use(player);
  });
}

// Replaces the list in `backfill` with the players who are assigned to this server now but haven't arrived yet.
static void UpdatePlayers(soci::session& session, const std::string& id, int64_t now, Backfill& backfill) {
  backfill.clear_players();
  std::string ticket, playerId;
  int map = 0;
  double rating = 0;
  soci::statement statement =
      (session.prepare
           << "SELECT t.ticket_id, t.player_id, t.map, COALESCE(s.value, 0) FROM tickets t LEFT JOIN scores "
              "s ON s.player_id = t.player_id WHERE t.backfill_id = :id AND t.expires > :now",
       use(id), use(now), into(ticket), into(playerId), into(map), into(rating));
  statement.execute();
  while (statement.fetch()) {
    Ticket& player = *backfill.add_players();
    player.set_ticket_id(ticket);
    player.set_player_id(playerId);
    player.set_map(map);
    player.set_rating(static_cast<float>(rating));
  }
}

// The tickets with the given status, and all normal ones that have waited for longWaitMs. A low-priority player can't
// hold up an opponent on a server for that long, so players who were held up are still matched with each other first.
struct Candidates {
  int status;
  const std::string& queue;
  int64_t now;
  int64_t longAgo = now - longWaitMs;
};
static const std::string fromCandidates =  // 0 is Ticket::IN_PROGRESS
    " FROM tickets WHERE (status = :status OR (status = 0 AND created < :longAgo))"
    " AND queue = :queue AND expires > :now";

static constexpr int anyArena = -1;

// Candidates who could play each other.
struct Group {
  int map = anyArena;
  int players = 0;
  int64_t oldest = 0;  // when the one who has waited longest began to wait
};

// Returns the players of the arena in which enough of them are waiting; if there are several, the one with the longest
// wait.
static std::optional<Group> FindFullArena(soci::session& session, const Candidates& candidates, int players) {
  const auto& [status, queue, now, longAgo] = candidates;
  Group group;
  session << "SELECT map, COUNT(*), MIN(created)" + fromCandidates +
                 " GROUP BY map HAVING COUNT(*) >= :players ORDER BY MIN(created) LIMIT 1",
      use(status), use(longAgo), use(queue), use(now), use(players), into(group.map), into(group.players),
      into(group.oldest);
  return session.got_data() ? std::optional(group) : std::nullopt;
}

// Returns the players who have found no opponent in their own arena for a while.
static Group FindLonely(soci::session& session, const Candidates& candidates) {
  const auto& [status, queue, now, longAgo] = candidates;
  const int64_t since = now - anyArenaAfterMs;
  Group lonely;
  session << "SELECT COUNT(*), COALESCE(MIN(created), 0)" + fromCandidates + " AND created < :since", use(status),
      use(longAgo), use(queue), use(now), use(since), into(lonely.players), into(lonely.oldest);
  return lonely;
}

// Returns the arena for the next match: usually one in which enough players are waiting. Players without an opponent in
// their own arena ("lonely") are matched with each other (anyArena), and play in the arena that costs nothing.
static std::optional<int> FindArena(soci::session& session, const Candidates& candidates, int players) {
  const std::optional<Group> full = FindFullArena(session, candidates, players);
  const Group lonely = FindLonely(session, candidates);
  const bool canPlayEachOther = lonely.players >= players;
  if (!full) return canPlayEachOther ? std::optional(anyArena) : std::nullopt;

  // The full arena goes first, unless a lonely player began to wait much earlier.
  const bool beganMuchEarlier = lonely.players > 0 && lonely.oldest + anyArenaAfterMs < full->oldest;
  if (!beganMuchEarlier) return full->map;

  // After a long wait, even a single one gets a turn, against whoever has waited longest elsewhere.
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
static std::vector<std::string> FindTickets(soci::session& session, const Candidates& candidates, int map, int count) {
  const auto& [status, queue, now, longAgo] = candidates;
  const std::string andInArena = map == anyArena ? "" : " AND map = " + std::to_string(map);
  std::vector<std::string> tickets;
  std::string id;
  soci::statement statement =
      (session.prepare << "SELECT ticket_id" << fromCandidates << andInArena << " ORDER BY created LIMIT :count",
       use(status), use(longAgo), use(queue), use(now),  // for fromCandidates
       use(count), into(id));
  statement.execute();
  while (statement.fetch()) tickets.push_back(id);
  return tickets;
}

// Returns the tickets of the players who should come to a server. Unless others are there already, who determine the
// arena (`map`), low-priority players get their turn if nobody else can be matched.
static std::vector<std::string> ChoosePlayers(soci::session& session, const std::string& queue, std::optional<int> map,
                                              int count, int64_t now) {
  for (const int status : {int{Ticket::IN_PROGRESS}, lowPriority}) {
    const Candidates candidates{status, queue, now};
    if (!map) map = FindArena(session, candidates, count);
    if (map) return FindTickets(session, candidates, *map, count);
  }
  return {};
}

// Sends the players to the server, except those whom another server has taken in the meantime.
static void Assign(soci::session& session, const std::vector<std::string>& tickets, const Backfill& server,
                   int64_t now) {
  const int64_t expires = now + arrivalMs;  // by then, the player must have arrived
  const int port = server.port();
  for (const std::string& ticket : tickets) {
    session << "UPDATE tickets SET status = " << Ticket::FOUND
            << ", ip = :ip, port = :port, backfill_id = :backfill, expires = :expires"
               " WHERE ticket_id = :id AND status <> "
            << Ticket::FOUND,
        use(server.ip()), use(port), use(server.backfill_id()), use(expires), use(ticket);
  }
}

// Removes the tickets of players who have arrived at the server or are overdue, and records the no-shows.
void MatchmakerService::UpdateArrivals(soci::session& session, const Backfill& request, int64_t now) {
  for (const std::string& ticket : request.arrived()) {
    session << "DELETE FROM tickets WHERE ticket_id = :id AND backfill_id = :backfill", use(ticket),
        use(request.backfill_id());
  }
  for (const std::string& player : request.absent()) RecordNoShow(player);

  std::string late;
  soci::statement overdue =
      (session.prepare << "DELETE FROM tickets WHERE backfill_id = :id AND expires <= :now RETURNING player_id",
       use(request.backfill_id()), use(now), into(late));
  overdue.execute();
  while (overdue.fetch()) RecordNoShow(late);
}

// A server reports arrivals and the match that was played, and receives the players who are on their way.
Reactor* MatchmakerService::ApproveBackfill(Context* context, const Backfill* request, Backfill* backfill) {
  // Needs no account: a server's account could expire while the server runs for weeks.
  return _desk.AnswerAnyone(context, "Matchmaker.ApproveBackfill", [=, this] {
    const std::string& key = _desk.settings.serversKey;
    if (key.empty() || HashOf(request->servers_key()) != HashOf(key))  // hashed, so that timing doesn't reveal it
      throw Refusal{grpc::StatusCode::PERMISSION_DENIED, "Only the operators' servers may do that.", NOT_PERMITTED};

    const int64_t now = Now();
    const Records::Session session(_desk.records);
    UpdateArrivals(*session, *request, now);
    if (request->played_size() == 2) {
      CountMatch(session, request->backfill_id(), {request->played(0), request->played(1)},
                 _desk.settings.matchCountsAfterInS, request->won());
    }

    UpdatePlayers(*session, request->backfill_id(), now, *backfill);
    const int missing = request->room() - backfill->players_size();
    if (missing <= 0) return;

    const std::optional<int> map = ArenaInUse(*request, *backfill);
    const std::vector<std::string> tickets = ChoosePlayers(*session, request->queue(), map, missing, now);
    Assign(*session, tickets, *request, now);
    UpdatePlayers(*session, request->backfill_id(), now, *backfill);  // adds those who have just been assigned
  });
}

}  // namespace warfleet::online
