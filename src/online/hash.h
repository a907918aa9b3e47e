// Secrets are kept as hashes: whoever reads the records can't act for anybody.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::online {

std::string Hex(std::string_view bytes);
std::string HashOf(const std::string& secret);  // as hexadecimal text

}  // namespace warfleet::online
