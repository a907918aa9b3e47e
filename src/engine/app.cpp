#include "engine/app.h"

#include <SDL.h>
#include <SDL_image.h>
#include <SDL_opengl.h>
#include <fcntl.h>
#include <unistd.h>

#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/input/input.h"
#include "engine/objects/component_type.h"
#include "engine/sound/audio.h"
#include "engine/ui/pointer.h"

namespace warfleet {

static const RegisterComponents<Unhurried> registered;

static SDL_Window* s_window = nullptr;
static std::pair<int, int> s_fullScreenSize;  // chosen by the player; 0: the desktop's own resolution, or windowed mode
static bool s_quitAsked = false;
static std::string s_failure;

static float Ratio(int a, int b) { return static_cast<float>(a) / static_cast<float>(b); }
static int Scaled(int length, float scale) { return static_cast<int>(static_cast<float>(length) * scale); }

static void Measure() {
  Screen& screen = Screen::Current();
  int widthInPoints = 1;
  SDL_GetWindowSize(s_window, &widthInPoints, nullptr);
  SDL_GL_GetDrawableSize(s_window, &screen.width, &screen.height);

  const auto [chosenWidth, chosenHeight] = s_fullScreenSize;
  screen.isEnlarged = chosenWidth > 0 && chosenWidth < screen.width && chosenHeight < screen.height;
  if (screen.isEnlarged) {
    // Frames are drawn smaller, and then scaled up to the display. They have its proportions, and are at least as large
    // as the chosen resolution.
    const float scale = std::max(Ratio(chosenWidth, screen.width), Ratio(chosenHeight, screen.height));
    screen.width = Scaled(screen.width, scale);
    screen.height = Scaled(screen.height, scale);
  }
  screen.pixelsPerPoint = Ratio(screen.width, std::max(1, widthInPoints));
}

// Shrinks the window if the usable part of the display has become smaller, for instance because a display was
// unplugged. Otherwise, some buttons could be off-screen. No event reports this, so it is checked every second.
static void FitToDesktop(double now) {
  static double nextCheck = 0;
  if (now < nextCheck) return;
  nextCheck = now + 1;

  SDL_Rect desktop;
  if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(s_window)), &desktop) != 0) return;
  static SDL_Rect lastDesktop{};  // empty at first, so the first check changes nothing
  const SDL_Rect before = std::exchange(lastDesktop, desktop);
  if (desktop.w >= before.w && desktop.h >= before.h) return;
  if (SDL_GetWindowFlags(s_window) & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MAXIMIZED)) return;
  int width = 0, height = 0;
  SDL_GetWindowSize(s_window, &width, &height);
  if (width > desktop.w || height > desktop.h) Screen::SetWindowed(width, height);  // shrinks it to the desktop
}

static void SetHints(bool isHidden) {
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_RENDER_DRIVER, "opengl");
  SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "0");
  // A hidden program reads no events, so SDL must not turn signals into quit events.
  if (isHidden) SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
}

// Returns false if video can't start, or if a visible window has no display. SDL itself would then just show nothing.
static bool StartVideo(bool isHidden) {
  if (SDL_Init(SDL_INIT_VIDEO) != 0) return false;
  const bool isDriverChosen = SDL_GetHint(SDL_HINT_VIDEODRIVER) != nullptr;
  if (isHidden || isDriverChosen) return true;
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  const bool showsNothing = driver == "offscreen" || driver == "dummy" || driver == "evdev";
  return SDL_GetNumVideoDisplays() > 0 && !showsNothing;
}

// Returns the size of the window, scaled down if the display is too small for it.
static std::pair<int, int> FittingSize(const Application::Options& options) {
  const std::pair wanted(options.width, options.height);
  SDL_Rect desktop;
  if (options.isHidden || SDL_GetDisplayUsableBounds(0, &desktop) != 0) return wanted;
  if (options.width <= desktop.w && options.height <= desktop.h) return wanted;
  const float scale = std::min(Ratio(desktop.w, options.width), Ratio(desktop.h, options.height));
  return {Scaled(options.width, scale), Scaled(options.height, scale)};
}

