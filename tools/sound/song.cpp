#include "song.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <tuple>

namespace warfleet::sound {

namespace {

// ---- Reading ----

// Reads a tone such as "f#" or "bb" and moves past it. Returns its semitones above C, or -1 if there is none.
int ReadTone(const std::string& text, size_t& at) {
  static const std::map<char, int> tones = {{'c', 0}, {'d', 2}, {'e', 4}, {'f', 5}, {'g', 7}, {'a', 9}, {'b', 11}};
  const auto tone = at < text.size() ? tones.find(static_cast<char>(std::tolower(text[at]))) : tones.end();
  if (tone == tones.end()) return -1;
  ++at;
  int semitones = tone->second;
  if (at < text.size() && text[at] == '#')
    ++semitones, ++at;
  else if (at < text.size() && text[at] == 'b')
    --semitones, ++at;
  return (semitones + 12) % 12;
}

Chord ReadChord(const Line& line, const std::string& text) {
  static const std::map<std::string, std::vector<int>> kinds = {
      {"", {0, 4, 7}},        {"m", {0, 3, 7}},        {"7", {0, 4, 7, 10}},  {"m7", {0, 3, 7, 10}},
      {"M7", {0, 4, 7, 11}},  {"sus4", {0, 5, 7}},     {"sus2", {0, 2, 7}},   {"dim", {0, 3, 6}},
      {"dim7", {0, 3, 6, 9}}, {"aug", {0, 4, 8}},      {"6", {0, 4, 7, 9}},   {"m6", {0, 3, 7, 9}},
      {"5", {0, 7}},          {"add9", {0, 4, 7, 14}}, {"m9", {0, 3, 7, 14}}, {"7sus4", {0, 5, 7, 10}},
  };
  size_t at = 0;
  Chord chord;
  chord.root = chord.bass = ReadTone(text, at);
  const size_t slash = std::min(text.find('/'), text.size());
  const auto kind = kinds.find(text.substr(at, slash - at));
  if (chord.root < 0 || kind == kinds.end()) line.Complain("\"" + text + "\" is not a chord");
  chord.tones = kind->second;
  if (slash < text.size()) chord.bass = ReadTone(text, at = slash + 1);
  return chord;
}

// What a voice plays in a section, as read from the words after its name.
struct Part {
  std::vector<std::string> words, fill;
  int up = 0, from = 0, to = 1000;  // from and to are bars
  float soft = 0;
  bool grows = false, fades = false, under = false;
};

class Section {
 public:
  Section(const Song& song, const std::map<std::string, std::vector<std::string>>& riffs, int up)
      : _song(song), _riffs(riffs), _up(up) {}

  void AddChords(const Line& line) {
    for (size_t i = 1; i < line.words.size(); ++i) {
      if (line.words[i] == "|") continue;
      const std::vector<Chord> chords = ReadBar(line, line.words[i]);
      const int count = static_cast<int>(chords.size());
      for (int step = 0; step < _song.bar; ++step) _chords.push_back(chords[step * count / _song.bar]);
    }
  }

  int Steps() const { return static_cast<int>(_chords.size()); }

  // Reports long notes that clash with their chord: either suspensions or mistakes.
  void Proofread(const Line& line, const std::vector<Note>& notes, std::set<std::string>& rubs) const {
    for (const Note& note : notes) {
      if (note.length < 6) continue;  // shorter ones are passing notes
      const int start = static_cast<int>(note.start);
      const int end = std::min(start + static_cast<int>(note.length), Steps());
      for (int step = start; step < end; step += StepsPerBeat) {
        if (!Clashes(static_cast<int>(note.key), _chords[step])) continue;
        rubs.insert(line.place + ": " + line.words[0] + " clashes with its chord in bar " +
                    std::to_string(step / _song.bar + 1) + ", step " + std::to_string(step % _song.bar));
      }
    }
  }

  void Play(const Line& line, const Voice& voice, int start, std::vector<Note>& notes,
            std::set<std::string>& rubs) const {
    const Part part = ReadPart(line);
    const auto riff = _riffs.find(part.words.at(0));
    std::vector<Note> played;
    if (riff != _riffs.end())
      PlayMelody(line, riff->second, played);
    else if (part.words[0] == "|")
      PlayMelody(line, part.words, played);
    else
      PlayPattern(line, voice, part, played);
    if (part.up % 12 == 0) Proofread(line, played, rubs);

    for (Note note : played) {
      const int step = static_cast<int>(note.start);
      const int bar = step / _song.bar;
      if (bar < part.from || bar >= part.to) continue;
      if (part.under) note.key = Under(note.key, _chords[std::min(step, Steps() - 1)]);
      note.key += static_cast<float>(part.up);

      const float progress = note.start / static_cast<float>(Steps());
      const float growth = part.grows ? 0.3f + 0.7f * progress : 1;
      const float fading = part.fades ? 1 - 0.8f * progress : 1;
      note.velocity *= Amplitude(-part.soft) * growth * fading;
      note.start += static_cast<float>(start);
      notes.push_back(note);
    }
  }

