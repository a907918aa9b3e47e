/*
 * Reads recipes into a list of products, each of which names its files, carries a text for the
 * cache key and holds a function that renders it. With this list, worker threads either render
 * what the cache lacks and copy it to the target folder, or a checker measures the files that are
 * already there. Rendering is put off until the cache has been searched, so a cached sound costs
 * little more than reading its recipe. Two other modes read no recipes: one measures recordings,
 * the other draws a clip. Errors travel as exceptions, and failures and faults end in exit code 1.
 */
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

// Two layers that peak at -7.5 dB in the same instant add up to about -1.5 dB, which is still
// below `HighestPeak`.
constexpr float Ceiling = -2, LayerCeiling = -7.5f;  // in dB; lower for layers, because two of them play at once

// The result of a recipe: one clip, or the two layers of a battle's music.
struct Product {
  // One name for each clip that `render` returns, in the same order, because names, files and
  // clips are paired by index.
  std::vector<std::string> names;  // "Firing/artillery"
  bool music = false, loops = false;
  float loudness = 0;
  std::string text;  // everything that affects the sound; part of the cache key
  std::set<std::string> remarks;
  // Runs later and on a worker thread, so it must own or share what it captures, and may only read
  // shared data.
  std::function<std::vector<Clip>()> render;
};

Product ReadMusic(const fs::path& file, const std::shared_ptr<const Library>& library) {
  const std::vector<Line> lines = ReadLines(file);
  const Song song = ReadSong(lines);
  Product product;
  if (song.IsLayered())
    product.names = {"Music/" + song.name + "-base", "Music/" + song.name + "-danger"};
  else
    product.names = {"Music/" + song.name};
  product.music = true;
  product.loops = song.loops;
  product.loudness = song.loudness;

  // The text also contains the lines of the instruments that the song uses. A change to one of
  // them in a library therefore renders this song again, but not the songs without it.
  product.text = TextOf(lines);
  for (const Voice& voice : song.voices) {
    const auto found = library->instruments.find(voice.instrument);
    if (found == library->instruments.end()) continue;
    const Instrument& instrument = found->second;
    product.text += fmt::format("{} {}room\n{}", instrument.tail, TextOf(instrument.note), TextOf(instrument.room));
  }
  product.remarks = song.rubs;
  // Copies the song and shares the library, because both must outlive this method.
  product.render = [song, library] { return Render(song, *library); };
  return product;
}

Product ProductOf(const Sound& sound) {
  Product product;
  product.names = {sound.folder + "/" + sound.name};
  // A stereo sound is treated like music: its loudness is measured over the whole piece instead of
  // the loudest moment.
  product.music = sound.stereo;
  product.loops = sound.loops;
  product.loudness = sound.loudness;
  product.text = TextOf(sound);
  // The signals that `Render` returns become the channels of a single clip. The sound is captured
  // as a copy, because the list it comes from is gone by the time this runs.
  product.render = [sound] { return std::vector<Clip>{{Render(sound)}}; };
  return product;
}

std::vector<Product> ReadRecipes(const fs::path& folder) {
  // Sorted, so that the order doesn't depend on the file system. It decides the order in which
  // libraries are merged.
  std::set<fs::path> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) files.insert(entry.path());

  // All libraries must be read before the first song or sound, as these may use any definition.
  // After that, the library no longer changes, which lets the threads share it without a lock.
  const auto library = std::make_shared<Library>();
  for (const fs::path& file : files)
    if (file.extension() == ".library") ReadLibrary(ReadLines(file), *library);

  std::vector<Product> products;
  for (const fs::path& file : files) {
    if (file.extension() == ".song") {
      products.push_back(ReadMusic(file, library));
    } else if (file.extension() == ".sounds") {
      // The name of the file becomes the folder of its sounds: "Firing.sounds" yields
      // "Firing/artillery".
      for (const Sound& sound : ReadSounds(ReadLines(file), file.stem(), *library))
        products.push_back(ProductOf(sound));
    }
  }
  return products;
}

