#include "engine/drawing/textures.h"

#include <SDL.h>

#include "engine/base/log.h"
#include "engine/base/memory.h"
#include "engine/drawing/text.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"

namespace warfleet {

// Pixels around each picture that repeat its edge, so that neighbours don't bleed into it and tiles join seamlessly.
constexpr int Border = 1;
using SurfacePointer = std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)>;
constexpr int WhiteSpot = 4;  // side of the white square in the upper left corner of every page
// Larger pictures get their own texture, which is freed when they are no longer seen.
constexpr int MaxPixelsOnPage = 400'000;
static bool FitsOnPage(float width, float height) {
  return width <= 2000 && height <= 1200 && width * height <= MaxPixelsOnPage;
}

int Textures::LookOf(const Picture& picture, std::string_view look) {
  if (picture.looks.empty()) return -1;
  for (size_t i = 0; i < picture.looks.size(); ++i) {
    if (picture.looks[i] == look) return static_cast<int>(i);
  }
  return 0;
}

int Textures::LampsOf(const Picture& picture, std::string_view look) {
  constexpr std::string_view end = "-lamps";
  if (look == "blueprint") return -1;
  int first = -1;
  for (size_t i = 0; i < picture.looks.size(); ++i) {
    const std::string_view name = picture.looks[i];
    if (!name.ends_with(end)) continue;
    if (name.substr(0, name.size() - end.size()) == look) return static_cast<int>(i);
    if (first < 0) first = static_cast<int>(i);
  }
  return first;
}

std::vector<Textures::Size> Textures::SizesOf(const std::vector<float>& scales) {
  std::vector<Size> sizes;
  for (size_t i = 0; i < scales.size(); ++i) {
    // Each file is halved until the next smaller file takes over; the smallest one is halved three times.
    float below = 0;
    for (const float other : scales) {
      if (other < scales[i]) below = std::max(below, other);
    }
    float scale = scales[i];
    for (int halvings = 0; halvings < 4 && scale > below * 1.2f; ++halvings, scale /= 2) {
      sizes.push_back({scale, static_cast<int>(i), halvings});
    }
  }
  std::sort(sizes.begin(), sizes.end(),
            [](const Size& a, const Size& b) { return a.pixelsPerMetre > b.pixelsPerMetre; });
  return sizes;
}

size_t Textures::Choose(const std::vector<Size>& sizes, float pixelsPerMetre) {
  constexpr float sharpEnough = 0.85f;
  for (size_t i = sizes.size(); i-- > 0;) {
    if (sizes[i].pixelsPerMetre >= pixelsPerMetre * sharpEnough) return i;
  }
  return 0;
}

Textures::Textures(SDL_Renderer& renderer) : _renderer(renderer) {
  for (int i = 0; i < 2; ++i) _readers.emplace_back([this] { Work(); });
}

Textures::~Textures() {
  {
    const std::lock_guard lock(_mutex);
    _ending = true;
  }
  _wake.notify_all();
  for (std::thread& reader : _readers) reader.join();
  for (Job& job : _done) SDL_FreeSurface(job.pixels);
  ClearTexts();
  for (const auto& [page, height] : _shared) SDL_DestroyTexture(page);
  for (const Entry* entry : _large) SDL_DestroyTexture(entry->region.texture);
}

static SDL_BlendMode Premultiplied() {
  static const SDL_BlendMode mode =
      SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
                                 SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD);
  return mode;
}

constexpr Uint32 Format = SDL_PIXELFORMAT_ABGR8888;  // the byte order of the picture files: red, green, blue, alpha

// Returns null if the GPU rejects the texture, because it is too large or memory is short.
static SDL_Texture* MakeTexture(SDL_Renderer& renderer, Uint32 format, int width, int height) {
  SDL_Texture* const texture = SDL_CreateTexture(&renderer, format, SDL_TEXTUREACCESS_STATIC, width, height);
  if (!texture) return nullptr;
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  SDL_SetTextureBlendMode(texture, Premultiplied());
  return texture;
}

// Returns the free space of a page that has only its white spot.
std::vector<Textures::Space> Textures::EmptyPageSpace(int height) {
  return {{WhiteSpot, 0, PageWidth, height}, {0, WhiteSpot, PageWidth, height}};
}

