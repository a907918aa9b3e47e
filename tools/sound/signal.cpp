/*
 * Renders a sound by running the commands of its layers over buffers of samples. `Render` works
 * through one channel after the other. Each layer starts as silence, passes through its commands
 * in order and is added to the mix, which then goes through the commands for all layers. A table
 * maps the name of a command to its function: sources add to the signal, the others change it in
 * place. Steps with a memory run through `Feed`, which makes loops seamless. Random numbers come
 * from seeds in `Take`, so a recipe gives the same noise in each rendering.
 */
#include "signal.h"

#include <fmt/format.h>
#include <sndfile.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

namespace warfleet::sound {

namespace {

constexpr float Tau = 2 * static_cast<float>(M_PI);
// Computing a curve for each sample would be slow, and a step of 0.7 ms is too short to be heard.
constexpr int SamplesPerUpdate = 32;  // for values that change over time

float Seconds(size_t sample) { return static_cast<float>(sample) / Rate; }

// Runs the signal through a step that keeps state, such as a filter. For a loop, it runs the end through the step
// first. This gives the step the right state for the beginning, so that the seam can't be heard.
template <class Step>
void Feed(Signal& signal, const Take& take, Step step) {
  const size_t size = signal.size();
  if (take.loops) {
    const size_t warmUp = 6 * Rate;
    // Chosen so that the warm-up ends on the last sample. For a loop of 100000 samples, it starts
    // at 35400 and feeds 264600, the last of which is 99999. The results are dropped, so the
    // signal itself doesn't change yet.
    const size_t start = size - warmUp % size;
    for (size_t fed = 0; fed < warmUp; ++fed) {
      const size_t i = (start + fed) % size;
      step(signal[i], i);
    }
  }
  for (size_t i = 0; i < size; ++i) signal[i] = step(signal[i], i);
}

// ---- Sources: they add to the signal ----

// Returns the PolyBLEP correction that smooths a jump in the wave, which would otherwise cause aliasing. `at` is the
// phase.
float Corner(float at, float step) {
  // Bends the wave within one step on either side of the jump, so that it passes through the
  // middle instead of leaping. The two zones must not overlap, which is why `Oscillate` keeps the
  // step below 0.5.
  if (at < step) return at / step * (2 - at / step) - 1;
  if (at > 1 - step) return (at - 1) / step * ((at - 1) / step + 2) + 1;
  return 0;
}

// Returns a similar ratio with which a whole number of waves fits into the signal. Otherwise, a loop would click.
float FitIntoLoop(float ratio, const Curve& frequency, size_t size) {
  double waves = 0;
  // Counts the waves in the same blocks as `Oscillate`, so that both arrive at the same number. A
  // steady 100.4 Hz in a loop of one second makes 100.4 waves, and the ratio shrinks until there
  // are 100.
  for (size_t i = 0; i < size; i += SamplesPerUpdate) {
    const size_t samples = std::min<size_t>(SamplesPerUpdate, size - i);
    waves += frequency.At(Seconds(i)) * ratio * static_cast<float>(samples);
  }
  return ratio * static_cast<float>(std::max(1.0, std::round(waves)) / waves);
}

template <class Wave>
void Oscillate(const Line& line, Signal& signal, const Take& take, Wave wave) {
  const Curve frequency(line.Word(1), take);
  const int voices = static_cast<int>(line.Named("voices", 1));
  // From cents to octaves.
  const float detune = line.Named("detune", 10) / 1200;
  // Voices with unrelated phases add up in power, not in amplitude, so the root keeps the loudness
  // the same for any number of them.
  const float gain = Amplitude(line.Named("gain", 0)) / std::sqrt(static_cast<float>(voices));
  Noise noise(take.seed + 977 * take.channel);

  for (int voice = 0; voice < voices; ++voice) {
    float offset = 0;  // from the middle of the detuned voices, -1 to 1
    float phase = 0;
    if (voices > 1) {
      // Three voices get -1, 0 and 1. With a detune of 10 cents, a note of 440 Hz then also sounds
      // at about 437.5 and 442.5 Hz.
      offset = 2.0f * static_cast<float>(voice) / static_cast<float>(voices - 1) - 1;
      // Random phases keep the voices from starting as one loud peak. They differ between the
      // channels, which makes the sound wide. A single voice starts at 0 in both.
      phase = 0.5f + 0.5f * noise();
    }
    float ratio = std::exp2(offset * detune) / Rate;
    if (take.loops) ratio = FitIntoLoop(ratio, frequency, signal.size());

    // A double, because the rounding errors of so many additions would detune a float.
    double place = phase;
    float step = 0;
    for (size_t i = 0; i < signal.size(); ++i) {
      // Stays below half the sample rate, beyond which a tone would come back as a lower one.
      if (i % SamplesPerUpdate == 0) step = std::min(0.45f, frequency.At(Seconds(i)) * ratio);
      signal[i] += gain * wave(static_cast<float>(place), step);
      place += step;
      if (place >= 1) place -= 1;
    }
  }
}

void Sine(const Line& line, Signal& signal, const Take& take) {
  Oscillate(line, signal, take, [](float at, float) { return std::sin(Tau * at); });
}

void Saw(const Line& line, Signal& signal, const Take& take) {
  Oscillate(line, signal, take, [](float at, float step) { return 2 * at - 1 - Corner(at, step); });
}

void Square(const Line& line, Signal& signal, const Take& take) {
  const float width = line.Named("width", 0.5f);
  Oscillate(line, signal, take, [width](float at, float step) {
    // The phase as seen from the falling edge, wrapped into 0 to 1, because `Corner` expects its
    // jump at 0.
    const float fall = at < width ? at - width + 1 : at - width;
    // The last part removes the constant offset of an uneven wave: at a width of 0.25, the mean is
    // -0.5, and 0.5 is added.
    return (at < width ? 1.0f : -1.0f) + Corner(at, step) - Corner(fall, step) + 1 - 2 * width;
  });
}

void Triangle(const Line& line, Signal& signal, const Take& take) {
  // Has bends but no jumps, so it needs no correction by `Corner`.
  Oscillate(line, signal, take, [](float at, float) { return 4 * std::abs(at - std::floor(at + 0.5f)) - 1; });
}

// A sine whose phase is modulated by another sine, as in FM synthesis: for bells, electric pianos and engines.
void Bend(const Line& line, Signal& signal, const Take& take) {
  const float ratio = line.Named("ratio", 1);
  const Curve index(line.Text("by", "1"), take);
  float bend = 0;
  size_t count = 0;
  Oscillate(line, signal, take, [&](float at, float) {
    // The wave function isn't told the sample, so it counts the calls. `Oscillate` finishes one
    // voice before the next, and the remainder starts the curve anew for each.
    if (count % SamplesPerUpdate == 0) bend = index.At(Seconds(count % signal.size()));
    ++count;
    return std::sin(Tau * at + bend * std::sin(Tau * at * ratio));
  });
}

void Hiss(const Line& line, Signal& signal, const Take& take) {
  const std::string& colour = line.Word(1);
  const float gain = Amplitude(line.Named("gain", 0));
  Noise noise(take.seed + 7919 * take.channel);
  // A separate buffer, so that the colouring doesn't filter what earlier sources have left in the
  // signal.
  Signal hiss(signal.size());
  for (float& sample : hiss) sample = noise();
  if (colour == "pink") {
    // Three leaky integrators with different cutoffs approximate pink noise.
    float a = 0, b = 0, c = 0;
    // For a loop, `Feed` also prepares the integrators. White noise has no memory and needs no
    // such care.
    Feed(hiss, take, [&](float white, size_t) {
      a = 0.99765f * a + white * 0.0990460f;
      b = 0.96300f * b + white * 0.2965164f;
      c = 0.57000f * c + white * 1.0526913f;
      return (a + b + c + white * 0.1848f) * 0.35f;
    });
  } else if (colour == "brown") {
    float sum = 0;
    Feed(hiss, take, [&](float white, size_t) { return (sum = 0.996f * sum + 0.06f * white) * 1.6f; });
  } else if (colour != "white") {
    line.Complain("noise must be white, pink or brown");
  }
  for (size_t i = 0; i < signal.size(); ++i) signal[i] += gain * hiss[i];
}

// Single clicks of random strength, at a given rate per second: for sparks, embers and static.
void Crackle(const Line& line, Signal& signal, const Take& take) {
  const Curve rate(line.Word(1), take);
  const float gain = Amplitude(line.Named("gain", 0));
  Noise noise(take.seed + 104729 * take.channel);
  for (size_t i = 0; i < signal.size(); ++i)
    if (std::abs(noise()) * Rate < rate.At(Seconds(i))) {
      const float strength = noise();
      // Squares the strength but keeps its sign, so that soft clicks outnumber loud ones: 0.5
      // becomes 0.25.
      signal[i] += gain * strength * std::abs(strength);
    }
}

// A plucked string: a burst of noise that circulates in a delay line, and loses high frequencies in every round.
void Pluck(const Line& line, Signal& signal, const Take& take) {
  // Only the pitch at the start counts, as the length of the string is fixed.
  const float frequency = Curve(line.Word(1), take).At(0);
  const float gain = Amplitude(line.Named("gain", 0));
  const float bright = line.Named("bright", 0.5f);
  // The loss for each round, such that the string falls by 60 dB within the decay time. At 440 Hz
  // and 2 s, that takes 880 rounds of 0.992 each.
  const float decay = std::pow(0.001f, 1 / (frequency * line.Named("decay", 2)));
  // Averaging two samples below delays the wave by half a sample, which is taken off here.
  const float period = Rate / frequency - 0.5f;
  // Leaves a remainder between 0.2 and 1.2 samples for the tuning filter, which works badly near
  // 0. At 440 Hz, the period is 99.73, so the string has 99 samples and the filter adds 0.73.
  const int size = static_cast<int>(period - 0.2f);
  const float part = period - static_cast<float>(size);
  const float slide = (1 - part) / (1 + part);  // tunes the string to a fraction of a sample

  std::vector<float> string(size);
  Noise noise(take.seed);
  float soft = 0;
  for (float& sample : string) {
    soft += (noise() - soft) * bright;
    sample = soft;
  }

  float last = 0, before = 0, passed = 0;
  for (size_t i = 0; i < signal.size(); ++i) {
    float& sample = string[i % size];
    signal[i] += gain * sample;
    // The average of two neighbours removes high frequencies. `last` must be saved before the
    // sample is overwritten, because the next average needs the old value.
    const float dulled = decay * 0.5f * (sample + last);
    last = sample;
    // An all-pass filter: it delays by part of a sample without changing the loudness of any
    // frequency.
    passed = slide * dulled + before - slide * passed;
    before = dulled;
    sample = passed;
  }
}

// A struck body: a few inharmonic partials, of which the higher ones decay sooner.
void Ring(const Line& line, Signal& signal, const Take& take) {
  static const std::map<std::string, std::vector<float>> bodies = {
      {"skin", {1, 1.5f, 1.98f, 2.44f, 2.9f}},
      {"bell", {0.5f, 1, 1.19f, 1.5f, 2, 2.74f, 3.76f, 4.07f, 5.2f}},
      {"bar", {1, 2.76f, 5.4f, 8.93f}},
      {"plate", {1, 1.41f, 1.83f, 2.32f, 2.91f, 3.56f, 4.18f, 5.07f, 6.13f, 7.3f, 8.9f}},
      {"glass", {1, 2.32f, 4.25f, 6.63f, 9.38f}},
  };
  const auto body = bodies.find(line.Text("of", "bar"));
  if (body == bodies.end()) line.Complain("ring doesn't know this material");
  const Curve frequency(line.Word(1), take);
  const float decay = line.Named("decay", 1), roll = line.Named("roll", 0.7f), gain = Amplitude(line.Named("gain", 0));
  float strength = gain;
  for (const float ratio : body->second) {
    // The factor for each sample that lowers a partial by 60 dB within its decay time. A partial
    // at four times the frequency fades about 2.3 times sooner. Ratios below 1 count as 1.
    const float fade = std::pow(0.001f, std::pow(std::max(1.0f, ratio), 0.6f) / (decay * Rate));
    float loud = strength, phase = 0, step = 0;
    // Stops when the partial has become inaudible, which saves most of the work for short sounds.
    for (size_t i = 0; i < signal.size() && loud > 1e-5f; ++i) {
      if (i % SamplesPerUpdate == 0) step = frequency.At(Seconds(i)) * ratio / Rate;
      // Too high to be represented. The partials are sorted, so those after it end here too.
      if (step > 0.45f) break;
      signal[i] += loud * std::sin(Tau * phase);
      phase += step;
      if (phase >= 1) phase -= 1;
      loud *= fade;
    }
    strength *= roll;
  }
}

// Reads the first channel of a wave file and resamples it to `Rate`.
Signal ReadWave(const std::string& path) {
  SF_INFO info{};
  SNDFILE* const file = sf_open(path.c_str(), SFM_READ, &info);
  if (!file) throw std::runtime_error(path + " cannot be read");
  std::vector<float> samples(info.frames * info.channels);
  // Shrinks the buffer to what could be read, as the header may promise more frames.
  samples.resize(sf_readf_float(file, samples.data(), info.frames) * info.channels);
  sf_close(file);

  const size_t frames = samples.size() / info.channels;
  const double step = static_cast<double>(info.samplerate) / Rate;
  // A file with 22050 samples per second gives a step of 0.5 and twice as many samples.
  Signal signal(static_cast<size_t>(static_cast<double>(frames) / step));
  for (size_t i = 0; i < signal.size(); ++i) {
    const double place = static_cast<double>(i) * step;
    const size_t at = static_cast<size_t>(place);
    const float part = static_cast<float>(place - static_cast<double>(at));
    const float here = samples[at * info.channels];
    // The last frame has no successor and is used twice.
    const float next = samples[std::min(at + 1, frames - 1) * info.channels];
    signal[i] = here + (next - here) * part;
  }
  return signal;
}

// Speaks a line with the speech synthesiser.
Signal Speak(const Line& line) {
  // Makes the name of the temporary file unique among the threads, and the process number does so
  // among programs.
  static std::atomic<int> count = 0;
  const std::string path =
      std::filesystem::temp_directory_path() / fmt::format("warfleet-voice-{}-{}.wav", getpid(), count++);
  const std::string voice = line.Text("voice", "en-gb");
  // The voice becomes part of a shell command, so only these characters are accepted. The spoken
  // words go through the standard input and need no quoting.
  if (voice.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789-+") != std::string::npos)
    line.Complain("no voice has that name");
  const std::string command = fmt::format("espeak-ng --stdin -w '{}' -v {} -s {:.0f} -p {:.0f} -g {:.0f}", path, voice,
                                          line.Named("speed", 160), line.Named("pitch", 40), line.Named("gap", 0));

  FILE* const speaker = popen(command.c_str(), "w");
  if (!speaker) line.Complain("espeak-ng does not start");
  std::fputs(line.Word(1).c_str(), speaker);
  // Waits for the end of the program. Before that, the wave file may be incomplete.
  if (pclose(speaker) != 0) line.Complain("espeak-ng has failed");
  Signal speech = ReadWave(path);
  std::filesystem::remove(path);
  return speech;
}

void CutOffSilence(Signal& speech) {
  const auto isAudible = [](float sample) { return std::abs(sample) > 0.005f; };
  // `base` points just behind the last audible sample. If there is none, this erases everything,
  // and the next line has nothing left to do.
  speech.erase(std::find_if(speech.rbegin(), speech.rend(), isAudible).base(), speech.end());
  speech.erase(speech.begin(), std::find_if(speech.begin(), speech.end(), isAudible));
}

// A spoken line. `static` adds radio noise, from just before the words to just after them.
void Say(const Line& line, Signal& signal, const Take& take) {
  Signal speech = Speak(line);
  CutOffSilence(speech);
  const size_t margin = Rate / 15;  // noise before and after the words
  const size_t size = speech.size() + 2 * margin;
  if (size > signal.size()) line.Complain("the words take longer than the sound");

  const float gain = Amplitude(line.Named("gain", 0));
  const float hiss = Amplitude(line.Named("static", -100));
  Noise noise(take.seed);
  for (size_t i = 0; i < size; ++i) {
    // The first comparison must come first, because the subtraction would wrap around before the
    // margin ends.
    const bool isInWords = i >= margin && i - margin < speech.size();
    const float word = isInWords ? speech[i - margin] : 0;
    signal[i] += gain * (word + hiss * noise());
  }
}

// ---- Loudness over time ----

// Fades by 40 dB within the given time. After that, the sound is hardly noticed.
void Decay(const Line& line, Signal& signal, const Take&) {
  const float fade = line.Number(1), attack = line.Named("attack", 0.001f), hold = line.Named("hold", 0);
  for (size_t i = 0; i < signal.size(); ++i) {
    const float t = Seconds(i);
    // With a fade of 0.5 s, the sound has 1 % of its amplitude after 0.5 s and 0.01 % after 1 s.
    // An attack of 0 is never used as a divisor.
    signal[i] *= t < attack ? t / attack : std::pow(0.01f, std::max(0.0f, t - attack - hold) / fade);
  }
}

void Shape(const Line& line, Signal& signal, const Take& take) {
  const Curve level(line.Word(1), take);
  for (size_t i = 0; i < signal.size(); ++i) signal[i] *= level.At(Seconds(i));
}

// The ADSR envelope of a note: attack, decay, sustain and release.
void Hand(const Line& line, Signal& signal, const Take& take) {
  const float attack = line.Number(1), decay = line.Number(2), level = line.Number(3), release = line.Number(4);
  // Without a note, the release is placed so that it ends with the signal.
  const float held = take.pitch > 0 ? take.held : Seconds(signal.size()) - release;
  const auto before = [&](float t) {
    // After the decay time, about 2 % of the way to the sustain level is left.
    return t < attack ? t / attack : level + (1 - level) * std::exp(-4 * (t - attack) / decay);
  };
  // The release starts from the level reached by then, so a note that is let go during its attack
  // doesn't jump.
  const float end = before(held);
  for (size_t i = 0; i < signal.size(); ++i) {
    const float t = Seconds(i);
    const float left = std::max(0.0f, 1 - (t - held) / release);
    signal[i] *= t < held ? before(t) : end * left * left;
  }
}

void Tremolo(const Line& line, Signal& signal, const Take& take) {
  const Curve rate(line.Word(1), take);
  const float depth = line.Number(2, 0.5f), sharp = line.Named("sharp", 0);
  // Borrows the sine source, which also fits the swings into a loop. Only the rate is passed on,
  // so other settings of this line don't affect it.
  Line wave{line.place, {"sine", line.Word(1)}};
  Signal swing(signal.size());
  Sine(wave, swing, take);
  for (size_t i = 0; i < signal.size(); ++i) {
    // From 0 to 1. A high `sharp` flattens the swing towards an on and off switch. With a depth of
    // 0.5, the volume moves between full and half.
    const float up = sharp > 0 ? 0.5f + 0.5f * std::tanh(sharp * swing[i]) : 0.5f + 0.5f * swing[i];
    signal[i] *= 1 - depth * up;
  }
}

// ---- Tone ----

enum class Pass { Low, High, Band, Peak };

void Filter(const Line& line, Signal& signal, const Take& take, Pass pass) {
  const Curve cutoff(line.Word(1), take);
  const float q = line.Number(2, 0.707f);
  // The filter adds the band to the unchanged signal, so the amplitude is reduced by the 1 that is
  // already there: 6 dB means adding the band about once.
  const float lift = pass == Pass::Peak ? Amplitude(line.Number(3)) - 1 : 0;
  float a = 0, b = 0, g = 0, scale = 0;
  Feed(signal, take, [&](float in, size_t i) {
    // The second condition covers the first call, because a warm-up may start between two updates.
    if (i % SamplesPerUpdate == 0 || g == 0) {
      // The limits of about 13 Hz and 20.7 kHz keep the tangent above zero and away from its pole
      // at half the sample rate.
      g = std::tan(Tau / 2 * std::clamp(cutoff.At(Seconds(i)) / Rate, 0.0003f, 0.47f));
      scale = 1 / (1 + g * (g + 1 / q));
    }
    // A state-variable filter, with its memory in `a` and `b`. The feedback is solved for the
    // current sample instead of using the previous one, so it stays stable while the cutoff moves.
    // Both states must be updated after all three outputs are known.
    const float high = (in - (g + 1 / q) * a - b) * scale;
    const float band = g * high + a;
    const float low = g * band + b;
    a = g * high + band;
    b = g * band + low;
    switch (pass) {
      case Pass::Low: return low;
      case Pass::High: return high;
      case Pass::Band: return band / q;
      default: return in + lift * band / q;
    }
  });
}

void Lowpass(const Line& line, Signal& signal, const Take& take) { Filter(line, signal, take, Pass::Low); }
void Highpass(const Line& line, Signal& signal, const Take& take) { Filter(line, signal, take, Pass::High); }
void Bandpass(const Line& line, Signal& signal, const Take& take) { Filter(line, signal, take, Pass::Band); }
void Peak(const Line& line, Signal& signal, const Take& take) { Filter(line, signal, take, Pass::Peak); }

void Normalise(Signal& signal) {
  float peak = 0;
  for (const float sample : signal) peak = std::max(peak, std::abs(sample));
  // Silence stays as it is, since there is nothing to divide by.
  if (peak > 0)
    for (float& sample : signal) sample /= peak;
}

// Distorts every signal equally, however loud it is: 1 is hardly audible, 10 growls.
void Drive(const Line& line, Signal& signal, const Take&) {
  const float drive = line.Number(1), lean = line.Named("lean", 0);
  Normalise(signal);
  // `rest` is what silence would become with a lean. Subtracting it keeps silent passages at zero.
  const float rest = std::tanh(lean), top = std::tanh(drive + std::abs(lean));
  for (float& sample : signal) sample = (std::tanh(sample * drive + lean) - rest) / top;
}

// Reduces the resolution and the sample rate, like an old device.
void Crush(const Line& line, Signal& signal, const Take&) {
  Normalise(signal);
  const float steps = std::exp2(line.Number(1) - 1);
  const size_t hold = static_cast<size_t>(line.Number(2, 1));
  // With a hold of 4, samples 4 to 7 all take the value of sample 4. Working in place is fine,
  // because rounding a rounded value doesn't change it.
  for (size_t i = 0; i < signal.size(); ++i) signal[i] = std::round(signal[i - i % hold] * steps) / steps;
}

// Compresses the dynamic range: loud passages become quieter, so that soft ones stand out.
void Press(const Line& line, Signal& signal, const Take& take) {
  const float threshold = Amplitude(line.Number(1)), ratio = line.Number(2, 3);
  const float release = std::exp(-1 / (line.Named("release", 0.15f) * Rate)), attack = std::exp(-1 / (0.006f * Rate));
  float level = 0;
  Feed(signal, take, [&](float in, size_t) {
    const float now = std::abs(in);
    // Follows a rising signal within milliseconds and a falling one slowly, so that the gain
    // doesn't flutter with each wave.
    level = now + (level - now) * (now > level ? attack : release);
    // At a ratio of 3, a level 12 dB above the threshold ends up 4 dB above it.
    return level > threshold ? in * std::pow(level / threshold, 1 / ratio - 1) : in;
  });
}

// ---- Space ----

// A delay line that can be read at any distance.
class Tape {
 public:
  // Two samples more than asked for, because `Read` also needs the one behind the distance.
  explicit Tape(size_t size) : _samples(size + 2) {}
  void Write(float sample) {
    _at = (_at + 1) % _samples.size();
    _samples[_at] = sample;
  }
  // Distance 0 is the sample written last. It must not exceed the size given to the constructor,
  // or newer samples would be read.
  float Read(float distance) const {
    const size_t whole = static_cast<size_t>(distance);
    const float part = distance - static_cast<float>(whole);
    // Adding the length twice keeps the unsigned subtraction from falling below zero.
    const size_t at = _at + 2 * _samples.size() - whole;
    return _samples[at % _samples.size()] * (1 - part) + _samples[(at - 1) % _samples.size()] * part;
  }

 private:
  std::vector<float> _samples;
  size_t _at = 0;
};

void Echo(const Line& line, Signal& signal, const Take& take) {
  // The echo comes 6 % later on the right, which spreads it between the speakers.
  const float distance = line.Number(1) * Rate * (take.channel ? 1.06f : 1);
  const float again = line.Named("again", 0.4f), mix = line.Named("mix", 0.35f), dull = line.Named("dull", 0.5f);
  Tape tape(static_cast<size_t>(distance) + 1);
  float soft = 0;
  Feed(signal, take, [&](float in, size_t) {
    // The softened echo is what goes back onto the tape, so each repetition is duller than the one
    // before.
    soft += (tape.Read(distance) - soft) * (1 - dull);
    tape.Write(in + again * soft);
    return in + mix * soft;
  });
}

// Makes one instrument sound like several.
void Chorus(const Line& line, Signal& signal, const Take& take) {
  const float depth = line.Number(1) * Rate / 1000, mix = line.Named("mix", 0.5f);
  float rate = line.Number(2, 0.6f);
  // A loop needs whole swings: 0.6 per second in 4 s would be 2.4, so it becomes 2, or 0.5 per
  // second.
  if (take.loops) rate = std::max(1.0f, std::round(rate * Seconds(signal.size()))) / Seconds(signal.size());
  // The longest distance read below is 300 plus twice the depth, which always fits.
  Tape tape(static_cast<size_t>(3 * depth) + 400);
  const float start = take.channel ? 0.25f : 0;
  Feed(signal, take, [&](float in, size_t i) {
    tape.Write(in);
    const float turn = Tau * (rate * Seconds(i) + start);
    const float wet = tape.Read(300 + depth * (1 + std::sin(turn))) + tape.Read(200 + depth * (1 - std::cos(turn)));
    return in * (1 - 0.5f * mix) + 0.6f * mix * wet;
  });
}

// A reverb of eight delay lines that feed back into each other.
void Reverb(const Line& line, Signal& signal, const Take& take) {
  const float seconds = line.Number(1), mix = line.Named("mix", 0.3f), size = line.Named("size", 1);
  const float ahead = 1 + line.Named("ahead", 0.015f) * Rate;
  const float damp = 1 - std::exp(-Tau * line.Named("damp", 5000) / Rate);
  // Prime lengths, so that the echoes of different lines rarely coincide and ring as a tone. At
  // size 1, they last from 25 to 57 ms.
  constexpr std::array<float, 8> walls = {1117, 1319, 1489, 1693, 1873, 2053, 2281, 2503};
  std::vector<Tape> tapes;
  std::array<float, 8> distance, keep, soft{};
  for (size_t wall = 0; wall < 8; ++wall) {
    // Longer lines on the right make the two channels differ, which gives the room its width.
    distance[wall] = std::floor(walls[wall] * size + static_cast<float>(take.channel * (23 + 11 * wall)));
    // Longer lines lose more in each round, so that all of them fall by 60 dB in the same time.
    // For 1117 samples and 2 s, the factor is 0.916.
    keep[wall] = std::pow(0.001f, distance[wall] / Rate / seconds);
    tapes.emplace_back(static_cast<size_t>(distance[wall]) + 2);
  }
  Tape before(static_cast<size_t>(ahead) + 2);
  constexpr std::array<float, 4> smears = {241, 353, 467, 577};  // spread a click out before it reaches the delay lines
  std::vector<Tape> smeared(4, Tape(580));
  Feed(signal, take, [&](float in, size_t) {
    before.Write(in);
    float wet = before.Read(ahead);
    for (size_t smear = 0; smear < 4; ++smear) {
      // Each smear is an all-pass filter: it turns a click into a series of echoes but keeps the
      // balance of frequencies. The factor 0.6 must be the same in both places.
      const float old = smeared[smear].Read(smears[smear]), fresh = wet + 0.6f * old;
      smeared[smear].Write(fresh);
      wet = old - 0.6f * fresh;
    }
    std::array<float, 8> back;
    float sum = 0, out = 0;
    // Reads all lines before any is written, because each gets a share of the sum.
    for (size_t wall = 0; wall < 8; ++wall) {
      soft[wall] += (tapes[wall].Read(distance[wall]) - soft[wall]) * damp;
      back[wall] = soft[wall] * keep[wall];
      sum += back[wall];
      out += wall % 2 ? -back[wall] : back[wall];
    }
    // Mixes the lines without gaining or losing energy, so that only `keep` and `damp` decide how
    // long the reverb lasts. The factor is 2 divided by the number of lines and must change with
    // it.
    for (size_t wall = 0; wall < 8; ++wall) tapes[wall].Write(wet + back[wall] - sum * 0.25f);
    return in * (1 - mix) + out * mix * 0.7f;
  });
}

// ---- Time ----

// Repeats the signal, a little different each time: for bursts, salvos and falling wreckage.
void Again(const Line& line, Signal& signal, const Take& take) {
  // Includes the original, so 3 adds two repetitions.
  const int times = static_cast<int>(line.Number(1));
  const float every = line.Named("every", 0.1f), loose = line.Named("loose", 0),
              fall = Amplitude(-line.Named("fall", 0));
  const float detune = line.Named("detune", 0);
  // Repetitions are taken from this copy. Otherwise, each would repeat the earlier ones as well.
  const Signal once = signal;
  Noise noise(take.seed + 31);
  float gain = 1;
  for (int time = 1; time < times; ++time) {
    gain *= fall;
    // Computed from the count and not from the previous repetition, so that the deviations don't
    // add up.
    const float at = std::max(0.0f, every * (static_cast<float>(time) + loose * noise())) * Rate;
    const float speed = std::exp2(detune / 12 * noise());
    const float strength = gain * (1 + 0.2f * noise());
    for (size_t i = static_cast<size_t>(at); i < signal.size(); ++i) {
      const float from = (static_cast<float>(i) - std::floor(at)) * speed;
      const size_t whole = static_cast<size_t>(from);
      if (whole + 1 >= once.size()) break;
      const float part = from - static_cast<float>(whole);
      signal[i] += strength * (once[whole] * (1 - part) + once[whole + 1] * part);
    }
  }
}

void Reverse(const Line&, Signal& signal, const Take&) { std::reverse(signal.begin(), signal.end()); }

void Speed(const Line& line, Signal& signal, const Take& take) {
  const Curve speed(line.Word(1), take);
  const Signal before = signal;
  double from = 0;
  for (size_t i = 0; i < signal.size(); ++i) {
    const size_t whole = static_cast<size_t>(from);
    const float part = static_cast<float>(from - static_cast<double>(whole));
    // At a speed of 2, the signal sounds an octave higher and is used up halfway; silence follows.
    signal[i] = whole + 1 < before.size() ? before[whole] * (1 - part) + before[whole + 1] * part : 0;
    from += speed.At(Seconds(i));
  }
}

void Gain(const Line& line, Signal& signal, const Take&) {
  for (float& sample : signal) sample *= Amplitude(line.Number(1));
}

void Level(const Line&, Signal& signal, const Take&) { Normalise(signal); }

using Work = void (*)(const Line&, Signal&, const Take&);
// A new command needs an entry here. The table never changes, so all threads can read it.
const std::map<std::string, Work> works = {
    {"sine", Sine},         {"saw", Saw},           {"square", Square}, {"triangle", Triangle}, {"bend", Bend},
    {"noise", Hiss},        {"crackle", Crackle},   {"pluck", Pluck},   {"ring", Ring},         {"say", Say},
    {"decay", Decay},       {"shape", Shape},       {"hand", Hand},     {"tremolo", Tremolo},   {"lowpass", Lowpass},
    {"highpass", Highpass}, {"bandpass", Bandpass}, {"peak", Peak},     {"drive", Drive},       {"crush", Crush},
    {"press", Press},       {"echo", Echo},         {"chorus", Chorus}, {"reverb", Reverb},     {"again", Again},
    {"reverse", Reverse},   {"speed", Speed},       {"gain", Gain},     {"level", Level},
};

}  // namespace

// An FNV-1a hash. Unlike `std::hash`, it gives the same number with any standard library, so the
// noise of a sound doesn't depend on the machine.
unsigned SeedOf(const std::string& text) {
  unsigned hash = 2166136261u;
  for (const char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
  return hash;
}

void Apply(const Line& line, Signal& signal, const Take& take) {
  const auto work = works.find(line.words[0]);
  if (work == works.end()) line.Complain("there is no command \"" + line.words[0] + "\"");
  try {
    work->second(line, signal, take);
  } catch (const std::runtime_error& error) {
    const std::string what = error.what();
    // Errors from `Line` already begin with the place, those from a `Curve` don't.
    throw std::runtime_error(what.starts_with(line.place) ? what : line.place + ": " + what);
  }
}

void Apply(const std::vector<Line>& lines, Signal& signal, Take take) {
  for (const Line& line : lines) {
    Apply(line, signal, take);
    // The seed depends on the position, so a command inserted above a noise also changes that
    // noise. `take` is a copy, and the caller's seed stays the same.
    take.seed = take.seed * 31 + 7;  // so that two noises in one layer differ
  }
}

// Adds a layer to the mix of one channel.
static void AddLayer(const Sound& sound, const Layer& layer, const Take& take, Signal& mix) {
  Signal signal(take.length);
  Apply(layer.lines, signal, take);

  // Keeps the sum of both powers constant: in the middle, both sides get 1; at the far right, they
  // get 0 and 1.41. The pan must lie between -1 and 1, as the root needs a positive number.
  const float side = sound.stereo ? std::sqrt(1 + (take.channel ? layer.pan : -layer.pan)) : 1;
  const float gain = Amplitude(layer.gain) * side;
  // The layer is rendered from time 0 and moved afterwards, so times in its curves count from its
  // own start.
  const size_t start = static_cast<size_t>(layer.at * Rate);
  for (size_t i = 0; i < mix.size(); ++i) {
    if (!sound.loops && i + start >= mix.size()) break;
    // In a loop, what passes the end continues at the beginning. Otherwise, it is cut off above.
    mix[(i + start) % mix.size()] += gain * signal[i];
  }
}

std::vector<Signal> Render(const Sound& sound) {
  std::vector<Signal> channels;
  Take take;
  take.length = static_cast<int>(sound.length * Rate);
  take.loops = sound.loops;
  const int numOfChannels = sound.stereo ? 2 : 1;
  for (take.channel = 0; take.channel < numOfChannels; ++take.channel) {
    Signal& mix = channels.emplace_back(take.length);
    // Both channels start with the same seed, so that random events such as repetitions coincide.
    // Sources that should differ between left and right add the channel themselves.
    take.seed = SeedOf(sound.folder + sound.name);
    for (const Layer& layer : sound.layers) {
      AddLayer(sound, layer, take, mix);
      take.seed += 1013;
    }
    Apply(sound.all, mix, take);
  }
  return channels;
}

}  // namespace warfleet::sound
