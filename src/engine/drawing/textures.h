// Textures for the pictures on the screen. A picture loads when it is first needed, at a resolution that is just high
// enough to look sharp. Small pictures share large textures (pages), so that one draw call can draw hundreds of them.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <vector>

#include "engine/base/maths.h"
#include "engine/base/mutex.h"
#include "engine/drawing/text.h"
#include "engine/files/picture_file.h"

struct SDL_Renderer;
struct SDL_Texture;

namespace warfleet {

class Picture;

// A rectangle within a texture.
struct Region {
  SDL_Texture* texture = nullptr;
  float left = 0, top = 0, right = 0, bottom = 0;  // texture coordinates, 0 to 1 from the upper left
};

class Textures {
 public:
  explicit Textures(SDL_Renderer& renderer);
  ~Textures();

  // Returns the index of the look with this name, or 0 if the picture lacks it. Returns -1 if the picture has no looks.
  static int LookOf(const Picture& picture, std::string_view look);
  // Returns the index of the look with only the picture's lamps, or -1. At night, this look is drawn over the picture.
  static int LampsOf(const Picture& picture, std::string_view look);

  // Returns the picture at a size that looks sharp at `pixelsPerMetre`. While that size is loading, returns another
  // one, or null if none is ready. A silhouette is white wherever the picture isn't transparent.
  const Region* Find(const Picture& picture, int look, float pixelsPerMetre, bool asSilhouette = false);
  // Returns a white region, if possible in the texture `beside`, so that plain areas need no change of texture.
  Region White(SDL_Texture* beside) const;

  // Returns a text in white, rendered by `draw` unless it is cached. The region is valid until the next frame.
  template <class Draw>
  const Region* FindText(const std::string& key, const Draw& draw) {
    const auto known = _texts.find(key);
    if (known != _texts.end()) return &known->second;
    return AddText(key, draw());
  }

  // Returns the GPU memory used by all textures.
  size_t Megabytes() const;
  // Increases whenever the pixels of a texture change.
  unsigned Changes() const { return _changes; }

  // Called between two scenes. Frees all pictures except for the large ones on the screen; the next scene loads its own
  // pictures in the background. During a scene, only large pictures are freed, once they are no longer visible.
  void BeginScene();
  // Returns whether the last frame had noticeable gaps: a missing large picture or, in a new scene, any missing one.
  bool HasNoticeableGaps() const { return _lacksLargePictures || (_isNewScene && _lacksPictures); }
  bool HasAnyGaps() const { return _lacksPictures; }  // counts small pictures, too, such as sparks, which may be late
  // Uploads the pictures that have been read since the last frame.
  void BeginFrame();
  // For tools and tests, whose frames must be complete: loads pictures at once instead of in the background.
  void SetSynchronous(bool waits) { _isSynchronous = waits; }

  // A size in which a picture is available: the file to load, and how many times to halve it.
  struct Size {
    float pixelsPerMetre;
    int file;
    int halvings;
  };
  // Returns the available sizes, from the largest to the smallest.
  static std::vector<Size> SizesOf(const std::vector<float>& scales);
  // Returns the index of the smallest size that still looks sharp; a larger one would shimmer.
  static size_t Choose(const std::vector<Size>& sizes, float pixelsPerMetre);

 private:
  enum class State { Unknown, Loading, Ready, Missing };
  struct Entry {
    State state = State::Unknown;
    Region region;
    unsigned lastSeen = 0;  // frame number
    bool isLarge = false;   // it has its own texture, not a place on a page
  };
  // The cached textures of one picture: for each look one entry per size, then one per size of its silhouette.
  struct Known {
    std::vector<Size> sizes;
    std::vector<std::unique_ptr<Entry>> entries;
  };
  // In a large battle, pages twice as wide take 100 MB more, and pages half as wide need three times the draw calls.
  static constexpr int PageWidth = 2048;
  struct Space {
    int left, top, right, bottom;
    bool Overlaps(const Space& other) const;
    bool Contains(const Space& other) const;
  };
  struct Page {
    SDL_Texture* texture;
    int height;
    std::vector<Space> free;
  };
  struct Book {
    std::vector<int> heights;  // of the first pages; all later pages use the last value
    std::vector<Page> pages;
  };
  struct Job {
    Entry* entry;
    std::string file;
    int halvings;
    bool asSilhouette;
    SDL_Surface* pixels = nullptr;
    bool mayBeYuv = false;
    YuvPicture yuv{};  // set instead of `pixels` for large opaque pictures
    size_t Pixels() const;
  };

  Known& Of(const Picture& picture);
  static Entry* NearestReady(std::span<const std::unique_ptr<Entry>> sizes, size_t wanted);
  void Request(Entry& entry, const Picture& picture, int look, const Size& size, bool asSilhouette);
  void Begin(Job job);
  static void Read(Job& job);
  std::optional<Job> TakeLoadedPicture();
  void Finish(Job& job);
  Region UploadLarge(const Job& job);
  void RetrySmaller(Job& job);
  Region Place(SDL_Surface* pixels, Book& book);
  static Region Upload(const SDL_Surface& pixels, const Page& page, const Space& place);
  static std::vector<Space> EmptyPageSpace(int height);
  static std::optional<Space> TakePlace(Page& page, int width, int height);
  static void CutOut(const Space& taken, std::vector<Space>& free);
  Region Alone(SDL_Surface* pixels);
  Region Alone(const YuvPicture& yuv);
  bool AddPage(Book& book, int minHeight);
  void Clear(Book& book);
  void ClearTexts();
  void Forget(Entry& entry);
  void ForgetUnseen(unsigned frames);  // frees large pictures not seen for this many frames
  void UploadLoadedPictures();
  const Region* AddText(const std::string& key, SurfacePointer pixels);
  void Work();

  SDL_Renderer& _renderer;
  std::vector<Known> _known;
  Book _pictures{{1536, 256, 256, 512, 1024, 2048}, {}};  // an ordinary battle fits on the first page
  Book _writing{{256, 512}, {}};
  std::vector<Entry*> _large;
  std::vector<SDL_Texture*> _longTexts;
  std::unordered_map<SDL_Texture*, int> _shared;  // all pages with their heights; each has a white square in its corner
  std::unordered_map<std::string, Region> _texts;
  unsigned _changes = 0;
  unsigned _frames = 0;
  bool _isSynchronous = false;
  bool _isNewScene = false;
  bool _wasRefused = false;
  bool _lacksPictures = false, _lacksLargePictures = false;

  Mutex _mutex;
  std::condition_variable _wake;
  std::deque<Job> _jobs GUARDED_BY(_mutex);
  std::deque<Job> _done GUARDED_BY(_mutex);
  size_t _pixelsDone GUARDED_BY(_mutex) = 0;
  bool _ending GUARDED_BY(_mutex) = false;
  std::vector<std::thread> _readers;
};

}  // namespace warfleet
