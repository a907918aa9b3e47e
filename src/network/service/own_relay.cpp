#include "network/service/own_relay.h"

#include <sys/random.h>

#include "network/meeting/connection_methods.h"
#include "network/meeting/connection_status.h"
#include "network/service/link.h"

namespace warfleet::network {

static constexpr const char* directMatchId = "direct";
static std::vector<std::jthread> s_closing;  // used only on the main thread

static std::string RandomKey() {
  std::string key(16, '\0');
  if (::getrandom(key.data(), key.size(), 0) != static_cast<ssize_t>(key.size()))
    throw std::runtime_error("the system provides no random numbers");
  return key;
}

constexpr int maxLinksPerAddress = 6;  // so that one stranger can't keep everyone else out

static void SetLimits(grpc::ServerBuilder& builder) {
  constexpr int second = 1000;
  builder.AddChannelArgument(GRPC_ARG_ALLOW_REUSEPORT, 0);  // fail if another game uses the port
  // Strangers can connect, and a small compressed message could expand and fill the memory.
  builder.AddChannelArgument(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);
  // Guests ping every few seconds, and gRPC would disconnect them for it by default.
  builder.AddChannelArgument(GRPC_ARG_HTTP2_MIN_RECV_PING_INTERVAL_WITHOUT_DATA_MS, second);
  builder.SetMaxReceiveMessageSize(static_cast<int>(2 * Link::MaxMessageBytes));
}

OwnRelay::OwnRelay(const Route& route)
    : _hostKey(RandomKey()), _relay(*this, {.linksPerAddress = maxLinksPerAddress, .proxy = route.proxy}) {
  const std::string address = route.address + ":" + std::to_string(route.port);
  int port = 0;  // stays 0 if the device can't listen
  grpc::ServerBuilder builder;
  SetLimits(builder);
  builder.AddListeningPort(address, grpc::InsecureServerCredentials(), &port);
  builder.RegisterService(&_relay);
  _server = builder.BuildAndStart();
  if (!_server || port == 0) throw Disconnected({ConnectStatus::StartHostFailed}, "cannot listen at " + address);
}

online::IGuestList::Entry OwnRelay::Admit(const online::Frame::Open& who, const std::string&) {
  if (who.allocation_id() != directMatchId) return {};
  constexpr int maxGuests = 16;  // the host decides which of them may play
  if (who.key() == _hostKey) return {Role::Host, maxGuests, {}};
  return {who.key().empty() ? Role::Guest : Role::None, maxGuests, {}};
}

online::Frame::Open OwnRelay::Hello(const std::string& key) {
  online::Frame::Open open;
  open.set_allocation_id(directMatchId);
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