static void SetIcon(SDL_Window* window) {
  SDL_Surface* const icon = IMG_Load((files::Content() + "/pictures/ui-AppIcon@0.png").c_str());
  if (!icon) return;
  SDL_SetWindowIcon(window, icon);
  SDL_FreeSurface(icon);
}

static SDL_Window* OpenWindow(const Application::Options& options) {
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);  // no depth buffer: everything is drawn back to front
  const auto [width, height] = FittingSize(options);
  Uint32 flags = SDL_WINDOW_ALLOW_HIGHDPI;
  if (!options.isHidden) flags |= SDL_WINDOW_RESIZABLE;
  constexpr int middle = SDL_WINDOWPOS_CENTERED;
  SDL_Window* const window = SDL_CreateWindow(options.title.c_str(), middle, middle, width, height, flags);
  if (!window) throw std::runtime_error(std::string("The game's window can't be opened: ") + SDL_GetError());
  return window;
}

// Some faults appear only with certain graphics drivers.
static void LogGraphicsDriver() {
  using GetString = const char*(APIENTRY*)(GLenum);
  const auto getString = reinterpret_cast<GetString>(SDL_GL_GetProcAddress("glGetString"));
  if (!getString) return;
  std::string driver = SDL_GetCurrentVideoDriver();
  for (const GLenum part : {GL_RENDERER, GL_VERSION}) {
    if (const char* const text = getString(part)) driver += std::string(", ") + text;
  }
  log::Message("Graphics: " + driver);
}

Application::Application(const Options& options) {
  SetHints(options.isHidden);
  if (!StartVideo(options.isHidden)) throw std::runtime_error("The game needs a display, but none was found.");
  _window = OpenWindow(options);
  s_window = _window;
  _renderer = std::make_unique<Renderer>(*_window);
  SetIcon(_window);

  // SDL starts with text input on: a phone's keyboard would cover the screen, and an input method could take the keys.
  SDL_StopTextInput();
  if (!options.isHidden) {
    LogGraphicsDriver();
    SDL_SetWindowMinimumSize(_window, 800, 450);
    Audio::Device().Open();
  }
  Measure();
}

Application::~Application() {
  Scenes::Current().RemoveAll();
  Audio::Device().Close();
  _renderer.reset();
  s_window = nullptr;
  SDL_DestroyWindow(_window);
  SDL_Quit();
}

void Application::AskToQuit() { s_quitAsked = true; }

std::map<const void*, std::function<bool()>>& Application::QuitChecks() {
  static std::map<const void*, std::function<bool()>> askers;
  return askers;
}

std::function<void(const std::exception&)>& Application::Failed() {
  static std::function<void(const std::exception&)> failed;
  return failed;
}

void Application::Fail(std::string reason) { s_failure = std::move(reason); }

void Application::FailAsDamaged(const std::exception& reason) {
  Fail(std::string("Parts of the game are missing or damaged. Please install it again. (") + reason.what() + ")");
}

// Returns the position of a pixel in window coordinates, from the upper left: "960 540".
static std::string PlaceInWindow(Vector2 pixel) {
  const Screen& screen = Screen::Current();
  const float fromTop = static_cast<float>(screen.height) - pixel.y;
  const long x = std::lround(pixel.x / screen.pixelsPerPoint);
  const long y = std::lround(fromTop / screen.pixelsPerPoint);
  return std::to_string(x) + " " + std::to_string(y);
}

// Returns whether a click on the centre of the object would hit something else, such as the loading screen.
static bool IsCovered(const Renderer::Sighting& seen) {
  const SceneObject* const hit = ui::PointerRouter::Instance().Hit(seen.centre);
  return hit && !ui::IsWithin(hit, &seen.object) && !ui::IsWithin(&seen.object, hit);
}

