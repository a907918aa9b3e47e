#include "network/service/secure_channel.h"

#include <grpc/support/log.h>

namespace warfleet::network {

static bool IsThisMachine(std::string_view address) {
  return address.starts_with("127.0.0.1:") || address.starts_with("localhost:") || address.starts_with("[::1]:");
}

static grpc::ChannelArguments ArgumentsFor(bool isForMatches) {
  constexpr int second = 1000, unlimited = 0;
  grpc::ChannelArguments arguments;
  arguments.SetInt(GRPC_ARG_INITIAL_RECONNECT_BACKOFF_MS, second / 4);
  arguments.SetInt(GRPC_ARG_MAX_RECONNECT_BACKOFF_MS, 5 * second);
  // How long gRPC tries one address of a host before the next: long enough for slow connections, but short enough to
  // try a second one within a call's ten seconds, because often only IPv4 or only IPv6 works.
  arguments.SetInt(GRPC_ARG_MIN_RECONNECT_BACKOFF_MS, 6 * second);
  // Matches detect a broken connection after seven seconds, before the silence looks as if the opponent had left. Calls
  // use separate channels with a longer timeout, because a busy service or device may need all of a call's ten seconds.
  arguments.SetInt(GRPC_ARG_KEEPALIVE_TIME_MS, 3 * second);
  arguments.SetInt(GRPC_ARG_KEEPALIVE_TIMEOUT_MS, (isForMatches ? 4 : 10) * second);
  arguments.SetInt(GRPC_ARG_HTTP2_MAX_PINGS_WITHOUT_DATA, unlimited);
  arguments.SetInt(GRPC_ARG_ENABLE_HTTP_PROXY, 0);
  arguments.SetInt(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);  // a few compressed bytes could expand to fill memory
  return arguments;
}

// Applies to all of gRPC. Its calls return errors as a status, which the game logs itself.
static void SilenceGrpcsOwnLog() {
  gpr_set_log_function([](gpr_log_func_args*) {});
}

struct ChannelKind {
  std::string address, certificate;
  bool isForMatches;
  bool isPlain = certificate.empty() && IsThisMachine(address);
  auto operator<=>(const ChannelKind&) const = default;
};

// Keeps channels for good: gRPC must not shut down while the program runs, and an unused channel costs nothing.
static std::shared_ptr<grpc::Channel>& KeptChannel(const ChannelKind& kind) {
  static auto& channels = *new std::map<ChannelKind, std::shared_ptr<grpc::Channel>>;
  return channels[kind];
}

static std::shared_ptr<grpc::Channel> Open(const ChannelKind& kind) {
  std::shared_ptr<grpc::Channel>& channel = KeptChannel(kind);
  if (channel) return channel;

  SilenceGrpcsOwnLog();
  const std::shared_ptr<grpc::ChannelCredentials> credentials =
      kind.isPlain ? grpc::InsecureChannelCredentials() : grpc::SslCredentials({kind.certificate, "", ""});
  channel = grpc::CreateCustomChannel(kind.address, credentials, ArgumentsFor(kind.isForMatches));
  return channel;
}

std::shared_ptr<grpc::Channel> OpenChannel(const std::string& address, const std::string& certificate) {
  return Open({.address = address, .certificate = certificate, .isForMatches = false});
}

std::shared_ptr<grpc::Channel> OpenMatchChannel(const std::string& address, const std::string& certificate) {
  return Open({.address = address, .certificate = certificate, .isForMatches = true});
}

std::shared_ptr<grpc::Channel> OpenPlainChannel(const std::string& address) {
  return Open({.address = address, .isForMatches = true, .isPlain = true});
}

}  // namespace warfleet::network
