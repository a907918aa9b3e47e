#pragma once

#include <map>
#include <string>
#include <vector>

// Recipes are plain text with one command per line. Groups of lines that are used often can be defined under a name.
// art/sounds/README.md describes the format.
namespace warfleet::sound {

constexpr int Rate = 44100;

// Parameters of one rendering. An instrument is rendered once for each note; everything else has no pitch.
struct Take {
  int length = 0;      // in samples
  bool loops = false;  // the end continues into the beginning
  int channel = 0;     // 0: left, 1: right
  unsigned seed = 1;
  float pitch = 0;     // of the note, in Hz
  float velocity = 1;  // how hard the note is struck, 0 to 1
  float held = 0;      // seconds until the note is released
};

// A value that may change over time:
//   190           constant
//   190>42        glides to 42 until the end (exponentially, which sounds even)
//   190>42@0.3    reaches 42 after 0.3 s; more points may follow
//   440~0.01*5    vibrates: varies by 1 %, five times per second
//   2x            twice the pitch of the note
//   2xv           the same, but lower if the note is struck softly
class Curve {
 public:
  Curve(const std::string& text, const Take& take);
  float At(float seconds) const;

 private:
  float WithoutVibrato(float seconds) const;

  struct Point {
    float time, value;
  };
  std::vector<Point> _points;
  float _depth = 0, _speed = 0;
  bool _settles = false;  // musicians begin a vibrato a little after the start of the note
};

// A line of a recipe: a command, its numbers, then named settings.
struct Line {
  std::string place;  // file and line number, for error messages
  std::vector<std::string> words;

  const std::string& Word(size_t index) const;
  float Number(size_t index) const;
  float Number(size_t index, float otherwise) const;
  float Named(const std::string& name, float otherwise) const;
  std::string Text(const std::string& name, const std::string& otherwise) const;
  [[noreturn]] void Complain(const std::string& complaint) const;
};

// Commands that are applied to one signal from top to bottom.
struct Layer {
  float gain = 0, at = 0, pan = 0;  // in dB, seconds, and from -1 (left) to 1 (right)
  std::vector<Line> lines;
};

struct Sound {
  std::string folder, name;
  float length = 1;  // in seconds; silence at the end is cut off
  bool loops = false, stereo = false;
  float loudness = -16;  // target in LUFS
  std::vector<Layer> layers;
  std::vector<Line> all;  // applied to the mix of all layers
};

// Plays notes: `note` renders a single one, and `room` is applied to the mix of all notes.
struct Instrument {
  float tail = 0.3f;  // seconds that a note rings on after its release
  std::vector<Line> note, room;
};

struct Library {
  std::map<std::string, std::vector<Line>> definitions;
  std::map<std::string, Instrument> instruments;
};

std::vector<Line> ReadLines(const std::string& path);
void ReadLibrary(const std::vector<Line>& lines, Library& library);
std::vector<Sound> ReadSounds(const std::vector<Line>& lines, const std::string& folder, Library library);

// Returns everything that affects a sound as a string. If the string changes, the sound must be rendered again.
std::string TextOf(const std::vector<Line>& lines);
std::string TextOf(const Sound& sound);

}  // namespace warfleet::sound
