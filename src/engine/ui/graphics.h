// What an interface element can show: pictures and plates, text, game objects, and masks.
//
//   Image: "panel"                                        // stretched to its Rect; a plate's corners keep their size
//   Image: { colour: "ink 60%" }                          // without a picture: a plain area
//   Image: { sprite: "bar-fill", colour: "player", fill: "Right", fillAmount: 0.7 }
//   Text: "Longbow"      Text: { size: 34, font: "Title" }
//   LocalisedText: "BattleScene/Paused"                   // table and key; on an element that has a Text
//   ObjectView: "AirFactory"                              // any template or, from code, any object in the scene
//
// On a button, icons ("i-...") and cream text turn dark while the button is cream, and pale while it is disabled.
#pragma once

#include <string>

#include "engine/drawing/sprites.h"
#include "engine/drawing/text.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"
#include "engine/objects/templates.h"
#include "engine/ui/rect.h"

namespace warfleet {
class Picture;
}

namespace warfleet::ui {

class ButtonLook;

// Palette colours from colours.cpp that code draws with.
constexpr Colour Cream = Colour::Bytes(0xf1, 0xe5, 0xc9), Brass = Colour::Bytes(0xe9, 0xb5, 0x4a),
                 DarkInk = Colour::Bytes(0x17, 0x23, 0x2e), Bad = Colour::Bytes(0xef, 0x7a, 0x5c);

class Graphic : public Component, public virtual IFadable {
 public:
  Colour colour;
  bool takesPointer = true;  // if true, the pointer can't hit anything behind this graphic

  void OnLoaded() override;
  void OnSwitchedOn() override;
  void SetColour(const Colour& newColour) { colour = newColour; }
  void SetAlpha(float alpha) override { colour.a = alpha; }
  Rect& GetRect() const { return *_rect; }

  virtual float NaturalWidth() const { return NoSize; }
  virtual float NaturalHeight(float width) const { return NoSize; }
  virtual bool ShrinksToFit() const { return false; }
  virtual bool IsHit(Vector2 point) const { return takesPointer; }  // called only for points inside its box

 protected:
  void ContentChanged() {
    if (_rect) _rect->ContentChanged();
  }
  Rect* _rect = nullptr;
  const ButtonLook* _button = nullptr;  // of the button that contains this graphic; null if there is none
};

class Image final : public Graphic, public virtual IPictured {
 public:
  enum class Fill { None, Right, Left, Up, Radial };

  Fill fill = Fill::None;
  float fillAmount = 1;                // how much of the picture is visible, from 0 to 1
  bool keepsShape = false;             // scaled to fit its box without distortion
  bool covers = false;                 // fills its box without distortion; the excess is cropped
  bool turnsWithLanguage = false;      // mirrored in right-to-left languages
  bool asSilhouette = false;           // draws only the shape, in `colour`
  const Picture* meanwhile = nullptr;  // shown while the sprite is still loading

  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  const Picture* ShownPicture() const override { return _sprite; }
  float NaturalWidth() const override;
  float NaturalHeight(float width) const override;

  const Picture* Sprite() const { return _sprite; }
  void SetSprite(const Picture* sprite);

 private:
  const Picture* _sprite = nullptr;
};

class Text final : public Graphic {
 public:
  enum class Vertical { Top, Middle, Bottom };

  Text();
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void Draw(Painter& painter) const override;
  float NaturalWidth() const override;
  float NaturalHeight(float width) const override;
  bool ShrinksToFit() const override { return true; }

  // Plain text in reading order, without any markup.
  const std::string& GetText() const { return _text; }
  void SetText(std::string_view text);
  void SetSize(float size);
  float Size() const { return _size; }
  Colour shadow{0, 0, 0, 0};  // drawn slightly below the letters, so that they look engraved or raised
  // Returns the x position, in the element's own frame, of a caret before the character at this byte.
  float CaretAt(size_t byte) const;

