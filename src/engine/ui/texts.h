// Localised strings, and formatting of text and numbers for the player, independent of the system's locale.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace warfleet {
enum class InputDevice;
}
namespace warfleet::texts {

// How text is displayed in the player's language.
struct Look {
  std::string font;      // replaces all fonts; empty: keeps the usual ones
  float sizeFactor = 1;  // for all font sizes; text still shrinks to fit
  bool isBold = false;
};
// Access to the string tables; core/string_tables.cpp sets all functions.
struct Source {
  std::function<std::string(std::string_view table, std::string_view key)> find;
  std::function<std::string()> language;  // "en", "ar"
  std::function<Look()> look;             // font and size that suit the language's script
  std::function<bool(std::string_view table, std::string_view key)> has;
};
Source& Tables();
// Returns the string in the player's language: "BattleScene/Paused" has the key `Paused` in the table `BattleScene`.
std::string Find(std::string_view name);
// Returns the string's variant for this input device, such as "Tutorial/Steps/ScrollWheel/Keys", or else the usual one.
std::string FindFor(InputDevice device, std::string_view name);
std::string Language();
Look LookOfLanguage();
bool IsRightToLeft();  // whether the player's language is written from right to left

// Returns the text in capitals, by the rules of a language: in Turkish ("tr"), i becomes İ.
std::string Capitals(std::string_view text, std::string_view language = {});

// Cleans a line of text from outside, such as an opponent's name: removes control characters, line separators and
// direction marks.
std::string Sanitised(const std::string& name);

// Replaces every {0} with the first part, {1} with the second and so on. A translation may leave out any of them.
std::string Fill(std::string_view text, std::initializer_list<std::string_view> parts);

// "12.5", "40": as short as possible without losing precision, or with at most `mostDecimals` decimals.
std::string Number(float number);
std::string Number(double number, int mostDecimals);
// "1,234,567"
std::string GroupDigits(int64_t number);
// Returns nullopt unless the whole text is a decimal number.
std::optional<double> ParseNumber(std::string_view text);

}  // namespace warfleet::texts
