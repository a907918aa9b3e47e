// Texts set in lines: any script, in the order in which it is read, wrapped to a width. Pass texts as they are spoken;
// Arabic and Hebrew are shaped and ordered here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/maths.h"

struct SDL_Surface;

namespace warfleet {

struct TextStyle {
  enum class Align { Left, Centre, Right };
  std::string_view font = "Body";  // "Title": condensed and bold; "Body"; "Strong"; or a font file's name
  float size = 28;                 // units (pixels of a screen 1080 high), or metres in the world
  float width = 0;                 // lines are wrapped to it; 0: each line as long as it is
  Align align = Align::Left;       // within `width`, or else about `at`
  float lineHeight = 1.25f;        // in sizes
};

// Made for a number of pixels a unit: measure and draw with the same, or leave it to the painter to scale.
class TextBlock {
 public:
  TextBlock() = default;
  TextBlock(std::string_view text, const TextStyle& style, float pixelsPerUnit = 1);

  Vector2 Size() const { return _size; }  // units
  int Lines() const { return _lines; }
  bool IsRightToLeft() const { return _isRightToLeft; }  // its first paragraph
  float PixelsPerUnit() const { return _pixelsPerUnit; }

  // One piece in one font and direction.
  struct Run {
    std::string text;
    int font;
    int pixels;  // size of the font
    bool rightToLeft;
    Vector2 at;  // units from the left end of the first line's foot, y up
    float width;
  };
  const std::vector<Run>& Runs() const { return _runs; }

 private:
  std::vector<Run> _runs;
  Vector2 _size;
  int _lines = 0;
  bool _isRightToLeft = false;
  float _pixelsPerUnit = 1;
};

namespace fonts {

bool Exists(std::string_view name);
// White pixels of one run; `foot` is how far its line's foot lies below the first row.
SDL_Surface* Draw(const TextBlock::Run& run);
void Close();  // whatever is written next opens its own anew
int Foot(const TextBlock::Run& run);

}  // namespace fonts
}  // namespace warfleet
