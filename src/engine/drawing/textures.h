// The pixels of the pictures that are on show: loaded when first needed, in the size that is sharp enough, small ones
// together on large pages so that hundreds of pictures are drawn in one go.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <vector>

#include "engine/base/maths.h"
#include "engine/files/picture_file.h"

struct SDL_Renderer;
struct SDL_Surface;
struct SDL_Texture;

namespace warfleet {

class Picture;

// Where some pixels lie: a part of a texture, its first row on top.
struct Region {
  SDL_Texture* texture = nullptr;
  float left = 0, top = 0, right = 0, bottom = 0;  // shares of the texture
};

class Textures {
 public:
  explicit Textures(SDL_Renderer& renderer);
  ~Textures();

  // The number of the look in which a picture is shown when this one is asked for; -1 when it has only one.
  static int LookOf(const Picture& picture, std::string_view look);
  // Its lamps at night, or none.
  static int LampsOf(const Picture& picture, std::string_view look);

  // The picture in the size that is sharp at so many pixels a metre. While that loads it is another size, or nothing.
  // As a silhouette it is white wherever the picture is not transparent.
  const Region* Find(const Picture& picture, int look, float pixelsPerMetre, bool asSilhouette = false);
  // A white spot on the page of another region, so that plain areas need no change of texture.
  Region White(SDL_Texture* beside) const;

  // A line of text, white: made by `draw` when it is not known. The region is good until the next frame.
  template <class Draw>
  const Region* FindText(const std::string& key, const Draw& draw) {
    const auto known = _texts.find(key);
    if (known != _texts.end()) return &known->second;
    return AddText(key, draw());
  }

  // Of the graphics card, for all that is ready to be drawn.
  size_t Megabytes() const;
  // Grows with whatever changes their pixels.
  unsigned Changes() const { return _changes; }

  // Between two scenes: all is forgotten but the large pictures on show. What the next scene shows is read again, in
  // the background: `Lacks` says whether the last frame has holes that would be noticed. Large pictures that are not
  // seen any more are forgotten at any time.
  void MakeRoom();
  bool Lacks() const { return _lacksLarge || (_isNewScene && _lacks); }
  bool LacksAny() const { return _lacks; }  // such as a first spark, which may come a moment later
  // Puts what has been read since the last frame where it can be drawn.
  void BeginFrame();
  // For pictures that must be complete at once (the stage, tests): nothing is read in the background.
  void SetWaits(bool waits) { _waits = waits; }

  // One size of a picture: a file, and how often it is halved.
  struct Size {
    float pixelsPerMetre;
    int file;
    int halvings;
  };
  // From the sharpest to the smallest.
  static std::vector<Size> SizesOf(const std::vector<float>& scales);
  // The smallest that still looks sharp: a larger one would shimmer.
  static size_t Choose(const std::vector<Size>& sizes, float pixelsPerMetre);

 private:
  enum class State { Unknown, Loading, Ready, Missing };
  struct Entry {
    State state = State::Unknown;
    Region region;
    unsigned lastSeen = 0;  // by number of frame
    bool isLarge = false;   // it has a texture of its own
  };
  // All that is known of one picture: an entry a look and size, silhouettes behind them.
  struct Known {
    std::vector<Size> sizes;
    std::vector<std::unique_ptr<Entry>> entries;
  };
  // Pages twice as wide take 100 MB more in a great fight, and as many draw calls; half as wide, three times as many.
  static constexpr int PageWidth = 2048;
  struct Space {
    int left, top, right, bottom;
  };
  struct Page {
    SDL_Texture* texture;
    int height;
    std::vector<Space> free;
  };
  struct Book {
    std::vector<int> heights;  // of the first pages; all others are as high as the last of them
    std::vector<Page> pages;
  };
  struct Job {
    Entry* entry;
    std::string file;
    int halvings;
    bool asSilhouette;
    SDL_Surface* pixels = nullptr;
    bool mayBeFilm = false;
    Film film{};  // in place of pixels
    size_t Pixels() const;
  };

  Known& Of(const Picture& picture);
  void Request(Entry& entry, const Picture& picture, int look, const Size& size, bool asSilhouette);
  void Begin(Job job);
  static void Read(Job& job);
  void Finish(Job& job);
  void TakeSmaller(Job& job);
  Region Place(SDL_Surface* pixels, Book& book);
  static std::vector<Space> AllOf(int height);
  static std::optional<Vector2> FindPlace(Page& page, int width, int height);
  Region Alone(SDL_Surface* pixels);
  Region Alone(const Film& film);
  bool AddPage(Book& book, int least);
  void Clear(Book& book);
  void ClearTexts();
  void Forget(Entry& entry);
  void ForgetUnseen(unsigned frames);  // large ones that were on show so long ago
  const Region* AddText(const std::string& key, SDL_Surface* pixels);
  void Work();

  SDL_Renderer& _renderer;
  std::vector<Known> _known;
  Book _pictures{{1536, 256, 256, 512, 1024, 2048}, {}};  // an ordinary fight fills the first page
  Book _writing{{256, 512}, {}};
  std::vector<Entry*> _large;
  std::vector<SDL_Texture*> _longTexts;
  std::unordered_map<SDL_Texture*, int> _shared;  // all pages and their heights: a white spot is in their corner
  std::unordered_map<std::string, Region> _texts;
  unsigned _changes = 0;
  unsigned _frames = 0;
  bool _waits = false;
  bool _isNewScene = false;
  bool _wasRefused = false;
  bool _lacks = false, _lacksLarge = false;

  std::mutex _mutex;
  std::condition_variable _wake;
  std::deque<Job> _jobs;
  std::deque<Job> _done;
  size_t _pixelsDone = 0;
  bool _ending = false;
  std::vector<std::thread> _readers;
};

}  // namespace warfleet
