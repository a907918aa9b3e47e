// The program around the scenes: a window (or none), the main loop, and what the player does with mouse, touch and
// keys.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/drawing/renderer.h"
#include "engine/objects/scenes.h"

struct SDL_Window;
union SDL_Event;

namespace warfleet {

// In a scene that has one, the display goes at half the pace while nobody touches anything: menus with a sea behind
// them need not empty a phone's battery.
class Unhurried final : public Component {
 public:
  void OnSwitchedOn() override { ++present; }
  void OnSwitchedOff() override { --present; }
  static inline int present = 0;
};

class Application {
 public:
  struct Options {
    std::string title = "Warfleet";
    int width = 1600;
    int height = 900;
    bool isHidden = false;  // the stage draws without a window on the screen
  };
  explicit Application(const Options& options);
  ~Application();

  // Runs until the window is closed, the system ends the program or the game asks for it.
  void Run();
  // One frame of a given length: input, all scenes and, unless nobody looks, drawing.
  void Frame(double seconds, bool isSeen = true);
  // How long the next one should take, in seconds.
  double FrameLength() const;

  Renderer& GetRenderer() { return *_renderer; }

  // The game's own way out. Everyone who was asked may refuse, as with the window's close button.
  static void AskToQuit();
  // Called on every request to quit, each under its owner; false keeps the program running.
  static std::map<const void*, std::function<bool()>>& MayQuit();

  // Told of an exception that left a frame or a press, so that the game can go on elsewhere. Without it the program
  // ends.
  static std::function<void(const std::exception&)>& Failed();
  // Mouse, fingers and keys.
  static void TakeInput(const SDL_Event& event);
  // Ends the program after this frame: `Run` throws with the reason.
  static void Fail(std::string reason);
  // The same, when the player can only install the game again.
  static void FailAsDamaged(const std::exception& reason);

 private:
  void Handle(const SDL_Event& event);
  void AnswerQuestions();
  void Pause(bool paused);

  SDL_Window* _window = nullptr;
  std::unique_ptr<Renderer> _renderer;
  bool _isPaused = false;
  double _untouchedFor = 0;  // seconds
  int _timesChanged = 0;
  // For programs that play in the real window: they write names of objects to the pipe WARFLEET_QUESTIONS, and read in
  // the log where to click, in pixels from the upper left.
  int _questions = -1;
  std::string _question;
  bool _ends = false;
};

}  // namespace warfleet