// Masters and encodes each clip, then moves it to its place in the cache. `files` needs an entry
// for each clip.
void Make(const Product& product, const std::vector<fs::path>& files) {
  std::vector<Clip> clips = product.render();
  const float ceiling = clips.size() > 1 ? LayerCeiling : Ceiling;
  for (size_t i = 0; i < clips.size(); ++i) {
    // A loop must keep its exact length, or its end would no longer lead into its beginning.
    if (!product.loops) Trim(clips[i], product.music);
    // Written under another name first, so that an interrupted run can't leave half a file that
    // later counts as cached. The process number keeps two simultaneous runs apart.
    const fs::path unfinished = files[i].string() + "." + std::to_string(getpid());
    // Encoding can raise the peaks; if it does, tries again with more headroom.
    for (float lower = 0; lower < 4; lower += 1) {
      // Makes up to four attempts, with ceilings of -2, -3, -4 and -5 dB for a single clip. The
      // file must then peak below -1.2 dB. The last attempt is kept in any case.
      Master(clips[i], product.loudness, ceiling - lower, product.music, product.loops);
      WriteClip(clips[i], unfinished, product.music);
      if (PeakOf(ReadClip(unfinished)) < ceiling + 0.8f) break;
    }
    fs::rename(unfinished, files[i]);
  }
}

// Copies a file, unless the target is already up to date.
void Deliver(const fs::path& from, const fs::path& to) {
  // With an error code, a missing target doesn't throw. Its size then comes back as the largest
  // possible number, which differs from that of the source, so the file is copied.
  std::error_code missing;
  if (fs::file_size(to, missing) == fs::file_size(from) &&
      fs::last_write_time(to, missing) == fs::last_write_time(from))
    return;
  fs::create_directories(to.parent_path());
  fs::copy_file(from, to, fs::copy_options::overwrite_existing);
  // The copy gets the time of its source, because the comparison above relies on it in the next
  // run.
  fs::last_write_time(to, fs::last_write_time(from));
}

fs::path CacheFolder() {
  if (const char* const caches = std::getenv("XDG_CACHE_HOME")) return fs::path(caches) / "warfleet-sounds";
  const char* const home = std::getenv("HOME");
  return fs::path(home ? home : "/tmp") / ".cache" / "warfleet-sounds";
}

// Returns the place of each clip in the cache, which depends on everything that affects the sound.
std::vector<fs::path> CachedFiles(const Product& product, const fs::path& cache) {
  std::vector<fs::path> files;
  for (const std::string& name : product.names) {
    // The name is part of the key because the two layers of a song share one text. A change of
    // SYNTHESISER moves all sounds to new places, so they are rendered again.
    const std::string text = std::string(SYNTHESISER) + name + product.text;
    files.push_back(cache / fmt::format("{:016x}{:08x}.ogg", std::hash<std::string>()(text), SeedOf(text)));
  }
  return files;
}

// Removes sounds whose recipes no longer exist, but leaves files that this tool hasn't created.
void RemoveOldSounds(const std::set<std::string>& wanted, const fs::path& target) {
  // Lists the sounds of the previous run. Without this list, for example in a new folder, nothing
  // is removed.
  const fs::path list = target / "delivered.txt";
  std::ifstream delivered(list);
  for (std::string name; std::getline(delivered, name);)
    if (!wanted.count(name)) fs::remove(target / (name + ".ogg"));
  // Must be closed before the same file is opened for writing, which empties it.
  delivered.close();

  fs::create_directories(target);
  std::ofstream now(list);
  for (const std::string& name : wanted) now << name << '\n';
}

