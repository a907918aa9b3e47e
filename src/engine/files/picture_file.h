// Reads a PNG row by row. A picture that is scaled down or stored as a YuvPicture never takes its full size in memory.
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

  int Width() const { return _width; }  // 0 if the file can't be read
  int Height() const { return _height; }
  bool IsOpaque() const { return _isOpaque; }
  // Reads the next row, from the top, as red, green, blue and alpha bytes. Returns false if the file is damaged.
  bool Read(uint32_t* row);

 private:
  bool Begin();

  const std::unique_ptr<FILE, int (*)(FILE*)> _file;
  png_struct_def* _png = nullptr;
  png_info_def* _info = nullptr;
  int _width = 0, _height = 0;
  bool _isOpaque = false;
};

// A large opaque picture, stored like a video frame: brightness for each pixel, but colour only for each block of four.
// This takes less than half the memory, without a visible difference.
struct YuvPicture {
  int width = 0, height = 0;
  std::vector<uint8_t> light, blue, red;

  static YuvPicture Of(PictureFile& file);  // empty if the file is damaged
  bool IsEmpty() const { return light.empty(); }
};

}  // namespace warfleet
