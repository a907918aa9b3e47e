#include "engine/ui/widgets.h"

#include "engine/fields.h"
#include "engine/input.h"
#include "engine/ui/pointer.h"

namespace warfleet::ui {

static const RegisterComponents<ButtonLook, Button> registered;

using Kind = PointerEvent::Kind;

// ---------------------------------------------------------------- looks

void ButtonLook::AddFields(Fields& fields) {
  fields.Add("enabled", enabled).Optional().Main();
  fields.Add("hover", hover).Optional();
  fields.Add("pressed", pressed).Optional();
  fields.Add("selected", selected).Optional();
  fields.Add("disabled", disabled).Optional();
  fields.Add("sink", sink);
  fields.Add("ink", ink);
  fields.Add("isSelected", _isSelected);
  fields.Add("isInteractable", _isInteractable);
}

void ButtonLook::OnCreated() {
  _image = GameObject().Find<Image>();
  if (_image && !enabled) enabled = _image->Sprite();
  Show();
}

void ButtonLook::OnSwitchedOff() { Reset(); }

bool ButtonLook::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  switch (event.kind) {
    case Kind::Enter: _isHovered = !event.dragged; break;
    case Kind::Exit: _isHovered = false; break;
    case Kind::Down: _isPressed = _isInteractable; break;
    case Kind::Up: _isPressed = false; break;
    default: return event.kind == Kind::Click && !_isInteractable;
  }
  Show();
  return event.kind == Kind::Down || event.kind == Kind::Up;
}

void ButtonLook::SetInteractable(bool interactable) {
  if (interactable == _isInteractable) return;
  _isInteractable = interactable;
  if (!interactable) _isPressed = false;
  Show();
}

void ButtonLook::SetSelected(bool isSelected) {
  if (isSelected == _isSelected) return;
  _isSelected = isSelected;
  Show();
}

void ButtonLook::SetFocused(bool focused) {
  _isFocused = focused;
  Show();
}

void ButtonLook::Reset() {
  _isPressed = _isHovered = _isFocused = false;
  Show();
}

void ButtonLook::Show() {
  if (!_image) return;
  const auto first = [](std::initializer_list<const Picture*> pictures) {
    for (const Picture* picture : pictures) {
      if (picture) return picture;
    }
    return static_cast<const Picture*>(nullptr);
  };
  const bool isLit = _isHovered || _isFocused;
  _image->SetSprite(!_isInteractable ? first({disabled, enabled})
                    : _isPressed     ? first({pressed, hover, enabled})
                    : _isSelected    ? first({selected, pressed, enabled})
                    : isLit          ? first({hover, enabled})
                                     : enabled);
  if (sink == 0) return;
  const bool isDown = _isInteractable && (_isPressed || (_isSelected && selected == pressed));
  Rect::Of(GameObject()).SetContentOffset({0, isDown ? -sink : 0});
}

bool ButtonLook::IsDark() const {
  if (ink != Ink::OnBrass) return ink == Ink::Always;
  return _isInteractable && (_isPressed || _isSelected);
}

constexpr Colour DarkInk = Colour::Bytes(0x17, 0x23, 0x2e);
constexpr float Pale = 0.35f;

Colour ButtonLook::OfIcons() const {
  if (IsDark()) return Colour{DarkInk.r / Cream.r, DarkInk.g / Cream.g, DarkInk.b / Cream.b, _isInteractable ? 1 : Pale};
  return {1, 1, 1, _isInteractable ? 1 : Pale};
}

Colour ButtonLook::OfTexts() const { return (IsDark() ? DarkInk : Cream).WithAlpha(_isInteractable ? 1 : Pale); }

// ---------------------------------------------------------------- buttons

void Button::AddFields(Fields& fields) {
  fields.Add("action", _action).Main();
  fields.Add("isInteractable", _isInteractable);
}

void Button::OnCreated() {
  if (!_isInteractable) SetInteractable(false);
}

bool Button::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  if (event.kind == Kind::Click && _isInteractable) {
    _action.Run();
    _clicked.Raise();
  }
  return event.kind == Kind::Click || event.kind == Kind::Down || event.kind == Kind::Up;
}

void Button::Click() { ui::Click(GameObject()); }

void Button::SetInteractable(bool interactable) {
  _isInteractable = interactable;
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetInteractable(interactable);
}

}  // namespace warfleet::ui
