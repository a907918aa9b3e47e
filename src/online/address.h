// Whom the limits for each address mean.
#pragma once

#include <grpcpp/grpcpp.h>

#include <string>

namespace warfleet::online {

// Of gRPC's "ipv4:10.0.0.7:41234" or "ipv6:%5B2001:db8::1%5D:41234", or of a plain number: who is there, without his
// port. In the newer network whoever has one address has 2^64 of them, so their common beginning counts.
std::string HomeOf(std::string peer);

// Who asks. When that is the proxy that players come through, it says whom it lets in; anybody else may say what he
// likes.
std::string HomeOf(const grpc::CallbackServerContext& context, const std::string& proxy);

}  // namespace warfleet::online
