/*
 * Loads pictures in the background and keeps them as textures, the small ones packed together on
 * shared pages. Find looks for a picture in the size wanted and requests it if it is unknown;
 * reader threads turn the file into pixels, and BeginFrame hands these to Finish, which puts them
 * on the graphics card. Only the two job queues and the ending flag are shared with the readers,
 * under the mutex; textures and entries belong to the thread that draws. Written texts have a book
 * of pages of their own, and views are textures that can be drawn into.
 */
#include "engine/textures.h"

#include <SDL.h>
#include <SDL_image.h>

#include "engine/files.h"
#include "engine/log.h"
#include "engine/picture.h"

namespace warfleet {

// Around each picture its own edge is repeated, so that neighbours do not bleed into it and tiles join without a seam.
constexpr int Border = 1;
constexpr int WhiteSpot = 4;  // in the upper left corner of every page
// What is larger has a texture of its own, which goes when the picture is not seen any more.
constexpr int MostPixelsOnPage = 400'000;
// Both the sides and the area are limited: 2000 x 200 is just within the area, 700 x 600 is not.
static bool FitsOnPage(float width, float height) {
  return width <= 2000 && height <= 1200 && width * height <= MostPixelsOnPage;
}

// An unknown look falls back to the first one; -1 means that the picture has no looks at all.
int Textures::LookOf(const Picture& picture, std::string_view look) {
  if (picture.looks.empty()) return -1;
  for (size_t i = 0; i < picture.looks.size(); ++i) {
    if (picture.looks[i] == look) return static_cast<int>(i);
  }
  return 0;
}

// Prefers the lamps made for this look, such as "red-lamps" for "red", and otherwise takes the
// first lamps in the list. The result is -1 if there are none, and for the blueprint even if there
// are some.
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

// Lists the sizes that can be had from the files, largest first, as Choose and Find expect. Scales
// of 100 and 40 give 100, 50, 40, 20, 10 and 5.
std::vector<Textures::Size> Textures::SizesOf(const std::vector<float>& scales) {
  std::vector<Size> sizes;
  for (size_t i = 0; i < scales.size(); ++i) {
    // Each file is halved until the next smaller file takes over, the smallest one three times.
    float below = 0;
    for (const float other : scales) {
      if (other < scales[i]) below = std::max(below, other);
    }
    float scale = scales[i];
    // A halved size within a fifth of the next smaller file is left out, since that file serves as
    // well: above a file of 40, halving ends at 48. For the smallest file `below` is 0, so only
    // the count ends it.
    for (int halvings = 0; halvings < 4 && scale > below * 1.2f; ++halvings, scale /= 2) {
      sizes.push_back({scale, static_cast<int>(i), halvings});
    }
  }
  std::sort(sizes.begin(), sizes.end(),
            [](const Size& a, const Size& b) { return a.pixelsPerMetre > b.pixelsPerMetre; });
  return sizes;
}

// Goes from the smallest size upwards and takes the first that is sharp enough. For 45 pixels per
// metre 38.25 will do, so 40 is chosen before 50. If even the largest is too small, it is taken
// nevertheless.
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
    // The flag is set under the mutex, or a reader could miss the wake-up between its check and
    // its wait, and join would never return.
    const std::lock_guard lock(_mutex);
    _ending = true;
  }
  _wake.notify_all();
  for (std::thread& reader : _readers) reader.join();
  // The readers have ended, so no lock is needed. A picture that was being read at the end has
  // arrived here too; jobs still waiting in the other queue have no pixels to free.
  for (Job& job : _done) SDL_FreeSurface(job.pixels);
  Clear(_pictures);
  ClearTexts();
  for (const Entry* entry : _large) SDL_DestroyTexture(entry->region.texture);
  for (const auto& [name, texture] : _views) SDL_DestroyTexture(texture);
}

// Colours already contain their alpha, so the result is source + target * (1 - alpha). A pixel
// with colour but no alpha therefore adds light.
static SDL_BlendMode Premultiplied() {
  static const SDL_BlendMode mode =
      SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD,
                                 SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD);
  return mode;
}

static SDL_Texture* MakeTexture(SDL_Renderer& renderer, int access, int width, int height) {
  SDL_Texture* const texture = SDL_CreateTexture(&renderer, SDL_PIXELFORMAT_ARGB8888, access, width, height);
  if (!texture) throw std::runtime_error(std::string("cannot make a texture: ") + SDL_GetError());
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);
  SDL_SetTextureBlendMode(texture, Premultiplied());
  return texture;
}

