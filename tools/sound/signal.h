#pragma once

#include <cmath>

#include "recipe.h"

// The commands of a recipe, which change a signal.
namespace warfleet::sound {

using Signal = std::vector<float>;

void Apply(const Line& line, Signal& signal, const Take& take);
void Apply(const std::vector<Line>& lines, Signal& signal, Take take);

// Returns the channels of a finished sound, one or two.
std::vector<Signal> Render(const Sound& sound);

unsigned SeedOf(const std::string& text);
inline float Amplitude(float decibels) { return std::pow(10.0f, decibels / 20); }

// Uniform random numbers from -1 to 1, the same in every build.
class Noise {
 public:
  explicit Noise(unsigned seed) : _state(seed * 2654435761u + 88675123u) {}
  float operator()() {
    _state ^= _state << 13, _state ^= _state >> 17, _state ^= _state << 5;
    return static_cast<float>(static_cast<int>(_state)) / 2147483648.0f;
  }

 private:
  unsigned _state;
};

}  // namespace warfleet::sound
