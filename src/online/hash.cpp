/*
 * Computes the SHA-256 hash of a secret, as 32 raw bytes or as 64 lowercase hexadecimal digits.
 */
#include "online/hash.h"

#include <fmt/format.h>
#include <openssl/sha.h>

namespace warfleet::online {

std::string Hex(std::string_view bytes) {
  std::string text;
  // Pads to two digits, so that the length stays fixed: 10 becomes "0a".
  for (const unsigned char byte : bytes) text += fmt::format("{:02x}", byte);
  return text;
}

std::string HashBytesOf(const std::string& secret) {
  unsigned char hash[SHA256_DIGEST_LENGTH];
  SHA256(reinterpret_cast<const unsigned char*>(secret.data()), secret.size(), hash);
  return {reinterpret_cast<const char*>(hash), sizeof(hash)};
}

std::string HashOf(const std::string& secret) { return Hex(HashBytesOf(secret)); }

}  // namespace warfleet::online
