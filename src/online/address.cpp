#include "online/address.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>

namespace warfleet::online {

std::string HomeOf(std::string peer) {
  constexpr std::string_view older = "ipv4:", newer = "ipv6:%5B", end = "%5D";
  if (peer.starts_with(older)) return peer.substr(older.size(), peer.rfind(':') - older.size());
  if (peer.starts_with(newer)) peer = peer.substr(newer.size(), peer.rfind(end) - newer.size());
  in6_addr address{};
  if (::inet_pton(AF_INET6, peer.substr(0, peer.find('%')).c_str(), &address) != 1) return peer;
  char text[INET6_ADDRSTRLEN];
  if (IN6_IS_ADDR_V4MAPPED(&address)) return ::inet_ntop(AF_INET, &address.s6_addr[12], text, sizeof(text));
  std::fill_n(&address.s6_addr[8], 8, 0);
  return ::inet_ntop(AF_INET6, &address, text, sizeof(text));
}

std::string HomeOf(const grpc::CallbackServerContext& context, const std::string& proxy) {
  const std::string peer = HomeOf(context.peer());
  if (peer != proxy) return peer;
  const auto [first, end] = context.client_metadata().equal_range("x-forwarded-for");
  if (first == end) return peer;
  const grpc::string_ref told = std::prev(end)->second;  // only the last word is the proxy's own
  const std::string all(told.data(), told.size());
  return HomeOf(all.substr(all.find_last_of(", ") + 1));
}

}  // namespace warfleet::online
