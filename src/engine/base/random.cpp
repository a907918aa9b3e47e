/*
 * Turns a seed into a repeatable sequence: every draw goes through `Next`, which advances the one
 * 64-bit state, so the same seed and the same order of calls give the same numbers.
 */
#include "engine/base/random.h"

namespace warfleet {

void Random::Seed(uint64_t seed) {
  _state = seed * 0x9E3779B97F4A7C15u + 0x632BE59BD9B4E019u;
  Next();
  Next();
}

// PCG32: a 64-bit linear congruential generator whose output is rotated by its highest bits.
uint32_t Random::Next() {
  const uint64_t old = _state;
  _state = old * 6364136223846793005u + 1442695040888963407u;
  const uint32_t mixed = static_cast<uint32_t>(((old >> 18) ^ old) >> 27);
  const uint32_t rotation = static_cast<uint32_t>(old >> 59);
  // The mask keeps the shift below 32 when the rotation is 0; shifting by 32 would be undefined.
  return (mixed >> rotation) | (mixed << ((32 - rotation) & 31));
}

// Keeps 24 bits, which a float holds exactly, so the largest value gives exactly 1.
float Random::Uniform() { return static_cast<float>(Next() >> 8) / 16777215.0f; }
float Random::Uniform(float low, float high) { return low + (high - low) * Uniform(); }
int Random::Int(int low, int high) {
  // Draws nothing, so the sequence doesn't advance.
  if (high <= low) return low;
  const uint64_t span = static_cast<uint64_t>(static_cast<int64_t>(high) - low) + 1;
  // Scales the draw to the span: for 1 to 6, a draw of 2^31 gives 1 + 3 = 4.
  return static_cast<int>(low + static_cast<int64_t>((Next() * span) >> 32));
}

Random& Random::Shared() {
  static Random random(20240601);
  return random;
}

}  // namespace warfleet
