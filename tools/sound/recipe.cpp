/*
 * Turns text files into sounds, layers and instruments, and evaluates the values in their
 * commands. A file is first split into lines of words, each with its place for error messages.
 * Definitions are collected next, and the remaining lines are expanded with them and sorted into
 * the layers of each sound. Commands stay plain words until they are applied; only then do they
 * read their arguments through `Line` and build a `Curve` for the length and note at hand. The
 * texts at the end describe the expanded result, not the files, and serve to detect changes.
 */
#include "recipe.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace warfleet::sound {

// Reads the parts of a value such as "440>220@0.3" from left to right.
class ValueReader {
 public:
  // Keeps a reference to the text and a pointer into it, so the text must outlive the reader.
  explicit ValueReader(const std::string& text) : _text(text), _next(text.c_str()) {}

  float Number() {
    char* behind = nullptr;
    const float value = std::strtof(_next, &behind);
    // `strtof` doesn't move the pointer if there is no number.
    if (behind == _next) Complain();
    _next = behind;
    return value;
  }

  // Moves past the sign and returns true if it comes next.
  bool Skip(char sign) {
    if (*_next != sign) return false;
    ++_next;
    return true;
  }

  void ExpectEnd() const {
    if (*_next) Complain();
  }

 private:
  [[noreturn]] void Complain() const { throw std::runtime_error("\"" + _text + "\" is not a value"); }

  const std::string& _text;
  const char* _next;
};

// Vibrato sets in gradually for notes, but not in a loop, where it would start anew in each round.
Curve::Curve(const std::string& text, const Take& take) : _settles(take.pitch > 0 && !take.loops) {
  const float end = static_cast<float>(take.length) / Rate;
  ValueReader reader(text);

  // The order of the signs is fixed: number, x, v, then @. A point without a time lies at 0 if it
  // is the first, otherwise at the end. In a sound of one second, "190>42" gives 190 at 0 s and 42
  // at 1 s.
  do {
    float value = reader.Number();
    if (reader.Skip('x')) value *= take.pitch;
    // The softest note still gets 35 % of the value, one struck at 0.5 gets 67.5 %.
    if (reader.Skip('v')) value *= 0.35f + 0.65f * take.velocity;
    float time = _points.empty() ? 0 : end;
    if (reader.Skip('@')) time = reader.Number();
    _points.push_back({time, value});
  } while (reader.Skip('>'));

  if (reader.Skip('~')) {
    _depth = reader.Number();
    if (reader.Skip('*')) _speed = reader.Number();
  }
  reader.ExpectEnd();
  // Fits a whole number of swings into the loop, but at least one: 5.3 per second in a loop of 2 s
  // become 11 swings, or 5.5 per second.
  if (take.loops) _speed = std::max(1.0f, std::round(_speed * end)) / end;
}

float Curve::WithoutVibrato(float seconds) const {
  // Finds the first point that lies in the future. The first value also holds before its point,
  // and the last one after it. In between, the two times always differ, so the division below
  // can't be by zero.
  size_t next = 0;
  while (next < _points.size() && _points[next].time <= seconds) ++next;
  if (next == 0) return _points[0].value;
  const Point& from = _points[next - 1];
  if (next == _points.size()) return from.value;

  const Point& to = _points[next];
  const float part = (seconds - from.time) / (to.time - from.time);
  // Halfway from 400 to 100, this gives 200, where the straight line gives 250. It needs two
  // positive values, so a glide to or from zero is linear.
  if (from.value > 0 && to.value > 0) return from.value * std::pow(to.value / from.value, part);
  return from.value + (to.value - from.value) * part;
}

float Curve::At(float seconds) const {
  const float value = WithoutVibrato(seconds);
  if (_depth == 0) return value;
  // Reaches the full depth after 0.4 s.
  const float depth = _settles ? _depth * std::min(1.0f, seconds * 2.5f) : _depth;
  return value * (1 + depth * std::sin(2 * static_cast<float>(M_PI) * _speed * seconds));
}

