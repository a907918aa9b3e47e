#include "network/service/own_relay.h"

#include <sys/random.h>

#include "network/meeting/connection_methods.h"
#include "network/meeting/connection_status.h"
#include "network/service/link.h"

namespace warfleet::network {

static constexpr const char* onlyMatch = "direct";
static std::vector<std::jthread> s_closing;  // the main thread's own

static std::string RandomKey() {
  std::string key(16, '\0');
  if (::getrandom(key.data(), key.size(), 0) != static_cast<ssize_t>(key.size()))
    throw std::runtime_error("there are no random numbers");
  return key;
}

constexpr int MostOfOneAddress = 6;  // a stranger does not stand in everybody's way

OwnRelay::OwnRelay(const Route& route)
    : _hostKey(RandomKey()), _relay(*this, {.linksPerAddress = MostOfOneAddress, .proxy = route.proxy}) {
  int port = 0;
  grpc::ServerBuilder builder;
  builder.AddChannelArgument(GRPC_ARG_ALLOW_REUSEPORT, 0);  // another game's port is taken
  // Of a little it makes a lot, and strangers may send it.
  builder.AddChannelArgument(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);
  constexpr int second = 1000;
  builder.AddChannelArgument(GRPC_ARG_HTTP2_MIN_RECV_PING_INTERVAL_WITHOUT_DATA_MS,
                             second);  // guests ask often while all is still
  builder.SetMaxReceiveMessageSize(static_cast<int>(2 * Link::LongestMessage));
  builder.AddListeningPort(route.address + ":" + std::to_string(route.port), grpc::InsecureServerCredentials(), &port);
  builder.RegisterService(&_relay);
  _server = builder.BuildAndStart();
  if (!_server || port == 0)
    throw Disconnected({ConnectStatus::StartHostFailed},
                       "cannot listen at " + route.address + ":" + std::to_string(route.port));
}

online::IGuestList::Entry OwnRelay::Find(const online::Frame::Open& who, const std::string&) {
  if (who.allocation_id() != onlyMatch) return {};
  constexpr int mostCallers = 16;  // the host decides who of them may play
  if (who.key() == _hostKey) return {Role::Host, mostCallers, {}};
  return {who.key().empty() ? Role::Guest : Role::None, mostCallers, {}};
}

online::Frame::Open OwnRelay::Hello(const std::string& key) {
  online::Frame::Open open;
  open.set_allocation_id(onlyMatch);
  open.set_key(key);
  return open;
}

void OwnRelay::CloseLater(std::unique_ptr<OwnRelay> relay) {
  s_closing.emplace_back([relay = std::move(relay)] {
    relay->_server->Shutdown(std::chrono::system_clock::now() + std::chrono::seconds(1));
  });
}

void OwnRelay::FinishAll() { s_closing.clear(); }

}  // namespace warfleet::network