 private:
  Align AlignOnScreen() const;
  float LineHeight() const;  // as a multiple of the font size, adjusted to the language
  std::string ShownText() const;
  TextBlock Typeset(std::string_view text, float size, float width, float pixelsPerUnit) const;
  const TextBlock& Fitted(float pixelsPerUnit) const;
  void Fit(const std::string& text, float pixelsPerUnit) const;
  void ShrinkOrBreakLine(const std::string& text, float smallest, float pixelsPerUnit) const;
  void UpdateBlock(const std::string& text, float size, bool breaks, float pixelsPerUnit) const;
  TextBlock WithLongerLastLine(TextBlock block, const std::string& text, float pixelsPerUnit) const;
  void ShrinkParagraph(const std::string& text, float smallest, float pixelsPerUnit) const;
  void TrimLine(const std::string& text, float smallest, float pixelsPerUnit) const;
  void Truncate(std::string text, float pixelsPerUnit) const;
  bool IsTooWide() const;
  bool IsTooHigh() const;
  float TopOfLetters(int lines) const;
  Vector2 FirstBaseline(const TextBlock& block) const;
  Colour ShownColour() const;
  void Forget();

  std::string _text;
  std::string _font = "Body";
  float _size = 28;
  float _smallest = 0;        // smallest font size when long text is shrunk to fit; 0: 60 % of `_size`
  float _lineHeight = 1.25f;  // times the font size
  bool _wraps = false;
  bool _capitals = false;
  Align _align = Align::Start;
  Vertical _vertical = Vertical::Middle;

  // The text as it was drawn last, which is only typeset again if something has changed.
  mutable TextBlock _block;
  mutable std::optional<Vector2> _fittedTo;  // the size of the element that `_block` fits
  mutable float _fittedSize = 0, _lastPixelsPerUnit = 0;
  mutable float _naturalWidth = None;
  mutable bool _isBlockWrapped = false;  // whether `_block` is wrapped into lines
};

// Replaces a picture by its variant for the player's language, if there is one: "ui-Logo" by "ui-Logo-ar".
class LocalisedImage final : public Component {
 public:
  void OnCreated() override;
};

// Fills the Text of the same object with a localised string.
class LocalisedText final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void SetKey(std::string key);  // "BattleScene/Paused"

 private:
  std::string _key;
  Text* _text = nullptr;
};

// Shows a game object inside the interface: either a template or an object that lives in the scene.
class ObjectView final : public Graphic {
 public:
  const SceneObject* shows = nullptr;
  std::string look = "player";
  float scale = 0;              // units per metre; 0: scaled to fit
  float most = 0;               // largest scale when scaled to fit; 0: no limit
  float margin = 0;             // units that an object scaled to fit leaves free on both sides, but water covers
  Align vertical = Align::End;  // End: standing on the lower edge
  bool asSilhouette = false;    // draws only the shape, in `colour`
  Colour rim{0, 0, 0, 0};       // glow around the outline; drawn in many layers, so a low alpha is enough
  Colour water{0, 0, 0, 0};     // drawn over everything below the object's origin, as if a ship were in the water

  ObjectView() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void Draw(Painter& painter) const override;

 private:
  void DrawRim(Painter& painter) const;
  const Bounds& ObjectBounds() const;  // in metres
  float UnitsPerMetre() const;
  Vector2 Origin() const;
  Template<Component> _object;
  mutable const SceneObject* _measured = nullptr;  // the object that `_measuredBounds` belongs to
  mutable Bounds _measuredBounds;
};

// Clips its descendants to its box, both for drawing and for the pointer. An inverted mask instead darkens everything
// except a hole, and the pointer only reaches what lies behind the mask through this hole.
class Mask final : public Graphic, public virtual IClipping {
 public:
  bool inverted = false;
  Bounds hole;      // in the mask's own frame
  Bounds nextHole;  // where the hole is moving to; already lets the pointer through

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void BeforeDraw(Painter& painter) const override;
  void Draw(Painter& painter) const override;
  bool IsHit(Vector2 point) const override { return inverted && !hole.Contains(point) && !nextHole.Contains(point); }
  bool LetsThrough(Vector2 point) const override { return inverted || _rect->Box().Contains(point); }
  // Both boxes are in pixels from the window's lower left.
  void SetHoleOnScreen(const Bounds& pixels, const Bounds& nextPixels = {});
};

}  // namespace warfleet::ui