void Line::Complain(const std::string& complaint) const { throw std::runtime_error(place + ": " + complaint); }

const std::string& Line::Word(size_t index) const {
  if (index >= words.size()) Complain("\"" + words[0] + "\" needs more arguments");
  return words[index];
}

float Line::Number(size_t index) const {
  char* behind = nullptr;
  const float value = std::strtof(Word(index).c_str(), &behind);
  // Refuses trailing characters, as in "3dB". An empty word, written as "", must be tested
  // separately, because `strtof` finds nothing wrong behind it.
  if (*behind || words[index].empty()) Complain("\"" + words[index] + "\" is not a number");
  return value;
}

float Line::Number(size_t index, float otherwise) const {
  // Commands may leave out this number: if a named setting stands in its place, the default is
  // used.
  if (index >= words.size() || !(std::isdigit(words[index][0]) || words[index][0] == '-')) return otherwise;
  return Number(index);
}

float Line::Named(const std::string& name, float otherwise) const {
  // Skips the command itself, which may be called like a setting, such as "gain". In "noise pink
  // gain -6", the name is word 2 and its value word 3.
  const auto found = std::find(words.begin() + 1, words.end(), name);
  return found == words.end() ? otherwise : Number(found - words.begin() + 1);
}

std::string Line::Text(const std::string& name, const std::string& otherwise) const {
  const auto found = std::find(words.begin() + 1, words.end(), name);
  return found == words.end() ? otherwise : Word(found - words.begin() + 1);
}

// Splits a line at its spaces, except for those between quotation marks. Leaves out a comment.
static std::vector<std::string> ReadWords(const std::string& text) {
  std::vector<std::string> words;
  for (size_t i = 0; i < text.size();) {
    if (std::isspace(static_cast<unsigned char>(text[i]))) {
      ++i;
    } else if (text[i] == '#') {
      // Starts a comment only at the beginning of a word, so "a#b" stays whole.
      break;
    } else if (text[i] == '"') {
      // Without a closing quotation mark, the word extends to the end of the line.
      const size_t end = std::min(text.find('"', i + 1), text.size());
      words.push_back(text.substr(i + 1, end - i - 1));
      i = end + 1;
    } else {
      const size_t end = std::min(text.find_first_of(" \t", i), text.size());
      words.push_back(text.substr(i, end - i));
      i = end;
    }
  }
  return words;
}

std::vector<Line> ReadLines(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error(path + " cannot be read");

  const std::string name = std::filesystem::path(path).filename().string();
  std::vector<Line> lines;
  std::string text;
  for (int number = 1; std::getline(file, text); ++number) {
    std::vector<std::string> words = ReadWords(text);
    // Drops lines without words. The other methods rely on this when they look at `words[0]`.
    if (!words.empty()) lines.push_back({name + ":" + std::to_string(number), std::move(words)});
  }
  return lines;
}

// Replaces the name of a definition with its lines, and $1, $2 … in these lines with the words after the name.
static void Expand(const Line& line, const Library& library, std::vector<Line>& into) {
  const auto definition = library.definitions.find(line.words[0]);
  if (definition == library.definitions.end()) {
    into.push_back(line);
    return;
  }
  // Works on copies, as the library is used again for other lines. Arguments are filled in before
  // the recursion, so that a definition can pass them on to another one.
  for (Line copy : definition->second) {
    for (std::string& word : copy.words)
      if (word.size() == 2 && word[0] == '$') word = line.Word(word[1] - '0');
    // Errors point to the line that uses the definition.
    copy.place = line.place;
    Expand(copy, library, into);
  }
}