bool Textures::AddPage(Book& book, int least) {
  int height = std::max(least, book.heights[std::min(book.pages.size(), book.heights.size() - 1)]);
  SDL_Texture* texture = nullptr;
  for (; !texture && height >= least; height /= 2) texture = MakeTexture(_renderer, Format, PageWidth, height);
  if (!texture) return false;
  SDL_QueryTexture(texture, nullptr, nullptr, nullptr, &height);
  const std::vector<uint32_t> white(WhiteSpot * WhiteSpot, 0xffffffff);
  const SDL_Rect corner{0, 0, WhiteSpot, WhiteSpot};
  SDL_UpdateTexture(texture, &corner, white.data(), WhiteSpot * 4);
  _shared.emplace(texture, height);
  book.pages.push_back({texture, height, EmptyPageSpace(height)});
  return true;
}

// Empties a book, but keeps its first page: a new one beside it would raise the peak memory use of a scene change.
void Textures::Clear(Book& book) {
  while (book.pages.size() > 1) {
    _shared.erase(book.pages.back().texture);
    SDL_DestroyTexture(book.pages.back().texture);
    book.pages.pop_back();
  }
  for (Page& page : book.pages) page.free = EmptyPageSpace(page.height);
}

Region Textures::White(SDL_Texture* beside) const {
  SDL_Texture* const texture = _shared.contains(beside)  ? beside
                               : _pictures.pages.empty() ? nullptr
                                                         : _pictures.pages[0].texture;
  const auto page = _shared.find(texture);
  const float middle = 0.5f * WhiteSpot / PageWidth,
              down = 0.5f * WhiteSpot / static_cast<float>(page == _shared.end() ? PageWidth : page->second);
  return {texture, middle, down, middle, down};
}

// Returns a copy of the pixels with a border that repeats their outermost rows and columns.
static SurfacePointer WithBorder(const SDL_Surface& pixels) {
  const int width = pixels.w + 2 * Border, height = pixels.h + 2 * Border;
  SurfacePointer bordered(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, Format), SDL_FreeSurface);
  if (!bordered) throw std::bad_alloc();
  for (int y = 0; y < height; ++y) {
    const int from = std::clamp(y - Border, 0, pixels.h - 1);
    const uint32_t* const row =
        reinterpret_cast<const uint32_t*>(static_cast<const char*>(pixels.pixels) + from * pixels.pitch);
    uint32_t* const to = reinterpret_cast<uint32_t*>(static_cast<char*>(bordered->pixels) + y * bordered->pitch);
    std::memcpy(to + Border, row, static_cast<size_t>(pixels.w) * 4);
    to[0] = row[0];
    to[width - 1] = row[pixels.w - 1];
  }
  return bordered;
}

// Takes the topmost free place that is large enough; if there are several at that height, the leftmost. The free space
// is kept as a list of the largest possible rectangles, which may overlap.
std::optional<Vector2> Textures::FindPlace(Page& page, int width, int height) {
  const Space* best = nullptr;
  for (const Space& free : page.free) {
    if (free.right - free.left < width || free.bottom - free.top < height) continue;
    if (!best || std::tie(free.top, free.left) < std::tie(best->top, best->left)) best = &free;
  }
  if (!best) return std::nullopt;
  const Space taken{best->left, best->top, best->left + width, best->top + height};
  std::vector<Space> rests;
  std::erase_if(page.free, [&](const Space& free) {
    if (free.left >= taken.right || free.right <= taken.left || free.top >= taken.bottom || free.bottom <= taken.top)
      return false;
    for (const Space& rest :
         {Space{free.left, free.top, taken.left, free.bottom}, Space{free.left, free.top, free.right, taken.top},
          Space{taken.right, free.top, free.right, free.bottom},
          Space{free.left, taken.bottom, free.right, free.bottom}}) {
      constexpr int minSide = 8;
      if (rest.right - rest.left >= minSide && rest.bottom - rest.top >= minSide) rests.push_back(rest);
    }
    return true;
  });
  const auto holds = [](const Space& outer, const Space& inner) {
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
  };
  for (const Space& rest : rests) {
    if (std::ranges::any_of(page.free, [&](const Space& free) { return holds(free, rest); })) continue;
    std::erase_if(page.free, [&](const Space& free) { return holds(rest, free); });
    page.free.push_back(rest);
  }
  return Vector2{static_cast<float>(taken.left), static_cast<float>(taken.top)};
}

