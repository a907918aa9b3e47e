#include "recipe.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace warfleet::sound {

Curve::Curve(const std::string& text, const Take& take) : _settles(take.pitch > 0 && !take.loops) {
  const float end = static_cast<float>(take.length) / Rate;
  const char* next = text.c_str();
  const auto number = [&] {
    char* behind = nullptr;
    const float value = std::strtof(next, &behind);
    if (behind == next) throw std::runtime_error("\"" + text + "\" is not a value");
    next = behind;
    return value;
  };
  while (true) {
    float value = number();
    if (*next == 'x') value *= take.pitch, ++next;
    if (*next == 'v') value *= 0.35f + 0.65f * take.velocity, ++next;
    float time = _points.empty() ? 0 : end;
    if (*next == '@') ++next, time = number();
    _points.push_back({time, value});
    if (*next != '>') break;
    ++next;
  }
  if (*next == '~') {
    ++next, _depth = number();
    if (*next == '*') ++next, _speed = number();
  }
  if (*next) throw std::runtime_error("\"" + text + "\" is not a value");
  if (take.loops) _speed = std::max(1.0f, std::round(_speed * end)) / end;
}

float Curve::At(float seconds) const {
  size_t next = 0;
  while (next < _points.size() && _points[next].time <= seconds) ++next;
  float value = next ? _points[next - 1].value : _points[0].value;
  if (next && next < _points.size()) {
    const Point& from = _points[next - 1];
    const Point& to = _points[next];
    const float part = (seconds - from.time) / (to.time - from.time);
    value = from.value > 0 && to.value > 0 ? from.value * std::pow(to.value / from.value, part)
                                           : from.value + (to.value - from.value) * part;
  }
  if (_depth == 0) return value;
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
  if (*behind || words[index].empty()) Complain("\"" + words[index] + "\" is not a number");
  return value;
}

float Line::Number(size_t index, float otherwise) const {
  if (index >= words.size() || !(std::isdigit(words[index][0]) || words[index][0] == '-')) return otherwise;
  return Number(index);
}

float Line::Named(const std::string& name, float otherwise) const {
  const auto found = std::find(words.begin() + 1, words.end(), name);
  return found == words.end() ? otherwise : Number(found - words.begin() + 1);
}

std::string Line::Text(const std::string& name, const std::string& otherwise) const {
  const auto found = std::find(words.begin() + 1, words.end(), name);
  return found == words.end() ? otherwise : Word(found - words.begin() + 1);
}

std::vector<Line> ReadLines(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error(path + " cannot be read");
  std::vector<Line> lines;
  std::string text;
  for (int number = 1; std::getline(file, text); ++number) {
    Line line{std::filesystem::path(path).filename().string() + ":" + std::to_string(number), {}};
    for (size_t i = 0; i < text.size();) {
      if (std::isspace(static_cast<unsigned char>(text[i]))) {
        ++i;
      } else if (text[i] == '#') {
        break;
      } else if (text[i] == '"') {
        const size_t end = std::min(text.find('"', i + 1), text.size());
        line.words.push_back(text.substr(i + 1, end - i - 1));
        i = end + 1;
      } else {
        const size_t end = std::min(text.find_first_of(" \t", i), text.size());
        line.words.push_back(text.substr(i, end - i));
        i = end;
      }
    }
    if (!line.words.empty()) lines.push_back(std::move(line));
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
  for (Line copy : definition->second) {
    for (std::string& word : copy.words)
      if (word.size() == 2 && word[0] == '$') word = line.Word(word[1] - '0');
    copy.place = line.place;
    Expand(copy, library, into);
  }
}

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
      Expand(line, library, *block);
    } else if (block) {
      block->push_back(line);
    }
  }
}

std::vector<Sound> ReadSounds(const std::vector<Line>& lines, const std::string& folder, Library library) {
  ReadLibrary(lines, library);
  std::vector<Sound> sounds;
  std::vector<Line>* block = nullptr;
  float loudness = -16;
  bool defining = false;
  for (const Line& outer : lines) {
    const std::string& first = outer.words[0];
    if (first == "define" || first == "instrument") defining = true;
    if (first == "sound") defining = false;
    if (defining) continue;
    std::vector<Line> expanded;
    Expand(outer, library, expanded);
    for (const Line& line : expanded) {
      const std::string& word = line.words[0];
      const auto has = [&](const char* flag) {
        return std::find(line.words.begin(), line.words.end(), flag) != line.words.end();
      };
      if (word == "loudness" && sounds.empty()) {
        loudness = line.Number(1);
      } else if (word == "sound") {
        Sound& sound = sounds.emplace_back();
        sound.folder = folder;
        sound.name = line.Word(1);
        sound.length = line.Number(2);
        sound.loops = has("loop");
        sound.stereo = has("stereo");
        sound.loudness = loudness - line.Named("softer", 0);
        block = nullptr;
      } else if (sounds.empty()) {
        line.Complain("a sound must come first");
      } else if (word == "layer") {
        Layer& layer = sounds.back().layers.emplace_back();
        layer.gain = line.Named("gain", 0);
        layer.at = line.Named("at", 0);
        layer.pan = line.Named("pan", 0);
        block = &layer.lines;
      } else if (word == "all") {
        block = &sounds.back().all;
      } else {
        if (!block) block = &sounds.back().layers.emplace_back().lines;
        block->push_back(line);
      }
    }
  }
  return sounds;
}

std::string TextOf(const std::vector<Line>& lines) {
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
