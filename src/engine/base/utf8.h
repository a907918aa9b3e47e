// Characters within a text.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::utf8 {

inline constexpr char32_t Unreadable = 0xFFFFFFFF;  // a number that no character has

// Takes one character off the front of the text. What is no UTF-8 comes byte by byte, as unreadable.
inline char32_t Take(std::string_view& text) {
  const auto byte = [&](size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  const unsigned first = byte(0);
  size_t length = first < 0x80 ? 1 : first >> 5 == 6 ? 2 : first >> 4 == 14 ? 3 : first >> 3 == 30 ? 4 : 0;
  char32_t character = length == 1 ? first : first & (0xFF >> (length + 1));
  for (size_t i = 1; i < length; ++i) {
    if (byte(i) >> 6 != 2) length = 0;
    character = character << 6 | (byte(i) & 63);
  }
  text.remove_prefix(length > 0 ? length : 1);
  return length > 0 ? character : Unreadable;
}

// Whether a character began before this byte, and goes on in it.
inline bool GoesOnIn(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

// Where the character behind the one at this byte begins, and where the one before it. Both stay within the text.
inline size_t Next(std::string_view text, size_t at) {
  if (at < text.size()) ++at;
  while (at < text.size() && GoesOnIn(text[at])) ++at;
  return at;
}
inline size_t Before(std::string_view text, size_t at) {
  if (at > 0) --at;
  while (at > 0 && GoesOnIn(text[at])) --at;
  return at;
}

inline void Append(std::string& text, char32_t c) {
  if (c < 0x80) {
    text += static_cast<char>(c);
    return;
  }
  const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  text += static_cast<char>((0xFF00 >> (more + 1) & 0xFF) | c >> (6 * more));
  for (int i = more - 1; i >= 0; --i) text += static_cast<char>(0x80 | (c >> (6 * i) & 63));
}

}  // namespace warfleet::utf8