Region Textures::Place(SDL_Surface* pixels, Book& book) {
  ++_changes;
  const int width = pixels->w + 2 * Border, height = pixels->h + 2 * Border;
  for (size_t i = 0;; ++i) {
    if (i == book.pages.size() && !AddPage(book, WhiteSpot + height)) return {};
    Page& page = book.pages[i];
    const std::optional<Vector2> found = FindPlace(page, width, height);
    if (!found) continue;
    const SDL_Rect place{static_cast<int>(found->x), static_cast<int>(found->y), width, height};
    const auto bordered = WithBorder(*pixels);
    SDL_UpdateTexture(page.texture, &place, bordered->pixels, bordered->pitch);
    const float across = 1.0f / PageWidth, down = 1.0f / static_cast<float>(page.height);
    return {page.texture, (place.x + Border) * across, (place.y + Border) * down,
            (place.x + Border + pixels->w) * across, (place.y + Border + pixels->h) * down};
  }
}

Region Textures::Alone(SDL_Surface* pixels) {
  ++_changes;
  SDL_Texture* const texture = MakeTexture(_renderer, Format, pixels->w, pixels->h);
  if (!texture) return {};
  SDL_UpdateTexture(texture, nullptr, pixels->pixels, pixels->pitch);
  return {texture, 0, 0, 1, 1};
}

Region Textures::Alone(const YuvPicture& yuv) {
  ++_changes;
  SDL_Texture* const texture = MakeTexture(_renderer, SDL_PIXELFORMAT_IYUV, yuv.width, yuv.height);
  if (!texture) return {};
  SDL_UpdateYUVTexture(texture, nullptr, yuv.light.data(), yuv.width, yuv.blue.data(), (yuv.width + 1) / 2,
                       yuv.red.data(), (yuv.width + 1) / 2);
  return {texture, 0, 0, 1, 1};
}

Textures::Known& Textures::Of(const Picture& picture) {
  const size_t number = static_cast<size_t>(picture.number);
  if (number >= _known.size()) _known.resize(number + 64);
  Known& known = _known[number];
  if (known.sizes.empty()) {
    known.sizes = SizesOf(picture.scales.empty() ? std::vector<float>{24} : picture.scales);
    known.entries.resize((picture.looks.size() + 1) * 2 * known.sizes.size());
  }
  return known;
}

const Region* Textures::Find(const Picture& picture, int look, float pixelsPerMetre, bool asSilhouette) {
  if (picture.isStandIn) return nullptr;
  Known& known = Of(picture);
  const size_t count = known.sizes.size();
  const size_t first = ((static_cast<size_t>(look) + 1) * 2 + asSilhouette) * count;
  const size_t wanted = Choose(known.sizes, pixelsPerMetre);
  std::unique_ptr<Entry>& entry = known.entries[first + wanted];
  if (!entry) entry = std::make_unique<Entry>();
  if (entry->state == State::Unknown) Request(*entry, picture, look, known.sizes[wanted], asSilhouette);
  entry->lastSeen = _frames;
  if (entry->state == State::Ready) return &entry->region;
  for (size_t distance = 1; distance < count; ++distance) {
    for (const size_t other : {wanted - distance, wanted + distance}) {
      if (other >= count) continue;
      const std::unique_ptr<Entry>& stopgap = known.entries[first + other];
      if (!stopgap || stopgap->state != State::Ready) continue;
      stopgap->lastSeen = _frames;
      return &stopgap->region;
    }
  }
  _lacks |= entry->state == State::Loading;
  _lacksLarge |= entry->state == State::Loading && entry->isLarge && !asSilhouette;
  return nullptr;
}

void Textures::Request(Entry& entry, const Picture& picture, int look, const Size& size, bool asSilhouette) {
  const std::string suffix = look < 0 ? "" : "." + picture.looks[static_cast<size_t>(look)];
  Job job{&entry, files::Content() + "/pictures/" + picture.name + suffix + "@" + std::to_string(size.file) + ".png",
          size.halvings, asSilhouette};
  entry.state = State::Loading;
  const Vector2 measures = picture.box.Size() * size.pixelsPerMetre;
  entry.isLarge = !FitsOnPage(measures.x, measures.y);
  job.mayBeYuv = entry.isLarge && !asSilhouette && size.halvings == 0;
  Begin(std::move(job));
}

