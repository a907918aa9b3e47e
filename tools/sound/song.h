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
  int centre = 60;  // chords and patterns stay about this key (60 is the middle C)
};

struct Note {
  float start, length;  // in steps
  float key, velocity;
};

struct Song {
  std::string name;
  float tempo = 100, swing = 0, loudness = -18;  // quarter notes a minute; delay of every second step
  int bar = 16;                                  // steps, four to a quarter note
  bool loops = false;
  std::vector<Voice> voices;
  std::vector<std::vector<Note>> notes;  // of each voice
  std::vector<Line> hall, all;
  int steps = 0;
  std::set<std::string> rubs;  // places where a melody rubs against its chord

  bool IsLayered() const;
};

Song ReadSong(const std::vector<Line>& lines);

// One clip, or two of the same length: what is always heard, and what danger adds.
std::vector<Clip> Render(const Song& song, const Library& library);

}  // namespace warfleet::sound
