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

bool ParseColour(std::string_view text, Colour& colour) {
  float alpha = text == "clear" ? 0.0f : 1.0f;
  if (const size_t space = text.find(' '); space != std::string_view::npos) {
    if (!text.ends_with('%')) return false;
    int percent = 0;
    const std::string_view share = text.substr(space + 1, text.size() - space - 2);
    const auto [end, error] = std::from_chars(share.data(), share.data() + share.size(), percent);
    if (error != std::errc{} || end != share.data() + share.size() || percent < 0 || percent > 100) return false;
    alpha = percent / 100.0f;
    text = text.substr(0, space);
  }
  uint32_t value = 0;
  if (text.starts_with('#')) {
    text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
    if (error != std::errc{} || end != text.data() + text.size() || (text.size() != 6 && text.size() != 8))
      return false;
    if (text.size() == 8) {
      alpha *= (value & 255) / 255.0f;
      value >>= 8;
    }
  } else {
    const auto* const found =
        std::find_if(std::begin(Palette), std::end(Palette), [&](const auto& entry) { return entry.first == text; });
    if (found == std::end(Palette)) return false;
    value = found->second;
  }
  colour = Colour::Bytes(value >> 16, value >> 8 & 255, value & 255).WithAlpha(alpha);
  return true;
}

}  // namespace warfleet
