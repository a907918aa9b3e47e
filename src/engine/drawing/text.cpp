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

// Returns the path of a font file in the system's font folders, or null if it isn't installed.
const std::string* FindFile(const std::string& name) {
  static const std::map<std::string, std::string> files = [] {
    std::map<std::string, std::string> found;
    const char* const home = std::getenv("HOME");
    for (const std::string& folder : {std::string("/usr/share/fonts"), std::string("/usr/local/share/fonts"),
                                      std::string(home ? home : "") + "/.fonts"}) {
      std::error_code ignored;
      for (fs::recursive_directory_iterator i(folder, fs::directory_options::skip_permission_denied, ignored), end;
           i != end; i.increment(ignored)) {
        const fs::path& file = i->path();
        if (file.extension() == ".ttf" || file.extension() == ".otf" || file.extension() == ".ttc") {
          found.emplace(file.stem().string(), file.string());
        }
      }
    }
    return found;
  }();
  const auto found = files.find(name);
  return found == files.end() ? nullptr : &found->second;
}

// Returns the fonts to try, in order. Each character is drawn in the first font that has it.
const std::vector<std::string>& Candidates(std::string_view name) {
  static const std::vector<std::string> strong = {
      "NotoSans-Bold",           "NotoSansArabic-Bold",  "NotoSansHebrew-Bold",      "NotoSansThai-Bold",
      "NotoSansDevanagari-Bold", "NotoSansBengali-Bold", "NotoSansTamil-Bold",       "NotoSansGeorgian-Bold",
      "NotoSansArmenian-Bold",   "NotoSansCJK-Bold",     "NotoSansSymbols2-Regular", "DejaVuSans-Bold"};
  static const std::vector<std::string> plain = {
      "NotoSans-Regular",           "NotoSansArabic-Regular",  "NotoSansHebrew-Regular",   "NotoSansThai-Regular",
      "NotoSansDevanagari-Regular", "NotoSansBengali-Regular", "NotoSansTamil-Regular",    "NotoSansGeorgian-Regular",
      "NotoSansArmenian-Regular",   "NotoSansCJK-Regular",     "NotoSansSymbols2-Regular", "DejaVuSans"};
  static std::map<std::string, std::vector<std::string>, std::less<>> known;
  if (const auto found = known.find(name); found != known.end()) return found->second;
  std::string first(name);
  if (name == "Title") first = "OpenSans-CondBold";
  if (name == "Body") first = "RobotoCondensed-Regular";
  if (name == "Strong") first = "RobotoCondensed-Bold";
  std::vector<std::string> all{first};
  const std::vector<std::string>& rest = first.find("Bold") != std::string::npos ? strong : plain;
  all.insert(all.end(), rest.begin(), rest.end());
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
  if (isNew) {
    if (const std::string* const path = FindFile(name)) {
      found->second = static_cast<int>(Files().size());
      Files().push_back({*path, {}});
    }
  }
  return found->second;
}

TTF_Font* Open(int number, int pixels) {
  if (!TTF_WasInit()) TTF_Init();
  TTF_Font*& font = Files()[static_cast<size_t>(number)].sizes[pixels];
  if (!font) {
    font = TTF_OpenFont(Files()[static_cast<size_t>(number)].path.c_str(), pixels);
    if (!font) throw std::runtime_error("cannot open " + Files()[static_cast<size_t>(number)].path);
    TTF_SetFontHinting(font, TTF_HINTING_LIGHT_SUBPIXEL);
  }
  return font;
}

