// Runs a scene or a template without a window and saves pictures of it. See tools/stage.
#include <fmt/format.h>
#include <sndfile.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <thread>

#include "battle/buildables/target.h"
#include "battle/hulls/hull_damage.h"
#include "data/model/application_model.h"
#include "engine/app.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/files/document.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/input/script.h"
#include "engine/objects/templates.h"
#include "engine/sound/audio.h"
#include "engine/ui/rect.h"
#include "network/service/online.h"
#include "wanderer.h"

using namespace warfleet;

namespace {

// Turns the command line into one run of fixed 1/60 second frames. Read fills these options, and
// Run hands them on to ShowTemplate and Recording, which don't change them. In each frame input is
// applied first, then the game advances, then the sound of that frame is recorded, and a picture
// may follow. An empty text or optional here means that the feature is off.
struct Options {
  std::string what, input, shot, sound, only, look = "player";
  // With shotsEvery at 0 no series of pictures is taken, and Run saves a single one at the end if
  // a file is named.
  double seconds = 1, shotsEvery = 0, timeScale = 1;
  int width = 1920, height = 1080;
  int seed = 1;                 // for the random numbers
  std::optional<int> wanderer;  // seed of a simulated player who gives random input
  // Game seconds per real second. Set if the simulated player meets players in other processes, because all their
  // clocks must run at the same pace.
  std::optional<double> pace;
  bool measures = false;
};

// Starts at 1 because the first argument is the program itself. If an option is repeated, the last
// value wins. Bad input ends in an exception, which main logs.
Options Read(int count, char** arguments) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string_view argument = arguments[i];
    // Moves the loop's own index forward, so the value isn't read again as an argument. It must
    // therefore be called just once per option.
    const auto value = [&]() -> std::string {
      if (i + 1 >= count) throw std::runtime_error(std::string(argument) + " needs a value");
      return arguments[++i];
    };
    if (argument == "--seconds") {
      options.seconds = std::stod(value());
    } else if (argument == "--size") {
      const std::string size = value();
      // The result is the count of numbers read: "1920x1080" gives 2, while "1920" gives 1 and is
      // refused.
      if (std::sscanf(size.c_str(), "%dx%d", &options.width, &options.height) != 2)
        throw std::runtime_error("--size must look like 1920x1080");
    } else if (argument == "--input") {
      options.input = value();
    } else if (argument == "--shot") {
      options.shot = value();
    } else if (argument == "--shots-every") {
      options.shotsEvery = std::stod(value());
    } else if (argument == "--time-scale") {
      options.timeScale = std::stod(value());
    } else if (argument == "--look") {
      options.look = value();
    } else if (argument == "--sound") {
      options.sound = value();
    } else if (argument == "--only") {
      options.only = value();
    } else if (argument == "--seed") {
      options.seed = std::stoi(value());
    } else if (argument == "--wander") {
      options.wanderer = std::stoi(value());
    } else if (argument == "--meet") {
      options.pace = std::stod(value());
    } else if (argument == "--measure") {
      // Takes no value, so the next argument is read as usual.
      options.measures = true;
    } else if (argument.starts_with("--") || !options.what.empty()) {
      // Reached by an unknown option, and also by a second plain word, since only one scene or
      // template can be shown.
      throw std::runtime_error("Unknown argument: " + std::string(argument));
    } else {
      options.what = argument;
    }
  }
  if (options.what.empty()) throw std::runtime_error("Name a scene or template.");
  return options;
}

// Returns the area that the visible pictures of an object take up, or a few metres if there are none.
Bounds BoundsOf(SceneObject& shown) {
  // Stays empty until the first picture is found. Starting from a zero box instead would wrongly
  // include the origin for objects that lie away from it.
  std::optional<Bounds> bounds;
  for (const SpriteRenderer* renderer : shown.FindAllBelow<SpriteRenderer>(SceneObject::Inactive::LeftOut)) {
    const Bounds own = renderer->WorldBounds();
    if (!bounds) bounds = own;
    bounds->Include(own.min);
    bounds->Include(own.max);
  }
  return bounds.value_or(Bounds{{-5, -5}, {5, 5}});
}

