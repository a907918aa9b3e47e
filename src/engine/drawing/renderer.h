// Draws scenes: the views of all cameras in hierarchy order, and the interface on top of them.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/drawing/painter.h"

struct SDL_Window;

namespace warfleet {

class Camera;

class Renderer {
 public:
  explicit Renderer(SDL_Window& window);
  ~Renderer();

  // Draws a frame; Present shows it in the window.
  void Draw(const std::vector<Scene*>& scenes);
  void Present();
  // Draws and presents a frame, unless the window already shows the same picture: an idle menu then costs no GPU time.
  void Show(const std::vector<Scene*>& scenes);
  void WindowChanged() { _timesShown = 0; }  // the window may have lost its contents
  // Saves the last drawn frame as a PNG file. Throws if it can't be written.
  void Save(const std::string& file);

  // Returns the area of an object and its descendants, in pixels from the lower left; nothing if they aren't visible.
  std::optional<Bounds> AreaOf(const SceneObject& object, const std::vector<Scene*>& scenes);
  struct Sighting {
    const SceneObject& object;
    Vector2 centre;  // of its area
  };
  // Returns the first visible object with this name. "Card/Icon" is the child Icon of the object Card.
  std::optional<Sighting> Find(const std::string& name, const std::vector<Scene*>& scenes);

  Textures& GetTextures() { return *_textures; }

  // The function that draws the interface on top of all camera views; set by the interface toolkit. When it is called,
  // the painter's coordinates are window pixels from the lower left, and `isOverlay` is true.
  static std::function<void(Painter&, const std::vector<Scene*>&)>& Overlay();

  // Statistics of the last frame.
  int DrawCalls() const { return _painter->drawCalls; }
  int Quads() const { return _painter->quads; }

 private:
  void Compose(const std::vector<Scene*>& scenes);
  bool HoldBack();
  bool IsInAllBuffers();
  void Submit();
  SDL_Texture* UpscaleTarget(int width, int height);
  void FindCameras(const std::vector<Scene*>& scenes);
  void DrawView(const Camera& camera, const std::vector<Scene*>& scenes);
  std::optional<Sighting> FindBelow(const SceneObject& object, std::string_view path,
                                    const std::vector<Scene*>& scenes);

  // Must be the first member, so that it is destroyed last, after the textures.
  const std::unique_ptr<SDL_Renderer, void (*)(SDL_Renderer*)> _owned;
  SDL_Renderer* const _renderer = _owned.get();
  SDL_Texture* _upscaleTarget = nullptr;  // for frames smaller than the display; destroyed with the renderer
  std::unique_ptr<Textures> _textures;
  std::unique_ptr<Painter> _painter;
  std::vector<const Camera*> _cameras;
  std::vector<Scene*> _scenesSearched;
  unsigned _cameraChangesSeen = 0;
  int _timesShown = 0;  // how many times in a row the current picture has been presented
  unsigned _changesShown = 0;
  int _framesHeld = 0;  // frames skipped in a row because pictures were still loading
};

}  // namespace warfleet