bool Has(int number, char32_t character) { return TTF_GlyphIsProvided32(Open(number, 16), character) != 0; }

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
    // Each paragraph has its own direction.
    for (size_t start = 0; start < _text.size();) {
      const size_t end = std::min(_text.find(U'\n', start), _text.size() - 1) + 1;
      const FriBidiStrIndex length = static_cast<FriBidiStrIndex>(end - start);
      std::vector<FriBidiCharType> types(end - start);
      static_assert(sizeof(char32_t) == sizeof(FriBidiChar));
      const FriBidiChar* const characters = reinterpret_cast<const FriBidiChar*>(&_text[start]);
      fribidi_get_bidi_types(characters, length, types.data());
      FriBidiParType direction = FRIBIDI_PAR_ON;
      if (fribidi_get_par_embedding_levels_ex(types.data(), nullptr, length, &direction, &_levels[start]) == 0) {
        std::fill(_levels.begin() + static_cast<ptrdiff_t>(start), _levels.begin() + static_cast<ptrdiff_t>(end),
                  FriBidiLevel(0));
      }
      if (start == 0) _isRightToLeft = FRIBIDI_IS_RTL(direction);
      start = end;
    }
    int last = -1;
    for (size_t i = 0; i < _text.size(); ++i) {
      // Spaces and combining marks keep the font of the letter before them.
      const bool isNeutral = _text[i] <= U' ' || (_text[i] >= 0x300 && _text[i] < 0x370);
      if (last < 0 || !isNeutral) {
        if (last < 0 || !Has(last, _text[i]) || last != FontFor(_candidates, _text[i]))
          last = FontFor(_candidates, _text[i]);
      }
      _fonts[i] = last;
    }
  }

  struct Word {
    size_t from, to;      // including the spaces before the word; a line feed is a word of its own
    float width, blanks;  // in pixels; `blanks`: of the leading spaces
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
    // Make the lines narrower, without adding any, so that the last one isn't a single short word. Centred lines become
    // about equally long.
    const size_t count = lines.size();
    const bool isCentred = align == TextStyle::Align::Centre;
    constexpr float minShareOfLastLine = 0.2f, step = 0.05f;
    for (float narrower = 1 - step; narrower > (isCentred ? 0.4f : 0.75f); narrower -= step) {
      if (!isCentred && lines.back().width > minShareOfLastLine * width) break;
      std::vector<Line> better = BreakLines(words, width * narrower);
      if (better.size() > count) break;
      if (isCentred || better.back().width > minShareOfLastLine * width) lines = std::move(better);
    }
    return lines;
  }

  float Width(size_t from, size_t to) const {
    float width = 0;
    for (const Piece& piece : Pieces(from, to)) width += Measure(piece);
    return width;
  }
  float Measure(const Piece& piece) const {
    TTF_Font* const font = Open(piece.font, _pixels);
    const std::string text = ToUtf8(_text, piece.from, piece.to);
    Direct(font, piece.level & 1);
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
    // From the highest bidi level down, reverse each sequence of pieces that have at least that level.
    for (FriBidiLevel level = highest; level > 0; --level) {
      for (auto first = pieces.begin(); first != pieces.end();) {
        if (first->level < level) {
          ++first;
          continue;
        }
        const auto last = std::find_if(first, pieces.end(), [&](const Piece& piece) { return piece.level < level; });
        std::reverse(first, last);
        first = last;
      }
    }
    return pieces;
  }
  std::string Text(const Piece& piece) const { return ToUtf8(_text, piece.from, piece.to); }
  bool IsRightToLeft() const { return _isRightToLeft; }

 private:
  std::vector<Word> Words(bool measured) const {
    std::vector<Word> words;
    for (size_t i = 0; i < _text.size();) {
      size_t start = i, end = i;
      if (_text[i] == U'\n') {
        words.push_back({i, ++i, 0, 0});
        continue;
      }
      while (start < _text.size() && _text[start] == U' ') ++start;
      end = std::min(start + 1, _text.size());
      if (start < _text.size() && _text[start] == U'\n') {
        end = start;
      } else if (start < _text.size() && !IsIdeograph(_text[start])) {
        while (end < _text.size() && _text[end] != U' ' && _text[end] != U'\n' && !IsIdeograph(_text[end])) ++end;
      }
      words.push_back({i, end, measured ? Width(i, end) : 0, measured && start > i ? Width(i, start) : 0});
      i = end;
    }
    return words;
  }

  std::vector<Line> BreakLines(const std::vector<Word>& words, float width) const {
    std::vector<Line> lines{{0, 0, 0}};
    for (const Word& word : words) {
      if (_text[word.from] == U'\n') {
        lines.push_back({word.to, word.to, 0});
        continue;
      }
      Line& line = lines.back();
      if (width > 0 && line.width + word.width > width && line.to > line.from) {
        size_t from = word.from;
        while (from < word.to && _text[from] == U' ') ++from;
        lines.push_back({from, word.to, word.width - word.blanks});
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

TextBlock::TextBlock(std::string_view text, const TextStyle& style, float pixelsPerUnit) {
  const int pixels = std::clamp(static_cast<int>(std::lround(style.size * pixelsPerUnit)), 6, 400);
  _pixelsPerUnit = pixels / style.size;
  const float unit = 1 / _pixelsPerUnit;
  if (text.empty()) return;
  try {
    const Typesetter typesetter(text, style, pixels);
    _isRightToLeft = typesetter.IsRightToLeft();
    float baseline = 0, widest = 0;
    std::vector<size_t> firstOfLine;
    std::vector<float> widths;
    for (const Typesetter::Line& line : typesetter.Lines(style.width * _pixelsPerUnit, style.align)) {
      firstOfLine.push_back(_runs.size());
      float x = 0;
      for (const Piece& piece : typesetter.Pieces(line.from, line.to)) {
        const float width = typesetter.Measure(piece) * unit;
        _runs.push_back({typesetter.Text(piece), piece.font, pixels, (piece.level & 1) != 0, {x, baseline}, width});
        x += width;
      }
      widths.push_back(x);
      widest = std::max(widest, x);
      baseline -= style.lineHeight * style.size;
    }
    _lines = static_cast<int>(widths.size());
    _size = {widest, style.lineHeight * style.size * static_cast<float>(_lines)};
    const float share = style.align == TextStyle::Align::Left ? 0 : style.align == TextStyle::Align::Centre ? 0.5f : 1;
    for (size_t line = 0; line < widths.size(); ++line) {
      const size_t end = line + 1 < firstOfLine.size() ? firstOfLine[line + 1] : _runs.size();
      for (size_t i = firstOfLine[line]; i < end; ++i) _runs[i].at.x += (style.width - widths[line]) * share;
    }
  } catch (const std::exception& exception) {
    log::Exception(exception, "text");
    _runs.clear();
  }
}

namespace fonts {

bool Exists(std::string_view name) { return FontIndex(Candidates(name).front()) >= 0; }

SDL_Surface* Draw(const TextBlock::Run& run) {
  if (run.text.find_first_not_of(" \n\r\t") == std::string::npos) return nullptr;
  TTF_Font* const font = Open(run.font, run.pixels);
  Direct(font, run.rightToLeft);
  SetScript(font, run.text);
  SDL_Surface* const drawn = TTF_RenderUTF8_Blended(font, run.text.c_str(), {255, 255, 255, 255});
  if (!drawn) return nullptr;
  SDL_Surface* const pixels = SDL_ConvertSurfaceFormat(drawn, SDL_PIXELFORMAT_ABGR8888, 0);
  SDL_FreeSurface(drawn);
  return pixels;
}

void Close() {
  for (FontFile& file : Files()) {
    for (const auto& [pixels, font] : file.sizes) TTF_CloseFont(font);
    file.sizes.clear();
  }
}

int Foot(const TextBlock::Run& run) { return TTF_FontAscent(Open(run.font, run.pixels)); }

}  // namespace fonts
}  // namespace warfleet
