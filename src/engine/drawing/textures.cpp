#include "engine/drawing/textures.h"

#include <SDL.h>

#include "engine/base/log.h"
#include "engine/base/memory.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"

namespace warfleet {

// Pixels around each picture that repeat its edge, so that neighbours don't bleed into it and tiles join seamlessly.
constexpr int Border = 1;
constexpr int WhiteSpot = 4;  // side of the white square in the upper left corner of every page
// Larger pictures get their own texture, which is freed when they are no longer seen.
constexpr int MaxPixelsOnPage = 400'000;
static bool FitsOnPage(float width, float height) {
  constexpr float maxWidth = 2000, maxHeight = 1200;
  return width <= maxWidth && height <= maxHeight && width * height <= MaxPixelsOnPage;
}

int Textures::LookOf(const Picture& picture, std::string_view look) {
  if (picture.looks.empty()) return -1;
  for (size_t i = 0; i < picture.looks.size(); ++i) {
    if (picture.looks[i] == look) return static_cast<int>(i);
  }
  return 0;
}

int Textures::LampsOf(const Picture& picture, std::string_view look) {
  if (look == "blueprint") return -1;  // it shows no lamps
  constexpr std::string_view suffix = "-lamps";
  int firstLamps = -1;  // used for looks without lamps of their own, because most looks differ only in paint
  for (size_t i = 0; i < picture.looks.size(); ++i) {
    const std::string_view name = picture.looks[i];
    if (!name.ends_with(suffix)) continue;
    if (name.substr(0, name.size() - suffix.size()) == look) return static_cast<int>(i);
    if (firstLamps < 0) firstLamps = static_cast<int>(i);
  }
  return firstLamps;
}

// Returns the largest scale below this one, or 0 if there is none.
static float NextSmaller(const std::vector<float>& scales, float scale) {
  float next = 0;
  for (const float other : scales) {
    if (other < scale) next = std::max(next, other);
  }
  return next;
}

// Files with 48 and 12 pixels per metre give the sizes 48, 24, 12, 6, 3 and 1.5: each file is halved until the next
// smaller file takes over, and the smallest file is halved three times.
std::vector<Textures::Size> Textures::SizesOf(const std::vector<float>& scales) {
  constexpr int maxHalvings = 3;
  constexpr float minRatio = 1.2f;  // of two neighbouring sizes
  std::vector<Size> sizes;
  for (size_t i = 0; i < scales.size(); ++i) {
    float scale = scales[i];
    const float coveredByNext = NextSmaller(scales, scale) * minRatio;  // 0 for the smallest file
    for (int halvings = 0; halvings <= maxHalvings && scale > coveredByNext; ++halvings) {
      sizes.push_back({scale, static_cast<int>(i), halvings});
      scale /= 2;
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
    const MutexLock lock(_mutex);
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

// Plain areas are drawn with this corner of a page, which saves a change of texture.
static void WhitenCorner(SDL_Texture* page) {
  const std::vector<uint32_t> white(WhiteSpot * WhiteSpot, 0xffffffff);
  const SDL_Rect corner{0, 0, WhiteSpot, WhiteSpot};
  SDL_UpdateTexture(page, &corner, white.data(), WhiteSpot * 4);
}

// While the GPU has no room for the page, halves its height, down to `minHeight`. Returns false if no page was added.
bool Textures::AddPage(Book& book, int minHeight) {
  const size_t page = book.pages.size();
  const int usualHeight = page < book.heights.size() ? book.heights[page] : book.heights.back();
  int height = std::max(minHeight, usualHeight);
  SDL_Texture* texture = MakeTexture(_renderer, Format, PageWidth, height);
  while (!texture && height / 2 >= minHeight) {
    height /= 2;
    texture = MakeTexture(_renderer, Format, PageWidth, height);
  }
  if (!texture) return false;

  WhitenCorner(texture);
  _shared.emplace(texture, height);
  book.pages.push_back({texture, height, EmptyPageSpace(height)});
  return true;
}

// Empties a book, but keeps its first page, because replacing it would raise the peak memory use of a scene change.
void Textures::Clear(Book& book) {
  while (book.pages.size() > 1) {
    _shared.erase(book.pages.back().texture);
    SDL_DestroyTexture(book.pages.back().texture);
    book.pages.pop_back();
  }
  for (Page& page : book.pages) page.free = EmptyPageSpace(page.height);
}

Region Textures::White(SDL_Texture* beside) const {
  auto page = _shared.find(beside);
  if (page == _shared.end() && !_pictures.pages.empty()) page = _shared.find(_pictures.pages[0].texture);
  if (page == _shared.end()) return {};
  const auto& [texture, height] = *page;
  const float x = 0.5f * WhiteSpot / PageWidth;
  const float y = 0.5f * WhiteSpot / static_cast<float>(height);
  return {texture, x, y, x, y};
}

static uint32_t* Row(const SDL_Surface& pixels, int y) {
  return reinterpret_cast<uint32_t*>(static_cast<char*>(pixels.pixels) + y * pixels.pitch);
}

// Returns a copy of the pixels with a border that repeats their outermost rows and columns.
static SurfacePointer WithBorder(const SDL_Surface& pixels) {
  const int width = pixels.w + 2 * Border, height = pixels.h + 2 * Border;
  SurfacePointer bordered(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, Format), SDL_FreeSurface);
  if (!bordered) throw std::bad_alloc();
  for (int y = 0; y < height; ++y) {
    const uint32_t* const from = Row(pixels, std::clamp(y - Border, 0, pixels.h - 1));
    uint32_t* const to = Row(*bordered, y);
    std::fill_n(to, Border, from[0]);
    std::copy_n(from, pixels.w, to + Border);
    std::fill_n(to + Border + pixels.w, Border, from[pixels.w - 1]);
  }
  return bordered;
}

bool Textures::Space::Overlaps(const Space& other) const {
  return left < other.right && right > other.left && top < other.bottom && bottom > other.top;
}

bool Textures::Space::Contains(const Space& other) const {
  return left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
}

// Takes the topmost free place that is large enough; if there are several at that height, the leftmost.
std::optional<Textures::Space> Textures::TakePlace(Page& page, int width, int height) {
  const Space* best = nullptr;
  for (const Space& free : page.free) {
    if (free.right - free.left < width || free.bottom - free.top < height) continue;
    if (!best || std::tie(free.top, free.left) < std::tie(best->top, best->left)) best = &free;
  }
  if (!best) return std::nullopt;
  const Space taken{best->left, best->top, best->left + width, best->top + height};
  CutOut(taken, page.free);
  return taken;
}

// The free space is kept as a list of the largest possible rectangles, which may overlap.
void Textures::CutOut(const Space& taken, std::vector<Space>& free) {
  constexpr int minSide = 8;
  std::vector<Space> rests;
  for (const Space& space : free) {
    if (!space.Overlaps(taken)) continue;
    const Space onLeft{space.left, space.top, taken.left, space.bottom};
    const Space above{space.left, space.top, space.right, taken.top};
    const Space onRight{taken.right, space.top, space.right, space.bottom};
    const Space below{space.left, taken.bottom, space.right, space.bottom};
    for (const Space& rest : {onLeft, above, onRight, below}) {
      if (rest.right - rest.left >= minSide && rest.bottom - rest.top >= minSide) rests.push_back(rest);
    }
  }
  std::erase_if(free, [&](const Space& space) { return space.Overlaps(taken); });

  // Keep only rectangles that aren't part of another one.
  for (const Space& rest : rests) {
    if (std::ranges::any_of(free, [&](const Space& space) { return space.Contains(rest); })) continue;
    std::erase_if(free, [&](const Space& space) { return rest.Contains(space); });
    free.push_back(rest);
  }
}

Region Textures::Place(SDL_Surface* pixels, Book& book) {
  ++_changes;
  const int width = pixels->w + 2 * Border, height = pixels->h + 2 * Border;
  for (Page& page : book.pages) {
    if (const std::optional<Space> place = TakePlace(page, width, height)) return Upload(*pixels, page, *place);
  }

  const int minPageHeight = WhiteSpot + height;  // callers check that the picture fits on a page
  if (!AddPage(book, minPageHeight)) return {};
  Page& page = book.pages.back();
  return Upload(*pixels, page, TakePlace(page, width, height).value());
}

Region Textures::Upload(const SDL_Surface& pixels, const Page& page, const Space& place) {
  const SurfacePointer bordered = WithBorder(pixels);
  const SDL_Rect area{place.left, place.top, bordered->w, bordered->h};
  SDL_UpdateTexture(page.texture, &area, bordered->pixels, bordered->pitch);
  const float across = 1.0f / PageWidth, down = 1.0f / static_cast<float>(page.height);
  return {page.texture, (place.left + Border) * across, (place.top + Border) * down, (place.right - Border) * across,
          (place.bottom - Border) * down};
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
  const int colourWidth = (yuv.width + 1) / 2;
  SDL_UpdateYUVTexture(texture, nullptr, yuv.light.data(), yuv.width, yuv.blue.data(), colourWidth, yuv.red.data(),
                       colourWidth);
  return {texture, 0, 0, 1, 1};
}

// Returns a look's row in a picture's entries. Each look, from -1 (none) on, has a second row for its silhouette.
static size_t RowOf(int look, bool asSilhouette) { return (static_cast<size_t>(look) + 1) * 2 + asSilhouette; }

Textures::Known& Textures::Of(const Picture& picture) {
  const size_t number = static_cast<size_t>(picture.number);
  constexpr size_t room = 64;  // for further pictures
  if (number >= _known.size()) _known.resize(number + room);
  Known& known = _known[number];
  if (known.sizes.empty()) {
    constexpr float usualPixelsPerMetre = 24;
    known.sizes = SizesOf(picture.scales.empty() ? std::vector{usualPixelsPerMetre} : picture.scales);
    const size_t looks = 1 + picture.looks.size();         // one more, for -1 (none); see RowOf()
    known.entries.resize(2 * looks * known.sizes.size());  // each look also as a silhouette
  }
  return known;
}

// Requests the picture if it hasn't been needed before, and records that it is on the screen.
const Region* Textures::Find(const Picture& picture, int look, float pixelsPerMetre, bool asSilhouette) {
  if (picture.isStandIn) return nullptr;
  Known& known = Of(picture);
  const size_t sizes = known.sizes.size();
  const std::span row = std::span(known.entries).subspan(RowOf(look, asSilhouette) * sizes, sizes);
  const size_t wanted = Choose(known.sizes, pixelsPerMetre);

  std::unique_ptr<Entry>& entry = row[wanted];
  if (!entry) entry = std::make_unique<Entry>();
  if (entry->state == State::Unknown) Request(*entry, picture, look, known.sizes[wanted], asSilhouette);
  entry->lastSeen = _frames;
  if (entry->state == State::Ready) return &entry->region;

  if (Entry* const stopgap = NearestReady(row, wanted)) {
    stopgap->lastSeen = _frames;
    return &stopgap->region;
  }
  if (entry->state == State::Missing) return nullptr;  // it can't be loaded, so there is nothing to wait for
  _lacksPictures = true;
  if (entry->isLarge && !asSilhouette) _lacksLargePictures = true;
  return nullptr;
}

// Returns the ready entry whose size is closest to the wanted one, or null. Prefers the larger of two that are equally
// close.
Textures::Entry* Textures::NearestReady(std::span<const std::unique_ptr<Entry>> sizes, size_t wanted) {
  const auto isReady = [&](size_t i) { return sizes[i] && sizes[i]->state == State::Ready; };
  for (size_t distance = 1; distance < sizes.size(); ++distance) {
    if (distance <= wanted && isReady(wanted - distance)) return sizes[wanted - distance].get();
    if (wanted + distance < sizes.size() && isReady(wanted + distance)) return sizes[wanted + distance].get();
  }
  return nullptr;
}

void Textures::Request(Entry& entry, const Picture& picture, int look, const Size& size, bool asSilhouette) {
  const Vector2 sizeInPixels = picture.box.Size() * size.pixelsPerMetre;
  entry.state = State::Loading;
  entry.isLarge = !FitsOnPage(sizeInPixels.x, sizeInPixels.y);

  const std::string suffix = look < 0 ? "" : "." + picture.looks[static_cast<size_t>(look)];
  const std::string file = picture.name + suffix + "@" + std::to_string(size.file) + ".png";
  Begin({.entry = &entry,
         .file = files::Content() + "/pictures/" + file,
         .halvings = size.halvings,
         .asSilhouette = asSilhouette,
         // Pictures that share a page, are recoloured or are halved need RGB.
         .mayBeYuv = entry.isLarge && !asSilhouette && size.halvings == 0});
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
    const MutexLock lock(_mutex);
    _jobs.push_back(std::move(job));
  }
  _wake.notify_one();
}

// Multiplies colours by their alpha, so that glows and ordinary pictures can share a draw call.
static void Premultiply(uint32_t* row, int width) {
  for (int x = 0; x < width; ++x) {
    const uint32_t colour = row[x], alpha = colour >> 24;
    const auto channel = [&](int shift) {
      const uint32_t value = (colour >> shift) & 255;
      return ((value * alpha + 127) / 255) << shift;
    };
    if (alpha != 255) row[x] = alpha << 24 | channel(16) | channel(8) | channel(0);
  }
}

// Makes all pixels white, multiplied by their alpha. Faint areas, like the blur of a propeller, don't belong to the
// shape.
static void Whiten(uint32_t* row, int width) {
  constexpr uint32_t inAllChannels = 0x01010101, faintest = 105, opaque = 255;
  for (int x = 0; x < width; ++x) {
    const uint32_t alpha = std::max(row[x] >> 24, faintest);
    row[x] = (alpha - faintest) * opaque / (opaque - faintest) * inAllChannels;
  }
}

using Convert = void (*)(uint32_t* row, int width);

// Reads the picture at its full size. Returns false if the file is damaged.
static bool ReadFull(PictureFile& file, SDL_Surface& pixels, Convert convert) {
  for (int y = 0; y < pixels.h; ++y) {
    uint32_t* const row = Row(pixels, y);
    if (!file.Read(row)) return false;
    convert(row, pixels.w);
  }
  return true;
}

using ChannelSums = std::array<uint32_t, 4>;  // red, green, blue and alpha, each added up over several pixels

// Adds each pixel of a row to the sums of its square. If the row is narrower than a square, repeats its last pixel.
static void AddRow(const std::vector<uint32_t>& row, size_t side, std::vector<ChannelSums>& squares) {
  size_t x = 0;
  for (ChannelSums& sums : squares) {
    for (const size_t end = x + side; x < end; ++x) {
      const uint32_t pixel = row[std::min(x, row.size() - 1)];
      for (size_t channel = 0; channel < sums.size(); ++channel) sums[channel] += pixel >> 8 * channel & 255;
    }
  }
}

// Reads the picture at a fraction of its size, as the means of squares of pixels. Returns false if the file is damaged.
static bool ReadReduced(PictureFile& file, SDL_Surface& pixels, int halvings, Convert convert) {
  const int side = 1 << halvings;                                // of the square, in pixels
  const int shift = 2 * halvings;                                // divides by the number of pixels in the square
  const uint32_t half = static_cast<uint32_t>(side * side / 2);  // added to each sum, to round the mean
  std::vector<uint32_t> row(static_cast<size_t>(file.Width()));
  std::vector<ChannelSums> squares;
  int rowsRead = 0;
  for (int y = 0; y < pixels.h; ++y) {
    squares.assign(static_cast<size_t>(pixels.w), {half, half, half, half});
    for (int i = 0; i < side; ++i) {
      if (rowsRead < file.Height()) {  // a picture lower than the square repeats its last row
        if (!file.Read(row.data())) return false;
        convert(row.data(), file.Width());
        ++rowsRead;
      }
      AddRow(row, static_cast<size_t>(side), squares);
    }

    std::ranges::transform(squares, Row(pixels, y), [shift](const ChannelSums& sums) {
      const auto mean = [&](size_t channel) { return sums[channel] >> shift; };
      return mean(0) | mean(1) << 8 | mean(2) << 16 | mean(3) << 24;
    });
  }
  return true;
}

void Textures::Read(Job& job) {
  PictureFile file(job.file);
  if (file.Width() == 0) return;  // the file can't be read
  if (job.mayBeYuv && file.IsOpaque()) {
    job.yuv = YuvPicture::Of(file);
    return;
  }
  const int step = 1 << job.halvings;
  const int width = std::max(1, file.Width() / step);
  const int height = std::max(1, file.Height() / step);
  SurfacePointer pixels(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, Format), SDL_FreeSurface);
  if (!pixels) return;
  const Convert convert = job.asSilhouette ? Whiten : Premultiply;
  const bool isRead =
      job.halvings == 0 ? ReadFull(file, *pixels, convert) : ReadReduced(file, *pixels, job.halvings, convert);
  if (isRead) job.pixels = pixels.release();
}

void Textures::Finish(Job& job) {
  Entry& entry = *job.entry;
  const bool isYuv = !job.yuv.IsEmpty();
  if (!job.pixels && !isYuv) {
    log::Warning("The picture " + job.file + " cannot be read.");
    entry = {State::Missing};
    return;
  }

  entry.isLarge = isYuv || !FitsOnPage(static_cast<float>(job.pixels->w), static_cast<float>(job.pixels->h));
  entry.region = entry.isLarge ? UploadLarge(job) : Place(job.pixels, _pictures);
  SDL_FreeSurface(std::exchange(job.pixels, nullptr));
  job.yuv = {};
  if (!entry.region.texture) return RetrySmaller(job);

  if (entry.isLarge) _large.push_back(&entry);
  entry.state = State::Ready;
}

// Makes room by freeing large pictures that have left the screen. Uploads usually happen at the start of a frame, when
// the visible pictures were last seen in the previous frame. Synchronous loading uploads while a frame is being drawn.
Region Textures::UploadLarge(const Job& job) {
  const unsigned framesUnseen = _isSynchronous ? 1 : 2;
  ForgetUnseen(framesUnseen);
  return job.pixels ? Alone(job.pixels) : Alone(job.yuv);
}

// The GPU has no room for the picture. Tries again at half the size, because a blurred picture is better than none.
void Textures::RetrySmaller(Job& job) {
  if (!_wasRefused) {
    log::Message("The graphics card rejected a picture, so it is shown at a lower resolution: " +
                 std::string(SDL_GetError()));
  }
  _wasRefused = true;

  constexpr int maxHalvings = 6;
  if (job.halvings >= maxHalvings) {
    *job.entry = {State::Missing};
  } else {
    ++job.halvings;
    job.mayBeYuv = false;  // only RGB can be halved
    Begin(std::move(job));
  }
}

void Textures::Work() {
  constexpr size_t maxPixelsAhead = 1'000'000;  // read but not uploaded yet, at four bytes each
  MutexLock lock(_mutex);
  while (true) {
    _wake.wait(lock.ForWaiting(),
               [this]() REQUIRES(_mutex) { return _ending || (!_jobs.empty() && _pixelsDone < maxPixelsAhead); });
    if (_ending) return;

    Job job = std::move(_jobs.front());
    _jobs.pop_front();
    lock.Unlock();
    Read(job);
    lock.Lock();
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

void Textures::BeginScene() {
  for (Known& known : _known) {
    for (const std::unique_ptr<Entry>& entry : known.entries) {
      if (!entry || entry->state == State::Loading) continue;
      const bool isOnScreen = entry->lastSeen == _frames;
      const bool mayStay = entry->isLarge && isOnScreen;  // small ones share pages, which are cleared below
      if (!mayStay) Forget(*entry);
    }
  }
  Clear(_pictures);
  ClearTexts();
  fonts::Close();
  TrimMemory();
  _isNewScene = true;
  _lacksPictures = true;
}

std::optional<Textures::Job> Textures::TakeLoadedPicture() {
  const MutexLock lock(_mutex);
  if (_done.empty()) return std::nullopt;
  Job job = std::move(_done.front());
  _done.pop_front();
  _pixelsDone -= job.Pixels();
  return job;
}

void Textures::BeginFrame() {
  ++_frames;
  if (!_lacksPictures) _isNewScene = false;  // the last frame showed everything that the scene needs
  _lacksPictures = _lacksLargePictures = false;

  constexpr unsigned maxFramesUnseen = 60, framesBetweenChecks = 15;
  if (_frames % framesBetweenChecks == 0) ForgetUnseen(maxFramesUnseen);
  if (_pictures.pages.empty()) AddPage(_pictures, WhiteSpot);  // plain areas need its white spot
  UploadLoadedPictures();

  // Texts change all the time. Once three pages are full, drop all texts; visible ones are rendered again.
  constexpr size_t maxPagesOfText = 3;
  if (_writing.pages.size() > maxPagesOfText) ClearTexts();
}

void Textures::UploadLoadedPictures() {
  constexpr size_t maxPixelsPerFrame = 3'000'000;  // uploading them causes no noticeable delay
  size_t pixels = 0;
  while (pixels < maxPixelsPerFrame) {
    std::optional<Job> job = TakeLoadedPicture();
    if (!job) break;
    _wake.notify_one();  // readers pause while too many pixels wait here
    pixels += job->Pixels();
    Finish(*job);
  }
}

void Textures::ClearTexts() {
  _texts.clear();
  Clear(_writing);
  for (SDL_Texture* texture : std::exchange(_longTexts, {})) SDL_DestroyTexture(texture);
}

const Region* Textures::AddText(const std::string& key, SurfacePointer pixels) {
  Region& region = _texts[key];
  if (!pixels) return &region;  // a blank text

  for (int y = 0; y < pixels->h; ++y) Premultiply(Row(*pixels, y), pixels->w);
  const bool fits = FitsOnPage(static_cast<float>(pixels->w), static_cast<float>(pixels->h));
  region = fits ? Place(pixels.get(), _writing) : Alone(pixels.get());
  if (!fits && region.texture) _longTexts.push_back(region.texture);  // freed by ClearTexts()
  return &region;
}

}  // namespace warfleet