std::string Application::DescribePlaceOf(const std::string& name) {
  const std::optional<Renderer::Sighting> seen = _renderer->Find(name, Scenes::Current().All());
  if (!seen) return name + " is not visible";
  return name + (IsCovered(*seen) ? " is covered at " : " is at ") + PlaceInWindow(seen->centre);
}

void Application::AnswerPositionQueries() {
  char letter;
  while (::read(_queries, &letter, 1) == 1) {  // tools write the names of objects to this pipe; read() doesn't block
    if (letter != '\n') {
      _query += letter;
      continue;
    }
    log::Message(DescribePlaceOf(_query));
    _query.clear();
  }
}

// Unlike a steady clock, also counts the time while the device is asleep.
static double SecondsSinceStart() {
  timespec time{};
  ::clock_gettime(CLOCK_BOOTTIME, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

// Returns whether the game was asked to quit and all checks agree. Calls every check, even if one has refused.
static bool MustQuit() {
  if (!std::exchange(s_quitAsked, false)) return false;
  bool mayQuit = true;
  for (const auto& [owner, agrees] : std::map(Application::QuitChecks())) mayQuit &= agrees();
  return mayQuit;
}

// Opens the pipe through which tools ask where objects are on the screen. Returns -1 if there is none.
static int OpenQueries() {
  const char* const pipe = std::getenv("WARFLEET_QUESTIONS");
  return pipe ? ::open(pipe, O_RDONLY | O_NONBLOCK) : -1;
}

// Waits for the rest of the frame. Without vertical sync, or with a hidden window, nothing else limits the frame rate.
static void WaitForNextFrame(double frameLength, double used) {
  constexpr double margin = 0.001;  // seconds, because SDL_Delay may take a little longer
  if (used >= frameLength - 2 * margin) return;
  SDL_Delay(static_cast<Uint32>((frameLength - margin - used) * 1000));
}

void Application::Run() {
  _queries = OpenQueries();
  // In seconds. After a longer frame, for example because the device slept, the game continues where it stopped.
  constexpr double longestFrame = 0.1;
  double last = SecondsSinceStart();
  while (true) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) Handle(event);
    if (MustQuit()) break;

    const double now = SecondsSinceStart();
    const double elapsed = now - last;
    last = now;
    if (_queries >= 0) AnswerPositionQueries();
    FitToDesktop(now);

    Scenes::Current().GetClock().AddMissedTime(std::max(0.0, elapsed - longestFrame));
    Frame(std::min(elapsed, longestFrame));
    WaitForNextFrame(FrameLength(), SecondsSinceStart() - now);
  }
  Scenes::Current().Quit();
}

double Application::FrameLength() const {
  constexpr double idleDelayInS = 5;  // by then, all animations that the last input started have ended
  return Unhurried::present > 0 && _untouchedFor > idleDelayInS ? 1.0 / 30 : 1.0 / 60;
}

// Runs the action and passes exceptions to `Failed`, so that the player can continue in another scene.
template <class Action>
static void Attempt(const Action& action) {
  try {
    action();
  } catch (const std::exception& exception) {
    if (!Application::Failed()) throw;
    Application::Failed()(exception);
  }
}

// Plays the sounds as heard from the first camera.
static void UpdateSound() {
  const Camera* camera = nullptr;
  for (const Scene* scene : Scenes::Current().All()) {
    if (!camera) camera = Camera::Main(*scene);
  }
  if (camera) Audio::Device().SetListener(camera->GameObject().WorldPosition(), 2 * camera->orthographicSize);
  Audio::Device().Update();
}

