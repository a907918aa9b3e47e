/*
 * Turns the text of a script into input. The constructor reads the whole text line by line, and
 * AddEvent breaks each event into steps, which are functions with a time, kept sorted in one list.
 * Run then takes the steps that are due off the front and lets them act on the Input. Places of
 * named objects are looked up only when their step runs, so findObject and takePicture can be set
 * after the text has been read.
 */
#include "engine/input/script.h"

#include <charconv>
#include <iomanip>
#include <sstream>

#include "engine/base/log.h"

namespace warfleet {

using Kind = PointerChange::Kind;

// Reads "F1" to "F15". Returns 0 for anything else.
static KeyCode FunctionKey(std::string_view name) {
  int number = 0;
  const char* const end = name.data() + name.size();
  // The number must reach the end of the name, so "F1x" is refused. "F" alone or a number too
  // large for an int leaves 0, which the range check refuses.
  const bool isNumber = name.starts_with('F') && std::from_chars(name.data() + 1, end, number).ptr == end;
  return isNumber && number >= 1 && number <= 15 ? keys::F1 + number - 1 : 0;
}

KeyCode KeyNamed(std::string_view name) {
  // A single character stands for itself in lower case, so "A" and "a" both give 97. The inner
  // cast is needed because std::tolower is undefined for negative values, which a non-ASCII char
  // can have.
  if (name.size() == 1) return static_cast<unsigned char>(std::tolower(static_cast<unsigned char>(name[0])));
  static const std::map<std::string_view, KeyCode> names{
      {"Escape", keys::Escape},     {"Return", keys::Return},   {"Enter", keys::Return},
      {"Space", keys::Space},       {"Tab", keys::Tab},         {"Backspace", keys::Backspace},
      {"Delete", keys::Delete},     {"Up", keys::UpArrow},      {"Down", keys::DownArrow},
      {"Right", keys::RightArrow},  {"Left", keys::LeftArrow},  {"Insert", keys::Insert},
      {"Home", keys::Home},         {"End", keys::End},         {"PageUp", keys::PageUp},
      {"PageDown", keys::PageDown}, {"Shift", keys::LeftShift}, {"Pause", keys::Pause}};
  const auto found = names.find(name);
  return found == names.end() ? FunctionKey(name) : found->second;
}

// Reads the words of one line. Each function that takes a word throws an error if it is missing.
class InputScript::Line {
 public:
  Line(const std::string& text, int number) : _words(text), _number(number) {}

  // Reads the time and the name of the event. Returns false if the line is empty or a comment.
  bool ReadTimeAndEvent() {
    std::string first;
    if (!(_words >> first) || first[0] == '#') return false;
    char* end = nullptr;
    at = std::strtod(first.c_str(), &end);
    // std::strtod stops at the first character that it can't read, so "0.5s" leaves `end` at the
    // "s" and is no time.
    const bool isTime = *end == '\0';
    if (!isTime || !(_words >> event)) Fail("expected a time and an event, such as \"0.5 click 960 540\"");
    return true;
  }

  Vector2 TakePoint() {
    Vector2 point;
    if (!(_words >> point.x >> point.y)) Fail("\"" + event + "\" needs a position, such as \"960 540\"");
    return point;
  }
  std::string TakeName() {
    std::string name;
    // std::quoted takes a name in quotation marks with its spaces, and one without them up to the
    // next space.
    if (!(_words >> std::quoted(name))) Fail("\"" + event + "\" needs a name");
    return name;
  }
  KeyCode TakeKey() {
    const std::string name = TakeName();
    const KeyCode key = KeyNamed(name);
    if (key == 0) Fail("there is no key \"" + name + "\"");
    return key;
  }
  int TakeFinger() {
    int finger = 0;
    if (!(_words >> finger) || finger < 1) Fail("\"touch\" needs the number of a finger: 1 or more");
    return finger;
  }
  double TakeDuration() {  // optional
    constexpr double shortestInS = 0.02, usualInS = 0.3;
    double seconds = 0;
    if (_words >> seconds) return std::max(shortestInS, seconds);
    _words.clear();  // so that ExpectEnd() can read what stands there instead
    return usualInS;
  }

