// Reads and writes the characters of UTF-8 text.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::utf8 {

inline constexpr char32_t Unreadable = 0xFFFFFFFF;  // not a valid character

// Removes the first character from the text and returns it. Invalid UTF-8 yields `Unreadable` for each byte.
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

// Returns whether this byte continues a character that began before it.
inline bool IsContinuation(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

// Return the offsets of the next and the previous character, clamped to the text.
inline size_t Next(std::string_view text, size_t at) {
  if (at < text.size()) ++at;
  while (at < text.size() && IsContinuation(text[at])) ++at;
  return at;
}
inline size_t Before(std::string_view text, size_t at) {
  if (at > 0) --at;
  while (at > 0 && IsContinuation(text[at])) --at;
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
