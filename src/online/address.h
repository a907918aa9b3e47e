// Normalises client addresses for the limits that apply to each address.
#pragma once

#include <grpcpp/grpcpp.h>

#include <string>

namespace warfleet::online {

// Strips the port from a gRPC peer string, such as "ipv4:10.0.0.7:41234" or "ipv6:%5B2001:db8::1%5D:41234". Also
// accepts a plain address. Clears the lower half of an IPv6 address, because a client usually owns all 2^64 addresses
// that share the upper half.
std::string ClientAddressOf(std::string peer);

// Returns the caller's address. If the caller is the proxy, returns the address that it forwards; from anyone else, a
// forwarded address could be forged.
std::string ClientAddressOf(const grpc::CallbackServerContext& context, const std::string& proxy);

// Returns the host in "host:port", without the brackets around an IPv6 address.
std::string HostOf(const std::string& address);

}  // namespace warfleet::online
