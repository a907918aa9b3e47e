#include "engine/drawing/text.h"

#include <SDL.h>
#include <SDL_ttf.h>
#include <fribidi.h>
#include <hb.h>

#include <filesystem>

#include "engine/base/log.h"
#include "engine/base/utf8.h"

namespace warfleet {

namespace {

namespace fs = std::filesystem;

// Returns the paths of all fonts in the system's font folders, by their name.
std::map<std::string, std::string> InstalledFonts() {
  const char* const home = std::getenv("HOME");
  const std::string folders[] = {"/usr/share/fonts", "/usr/local/share/fonts",
                                 std::string(home ? home : "") + "/.fonts"};
  std::map<std::string, std::string> found;
  for (const std::string& folder : folders) {
    std::error_code ignored;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, ignored);
    for (; entry != fs::recursive_directory_iterator(); entry.increment(ignored)) {
      const fs::path& file = entry->path();
      const fs::path type = file.extension();
      if (type == ".ttf" || type == ".otf" || type == ".ttc") found.emplace(file.stem().string(), file.string());
    }
  }
  return found;
}

// Returns the path of a font file, or null if it isn't installed.
const std::string* FindFile(const std::string& name) {
  static const std::map<std::string, std::string> files = InstalledFonts();
  const auto found = files.find(name);
  return found == files.end() ? nullptr : &found->second;
}

// Returns the fonts to try, in order. Each character is drawn in the first font that has it.
const std::vector<std::string>& Candidates(std::string_view name) {
  static std::map<std::string, std::vector<std::string>, std::less<>> known;
  if (const auto found = known.find(name); found != known.end()) return found->second;

  std::string first(name);  // the name of a font file, or one of the following aliases
  if (name == "Title") first = "OpenSans-CondBold";
  if (name == "Body") first = "RobotoCondensed-Regular";
  if (name == "Strong") first = "RobotoCondensed-Bold";

  const bool isBold = first.find("Bold") != std::string::npos;
  std::vector<std::string> all{first};
  for (const char* script :
       {"", "Arabic", "Hebrew", "Thai", "Devanagari", "Bengali", "Tamil", "Georgian", "Armenian", "CJK"}) {
    all.push_back(std::string("NotoSans") + script + (isBold ? "-Bold" : "-Regular"));
  }
  all.push_back("NotoSansSymbols2-Regular");
  all.push_back(isBold ? "DejaVuSans-Bold" : "DejaVuSans");
  return known.emplace(std::string(name), std::move(all)).first->second;
}

struct FontFile {
  std::string path;
  std::map<int, TTF_Font*> sizes;
};

std::vector<FontFile>& Files() {
  // Never destroyed, because fonts are used until the program exits.
  static std::vector<FontFile>& files = *new std::vector<FontFile>;
  return files;
}

// Returns the index of a font in Files(), or -1 if it isn't installed.
int FontIndex(const std::string& name) {
  static std::unordered_map<std::string, int> numbers;
  const auto [found, isNew] = numbers.try_emplace(name, -1);
  const std::string* const path = isNew ? FindFile(name) : nullptr;
  if (path) {
    found->second = static_cast<int>(Files().size());
    Files().push_back({*path, {}});
  }
  return found->second;
}

TTF_Font* Open(int number, int pixels) {
  FontFile& file = Files()[static_cast<size_t>(number)];
  TTF_Font*& font = file.sizes[pixels];
  if (font) return font;
  const bool isReady = TTF_WasInit() || TTF_Init() == 0;
  if (isReady) font = TTF_OpenFont(file.path.c_str(), pixels);
  if (!font) throw std::runtime_error("cannot open " + file.path + ": " + TTF_GetError());
  TTF_SetFontHinting(font, TTF_HINTING_LIGHT_SUBPIXEL);
  return font;
}

bool Has(int number, char32_t character) {
  constexpr int anySize = 16;
  return TTF_GlyphIsProvided32(Open(number, anySize), character) != 0;
}

int FontFor(const std::vector<std::string>& candidates, char32_t character) {
  int first = -1;
  for (const std::string& name : candidates) {
    const int number = FontIndex(name);
    if (number < 0) continue;
    if (first < 0) first = number;
    if (Has(number, character)) return number;
  }
  if (first < 0) throw std::runtime_error("no suitable font is installed");
  return first;
}

void Direct(TTF_Font* font, bool rightToLeft) {
  TTF_SetFontDirection(font, rightToLeft ? TTF_DIRECTION_RTL : TTF_DIRECTION_LTR);
}

// Sets the script to that of the first letter, because the shapes of combined letters depend on it.
void SetScript(TTF_Font* font, const std::string& text) {
  std::string_view rest = text;
  hb_script_t script = HB_SCRIPT_COMMON;
  hb_unicode_funcs_t* const unicode = hb_unicode_funcs_get_default();
  while (!rest.empty()) {
    script = hb_unicode_script(unicode, utf8::Take(rest));
    if (script != HB_SCRIPT_COMMON && script != HB_SCRIPT_INHERITED && script != HB_SCRIPT_UNKNOWN) break;
  }
  char tag[5] = {};
  hb_tag_to_string(script, tag);
  TTF_SetFontScriptName(font, tag);
}

std::string ToUtf8(const std::u32string& text, size_t from, size_t to) {
  std::string result;
  for (size_t i = from; i < to; ++i) utf8::Append(result, text[i]);
  return result;
}

// Replaces malformed UTF-8 with question marks.
std::u32string ToUtf32(std::string_view text) {
  std::u32string result;
  while (!text.empty()) {
    const char32_t character = utf8::Take(text);
    result += character == utf8::Unreadable ? U'?' : character;
  }
  return result;
}

bool IsIdeograph(char32_t c) {
  return (c >= 0x2e80 && c < 0xa000) || (c >= 0xac00 && c < 0xd7b0) || (c >= 0xf900 && c < 0xfb00) ||
         (c >= 0xff00 && c < 0xffe0);
}

// Consecutive characters with the same font and direction, which are drawn together.
struct Piece {
  size_t from, to;
  int font;
  FriBidiLevel level;
  bool IsRightToLeft() const { return FRIBIDI_LEVEL_IS_RTL(level); }
};

// Breaks a text into lines, and each line into pieces.
class Typesetter {
 public:
  Typesetter(std::string_view text, const TextStyle& style, int pixels)
      : _text(ToUtf32(text)),
        _candidates(Candidates(style.font)),
        _pixels(pixels),
        _levels(_text.size()),
        _fonts(_text.size()) {
    FindDirections();
    ChooseFonts();
  }