 private:
  static constexpr int StepsPerBeat = 4;

  // Reads the chords of one bar. For example, those of "Dm,A" last half a bar each.
  std::vector<Chord> ReadBar(const Line& line, const std::string& bar) const {
    std::vector<Chord> chords;
    for (size_t start = 0; start <= bar.size();) {
      const size_t comma = std::min(bar.find(',', start), bar.size());
      Chord& chord = chords.emplace_back(ReadChord(line, bar.substr(start, comma - start)));
      chord.root = (chord.root + _up + 12) % 12;
      chord.bass = (chord.bass + _up + 12) % 12;
      start = comma + 1;
    }
    return chords;
  }

  // Returns true if the key doesn't belong to the chord, but is only a semitone away from one of its tones.
  static bool Clashes(int key, const Chord& chord) {
    bool isClose = false;
    for (const int tone : chord.tones) {
      const int apart = ((key - chord.root - tone) % 12 + 12) % 12;
      if (apart == 0) return false;
      if (apart == 1 || apart == 11) isClose = true;
    }
    return isClose;
  }

  // Returns how hard a note is played. The first one of a bar is the loudest.
  float AccentAt(int step, float onBeat, float betweenBeats) const {
    if (step % _song.bar == 0) return 0.95f;
    return step % StepsPerBeat == 0 ? onBeat : betweenBeats;
  }

  Part ReadPart(const Line& line) const {
    Part part;
    std::vector<std::string>* into = &part.words;
    for (size_t i = 1; i < line.words.size(); ++i) {
      const std::string& word = line.words[i];
      if ((word[0] == '+' || word[0] == '-') && word.size() > 1 && word.size() < 4 && std::isdigit(word[1]))
        part.up = std::stoi(word);
      else if (word == "soft")
        part.soft = line.Number(++i);
      else if (word == "from")
        part.from = static_cast<int>(line.Number(++i)) - 1;
      else if (word == "to")
        part.to = static_cast<int>(line.Number(++i));
      else if (word == "grow")
        part.grows = true;
      else if (word == "fade")
        part.fades = true;
      else if (word == "under")
        part.under = true;
      else if (word == "/")
        into = &part.fill;
      else
        into->push_back(word);
    }
    if (part.words.empty()) line.Complain("plays nothing");
    return part;
  }

  // Plays notes like "| d5:4 f r:2 e4 |". A note without an octave or a length keeps that of the previous note. Bar
  // lines are checked.
  void PlayMelody(const Line& line, const std::vector<std::string>& words, std::vector<Note>& notes) const {
    int step = 0, octave = 5, length = 4;
    const int end = Steps();
    while (step < end) {
      const int before = step;
      for (const std::string& word : words) {
        if (word == "|") {
          if (step % _song.bar) line.Complain("there is a bar line at step " + std::to_string(step % _song.bar));
          continue;
        }

        const bool isRest = word[0] == 'r', isTie = word[0] == '_';
        size_t next = 0;
        int tone = 0;
        if (isRest || isTie)
          next = 1;
        else
          tone = ReadTone(word, next);
        if (tone < 0) line.Complain("\"" + word + "\" is neither a riff nor a note");
        if (next < word.size() && std::isdigit(word[next])) {
          octave = word[next] - '0';
          ++next;
        }
        if (next < word.size() && word[next] == ':') length = std::stoi(word.substr(next + 1));

        if (isTie && !notes.empty())
          notes.back().length += static_cast<float>(length);
        else if (!isRest && step < end)
          notes.push_back({static_cast<float>(step), static_cast<float>(std::min(length, end - step)),
                           static_cast<float>(12 * (octave + 1) + tone + _up), AccentAt(step, 0.86f, 0.76f)});
        step += length;
      }
      if (step == before) break;
    }
  }

