// Reads and writes the characters of UTF-8 text.
#pragma once

#include <string>
#include <string_view>

namespace warfleet::utf8 {

inline constexpr char32_t Unreadable = 0xFFFFFFFF;  // not a valid character

// Returns the number of bytes of a character that begins with this byte, or 0 if no character does.
inline size_t LengthFrom(unsigned char first) {
  if (first < 0x80) return 1;
  if (first >> 5 == 0b110) return 2;
  if (first >> 4 == 0b1110) return 3;
  if (first >> 3 == 0b11110) return 4;
  return 0;
}

// Returns whether this byte continues a character that began before it.
inline bool IsContinuation(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

// Removes the first character from the text and returns it, or `Unreadable` if its bytes are incomplete or invalid.
// Accepts overlong forms: they do no harm, because the text is only displayed.
inline char32_t Take(std::string_view& text) {
  const auto first = static_cast<unsigned char>(text[0]);
  const size_t length = LengthFrom(first);
  const bool isComplete =
      length > 0 && length <= text.size() && std::all_of(text.begin() + 1, text.begin() + length, IsContinuation);
  if (!isComplete) {
    text.remove_prefix(1);
    return Unreadable;
  }

  constexpr int dataMasks[] = {0, 0b01111111, 0b00011111, 0b00001111, 0b00000111};  // for a first byte, by length
  char32_t character = first & dataMasks[length];
  for (size_t i = 1; i < length; ++i) character = (character << 6) | (text[i] & 0x3F);
  text.remove_prefix(length);
  return character;
}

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

// Appends a character to UTF-8 text. Each byte after the first holds 6 bits of the character.
inline void Append(std::string& text, char32_t c) {
  if (c < 0x80) {
    text += static_cast<char>(c);
    return;
  }
  const int furtherBytes = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  constexpr int lengthMarks[] = {0, 0b11000000, 0b11100000, 0b11110000};
  text += static_cast<char>(lengthMarks[furtherBytes] | (c >> (6 * furtherBytes)));
  for (int i = furtherBytes - 1; i >= 0; --i) text += static_cast<char>(0x80 | ((c >> (6 * i)) & 0x3F));
}

}  // namespace warfleet::utf8
