#include "online/address.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>

namespace warfleet::online {

// Returns the part of the text from `begin` to before `end`.
static std::string Between(const std::string& text, size_t begin, size_t end) {
  return text.substr(begin, end - begin);
}

std::string ClientAddressOf(std::string peer) {
  constexpr std::string_view ipv4Prefix = "ipv4:", ipv6Prefix = "ipv6:%5B", ipv6End = "%5D";
  if (peer.starts_with(ipv4Prefix)) return Between(peer, ipv4Prefix.size(), peer.rfind(':'));
  if (peer.starts_with(ipv6Prefix)) peer = Between(peer, ipv6Prefix.size(), peer.rfind(ipv6End));

  in6_addr address{};
  const std::string withoutZone = peer.substr(0, peer.find('%'));
  if (::inet_pton(AF_INET6, withoutZone.c_str(), &address) != 1) return peer;

  char text[INET6_ADDRSTRLEN];
  if (IN6_IS_ADDR_V4MAPPED(&address)) return ::inet_ntop(AF_INET, &address.s6_addr[12], text, sizeof(text));
  std::fill_n(&address.s6_addr[8], 8, 0);
  return ::inet_ntop(AF_INET6, &address, text, sizeof(text));
}

std::string ClientAddressOf(const grpc::CallbackServerContext& context, const std::string& proxy) {
  const std::string peer = ClientAddressOf(context.peer());
  if (peer != proxy) return peer;
  const auto [first, end] = context.client_metadata().equal_range("x-forwarded-for");
  if (first == end) return peer;
  const grpc::string_ref header = std::prev(end)->second;  // only the last entry comes from the proxy
  const std::string addresses(header.data(), header.size());
  const size_t last = addresses.find_last_of(", ") + 1;  // 0 if there is only one
  return ClientAddressOf(addresses.substr(last));
}

}  // namespace warfleet::online