  void ExpectEnd() {
    std::string rest;
    if (_words >> rest && rest[0] != '#') Fail("\"" + rest + "\" is unexpected at the end of the line");
  }

  [[noreturn]] void Fail(const std::string& reason) const {
    throw std::runtime_error("line " + std::to_string(_number) + ": " + reason);
  }

  double at = 0;  // seconds
  std::string event;

 private:
  std::istringstream _words;
  int _number;
};

static constexpr double PressInS = 0.05;  // how long a click holds the button down, or a key is held

InputScript::InputScript(std::string_view text) {
  std::istringstream lines{std::string(text)};
  int number = 0;
  for (std::string words; std::getline(lines, words);) {
    ++number;
    Line line(words, number);
    if (!line.ReadTimeAndEvent()) continue;  // empty or a comment
    AddEvent(line);
    line.ExpectEnd();
  }
}

void InputScript::AddEvent(Line& line) {
  const std::string& event = line.event;
  const double at = line.at;
  if (event == "click") {
    AddClick(at, PointerChange::LeftButton, line.TakePoint());
  } else if (event == "right-click") {
    AddClick(at, PointerChange::RightButton, line.TakePoint());
  } else if (event == "move") {
    AddMouseChange(at, Kind::Move, line.TakePoint());
  } else if (event == "down") {
    AddMouseChange(at, Kind::Down, line.TakePoint());
  } else if (event == "up") {
    AddMouseChange(at, Kind::Up, line.TakePoint());
  } else if (event == "drag" || event == "touch") {
    const int pointer = event == "drag" ? PointerChange::Mouse : line.TakeFinger();
    // Both points are taken in statements of their own, because C++ doesn't fix the order in which
    // the arguments of a call are evaluated.
    const Vector2 from = line.TakePoint();
    const Vector2 to = line.TakePoint();
    AddStroke(at, line.TakeDuration(), pointer, [from] { return from; }, [to] { return to; });
  } else if (event == "tap-object") {
    AddTap(at, line.TakeName());
  } else if (event == "touch-object") {
    constexpr double touchInS = 0.08;
    const auto place = [this, name = line.TakeName()] { return Place(name); };
    AddStroke(at, touchInS, PointerChange::FirstFinger, place, place);
  } else if (event == "drag-object") {
    const auto from = [this, name = line.TakeName()] { return Place(name); };
    const auto to = [this, name = line.TakeName()] { return Place(name); };
    AddStroke(at, line.TakeDuration(), PointerChange::Mouse, from, to);
  } else if (event == "wheel") {
    const Vector2 turn = line.TakePoint();
    // The wheel turns wherever earlier steps have left the pointer, because its position is read
    // when this step runs.
    Add(at, [turn](Input& input) {
      input.Change({.kind = Kind::Wheel, .position = input.pointerPosition, .wheel = turn});
    });
  } else if (event == "key") {
    const KeyCode key = line.TakeKey();
    Add(at, [key](Input& input) { input.Press(key); });
    Add(at + PressInS, [key](Input& input) { input.Release(key); });
  } else if (event == "key-down") {
    Add(at, [key = line.TakeKey()](Input& input) { input.Press(key); });
  } else if (event == "key-up") {
    Add(at, [key = line.TakeKey()](Input& input) { input.Release(key); });
  } else if (event == "type") {
    Add(at, [typed = line.TakeName()](Input& input) { input.typedText += typed; });
  } else if (event == "shot") {
    Add(at, [this, file = line.TakeName()](Input&) {
      if (takePicture) takePicture(file);
    });
  } else {
    line.Fail("\"" + event + "\" is not an event");
  }
}

void InputScript::AddClick(double at, PointerChange::Button button, Vector2 place) {
  AddMouseChange(at, Kind::Move, place);
  AddMouseChange(at, Kind::Down, place, button);
  AddMouseChange(at + PressInS, Kind::Up, place, button);
}

void InputScript::AddTap(double at, const std::string& object) {
  Add(at, [this, object](Input& input) {
    const Vector2 place = Place(object);
    input.Change({Kind::Move, place});
    input.Change({Kind::Down, place});
  });
  // The object isn't looked up again, so the release happens where the pointer is, even if the
  // object has moved or vanished since.
  Add(at + PressInS, [](Input& input) { input.Change({Kind::Up, input.pointerPosition}); });
}

void InputScript::AddMouseChange(double at, PointerChange::Kind kind, Vector2 place, int button) {
  Add(at, [=](Input& input) { input.Change({kind, place, PointerChange::Mouse, button}); });
}

void InputScript::Add(double at, std::function<void(Input&)> act) {
  // Finds the first step that is later than `at`. A new step at 2 goes behind those at 2 and
  // before one at 3, so steps with the same time run in the order they were added, and the lines
  // of a script needn't be sorted.
  const auto later =
      std::upper_bound(_steps.begin(), _steps.end(), at, [](double time, const Step& step) { return time < step.at; });
  _steps.insert(later, {at, std::move(act)});
}

void InputScript::AddStroke(double at, double seconds, int pointer, std::function<Vector2()> from,
                            std::function<Vector2()> to) {
  // The objects may move until the stroke begins, so its first step looks up both places for the steps that follow.
  struct Ends {
    Vector2 from, to;
  };
  const auto ends = std::make_shared<Ends>();
  Add(at, [=](Input&) { *ends = {from(), to()}; });
  Add(at, [=](Input& input) {
    // A finger gets no move first, because Input::Change would already count it as touching.
    if (pointer == PointerChange::Mouse) input.Change({Kind::Move, ends->from});
    input.Change({Kind::Down, ends->from, pointer});
  });

  constexpr int movesPerS = 60, minMoves = 4;  // even a quick stroke moves in several steps
  // 0.5 seconds give 30 moves; 0.08 seconds give 4.8, which is cut to 4.
  const int moves = std::max(minMoves, static_cast<int>(seconds * movesPerS));
  for (int i = 1; i <= moves; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(moves);
    // With 4 moves in 0.08 seconds, they come 0.016, 0.032, 0.048 and 0.064 seconds after `at`.
    // The last has a share of 1, so the pointer is already at its goal when it is released at
    // 0.08.
    const double movesAt = at + seconds * i / (moves + 1);  // the last move comes before the release
    Add(movesAt, [=](Input& input) { input.Change({Kind::Move, Lerp(ends->from, ends->to, share), pointer}); });
  }
  Add(at + seconds, [=](Input& input) { input.Change({Kind::Up, ends->to, pointer}); });
}

Vector2 InputScript::Place(const std::string& object) const {
  const std::optional<Vector2> place = findObject ? findObject(object) : std::nullopt;
  if (!place) log::Error("The input script needs \"" + object + "\", which is not on the screen.");
  // A missing object doesn't stop the script: its step acts at (-1, -1), outside the window.
  return place.value_or(Input::OutsideWindow);
}

// Run removes steps from the front, so this stays the time of the last step until that has run,
// then becomes 0.
double InputScript::Length() const { return _steps.empty() ? 0 : _steps.back().at; }

void InputScript::Run(double now, Input& input) {
  // After a long frame, several steps run in one call, so a key may be pressed and released within
  // the same frame.
  while (!_steps.empty() && _steps.front().at <= now) {
    // The step is moved out first, because erasing it from the list would destroy the function
    // that is about to run.
    const Step step = std::move(_steps.front());
    _steps.erase(_steps.begin());
    step.act(input);
  }
}

}  // namespace warfleet
