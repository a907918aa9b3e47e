#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <complex>
#include <filesystem>
#include <fstream>
#include <functional>
#include <mutex>
#include <set>
#include <thread>

#include "song.h"

// Renders every recipe of a folder to Ogg files, or checks what has been rendered.
namespace warfleet::sound {

namespace fs = std::filesystem;

namespace {

constexpr float Ceiling = -2, LayerCeiling = -7.5f;  // in dB; lower for layers, because two of them play at once

// The result of a recipe: one clip, or the two layers of a battle's music.
struct Product {
  std::vector<std::string> names;  // "Firing/artillery"
  bool music = false, loops = false;
  float loudness = 0;
  std::string text;  // everything that affects the sound; part of the cache key
  std::set<std::string> remarks;
  std::function<std::vector<Clip>()> render;
};

std::vector<Product> ReadRecipes(const fs::path& folder) {
  std::set<fs::path> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) files.insert(entry.path());
  const auto library = std::make_shared<Library>();
  for (const fs::path& file : files)
    if (file.extension() == ".library") ReadLibrary(ReadLines(file), *library);
  std::vector<Product> products;
  for (const fs::path& file : files) {
    if (file.extension() == ".song") {
      const std::vector<Line> lines = ReadLines(file);
      const Song song = ReadSong(lines);
      Product& product = products.emplace_back();
      if (song.IsLayered())
        product.names = {"Music/" + song.name + "-base", "Music/" + song.name + "-danger"};
      else
        product.names = {"Music/" + song.name};
      product.music = true;
      product.loops = song.loops;
      product.loudness = song.loudness;
      product.text = TextOf(lines);
      for (const Voice& voice : song.voices)
        if (const auto found = library->instruments.find(voice.instrument); found != library->instruments.end())
          product.text += fmt::format("{} {}", found->second.tail,
                                      TextOf(found->second.note) + "room\n" + TextOf(found->second.room));
      product.remarks = song.rubs;
      product.render = [song, library] { return Render(song, *library); };
    } else if (file.extension() == ".sounds") {
      for (const Sound& sound : ReadSounds(ReadLines(file), file.stem(), *library))
        products.push_back(
            {{sound.folder + "/" + sound.name}, sound.stereo, sound.loops, sound.loudness, TextOf(sound), {}, [sound] {
               return std::vector<Clip>{{Render(sound)}};
             }});
    }
  }
  return products;
}

void Make(const Product& product, const std::vector<fs::path>& files) {
  std::vector<Clip> clips = product.render();
  const float ceiling = clips.size() > 1 ? LayerCeiling : Ceiling;
  for (size_t i = 0; i < clips.size(); ++i) {
    if (!product.loops) Trim(clips[i], product.music);
    const fs::path unfinished = files[i].string() + "." + std::to_string(getpid());
    // Encoding can raise the peaks; if it does, tries again with more headroom.
    for (float lower = 0; lower < 4; lower += 1) {
      Master(clips[i], product.loudness, ceiling - lower, product.music, product.loops);
      WriteClip(clips[i], unfinished, product.music);
      if (PeakOf(ReadClip(unfinished)) < ceiling + 0.8f) break;
    }
    fs::rename(unfinished, files[i]);
  }
}

// Copies a file, unless the target is already up to date.
void Deliver(const fs::path& from, const fs::path& to) {
  std::error_code missing;
  if (fs::file_size(to, missing) == fs::file_size(from) &&
      fs::last_write_time(to, missing) == fs::last_write_time(from))
    return;
  fs::create_directories(to.parent_path());
  fs::copy_file(from, to, fs::copy_options::overwrite_existing);
  fs::last_write_time(to, fs::last_write_time(from));
}

int Build(std::vector<Product> products, const fs::path& target, const std::string& only, unsigned jobs) {
  const char* const home = std::getenv("HOME");
  const char* const caches = std::getenv("XDG_CACHE_HOME");
  const fs::path cache = (caches ? fs::path(caches) : fs::path(home ? home : "/tmp") / ".cache") / "warfleet-sounds";
  fs::create_directories(cache);
  // Renders music first, because it takes longest.
  std::stable_sort(products.begin(), products.end(),
                   [](const Product& a, const Product& b) { return a.music > b.music; });
  std::atomic<size_t> next = 0;
  std::atomic<int> made = 0, faults = 0;
  std::mutex speaking;
  const bool isWatched = ::isatty(STDOUT_FILENO);
  const auto work = [&] {
    for (size_t i; (i = next++) < products.size();) {
      const Product& product = products[i];
      if (product.names[0].find(only) == std::string::npos) continue;
      std::vector<fs::path> files;
      bool exists = true;
      for (const std::string& name : product.names) {
        const std::string text = std::string(SYNTHESISER) + name + product.text;
        files.push_back(cache / fmt::format("{:016x}{:08x}.ogg", std::hash<std::string>()(text), SeedOf(text)));
        exists = exists && fs::exists(files.back());
      }
      try {
        if (!exists) {
          Make(product, files);
          ++made;
          if (isWatched) fmt::print("\r{} of {} sounds", made.load(), products.size()), std::fflush(stdout);
        }
        for (size_t k = 0; k < files.size(); ++k) Deliver(files[k], target / (product.names[k] + ".ogg"));
      } catch (const std::exception& error) {
        const std::lock_guard lock(speaking);
        fmt::print(stderr, "{}: {}\n", product.names[0], error.what());
        ++faults;
      }
    }
  };
  std::vector<std::thread> threads;
  for (unsigned i = 0; i < jobs; ++i) threads.emplace_back(work);
  for (std::thread& thread : threads) thread.join();
  // Removes sounds whose recipes no longer exist, but leaves files that this tool hasn't created.
  std::set<std::string> wanted;
  for (const Product& product : products) wanted.insert(product.names.begin(), product.names.end());
  const fs::path list = target / "delivered.txt";
  std::ifstream delivered(list);
  for (std::string name; std::getline(delivered, name);)
    if (!wanted.count(name)) fs::remove(target / (name + ".ogg"));
  delivered.close();
  fs::create_directories(target);
  std::ofstream now(list);
  for (const std::string& name : wanted) now << name << '\n';
  fmt::print("{}{} sounds, {} rendered\n", isWatched ? "\r" : "", wanted.size(), made.load());
  return faults ? 1 : 0;
}

// Returns the size of the step from the last sample to the first, relative to the largest steps near both ends.
float SeamOf(const Clip& clip) {
  float worst = 0;
  for (const Signal& signal : clip.channels) {
    const size_t size = signal.size(), near = std::min<size_t>(size / 2, Rate / 10);
    float step = 0.003f;
    for (size_t i = 1; i < near; ++i)
      step = std::max({step, std::abs(signal[i] - signal[i - 1]), std::abs(signal[size - i] - signal[size - i - 1])});
    worst = std::max(worst, std::abs(signal[0] - signal[size - 1]) / step);
  }
  return worst;
}

int Check(const std::vector<Product>& products, const fs::path& target, bool tells) {
  int faults = 0;
  double bytes = 0;
  const auto fault = [&](const std::string& name, const std::string& what) {
    fmt::print("{}: {}\n", name, what);
    ++faults;
  };
  for (const Product& product : products) {
    if (tells)
      for (const std::string& remark : product.remarks) fmt::print("{}\n", remark);
    std::vector<Clip> clips;
    for (const std::string& name : product.names) {
      const fs::path file = target / (name + ".ogg");
      if (!fs::exists(file)) {
        fault(name, "is missing");
        continue;
      }
      bytes += static_cast<double>(fs::file_size(file));
      const Clip& clip = clips.emplace_back(ReadClip(file));
      const float peak = PeakOf(clip), loudness = LoudnessOf(clip, product.music);
      const float seconds = static_cast<float>(clip.Size()) / Rate;
      if (tells) fmt::print("{:44} {:6.2f} s  peak {:5.1f} dB  {:5.1f} LUFS\n", name, seconds, peak, loudness);
      if (seconds < 0.02f) fault(name, "is empty");
      if (peak > -1) fault(name, fmt::format("peaks at {:.1f} dB", peak));
      if (std::abs(loudness - product.loudness) > 1.5f)
        fault(name, fmt::format("has {:.1f} LUFS instead of {:.1f}", loudness, product.loudness));
      if (product.loops && SeamOf(clip) > 1.5f)
        fault(name, fmt::format("clicks where it loops ({:.1f})", SeamOf(clip)));
    }
    if (clips.size() < 2) continue;
    if (clips[0].Size() != clips[1].Size()) {
      fault(product.names[0], "differs in length from its danger layer");
      continue;
    }
    for (int channel = 0; channel < 2; ++channel)
      for (size_t i = 0; i < clips[0].Size(); ++i) clips[0].channels[channel][i] += clips[1].channels[channel][i];
    if (const float peak = PeakOf(clips[0]); peak > -1)
      fault(product.names[0], fmt::format("peaks at {:.1f} dB with its danger layer", peak));
  }
  if (bytes > 45e6) fault("All sounds", fmt::format("take {:.1f} MB", bytes / 1e6));
  fmt::print("{:.1f} MB, {} faults\n", bytes / 1e6, faults);
  return faults ? 1 : 0;
}

// Draws the wave and, below it, the spectrum from 20 Hz to 20 kHz on a logarithmic scale, as a portable pixmap.
void Draw(const Clip& clip, const std::string& path) {
  constexpr int width = 1200, wave = 160, height = 440;
  std::vector<unsigned char> pixels(width * height * 3, 16);
  const auto put = [&](int x, int y, float light) {
    unsigned char* const pixel = &pixels[(y * width + x) * 3];
    light = std::clamp(light, 0.0f, 1.0f);
    pixel[0] = static_cast<unsigned char>(255 * std::min(1.0f, light * 1.6f));
    pixel[1] = static_cast<unsigned char>(255 * light * light);
    pixel[2] = static_cast<unsigned char>(120 * light * light);
  };
  const Signal& signal = clip.channels[0];
  constexpr int window = 4096;
  for (int x = 0; x < width; ++x) {
    const size_t from = signal.size() * x / width, to = std::max(from + 1, signal.size() * (x + 1) / width);
    const auto [low, high] = std::minmax_element(signal.begin() + from, signal.begin() + to);
    for (int y = 0; y < wave; ++y) {
      const float level = 1 - 2 * static_cast<float>(y) / wave;
      if (level >= *low - 0.01f && level <= *high + 0.01f) put(x, y, 0.75f);
    }
    for (int y = wave + 4; y < height && x % 2 == 0; ++y) {
      const double frequency = 20000 * std::pow(0.001, static_cast<double>(y - wave) / (height - wave));
      const int span = std::clamp(static_cast<int>(12 * Rate / frequency), 256, window);
      const std::complex<double> turn = std::polar(1.0, 2 * M_PI * frequency / Rate);
      std::complex<double> hand = 1, sum = 0;
      for (size_t i = from; i < std::min(signal.size(), from + span); ++i, hand *= turn)
        sum += hand * static_cast<double>(signal[i] * std::min(i - from, from + span - i)) * 2.0 /
               static_cast<double>(span);
      const double decibels = 10 * std::log10(std::norm(sum) / span / span + 1e-12);
      put(x, y, static_cast<float>((decibels + 75) / 65));
      put(x + 1, y, static_cast<float>((decibels + 75) / 65));
    }
  }
  std::ofstream(path, std::ios::binary) << "P6 " << width << ' ' << height << " 255\n"
                                        << std::string(pixels.begin(), pixels.end());
}

}  // namespace

}  // namespace warfleet::sound

