#pragma once

#include "signal.h"

// Finished clips: measures and adjusts their loudness, and reads and writes their files.
namespace warfleet::sound {

struct Clip {
  std::vector<Signal> channels;
  size_t Size() const { return channels.empty() ? 0 : channels[0].size(); }
};

// Returns the perceived loudness in LUFS: for music, that of the whole piece; for other sounds, that of the loudest
// fifth of a second.
float LoudnessOf(const Clip& clip, bool music);

// Returns the true peak in dB, which can lie between two samples.
float PeakOf(const Clip& clip);

// Brings the clip to a loudness and keeps its peaks below a ceiling (in dB).
void Master(Clip& clip, float loudness, float ceiling, bool music, bool loops);

// Cuts off the end of the clip, from the point where it is too quiet to matter.
void Trim(Clip& clip, bool music);

Clip ReadClip(const std::string& path);
void WriteClip(const Clip& clip, const std::string& path, bool music);

}  // namespace warfleet::sound
