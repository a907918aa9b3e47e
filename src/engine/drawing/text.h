// Lays out text in any script, wrapped to a width. Pass text in logical order: Arabic and Hebrew are reordered here.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/maths.h"

struct SDL_Surface;

namespace warfleet {

using SurfacePointer = std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)>;

struct TextStyle {
  enum class Align { Left, Centre, Right };
  std::string_view font = "Body";  // "Title" (condensed and bold), "Body", "Strong" or the name of a font file
  float size = 28;                 // units (pixels of a screen 1080 high), or metres in the world
  float width = 0;                 // lines wrap at this width; 0: no wrapping
  Align align = Align::Left;       // within `width`, or relative to the drawing position if `width` is 0
  float lineHeight = 1.25f;        // as a multiple of `size`
};

// Text that is laid out for a resolution in pixels per unit. At any other resolution, the painter stretches the glyphs.
class TextBlock {
 public:
  TextBlock() = default;
  TextBlock(std::string_view text, const TextStyle& style, float pixelsPerUnit = 1);

  Vector2 Size() const { return _size; }  // units
  int Lines() const { return _lines; }
  bool IsRightToLeft() const { return _isRightToLeft; }  // direction of the first paragraph
  float PixelsPerUnit() const { return _pixelsPerUnit; }

  // A piece of text in a single font and direction.
  struct Run {
    std::string text;
    int font;
    int pixels;  // size of the font
    bool rightToLeft;
    Vector2 at;  // units from the left end of the first baseline, y up
    float width;
  };
  const std::vector<Run>& Runs() const { return _runs; }

 private:
  void LayOut(std::string_view text, const TextStyle& style, int pixels);
  std::vector<Run> _runs;
  Vector2 _size;
  int _lines = 0;
  bool _isRightToLeft = false;
  float _pixelsPerUnit = 1;
};

namespace fonts {

bool Exists(std::string_view name);
// Renders the run in white. Returns null if the run is blank.
SurfacePointer Draw(const TextBlock::Run& run);
void Close();  // closes all fonts; each is opened again when it is next used
// Returns how many pixels a run's baseline lies below the top of its picture.
int Ascent(const TextBlock::Run& run);

}  // namespace fonts
}  // namespace warfleet
