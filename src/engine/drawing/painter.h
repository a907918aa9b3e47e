// Draws pictures, stretchable plates, plain areas, lines and text for components, with few draw calls.
//
// The renderer walks the scene in hierarchy order. For each object, it first calls BeforeDraw of the components, which
// may change `state` for the object and its descendants (a frame, a tint, a clip). Then it draws the children with an
// `order` below 0, calls Draw of the object's own components, draws the other children, and restores the state.
//
//   void HealthBar::Draw(Painter& painter) const {
//     painter.Plate(*frame, {{0, 0}, {420, 30}}, {});
//     painter.Area({{4, 4}, {4 + 412 * share, 26}}, red);
//     painter.Text(_name, {8, 34}, cream);
//   }
//   void ScrollView::BeforeDraw(Painter& painter) const { painter.Clip({{0, 0}, size}); }
//   void CanvasGroup::BeforeDraw(Painter& painter) const { painter.state.colour.a *= alpha; }
//
// All positions are relative to the object (see `state.frame`), in metres in the world and in units in the interface,
// with y pointing up. A canvas that overlays the world sets `painter.state.hidden` in BeforeDraw unless
// `painter.IsOverlay()`, because it is drawn later, by the function in Renderer::Overlay.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/drawing/sprites.h"
#include "engine/drawing/text.h"
#include "engine/drawing/textures.h"

namespace warfleet {

// How a picture is drawn. Most callers set only a few of these.
struct PictureStyle {
  Colour colour;  // multiplied with the picture
  Colour added{0, 0, 0, 0};
  Light light = Light::Own;
  bool flipX = false;
  bool flipY = false;
  std::string_view look;      // empty: the look in `Painter::state`
  bool asSilhouette = false;  // draws only the shape, in `colour`
  // The part that is shown, in fractions of the picture's size from its lower left.
  Bounds part{{0, 0}, {1, 1}};
  float lamps = 1;  // how brightly the picture's lamps shine, 0 to 1
};

class Painter {
 public:
  struct ClipArea {  // pixels from the upper left
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const ClipArea&) const = default;
  };
  struct State {
    Affine frame;   // from the current object's coordinates to pixels
    Affine world;   // from world coordinates to pixels
    Colour colour;  // multiplied with all colours
    Colour added{0, 0, 0, 0};
    std::string_view look;
    Colour sky;  // tint for everything that the sky lights
    float lamps = 0;
    ClipArea clip;
    bool asSilhouette = false;  // only the shapes of pictures are drawn
    bool isSideTinted = false;  // pictures that the sky lights, but not particles, take on the side's colour
    bool isPreview = false;     // the object is shown as a picture in a menu, without its bars
    bool hidden = false;        // skips the object and its descendants

    // Makes colours paler, because there is more air in front of distant objects. `haze` is at least 0 and below 1.
    void AddHaze(float haze);
  };
  State state;
  // These aren't part of the state, because that is copied for each object.
  Colour edgeLight{0, 0, 0, 0};           // see Camera
  Colour sideTint, sideGlow{0, 0, 0, 0};  // multiplied with, and added to, pictures while `state.isSideTinted`

  explicit Painter(SDL_Renderer* renderer, Textures& textures) : _renderer(renderer), _textures(textures) {}

  // ---- pictures
  // Draws a picture at its own size, or stretched to a box. Returns false while it is still loading.
  bool Picture(const warfleet::Picture& picture, const PictureStyle& style = {});
  bool Picture(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style = {});
  // Draws a nine-slice picture, stretched to the box except for its corners, which keep their size; see Picture::edge.
  bool Plate(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style = {});
  // Draws a sector of a picture, or of a plain area if it is null: `share` of a full turn, clockwise from the top.
  void Pie(const warfleet::Picture* picture, const Bounds& box, float share, const PictureStyle& style = {});

  // One of many small copies of a picture in the world, such as a particle.
  struct Spot {
    Vector2 at;
    float size;  // width
    float turn;  // degrees
    Colour colour;
    float height = 1;  // relative to the picture's own height
  };
  void Spots(const warfleet::Picture* picture, std::span<const Spot> spots, Light light);