// Shows a single template in front of a plain background, as large as possible.
void ShowTemplate(const Options& options) {
  Scene& scene = Scenes::Current().Make("Stage");
  SceneObject& place = scene.AddObject("Place");
  place.Add<PaintBelow>().paint.look = options.look;
  const SceneObject& wanted = Templates::Load(options.what);
  if (wanted.Find<ui::Rect>() && !wanted.Find<ui::Canvas>()) place.Add<ui::Canvas>();  // for elements of the interface
  SceneObject& shown = Templates::Clone(wanted, place);
  // Must come before the measuring below, because BoundsOf leaves out inactive objects.
  shown.SetActive(true);
  // Disables components that only work in a battle.
  for (battle::Target* target : shown.FindAllBelow<battle::Target>()) target->SetEnabled(false);
  for (battle::HullDamage* damage : shown.FindAllBelow<battle::HullDamage>()) damage->SetEnabled(false);

  const Bounds bounds = BoundsOf(shown);
  SceneObject& eye = scene.AddObject("Camera");
  eye.tag = "MainCamera";
  eye.at = bounds.Centre();
  Camera& camera = eye.Add<Camera>();
  camera.background = Colour::Bytes(140, 185, 190);
  // Both numbers are converted first, as a division of integers would turn 1920 / 1080 into 1.
  const float aspect = static_cast<float>(options.width) / static_cast<float>(options.height);
  // Width divided by aspect is the height of a view that is just wide enough, so the larger of the
  // two demands decides. At 1920x1080, bounds of 32 by 9 need 32 / 1.78 = 18 rather than 9, which
  // gives a size of 10.8. The 0.5 keeps the size from falling below 0.3 for tiny or flat pictures.
  camera.orthographicSize = 0.6f * std::max({bounds.Size().y, bounds.Size().x / aspect, 0.5f});
}

std::string Numbered(const std::string& file, int number) {
  // "a.png" with number 7 becomes "a-007.png". Without a dot the whole name is kept and ".png" is
  // added, so "a" becomes "a-007.png".
  const size_t dot = file.rfind('.');
  return fmt::format("{}-{:03}{}", file.substr(0, dot), number, dot == std::string::npos ? ".png" : file.substr(dot));
}

// Records what the player would hear as a wave file, and writes a text file beside it that lists when each sound began.
class Recording {
 public:
  explicit Recording(const Options& options) : _file(options.sound) {
    if (_file.empty()) return;
    data::ApplicationModelProvider::ApplicationModel();  // sets the volumes
    Audio::Device().OpenForRecording();
    if (!options.only.empty()) {
      int64_t kind;
      if (!EnumNumber(NamesOf(SoundKind{}), options.only, kind))
        throw std::runtime_error("--only must be one of " + std::string(NamesOf(SoundKind{})));
      Audio::Device().HearOnly(static_cast<SoundKind>(kind));
    }
    // The callback keeps the address of this object. That is why copying is forbidden and the
    // destructor removes the callback.
    Audio::Device().onStart = [this](const AudioClip& clip) {
      // Two samples, left and right, make up one moment, hence the halving. The time is that of
      // the sound recorded so far, so it is exact to one frame of the game.
      const double seconds = static_cast<double>(_samples.size() / 2) / Audio::RecordingRate;
      _begun += std::to_string(seconds) + " " + clip.name + "\n";
    };
  }
  Recording(const Recording&) = delete;
  ~Recording() { Audio::Device().onStart = nullptr; }
  void AddFrame() {
    // One sixtieth of a second, which must match the frame length in Run, or sound and game would
    // drift apart.
    if (!_file.empty()) Audio::Device().Record(_samples, Audio::RecordingRate / 60);
  }
  void Save() const {
    if (_file.empty()) return;
    SF_INFO info{.frames = 0,
                 .samplerate = Audio::RecordingRate,
                 .channels = 2,
                 .format = SF_FORMAT_WAV | SF_FORMAT_FLOAT,
                 .sections = 0,
                 .seekable = 0};
    SNDFILE* const file = sf_open(_file.c_str(), SFM_WRITE, &info);
    if (!file) throw std::runtime_error(_file + " cannot be written");
    // This function counts pairs of left and right samples, not single ones, so the size is halved
    // here too.
    sf_writef_float(file, _samples.data(), static_cast<sf_count_t>(_samples.size() / 2));
    sf_close(file);
    std::ofstream(std::filesystem::path(_file).replace_extension(".txt")) << _begun;
    const AudioTally& tally = Audio::Device().Tally();
    log::Message(std::to_string(tally.Played) + " sounds, " + std::to_string(tally.Joined) + " joined to equal ones, " +
                 std::to_string(tally.WithoutVoice) + " without a voice, " + std::to_string(tally.CutOff) + " cut off");
  }

 private:
  const std::string _file;
  std::vector<float> _samples;
  std::string _begun;
};

// Makes game time pass at a given pace, in game seconds per real second.
class Metronome {
 public:
  explicit Metronome(double pace) : _pace(pace) {}

