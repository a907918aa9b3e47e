/*
 * Gives keys their names and decides which of them can be bound to commands. ListHotkeys expands
 * ranges of key codes into a list that is built once and then shared through ValidHotkeys.
 * GetFirstKeyDown walks that list in order, so the order of the ranges also settles which key wins
 * when several go down in one frame. The two Instance methods create their objects on first use
 * and return the same ones afterwards.
 */
#include "core/input.h"

#include "engine/base/device.h"

namespace warfleet {

// Tries the consecutive groups first, whose names follow from the distance to the group's first
// key, then searches the table. The arithmetic relies on the codes within each group having no
// gaps.
std::string keys::NameOf(KeyCode key) {
  if (key >= A && key <= Z) return std::string(1, static_cast<char>('A' + key - A));
  // Digits count from 0, so the distance is the digit itself: Alpha0 + 7 gives "Alpha7".
  if (key >= Alpha0 && key <= Alpha9) return "Alpha" + std::to_string(key - Alpha0);
  if (key >= Keypad0 && key <= Keypad9) return "Keypad" + std::to_string(key - Keypad0);
  // Function keys count from 1, hence the added 1: F1 has distance 0 and gives "F1", and F15 has
  // distance 14 and gives "F15".
  if (key >= F1 && key <= F15) return "F" + std::to_string(key - F1 + 1);
  static constexpr std::pair<KeyCode, const char*> names[] = {{None, "None"},
                                                              {Backspace, "Backspace"},
                                                              {Tab, "Tab"},
                                                              {Clear, "Clear"},
                                                              {Return, "Return"},
                                                              {Pause, "Pause"},
                                                              {Escape, "Escape"},
                                                              {Space, "Space"},
                                                              {Exclaim, "Exclaim"},
                                                              {DoubleQuote, "DoubleQuote"},
                                                              {Hash, "Hash"},
                                                              {Dollar, "Dollar"},
                                                              {Percent, "Percent"},
                                                              {Ampersand, "Ampersand"},
                                                              {Quote, "Quote"},
                                                              {LeftParen, "LeftParen"},
                                                              {RightParen, "RightParen"},
                                                              {Asterisk, "Asterisk"},
                                                              {Plus, "Plus"},
                                                              {Comma, "Comma"},
                                                              {Minus, "Minus"},
                                                              {Period, "Period"},
                                                              {Slash, "Slash"},
                                                              {Semicolon, "Semicolon"},
                                                              {Less, "Less"},
                                                              {Equals, "Equals"},
                                                              {Greater, "Greater"},
                                                              {Question, "Question"},
                                                              {At, "At"},
                                                              {LeftBracket, "LeftBracket"},
                                                              {Backslash, "Backslash"},
                                                              {RightBracket, "RightBracket"},
                                                              {Caret, "Caret"},
                                                              {Underscore, "Underscore"},
                                                              {BackQuote, "BackQuote"},
                                                              {Delete, "Delete"},
                                                              {UpArrow, "UpArrow"},
                                                              {DownArrow, "DownArrow"},
                                                              {RightArrow, "RightArrow"},
                                                              {LeftArrow, "LeftArrow"},
                                                              {Insert, "Insert"},
                                                              {Home, "Home"},
                                                              {End, "End"},
                                                              {PageUp, "PageUp"},
                                                              {PageDown, "PageDown"}};
  for (const auto& [code, name] : names) {
    if (code == key) return name;
  }
  // A key without a name is shown as its number, so the result is never empty.
  return std::to_string(key);
}

// Shortens the result of NameOf, so the prefix and suffix here must match the names given there.
// "Alpha1" becomes "1" and "LeftArrow" becomes "Left". "Keypad1" stays whole, which keeps it
// distinct from the "1" of the main keyboard.
std::string keys::ShortNameOf(KeyCode key) {
  const std::string name = NameOf(key);
  constexpr std::string_view digit = "Alpha", arrow = "Arrow";
  if (name.starts_with(digit)) return name.substr(digit.size());
  return name.ends_with(arrow) ? name.substr(0, name.size() - arrow.size()) : name;
}

// Letters come first here, so if A and Alpha1 go down in the same frame, GetFirstKeyDown reports
// A. Moving a range changes such results.
static std::vector<KeyCode> ListHotkeys() {
  using namespace keys;
  // Each range contains the keys whose codes lie between its ends. Most codes are those of ASCII characters.
  // Other keys, such as Escape and Delete, can't be hotkeys.
  static constexpr std::pair<KeyCode, KeyCode> ranges[] = {
      {A, Z},          {UpArrow, PageDown},      {Backspace, Tab}, {Clear, Return},  {Pause, Pause},     {Space, Slash},
      {Semicolon, At}, {LeftBracket, BackQuote}, {F1, F15},        {Alpha0, Alpha9}, {Keypad0, Keypad9},
  };
  std::vector<KeyCode> hotkeys;
  for (const auto& [first, last] : ranges) {
    // Both ends belong to the range: {Pause, Pause} adds one key and {Alpha0, Alpha9} adds ten.
    for (KeyCode key = first; key <= last; ++key) hotkeys.push_back(key);
  }
  return hotkeys;
}

std::span<const KeyCode> IInput::ValidHotkeys() {
  // The returned span only points into this vector, so the vector must outlive the call. Being
  // static, it is filled on the first call and keeps its place and contents from then on.
  static const std::vector<KeyCode> hotkeys = ListHotkeys();
  return hotkeys;
}

// Asks about each bindable key in turn and stops at the first hit. Keys outside the list, such as
// Escape, are not noticed here, so pressing only Escape gives None.
KeyCode IInput::GetFirstKeyDown() const {
  for (const KeyCode key : ValidHotkeys()) {
    if (_input.WentDown(key)) return key;
  }
  return keys::None;
}

// The constructor's default argument is evaluated on the first call. The reference it yields can't
// be bound again, so this object reads from that same Input for as long as it exists.
IInput& IInput::Instance() {
  static IInput instance;
  return instance;
}

// Asks the current device on each call and stores nothing.
bool SystemInfoWF::IsHandheld() const { return Device::Current().isHandheld; }

SystemInfoWF& SystemInfoWF::Instance() {
  static SystemInfoWF instance;
  return instance;
}

}  // namespace warfleet
