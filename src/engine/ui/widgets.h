// Buttons and what else the player presses and moves. Their looks are templates in assets/Prefabs/Ui; lists are in
// lists.h, fields to type into in text_input.h.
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
// All react at once, in real time, also while the game stands still.
#pragma once

#include <functional>
#include <string>

#include "engine/base/event.h"
#include "engine/objects/action.h"
#include "engine/ui/graphics.h"

namespace warfleet::ui {

// What the arrow keys reach; see keys.h.
class IFocusable {
 public:
  virtual ~IFocusable() = default;
  virtual bool CanFocus() const = 0;
  virtual void SetFocused(bool focused) {}
  virtual bool OnKey(int key) { return false; }  // true when it used the key
};

// Shows with plates and colours whether something can be pressed, is under the pointer, held down or selected. It only
// shows: what a press does is up to the Button, or whatever else hears the pointer, on the same object.
class ButtonLook final : public Component, public virtual IFocusable {
 public:
  enum class Ink { OnBrass, Always, Never };  // when icons and texts are dark
  friend const char* NamesOf(Ink) { return "OnBrass Always Never"; }

  const Picture *enabled = nullptr, *hover = nullptr, *pressed = nullptr, *selected = nullptr, *disabled = nullptr;
  float sink = 0;  // how far icons and texts go down with a pressed button
  Ink ink = Ink::OnBrass;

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
  // Forgets the pointer: for a panel that is dismissed while one of its buttons is held.
  void Reset();

  Colour OfIcons() const;  // what icons are multiplied with
  Colour OfTexts() const;

  bool CanFocus() const override { return _isInteractable; }
  void SetFocused(bool focused) override;

 private:
  void Show();
  bool IsDark() const;
  Image* _image = nullptr;
  bool _isInteractable = true;
  bool _isSelected = false;
  bool _isPressed = false;
  bool _isHovered = false;
  bool _isFocused = false;
};

// What every press of a button, tab, toggle or list sounds like: set by the game.
std::function<void()>& ClickSound();

// Does something when it is clicked: calls an operation that the file names, and tells whoever listens.
class Button final : public Component, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  bool OnPointer(const PointerEvent& event) override;

  const Event<>& Clicked() const { return _clicked; }
  void Click();  // as the player does it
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
  // Told when it differs, by whomever it was changed. A value beyond the range comes into force when the range allows
  // it.
  void SetValue(float value);
  const Event<float>& Changed() const { return _changed; }
  void SetInteractable(bool interactable) { _isInteractable = interactable; }
  bool IsInHand() const { return _isHeld || _isFocused; }  // of a pointer, or of keys

  bool CanFocus() const override { return _isInteractable && !_onlyShows; }
  void SetFocused(bool focused) override { _isFocused = focused; }
  bool OnKey(int key) override;

 private:
  float Fitting(float value) const;
  void Follow(Vector2 position);
  float HandleAt() const;

  const Picture *_track = nullptr, *_fill = nullptr, *_handle = nullptr, *_handleDown = nullptr, *_handleOff = nullptr;
  Colour _fillColour = Brass;
  float _least = 0, _most = 1, _value = 0, _wished = 0;
  bool _isWhole = false;
  bool _onlyShows = false;  // a bar without a handle
  bool _isInteractable = true;
  bool _isHeld = false, _isHovered = false, _isFocused = false;
  Event<float> _changed;
};

// On or off.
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
  float _shown = -1;  // 0 off to 1 on: it changes in a moment
  Event<bool> _changed;
};

// Of its children, which have a ButtonLook each, one is selected; the page of the same place is shown.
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

// Can be shown and hidden by buttons, which name its operations Show, Hide and Switch.
class Openable final : public Component {
 public:
  void AddFields(Fields& fields) override;
};

// A word of explanation beside the pointer, after it has rested on the element for a moment or a finger is held there,
// or above what the keys have reached. A finger that has read it lets go without pressing.
class Tooltip final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;
  void ShowLate(float deltaTime) override;
  void SetText(std::string text) {  // in place of the template's
    _key.clear();
    _text = std::move(text);
  }
  void SetFocused(SceneObject* element);  // it, or one in it; nothing: no more

  static void DrawShown(Painter& painter);
  static inline bool areWanted = true;  // the player's setting

 private:
  std::string Shown() const;

  std::string _key;
  std::string _text;
  float _rested = -1;
  bool _isPointed = true;  // not by the keys
  int _finger = 0;         // 0: the mouse
  Vector2 _at;
};

// Grows and fades in within a moment of being shown: dialogs and lists that open.
class Appearing final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { _passed = 0; }
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;
  float Size() const;  // at which it is drawn now
  void Finish() { _passed = _after + _seconds; }

 private:
  float Left() const;  // of its way: 1 to 0
  float _seconds = 0.16f;
  float _from = 0.92f;  // size at first
  float _after = 0;     // seconds during which nothing is seen yet
  float _passed = 0;
};

// Grows about its middle, undistorted, until it covers its parent: for pictures made of several that move.
class Covering final : public Component {
 public:
  // Where it is larger than its parent: -1 shows its left or lower end, 1 the right or upper one. It turns with the
  // language.
  Vector2 leans;
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;
};

// Turns clockwise for as long as it is shown: "one moment".
class Turning final : public Component {
 public:
  float speed = 240;  // degrees a second
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
};

}  // namespace warfleet::ui