int Build(std::vector<Product> products, const fs::path& target, const std::string& only, unsigned jobs) {
  const fs::path cache = CacheFolder();
  fs::create_directories(cache);
  // Renders music first, because it takes longest.
  std::stable_sort(products.begin(), products.end(),
                   [](const Product& a, const Product& b) { return a.music > b.music; });

  // Hands out each index once, so that no two threads work on the same product.
  std::atomic<size_t> next = 0;
  std::atomic<int> made = 0, faults = 0;
  std::mutex speaking;
  const bool isWatched = ::isatty(STDOUT_FILENO);
  const auto provide = [&](const Product& product) {
    const std::vector<fs::path> files = CachedFiles(product, cache);
    // If one of two layers is missing, both are rendered, as a single call to `render` produces
    // them.
    const bool isCached =
        std::all_of(files.begin(), files.end(), [](const fs::path& file) { return fs::exists(file); });
    if (!isCached) {
      Make(product, files);
      ++made;
      if (isWatched) {
        fmt::print("\r{} of {} sounds", made.load(), products.size());
        std::fflush(stdout);
      }
    }
    // Also runs for cached sounds, because the target may be new or hold an older version.
    for (size_t i = 0; i < files.size(); ++i) Deliver(files[i], target / (product.names[i] + ".ogg"));
  };
  const auto work = [&] {
    for (size_t i = next++; i < products.size(); i = next++) {
      const std::string& name = products[i].names[0];
      // Searches the first name alone, so a layered song is found by its "-base" name.
      if (name.find(only) == std::string::npos) continue;
      try {
        provide(products[i]);
      } catch (const std::exception& error) {
        // Catching the error here lets the other sounds go on. The lock keeps the messages of two
        // threads apart.
        const std::lock_guard lock(speaking);
        fmt::print(stderr, "{}: {}\n", name, error.what());
        ++faults;
      }
    }
  };
  std::vector<std::thread> threads;
  for (unsigned i = 0; i < jobs; ++i) threads.emplace_back(work);
  for (std::thread& thread : threads) thread.join();

  // Contains all products, including those that `only` has skipped, as their files would be
  // deleted otherwise.
  std::set<std::string> wanted;
  for (const Product& product : products) wanted.insert(product.names.begin(), product.names.end());
  RemoveOldSounds(wanted, target);
  fmt::print("{}{} sounds, {} rendered\n", isWatched ? "\r" : "", wanted.size(), made.load());
  return faults ? 1 : 0;
}

// Returns the size of the step from the last sample to the first, relative to the largest steps near both ends.
float SeamOf(const Clip& clip) {
  float worst = 0;
  for (const Signal& signal : clip.channels) {
    // Looks at no more than a tenth of a second at either end.
    const size_t size = signal.size(), near = std::min<size_t>(size / 2, Rate / 10);
    // The lower limit keeps a tiny step in a nearly silent signal from counting as a click. A seam
    // of 0.03 beside steps of at most 0.01 gives 3, which is twice what `CheckClip` allows.
    float step = 0.003f;
    for (size_t i = 1; i < near; ++i)
      step = std::max({step, std::abs(signal[i] - signal[i - 1]), std::abs(signal[size - i] - signal[size - i - 1])});
    worst = std::max(worst, std::abs(signal[0] - signal[size - 1]) / step);
  }
  return worst;
}

// Checks rendered sounds, and prints their faults. With `tells`, also prints their measurements.
class Checker {
 public:
  Checker(const fs::path& target, bool tells) : _target(target), _tells(tells) {}

  void Check(const Product& product) {
    if (_tells)
      for (const std::string& remark : product.remarks) fmt::print("{}\n", remark);

    std::vector<Clip> clips;
    for (const std::string& name : product.names) {
      const fs::path file = _target / (name + ".ogg");
      if (!fs::exists(file)) {
        Report(name, "is missing");
        continue;
      }
      _bytes += static_cast<double>(fs::file_size(file));
      CheckClip(product, name, clips.emplace_back(ReadClip(file)));
    }
    // Skipped if a layer is missing, which has been reported by then.
    if (clips.size() == 2) CheckLayers(product.names[0], clips[0], clips[1]);
  }

  int Finish() {
    const double megabytes = _bytes / 1e6;
    // Must come before the summary, because `Report` raises the count printed there.
    if (_bytes > 45e6) Report("All sounds", fmt::format("take {:.1f} MB", megabytes));
    fmt::print("{:.1f} MB, {} faults\n", megabytes, _faults);
    return _faults ? 1 : 0;
  }

