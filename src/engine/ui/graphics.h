// What an element shows: pictures and plates, texts, objects of the game, and darkness around a hole.
//
//   Image: "panel"                                        // a plate stretches, any other picture keeps its size
//   Image: { colour: "ink 60%" }                          // without a picture: a plain area
//   Image: { sprite: "bar-fill", colour: "player", fill: "Right", fillAmount: 0.7 }
//   Text: "Longbow"      Text: { size: 34, font: "Title" }
//   LocalisedText: "BattleScene/Paused"                   // table and key; on an element that has a Text
//   ObjectView: "AirFactory"                              // any template, or in code any object of the scene
//
// Icons ("i-...") and texts in cream below a button turn dark when it is brass, and pale when it is disabled.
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

// What code draws with of the palette of colours.cpp.
constexpr Colour Cream = Colour::Bytes(0xf1, 0xe5, 0xc9), Brass = Colour::Bytes(0xe9, 0xb5, 0x4a),
                 DarkInk = Colour::Bytes(0x17, 0x23, 0x2e), Bad = Colour::Bytes(0xef, 0x7a, 0x5c);

class Graphic : public Component, public virtual IFadable {
 public:
  Colour colour;
  bool takesPointer = true;  // stops the pointer, which then does not reach what lies behind

  void OnLoaded() override;
  void OnSwitchedOn() override;
  void SetColour(const Colour& newColour) { colour = newColour; }
  void SetAlpha(float alpha) override { colour.a = alpha; }
  Rect& GetRect() const { return *_rect; }

  // Below 0: it has no size of its own.
  virtual float NaturalWidth() const { return -1; }
  virtual float NaturalHeight(float width) const { return -1; }
  virtual bool ShrinksToFit() const { return false; }
  virtual bool IsHit(Vector2 point) const { return takesPointer; }  // a point within its box

 protected:
  void ContentChanged() {
    if (_rect) _rect->ContentChanged();
  }
  Rect* _rect = nullptr;
  const ButtonLook* _look = nullptr;  // of the button that it is a label of
};

class Image final : public Graphic, public virtual IPictured {
 public:
  enum class Fill { None, Right, Left, Up, Radial };
  friend const char* NamesOf(Fill) { return "None Right Left Up Radial"; }

  Fill fill = Fill::None;
  float fillAmount = 1;                // 0 to 1
  bool keepsShape = false;             // as large as it fits without being distorted
  bool covers = false;                 // fills its place without being distorted; what does not fit is cut off
  bool turnsWithLanguage = false;      // the other way round for languages that are read from the right
  const Picture* meanwhile = nullptr;  // in place of one that is still being read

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
  friend const char* NamesOf(Vertical) { return "Top Middle Bottom"; }

  Text();
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void Draw(Painter& painter) const override;
  float NaturalWidth() const override;
  float NaturalHeight(float width) const override;
  bool ShrinksToFit() const override { return true; }

  // As it is spoken; nothing in it is taken for a command.
  const std::string& GetText() const { return _text; }
  void SetText(std::string_view text);
  void SetSize(float size);
  float Size() const { return _size; }
  const std::string& Font() const { return _font; }
  Colour shadow{0, 0, 0, 0};  // a little below the letters: they are stamped into a plate, or stand out from it
  // Where a caret stands, in the element's own frame, before the character at this byte.
  float CaretAt(size_t byte) const;

 private:
  Align Turned() const;
  float LineHeight() const;  // in sizes, as the language wants it
  std::string Shown() const;
  TextBlock Set(std::string_view text, float size, float width, float pixelsPerUnit) const;
  const TextBlock& Fitted(float pixelsPerUnit) const;
  void Forget();

  std::string _text;
  std::string _font = "Body";
  float _size = 28;
  float _smallest = 0;        // a text too long for its place is set smaller, down to this; 0: 60 % of its size
  float _lineHeight = 1.25f;  // in sizes
  bool _wraps = false;
  bool _capitals = false;
  Align _align = Align::Start;
  Vertical _vertical = Vertical::Middle;

  mutable TextBlock _block;
  mutable Vector2 _fittedTo{-1, -1};
  mutable float _fittedSize = 0, _lastPixels = 0;
  mutable float _naturalWidth = -1;
  mutable bool _isBroken = false;  // into lines
};

// Shows, in the place of "ui-Logo", the picture "ui-Logo-ar" to whoever plays in Arabic, where there is one.
class LocalisedImage final : public Component {
 public:
  void OnCreated() override;
};

// Gives the text beside it the words of a string table, in the player's language.
class LocalisedText final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void SetKey(std::string key);  // "BattleScene/Paused"

 private:
  std::string _key;
  Text* _text = nullptr;
};

// Shows any object of the game inside the interface: a template, or one that lives in the scene.
class ObjectView final : public Graphic {
 public:
  const SceneObject* shows = nullptr;
  std::string look = "player";
  float scale = 0;              // units a metre; 0: as large as it fits
  float most = 0;               // the largest scale when it fits itself; 0: any
  Align vertical = Align::End;  // standing on the lower edge, or centred
  Colour rim{0, 0, 0, 0};       // light around its outline, laid on in many thin layers
  Colour water{0, 0, 0, 0};     // a ship's: it covers what lies below the object's origin

  ObjectView() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void Draw(Painter& painter) const override;
  Bounds Seen() const;  // what the object covers, in its own frame

 private:
  void DrawRim(Painter& painter) const;
  float Factor() const;  // units a metre
  Vector2 Origin() const;
  Template<Component> _object;
  mutable const SceneObject* _measured = nullptr;
  mutable Bounds _bounds;
};

// Nothing below it is seen or hit outside of it. Inverted, it darkens everything but a hole, through which the pointer
// reaches what lies behind.
class Mask final : public Graphic, public virtual IClipping {
 public:
  bool inverted = false;
  Bounds hole;      // in its own frame
  Bounds nextHole;  // where it is on its way to: the pointer passes there already

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void BeforeDraw(Painter& painter) const override;
  void Draw(Painter& painter) const override;
  bool IsHit(Vector2 point) const override { return inverted && !hole.Contains(point) && !nextHole.Contains(point); }
  bool LetsThrough(Vector2 point) const override { return inverted || _rect->Box().Contains(point); }
  // In pixels from the window's lower left.
  void SetHoleOnScreen(const Bounds& pixels, const Bounds& nextPixels = {});
};

}  // namespace warfleet::ui