// `block` receives the lines that follow, and `instrument` is set while they belong to an
// instrument. Both pointers stay valid when the maps grow. A name that is defined twice collects
// the lines of both definitions.
void ReadLibrary(const std::vector<Line>& lines, Library& library) {
  std::vector<Line>* block = nullptr;
  Instrument* instrument = nullptr;
  for (const Line& line : lines) {
    const std::string& word = line.words[0];
    if (word == "define") {
      block = &library.definitions[line.Word(1)];
      instrument = nullptr;
    } else if (word == "instrument") {
      instrument = &library.instruments[line.Word(1)];
      instrument->tail = line.Named("tail", 0.3f);
      block = &instrument->note;
    } else if (word == "sound") {
      block = nullptr;
      instrument = nullptr;
    } else if (word == "room" && instrument) {
      block = &instrument->room;
    } else if (instrument) {
      // Instruments are expanded right away, so they can use only definitions that have been read
      // before them. Definitions are expanded when they are used.
      Expand(line, library, *block);
    } else if (block) {
      block->push_back(line);
    }
  }
}

static Sound ReadSound(const Line& line, const std::string& folder, float loudness) {
  const auto has = [&](const char* flag) {
    return std::find(line.words.begin(), line.words.end(), flag) != line.words.end();
  };
  Sound sound;
  sound.folder = folder;
  sound.name = line.Word(1);
  sound.length = line.Number(2);
  sound.loops = has("loop");
  sound.stereo = has("stereo");
  // With a loudness of -16, "softer 6" aims at -22 LUFS.
  sound.loudness = loudness - line.Named("softer", 0);
  return sound;
}

static Layer ReadLayer(const Line& line) {
  Layer layer;
  layer.gain = line.Named("gain", 0);
  layer.at = line.Named("at", 0);
  layer.pan = line.Named("pan", 0);
  return layer;
}

std::vector<Sound> ReadSounds(const std::vector<Line>& lines, const std::string& folder, Library library) {
  // Reads the definitions of the whole file first, so a sound may use one that stands further
  // down. They go into a copy of the library and don't reach other files.
  ReadLibrary(lines, library);
  std::vector<Sound> sounds;
  std::vector<Line>* block = nullptr;  // receives the commands that follow
  float loudness = -16;
  bool isDefinition = false;

  for (const Line& outer : lines) {
    const std::string& first = outer.words[0];
    // These lines have been read above. A definition extends to the next "sound".
    if (first == "define" || first == "instrument") isDefinition = true;
    if (first == "sound") isDefinition = false;
    if (isDefinition) continue;

    std::vector<Line> expanded;
    Expand(outer, library, expanded);
    for (const Line& line : expanded) {
      const std::string& word = line.words[0];
      if (word == "loudness" && sounds.empty()) {
        loudness = line.Number(1);
      } else if (word == "sound") {
        sounds.push_back(ReadSound(line, folder, loudness));
        block = nullptr;
      } else if (sounds.empty()) {
        line.Complain("a sound must come first");
      } else if (word == "layer") {
        // Points to the newest layer. This stays valid, because whatever adds another layer or
        // sound also resets `block`.
        block = &sounds.back().layers.emplace_back(ReadLayer(line)).lines;
      } else if (word == "all") {
        block = &sounds.back().all;
      } else {
        // Commands directly after "sound" form a layer with default settings.
        if (!block) block = &sounds.back().layers.emplace_back().lines;
        block->push_back(line);
      }
    }
  }
  return sounds;
}

std::string TextOf(const std::vector<Line>& lines) {
  // Leaves out the places, so that a moved line or a new comment doesn't cause another rendering.
  std::string text;
  for (const Line& line : lines) {
    for (const std::string& word : line.words) text += word + ' ';
    text += '\n';
  }
  return text;
}

std::string TextOf(const Sound& sound) {
  std::string text = sound.folder + '/' + sound.name + ' ' + std::to_string(sound.length) + ' ' +
                     std::to_string(sound.loudness) + (sound.loops ? " loop" : "") +
                     (sound.stereo ? " stereo\n" : "\n");
  for (const Layer& layer : sound.layers)
    text += "layer " + std::to_string(layer.gain) + ' ' + std::to_string(layer.at) + ' ' + std::to_string(layer.pan) +
            '\n' + TextOf(layer.lines);
  return text + "all\n" + TextOf(sound.all);
}

}  // namespace warfleet::sound