 private:
  static constexpr float HighestPeak = -1;  // in dB

  void Report(const std::string& name, const std::string& fault) {
    fmt::print("{}: {}\n", name, fault);
    ++_faults;
  }

  void CheckClip(const Product& product, const std::string& name, const Clip& clip) {
    const float peak = PeakOf(clip), loudness = LoudnessOf(clip, product.music);
    const float seconds = static_cast<float>(clip.Size()) / Rate;
    if (_tells) fmt::print("{:44} {:6.2f} s  peak {:5.1f} dB  {:5.1f} LUFS\n", name, seconds, peak, loudness);
    if (seconds < 0.02f) Report(name, "is empty");
    if (peak > HighestPeak) Report(name, fmt::format("peaks at {:.1f} dB", peak));
    // For a target of -16 LUFS, anything from -17.5 to -14.5 passes.
    if (std::abs(loudness - product.loudness) > 1.5f)
      Report(name, fmt::format("has {:.1f} LUFS instead of {:.1f}", loudness, product.loudness));
    if (product.loops && SeamOf(clip) > 1.5f) Report(name, fmt::format("clicks where it loops ({:.1f})", SeamOf(clip)));
  }

  // Checks both layers of a battle's music together, as they are heard in danger.
  void CheckLayers(const std::string& name, Clip& base, const Clip& danger) {
    if (base.Size() != danger.Size()) {
      Report(name, "differs in length from its danger layer");
      return;
    }
    for (int channel = 0; channel < 2; ++channel)
      for (size_t i = 0; i < base.Size(); ++i) base.channels[channel][i] += danger.channels[channel][i];
    const float peak = PeakOf(base);
    if (peak > HighestPeak) Report(name, fmt::format("peaks at {:.1f} dB with its danger layer", peak));
  }

  const fs::path _target;
  const bool _tells;
  int _faults = 0;
  double _bytes = 0;
};

int Check(const std::vector<Product>& products, const fs::path& target, bool tells) {
  Checker checker(target, tells);
  for (const Product& product : products) checker.Check(product);
  return checker.Finish();
}

// Returns how loud a frequency is from this sample on, in dB.
double LevelOf(const Signal& signal, size_t from, double frequency) {
  constexpr int longestSpan = 4096;
  // Covers twelve waves where possible: 529 samples at 1000 Hz. The limits apply at both ends of
  // the scale, with 4096 samples at 20 Hz and 256 at 20 kHz.
  const int span = std::clamp(static_cast<int>(12 * Rate / frequency), 256, longestSpan);
  const std::complex<double> turn = std::polar(1.0, 2 * M_PI * frequency / Rate);
  std::complex<double> hand = 1, sum = 0;
  for (size_t i = from; i < std::min(signal.size(), from + span); ++i) {
    // A triangular window fades the section in and out, so that its edges don't smear the
    // spectrum.
    const float weighted = signal[i] * std::min(i - from, from + span - i);
    sum += hand * static_cast<double>(weighted) * 2.0 / static_cast<double>(span);
    hand *= turn;
  }
  // A full sine wave comes out at about -12 dB. The tiny addend keeps silence from taking the
  // logarithm of zero and gives -120 dB instead.
  return 10 * std::log10(std::norm(sum) / span / span + 1e-12);
}