  // Plays one character per step: "." rests and "-" holds the note. x, X and o strike a drum, and c and C play the
  // whole chord. A digit plays one of its tones: 1 is the root, 3, 5 and 7 are the tones above it, 8 is the octave and
  // so on.
  void PlayPattern(const Line& line, const Voice& voice, const Part& part, std::vector<Note>& notes) const {
    std::string pattern, fill;
    for (const std::string& word : part.words)
      if (word != "|") pattern += word;
    for (const std::string& word : part.fill) fill += word;
    for (const std::string& signs : {pattern, fill})
      if (!signs.empty() && signs.size() % _song.bar && _song.bar % signs.size())
        line.Complain(std::to_string(signs.size()) + " steps do not fit into bars");

    size_t firstStruck = 0;  // index of the first of the notes that were struck last
    char lastSign = '.';
    for (int step = 0; step < Steps(); ++step) {
      const int left = Steps() - step;
      const bool isFill = left <= static_cast<int>(fill.size());
      char sign = isFill ? fill[fill.size() - left] : pattern[step % pattern.size()];
      if (sign != '-') {
        lastSign = sign;
      } else {
        // Held notes follow a change of the chord.
        const bool isDrum = lastSign == 'x' || lastSign == 'X' || lastSign == 'o';
        if (step > 0 && _chords[step - 1] != _chords[step] && !isDrum) sign = lastSign;
      }

      if (sign == '-') {
        for (size_t i = firstStruck; i < notes.size(); ++i) notes[i].length += 1;
      } else {
        firstStruck = notes.size();
        if (sign != '.') Strike(line, voice, sign, step, notes);
      }
    }
  }

  // Adds the notes of one sign of a pattern.
  void Strike(const Line& line, const Voice& voice, char sign, int step, std::vector<Note>& notes) const {
    const Chord& chord = _chords[step];
    const auto add = [&](int key, float velocity) {
      notes.push_back({static_cast<float>(step), 1, static_cast<float>(key), velocity});
    };
    switch (sign) {
      case 'X': add(voice.centre, 1); break;
      case 'x': add(voice.centre, 0.75f); break;
      case 'o': add(voice.centre, 0.4f); break;
      case 'C':
      case 'c':
        for (const int tone : chord.tones) add(Near(voice.centre, chord.root + tone), sign == 'C' ? 0.95f : 0.7f);
        break;
      default:
        if (!std::isdigit(sign))
          line.Complain(std::string("a pattern can't contain \"") + sign + "\", and no riff has that name");
        add(ToneOf(chord, sign - '0', voice.centre), AccentAt(step, 0.85f, 0.72f));
    }
  }

  // Returns the tone in the octave nearest to a key, so that chords follow each other in small steps.
  static int Near(int centre, int tone) { return centre - 6 + ((tone - centre + 6) % 12 + 120) % 12; }

  static int ToneOf(const Chord& chord, int degree, int centre) {
    const int root = Near(centre, centre < 48 && degree == 1 ? chord.bass : chord.root);
    const int third = chord.tones.size() > 2 ? chord.tones[1] : 7;
    const int fifth = chord.tones[chord.tones.size() > 2 ? 2 : 1];
    switch (degree) {
      case 0: return root - 12 + fifth;
      case 1: return root;
      case 2: return root + 2;
      case 3: return root + third;
      case 4: return root + 5;
      case 5: return root + fifth;
      case 6: return root + 9;
      case 7: return root + (chord.tones.size() > 3 ? chord.tones[3] % 12 : 10);
      case 8: return root + 12;
      default: return root + 12 + third;
    }
  }

  // Returns the note of a second voice: the next tone of the chord that is at least a third below.
  static float Under(float key, const Chord& chord) {
    for (int below = static_cast<int>(key) - 3;; --below)
      for (const int tone : chord.tones)
        if ((below - chord.root - tone) % 12 == 0) return static_cast<float>(below);
  }

