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
      // The chords of "Dm,A" share the bar.
      std::vector<Chord> chords;
      for (size_t at = 0; at <= line.words[i].size();) {
        const size_t comma = std::min(line.words[i].find(',', at), line.words[i].size());
        Chord& chord = chords.emplace_back(ReadChord(line, line.words[i].substr(at, comma - at)));
        chord.root = (chord.root + _up + 12) % 12, chord.bass = (chord.bass + _up + 12) % 12;
        at = comma + 1;
      }
      for (int step = 0; step < _song.bar; ++step)
        _chords.push_back(chords[step * static_cast<int>(chords.size()) / _song.bar]);
    }
  }

  int Steps() const { return static_cast<int>(_chords.size()); }

  // Reports long notes that clash with their chord: either suspensions or mistakes.
  void Proofread(const Line& line, const std::vector<Note>& notes, std::set<std::string>& rubs) const {
    for (const Note& note : notes) {
      if (note.length < 6) continue;  // shorter ones are passing notes
      const int step = static_cast<int>(note.start);
      for (int at = step; at < step + static_cast<int>(note.length) && at < Steps(); at += 4)
        for (const int tone : _chords[at].tones) {
          const int apart = ((static_cast<int>(note.key) - _chords[at].root - tone) % 12 + 12) % 12;
          const bool own = std::any_of(_chords[at].tones.begin(), _chords[at].tones.end(), [&](int other) {
            return (static_cast<int>(note.key) - _chords[at].root - other) % 12 == 0;
          });
          if (!own && (apart == 1 || apart == 11))
            rubs.insert(line.place + ": " + line.words[0] + " clashes with its chord in bar " +
                        std::to_string(at / _song.bar + 1) + ", step " + std::to_string(at % _song.bar));
        }
    }
  }

  void Play(const Line& line, const Voice& voice, int start, std::vector<Note>& notes,
            std::set<std::string>& rubs) const {
    const Part part = ReadPart(line);
    const auto riff = _riffs.find(part.words.at(0));
    std::vector<Note> played;
    if (riff != _riffs.end())
      PlayMelody(line, riff->second, part, played);
    else if (part.words[0] == "|")
      PlayMelody(line, part.words, part, played);
    else
      PlayPattern(line, voice, part, played);
    if (part.up % 12 == 0) Proofread(line, played, rubs);
    for (Note note : played) {
      const int step = static_cast<int>(note.start);
      if (step / _song.bar < part.from || step / _song.bar >= part.to) continue;
      const float way = note.start / static_cast<float>(Steps());
      if (part.under) note.key = Under(note.key, _chords[std::min(step, Steps() - 1)]);
      note.key += static_cast<float>(part.up);
      note.velocity *= Amplitude(-part.soft) * (part.grows ? 0.3f + 0.7f * way : 1) * (part.fades ? 1 - 0.8f * way : 1);
      note.start += static_cast<float>(start);
      notes.push_back(note);
    }
  }

 private:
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
  void PlayMelody(const Line& line, const std::vector<std::string>& words, const Part&,
                  std::vector<Note>& notes) const {
    int at = 0, octave = 5, length = 4, barred = 0;
    const int end = Steps();
    while (at < end) {
      const int before = at;
      for (const std::string& word : words) {
        if (word == "|") {
          if ((at - barred) % _song.bar)
            line.Complain("there is a bar line at step " + std::to_string((at - barred) % _song.bar));
          continue;
        }
        size_t next = 0;
        const bool rests = word[0] == 'r', ties = word[0] == '_';
        const int tone = rests || ties ? (next = 1, 0) : ReadTone(word, next);
        if (tone < 0) line.Complain("\"" + word + "\" is neither a riff nor a note");
        if (next < word.size() && std::isdigit(word[next])) octave = word[next++] - '0';
        if (next < word.size() && word[next] == ':') length = std::stoi(word.substr(next + 1));
        const float accent = at % _song.bar == 0 ? 0.95f : at % 4 == 0 ? 0.86f : 0.76f;
        if (ties && !notes.empty())
          notes.back().length += static_cast<float>(length);
        else if (!rests && at < end)
          notes.push_back({static_cast<float>(at), static_cast<float>(std::min(length, end - at)),
                           static_cast<float>(12 * (octave + 1) + tone + _up), accent});
        at += length;
      }
      if (at == before) break;
    }
  }

  // Plays one character per step: "." rests and "-" holds the note. x, X and o strike a drum, and c and C play the
  // whole chord. A digit plays one of its tones: 1 is the root, 3, 5 and 7 are the tones above it, 8 is the octave and
  // so on.
  void PlayPattern(const Line& line, const Voice& voice, const Part& part, std::vector<Note>& notes) const {
    std::string pattern, fill;
    for (const std::string& word : part.words) pattern += word == "|" ? "" : word;
    for (const std::string& word : part.fill) fill += word;
    for (const std::string& signs : {pattern, fill})
      if (!signs.empty() && signs.size() % _song.bar && _song.bar % signs.size())
        line.Complain(std::to_string(signs.size()) + " steps do not fit into bars");
    size_t struck = 0;
    char last = '.';
    for (int step = 0; step < Steps(); ++step) {
      const int left = Steps() - step;
      char sign = !fill.empty() && left <= static_cast<int>(fill.size()) ? fill[fill.size() - left]
                                                                         : pattern[step % pattern.size()];
      const Chord& chord = _chords[step];
      const auto strike = [&](int key, float velocity) {
        notes.push_back({static_cast<float>(step), 1, static_cast<float>(key), velocity});
      };
      // Held notes follow a change of the chord.
      if (sign != '-')
        last = sign;
      else if (step > 0 && _chords[step - 1] != chord && last != 'x' && last != 'X' && last != 'o')
        sign = last;
      if (sign == '.') {
        struck = notes.size();
      } else if (sign == '-') {
        for (size_t i = struck; i < notes.size(); ++i) notes[i].length += 1;
      } else {
        struck = notes.size();
        const float accent = step % _song.bar == 0 ? 0.95f : step % 4 == 0 ? 0.85f : 0.72f;
        if (sign == 'x' || sign == 'X' || sign == 'o') {
          strike(voice.centre, sign == 'X' ? 1.0f : sign == 'x' ? 0.75f : 0.4f);
        } else if (sign == 'c' || sign == 'C') {
          for (const int tone : chord.tones) strike(Near(voice.centre, chord.root + tone), sign == 'C' ? 0.95f : 0.7f);
        } else if (std::isdigit(sign)) {
          strike(ToneOf(chord, sign - '0', voice.centre), accent);
        } else {
          line.Complain(std::string("a pattern can't contain \"") + sign + "\", and no riff has that name");
        }
      }
    }
  }

  // Returns the tone in the octave nearest to a key, so that chords follow each other in small steps.
  static int Near(int centre, int tone) { return centre - 6 + ((tone - centre + 6) % 12 + 120) % 12; }

  static int ToneOf(const Chord& chord, int degree, int centre) {
    const int root = Near(centre, centre < 48 && degree == 1 ? chord.bass : chord.root);
    const int third = chord.tones.size() > 2 ? chord.tones[1] : 7;
    switch (degree) {
      case 0: return root - 12 + chord.tones[chord.tones.size() > 2 ? 2 : 1];
      case 1: return root;
      case 2: return root + 2;
      case 3: return root + third;
      case 4: return root + 5;
      case 5: return root + chord.tones[chord.tones.size() > 2 ? 2 : 1];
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

// Renders one voice for both channels.
std::vector<Signal> Perform(const Song& song, const Voice& voice, const std::vector<Note>& notes,
                            const Instrument& instrument, int size) {
  const double step = 15.0 / song.tempo * Rate;
  std::vector<Signal> channels(2, Signal(size));
  std::map<std::tuple<int, int, int, int>, Signal> played;  // caches rendered notes, because many are the same
  Noise loose(SeedOf(song.name + voice.name));
  int count = 0;
  for (const Note& note : notes) {
    const bool late = static_cast<int>(note.start) % 2;
    const double start = (note.start + (late ? song.swing : 0)) * step + std::abs(loose()) * 0.006 * Rate;
    const float velocity = std::clamp(note.velocity * (1 + 0.08f * loose()), 0.05f, 1.0f);
    Take take;
    take.held = note.length * voice.gate * static_cast<float>(step) / Rate;
    take.length = static_cast<int>((take.held + instrument.tail) * Rate);
    take.velocity = std::ceil(velocity * 6) / 6;
    take.pitch = 440 * std::exp2((note.key - 69) / 12);
    take.seed = SeedOf(voice.name) + static_cast<unsigned>(note.key) * 17 + count % 3;
    Signal& signal =
        played[{static_cast<int>(note.key), take.length, static_cast<int>(take.velocity * 6), count++ % 3}];
    if (signal.empty()) {
      signal.resize(take.length);
      Apply(instrument.note, signal, take);
      const size_t end = std::min<size_t>(Rate / 50, signal.size());
      for (size_t i = 0; i < end; ++i) signal[signal.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(end);
    }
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

Song ReadSong(const std::vector<Line>& lines) {
  Song song;
  std::map<std::string, std::vector<std::string>> riffs;
  struct Draft {
    std::vector<Line> lines;
    int up = 0;
    float soft = 0;
  };
  std::map<std::string, Draft> sections;
  std::vector<Line>* section = nullptr;
  std::vector<std::string>* riff = nullptr;
  const Line* form = nullptr;
  size_t inherited = 0;
  for (const Line& line : lines) {
    const std::string& word = line.words[0];
    if (word == "|" && riff) {
      riff->insert(riff->end(), line.words.begin(), line.words.end());
      continue;
    }
    riff = nullptr;
    if (word == "song")
      song.name = line.Word(1);
    else if (word == "tempo")
      song.tempo = line.Number(1);
    else if (word == "swing")
      song.swing = line.Number(1);
    else if (word == "bar")
      song.bar = static_cast<int>(line.Number(1));
    else if (word == "loudness")
      song.loudness = line.Number(1);
    else if (word == "loop")
      song.loops = true;
    else if (word == "hall" || word == "all")
      (word == "hall" ? song.hall : song.all).push_back({line.place, {line.words.begin() + 1, line.words.end()}});
    else if (word == "voice") {
      Voice& voice = song.voices.emplace_back();
      voice.name = line.Word(1);
      voice.instrument = line.Word(2);
      voice.danger = std::find(line.words.begin(), line.words.end(), "danger") != line.words.end();
      voice.gain = line.Named("gain", 0);
      voice.pan = line.Named("pan", 0);
      voice.spread = line.Named("spread", 0);
      voice.wet = line.Named("wet", 0.25f);
      voice.gate = line.Named("gate", 0.96f);
      voice.centre = static_cast<int>(line.Named("centre", 60));
    } else if (word == "riff") {
      riff = &riffs[line.Word(1)];
      riff->assign(line.words.begin() + 2, line.words.end());
    } else if (word == "section") {
      // "like A" copies section A, except for the voices that have a line of their own here.
      Draft& draft = sections[line.Word(1)];
      if (const std::string like = line.Text("like", ""); !like.empty()) draft = sections.at(like);
      draft.up += static_cast<int>(line.Named("up", 0));
      draft.soft = line.Named("soft", 0);
      section = &draft.lines;
      inherited = section->size();
    } else if (word == "form")
      form = &line;
    else if (section) {
      const auto end = section->begin() + static_cast<long>(inherited);
      const auto kept = std::remove_if(section->begin(), end, [&](const Line& old) { return old.words[0] == word; });
      inherited -= static_cast<size_t>(end - kept);
      section->erase(kept, end);
      section->push_back(line);
    } else
      line.Complain("belongs to no section");
  }
  song.notes.resize(song.voices.size());
  if (!form) lines.at(0).Complain("the song has no form");
  for (size_t i = 1; i < form->words.size(); ++i) {
    const auto found = sections.find(form->words[i]);
    if (found == sections.end()) form->Complain("there is no section " + form->words[i]);
    const Draft& draft = found->second;
    Section play(song, riffs, draft.up);
    for (const Line& line : draft.lines)
      if (line.words[0] == "chords") play.AddChords(line);
    for (const Line& line : draft.lines) {
      if (line.words[0] == "chords") continue;
      const auto voice = std::find_if(song.voices.begin(), song.voices.end(),
                                      [&](const Voice& candidate) { return candidate.name == line.words[0]; });
      if (voice == song.voices.end()) line.Complain("there is no voice " + line.words[0]);
      std::vector<Note>& notes = song.notes[voice - song.voices.begin()];
      const size_t before = notes.size();
      play.Play(line, *voice, song.steps, notes, song.rubs);
      // A soft section doesn't make the danger layer quieter.
      if (!voice->danger)
        for (size_t k = before; k < notes.size(); ++k) notes[k].velocity *= Amplitude(-draft.soft);
    }
    song.steps += play.Steps();
  }
  return song;
}

std::vector<Clip> Render(const Song& song, const Library& library) {
  const double seconds = song.steps * 15.0 / song.tempo + (song.loops ? 0 : 5);
  const int size = static_cast<int>(seconds * Rate);
  std::vector<Clip> clips;
  for (int layer = 0; layer < (song.IsLayered() ? 2 : 1); ++layer) {
    Clip& clip = clips.emplace_back();
    clip.channels.assign(2, Signal(size));
    std::vector<Signal> hall(2, Signal(size));
    for (size_t i = 0; i < song.voices.size(); ++i) {
      const Voice& voice = song.voices[i];
      if (voice.danger != (layer == 1) || song.notes[i].empty()) continue;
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
  }
  return clips;
}

}  // namespace warfleet::sound
