#include "engine/drawing/textures.h"

#include <SDL.h>

#include "engine/base/log.h"
#include "engine/base/memory.h"
#include "engine/drawing/text.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"

namespace warfleet {

// Around each picture its own edge is repeated, so that neighbours do not bleed into it and tiles join without a seam.
constexpr int Border = 1;
using SurfacePointer = std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)>;
constexpr int WhiteSpot = 4;  // in the upper left corner of every page
// What is larger has a texture of its own, which goes when the picture is not seen any more.
constexpr int MostPixelsOnPage = 400'000;
static bool FitsOnPage(float width, float height) {
  return width <= 2000 && height <= 1200 && width * height <= MostPixelsOnPage;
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
    // Each file is halved until the next smaller file takes over, the smallest one three times.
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

constexpr Uint32 Format = SDL_PIXELFORMAT_ABGR8888;  // as pictures lie in their files

// None when the graphics card refuses it: it may be too large, or memory is short.
static SDL_Texture* MakeTexture(SDL_Renderer& renderer, Uint32 format, int width, int height) {
  SDL_Texture* const texture = SDL_CreateTexture(&renderer, format, SDL_TEXTUREACCESS_STATIC, width, height);
  if (!texture) return nullptr;
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  SDL_SetTextureBlendMode(texture, Premultiplied());
  return texture;
}

// An empty page, but for its white spot.
std::vector<Textures::Space> Textures::AllOf(int height) {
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
  book.pages.push_back({texture, height, AllOf(height)});
  return true;
}

// The first page is written on again: a new one beside it would be the most that a change of scenes needs.
void Textures::Clear(Book& book) {
  while (book.pages.size() > 1) {
    _shared.erase(book.pages.back().texture);
    SDL_DestroyTexture(book.pages.back().texture);
    book.pages.pop_back();
  }
  for (Page& page : book.pages) page.free = AllOf(page.height);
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

// The pixels with their outermost rows and columns once more around them.
static SurfacePointer WithBorder(const SDL_Surface& pixels) {
  const int width = pixels.w + 2 * Border, height = pixels.h + 2 * Border;
  SurfacePointer all(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, Format), SDL_FreeSurface);
  if (!all) throw std::bad_alloc();
  for (int y = 0; y < height; ++y) {
    const int from = std::clamp(y - Border, 0, pixels.h - 1);
    const uint32_t* const row =
        reinterpret_cast<const uint32_t*>(static_cast<const char*>(pixels.pixels) + from * pixels.pitch);
    uint32_t* const to = reinterpret_cast<uint32_t*>(static_cast<char*>(all->pixels) + y * all->pitch);
    std::memcpy(to + Border, row, static_cast<size_t>(pixels.w) * 4);
    to[0] = row[0];
    to[width - 1] = row[pixels.w - 1];
  }
  return all;
}

// The highest place that is free, and the leftmost of these. What is free is known as the largest boxes that lie in it,
// which overlap.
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
      constexpr int useful = 8;
      if (rest.right - rest.left >= useful && rest.bottom - rest.top >= useful) rests.push_back(rest);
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

Region Textures::Alone(const Film& film) {
  ++_changes;
  SDL_Texture* const texture = MakeTexture(_renderer, SDL_PIXELFORMAT_IYUV, film.width, film.height);
  if (!texture) return {};
  SDL_UpdateYUVTexture(texture, nullptr, film.light.data(), film.width, film.blue.data(), (film.width + 1) / 2,
                       film.red.data(), (film.width + 1) / 2);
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
  job.mayBeFilm = entry.isLarge && !asSilhouette && size.halvings == 0;
  Begin(std::move(job));
}

size_t Textures::Job::Pixels() const {
  return pixels ? static_cast<size_t>(pixels->w) * static_cast<size_t>(pixels->h) : film.light.size();
}

void Textures::Begin(Job job) {
  if (_waits) {
    Read(job);
    return Finish(job);
  }
  {
    const std::lock_guard lock(_mutex);
    _jobs.push_back(std::move(job));
  }
  _wake.notify_one();
}

// Colours are multiplied with their alpha once, here: light and paint can then be drawn in the same go.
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
  if (job.mayBeFilm && file.IsOpaque()) {
    job.film = Film::Of(file);
    return;
  }
  // Each pixel is the mean of a square of the file's.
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
  if (!job.pixels && job.film.IsEmpty()) {
    log::Warning("The picture " + job.file + " cannot be read.");
    entry = {State::Missing};
    return;
  }
  entry.isLarge = !job.pixels || !FitsOnPage(static_cast<float>(job.pixels->w), static_cast<float>(job.pixels->h));
  // What comes takes the place of what the last frame did not show; in the midst of a frame, of what this one has not
  // shown yet.
  if (entry.isLarge) ForgetUnseen(_waits ? 1 : 2);
  entry.region = !job.pixels ? Alone(job.film) : entry.isLarge ? Alone(job.pixels) : Place(job.pixels, _pictures);
  SDL_FreeSurface(std::exchange(job.pixels, nullptr));
  job.film = {};
  if (!entry.region.texture) return TakeSmaller(job);
  if (entry.isLarge) _large.push_back(&entry);
  entry.state = State::Ready;
}

// The graphics card has no room for a picture: a blurred one is better than none.
void Textures::TakeSmaller(Job& job) {
  if (!std::exchange(_wasRefused, true))
    log::Message("The graphics card refuses a picture, which is shown smaller: " + std::string(SDL_GetError()));
  constexpr int most = 6;
  if (job.halvings >= most) {
    *job.entry = {State::Missing};
  } else {
    ++job.halvings;
    job.mayBeFilm = false;
    Begin(std::move(job));
  }
}

void Textures::Work() {
  std::unique_lock lock(_mutex);
  while (true) {
    constexpr size_t most = 1'000'000;  // read ahead of the frames that take them: each is four bytes
    _wake.wait(lock, [this] { return _ending || (!_jobs.empty() && _pixelsDone < most); });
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
  GiveMemoryBack();
  _isNewScene = _lacks = true;
}

void Textures::BeginFrame() {
  ++_frames;
  if (!_lacks) _isNewScene = false;
  _lacks = _lacksLarge = false;
  constexpr unsigned longAgo = 60, oftenEnough = 15;
  if (_frames % oftenEnough == 0) ForgetUnseen(longAgo);
  if (_pictures.pages.empty()) AddPage(_pictures, WhiteSpot);
  // A few million pixels a frame reach the graphics card without being noticed.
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
  // Texts come and go: when three pages are full, those still on show are made again.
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
