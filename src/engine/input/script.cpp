#include "engine/input/script.h"

#include <iomanip>
#include <sstream>

#include "engine/base/log.h"

namespace warfleet {

using Kind = PointerChange::Kind;

KeyCode KeyNamed(std::string_view name) {
  if (name.size() == 1) return static_cast<unsigned char>(std::tolower(static_cast<unsigned char>(name[0])));
  static const std::map<std::string_view, KeyCode> names{
      {"Escape", keys::Escape},     {"Return", keys::Return},   {"Enter", keys::Return},
      {"Space", keys::Space},       {"Tab", keys::Tab},         {"Backspace", keys::Backspace},
      {"Delete", keys::Delete},     {"Up", keys::UpArrow},      {"Down", keys::DownArrow},
      {"Right", keys::RightArrow},  {"Left", keys::LeftArrow},  {"Insert", keys::Insert},
      {"Home", keys::Home},         {"End", keys::End},         {"PageUp", keys::PageUp},
      {"PageDown", keys::PageDown}, {"Shift", keys::LeftShift}, {"Pause", keys::Pause}};
  if (const auto found = names.find(name); found != names.end()) return found->second;
  if (name.size() <= 3 && name[0] == 'F') return keys::F1 - 1 + std::atoi(std::string(name.substr(1)).c_str());
  return 0;
}

InputScript::InputScript(std::string_view text) {
  std::istringstream lines{std::string(text)};
  int number = 0;
  for (std::string line; std::getline(lines, line);) {
    ++number;
    const auto fail = [&](const std::string& what) {
      throw std::runtime_error("line " + std::to_string(number) + ": " + what);
    };
    std::istringstream words(line);
    std::string first, what;
    if (!(words >> first) || first[0] == '#') continue;
    char* end = nullptr;
    const double at = std::strtod(first.c_str(), &end);
    if (*end || !(words >> what)) fail("expected a time and an event, such as \"0.5 click 960 540\"");
    const auto point = [&] {
      Vector2 place;
      if (!(words >> place.x >> place.y)) fail("\"" + what + "\" needs a position, such as \"960 540\"");
      return place;
    };
    const auto word = [&] {
      std::string text;
      if (!(words >> std::quoted(text))) fail("\"" + what + "\" needs a name");
      return text;
    };
    const auto seconds = [&] {
      double time = 0.3;
      words >> time;
      return std::max(0.02, time);
    };
    const auto change = [&](double time, Kind kind, Vector2 place, int button = 0) {
      Add(time, [=](Input& input) { input.Change({kind, place, 0, button, {}}); });
    };
    constexpr double press = 0.05;
    if (what == "click" || what == "right-click") {
      const Vector2 place = point();
      const int button = what == "click" ? 0 : 1;
      change(at, Kind::Move, place);
      change(at, Kind::Down, place, button);
      change(at + press, Kind::Up, place, button);
    } else if (what == "move" || what == "down" || what == "up") {
      change(at, what == "move" ? Kind::Move : what == "down" ? Kind::Down : Kind::Up, point());
    } else if (what == "drag") {
      const Vector2 from = point(), to = point();
      Stroke(at, seconds(), 0, [from] { return from; }, [to] { return to; });
    } else if (what == "touch") {
      int finger = 0;
      if (!(words >> finger) || finger < 1) fail("\"touch\" needs the number of a finger: 1 or more");
      const Vector2 from = point(), to = point();
      Stroke(at, seconds(), finger, [from] { return from; }, [to] { return to; });
    } else if (what == "tap-object") {
      const std::string name = word();
      const auto tap = [this, name](Kind kind) {
        return [this, name, kind](Input& input) {
          const Vector2 place = kind == Kind::Up ? input.pointerPosition : Place(name);
          if (kind == Kind::Down) input.Change({Kind::Move, place, 0, 0, {}});
          input.Change({kind, place, 0, 0, {}});
        };
      };
      Add(at, tap(Kind::Down));
      Add(at + press, tap(Kind::Up));
    } else if (what == "touch-object") {
      const auto place = [this, name = word()] { return Place(name); };
      Stroke(at, 0.08, 1, place, place);
    } else if (what == "drag-object") {
      const std::string name = word(), onto = word();
      Stroke(at, seconds(), 0, [this, name] { return Place(name); }, [this, onto] { return Place(onto); });
    } else if (what == "wheel") {
      const Vector2 turn = point();
      Add(at, [turn](Input& input) { input.Change({Kind::Wheel, input.pointerPosition, 0, 0, turn}); });
    } else if (what == "key" || what == "key-down" || what == "key-up") {
      const std::string name = word();
      const KeyCode key = KeyNamed(name);
      if (key == 0) fail("there is no key \"" + name + "\"");
      if (what != "key-up") Add(at, [key](Input& input) { input.Press(key); });
      if (what != "key-down") Add(at + (what == "key" ? press : 0), [key](Input& input) { input.Release(key); });
    } else if (what == "type") {
      const std::string typed = word();
      Add(at, [typed](Input& input) { input.typedText += typed; });
    } else if (what == "shot") {
      const std::string file = word();
      Add(at, [this, file](Input&) {
        if (takePicture) takePicture(file);
      });
    } else {
      fail("\"" + what + "\" is not an event");
    }
    std::string rest;
    if (words >> rest && rest[0] != '#') fail("\"" + rest + "\" is unexpected at the end of the line");
  }
}

void InputScript::Add(double at, std::function<void(Input&)> act) {
  const auto later =
      std::upper_bound(_steps.begin(), _steps.end(), at, [](double time, const Step& step) { return time < step.at; });
  _steps.insert(later, {at, std::move(act)});
}

void InputScript::Stroke(double at, double seconds, int pointer, std::function<Vector2()> from,
                         std::function<Vector2()> to) {
  struct Ends {
    Vector2 from, to;
  };
  const auto ends = std::make_shared<Ends>();
  Add(at, [=](Input& input) {
    *ends = {from(), to()};
    if (pointer == 0) input.Change({Kind::Move, ends->from, 0, 0, {}});
    input.Change({Kind::Down, ends->from, pointer, 0, {}});
  });
  const int moves = std::max(4, static_cast<int>(seconds * 60));
  for (int i = 1; i <= moves; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(moves);
    Add(at + seconds * i / (moves + 1),
        [=](Input& input) { input.Change({Kind::Move, Lerp(ends->from, ends->to, share), pointer, 0, {}}); });
  }
  Add(at + seconds, [=](Input& input) { input.Change({Kind::Up, ends->to, pointer, 0, {}}); });
}

Vector2 InputScript::Place(const std::string& object) const {
  const std::optional<Vector2> place = findObject ? findObject(object) : std::nullopt;
  if (!place) log::Error("The input script needs \"" + object + "\", which is not on the screen.");
  return place.value_or(Vector2{-1, -1});
}

double InputScript::Length() const { return _steps.empty() ? 0 : _steps.back().at; }

void InputScript::Run(double now, Input& input) {
  while (!_steps.empty() && _steps.front().at <= now) {
    const Step step = std::move(_steps.front());
    _steps.erase(_steps.begin());
    step.act(input);
  }
}

}  // namespace warfleet
