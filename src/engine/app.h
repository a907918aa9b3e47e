// The application that runs the scenes: its window (which may be hidden), the main loop and the player's input.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/drawing/renderer.h"
#include "engine/objects/scenes.h"

struct SDL_Window;
struct SDL_WindowEvent;
union SDL_Event;

namespace warfleet {

// While active, halves the frame rate when the player is idle, so that animated menus don't drain a phone's battery.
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
    bool isHidden = false;  // for tools/stage, which draws without a visible window
  };
  explicit Application(const Options& options);
  ~Application();

  // Runs until the window is closed, the system ends the program or the game asks to quit.
  void Run();
  // Runs one frame of the given length: input, all scenes and, unless `isSeen` is false, drawing.
  void Frame(double seconds, bool isSeen = true);
  // Returns how long the next frame should take, in seconds.
  double FrameLength() const;

  Renderer& GetRenderer() { return *_renderer; }

  // Asks to quit, as the window's close button does. Any callback in `QuitChecks` can refuse.
  static void AskToQuit();
  // Callbacks that can refuse to quit by returning false, keyed by their owners.
  static std::map<const void*, std::function<bool()>>& QuitChecks();

  // Called with an exception that escaped from a frame, so that the game can continue in another scene. If this
  // callback isn't set, the exception ends the program.
  static std::function<void(const std::exception&)>& Failed();
  // Passes a mouse, touch or keyboard event to `Input::Current()`.
  static void TakeInput(const SDL_Event& event);
  // Ends the program after this frame: `Run` throws an exception with this reason.
  static void Fail(std::string reason);
  // Like `Fail`, but the message also advises the player to reinstall the game.
  static void FailAsDamaged(const std::exception& reason);

 private:
  void Handle(const SDL_Event& event);
  void HandleWindowChange(const SDL_WindowEvent& change);
  void AnswerPositionQueries();
  std::string DescribePlaceOf(const std::string& name);
  void Draw(bool isSeen);
  void Pause(bool paused);

  SDL_Window* _window = nullptr;
  std::unique_ptr<Renderer> _renderer;
  bool _isPaused = false;
  double _untouchedFor = 0;  // seconds
  int _sceneChangeCount = 0;
  // For tools that play in the real window. They write the names of objects to the named pipe at $WARFLEET_QUESTIONS;
  // the log answers with the position to click, in window coordinates from the upper left, and whether something covers
  // the object there. -1: no such pipe.
  int _queries = -1;
  std::string _query;
};

}  // namespace warfleet