void Application::Frame(double seconds, bool isSeen) {
  Input& input = Input::Current();
  _untouchedFor = input.IsUsed() ? 0 : _untouchedFor + seconds;
  Attempt([&] {
    if (input.router) input.router->Route(input.changes);
    Scenes::Current().Frame(seconds);
  });
  input.EndFrame();
  if (!s_failure.empty()) throw std::runtime_error(std::exchange(s_failure, ""));  // ends the program
  UpdateSound();
  Draw(isSeen && !_isPaused);
}

// A new scene isn't laid out until its first frame, so the window keeps showing the old picture until then.
void Application::Draw(bool isSeen) {
  Scenes& scenes = Scenes::Current();
  const bool isSceneNew = _sceneChangeCount != scenes.ChangeCount();
  _sceneChangeCount = scenes.ChangeCount();
  if (isSceneNew) {
    _renderer->GetTextures().BeginScene();
  } else if (isSeen) {
    Attempt([&] { _renderer->Show(scenes.All()); });
  }
}

void Application::Pause(bool paused) {
  if (paused == _isPaused) return;
  _isPaused = paused;
  Scenes::Current().Pause(paused);
}

// Returns the code of the key at this position of an English keyboard, or 0 if it has no character.
static KeyCode CodeAtPosition(SDL_Scancode scancode) {
  static constexpr std::string_view codes = "abcdefghijklmnopqrstuvwxyz1234567890\r\x1b\b\t -=[]\\#;'`,./";
  const int position = scancode - SDL_SCANCODE_A;
  const bool hasCode = position >= 0 && position < static_cast<int>(codes.size());
  return hasCode ? codes[static_cast<size_t>(position)] : 0;
}

// The codes of keys without a character.
static const std::unordered_map<SDL_Keycode, KeyCode>& SpecialKeys() {
  static const std::unordered_map<SDL_Keycode, KeyCode> codes = [] {
    std::unordered_map<SDL_Keycode, KeyCode> all{{SDLK_KP_0, keys::Keypad0},      {SDLK_KP_ENTER, keys::KeypadEnter},
                                                 {SDLK_UP, keys::UpArrow},        {SDLK_DOWN, keys::DownArrow},
                                                 {SDLK_RIGHT, keys::RightArrow},  {SDLK_LEFT, keys::LeftArrow},
                                                 {SDLK_INSERT, keys::Insert},     {SDLK_HOME, keys::Home},
                                                 {SDLK_END, keys::End},           {SDLK_PAGEUP, keys::PageUp},
                                                 {SDLK_PAGEDOWN, keys::PageDown}, {SDLK_RSHIFT, keys::RightShift},
                                                 {SDLK_LSHIFT, keys::LeftShift},  {SDLK_CLEAR, keys::Clear},
                                                 {SDLK_PAUSE, keys::Pause}};
    for (int i = 0; i < 9; ++i) all[SDLK_KP_1 + i] = keys::Keypad1 + i;
    for (int i = 0; i < 12; ++i) all[SDLK_F1 + i] = keys::F1 + i;
    for (int i = 0; i < 3; ++i) all[SDLK_F13 + i] = keys::F13 + i;  // SDL's codes have a gap after F12
    return all;
  }();
  return codes;
}

// Returns whether any key of the layout types this letter. The KeyCode of a letter is also its SDL_Keycode.
static bool CanType(KeyCode letter) { return SDL_GetScancodeFromKey(letter) != SDL_SCANCODE_UNKNOWN; }

// Returns the code that stands for this key in saved key bindings. Arabic letters have no codes, so their keys get the
// code of the character at the same position on an English keyboard.
static KeyCode CodeOf(const SDL_Keysym& pressed) {
  const KeyCode codeAtPosition = CodeAtPosition(pressed.scancode);
  const bool isForLetter = codeAtPosition >= keys::A && codeAtPosition <= keys::Z;
  if (isForLetter && !CanType(codeAtPosition)) return codeAtPosition;  // Hebrew keyboards have punctuation at Q and W

  const bool isAscii = pressed.sym > 0 && pressed.sym < 128;
  if (isAscii) return pressed.sym;
  const auto special = SpecialKeys().find(pressed.sym);
  return special == SpecialKeys().end() ? codeAtPosition : special->second;
}