int main(int count, char** words) try {
  using namespace warfleet::sound;
  std::string recipes, target, only, picture;
  std::vector<std::string> recordings;
  bool checks = false, tells = false;
  unsigned jobs = std::max(1u, std::thread::hardware_concurrency());
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    const auto next = [&] {
      return ++i < count ? std::string(words[i]) : throw std::runtime_error(word + " needs a value");
    };
    if (word == "--check")
      checks = true;
    else if (word == "--list")
      checks = tells = true;
    else if (word == "--only")
      only = next();
    else if (word == "--jobs")
      jobs = std::stoi(next());
    else if (word == "--measure")
      recordings.push_back(next());
    else if (word == "--picture")
      picture = next();
    else
      (recipes.empty() ? recipes : target) = word;
  }
  for (const std::string& recording : recordings) {
    const Clip clip = ReadClip(recording);
    fmt::print("{:16} {:6.1f} LUFS  peak {:5.1f} dB\n", fs::path(recording).stem().string(), LoudnessOf(clip, true),
               PeakOf(clip));
  }
  if (!recordings.empty()) return 0;
  if (!picture.empty()) {
    Draw(ReadClip(target + "/" + picture + ".ogg"), picture.substr(picture.find('/') + 1) + ".ppm");
    return 0;
  }
  std::vector<Product> products = ReadRecipes(recipes);
  return checks ? Check(products, target, tells) : Build(products, target, only, jobs);
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