  // Waits until the next frame is due. If frames take too long, adds the time that was missed to the game's clock.
  void Wait(Clock& clock, double frame) {
    using Seconds = std::chrono::duration<double>;
    // Returns at once if the moment has passed, as it has in the first call.
    std::this_thread::sleep_until(_next);
    const RealTime::time_point earliest = RealTime::now() - std::chrono::milliseconds(50);
    // Up to 50 ms of delay is left to be caught up by shorter waits. Beyond that the rest is given
    // to the clock: at a pace of 2, a frame that is 130 ms late adds 2 * 0.08 = 0.16 game seconds,
    // and the schedule moves on by 80 ms.
    if (_next < earliest) {
      clock.AddMissedTime(_pace * Seconds(earliest - _next).count());
      _next = earliest;
    }
    // Counts from the time that was due, not from now, so that small delays don't add up. At a
    // pace of 2 the next frame is due after 1/120 second. The pace is a divisor and has to be
    // above zero.
    _next += std::chrono::duration_cast<RealTime::duration>(Seconds(frame / _pace));
  }

 private:
  using RealTime = std::chrono::steady_clock;

  const double _pace;
  RealTime::time_point _next = RealTime::now();
};

void Run(const Options& options) {
  const network::Online online;
  Application application({.title = "Stage", .width = options.width, .height = options.height, .isHidden = true});
  Renderer& renderer = application.GetRenderer();
  renderer.GetTextures().SetSynchronous(true);
  Recording recording(options);
  // Comes before the scene or template is loaded, so that random numbers drawn while it is set up
  // depend on the seed too.
  Random::Shared().Seed(options.seed);
  Scenes& scenes = Scenes::Current();
  scenes.GetClock().SetTimeScale(static_cast<float>(options.timeScale));
  // A name that belongs to both a scene and a template is taken as the scene.
  if (Templates::SceneExists(options.what)) {
    scenes.Load(options.what);
    scenes.Frame(0);
  } else {
    ShowTemplate(options);
  }

  // Without an input file the script is empty, so the loop below can run it without asking.
  InputScript script(options.input.empty() ? "" : ReadWholeFile(options.input));
  script.findObject = [&](const std::string& name) {
    const std::optional<Renderer::Sighting> found = renderer.Find(name, scenes.All());
    return found ? std::optional(found->centre) : std::nullopt;
  };
  // Draws anew before saving, so the file shows the state at the moment of the call. Scripted,
  // repeated and final pictures all go through here.
  script.takePicture = [&](const std::string& file) {
    renderer.Draw(scenes.All());
    renderer.Save(file);
  };

  std::optional<Wanderer> wanderer;
  if (options.wanderer) wanderer.emplace(*options.wanderer, options.pace.has_value());
  std::optional<Metronome> metronome;
  if (options.pace) metronome.emplace(*options.pace);

  constexpr double frame = 1.0 / 60;
  // Rounds instead of cutting off, since a quotient such as 5.9999 should count as 6 frames. Even
  // a run of 0 seconds plays one frame.
  const int frames = std::max(1, static_cast<int>(std::lround(options.seconds / frame)));
  double nextShot = options.shotsEvery;
  int shots = 0;
  for (int i = 0; i < frames; ++i) {
    if (metronome) metronome->Wait(scenes.GetClock(), frame);
    const double now = i * frame;
    // Input goes in before the frame is played, so the game can react to it in that same frame.
    script.Run(now, Input::Current());
    if (wanderer) wanderer->Run(now, Input::Current());
    application.Frame(frame, options.measures);
    recording.AddFrame();
    // Compares the time at the end of this frame. With a picture every 0.5 seconds the first is
    // taken after frame 30, when i is 29 and 29/60 + 1/60 reaches 0.5. The small tolerance stops
    // rounding errors from delaying it by a frame.
    if (options.shotsEvery > 0 && now + frame >= nextShot - 1e-6) {
      ++shots;
      script.takePicture(Numbered(options.shot.empty() ? "stage.png" : options.shot, shots));
      nextShot += options.shotsEvery;
    }
  }

  // In a series the name serves as the pattern for the numbered files, so no picture with the
  // plain name is added.
  if (!options.shot.empty() && options.shotsEvery == 0) script.takePicture(options.shot);
  if (options.measures) {
    log::Message(std::to_string(renderer.DrawCalls()) + " draw calls, " + std::to_string(renderer.Quads()) +
                 " pictures, " + std::to_string(renderer.GetTextures().Megabytes()) + " MB of textures");
  }
  recording.Save();
  scenes.Quit();
}

}  // namespace

int main(int count, char** arguments) {
  try {
    Run(Read(count, arguments));
  } catch (const std::exception& exception) {
    log::Exception(exception, "stage");
  }
  // Depends on the log rather than on the exception alone: a run that reached its end still
  // returns 1 if an error was logged on the way.
  return log::ErrorCount() == 0 ? 0 : 1;
}
