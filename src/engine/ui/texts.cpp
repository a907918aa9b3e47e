/*
 * Finds strings by names such as "table/key" through the functions in Tables(), and changes, fills
 * and parses text with plain string operations. Every lookup has a fallback for a function that
 * isn't set: Find returns the name itself and Language returns "en". FindFor only chooses between
 * two names and leaves the lookup to Find.
 */
#include "engine/ui/texts.h"

#include <fmt/format.h>
#include <locale.h>
#include <wctype.h>

#include <charconv>

#include "engine/base/enums.h"
#include "engine/base/utf8.h"
#include "engine/input/input.h"

namespace warfleet::texts {

Source& Tables() {
  // Created on first use, so static initialisers in other files can already set the functions.
  static Source source;
  return source;
}

std::string Find(std::string_view name) {
  // Only the first slash separates the table; "Tutorial/Steps/ScrollWheel" has the key
  // "Steps/ScrollWheel". A name without a slash comes back unchanged, so callers can also pass
  // literal text.
  const size_t slash = name.find('/');
  if (slash == std::string_view::npos || !Tables().find) return std::string(name);
  return Tables().find(name.substr(0, slash), name.substr(slash + 1));
}

std::string FindFor(InputDevice device, std::string_view name) {
  const size_t slash = name.find('/');
  if (slash == std::string_view::npos || !Tables().has) return Find(name);
  const std::string variant = std::string(name) + "/" + std::string(NameOf(device));
  const std::string_view table = name.substr(0, slash);
  // The variant begins with the name, so the slash is at the same place in both. The view points
  // into `variant`, which must outlive it.
  const std::string_view key = std::string_view(variant).substr(slash + 1);
  return Find(Tables().has(table, key) ? variant : name);
}

std::string Language() { return Tables().language ? Tables().language() : "en"; }
Look LookOfLanguage() { return Tables().look ? Tables().look() : Look{}; }

bool IsRightToLeft() {
  const std::string language = Language();
  return language == "ar" || language == "he" || language == "fa" || language == "ur";
}

std::string Capitals(std::string_view text, std::string_view language) {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const bool dotted = language == "tr" || language == "az";
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    // Take shortens the text, so the byte is remembered first, to be copied unchanged if it can't
    // be read.
    const char byte = text.front();
    const char32_t character = utf8::Take(text);
    if (character == utf8::Unreadable) {
      result += byte;
    } else if (character == U'ß') {
      // towupper_l maps one character to one, so a capital form of two letters needs its own case.
      result += "SS";
    } else if (dotted && character == U'i') {
      result += "İ";
    } else {
      // If the locale couldn't be created, the character stays as it is.
      utf8::Append(result, unicode ? towupper_l(static_cast<wint_t>(character), unicode) : character);
    }
  }
  return result;
}

std::string Sanitised(const std::string& name) {
  // Separators of lines and paragraphs, and marks that change the direction of the text.
  static constexpr std::string_view marks[] = {"\u0085", "\u2028", "\u2029", "\u061c", "\u200e",
                                               "\u200f", "\u202a", "\u202b", "\u202c", "\u202d",
                                               "\u202e", "\u2066", "\u2067", "\u2068", "\u2069"};
  constexpr unsigned char deleteCharacter = 0x7f;
  std::string plain;
  for (std::string_view rest = name; !rest.empty();) {
    // Compares whole marks but copies other text byte by byte. That can't cut a character apart,
    // because in UTF-8 the bytes of one character never match in the middle of another.
    const auto mark = std::ranges::find_if(marks, [&](std::string_view each) { return rest.starts_with(each); });
    const bool isMark = mark != std::end(marks);
    const auto byte = static_cast<unsigned char>(rest.front());
    const bool isControl = byte < ' ' || byte == deleteCharacter;
    if (!isMark && !isControl) plain += rest.front();
    rest.remove_prefix(isMark ? mark->size() : 1);
  }
  return plain;
}

// Returns nullopt unless the whole text is a number.
template <class Number>
static std::optional<Number> ParseWhole(std::string_view text) {
  Number number;
  const char* const end = text.data() + text.size();
  const auto [readUntil, error] = std::from_chars(text.data(), end, number);
  // Here `number` has a value only if there was no error. "12x" fails because reading stops before
  // the end.
  if (error != std::errc{} || readUntil != end) return {};
  return number;
}

// Braces that don't hold the number of a part remain as they are.
std::string Fill(std::string_view text, std::initializer_list<std::string_view> parts) {
  std::string result;
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t end = text[i] == '{' ? text.find('}', i) : std::string_view::npos;
    std::optional<size_t> number;
    if (end != std::string_view::npos) number = ParseWhole<size_t>(text.substr(i + 1, end - i - 1));
    if (number && *number < parts.size()) {
      result += parts.begin()[*number];
      // The loop then steps past the closing brace. Inserted parts aren't searched for braces.
      // With the parts "3" and "Hits", "{1}: {0} {x}" becomes "Hits: 3 {x}".
      i = end;
    } else {
      result += text[i];  // also a brace without such a number
    }
  }
  return result;
}

std::string Number(float number) { return fmt::format("{}", number); }

std::string Number(double number, int mostDecimals) {
  std::string text = fmt::format("{:.{}f}", number, mostDecimals);
  // Only zeros after a point may go; without this check, "40" would become "4". "12.50" becomes
  // "12.5", and "40.00" first "40." and then "40".
  if (text.find('.') != std::string::npos) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
  }
  // -0.04 with one decimal is "-0.0", which is shortened to "-0".
  return text == "-0" ? "0" : text;
}

std::string GroupDigits(int64_t number) {
  std::string text = std::to_string(number);
  const int start = number < 0 ? 1 : 0;
  // Works from the right, so earlier positions stay valid: 1234567 gets commas at 4 and then at 1.
  // `start` prevents "-,123".
  for (int i = static_cast<int>(text.size()) - 3; i > start; i -= 3) text.insert(i, ",");
  return text;
}

std::optional<double> ParseNumber(std::string_view text) {
  const std::optional<double> number = ParseWhole<double>(text);
  // from_chars also accepts "inf" and "nan", which are refused here.
  return number && std::isfinite(*number) ? number : std::nullopt;
}

}  // namespace warfleet::texts