  // A word with the spaces before it. A line feed is a word of its own.
  struct Word {
    size_t from, firstLetter, to;
    float width, blankWidth;  // in pixels; `blankWidth`: of the spaces alone
  };
  // A line's first character, the one after its last, and its width in pixels.
  struct Line {
    size_t from, to;
    float width;
  };

  std::vector<Line> Lines(float width, TextStyle::Align align) const {
    const std::vector<Word> words = Words(width > 0);
    std::vector<Line> lines = BreakLines(words, width);
    if (width <= 0 || lines.size() < 2) return lines;
    const bool isCentred = align == TextStyle::Align::Centre;
    return isCentred ? Narrowest(std::move(lines), words, width) : WithLongerEnd(std::move(lines), words, width);
  }

  float Width(size_t from, size_t to) const {
    float width = 0;
    for (const Piece& piece : Pieces(from, to)) width += Measure(piece);
    return width;
  }
  float Measure(const Piece& piece) const {
    TTF_Font* const font = Open(piece.font, _pixels);
    const std::string text = ToUtf8(_text, piece.from, piece.to);
    Direct(font, piece.IsRightToLeft());
    SetScript(font, text);
    int width = 0, height = 0;
    TTF_SizeUTF8(font, text.c_str(), &width, &height);
    return static_cast<float>(width);
  }

  // Returns the pieces of a line in visual order, from the left.
  std::vector<Piece> Pieces(size_t from, size_t to) const {
    std::vector<Piece> pieces;
    FriBidiLevel highest = 0;
    for (size_t i = from; i < to; ++i) {
      if (pieces.empty() || pieces.back().font != _fonts[i] || pieces.back().level != _levels[i]) {
        pieces.push_back({i, i, _fonts[i], _levels[i]});
      }
      pieces.back().to = i + 1;
      highest = std::max(highest, _levels[i]);
    }
    for (FriBidiLevel level = highest; level > 0; --level) ReverseSequences(pieces, level);
    return pieces;
  }
  // Reverses each sequence of pieces that have at least this bidi level.
  static void ReverseSequences(std::vector<Piece>& pieces, FriBidiLevel level) {
    const auto isBelow = [level](const Piece& piece) { return piece.level < level; };
    for (auto end = pieces.begin(); end != pieces.end();) {
      const auto start = std::find_if_not(end, pieces.end(), isBelow);
      end = std::find_if(start, pieces.end(), isBelow);
      std::reverse(start, end);
    }
  }
  bool IsRightToLeft() const { return _isRightToLeft; }