size_t Textures::Job::Pixels() const {
  return pixels ? static_cast<size_t>(pixels->w) * static_cast<size_t>(pixels->h) : yuv.light.size();
}

void Textures::Begin(Job job) {
  if (_isSynchronous) {
    Read(job);
    return Finish(job);
  }
  {
    const std::lock_guard lock(_mutex);
    _jobs.push_back(std::move(job));
  }
  _wake.notify_one();
}

// Multiplies colours by their alpha, so that glows and ordinary pictures can share a draw call.
static void Premultiply(uint32_t* row, int width, bool asSilhouette) {
  for (int x = 0; x < width; ++x) {
    const uint32_t colour = row[x], alpha = colour >> 24;
    if (asSilhouette) {
      row[x] = alpha * 0x01010101u;
    } else if (alpha != 255) {
      const auto scaled = [&](int shift) { return (((colour >> shift & 255) * alpha + 127) / 255) << shift; };
      row[x] = alpha << 24 | scaled(16) | scaled(8) | scaled(0);
    }
  }
}

static uint32_t* Row(SDL_Surface& pixels, int y) {
  return reinterpret_cast<uint32_t*>(static_cast<char*>(pixels.pixels) + y * pixels.pitch);
}

void Textures::Read(Job& job) {
  PictureFile file(job.file);
  if (file.Width() == 0) return;
  if (job.mayBeYuv && file.IsOpaque()) {
    job.yuv = YuvPicture::Of(file);
    return;
  }
  // Each pixel is the mean of a square of pixels in the file.
  const int step = 1 << job.halvings, width = std::max(1, file.Width() / step),
            height = std::max(1, file.Height() / step);
  SurfacePointer pixels(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, Format), SDL_FreeSurface);
  if (!pixels) return;
  std::vector<uint32_t> row(static_cast<size_t>(file.Width())), sums;
  int rowsRead = 0;
  for (int y = 0; y < height; ++y) {
    sums.assign(4 * static_cast<size_t>(width), static_cast<uint32_t>(step * step / 2));
    for (int i = 0; i < step; ++i) {
      uint32_t* const from = step == 1 ? Row(*pixels, y) : row.data();
      if (rowsRead < file.Height()) {
        if (!file.Read(from)) return;
        Premultiply(from, file.Width(), job.asSilhouette);
        ++rowsRead;
      }
      if (step == 1) continue;
      for (int x = 0; x < width * step; ++x) {
        const uint32_t pixel = from[std::min(x, file.Width() - 1)];
        uint32_t* const sum = &sums[4 * static_cast<size_t>(x / step)];
        for (int channel = 0; channel < 4; ++channel) sum[channel] += pixel >> 8 * channel & 255;
      }
    }
    if (step == 1) continue;
    for (int x = 0; x < width; ++x) {
      const uint32_t* const sum = &sums[4 * static_cast<size_t>(x)];
      const int shift = 2 * job.halvings;
      Row(*pixels, y)[x] = sum[0] >> shift | sum[1] >> shift << 8 | sum[2] >> shift << 16 | sum[3] >> shift << 24;
    }
  }
  job.pixels = pixels.release();
}

void Textures::Finish(Job& job) {
  Entry& entry = *job.entry;
  if (!job.pixels && job.yuv.IsEmpty()) {
    log::Warning("The picture " + job.file + " cannot be read.");
    entry = {State::Missing};
    return;
  }
  entry.isLarge = !job.pixels || !FitsOnPage(static_cast<float>(job.pixels->w), static_cast<float>(job.pixels->h));
  // Make room for a large picture: free the large ones that the last frame didn't show or, when loading in mid-frame,
  // those that this frame hasn't shown yet.
  if (entry.isLarge) ForgetUnseen(_isSynchronous ? 1 : 2);
  entry.region = !job.pixels ? Alone(job.yuv) : entry.isLarge ? Alone(job.pixels) : Place(job.pixels, _pictures);
  SDL_FreeSurface(std::exchange(job.pixels, nullptr));
  job.yuv = {};
  if (!entry.region.texture) return RetrySmaller(job);
  if (entry.isLarge) _large.push_back(&entry);
  entry.state = State::Ready;
}

