#include "clip.h"

#include <sndfile.h>

#include <algorithm>
#include <array>
#include <deque>
#include <stdexcept>

namespace warfleet::sound {

namespace {

// Applies the K-weighting of ITU-R BS.1770: like the ear, it is less sensitive to very low frequencies than to high
// ones.
Signal AsHeard(const Signal& signal) {
  struct Stage {
    double b0, b1, b2, a1, a2, x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    double operator()(double x) {
      const double y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
      x2 = x1, x1 = x, y2 = y1, y1 = y;
      return y;
    }
  };
  double k = std::tan(M_PI * 1681.974450955533 / Rate), q = 0.7071752369554196;
  const double high = std::pow(10, 3.999843853973347 / 20), band = std::pow(high, 0.4996667741545416);
  double a0 = 1 + k / q + k * k;
  Stage head{(high + band * k / q + k * k) / a0, 2 * (k * k - high) / a0, (high - band * k / q + k * k) / a0,
             2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
  k = std::tan(M_PI * 38.13547087602444 / Rate), q = 0.5003270373238773;
  a0 = 1 + k / q + k * k;
  Stage depth{1, -2, 1, 2 * (k * k - 1) / a0, (1 - k / q + k * k) / a0};
  Signal heard(signal.size());
  for (size_t i = 0; i < signal.size(); ++i) heard[i] = static_cast<float>(depth(head(signal[i])));
  return heard;
}

float ToLoudness(double power) { return power > 0 ? static_cast<float>(-0.691 + 10 * std::log10(power)) : -100; }

}  // namespace

// Returns the power of each window of this size, over all channels. The windows overlap by three quarters.
static std::vector<double> PowersOf(const Clip& clip, size_t windowSize) {
  const size_t step = windowSize / 4;
  std::vector<double> steps(clip.Size() / step + 4);
  for (const Signal& channel : clip.channels) {
    const Signal heard = AsHeard(channel);
    for (size_t i = 0; i < heard.size(); ++i) steps[i / step] += static_cast<double>(heard[i]) * heard[i];
  }

  std::vector<double> powers;
  for (size_t i = 0; i + 3 < steps.size(); ++i)
    powers.push_back((steps[i] + steps[i + 1] + steps[i + 2] + steps[i + 3]) / static_cast<double>(windowSize));
  return powers;
}

float LoudnessOf(const Clip& clip, bool music) {
  const double windowInS = music ? 0.4 : 0.2;
  const std::vector<double> powers = PowersOf(clip, static_cast<size_t>(Rate * windowInS));
  if (!music) return ToLoudness(*std::max_element(powers.begin(), powers.end()));

  // Leaves out silence and very quiet passages.
  const auto meanAbove = [&](float gate) {
    double sum = 0;
    int count = 0;
    for (const double power : powers) {
      if (ToLoudness(power) <= gate) continue;
      sum += power;
      ++count;
    }
    return ToLoudness(count ? sum / count : 0);
  };
  return meanAbove(meanAbove(-70) - 10);
}

float PeakOf(const Clip& clip) {
  constexpr int reach = 8;
  // Interpolation weights for a quarter, half and three quarters of the way between two samples.
  std::array<std::array<float, 2 * reach>, 3> between;
  for (int part = 0; part < 3; ++part)
    for (int i = 0; i < 2 * reach; ++i) {
      const double x = M_PI * (i - reach + 1 - (part + 1) / 4.0);
      between[part][i] = static_cast<float>(std::sin(x) / x * (0.5 + 0.5 * std::cos(x / reach)));
    }
  float peak = 1e-5f;
  for (const Signal& signal : clip.channels)
    for (size_t i = 0; i < signal.size(); ++i) {
      peak = std::max(peak, std::abs(signal[i]));
      if (std::abs(signal[i]) < 0.7f * peak || i < reach || i + reach >= signal.size()) continue;
      for (const auto& weights : between) {
        float sum = 0;
        for (int k = 0; k < 2 * reach; ++k) sum += weights[k] * signal[i - reach + 1 + k];
        peak = std::max(peak, std::abs(sum));
      }
    }
  return 20 * std::log10(peak);
}

// Turns the gain down shortly before a peak, and up again after it.
static void Limit(Clip& clip, float ceiling, bool loops) {
  const long size = static_cast<long>(clip.Size()), reach = std::min(220l, size / 2);
  Signal wanted(size, 1);
  for (const Signal& channel : clip.channels)
    for (long i = 0; i < size; ++i) wanted[i] = std::min(wanted[i], ceiling / std::max(ceiling, std::abs(channel[i])));
  const auto at = [&](long i) { return loops ? (i + size) % size : std::clamp(i, 0l, size - 1); };
  // Takes the lowest gain within reach, then the moving average of these values. So the limiter misses no peak, and the
  // gain never jumps.
  Signal lowest(size), gain(size);
  std::deque<long> low;
  for (long i = -reach; i < size + reach; ++i) {
    while (!low.empty() && wanted[at(low.back())] >= wanted[at(i)]) low.pop_back();
    low.push_back(i);
    if (low.front() < i - 2 * reach) low.pop_front();
    if (i - reach >= 0 && i - reach < size) lowest[i - reach] = wanted[at(low.front())];
  }
  double sum = 0;
  for (long i = -reach; i < reach; ++i) sum += lowest[at(i)];
  for (long i = 0; i < size; ++i) {
    sum += lowest[at(i + reach)];
    gain[i] = static_cast<float>(sum / static_cast<double>(2 * reach + 1));
    sum -= lowest[at(i - reach)];
  }
  for (Signal& channel : clip.channels)
    for (long i = 0; i < size; ++i) channel[i] *= gain[i];
}

void Master(Clip& clip, float loudness, float ceiling, bool music, bool loops) {
  // Makes up for the loudness that the limiter takes away, as far as possible.
  for (int round = 0; round < 6; ++round) {
    const float change = loudness - LoudnessOf(clip, music);
    if (round && std::abs(change) < 0.1f) break;
    for (Signal& channel : clip.channels)
      for (float& sample : channel) sample *= Amplitude(std::min(change, 60.0f));
    Limit(clip, Amplitude(ceiling), loops);
  }
  const float over = PeakOf(clip) - ceiling;
  if (over > 0)
    for (Signal& channel : clip.channels)
      for (float& sample : channel) sample *= Amplitude(-over);
}

void Trim(Clip& clip, bool music) {
  // In a battle, the long faint tail of an effect is inaudible but takes up a voice. Music keeps its reverb.
  const float audible = music ? 0.002f : 0.025f;
  const size_t usualFade = music ? Rate / 50 : Rate * 8 / 100;

  float peak = 0;
  for (const Signal& channel : clip.channels)
    for (const float sample : channel) peak = std::max(peak, std::abs(sample));
  size_t end = 0;
  for (const Signal& channel : clip.channels)
    for (size_t i = end; i < channel.size(); ++i)
      if (std::abs(channel[i]) > audible * peak) end = i;

  size_t fade = usualFade;
  size_t size = end + fade;
  if (size > clip.Size()) {  // still audible at its end, so it needs a longer fade
    fade = std::min<size_t>(Rate / 2, clip.Size() / 5);
    size = clip.Size();
  }
  for (Signal& channel : clip.channels) {
    channel.resize(size);
    for (size_t i = 0; i < std::min(fade, size); ++i)
      channel[size - 1 - i] *= static_cast<float>(i) / static_cast<float>(fade);
  }
}

Clip ReadClip(const std::string& path) {
  SF_INFO info{};
  SNDFILE* const file = sf_open(path.c_str(), SFM_READ, &info);
  if (!file) throw std::runtime_error(path + " cannot be read");
  std::vector<float> samples(info.frames * info.channels);
  const size_t size = static_cast<size_t>(sf_readf_float(file, samples.data(), info.frames));
  sf_close(file);
  Clip clip;
  for (int channel = 0; channel < info.channels; ++channel) {
    Signal& signal = clip.channels.emplace_back(size);
    for (size_t i = 0; i < size; ++i) signal[i] = samples[i * info.channels + channel];
  }
  return clip;
}

void WriteClip(const Clip& clip, const std::string& path, bool music) {
  const int channels = static_cast<int>(clip.channels.size());
  SF_INFO info{};
  info.samplerate = Rate;
  info.channels = channels;
  info.format = SF_FORMAT_OGG | SF_FORMAT_VORBIS;
  SNDFILE* const file = sf_open(path.c_str(), SFM_WRITE, &info);
  if (!file) throw std::runtime_error(path + " cannot be written");
  double quality = music ? 0.35 : 0.5;
  sf_command(file, SFC_SET_VBR_ENCODING_QUALITY, &quality, sizeof quality);
  // Writes small pieces, because the encoder copies all of its input to the stack.
  constexpr size_t piece = 2048;
  std::vector<float> samples(piece * channels);
  for (size_t start = 0; start < clip.Size(); start += piece) {
    const size_t count = std::min(piece, clip.Size() - start);
    for (size_t i = 0; i < count; ++i)
      for (int channel = 0; channel < channels; ++channel)
        samples[i * channels + channel] = clip.channels[channel][start + i];
    sf_writef_float(file, samples.data(), static_cast<sf_count_t>(count));
  }
  sf_close(file);
}

}  // namespace warfleet::sound
