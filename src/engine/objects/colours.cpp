/*
 * Turns colour text into a Colour. ParseColour cuts the text at the first space, looks up the
 * first part as hex digits after '#' or as a palette name, and multiplies the percentage behind
 * the space into the alpha. If any part is malformed or unknown, it returns false and leaves the
 * caller's colour as it was.
 */
#include <charconv>

#include "engine/base/maths.h"
#include "engine/objects/templates.h"

namespace warfleet {

// The palette that the pictures in art/ use, named by role or material.
static constexpr std::pair<std::string_view, uint32_t> Palette[] = {
    {"bone", 0xdcd8c8},  {"steel", 0xa7b0ae}, {"slate", 0x6f7f85}, {"deep", 0x3d4d58},   {"ink", 0x17232e},
    {"glass", 0x24404e}, {"cream", 0xf1e5c9}, {"lit", 0xffd88a},   {"energy", 0x8ff0e6}, {"brass", 0xe9b54a},
    {"fire", 0xff9a3d},  {"oxide", 0x74403a}, {"teak", 0xc08f58},  {"player", 0x1f74dc}, {"opponent", 0xe8492f},
    {"white", 0xffffff}, {"black", 0x000000}, {"clear", 0xffffff}, {"good", 0x7bc47f},   {"bad", 0xef7a5c},
};

// Returns false unless the whole text is a number.
template <class Number>
static bool ParseNumber(std::string_view text, int base, Number& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  // from_chars also succeeds on a leading number, as in "60x", so the end must be compared too.
  return error == std::errc{} && end == text.data() + text.size();
}

// Reads "60%".
static bool ParseShare(std::string_view text, float& share) {
  if (!text.ends_with('%')) return false;
  text.remove_suffix(1);
  int percent = 0;
  if (!ParseNumber(text, 10, percent) || percent < 0 || percent > 100) return false;
  share = percent / 100.0f;
  return true;
}

static Colour Opaque(uint32_t rgb) { return Colour::Bytes(rgb >> 16, (rgb >> 8) & 255, rgb & 255); }

// Reads "7a8fc4" or "7a8fc480".
static std::optional<Colour> ParseHex(std::string_view digits) {
  uint32_t value = 0;
  if (!ParseNumber(digits, 16, value)) return {};
  if (digits.size() == 6) return Opaque(value);
  // "7a8fc480" splits into 7a8fc4 and 0x80, an alpha of 128 / 255, about 0.5.
  if (digits.size() == 8) return Opaque(value >> 8).WithAlpha((value & 255) / 255.0f);
  return {};
}

static std::optional<Colour> FindInPalette(std::string_view name) {
  for (const auto& [known, rgb] : Palette) {
    if (known == name) return Opaque(rgb);
  }
  return {};
}

bool ParseColour(std::string_view text, Colour& colour) {
  const size_t space = text.find(' ');  // as in "ink 60%"
  const std::string_view name = text.substr(0, space);
  // Palette entries are opaque, so "clear" gets its transparency here. An explicit share replaces
  // it: "clear 30%" is white with alpha 0.3.
  float share = name == "clear" ? 0.0f : 1.0f;
  if (space != std::string_view::npos && !ParseShare(text.substr(space + 1), share)) return false;

  const std::optional<Colour> found = name.starts_with('#') ? ParseHex(name.substr(1)) : FindInPalette(name);
  // Multiplied, not replaced: "#7a8fc480 50%" ends up with an alpha of about 0.25.
  if (found) colour = found->WithAlpha(share * found->a);
  return found.has_value();
}

}  // namespace warfleet