void Application::Handle(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT: AskToQuit(); break;
    case SDL_RENDER_TARGETS_RESET: _renderer->WindowChanged(); break;
    case SDL_WINDOWEVENT: HandleWindowChange(event.window); break;
    default: TakeInput(event);
  }
}

void Application::HandleWindowChange(const SDL_WindowEvent& change) {
  _renderer->WindowChanged();
  Input& input = Input::Current();
  switch (change.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED: Measure(); break;
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_HIDDEN: Pause(true); break;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_SHOWN: Pause(false); break;
    case SDL_WINDOWEVENT_LEAVE: input.Change({PointerChange::Kind::Move, Input::OutsideWindow}); break;
    case SDL_WINDOWEVENT_FOCUS_GAINED: input.hasFocus = true; break;
    case SDL_WINDOWEVENT_FOCUS_LOST: input.hasFocus = false; break;
  }
}

// Converts window coordinates, from the upper left, to pixels from the lower left.
static Vector2 PixelAt(int x, int y) {
  const Screen& screen = Screen::Current();
  return {static_cast<float>(x) * screen.pixelsPerPoint,
          static_cast<float>(screen.height) - static_cast<float>(y) * screen.pixelsPerPoint};
}

static void TakeMouseMotion(const SDL_MouseMotionEvent& motion) {
  const bool isFinger = Device::Current().isMouseFinger;
  const bool isButtonHeld = motion.state != 0;
  if (isFinger && !isButtonHeld) return;
  const int pointer = isFinger ? PointerChange::FirstFinger : PointerChange::Mouse;
  Input::Current().Change({PointerChange::Kind::Move, PixelAt(motion.x, motion.y), pointer});
}

static int ButtonNumber(Uint8 button) {
  if (button == SDL_BUTTON_LEFT) return PointerChange::LeftButton;
  return button == SDL_BUTTON_RIGHT ? PointerChange::RightButton : PointerChange::MiddleButton;
}

static void TakeMouseButton(PointerChange::Kind kind, const SDL_MouseButtonEvent& event) {
  const Vector2 place = PixelAt(event.x, event.y);
  if (Device::Current().isMouseFinger) {
    Input::Current().Change({kind, place, PointerChange::FirstFinger});
  } else {
    Input::Current().Change({kind, place, PointerChange::Mouse, ButtonNumber(event.button)});
  }
}

static void TakeTouch(PointerChange::Kind kind, const SDL_TouchFingerEvent& finger) {
  const Screen& screen = Screen::Current();
  const Vector2 place{finger.x * static_cast<float>(screen.width), (1 - finger.y) * static_cast<float>(screen.height)};
  constexpr SDL_FingerID mostFingers = 1'000'000;  // some systems use IDs that don't fit into 32 bits
  const int pointer = static_cast<int>(finger.fingerId % mostFingers) + PointerChange::FirstFinger;
  Input::Current().Change({kind, place, pointer});
}

void Application::TakeInput(const SDL_Event& event) {
  using Kind = PointerChange::Kind;
  Input& input = Input::Current();
  switch (event.type) {
    case SDL_MOUSEMOTION: TakeMouseMotion(event.motion); break;
    case SDL_MOUSEBUTTONDOWN: TakeMouseButton(Kind::Down, event.button); break;
    case SDL_MOUSEBUTTONUP: TakeMouseButton(Kind::Up, event.button); break;
    case SDL_MOUSEWHEEL:
      input.Change({.kind = Kind::Wheel,
                    .position = input.pointerPosition,
                    .wheel = {event.wheel.preciseX, event.wheel.preciseY}});
      break;
    case SDL_FINGERDOWN: TakeTouch(Kind::Down, event.tfinger); break;
    case SDL_FINGERMOTION: TakeTouch(Kind::Move, event.tfinger); break;
    case SDL_FINGERUP: TakeTouch(Kind::Up, event.tfinger); break;
    case SDL_KEYDOWN:
      if (event.key.keysym.sym == SDLK_TAB && (event.key.keysym.mod & KMOD_ALT)) break;  // Alt+Tab switches windows
      if (!event.key.repeat || input.isTextFieldActive) input.Press(CodeOf(event.key.keysym));
      break;
    case SDL_KEYUP: input.Release(CodeOf(event.key.keysym)); break;
    case SDL_TEXTINPUT: input.typedText += event.text.text; break;
  }
}