  // ---- plain areas
  void Area(const Bounds& box, const Colour& colour);
  void Area(const Bounds& box, const Colour& below, const Colour& above);
  // Fills everything in `all` but the hole, to darken the screen around the one element that the player should press.
  void AreaAround(const Bounds& all, const Bounds& hole, const Colour& colour);

  // ---- lines, with soft edges. Widths and colours may change along them.
  struct LinePoint {
    Vector2 at;
    float width;
    Colour colour;
  };
  void Line(std::span<const LinePoint> points, Light light = Light::Own);
  void Line(Vector2 from, Vector2 to, float width, const Colour& colour);

  // ---- text. `at` is the left end of the first baseline; see text.h for measuring and wrapping.
  void Text(const TextBlock& text, Vector2 at, const Colour& colour);

  // ---- state and hierarchy
  // Clips the current object and its descendants to a box, which must be axis-aligned on the screen.
  void Clip(const Bounds& box);
  // Draws an object and its descendants at the object's own place in the current frame.
  void Branch(const SceneObject& object);
  // Draws an object and its descendants at the origin of the current frame, for example to show templates in menus.
  void BranchAtOrigin(const SceneObject& object);
  // Draws the root objects of a scene, sorted by their `order`.
  void Roots(const std::vector<SceneObject*>& roots);
  bool IsOverlay() const { return isOverlay; }
  float PixelsPerUnit() const;  // in the current frame
  bool Sees(const Bounds& box) const;

  // ---- for the renderer
  void Begin(int width, int height);
  void Flush();
  // Returns whether this frame is identical to the one at the last call. Call it before Flush.
  bool IsUnchanged();
  void DropTriangles();  // discards what was drawn in this frame, instead of flushing it
  bool isOverlay = false;
  const Component* overlay = nullptr;  // the canvas that is being drawn
  const SceneObject* watched = nullptr;
  std::optional<Bounds> watchedArea;  // where `watched` was drawn, in pixels from the lower left
  int drawCalls = 0, quads = 0;

 private:
  struct Cover;
  struct Batch;
  struct Vertex {
    float x, y;
    uint32_t colour;
    float u, v;
    bool operator==(const Vertex&) const = default;
  };
  struct Section {
    SDL_Texture* texture;
    ClipArea clip;
    size_t firstVertex, firstIndex;
    bool operator==(const Section&) const = default;
  };
  enum class Depth { Behind, InFront };  // of children, relative to their parent
  void Children(const SceneObject& object, Depth depth);
  template <class IsMatch>
  void InOrder(const std::vector<SceneObject*>& objects, const IsMatch& isMatch);
  void Contents(const SceneObject& object);
  bool Prepare(const SceneObject& object);
  void MeasureWatched(size_t firstVertex);
  int Use(SDL_Texture* texture);  // selects a texture; returns the index of the next vertex
  Region UseWhite();
  std::optional<Region> RegionOf(const warfleet::Picture* picture, float pixelsPerMetre);
  void Corner(Vector2 at, uint32_t colour, float u, float v);  // adds a vertex at a position in the current frame
  void Draw(const Batch& batch);
  void AddSpots(const warfleet::Picture* picture, std::span<const Spot> spots, float largestSize, Light light);
  uint32_t Premultiplied(const Colour& colour, Light light) const;
  void Quad(const Region& region, const Bounds& box, const Bounds& part, uint32_t lower, uint32_t upper);
  void Layer(const Region* region, const Bounds& box, const PictureStyle& style, const Colour& colour, Light light);
  void Lamps(const warfleet::Picture& picture, const Bounds& shown, const PictureStyle& style, float sharpness);
  std::string_view LookOf(const PictureStyle& style) const { return style.look.empty() ? state.look : style.look; }
  float Sharpness(const warfleet::Picture& picture, const Bounds& box) const;
  bool Outside(const Vector2 (&corners)[4]) const;

  SDL_Renderer* _renderer;
  Textures& _textures;
  std::vector<Vertex> _vertices;
  std::vector<int> _indices;
  std::vector<const SceneObject*> _sorted;
  std::vector<Section> _sections;
  std::vector<Vertex> _verticesBefore;
  std::vector<Section> _sectionsBefore;
  ClipArea _window;
};

}  // namespace warfleet
