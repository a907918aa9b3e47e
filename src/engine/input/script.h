// Scripted input for tools/stage and tests, one event per line:
//
//   0.5 click 960 540            # pixels from the lower left; "right-click" likewise
//   1.0 drag 100 100 500 500 0.3 # from, to, seconds
//   1.2 move 300 300
//   1.5 down 300 300             # and "up"
//   2   key Escape               # pressed and released; "key-down", "key-up" to hold it
//   2.5 type "Hello"
//   3   wheel 0 1
//   3.5 touch 1 300 300 500 300 0.5   # finger, from, to, seconds
//   4   tap-object PauseButton   # wherever it is on the screen; "touch-object" with a finger
//   4.5 drag-object Card/Icon Slot3 0.4
//   5   shot pause.png
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/input/input.h"

namespace warfleet {

KeyCode KeyNamed(std::string_view name);  // "Escape", "F1", "A"; 0 if there is no such key

class InputScript {
 public:
  // Throws an error with the number of the first faulty line.
  explicit InputScript(std::string_view text);
  InputScript(const InputScript&) = delete;  // the steps refer to this object

  // Applies all events that are due.
  void Run(double now, Input& input);
  bool IsDone() const { return _steps.empty(); }
  double Length() const;

  // Returns the centre of an object on the screen, or nothing if it isn't visible.
  std::function<std::optional<Vector2>(const std::string&)> findObject;
  std::function<void(const std::string&)> takePicture;

 private:
  struct Step {
    double at;
    std::function<void(Input&)> act;
  };
  class Line;

  void AddEvent(Line& line);
  void AddClick(double at, PointerChange::Button button, Vector2 place);
  void AddTap(double at, const std::string& object);
  void AddMouseChange(double at, PointerChange::Kind kind, Vector2 place, int button = PointerChange::LeftButton);
  void AddStroke(double at, double seconds, int pointer, std::function<Vector2()> from, std::function<Vector2()> to);
  void Add(double at, std::function<void(Input&)> act);
  Vector2 Place(const std::string& object) const;

  std::vector<Step> _steps;  // sorted by time
};

}  // namespace warfleet
