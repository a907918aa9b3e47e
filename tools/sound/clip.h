#pragma once

#include "signal.h"

// Finished clips: how loud they are, and how they lie on the disk.
namespace warfleet::sound {

struct Clip {
  std::vector<Signal> channels;
  size_t Size() const { return channels.empty() ? 0 : channels[0].size(); }
};

// Loudness as the ear has it, in LUFS: of the whole piece for music, else of the loudest fifth of a second.
float LoudnessOf(const Clip& clip, bool music);

// The highest point that the wave reaches between its samples too, in dB.
float PeakOf(const Clip& clip);

// Brings the clip to a loudness and keeps its peaks below a ceiling (in dB).
void Master(Clip& clip, float loudness, float ceiling, bool music, bool loops);

// Cuts off the end, once it is too faint to matter.
void Trim(Clip& clip, bool music);

Clip ReadClip(const std::string& path);
void WriteClip(const Clip& clip, const std::string& path, bool music);

}  // namespace warfleet::sound