  // Appends the runs of a line, which begins at x = 0, and returns its width in units.
  float AddRuns(const Line& line, float baseline, float unitsPerPixel, std::vector<TextBlock::Run>& runs) const {
    float x = 0;
    for (const Piece& piece : Pieces(line.from, line.to)) {
      const float width = Measure(piece) * unitsPerPixel;
      runs.push_back(
          {ToUtf8(_text, piece.from, piece.to), piece.font, _pixels, piece.IsRightToLeft(), {x, baseline}, width});
      x += width;
    }
    return x;
  }

 private:
  // Finds the direction of each character. Each paragraph has its own direction.
  void FindDirections() {
    size_t start = 0;
    while (start < _text.size()) {
      const size_t lineFeed = _text.find(U'\n', start);
      const size_t end = lineFeed == std::u32string::npos ? _text.size() : lineFeed + 1;
      const FriBidiStrIndex length = static_cast<FriBidiStrIndex>(end - start);
      static_assert(sizeof(char32_t) == sizeof(FriBidiChar));
      const FriBidiChar* const characters = reinterpret_cast<const FriBidiChar*>(&_text[start]);
      std::vector<FriBidiCharType> types(end - start);
      fribidi_get_bidi_types(characters, length, types.data());

      FriBidiParType direction = FRIBIDI_PAR_ON;
      const bool isDone =
          fribidi_get_par_embedding_levels_ex(types.data(), nullptr, length, &direction, &_levels[start]) != 0;
      if (!isDone) std::fill_n(&_levels[start], end - start, FriBidiLevel(0));  // left to right
      if (start == 0) _isRightToLeft = FRIBIDI_IS_RTL(direction);
      start = end;
    }
  }

  void ChooseFonts() {
    int font = -1;
    for (size_t i = 0; i < _text.size(); ++i) {
      // Spaces and combining marks keep the font of the letter before them.
      const bool isNeutral = _text[i] <= U' ' || (_text[i] >= 0x300 && _text[i] < 0x370);
      if (font < 0 || !isNeutral) font = FontFor(_candidates, _text[i]);
      _fonts[i] = font;
    }
  }

  static constexpr float NarrowingStep = 0.05f;  // as a fraction of the text's width

  // Makes lines as narrow as possible without adding any, so that all are about equally long.
  std::vector<Line> Narrowest(std::vector<Line> lines, const std::vector<Word>& words, float width) const {
    constexpr float minShare = 0.4f;
    const size_t count = lines.size();
    for (float share = 1 - NarrowingStep; share > minShare; share -= NarrowingStep) {
      std::vector<Line> narrower = BreakLines(words, width * share);
      if (narrower.size() > count) break;
      lines = std::move(narrower);
    }
    return lines;
  }

  // If the last line is very short, makes all lines narrower until it isn't, unless that would add a line.
  std::vector<Line> WithLongerEnd(std::vector<Line> lines, const std::vector<Word>& words, float width) const {
    constexpr float minShare = 0.75f, minShareOfLastLine = 0.2f;
    const auto endsWell = [&](const std::vector<Line>& all) { return all.back().width > minShareOfLastLine * width; };
    if (endsWell(lines)) return lines;
    for (float share = 1 - NarrowingStep; share > minShare; share -= NarrowingStep) {
      std::vector<Line> narrower = BreakLines(words, width * share);
      if (narrower.size() > lines.size()) break;
      if (endsWell(narrower)) return narrower;
    }
    return lines;
  }

  std::vector<Word> Words(bool areMeasured) const {
    std::vector<Word> words;
    size_t from = 0;
    while (from < _text.size()) {
      if (_text[from] == U'\n') {
        words.push_back({.from = from, .firstLetter = from, .to = from + 1, .width = 0, .blankWidth = 0});
      } else {
        const size_t firstLetter = std::min(_text.find_first_not_of(U' ', from), _text.size());
        const size_t end = EndOfWord(firstLetter);
        const float width = areMeasured ? Width(from, end) : 0;
        const float blankWidth = areMeasured ? Width(from, firstLetter) : 0;
        words.push_back({from, firstLetter, end, width, blankWidth});
      }
      from = words.back().to;
    }
    return words;
  }

