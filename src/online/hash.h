// Hashes secrets before they are stored, so that nobody who reads the database can impersonate a player.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::online {

std::string Hex(std::string_view bytes);
std::string HashBytesOf(const std::string& secret);  // raw bytes
std::string HashOf(const std::string& secret);       // hexadecimal

}  // namespace warfleet::online
