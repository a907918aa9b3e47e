#include "engine/files/picture_file.h"

#include <png.h>

namespace warfleet {

PictureFile::PictureFile(const std::string& path) : _file(std::fopen(path.c_str(), "rb"), std::fclose) {
  if (_file && !Begin()) _width = _height = 0;
}

PictureFile::~PictureFile() { png_destroy_read_struct(&_png, &_info, nullptr); }

// libpng reports errors with longjmp, which skips destructors: create nothing here that needs one.
bool PictureFile::Begin() {
  const auto fail = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
  const auto ignore = [](png_structp, png_const_charp) {};
  _png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
  if (_png) _info = png_create_info_struct(_png);
  if (!_info) return false;
  if (setjmp(png_jmpbuf(_png))) return false;  // an error in any of the calls below jumps back here

  constexpr png_uint_32 longestSide = 16'384;  // a larger size means a damaged file, and would use up all memory
  png_set_user_limits(_png, longestSide, longestSide);
  png_init_io(_png, _file.get());
  png_read_info(_png, _info);
  const bool hasAlpha = png_get_color_type(_png, _info) & PNG_COLOR_MASK_ALPHA;
  const bool hasTransparentColours = png_get_valid(_png, _info, PNG_INFO_tRNS) != 0;
  _isOpaque = !hasAlpha && !hasTransparentColours;

  png_set_expand(_png);
  png_set_strip_16(_png);
  png_set_gray_to_rgb(_png);
  png_set_add_alpha(_png, 255, PNG_FILLER_AFTER);
  png_read_update_info(_png, _info);
  _width = static_cast<int>(png_get_image_width(_png, _info));
  _height = static_cast<int>(png_get_image_height(_png, _info));
  const bool isInterlaced = png_get_interlace_type(_png, _info) != PNG_INTERLACE_NONE;
  return !isInterlaced;  // such files can't be read row by row
}

bool PictureFile::Read(uint32_t* row) {
  if (setjmp(png_jmpbuf(_png))) return false;
  png_read_row(_png, reinterpret_cast<png_bytep>(row), nullptr);
  return true;
}

namespace {

// A row of pixels, with a copy of the last one at its end, which completes the last block if the width is odd.
using Row = std::vector<uint32_t>;

constexpr int RedShift = 0, GreenShift = 8, BlueShift = 16;

// The weights with which JPEG adds up red, green and blue, as fixed-point numbers.
constexpr int FractionalBits = 16;
struct Weights {
  int red, green, blue;
};
constexpr Weights Brightness{19595, 38470, 7471};
constexpr Weights Blueness{-11059, -21709, 32768};
constexpr Weights Redness{32768, -27439, -5329};

// Reads a row and stores the brightness of its pixels. Returns false if the file is damaged.
bool ReadRow(PictureFile& file, Row& row, uint8_t* light) {
  if (!file.Read(row.data())) return false;
  const size_t width = row.size() - 1;  // without the copy at the end
  row[width] = row[width - 1];
  for (size_t x = 0; x < width; ++x) {
    const int red = row[x] >> RedShift & 255;
    const int green = row[x] >> GreenShift & 255;
    const int blue = row[x] >> BlueShift & 255;
    constexpr int half = 1 << (FractionalBits - 1);  // rounds the sum
    const int sum = Brightness.red * red + Brightness.green * green + Brightness.blue * blue;
    light[x] = static_cast<uint8_t>((sum + half) >> FractionalBits);
  }
  return true;
}

// The colour of a block of four pixels, as the sum of their values.
struct BlockColour {
  int red, green, blue;

  BlockColour(const Row& upper, const Row& lower, size_t x) {
    const auto sum = [&](int shift) {
      const auto value = [shift](uint32_t pixel) { return static_cast<int>(pixel >> shift & 255); };
      return value(upper[x]) + value(upper[x + 1]) + value(lower[x]) + value(lower[x + 1]);
    };
    red = sum(RedShift);
    green = sum(GreenShift);
    blue = sum(BlueShift);
  }

  // Returns the weighted mean of the four pixels, where 128 stands for grey.
  uint8_t Mean(const Weights& weights) const {
    constexpr int bits = FractionalBits + 2;  // two more, to divide by four
    constexpr int grey = 128 << bits;
    constexpr int half = 1 << (bits - 1);
    const int sum = weights.red * red + weights.green * green + weights.blue * blue;
    return static_cast<uint8_t>(std::min((sum + grey + half) >> bits, 255));
  }
};

}  // namespace

YuvPicture YuvPicture::Of(PictureFile& file) {
  const size_t width = static_cast<size_t>(file.Width());
  const size_t height = static_cast<size_t>(file.Height());
  const size_t blocksInRow = (width + 1) / 2;
  const size_t blocks = blocksInRow * ((height + 1) / 2);
  YuvPicture yuv{file.Width(), file.Height(), std::vector<uint8_t>(width * height), std::vector<uint8_t>(blocks),
                 std::vector<uint8_t>(blocks)};

  Row upper(width + 1), lower(width + 1);  // one more pixel, so that the last block of an odd width is full
  for (size_t y = 0; y < height; y += 2) {
    const bool hasLowerRow = y + 1 < height;
    if (!ReadRow(file, upper, &yuv.light[y * width])) return {};
    if (hasLowerRow && !ReadRow(file, lower, &yuv.light[(y + 1) * width])) return {};
    if (!hasLowerRow) lower = upper;  // the height is odd, so the last row counts twice

    for (size_t x = 0; x < blocksInRow; ++x) {
      const BlockColour colour(upper, lower, 2 * x);
      const size_t block = y / 2 * blocksInRow + x;
      yuv.blue[block] = colour.Mean(Blueness);
      yuv.red[block] = colour.Mean(Redness);
    }
  }
  return yuv;
}

}  // namespace warfleet