  // Each ideograph is a word of its own. Spaces at the end of a line are a word without letters.
  size_t EndOfWord(size_t start) const {
    if (start == _text.size() || _text[start] == U'\n') return start;
    size_t end = start + 1;
    if (IsIdeograph(_text[start])) return end;
    while (end < _text.size() && _text[end] != U' ' && _text[end] != U'\n' && !IsIdeograph(_text[end])) ++end;
    return end;
  }

  // A word includes the blanks before it, but a new line leaves out those of its first word.
  std::vector<Line> BreakLines(const std::vector<Word>& words, float width) const {
    std::vector<Line> lines{{0, 0, 0}};
    for (const Word& word : words) {
      if (_text[word.from] == U'\n') {
        lines.push_back({.from = word.to, .to = word.to, .width = 0});
        continue;
      }
      Line& line = lines.back();
      const bool isTooLong = width > 0 && line.width + word.width > width;
      const bool isFirstWord = line.to == line.from;
      if (isTooLong && !isFirstWord) {
        lines.push_back({.from = word.firstLetter, .to = word.to, .width = word.width - word.blankWidth});
      } else {
        line.to = word.to;
        line.width += word.width;
      }
    }
    return lines;
  }

  std::u32string _text;
  const std::vector<std::string>& _candidates;
  int _pixels;
  std::vector<FriBidiLevel> _levels;
  std::vector<int> _fonts;
  bool _isRightToLeft = false;
};

}  // namespace

// Returns how much of a line's free space lies to its left.
static float ShareOnLeft(TextStyle::Align align) {
  if (align == TextStyle::Align::Left) return 0;
  return align == TextStyle::Align::Centre ? 0.5f : 1;
}

TextBlock::TextBlock(std::string_view text, const TextStyle& style, float pixelsPerUnit) {
  constexpr int smallest = 6, largest = 400;
  const int pixels = std::clamp(static_cast<int>(std::lround(style.size * pixelsPerUnit)), smallest, largest);
  _pixelsPerUnit = pixels / style.size;
  if (text.empty()) return;
  try {
    LayOut(text, style, pixels);
  } catch (const std::exception& exception) {
    log::Exception(exception, "text");
    _runs.clear();
  }
}

void TextBlock::LayOut(std::string_view text, const TextStyle& style, int pixels) {
  const Typesetter typesetter(text, style, pixels);
  _isRightToLeft = typesetter.IsRightToLeft();
  const std::vector<Typesetter::Line> lines = typesetter.Lines(style.width * _pixelsPerUnit, style.align);
  const float unitsPerPixel = 1 / _pixelsPerUnit;
  const float lineHeight = style.lineHeight * style.size;
  float baseline = 0, widest = 0;
  for (const Typesetter::Line& line : lines) {
    const size_t firstRun = _runs.size();
    const float lineWidth = typesetter.AddRuns(line, baseline, unitsPerPixel, _runs);
    // Text that doesn't wrap has a `style.width` of 0. The negative indent then aligns the line to the text's position.
    const float indent = (style.width - lineWidth) * ShareOnLeft(style.align);
    for (size_t i = firstRun; i < _runs.size(); ++i) _runs[i].at.x += indent;
    widest = std::max(widest, lineWidth);
    baseline -= lineHeight;
  }
  _lines = static_cast<int>(lines.size());
  _size = {widest, lineHeight * static_cast<float>(_lines)};
}

namespace fonts {

bool Exists(std::string_view name) { return FontIndex(Candidates(name).front()) >= 0; }

SurfacePointer Draw(const TextBlock::Run& run) {
  if (run.text.find_first_not_of(" \n\r\t") == std::string::npos) return {nullptr, SDL_FreeSurface};
  TTF_Font* const font = Open(run.font, run.pixels);
  Direct(font, run.rightToLeft);
  SetScript(font, run.text);
  const SurfacePointer drawn(TTF_RenderUTF8_Blended(font, run.text.c_str(), {255, 255, 255, 255}), SDL_FreeSurface);
  if (!drawn) return {nullptr, SDL_FreeSurface};
  return {SDL_ConvertSurfaceFormat(drawn.get(), SDL_PIXELFORMAT_ABGR8888, 0), SDL_FreeSurface};
}

void Close() {
  for (FontFile& file : Files()) {
    for (const auto& [pixels, font] : file.sizes) TTF_CloseFont(font);
    file.sizes.clear();
  }
}

int Ascent(const TextBlock::Run& run) { return TTF_FontAscent(Open(run.font, run.pixels)); }

}  // namespace fonts
}  // namespace warfleet
