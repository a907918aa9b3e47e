// Input written down beforehand, one event a line, for the stage and for tests:
//
//   0.5 click 960 540            # pixels from the lower left; "right-click" likewise
//   1.0 drag 100 100 500 500 0.3 # from, to, seconds it takes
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

KeyCode KeyNamed(std::string_view name);  // "Escape", "F1", "A"; 0 when there is none

class InputScript {
 public:
  // Throws with the line of the first fault.
  explicit InputScript(std::string_view text);
  InputScript(const InputScript&) = delete;  // its steps refer to it

  // Gives the input whatever is due by now.
  void Run(double now, Input& input);
  bool IsDone() const { return _steps.empty(); }
  double Length() const;

  // The middle of an object on the screen; nothing when it is not seen.
  std::function<std::optional<Vector2>(const std::string&)> findObject;
  std::function<void(const std::string&)> takePicture;

 private:
  struct Step {
    double at;
    std::function<void(Input&)> act;
  };
  void Add(double at, std::function<void(Input&)> act);
  void Stroke(double at, double seconds, int pointer, std::function<Vector2()> from, std::function<Vector2()> to);
  Vector2 Place(const std::string& object) const;

  std::vector<Step> _steps;  // in order of time
};

}  // namespace warfleet