  const Song& _song;
  const std::map<std::string, std::vector<std::string>>& _riffs;
  const int _up;  // semitones by which the whole section is transposed
  std::vector<Chord> _chords;
};

// ---- Playing ----

// Renders a single note, and fades out its end, which could click otherwise.
Signal RenderNote(const Instrument& instrument, const Take& take) {
  Signal signal(take.length);
  Apply(instrument.note, signal, take);
  const size_t fade = std::min<size_t>(Rate / 50, signal.size());
  for (size_t i = 0; i < fade; ++i) signal[signal.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(fade);
  return signal;
}

// Renders one voice for both channels.
std::vector<Signal> Perform(const Song& song, const Voice& voice, const std::vector<Note>& notes,
                            const Instrument& instrument, int size) {
  constexpr int variants = 3;  // of equal notes, which sound livelier if they differ a little
  const double step = 15.0 / song.tempo * Rate;
  std::vector<Signal> channels(2, Signal(size));
  std::map<std::tuple<int, int, int, int>, Signal> rendered;  // caches notes, because many are the same
  Noise loose(SeedOf(song.name + voice.name));
  int variant = 0;

  for (const Note& note : notes) {
    const bool isLate = static_cast<int>(note.start) % 2;
    const double start = (note.start + (isLate ? song.swing : 0)) * step + std::abs(loose()) * 0.006 * Rate;
    const float velocity = std::clamp(note.velocity * (1 + 0.08f * loose()), 0.05f, 1.0f);

    Take take;
    take.held = note.length * voice.gate * static_cast<float>(step) / Rate;
    take.length = static_cast<int>((take.held + instrument.tail) * Rate);
    take.velocity = std::ceil(velocity * 6) / 6;
    take.pitch = 440 * std::exp2((note.key - 69) / 12);
    take.seed = SeedOf(voice.name) + static_cast<unsigned>(note.key) * 17 + variant;
    Signal& signal = rendered[{static_cast<int>(note.key), take.length, static_cast<int>(take.velocity * 6), variant}];
    if (signal.empty()) signal = RenderNote(instrument, take);
    variant = (variant + 1) % variants;

    const float pan = std::clamp(voice.pan + voice.spread * loose(), -1.0f, 1.0f);
    const float left = velocity * std::sqrt(1 - pan), right = velocity * std::sqrt(1 + pan);
    size_t at = static_cast<size_t>(start);
    for (const float sample : signal) {
      if (at >= channels[0].size()) {
        if (!song.loops) break;
        at = 0;  // the last notes ring on into the first bar of the loop
      }
      channels[0][at] += left * sample;
      channels[1][at] += right * sample;
      ++at;
    }
  }

  Take room;
  room.length = size;
  room.loops = song.loops;
  room.seed = SeedOf(voice.name);
  for (room.channel = 0; room.channel < 2; ++room.channel) Apply(instrument.room, channels[room.channel], room);
  return channels;
}

}  // namespace

bool Song::IsLayered() const {
  return std::any_of(voices.begin(), voices.end(), [](const Voice& voice) { return voice.danger; });
}

namespace {

using Riffs = std::map<std::string, std::vector<std::string>>;

// A section as it is written in the recipe.
struct Draft {
  std::vector<Line> lines;
  size_t inherited = 0;  // number of lines at the beginning that come from another section
  int up = 0;
  float soft = 0;
};
using Drafts = std::map<std::string, Draft>;

Voice ReadVoice(const Line& line) {
  Voice voice;
  voice.name = line.Word(1);
  voice.instrument = line.Word(2);
  voice.danger = std::find(line.words.begin(), line.words.end(), "danger") != line.words.end();
  voice.gain = line.Named("gain", 0);
  voice.pan = line.Named("pan", 0);
  voice.spread = line.Named("spread", 0);
  voice.wet = line.Named("wet", 0.25f);
  voice.gate = line.Named("gate", 0.96f);
  voice.centre = static_cast<int>(line.Named("centre", 60));
  return voice;
}

// "like A" copies section A, except for the voices that have a line of their own here.
Draft& BeginSection(const Line& line, Drafts& sections) {
  Draft& draft = sections[line.Word(1)];
  const std::string like = line.Text("like", "");
  if (!like.empty()) draft = sections.at(like);
  draft.inherited = draft.lines.size();
  draft.up += static_cast<int>(line.Named("up", 0));
  draft.soft = line.Named("soft", 0);
  return draft;
}

// Adds a line to a section, in place of an inherited one for the same voice.
void AddLine(const Line& line, Draft& draft) {
  const auto end = draft.lines.begin() + static_cast<long>(draft.inherited);
  const auto kept = std::remove_if(draft.lines.begin(), end,
                                   [&](const Line& inherited) { return inherited.words[0] == line.words[0]; });
  draft.inherited -= static_cast<size_t>(end - kept);
  draft.lines.erase(kept, end);
  draft.lines.push_back(line);
}

// Appends the notes of a section to the song.
void PlaySection(const Draft& draft, const Riffs& riffs, Song& song) {
  Section section(song, riffs, draft.up);
  for (const Line& line : draft.lines)
    if (line.words[0] == "chords") section.AddChords(line);

  for (const Line& line : draft.lines) {
    if (line.words[0] == "chords") continue;
    const auto voice = std::find_if(song.voices.begin(), song.voices.end(),
                                    [&](const Voice& candidate) { return candidate.name == line.words[0]; });
    if (voice == song.voices.end()) line.Complain("there is no voice " + line.words[0]);
    std::vector<Note>& notes = song.notes[voice - song.voices.begin()];
    const size_t before = notes.size();
    section.Play(line, *voice, song.steps, notes, song.rubs);
    // A soft section doesn't make the danger layer quieter.
    if (voice->danger) continue;
    for (size_t i = before; i < notes.size(); ++i) notes[i].velocity *= Amplitude(-draft.soft);
  }
  song.steps += section.Steps();
}

}  // namespace

Song ReadSong(const std::vector<Line>& lines) {
  Song song;
  Riffs riffs;
  Drafts sections;
  Draft* section = nullptr;
  std::vector<std::string>* riff = nullptr;
  const Line* form = nullptr;

  for (const Line& line : lines) {
    const std::string& word = line.words[0];
    if (word == "|" && riff) {
      riff->insert(riff->end(), line.words.begin(), line.words.end());
      continue;
    }
    riff = nullptr;
    const auto command = [&] { return Line{line.place, {line.words.begin() + 1, line.words.end()}}; };
    if (word == "song") {
      song.name = line.Word(1);
    } else if (word == "tempo") {
      song.tempo = line.Number(1);
    } else if (word == "swing") {
      song.swing = line.Number(1);
    } else if (word == "bar") {
      song.bar = static_cast<int>(line.Number(1));
    } else if (word == "loudness") {
      song.loudness = line.Number(1);
    } else if (word == "loop") {
      song.loops = true;
    } else if (word == "hall") {
      song.hall.push_back(command());
    } else if (word == "all") {
      song.all.push_back(command());
    } else if (word == "voice") {
      song.voices.push_back(ReadVoice(line));
    } else if (word == "riff") {
      riff = &riffs[line.Word(1)];
      riff->assign(line.words.begin() + 2, line.words.end());
    } else if (word == "section") {
      section = &BeginSection(line, sections);
    } else if (word == "form") {
      form = &line;
    } else if (section) {
      AddLine(line, *section);
    } else {
      line.Complain("belongs to no section");
    }
  }

  song.notes.resize(song.voices.size());
  if (!form) lines.at(0).Complain("the song has no form");
  for (size_t i = 1; i < form->words.size(); ++i) {
    const auto found = sections.find(form->words[i]);
    if (found == sections.end()) form->Complain("there is no section " + form->words[i]);
    PlaySection(found->second, riffs, song);
  }
  return song;
}

// Renders the voices that are always heard, or those that are heard in danger.
static Clip RenderLayer(const Song& song, const Library& library, bool isDanger, int size) {
  Clip clip;
  clip.channels.assign(2, Signal(size));
  std::vector<Signal> hall(2, Signal(size));
  for (size_t i = 0; i < song.voices.size(); ++i) {
    const Voice& voice = song.voices[i];
    if (voice.danger != isDanger || song.notes[i].empty()) continue;
    const auto instrument = library.instruments.find(voice.instrument);
    if (instrument == library.instruments.end())
      throw std::runtime_error(song.name + ": there is no instrument " + voice.instrument);

    const std::vector<Signal> played = Perform(song, voice, song.notes[i], instrument->second, size);
    // Adjusts all voices to the same loudness first, so that only a voice's gain decides how prominent it is.
    const float gain = Amplitude(voice.gain - 20 - LoudnessOf({played}, true));
    for (int channel = 0; channel < 2; ++channel)
      for (int at = 0; at < size; ++at) {
        clip.channels[channel][at] += gain * played[channel][at];
        hall[channel][at] += gain * voice.wet * played[channel][at];
      }
  }

  Take take;
  take.length = size;
  take.loops = song.loops;
  for (take.channel = 0; take.channel < 2; ++take.channel) {
    Signal& mix = clip.channels[take.channel];
    Apply(song.hall, hall[take.channel], take);
    for (int at = 0; at < size; ++at) mix[at] += hall[take.channel][at];
    Apply(song.all, mix, take);
  }
  return clip;
}

std::vector<Clip> Render(const Song& song, const Library& library) {
  const double seconds = song.steps * 15.0 / song.tempo + (song.loops ? 0 : 5);
  const int size = static_cast<int>(seconds * Rate);
  std::vector<Clip> clips{RenderLayer(song, library, false, size)};
  if (song.IsLayered()) clips.push_back(RenderLayer(song, library, true, size));
  return clips;
}

}  // namespace warfleet::sound
