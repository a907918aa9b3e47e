// Shows scenes: every camera in the order of the hierarchy, then what lies over the world.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/drawing/painter.h"

struct SDL_Renderer;
struct SDL_Texture;
struct SDL_Window;

namespace warfleet {

class Camera;
class Scene;

class Renderer {
 public:
  explicit Renderer(SDL_Window& window);
  ~Renderer();

  // Draws a frame; Present shows it in the window.
  void Draw(const std::vector<Scene*>& scenes);
  void Present();
  // Both, unless the window shows the same already: a menu at rest costs the graphics card nothing.
  void Show(const std::vector<Scene*>& scenes);
  void WindowChanged() { _timesShown = 0; }  // it may have lost its picture
  // The frame that was drawn last, as a PNG file; throws when it cannot be written.
  void Save(const std::string& file);

  // Where an object and all below it stand on the screen, in pixels from the lower left; nothing when it is not seen.
  std::optional<Bounds> AreaOf(const SceneObject& object, const std::vector<Scene*>& scenes);
  // The middle of the first one of that name that is seen; "Card/Icon" is the child Icon of the object Card.
  std::optional<Vector2> Find(const std::string& name, const std::vector<Scene*>& scenes);

  Textures& GetTextures() { return *_textures; }

  // Draws the interface, after all cameras: set by the interface toolkit. The painter's frame is the window in pixels
  // from the lower left, and `isOverlay` is true; `painter.Branch(canvas)` draws a canvas and all below it.
  static std::function<void(Painter&, const std::vector<Scene*>&)>& Overlay();

  // Of the last frame.
  int DrawCalls() const { return _painter->drawCalls; }
  int Quads() const { return _painter->quads; }

 private:
  void Compose(const std::vector<Scene*>& scenes);
  void Submit();
  SDL_Texture* Enlarged(int width, int height);
  void FindCameras(const std::vector<Scene*>& scenes);
  void DrawView(const Camera& camera, const std::vector<Scene*>& scenes);

  SDL_Renderer* _renderer;
  SDL_Texture* _enlarged = nullptr;  // goes with the renderer
  std::unique_ptr<Textures> _textures;
  std::unique_ptr<Painter> _painter;
  std::vector<const Camera*> _cameras;
  std::vector<Scene*> _scenesSearched;
  unsigned _camerasFound = 0;
  int _timesShown = 0;  // the picture that was composed last, in the window
  unsigned _changesShown = 0;
  int _framesHeld = 0;  // while pictures of a new scene are being read
};

}  // namespace warfleet
