#pragma once

#include <map>
#include <string>
#include <vector>

// Recipes are plain text: one line does one thing, and lines that are used often have a name of their own.
// How they are written stands in art/sounds/README.md.
namespace warfleet::sound {

constexpr int Rate = 44100;

// What one rendering is about. An instrument is rendered once for each note; everything else has no pitch.
struct Take {
  int length = 0;      // in samples
  bool loops = false;  // its end runs into its beginning
  int channel = 0;     // left, right
  unsigned seed = 1;
  float pitch = 0;     // of the note, in Hz
  float velocity = 1;  // how hard the note is struck, 0 to 1
  float held = 0;      // seconds until the note is let go
};

// A value that may move while it sounds:
//   190           stands still
//   190>42        glides to 42 until the end (by equal ratios, so that it falls as evenly as the ear hears)
//   190>42@0.3    is there after 0.3 s; more points may follow
//   440~0.01*5    wavers by 1 % five times a second
//   2x, 2xv       twice the pitch of the note; the higher, the harder it is struck
class Curve {
 public:
  Curve(const std::string& text, const Take& take);
  float At(float seconds) const;

 private:
  struct Point {
    float time, value;
  };
  std::vector<Point> _points;
  float _depth = 0, _speed = 0;
  bool _settles = false;  // a musician's vibrato begins after the note
};

// A line of a recipe: a word that says what to do, its numbers, and named settings behind them.
struct Line {
  std::string place;  // file and number, for complaints
  std::vector<std::string> words;

  const std::string& Word(size_t index) const;
  float Number(size_t index) const;
  float Number(size_t index, float otherwise) const;
  float Named(const std::string& name, float otherwise) const;
  std::string Text(const std::string& name, const std::string& otherwise) const;
  [[noreturn]] void Complain(const std::string& complaint) const;
};

// Lines that make one stretch of sound from top to bottom.
struct Layer {
  float gain = 0, at = 0, pan = 0;  // in dB, seconds, and from -1 (left) to 1 (right)
  std::vector<Line> lines;
};

struct Sound {
  std::string folder, name;
  float length = 1;  // in seconds; silence at the end is cut off
  bool loops = false, stereo = false;
  float loudness = -16;  // of its kind, in LUFS
  std::vector<Layer> layers;
  std::vector<Line> all;  // what is done to the mix
};

// Plays notes: `note` makes one, `room` is done to all that it played.
struct Instrument {
  float tail = 0.3f;  // seconds that a note goes on after it is let go
  std::vector<Line> note, room;
};

struct Library {
  std::map<std::string, std::vector<Line>> definitions;
  std::map<std::string, Instrument> instruments;
};

std::vector<Line> ReadLines(const std::string& path);
void ReadLibrary(const std::vector<Line>& lines, Library& library);
std::vector<Sound> ReadSounds(const std::vector<Line>& lines, const std::string& folder, Library library);

// All that shapes a sound, for finding out whether it must be made again.
std::string TextOf(const std::vector<Line>& lines);
std::string TextOf(const Sound& sound);

}  // namespace warfleet::sound
