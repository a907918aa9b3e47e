#pragma once

#include <set>

#include "clip.h"

// Music: chords, melodies and patterns, played by the instruments of the library.
namespace warfleet::sound {

struct Chord {
  int root = 0, bass = 0;  // semitones above C
  std::vector<int> tones;  // semitones above the root
  bool operator==(const Chord&) const = default;
};

struct Voice {
  std::string name, instrument;
  bool danger = false;  // heard only while the battle is dangerous
  float gain = 0, pan = 0, spread = 0, wet = 0.25f, gate = 0.96f;
  int centre = 60;  // chords and patterns are played around this key (60 is middle C)
};

struct Note {
  float start, length;  // in steps
  float key, velocity;
};

struct Song {
  std::string name;
  // Tempo in quarter notes per minute, swing as the delay of every second step, loudness in LUFS.
  float tempo = 100, swing = 0, loudness = -18;
  int bar = 16;  // length in steps, of which a quarter note has four
  bool loops = false;
  std::vector<Voice> voices;
  std::vector<std::vector<Note>> notes;  // by voice
  std::vector<Line> hall, all;
  int steps = 0;
  std::set<std::string> rubs;  // messages about melodies that clash with their chords

  bool IsLayered() const;
};

Song ReadSong(const std::vector<Line>& lines);

// Returns one clip, or two of the same length: the layer that is always heard, and the one for danger.
std::vector<Clip> Render(const Song& song, const Library& library);

}  // namespace warfleet::sound