// The GPU has no room for the picture. Tries again at half the size, because a blurred picture is better than none.
void Textures::RetrySmaller(Job& job) {
  if (!std::exchange(_wasRefused, true))
    log::Message("The graphics card rejected a picture, so it is shown at a lower resolution: " +
                 std::string(SDL_GetError()));
  constexpr int maxHalvings = 6;
  if (job.halvings >= maxHalvings) {
    *job.entry = {State::Missing};
  } else {
    ++job.halvings;
    job.mayBeYuv = false;
    Begin(std::move(job));
  }
}

void Textures::Work() {
  std::unique_lock lock(_mutex);
  while (true) {
    constexpr size_t maxPixelsAhead = 1'000'000;  // read but not uploaded yet, at four bytes each
    _wake.wait(lock, [this] { return _ending || (!_jobs.empty() && _pixelsDone < maxPixelsAhead); });
    if (_ending) return;
    Job job = std::move(_jobs.front());
    _jobs.pop_front();
    lock.unlock();
    Read(job);
    lock.lock();
    _pixelsDone += job.Pixels();
    _done.push_back(std::move(job));
  }
}

size_t Textures::Megabytes() const {
  size_t bytes = 0;
  const auto add = [&](SDL_Texture* texture) {
    Uint32 format = 0;
    int width = 0, height = 0;
    SDL_QueryTexture(texture, &format, nullptr, &width, &height);
    const size_t pixels = static_cast<size_t>(width) * static_cast<size_t>(height);
    bytes += format == SDL_PIXELFORMAT_IYUV ? pixels * 3 / 2 : pixels * 4;
  };
  for (const auto& [page, height] : _shared) add(page);
  for (const Entry* entry : _large) add(entry->region.texture);
  for (SDL_Texture* text : _longTexts) add(text);
  return bytes >> 20;
}

void Textures::Forget(Entry& entry) {
  if (entry.isLarge) {
    SDL_DestroyTexture(entry.region.texture);
    std::erase(_large, &entry);
  }
  entry = {};
}

void Textures::ForgetUnseen(unsigned frames) {
  for (Entry* entry : std::vector(_large)) {
    if (_frames - entry->lastSeen >= frames) Forget(*entry);
  }
}

void Textures::MakeRoom() {
  for (Known& known : _known) {
    for (const std::unique_ptr<Entry>& entry : known.entries) {
      if (!entry || entry->state == State::Loading) continue;
      if (!entry->isLarge || entry->lastSeen != _frames) Forget(*entry);
    }
  }
  Clear(_pictures);
  ClearTexts();
  fonts::Close();
  TrimMemory();
  _isNewScene = _lacks = true;
}

void Textures::BeginFrame() {
  ++_frames;
  if (!_lacks) _isNewScene = false;
  _lacks = _lacksLarge = false;
  constexpr unsigned maxFramesUnseen = 60, framesBetweenChecks = 15;
  if (_frames % framesBetweenChecks == 0) ForgetUnseen(maxFramesUnseen);
  if (_pictures.pages.empty()) AddPage(_pictures, WhiteSpot);
  // Uploading a few million pixels per frame causes no noticeable delay.
  for (size_t pixels = 0; pixels < 3'000'000;) {
    Job job;
    {
      const std::lock_guard lock(_mutex);
      if (_done.empty()) break;
      job = std::move(_done.front());
      _done.pop_front();
      _pixelsDone -= job.Pixels();
    }
    _wake.notify_one();
    pixels += job.Pixels();
    Finish(job);
  }
  // Texts change all the time. Once three pages are full, drop them all; those still on the screen are rendered again.
  if (_writing.pages.size() > 3) ClearTexts();
}

void Textures::ClearTexts() {
  _texts.clear();
  Clear(_writing);
  for (SDL_Texture* texture : std::exchange(_longTexts, {})) SDL_DestroyTexture(texture);
}

const Region* Textures::AddText(const std::string& key, SDL_Surface* pixels) {
  Region region;
  if (pixels) {
    for (int y = 0; y < pixels->h; ++y) Premultiply(Row(*pixels, y), pixels->w, false);
    const bool fits = FitsOnPage(static_cast<float>(pixels->w), static_cast<float>(pixels->h));
    region = fits ? Place(pixels, _writing) : Alone(pixels);
    if (!fits && region.texture) _longTexts.push_back(region.texture);
    SDL_FreeSurface(pixels);
  }
  return &(_texts[key] = region);
}

}  // namespace warfleet
