// Buttons, sliders and other controls. Templates in assets/Prefabs/Ui define how they look. Lists are in lists.h, text
// fields in text_input.h.
//
//   "+Resume": { extends: "Ui/WideButton", Button: "/.Hide", "/Label": { LocalisedText: "BattleScene/Resume" } }
//   "+Volume": { extends: "Ui/Slider", Slider: { most: 10, isWhole: true } }
//   "+Subtitles": { extends: "Ui/Toggle", Toggle: true }
//   "+Tabs": { Row: 4, Tabs: { pages: ["/Ships", "/Aircraft"] },
//     "+Ships": { extends: "Ui/Tab" }, "+Aircraft": { extends: "Ui/Tab" } }
//
//   Listen(_resume->Clicked(), [this] { Hide(); });
//   Listen(_volume->Changed(), [this](float value) { ... });
//
// All these controls respond and animate in real time, even while the game is paused.
#pragma once

#include <functional>
#include <string>

#include "engine/base/event.h"
#include "engine/objects/action.h"
#include "engine/ui/graphics.h"

namespace warfleet::ui {

// An element that the arrow keys can reach; see keys.h.
class IFocusable {
 public:
  virtual ~IFocusable() = default;
  virtual bool CanFocus() const = 0;
  virtual void SetFocused(bool focused) {}
  virtual bool OnKey(int key) { return false; }  // returns true if it used the key
};

// Shows by its plate and colours whether an element is enabled, hovered, pressed or selected. Actions belong in the
// Button, or another component that handles pointer events, on the same object.
class ButtonLook final : public Component, public virtual IFocusable {
 public:
  enum class Ink { OnCream, Always, Never };  // when icons and text are dark

  const Picture *enabled = nullptr, *hover = nullptr, *pressed = nullptr, *selected = nullptr, *disabled = nullptr;
  float sink = 0;  // how far icons and text move down while the button is pressed
  Ink ink = Ink::OnCream;

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;

  void SetInteractable(bool interactable);
  bool IsInteractable() const { return _isInteractable; }
  void SetSelected(bool isSelected);
  bool IsSelected() const { return _isSelected; }
  void LookLike(const ButtonLook& other);
  bool IsPressed() const { return _isPressed; }
  bool IsHovered() const { return _isHovered; }
  // Clears the hovered, pressed and focused states. For a panel that is dismissed while one of its buttons is held.
  void Reset();

  Colour IconTint() const;  // tint of the icons on the button
  Colour TextColour() const;

  bool CanFocus() const override { return _isInteractable; }
  void SetFocused(bool focused) override;

 private:
  void Show();
  const Picture* Plate() const;
  bool IsDark() const;
  Image* _image = nullptr;
  bool _isInteractable = true;
  bool _isSelected = false;
  bool _isPressed = false;
  bool _isHovered = false;
  bool _isFocused = false;
};

// Returns the function that plays the sound for clicks on buttons, toggles, tabs and lists. The game sets it.
std::function<void()>& ClickSound();
inline void PlayClickSound() { ClickSound()(); }

// When clicked, runs the operation that is named in its file and raises Clicked.
class Button final : public Component, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  bool OnPointer(const PointerEvent& event) override;

  const Event<>& Clicked() const { return _clicked; }
  void Click();  // as if the player had clicked it
  void SetInteractable(bool interactable);
  bool IsInteractable() const { return _isInteractable; }
  bool CanFocus() const override { return _isInteractable; }

 private:
  Action _action;
  bool _isInteractable = true;
  Event<> _clicked;
};

