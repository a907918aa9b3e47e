// Buttons and what else the player presses, moves and types into. Their looks are templates in assets/Prefabs/Ui.
//
//   "+Resume": { extends: "Ui/WideButton", Button: "/.Hide", "/Label": { LocalisedText: "BattleScene/Resume" } }
//   "+Volume": { extends: "Ui/Slider", Slider: { most: 10, isWhole: true } }
//
//   Listen(_resume->Clicked(), [this] { Hide(); });
//   Listen(_volume->Changed(), [this](float value) { ... });
#pragma once

#include <string>

#include "engine/action.h"
#include "engine/event.h"
#include "engine/ui/graphics.h"

namespace warfleet::ui {

// What the arrow keys reach in a dialog.
class IFocusable {
 public:
  virtual ~IFocusable() = default;
  virtual bool CanFocus() const = 0;
  virtual void SetFocused(bool focused) = 0;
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

// Does something when it is clicked: calls an operation that the file names, and tells whoever listens.
class Button final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  bool OnPointer(const PointerEvent& event) override;

  const Event<>& Clicked() const { return _clicked; }
  void Click();  // as the player does it
  void SetInteractable(bool interactable);
  bool IsInteractable() const { return _isInteractable; }

 private:
  Action _action;
  bool _isInteractable = true;
  Event<> _clicked;
};

}  // namespace warfleet::ui