void Textures::AddPage(Book& book, int least) {
  // The page's number selects its height, and pages beyond the list take the last height in it.
  // `least` can make a page higher, so that what is to be placed fits.
  const int height = std::max(least, book.heights[std::min(book.pages.size(), book.heights.size() - 1)]);
  Page page{MakeTexture(_renderer, SDL_TEXTUREACCESS_STATIC, PageWidth, height), height};
  // Keeps the pictures of the first strip below the white spot.
  page.used[0] = WhiteSpot;
  const std::vector<uint32_t> white(WhiteSpot * WhiteSpot, 0xffffffff);
  const SDL_Rect corner{0, 0, WhiteSpot, WhiteSpot};
  SDL_UpdateTexture(page.texture, &corner, white.data(), WhiteSpot * 4);
  _shared.emplace(page.texture, height);
  book.pages.push_back(page);
}

// The texture is not entered in _shared, so the caller must note it down to have it destroyed:
// Finish does so in _large, AddText in _longTexts.
Region Textures::Alone(SDL_Surface* pixels) {
  ++_changes;
  SDL_Texture* const texture = MakeTexture(_renderer, SDL_TEXTUREACCESS_STATIC, pixels->w, pixels->h);
  SDL_UpdateTexture(texture, nullptr, pixels->pixels, pixels->pitch);
  return {texture, 0, 0, 1, 1};
}

// Regions on these pages become invalid. Whoever calls this must also drop the entries or texts
// that refer to them.
void Textures::Clear(Book& book) {
  for (const Page& page : book.pages) {
    _shared.erase(page.texture);
    SDL_DestroyTexture(page.texture);
  }
  book.pages.clear();
}

// Plain areas can be drawn with the same texture as their neighbour if that is a page; otherwise
// the first page serves. Without any page the texture is null.
Region Textures::White(SDL_Texture* beside) const {
  SDL_Texture* const texture = _shared.contains(beside)  ? beside
                               : _pictures.pages.empty() ? nullptr
                                                         : _pictures.pages[0].texture;
  const auto page = _shared.find(texture);
  // Both corners of the region are the same point, in the middle of the spot, so that smoothing
  // does not reach the pixels beside it. On a page 1024 high it lies 2/1024 down.
  const float middle = 0.5f * WhiteSpot / PageWidth,
              down = 0.5f * WhiteSpot / static_cast<float>(page == _shared.end() ? PageWidth : page->second);
  return {texture, middle, down, middle, down};
}