// A value on a scale, drawn as a track with a handle.
class Slider final : public Graphic, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOff() override;
  void Draw(Painter& painter) const override;
  bool OnPointer(const PointerEvent& event) override;
  float NaturalWidth() const override { return 420; }
  float NaturalHeight(float) const override { return 104; }

  float Value() const { return _value; }
  // Clamps the value to the range. Raises Changed if the value has changed, whether the player or code has set it.
  void SetValue(float value);
  const Event<float>& Changed() const { return _changed; }
  void SetInteractable(bool interactable) { _isInteractable = interactable; }
  bool IsInUse() const { return _isHeld || _isFocused; }  // by a pointer or by keys

  bool CanFocus() const override { return _isInteractable && !_onlyShows; }
  void SetFocused(bool focused) override { _isFocused = focused; }
  bool OnKey(int key) override;

 private:
  float Fitting(float value) const;
  void Follow(Vector2 position);
  float HandleAt() const;
  void DrawHandle(Painter& painter, Vector2 centre) const;

  const Picture *_track = nullptr, *_fill = nullptr, *_handle = nullptr, *_handleDown = nullptr, *_handleOff = nullptr;
  Colour _fillColour = Brass;
  float _least = 0, _most = 1, _value = 0, _requested = 0;
  bool _isWhole = false;
  bool _onlyShows = false;  // a bar without a handle
  bool _isInteractable = true;
  bool _isHeld = false, _isHovered = false, _isFocused = false;
  Event<float> _changed;
};

// A switch that is on or off.
class Toggle final : public Graphic, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  void ShowFrame(float deltaTime) override;
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;
  float NaturalWidth() const override;
  float NaturalHeight(float) const override { return 104; }

  bool IsOn() const { return _isOn; }
  void SetOn(bool isOn);
  const Event<bool>& Changed() const { return _changed; }
  void SetInteractable(bool interactable) { _isInteractable = interactable; }

  bool CanFocus() const override { return _isInteractable; }
  void SetFocused(bool focused) override { _isFocused = focused; }

 private:
  const Picture *_on = nullptr, *_off = nullptr;
  bool _isOn = false;
  bool _isInteractable = true;
  bool _isHovered = false, _isHeld = false, _isFocused = false;
  std::optional<float> _position;  // animated from 0 (off) to 1 (on), once the toggle has been shown
  Event<bool> _changed;
};

// Selects one of its children, each of which has a ButtonLook, and shows the page with the same index.
class Tabs final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  bool OnPointer(const PointerEvent& event) override;
  int Selected() const { return _selected; }
  void Select(int index);
  const Event<int>& Changed() const { return _changed; }

 private:
  int _selected = 0;
  std::vector<SceneObject*> _pages;
  Event<int> _changed;
};

// Gives its object the operations Show, Hide and Switch, which buttons can run.
class Openable final : public Component {
 public:
  void AddFields(Fields& fields) override;
};

// A short explanation. It appears near a mouse pointer or finger that rests on the element, or above the element while
// it has the keyboard focus. Lifting the finger that opened the tooltip doesn't click the element.
class Tooltip final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;
  void ShowLate(float deltaTime) override;
  void SetText(std::string text) {  // replaces the text that came from the template
    _key.clear();
    _text = std::move(text);
  }
  void SetFocused(SceneObject* element);  // the tooltip's element or one inside it; null when the focus leaves

  static void DrawShown(Painter& painter);
  static inline bool areTipsWanted = true;  // whether the player has enabled tooltips

 private:
  std::string ShownText() const;
  bool IsForFinger() const;

  std::string _key;
  std::string _text;
  std::optional<float> _restedInS;  // time since the pointer or focus arrived; empty while neither is on the element
  std::optional<int> _pointer = 0;  // the mouse or a finger; empty while the keyboard focus is on the element
  Vector2 _at;                      // where the pointer rests, or the middle of the focused element's upper edge
  float _focusedHeight = 0;         // height of the focused element in pixels
};

// Makes its object grow and fade in when it is shown: for dialogs and lists that open.
class Appearing final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { _passed = 0; }
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;
  float Size() const;  // the scale at which the object is currently drawn
  void Finish() { _passed = _after + _seconds; }

 private:
  float Left() const;  // fraction of the animation that remains, from 1 to 0
  float _seconds = 0.16f;
  float _from = 0.92f;  // initial scale
  float _after = 0;     // delay in seconds, during which nothing is visible
  float _passed = 0;
};

// Scales its object, without distortion, until it covers its parent: for backgrounds that consist of several moving
// pictures.
class Covering final : public Component {
 public:
  // Which part of the object stays visible if it is larger than its parent: -1 is the left or lower end, 1 the right or
  // upper end. Left and right are swapped in right-to-left languages.
  Vector2 leans;
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;
};

// Rotates its object clockwise while it is shown, as a sign that the player has to wait.
class Turning final : public Component {
 public:
  float speed = 240;  // degrees per second
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
};

}  // namespace warfleet::ui
