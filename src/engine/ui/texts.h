// Putting words and numbers together for the player. The same on every machine, whatever language its system speaks.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace warfleet {
enum class Means;
}
namespace warfleet::texts {

// What the interface shows in the player's language: "BattleScene/Paused" is the text Paused of the table BattleScene.
// The keeper of the tables sets all functions.
struct Look {
  std::string font;  // in place of every other; none: the usual ones
  float size = 1;    // times that of other languages, where there is room
  bool isBold = false;
};
struct Source {
  std::function<std::string(std::string_view table, std::string_view key)> find;
  std::function<std::string()> language;  // "en", "ar"
  std::function<Look()> look;             // that the language wants
  std::function<bool(std::string_view table, std::string_view key)> has;
};
Source& Tables();
std::string Find(std::string_view name);
// Some texts say it in other words to whoever plays with keys or fingers: "Tutorial/Steps/ScrollWheel/Keys".
std::string FindFor(Means means, std::string_view name);
std::string Language();
Look LookOfLanguage();
bool IsRightToLeft();  // of the player's language

// In capitals, by the rules of a language ("tr" turns i into İ).
std::string Capitals(std::string_view text, std::string_view language = {});

// Of what others have written in a line: no control characters, and no marks for lines and directions.
std::string WithoutMarks(const std::string& name);

// Puts the first part in place of every {0}, the second in place of {1} and so on. A translation may leave one out.
std::string Fill(std::string_view text, std::initializer_list<std::string_view> parts);

// "12.5", "40": as short as it can be without losing anything, or with so many decimals at most.
std::string Number(float number);
std::string Number(double number, int mostDecimals);
// "1,234,567"
std::string Grouped(int64_t number);
// A decimal number and nothing else.
std::optional<double> ParseNumber(std::string_view text);

}  // namespace warfleet::texts