// Returns the place of a window in the middle of the desktop. Makes it smaller if it doesn't fit.
static SDL_Rect PlaceOnDesktop(int width, int height) {
  int titleBar = 0;
  SDL_GetWindowBordersSize(s_window, &titleBar, nullptr, nullptr, nullptr);
  SDL_Rect desktop;
  if (SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(s_window), &desktop) != 0)
    return {SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height};
  const int freeHeight = desktop.h - titleBar;
  width = std::min(width, desktop.w);
  height = std::min(height, freeHeight);
  return {desktop.x + (desktop.w - width) / 2, desktop.y + titleBar + (freeHeight - height) / 2, width, height};
}

void Screen::SetWindowed(int width, int height) {
  if (!s_window) {
    Current().width = width;
    Current().height = height;
    return;
  }

  s_fullScreenSize = {};  // so that Measure() doesn't enlarge the frames of a window
  SDL_SetWindowFullscreen(s_window, 0);
  const SDL_Rect place = PlaceOnDesktop(width, height);
  SDL_SetWindowSize(s_window, place.w, place.h);
  SDL_SetWindowPosition(s_window, place.x, place.y);
  Measure();
}

// Without a window manager, SDL_SetWindowFullscreen alone would leave the window as it is.
static void FillDisplay() {
  SDL_Rect display;
  const bool isFullScreen = SDL_GetWindowFlags(s_window) & SDL_WINDOW_FULLSCREEN;
  if (isFullScreen || SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(s_window), &display) != 0) return;
  SDL_SetWindowSize(s_window, display.w, display.h);
  SDL_SetWindowPosition(s_window, display.x, display.y);
}

// Leaves the desktop's resolution alone, so that a crash can't leave it changed; smaller frames are scaled up. If the
// player chose the full resolution, the game adapts whenever the display's resolution changes.
void Screen::SetFullScreen(int width, int height) {
  if (!s_window) return;
  int displayWidth = 0, displayHeight = 0;
  DisplaySize(displayWidth, displayHeight);
  const bool isReduced = width < displayWidth || height < displayHeight;
  s_fullScreenSize = isReduced ? std::pair(width, height) : std::pair(0, 0);
  FillDisplay();
  SDL_SetWindowFullscreen(s_window, SDL_WINDOW_FULLSCREEN_DESKTOP);
  Measure();
}

void Screen::SetVerticalSync(bool on) {
  if (s_window) SDL_RenderSetVSync(SDL_GetRenderer(s_window), on ? 1 : 0);
}

// SDL's list of displays isn't updated after startup, so the size of a full-screen window is more reliable.
void Screen::DisplaySize(int& width, int& height) {
  SDL_DisplayMode mode;
  if (s_window && (SDL_GetWindowFlags(s_window) & SDL_WINDOW_FULLSCREEN)) {
    SDL_GL_GetDrawableSize(s_window, &width, &height);
  } else if (s_window && SDL_GetDesktopDisplayMode(SDL_GetWindowDisplayIndex(s_window), &mode) == 0) {
    width = mode.w;
    height = mode.h;
  } else {
    width = Current().width;
    height = Current().height;
  }
}

}  // namespace warfleet
