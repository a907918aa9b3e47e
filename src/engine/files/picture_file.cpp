#include "engine/files/picture_file.h"

#include <png.h>

#include <algorithm>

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
  if (!_info || setjmp(png_jmpbuf(_png))) return false;
  constexpr png_uint_32 longestSide = 16'384;  // a larger size means a damaged file, and would use up all memory
  png_set_user_limits(_png, longestSide, longestSide);
  png_init_io(_png, _file.get());
  png_read_info(_png, _info);
  _isOpaque = !(png_get_color_type(_png, _info) & PNG_COLOR_MASK_ALPHA) && !png_get_valid(_png, _info, PNG_INFO_tRNS);
  png_set_expand(_png);
  png_set_strip_16(_png);
  png_set_gray_to_rgb(_png);
  png_set_add_alpha(_png, 255, PNG_FILLER_AFTER);
  png_read_update_info(_png, _info);
  _width = static_cast<int>(png_get_image_width(_png, _info));
  _height = static_cast<int>(png_get_image_height(_png, _info));
  return png_get_interlace_type(_png, _info) == PNG_INTERLACE_NONE;
}

bool PictureFile::Read(uint32_t* row) {
  if (setjmp(png_jmpbuf(_png))) return false;
  png_read_row(_png, reinterpret_cast<png_bytep>(row), nullptr);
  return true;
}

YuvPicture YuvPicture::Of(PictureFile& file) {
  const size_t width = static_cast<size_t>(file.Width()), height = static_cast<size_t>(file.Height());
  const size_t half = (width + 1) / 2, spots = half * ((height + 1) / 2);
  YuvPicture yuv{file.Width(), file.Height(), std::vector<uint8_t>(width * height), std::vector<uint8_t>(spots),
                 std::vector<uint8_t>(spots)};
  std::vector<uint32_t> upper(width + 1), lower(width + 1);
  for (size_t y = 0; y < height; y += 2) {
    for (std::vector<uint32_t>* const row : {&upper, &lower}) {
      const size_t at = y + (row == &lower);
      if (at == height) {
        lower = upper;
        break;
      }
      if (!file.Read(row->data())) return {};
      (*row)[width] = (*row)[width - 1];  // repeats the last column, because the width may be odd
      for (size_t x = 0; x < width; ++x) {
        const uint32_t pixel = (*row)[x], red = pixel & 255, green = pixel >> 8 & 255, blue = pixel >> 16 & 255;
        yuv.light[at * width + x] = static_cast<uint8_t>((19595 * red + 38470 * green + 7471 * blue + 32768) >> 16);
      }
    }
    for (size_t x = 0; x < half; ++x) {
      const auto sum = [&](int shift) {
        const auto of = [shift](uint32_t pixel) { return static_cast<int>(pixel >> shift & 255); };
        return of(upper[2 * x]) + of(upper[2 * x + 1]) + of(lower[2 * x]) + of(lower[2 * x + 1]);
      };
      const int red = sum(0), green = sum(8), blue = sum(16);
      const auto share = [&](int ofRed, int ofGreen, int ofBlue) {
        constexpr int middle = (128 << 18) + (1 << 17);
        return static_cast<uint8_t>(std::min((ofRed * red + ofGreen * green + ofBlue * blue + middle) >> 18, 255));
      };
      yuv.blue[y / 2 * half + x] = share(-11059, -21709, 32768);
      yuv.red[y / 2 * half + x] = share(32768, -27439, -5329);
    }
  }
  return yuv;
}

}  // namespace warfleet
