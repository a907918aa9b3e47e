// Draws, in few calls, whatever components show: pictures, plates that stretch, areas, lines and texts.
//
// The renderer walks the scene in the order of the hierarchy. For each object it calls BeforeDraw of its components,
// which may change `state` for the object and all below it (a frame, a tint, a clip); then come the children that lie
// behind, Draw of its own components, and the other children. After the branch the old state is back.
//
//   void HealthBar::Draw(Painter& painter) const {
//     painter.Plate(*frame, {{0, 0}, {420, 30}}, {});
//     painter.Area({{4, 4}, {4 + 412 * share, 26}}, red);
//     painter.Text(_name, {8, 34}, cream);
//   }
//   void ScrollView::BeforeDraw(Painter& painter) const { painter.Clip({{0, 0}, size}); }
//   void CanvasGroup::BeforeDraw(Painter& painter) const { painter.state.colour.a *= alpha; }
//
// All places are in the object's own frame (`state.frame`): metres in the world, units in the interface, y up.
// What overlays the world (a canvas) hides itself in BeforeDraw with `if (!painter.IsOverlay()) state.hidden = true`,
// and is drawn by the renderer's overlay; see renderer.h.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/drawing/sprites.h"
#include "engine/drawing/text.h"
#include "engine/drawing/textures.h"

struct SDL_Renderer;

namespace warfleet {

// How a picture is drawn; most need only some of it.
struct PictureStyle {
  Colour colour;  // multiplied
  Colour added{0, 0, 0, 0};
  Light light = Light::Own;
  bool flipX = false;
  bool flipY = false;
  std::string_view look;      // empty: the look of the branch
  bool asSilhouette = false;  // only its shape, in white
  // The part that is shown, in shares of the picture from its lower left.
  Bounds part{{0, 0}, {1, 1}};
  float lamps = 1;  // the share of its lamps that shine
};

class Painter {
 public:
  struct ClipArea {  // pixels from the upper left
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const ClipArea&) const = default;
  };
  struct State {
    Affine frame;   // of the object that is drawn, to pixels
    Affine world;   // of the scene, for what is placed in the world
    Colour colour;  // multiplied with everything
    Colour added{0, 0, 0, 0};
    std::string_view look;
    Colour sky;  // tint of whatever the sky lights
    float lamps = 0;
    ClipArea clip;
    bool asSilhouette = false;  // pictures are only their shapes
    bool isPicture = false;     // it is shown as a picture of itself, in a menu: without bars
    bool hidden = false;        // neither the object nor what is below it is drawn
  };
  State state;

  explicit Painter(SDL_Renderer* renderer, Textures& textures) : _renderer(renderer), _textures(textures) {}

  // ---- pictures
  // Where its drawing has it, or stretched to a box. False while it is still being read.
  bool Picture(const warfleet::Picture& picture, const PictureStyle& style = {});
  bool Picture(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style = {});
  // A plate whose corners keep their size, however large it is; see Picture::edge.
  bool Plate(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style = {});
  // A picture of which a pie is shown, clockwise from the top.
  void Pie(const warfleet::Picture* picture, const Bounds& box, float share, const PictureStyle& style = {});

  // Many small copies of one picture, placed in the world: particles.
  struct Spot {
    Vector2 at;
    float size;  // width
    float turn;  // degrees
    Colour colour;
    float height = 1;  // share of the picture's own
  };
  void Spots(const warfleet::Picture* picture, std::span<const Spot> spots, Light light);

  // ---- plain areas
  void Area(const Bounds& box, const Colour& colour);
  void Area(const Bounds& box, const Colour& below, const Colour& above);
  // Everything in `all` but the hole: what darkens a screen around the one thing to press.
  void AreaAround(const Bounds& all, const Bounds& hole, const Colour& colour);

  // ---- lines, with soft edges. Widths and colours may change along them.
  struct LinePoint {
    Vector2 at;
    float width;
    Colour colour;
  };
  void Line(std::span<const LinePoint> points, Light light = Light::Own);
  void Line(Vector2 from, Vector2 to, float width, const Colour& colour);

  // ---- texts. `at` is the left end of the first line's foot; see text.h for measuring and wrapping.
  void Text(const TextBlock& text, Vector2 at, const Colour& colour);

  // ---- state
  // Nothing outside of the box is drawn in this branch. The box stands upright on the screen.
  void Clip(const Bounds& box);
  // An object and all below it, in the present frame: its own place within its parent is added.
  void Branch(const SceneObject& object);
  // The same, standing as if it had no place of its own: for views of templates and live objects.
  void BranchAtOrigin(const SceneObject& object);
  // The objects of a scene, by their `order`.
  void Roots(const std::vector<SceneObject*>& roots);
  bool IsOverlay() const { return isOverlay; }
  float PixelsPerUnit() const;  // in the present frame
  bool Sees(const Bounds& box) const;

  // ---- for the renderer
  void Begin(int width, int height);
  void Flush();
  // Nothing differs from what was flushed at the end of the last frame; asked before flushing.
  bool IsAsBefore();
  void Drop();  // instead of flushing
  bool isOverlay = false;
  const Component* overlay = nullptr;  // the canvas that is being drawn
  const SceneObject* watched = nullptr;
  std::optional<Bounds> watchedArea;  // where it was drawn, in pixels from the lower left
  int drawCalls = 0;
  int quads = 0;

 private:
  struct Watch;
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
  void Children(const SceneObject& object, bool behind);
  template <class IsMeant>
  void InOrder(const std::vector<SceneObject*>& objects, const IsMeant& isMeant);
  void Contents(const SceneObject& object);
  int Use(SDL_Texture* texture);  // gives the number of the next corner, for its triangles
  Region UseWhite();
  void Corner(Vector2 at, uint32_t colour, float u, float v);  // in the present frame
  void Draw(const Batch& batch);
  uint32_t Premultiplied(const Colour& colour, Light light) const;
  void Quad(const Region& region, const Bounds& box, const Bounds& part, uint32_t lower, uint32_t upper);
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
