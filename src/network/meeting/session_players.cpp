#include "network/meeting/session_players.h"

#include <charconv>

namespace warfleet::network {

// Maps each pair of digits in the text to its byte in the GUID. The first three groups are little-endian numbers; the
// others keep their order.
static constexpr int ByteOfDigits[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
static constexpr size_t Dashes[] = {8, 13, 18, 23};

// Returns where a byte begins within its half of the GUID, in bits.
static int ShiftOf(int byteIndex) { return 8 * (byteIndex % 8); }

std::optional<NetworkGuid> ToNetworkGuid(std::string_view id) {
  constexpr size_t length = 36;
  if (id.size() != length) return std::nullopt;
  for (const size_t position : Dashes) {
    if (id[position] != '-') return std::nullopt;
  }

  std::string digits(id);
  std::erase(digits, '-');
  if (digits.size() != 2 * std::size(ByteOfDigits)) return std::nullopt;
  NetworkGuid guid;
  for (size_t i = 0; i < std::size(ByteOfDigits); ++i) {
    uint8_t byte = 0;
    const char* const pair = digits.data() + 2 * i;
    const bool isHexadecimal = std::from_chars(pair, pair + 2, byte, 16).ptr == pair + 2;
    if (!isHexadecimal) return std::nullopt;
    const int byteIndex = ByteOfDigits[i];  // not simply `i`, because the first three groups are little-endian
    uint64_t& half = byteIndex < 8 ? guid.FirstHalf : guid.SecondHalf;
    half |= uint64_t{byte} << ShiftOf(byteIndex);
  }
  return guid;
}

std::string ToGuid(const NetworkGuid& networkId) {
  std::string id;
  for (const int byteIndex : ByteOfDigits) {  // not in order, because the first three groups are little-endian
    const uint64_t half = byteIndex < 8 ? networkId.FirstHalf : networkId.SecondHalf;
    const auto byte = static_cast<uint8_t>(half >> ShiftOf(byteIndex));
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02x", unsigned{byte});
    id += digits;
    const bool isDashNext = std::ranges::find(Dashes, id.size()) != std::end(Dashes);
    if (isDashNext) id += '-';
  }
  return id;
}

void Put(Writer& writer, const NetworkGuid& id) {
  for (const uint64_t half : {id.FirstHalf, id.SecondHalf}) {
    for (int i = 0; i < 8; ++i) writer.Byte(static_cast<uint8_t>(half >> 8 * i));
  }
}

void Take(Reader& reader, NetworkGuid& id) {
  id = {};
  for (uint64_t* const half : {&id.FirstHalf, &id.SecondHalf}) {
    for (int i = 0; i < 8; ++i) *half |= uint64_t{reader.Byte()} << 8 * i;
  }
}

const PersistentPlayer* PersistentPlayerRuntimeCollection::TryGetPlayer(uint64_t clientId) const {
  const auto found = std::ranges::find(Items(), clientId, &PersistentPlayer::playerNetworkId);
  return found == Items().end() ? nullptr : &*found;
}

}  // namespace warfleet::network