// The pixels with their outermost rows and columns once more around them.
static std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> WithBorder(const SDL_Surface& pixels) {
  const int width = pixels.w + 2 * Border, height = pixels.h + 2 * Border;
  std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> all(
      SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_ARGB8888), SDL_FreeSurface);
  if (!all) throw std::bad_alloc();
  for (int y = 0; y < height; ++y) {
    // Of a picture with 10 rows, the 12 rows of the copy come from 0, 0, 1, 2 and so on to 8, 9,
    // 9.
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

// Pictures lie below each other like bricks: the next one goes where it comes to lie highest.
std::optional<Vector2> Textures::FindPlace(Page& page, int width, int height) {
  // page.used holds, for each strip, how far down it is filled. The width is rounded up to whole
  // strips.
  const size_t strips = static_cast<size_t>((width + Strip - 1) / Strip);
  size_t best = 0;
  int top = page.height;
  for (size_t first = 0; first + strips <= page.used.size(); ++first) {
    // The picture must lie below the lowest end among the strips it covers; gaps above it are
    // lost. On a tie the leftmost place wins.
    const int lowest = *std::max_element(&page.used[first], &page.used[first] + strips);
    if (lowest < top) top = lowest, best = first;
  }
  // Must come before the strips are marked, so that a page without room stays as it was.
  if (top + height > page.height) return std::nullopt;
  std::fill_n(&page.used[best], strips, top + height);
  return Vector2{static_cast<float>(best * Strip), static_cast<float>(top)};
}

Region Textures::Place(SDL_Surface* pixels, Book& book) {
  ++_changes;
  const int width = pixels->w + 2 * Border, height = pixels->h + 2 * Border;
  for (size_t i = 0;; ++i) {
    // A new page is high enough for the spot and the picture, so the search ends there at the
    // latest, provided that the picture with its border is no wider than a page.
    if (i == book.pages.size()) AddPage(book, WhiteSpot + height);
    Page& page = book.pages[i];
    const std::optional<Vector2> found = FindPlace(page, width, height);
    if (!found) continue;
    const SDL_Rect place{static_cast<int>(found->x), static_cast<int>(found->y), width, height};
    const auto bordered = WithBorder(*pixels);
    SDL_UpdateTexture(page.texture, &place, bordered->pixels, bordered->pitch);
    const float across = 1.0f / PageWidth, down = 1.0f / static_cast<float>(page.height);
    // The region leaves out the border. A picture 10 wide, placed at 0, reaches from pixel 1 to
    // pixel 11.
    return {page.texture, (place.x + Border) * across, (place.y + Border) * down,
            (place.x + Border + pixels->w) * across, (place.y + Border + pixels->h) * down};
  }
}

Textures::Known& Textures::Of(const Picture& picture) {
  const size_t number = static_cast<size_t>(picture.number);
  // Growing in larger steps makes this rare. Entries are held by pointer, so those that jobs and
  // _large point to stay where they are.
  if (number >= _known.size()) _known.resize(number + 64);
  Known& known = _known[number];
  if (known.sizes.empty()) {
    known.sizes = SizesOf(picture.scales.empty() ? std::vector<float>{24} : picture.scales);
    // Look -1, the picture without a look, comes first, hence the 1 added. Each look has its sizes
    // twice, plain and as a silhouette.
    known.entries.resize((picture.looks.size() + 1) * 2 * known.sizes.size());
  }
  return known;
}

// Returns the wanted size, or the nearest one at hand while it is not ready, or null. The region
// is only valid until its entry is forgotten.
const Region* Textures::Find(const Picture& picture, int look, float pixelsPerMetre, bool asSilhouette) {
  if (picture.isStandIn || picture.isView) return nullptr;
  Known& known = Of(picture);
  const size_t count = known.sizes.size();
  // With 6 sizes, the silhouettes of look 0 begin at (1 * 2 + 1) * 6 = 18.
  const size_t first = ((static_cast<size_t>(look) + 1) * 2 + asSilhouette) * count;
  const size_t wanted = Choose(known.sizes, pixelsPerMetre);
  std::unique_ptr<Entry>& entry = known.entries[first + wanted];
  if (!entry) entry = std::make_unique<Entry>();
  if (entry->state == State::Unknown) Request(*entry, picture, look, known.sizes[wanted], asSilhouette);
  entry->lastSeen = _frames;
  if (entry->state == State::Ready) return &entry->region;
  for (size_t distance = 1; distance < count; ++distance) {
    // At equal distance the larger size comes first, as it has the lower index. Below zero the
    // subtraction wraps to a huge number, which the next check rejects.
    for (const size_t other : {wanted - distance, wanted + distance}) {
      if (other >= count) continue;
      const std::unique_ptr<Entry>& stopgap = known.entries[first + other];
      if (!stopgap || stopgap->state != State::Ready) continue;
      // Marked as seen, or a large stopgap could be destroyed while it still stands in for the
      // wanted size.
      stopgap->lastSeen = _frames;
      return &stopgap->region;
    }
  }
  // Only what is still on its way counts as lacking; a missing file would otherwise be lacking for
  // good.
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
  // An estimate, so that Find can tell already during loading whether something large is lacking.
  // Finish decides by the actual pixels.
  entry.isLarge = !FitsOnPage(measures.x, measures.y);
  // Read at once by the calling thread, so the entry is ready or missing on return.
  if (_waits) {
    job.pixels = Read(job);
    Finish(job);
    return;
  }
  {
    const std::lock_guard lock(_mutex);
    _jobs.push_back(std::move(job));
  }
  _wake.notify_one();
}

// Half as wide and high; each pixel is the mean of four.
static SDL_Surface* Halved(SDL_Surface* from) {
  // Frees the surface it is given. With an odd width the last column is dropped, 5 becoming 2; a
  // width of 1 stays 1 and its pixel is counted twice.
  SDL_Surface* const to = SDL_CreateRGBSurfaceWithFormat(0, std::max(1, from->w / 2), std::max(1, from->h / 2), 32,
                                                         SDL_PIXELFORMAT_ARGB8888);
  for (int y = 0; y < to->h; ++y) {
    const int second = std::min(2 * y + 1, from->h - 1);
    const uint8_t* const upper = static_cast<const uint8_t*>(from->pixels) + 2 * y * from->pitch;
    const uint8_t* const lower = static_cast<const uint8_t*>(from->pixels) + second * from->pitch;
    uint8_t* const row = static_cast<uint8_t*>(to->pixels) + y * to->pitch;
    for (int x = 0; x < to->w; ++x) {
      const int left = 8 * x, right = 4 * std::min(2 * x + 1, from->w - 1);
      for (int channel = 0; channel < 4; ++channel) {
        // Adding 2 rounds to the nearest: 10, 11, 11 and 10 give 11 instead of 10.
        row[4 * x + channel] = static_cast<uint8_t>(
            (upper[left + channel] + upper[right + channel] + lower[left + channel] + lower[right + channel] + 2) / 4);
      }
    }
  }
  SDL_FreeSurface(from);
  return to;
}

// Colours are multiplied with their alpha once, here: light and paint can then be drawn in the same go.
static void Premultiply(SDL_Surface& pixels, bool asSilhouette) {
  for (int y = 0; y < pixels.h; ++y) {
    uint32_t* const row = reinterpret_cast<uint32_t*>(static_cast<char*>(pixels.pixels) + y * pixels.pitch);
    for (int x = 0; x < pixels.w; ++x) {
      const uint32_t colour = row[x], alpha = colour >> 24;
      if (asSilhouette) {
        // White multiplied with its alpha: 0x80 becomes 0x80808080.
        row[x] = alpha * 0x01010101u;
      } else if (alpha != 255) {
        // Adding 127 rounds to the nearest. Opaque pixels need no change and are skipped.
        const auto scaled = [&](int shift) { return (((colour >> shift & 255) * alpha + 127) / 255) << shift; };
        row[x] = alpha << 24 | scaled(16) | scaled(8) | scaled(0);
      }
    }
  }
}

// Runs on a reader without the lock, so it may use nothing but the job. The caller owns the
// result, which is null if the file cannot be read.
SDL_Surface* Textures::Read(const Job& job) {
  SDL_Surface* const read = IMG_Load(job.file.c_str());
  if (!read) return nullptr;
  SDL_Surface* pixels = SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_ARGB8888, 0);
  SDL_FreeSurface(read);
  if (!pixels) return nullptr;
  // Must come before halving, or the colours of invisible pixels would seep into the edges.
  Premultiply(*pixels, job.asSilhouette);
  for (int i = 0; i < job.halvings; ++i) pixels = Halved(pixels);
  return pixels;
}

