#include "online/address.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>

namespace warfleet::online {

// Returns the part of the text from `begin` to before `end`.
static std::string Between(const std::string& text, size_t begin, size_t end) {
  return text.substr(begin, end - begin);
}

// Returns only the address from a gRPC peer string, such as "ipv4:10.0.0.7:41234" or "ipv6:%5B2001:db8::1%5D:41234".
static std::string WithoutPort(const std::string& peer) {
  constexpr std::string_view ipv4Prefix = "ipv4:", ipv6Prefix = "ipv6:%5B", ipv6End = "%5D";
  if (peer.starts_with(ipv4Prefix)) return Between(peer, ipv4Prefix.size(), peer.rfind(':'));
  if (peer.starts_with(ipv6Prefix)) return Between(peer, ipv6Prefix.size(), peer.rfind(ipv6End));
  return peer;
}

// "2001:db8:1:2::7" becomes "2001:db8:1:2::", because one client usually owns all addresses with the same upper half.
std::string NormalisedAddress(const std::string& peer) {
  const std::string host = WithoutPort(peer);
  const std::string withoutZone = host.substr(0, host.find('%'));  // "fe80::7%eth0" also names a network interface
  in6_addr address{};
  const bool isIpv6 = ::inet_pton(AF_INET6, withoutZone.c_str(), &address) == 1;
  if (!isIpv6) return host;

  constexpr size_t lowerHalf = 8, embeddedIpv4 = 12;  // positions in the address, in bytes
  char text[INET6_ADDRSTRLEN];
  if (IN6_IS_ADDR_V4MAPPED(&address)) return ::inet_ntop(AF_INET, &address.s6_addr[embeddedIpv4], text, sizeof(text));
  std::fill(&address.s6_addr[lowerHalf], std::end(address.s6_addr), 0);
  return ::inet_ntop(AF_INET6, &address, text, sizeof(text));
}

std::string ClientAddressOf(const grpc::CallbackServerContext& context, const std::string& proxy) {
  const std::string peer = NormalisedAddress(context.peer());
  if (peer != proxy) return peer;
  const auto [first, end] = context.client_metadata().equal_range("x-forwarded-for");
  if (first == end) return peer;
  const grpc::string_ref header = std::prev(end)->second;  // only the last entry comes from the proxy
  const std::string addresses(header.data(), header.size());
  const size_t separator = addresses.find_last_of(", ");
  return NormalisedAddress(separator == std::string::npos ? addresses : addresses.substr(separator + 1));
}

std::string HostOf(const std::string& address) {
  const std::string host = address.substr(0, address.rfind(':'));
  const bool hasBrackets = host.starts_with('[') && host.ends_with(']');
  return hasBrackets ? host.substr(1, host.size() - 2) : host;
}

}  // namespace warfleet::online
