/*
 * Builds gRPC channels to a service: the address and the certificate decide whether the connection
 * is encrypted, and the waits between attempts to reconnect are bounded.
 */
#include "network/secure_channel.h"

#include <grpc/support/log.h>

namespace warfleet::network {

static bool IsThisMachine(std::string_view address) {
  // The colon must directly follow the host, so "localhost:5000" matches but
  // "localhost.example:5000" doesn't.
  return address.starts_with("127.0.0.1:") || address.starts_with("localhost:") || address.starts_with("[::1]:");
}

std::shared_ptr<grpc::Channel> OpenChannel(const std::string& address, const std::string& certificate) {
  gpr_set_log_function([](gpr_log_func_args*) {});  // whatever goes wrong comes back as a status, and is told once
  grpc::ChannelArguments arguments;
  constexpr int second = 1000;
  arguments.SetInt(GRPC_ARG_INITIAL_RECONNECT_BACKOFF_MS, second);
  arguments.SetInt(GRPC_ARG_MAX_RECONNECT_BACKOFF_MS, 5 * second);
  arguments.SetInt(GRPC_ARG_ENABLE_HTTP_PROXY, 0);
  // With an empty certificate, TLS uses gRPC's default root certificates. Giving any certificate
  // turns encryption on, even on this machine.
  const std::shared_ptr<grpc::ChannelCredentials> credentials =
      certificate.empty() && IsThisMachine(address) ? grpc::InsecureChannelCredentials() : grpc::SslCredentials({certificate, "", ""});
  return grpc::CreateCustomChannel(address, credentials, arguments);
}

}  // namespace warfleet::network
