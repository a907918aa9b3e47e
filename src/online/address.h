// Whom the limits for each address mean.
#pragma once

#include <string>

namespace warfleet::online {

// Of gRPC's "ipv4:10.0.0.7:41234" or "ipv6:%5B2001:db8::1%5D:41234", or of a plain number: who is there, without his
// port. In the newer network whoever has one address has 2^64 of them, so their common beginning counts.
std::string HomeOf(std::string peer);

}  // namespace warfleet::online
