// Secrets are kept as hashes: whoever reads the records can't act for anybody.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::online {

std::string Hex(std::string_view bytes);
std::string BytesOf(const std::string& secret);  // of its hash
std::string HashOf(const std::string& secret);   // the same as hexadecimal text

}  // namespace warfleet::online
