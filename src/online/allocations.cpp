#include "online/allocations.h"

#include <google/protobuf/util/json_util.h>

namespace warfleet::online {

using soci::into;
using soci::use;

static constexpr int64_t lifeMs = 70'000, presenceMs = 30'000;

// The guests' right to take part follows from the code that they were given, and so does the match's name. Neither code
// nor keys are written down: the record has their hashes in the places of the keys.
static std::string KeyOf(const std::string& joinCode) { return HashOf("guest of " + joinCode); }
static std::string NameOf(const std::string& joinCode) { return IdOf(BytesOf("match of " + joinCode)); }

static std::string TextOf(const Allocation& allocation) {
  std::string text;
  if (!google::protobuf::util::MessageToJsonString(allocation, &text).ok())
    throw std::runtime_error("an allocation can't be written");
  return text;
}

// None that has expired.
static std::optional<Allocation> ReadAllocation(const Records::Session& session, const std::string& id,
                                                std::string& record) {
  const int64_t now = Now();
  *session << "SELECT record FROM allocations WHERE join_code = :id AND expires > :now", use(id), use(now),
      into(record);
  if (!session->got_data()) return std::nullopt;
  google::protobuf::util::JsonParseOptions options;
  options.ignore_unknown_fields = true;  // of a newer process beside this one
  Allocation allocation;
  if (!google::protobuf::util::JsonStringToMessage(record, &allocation, options).ok())
    throw std::runtime_error("an allocation can't be read");
  return allocation;
}

static void AddOthers(const Records::Session& session, Allocation& allocation) {
  constexpr int most = 8;
  const int64_t now = Now();
  const std::string carrier = allocation.address();
  std::string address;
  soci::statement others =
      (session->prepare
           << "SELECT address FROM processes WHERE expires > :now AND address <> :carrier ORDER BY address",
       use(now), use(carrier), into(address));
  others.execute();
  while (others.fetch() && allocation.others_size() < most) allocation.add_others(address);
}

grpc::Status AllocationsService::ListRegions(grpc::ServerContext* context, const Nothing*, Regions* regions) {
  return _desk.AnswerAll(*context, [&] {
    const auto add = [&](const std::string& name, const std::string& address) {
      Region& region = *regions->add_regions();
      region.set_name(name);
      region.set_address(address);
    };
    add(_desk.settings.region, _address);
    for (const auto& [name, address] : _desk.settings.otherRegions) add(name, address);
  });
}

grpc::Status AllocationsService::Create(grpc::ServerContext* context, const AllocationRequest* request,
                                        Allocation* allocation) {
  return _desk.Answer(*context, [&](const std::string&) {
    constexpr int mostGuests = 8;
    constexpr size_t codeLength = 12, keyLength = 16;
    if (_isClosing) throw Refusal{grpc::StatusCode::UNAVAILABLE, "This part of the service is closing. Try again."};
    if (request->connections() < 1 || request->connections() > mostGuests) {
      throw Refusal{grpc::StatusCode::INVALID_ARGUMENT, "A match has 1 to 8 guests.", VALIDATION};
    }
    const std::string code = RandomCode(codeLength), hostKey = RandomBytes(keyLength), id = NameOf(code);
    allocation->set_allocation_id(id);
    allocation->set_region(_desk.settings.region);
    allocation->set_address(_address);
    allocation->set_host_connection_data(RandomBytes(keyLength));
    Allocation kept = *allocation;
    kept.set_key(HashOf(hostKey));
    kept.set_connection_data(HashOf(KeyOf(code)));
    kept.set_guests(request->connections());
    const std::string record = TextOf(kept);
    const int64_t expires = Now() + lifeMs;
    const Records::Session session(_desk.records);
    *session << "INSERT INTO allocations (join_code, expires, record) VALUES (:id, :expires, :record)", use(id),
        use(expires), use(record);
    allocation->set_join_code(code);
    allocation->set_key(hostKey);
    allocation->set_connection_data(allocation->host_connection_data());
    AddOthers(session, *allocation);
  });
}

grpc::Status AllocationsService::Join(grpc::ServerContext* context, const AllocationRequest* request,
                                      Allocation* allocation) {
  return _desk.Answer(*context, [&](const std::string&) {
    constexpr size_t keyLength = 16;
    std::string record;
    const Records::Session session(_desk.records);
    const std::optional<Allocation> kept = ReadAllocation(session, NameOf(request->join_code()), record);
    if (!kept) throw Refusal{grpc::StatusCode::NOT_FOUND, "There is no match with this code."};
    *allocation = *kept;
    allocation->set_join_code(request->join_code());
    allocation->set_key(KeyOf(request->join_code()));
    allocation->set_connection_data(RandomBytes(keyLength));
    AddOthers(session, *allocation);
  });
}

// A match is where its host is. He moves it when its process has gone; whoever comes here too early or too late is told
// where it is.
IGuestList::Entry AllocationsService::Find(const Frame::Open& who, const std::string& from) {
  try {
    _desk.CheckAddress(from);
    std::string record;
    const std::string id = who.allocation_id(), hash = HashOf(who.key());
    const Records::Session session(_desk.records);
    std::optional<Allocation> kept = ReadAllocation(session, id, record);
    if (!kept || (hash != kept->key() && hash != kept->connection_data())) return {};
    const bool isHost = hash == kept->key();
    if (kept->address() != _address && isHost && who.gone() == kept->address() && !_isClosing) {
      kept->set_address(_address);
      const std::string moved = TextOf(*kept);
      soci::statement move =
          (session->prepare << "UPDATE allocations SET record = :moved WHERE join_code = :id AND record = :record",
           use(moved), use(id), use(record));
      move.execute(true);
      if (move.get_affected_rows() == 0) throw std::runtime_error("a match is being moved");
      Log("A match goes on here whose process has gone.");
    }
    if (kept->address() != _address) return {Role::Elsewhere, 0, kept->address()};
    return {isHost ? Role::Host : Role::Guest, kept->guests(), {}};
  } catch (const soci::soci_error& error) {
    Log("The database: " + error.get_error_message());
    throw;
  }
}

void AllocationsService::Remove(const std::string& allocationId) {
  std::string record;
  const Records::Session session(_desk.records);
  const std::optional<Allocation> kept = ReadAllocation(session, allocationId, record);
  if (kept && kept->address() == _address)
    *session << "DELETE FROM allocations WHERE join_code = :id AND record = :record", use(allocationId), use(record);
}

void AllocationsService::Keep(const std::vector<std::string>& matches) {
  const int64_t expires = Now() + lifeMs, presence = Now() + presenceMs;
  const Records::Session session(_desk.records);
  for (const std::string& id : matches)
    *session << "UPDATE allocations SET expires = :expires WHERE join_code = :id", use(expires), use(id);
  if (_address.empty() || _isClosing) return;
  *session << "INSERT INTO processes (address, expires) VALUES (:address, :expires) ON CONFLICT (address) DO UPDATE "
              "SET expires = excluded.expires",
      use(_address), use(presence);
}

}  // namespace warfleet::online
