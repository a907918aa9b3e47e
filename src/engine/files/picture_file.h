// Reads a PNG row by row, so that a picture that is shown small, or kept as a film, never lies in memory as a whole.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

struct png_info_def;
struct png_struct_def;

namespace warfleet {

class PictureFile {
 public:
  explicit PictureFile(const std::string& path);
  ~PictureFile();
  PictureFile(const PictureFile&) = delete;

  int Width() const { return _width; }  // 0: it cannot be read
  int Height() const { return _height; }
  bool IsOpaque() const { return _isOpaque; }
  // The next row from the top, four bytes a pixel: red, green, blue, opacity. False when the file is damaged.
  bool Read(uint32_t* row);

 private:
  bool Begin();

  const std::unique_ptr<FILE, int (*)(FILE*)> _file;
  png_struct_def* _png = nullptr;
  png_info_def* _info = nullptr;
  int _width = 0, _height = 0;
  bool _isOpaque = false;
};

// A large picture without transparent parts, kept as films are: brightness for each pixel, colour for four together. It
// takes less than half the memory, and nobody sees a difference.
struct Film {
  int width = 0, height = 0;
  std::vector<uint8_t> light, blue, red;

  static Film Of(PictureFile& file);  // empty when it is damaged
  bool IsEmpty() const { return light.empty(); }
};

}  // namespace warfleet
