#include "online/address.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>

namespace warfleet::online {

// Returns the part of the text from `begin` to before `end`.
static std::string Between(const std::string& text, size_t begin, size_t end) {
  return text.substr(begin, end - begin);
}

// "ipv4:10.0.0.7:41234" becomes "10.0.0.7"; "ipv6:%5B2001:db8:1:2::7%5D:41234", "2001:db8:1:2::".
std::string ClientAddressOf(std::string peer) {
  constexpr std::string_view ipv4Prefix = "ipv4:", ipv6Prefix = "ipv6:%5B", ipv6End = "%5D";  // "[" and "]", encoded
  if (peer.starts_with(ipv4Prefix)) return Between(peer, ipv4Prefix.size(), peer.rfind(':'));
  if (peer.starts_with(ipv6Prefix)) peer = Between(peer, ipv6Prefix.size(), peer.rfind(ipv6End));

  in6_addr address{};
  const std::string withoutZone = peer.substr(0, peer.find('%'));  // "fe80::7%eth0" also names a network interface
  const bool isIpv6 = ::inet_pton(AF_INET6, withoutZone.c_str(), &address) == 1;
  if (!isIpv6) return peer;  // an IPv4 address without a prefix, such as "10.0.0.7"

  constexpr size_t lowerHalf = 8, embeddedIpv4 = 12;  // positions in the address, in bytes
  char text[INET6_ADDRSTRLEN];
  if (IN6_IS_ADDR_V4MAPPED(&address)) return ::inet_ntop(AF_INET, &address.s6_addr[embeddedIpv4], text, sizeof(text));
  std::fill(&address.s6_addr[lowerHalf], std::end(address.s6_addr), 0);  // one client usually owns all of it
  return ::inet_ntop(AF_INET6, &address, text, sizeof(text));
}

std::string ClientAddressOf(const grpc::CallbackServerContext& context, const std::string& proxy) {
  const std::string peer = ClientAddressOf(context.peer());
  if (peer != proxy) return peer;
  const auto [first, end] = context.client_metadata().equal_range("x-forwarded-for");
  if (first == end) return peer;
  const grpc::string_ref header = std::prev(end)->second;  // only the last entry comes from the proxy
  const std::string addresses(header.data(), header.size());
  const size_t separator = addresses.find_last_of(", ");
  return ClientAddressOf(separator == std::string::npos ? addresses : addresses.substr(separator + 1));
}

std::string HostOf(const std::string& address) {
  const std::string host = address.substr(0, address.rfind(':'));
  const bool hasBrackets = host.starts_with('[') && host.ends_with(']');
  return hasBrackets ? host.substr(1, host.size() - 2) : host;
}

}  // namespace warfleet::online
