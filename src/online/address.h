// Normalises client addresses for the limits that apply to each address.
#pragma once

#include <grpcpp/grpcpp.h>

#include <string>

namespace warfleet::online {

// Returns the address in a gRPC peer string, or a plain address. Clears the lower half of an IPv6 address, because a
// client usually owns all addresses that share the upper half.
std::string NormalisedAddress(const std::string& peer);

// Returns the caller's address or, if the caller is the proxy, the client address that it forwards. Addresses that
// others forward are ignored, because they could be forged.
std::string ClientAddressOf(const grpc::CallbackServerContext& context, const std::string& proxy);

// Returns the host in "host:port", without the brackets around an IPv6 address.
std::string HostOf(const std::string& address);

}  // namespace warfleet::online
