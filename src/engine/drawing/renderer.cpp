#include "engine/drawing/renderer.h"

#include <SDL.h>
#include <SDL_image.h>

#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/objects/scenes.h"

namespace warfleet {

static SDL_Renderer* Create(SDL_Window& window) {
  SDL_Renderer* const best = SDL_CreateRenderer(&window, -1, SDL_RENDERER_ACCELERATED | SDL_RENDERER_PRESENTVSYNC);
  return best ? best : SDL_CreateRenderer(&window, -1, 0);  // perhaps without vertical sync
}

Renderer::Renderer(SDL_Window& window) : _owned(Create(window), SDL_DestroyRenderer) {
  SDL_RendererInfo info{};
  if (!_renderer || SDL_GetRendererInfo(_renderer, &info) != 0 || (info.flags & SDL_RENDERER_SOFTWARE)) {
    throw std::runtime_error("This game needs OpenGL, which the graphics driver does not support.");
  }
  SDL_SetYUVConversionMode(SDL_YUV_CONVERSION_JPEG);  // full range, like `YuvPicture`: black is 0, white is 255
  _textures = std::make_unique<Textures>(*_renderer);
  _painter = std::make_unique<Painter>(_renderer, *_textures);
}

Renderer::~Renderer() = default;

std::function<void(Painter&, const std::vector<Scene*>&)>& Renderer::Overlay() {
  static std::function<void(Painter&, const std::vector<Scene*>&)> overlay;
  return overlay;
}

void Renderer::Draw(const std::vector<Scene*>& scenes) {
  _timesShown = 0;
  Compose(scenes);
  Submit();
}

void Renderer::Show(const std::vector<Scene*>& scenes) {
  Compose(scenes);
  Screen::Current().lacksPictures = _textures->HasAnyGaps();
  if (HoldBack() || IsInAllBuffers()) return _painter->DropTriangles();
  Submit();
  Present();
  ++_timesShown;
}

// Returns true while the old picture should stay, because the new one has gaps; but not for longer than half a second.
bool Renderer::HoldBack() {
  constexpr int maxFramesHeld = 30;
  if (!_textures->HasNoticeableGaps()) {
    _framesHeld = 0;
    return false;
  }
  if (_framesHeld == maxFramesHeld) return false;
  ++_framesHeld;
  return true;
}

// Returns whether all buffers that the window may cycle through already contain the current picture.
bool Renderer::IsInAllBuffers() {
  const bool isLayoutSame = _painter->IsUnchanged();
  const bool areTexturesSame = _textures->Changes() == _changesShown;
  _changesShown = _textures->Changes();
  if (!isLayoutSame || !areTexturesSame) _timesShown = 0;
  constexpr int maxBuffers = 3;
  return _timesShown >= maxBuffers;
}

void Renderer::Submit() {
  const Screen& screen = Screen::Current();
  SDL_Texture* const target = screen.isEnlarged ? UpscaleTarget(screen.width, screen.height) : nullptr;
  if (target) SDL_SetRenderTarget(_renderer, target);
  SDL_SetRenderDrawColor(_renderer, 0, 0, 0, 255);
  SDL_RenderClear(_renderer);
  _painter->Flush();
  if (!target) return;
  SDL_SetRenderTarget(_renderer, nullptr);
  SDL_RenderCopy(_renderer, target, nullptr, nullptr);
}

// Returns the texture that a frame smaller than the display is drawn into before it is scaled up.
SDL_Texture* Renderer::UpscaleTarget(int width, int height) {
  int ownWidth = 0, ownHeight = 0;
  if (_upscaleTarget) SDL_QueryTexture(_upscaleTarget, nullptr, nullptr, &ownWidth, &ownHeight);
  if (ownWidth == width && ownHeight == height) return _upscaleTarget;
  if (_upscaleTarget) SDL_DestroyTexture(_upscaleTarget);
  _upscaleTarget = SDL_CreateTexture(_renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_TARGET, width, height);
  if (_upscaleTarget) {
    SDL_SetTextureScaleMode(_upscaleTarget, SDL_ScaleModeLinear);
    SDL_SetTextureBlendMode(_upscaleTarget, SDL_BLENDMODE_NONE);
  }
  return _upscaleTarget;
}

void Renderer::Compose(const std::vector<Scene*>& scenes) {
  const Screen& screen = Screen::Current();
  _textures->BeginFrame();
  _painter->Begin(screen.width, screen.height);

  FindCameras(scenes);
  for (const Camera* camera : _cameras) DrawView(*camera, scenes);

  if (const auto& drawOverlay = Overlay()) {
    _painter->isOverlay = true;
    drawOverlay(*_painter, scenes);
    _painter->isOverlay = false;
  }
}

// Collects the active cameras in hierarchy order.
void Renderer::FindCameras(const std::vector<Scene*>& scenes) {
  if (_cameraChangesSeen == Camera::Changes() && _scenesSearched == scenes) return;
  _cameraChangesSeen = Camera::Changes();
  _scenesSearched = scenes;
  _cameras.clear();
  for (const Scene* scene : scenes) {
    for (const SceneObject* root : scene->Roots()) {
      if (!root->IsActive() || root->IsRemoved()) continue;
      for (const Camera* camera : root->FindAllBelow<Camera>(SceneObject::Inactive::LeftOut)) {
        if (camera->IsActiveAndEnabled()) _cameras.push_back(camera);
      }
    }
  }
}

// Returns the transform from the world to pixels of the window.
static Affine FromWorld(const Camera& camera) {
  // pixel = centre of the view + (position - camera position) * scale, with y pointing down.
  const float scale = camera.PixelHeight() / camera.Height();
  const float turn = ToRadians(-camera.GameObject().WorldRotation());
  const float cosine = scale * std::cos(turn), sine = scale * std::sin(turn);
  Affine view{.a = cosine, .b = -sine, .c = -sine, .d = -cosine};  // undoes the camera's rotation, then flips y
  const Vector2 middle{camera.PixelWidth() / 2.0f, camera.PixelHeight() / 2.0f};
  const Vector2 origin = middle - view.Vector(camera.Eye());
  view.tx = origin.x;
  view.ty = origin.y;
  return view;
}

static void DrawBackground(Painter& painter, const Camera& camera) {
  const int width = camera.PixelWidth(), height = camera.PixelHeight();
  const Vector2 middle{width / 2.0f, height / 2.0f};
  painter.state.frame = {1, 0, 0, -1, middle.x, middle.y};  // from the middle of the view, y up
  if (camera.background.a > 0) painter.Area({-middle, middle}, camera.background);
  if (!camera.sky) return;

  // The sky covers the whole view and keeps its proportions.
  const Vector2 size = camera.sky->box.Size();
  const float factor = size.x > 0 && size.y > 0 ? std::max(width / size.x, height / size.y) : 1;
  painter.Picture(*camera.sky, Bounds::Around({0, camera.lift * height}, size * factor));
}

void Renderer::DrawView(const Camera& camera, const std::vector<Scene*>& scenes) {
  Painter::State& state = _painter->state;
  const Painter::State before = state;
  DrawBackground(*_painter, camera);
  state.frame = state.world = FromWorld(camera);
  state.sky = camera.tint;
  state.lamps = camera.lamps;
  _painter->edgeLight = camera.edgeLight;
  for (const Scene* scene : scenes) _painter->Roots(scene->Roots());
  state = before;
}

std::optional<Renderer::Sighting> Renderer::Find(const std::string& name, const std::vector<Scene*>& scenes) {
  for (const Scene* const scene : scenes) {
    for (SceneObject* const root : scene->Roots()) {
      if (const std::optional<Sighting> found = FindBelow(*root, name, scenes)) return found;
    }
  }
  return std::nullopt;
}

// Returns the object at a path like "Card/Icon", which begins with the name of `first`; null if there is none.
static const SceneObject* ObjectAt(std::string_view path, const SceneObject& first) {
  const size_t slash = path.find('/');
  if (path.substr(0, slash) != first.name) return nullptr;
  return slash == std::string_view::npos ? &first : first.FindChild(path.substr(slash + 1));
}

// Continues the search if an object can't be seen, because others may have the same name.
std::optional<Renderer::Sighting> Renderer::FindBelow(const SceneObject& object, std::string_view path,
                                                      const std::vector<Scene*>& scenes) {
  if (!object.IsActiveInScene()) return std::nullopt;
  const SceneObject* const wanted = ObjectAt(path, object);
  if (wanted && wanted->IsActiveInScene()) {
    if (const std::optional<Bounds> area = AreaOf(*wanted, scenes)) return Sighting{*wanted, area->Centre()};
  }
  for (const SceneObject* const child : object.Children()) {
    if (const std::optional<Sighting> found = FindBelow(*child, path, scenes)) return found;
  }
  return std::nullopt;
}

std::optional<Bounds> Renderer::AreaOf(const SceneObject& object, const std::vector<Scene*>& scenes) {
  _painter->watched = &object;
  _painter->watchedArea.reset();
  Draw(scenes);
  _painter->watched = nullptr;
  return _painter->watchedArea;
}

void Renderer::Present() { SDL_RenderPresent(_renderer); }

void Renderer::Save(const std::string& file) {
  int width = 0, height = 0;
  SDL_GetRendererOutputSize(_renderer, &width, &height);
  SDL_Surface* const pixels = SDL_CreateRGBSurfaceWithFormat(0, width, height, 24, SDL_PIXELFORMAT_RGB24);
  const bool isRead =
      pixels && SDL_RenderReadPixels(_renderer, nullptr, SDL_PIXELFORMAT_RGB24, pixels->pixels, pixels->pitch) == 0;
  const bool isSaved = isRead && IMG_SavePNG(pixels, file.c_str()) == 0;
  SDL_FreeSurface(pixels);
  if (!isSaved) throw std::runtime_error("cannot save " + file + ": " + SDL_GetError());
}

}  // namespace warfleet