// Makes textures and changes entries, so it must not be called by a reader.
void Textures::Finish(Job& job) {
  if (!job.pixels) {
    log::Warning("The picture " + job.file + " cannot be read.");
    // Find requests only unknown entries, so a missing file is not tried again and again.
    job.entry->state = State::Missing;
    return;
  }
  job.entry->isLarge = !FitsOnPage(static_cast<float>(job.pixels->w), static_cast<float>(job.pixels->h));
  // What comes takes the place of what the last frame did not show; in the midst of a frame, of what this one has not
  // shown yet.
  if (job.entry->isLarge) ForgetUnseen(_waits ? 1 : 2);
  job.entry->region = job.entry->isLarge ? Alone(job.pixels) : Place(job.pixels, _pictures);
  if (job.entry->isLarge) _large.push_back(job.entry);
  job.entry->state = State::Ready;
  SDL_FreeSurface(job.pixels);
  job.pixels = nullptr;
}

void Textures::Work() {
  std::unique_lock lock(_mutex);
  while (true) {
    _wake.wait(lock, [this] { return _ending || !_jobs.empty(); });
    if (_ending) return;
    Job job = std::move(_jobs.front());
    _jobs.pop_front();
    // The lock is released while reading, so that the other reader and the drawing thread can go
    // on. With two readers, pictures may be done in another order than they were requested.
    lock.unlock();
    job.pixels = Read(job);
    lock.lock();
    _done.push_back(std::move(job));
  }
}

size_t Textures::Megabytes() const {
  size_t pixels = 0;
  const auto add = [&](SDL_Texture* texture) {
    int width = 0, height = 0;
    SDL_QueryTexture(texture, nullptr, nullptr, &width, &height);
    pixels += static_cast<size_t>(width) * static_cast<size_t>(height);
  };
  for (const auto& [page, height] : _shared) add(page);
  for (const Entry* entry : _large) add(entry->region.texture);
  for (SDL_Texture* text : _longTexts) add(text);
  for (const auto& [name, view] : _views) add(view);
  // Four bytes per pixel, rounded down to whole megabytes: 2048 x 2048 pixels are 16.
  return pixels * 4 >> 20;
}

