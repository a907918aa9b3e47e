#include "online/allocations.h"

#include <algorithm>
#include <google/protobuf/util/json_util.h>

namespace warfleet::online {

using soci::into;
using soci::use;

static constexpr int64_t lifeMs = 70'000;

// The guests' right to take part follows from the code that they were given. Neither is written down.
static std::string KeyOf(const std::string& joinCode) { return HashOf("guest of " + joinCode); }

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

grpc::Status AllocationsService::Create(grpc::ServerContext* context, const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(*context, [&](const std::string&) {
    constexpr int mostGuests = 8;
    constexpr size_t codeLength = 12, keyLength = 16;
    if (_isClosing) throw Refusal{grpc::StatusCode::UNAVAILABLE, "This part of the service is closing. Try again."};
    if (request->connections() < 1 || request->connections() > mostGuests) {
      throw Refusal{grpc::StatusCode::INVALID_ARGUMENT, "A match has 1 to 8 guests.", VALIDATION};
    }
    allocation->set_allocation_id(RandomId());
    allocation->set_region(_desk.settings.region);
    allocation->set_address(_address);
    allocation->set_host_connection_data(RandomBytes(keyLength));
    std::string record;
    if (!google::protobuf::util::MessageToJsonString(*allocation, &record).ok()) throw std::runtime_error("an allocation can't be written");
    const int64_t expires = Now() + lifeMs;
    const std::string code = RandomCode(codeLength), kept = HashOf(code);
    {
      const Records::Session session(_desk.records);
      *session << "INSERT INTO allocations (join_code, expires, record) VALUES (:code, :expires, :record)", use(kept), use(expires),
          use(record);
    }
    const std::string hostKey = RandomBytes(keyLength);
    _relay.Expect(allocation->allocation_id(), {hostKey, KeyOf(code), request->connections()});
    allocation->set_join_code(code);
    allocation->set_key(hostKey);
    allocation->set_connection_data(allocation->host_connection_data());
    const std::lock_guard lock(_mutex);
    _codes[allocation->allocation_id()] = kept;
  });
}

grpc::Status AllocationsService::Join(grpc::ServerContext* context, const AllocationRequest* request, Allocation* allocation) {
  return _desk.Answer(*context, [&](const std::string&) {
    constexpr size_t keyLength = 16;
    std::string record;
    const std::string kept = HashOf(request->join_code());
    const int64_t now = Now();
    const Records::Session session(_desk.records);
    *session << "SELECT record FROM allocations WHERE join_code = :code AND expires > :now", use(kept), use(now), into(record);
    if (!session->got_data()) throw Refusal{grpc::StatusCode::NOT_FOUND, "There is no match with this code."};
    if (!google::protobuf::util::JsonStringToMessage(record, allocation).ok()) throw std::runtime_error("an allocation can't be read");
    allocation->set_join_code(request->join_code());
    allocation->set_key(KeyOf(request->join_code()));
    allocation->set_connection_data(RandomBytes(keyLength));
  });
}

void AllocationsService::KeepCodes() {
  const std::vector<std::string> matches = _relay.Matches();
  std::vector<std::pair<std::string, bool>> codes;
  {
    const std::lock_guard lock(_mutex);
    std::erase_if(_codes, [&](const auto& entry) {
      const bool goesOn = std::binary_search(matches.begin(), matches.end(), entry.first);
      codes.emplace_back(entry.second, goesOn);
      return !goesOn;
    });
  }
  const int64_t expires = Now() + lifeMs;
  const Records::Session session(_desk.records);
  for (const auto& [code, goesOn] : codes) {
    if (goesOn) {
      *session << "UPDATE allocations SET expires = :expires WHERE join_code = :code", use(expires), use(code);
    } else {
      *session << "DELETE FROM allocations WHERE join_code = :code", use(code);
    }
  }
}

}  // namespace warfleet::online