// Draws the wave and, below it, the spectrum from 20 Hz to 20 kHz on a logarithmic scale, as a portable pixmap.
void Draw(const Clip& clip, const std::string& path) {
  constexpr int width = 1200, waveHeight = 160, height = 440;
  std::vector<unsigned char> pixels(width * height * 3, 16);
  const auto put = [&](int x, int y, float light) {
    unsigned char* const pixel = &pixels[(y * width + x) * 3];
    light = std::clamp(light, 0.0f, 1.0f);
    // Red is full from a light of 0.625 on, while green and blue rise later, so colours go from
    // black through red to a pale yellow.
    pixel[0] = static_cast<unsigned char>(255 * std::min(1.0f, light * 1.6f));
    pixel[1] = static_cast<unsigned char>(255 * light * light);
    pixel[2] = static_cast<unsigned char>(120 * light * light);
  };

  const Signal& signal = clip.channels[0];
  for (int x = 0; x < width; ++x) {
    const size_t from = signal.size() * x / width;
    // At least one sample for each column, even if the clip has fewer samples than the picture has
    // columns.
    const size_t to = std::max(from + 1, signal.size() * (x + 1) / width);
    const auto [low, high] = std::minmax_element(signal.begin() + from, signal.begin() + to);
    for (int y = 0; y < waveHeight; ++y) {
      const float level = 1 - 2 * static_cast<float>(y) / waveHeight;
      // A row covers 0.0125, so a margin of 0.01 to either side draws a line even for silence.
      if (level >= *low - 0.01f && level <= *high + 0.01f) put(x, y, 0.75f);
    }

    if (x % 2) continue;  // the spectrum has half the resolution
    for (int y = waveHeight + 4; y < height; ++y) {
      // From 20 kHz below the wave down to 20 Hz at the bottom. The row halfway lies at 632 Hz.
      const double frequency = 20000 * std::pow(0.001, static_cast<double>(y - waveHeight) / (height - waveHeight));
      // Black at -75 dB and below, brightest from -10 dB on.
      const float light = static_cast<float>((LevelOf(signal, from, frequency) + 75) / 65);
      put(x, y, light);
      put(x + 1, y, light);
    }
  }
  std::ofstream(path, std::ios::binary) << "P6 " << width << ' ' << height << " 255\n"
                                        << std::string(pixels.begin(), pixels.end());
}

struct Options {
  std::string recipes, target;  // folders
  std::string only, picture;
  std::vector<std::string> recordings;  // to measure
  bool checks = false, tells = false;
  // `hardware_concurrency` may return 0 if it doesn't know the number.
  unsigned jobs = std::max(1u, std::thread::hardware_concurrency());
};

Options ReadOptions(int count, char** words) {
  Options options;
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    // Moves the counter of the loop, so that the value isn't read as an option afterwards.
    const auto next = [&] {
      ++i;
      if (i >= count) throw std::runtime_error(word + " needs a value");
      return std::string(words[i]);
    };
    if (word == "--check") {
      options.checks = true;
    } else if (word == "--list") {
      options.checks = options.tells = true;
    } else if (word == "--only") {
      options.only = next();
    } else if (word == "--jobs") {
      options.jobs = std::stoi(next());
    } else if (word == "--measure") {
      options.recordings.push_back(next());
    } else if (word == "--picture") {
      options.picture = next();
    } else if (options.recipes.empty()) {
      options.recipes = word;
    } else {
      options.target = word;
    }
  }
  return options;
}

void Measure(const std::string& recording) {
  const Clip clip = ReadClip(recording);
  fmt::print("{:16} {:6.1f} LUFS  peak {:5.1f} dB\n", fs::path(recording).stem().string(), LoudnessOf(clip, true),
             PeakOf(clip));
}

}  // namespace

}  // namespace warfleet::sound

int main(int count, char** words) try {
  using namespace warfleet::sound;
  const Options options = ReadOptions(count, words);
  if (!options.recordings.empty()) {
    for (const std::string& recording : options.recordings) Measure(recording);
    return 0;
  }
  if (!options.picture.empty()) {
    // Without a slash, `find` returns the largest number; adding 1 gives 0, and the whole name is
    // kept. The picture is written to the current folder.
    const std::string name = options.picture.substr(options.picture.find('/') + 1);
    Draw(ReadClip(options.target + "/" + options.picture + ".ogg"), name + ".ppm");
    return 0;
  }

  const std::vector<Product> products = ReadRecipes(options.recipes);
  if (options.checks) return Check(products, options.target, options.tells);
  return Build(products, options.target, options.only, options.jobs);
} catch (const std::exception& error) {
  fmt::print(stderr, "{}\n", error.what());
  return 1;
}