// Sets the entry back to unknown, so that Find requests it again. The place of a small picture on
// its page stays taken until the page is cleared.
void Textures::Forget(Entry& entry) {
  if (entry.isLarge) {
    SDL_DestroyTexture(entry.region.texture);
    std::erase(_large, &entry);
  }
  entry = {};
}

void Textures::ForgetUnseen(unsigned frames) {
  // Goes through a copy, because Forget removes the entry from _large.
  for (Entry* entry : std::vector(_large)) {
    if (_frames - entry->lastSeen >= frames) Forget(*entry);
  }
}

// The pages are cleared as a whole, so the small pictures must be forgotten even if they are on
// show. Large ones shown in this frame are kept.
void Textures::MakeRoom() {
  for (Known& known : _known) {
    for (const std::unique_ptr<Entry>& entry : known.entries) {
      if (!entry || entry->state != State::Ready) continue;  // those being read keep their place
      if (!entry->isLarge || entry->lastSeen != _frames) Forget(*entry);
    }
  }
  Clear(_pictures);
  ClearTexts();
  // _lacks must be set too, or the next BeginFrame would end the new scene before its pictures
  // were asked for.
  _isNewScene = _lacks = true;
}

void Textures::BeginFrame() {
  ++_frames;
  // _lacks still tells what the last frame lacked, so it must be read before it is reset.
  if (!_lacks) _isNewScene = false;
  _lacks = _lacksLarge = false;
  constexpr unsigned longAgo = 60, oftenEnough = 15;
  // Large textures thus go 60 to 74 frames after they were last seen.
  if (_frames % oftenEnough == 0) ForgetUnseen(longAgo);
  // Gives White a page to point to, even before the first picture has arrived.
  if (_pictures.pages.empty()) AddPage(_pictures, 0);
  // A few million pixels a frame reach the graphics card without being noticed.
  for (size_t pixels = 0; pixels < 3'000'000;) {
    Job job;
    {
      const std::lock_guard lock(_mutex);
      if (_done.empty()) break;
      job = std::move(_done.front());
      _done.pop_front();
    }
    // Counted before Finish frees the pixels. The limit is checked between pictures only, so one
    // that is larger still gets through.
    if (job.pixels) pixels += static_cast<size_t>(job.pixels->w) * job.pixels->h;
    Finish(job);
  }
  // Texts come and go: when three pages are full, those still on show are made again.
  if (_writing.pages.size() > 3) ClearTexts();
}

// Pointers that AddText has returned are invalid afterwards.
void Textures::ClearTexts() {
  _texts.clear();
  Clear(_writing);
  for (SDL_Texture* texture : std::exchange(_longTexts, {})) SDL_DestroyTexture(texture);
}

// Takes over the pixels and frees them. They must not be premultiplied yet. Without pixels an
// empty region is stored under the key.
const Region* Textures::AddText(const std::string& key, SDL_Surface* pixels) {
  Region region;
  if (pixels) {
    Premultiply(*pixels, false);
    const bool fits = FitsOnPage(static_cast<float>(pixels->w), static_cast<float>(pixels->h));
    region = fits ? Place(pixels, _writing) : Alone(pixels);
    if (!fits) _longTexts.push_back(region.texture);
    SDL_FreeSurface(pixels);
  }
  return &(_texts[key] = region);
}

SDL_Texture* Textures::View(const std::string& name, int width, int height) {
  ++_changes;
  SDL_Texture*& texture = _views[name];
  int oldWidth = 0, oldHeight = 0;
  if (texture) SDL_QueryTexture(texture, nullptr, nullptr, &oldWidth, &oldHeight);
  if (texture && (oldWidth != width || oldHeight != height)) {
    SDL_DestroyTexture(texture);
    // If making the new texture throws, _views must not be left with the destroyed one.
    texture = nullptr;
  }
  if (!texture) texture = MakeTexture(_renderer, SDL_TEXTUREACCESS_TARGET, std::max(1, width), std::max(1, height));
  return texture;
}

// Does not create a view; an unknown name gives an empty region.
Region Textures::ViewOf(const std::string& name) const {
  const auto found = _views.find(name);
  return found == _views.end() ? Region{} : Region{found->second, 0, 0, 1, 1};
}

}  // namespace warfleet
