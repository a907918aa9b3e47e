/*
 * Implements the common controls, from buttons, sliders, toggles and tabs to tooltips, and a few
 * effects on whole objects. Pointer events arrive in OnPointer, where the result true keeps an
 * event from the elements around. ButtonLook hands a picture to the Image on its object whenever
 * its state changes, while Slider and Toggle draw themselves from their state in each frame.
 * Tooltips compete for the shared s_shownTip: ShowLate claims it and DrawShown draws the winner.
 * Whatever changes with time here uses the unscaled clock.
 */
#include "engine/ui/widgets.h"

#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/pointer.h"
#include "engine/ui/texts.h"

namespace warfleet::ui {

static const RegisterComponents<ButtonLook, Button, Slider, Toggle, Tabs, Openable, Tooltip, Appearing, Covering,
                                Turning>
    registered;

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
  // The image's own sprite serves as the usual plate; it has to be remembered before Show replaces
  // it.
  if (_image && !enabled) enabled = _image->Sprite();
  Show();
}

// Otherwise a button hidden under the pointer would still look hovered or pressed on its return.
void ButtonLook::OnSwitchedOff() { Reset(); }

// Returns true for events that the elements around the button must not get.
bool ButtonLook::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  switch (event.kind) {
    // Something dragged across the button doesn't light it up.
    case Kind::Enter: _isHovered = !event.dragged; break;
    case Kind::Exit: _isHovered = false; break;
    case Kind::Down: _isPressed = _isInteractable; break;
    case Kind::Up: _isPressed = false; break;
    case Kind::Click: return !_isInteractable;  // elements around a disabled button, such as Tabs, get no click
    default: return false;
  }
  Show();
  const bool isHover = event.kind == Kind::Enter || event.kind == Kind::Exit;
  return !isHover;  // elements around the button get these as well, because the pointer is also on them
}

void ButtonLook::SetInteractable(bool interactable) {
  if (interactable == _isInteractable) return;
  _isInteractable = interactable;
  // Ends the look of a press that is still going on.
  if (!interactable) _isPressed = false;
  Show();
}

void ButtonLook::SetSelected(bool isSelected) {
  if (isSelected == _isSelected) return;
  _isSelected = isSelected;
  Show();
}

// Copies the pictures and the ink only. The sink, the selection and whether the button is
// interactable remain its own.
void ButtonLook::LookLike(const ButtonLook& other) {
  enabled = other.enabled;
  hover = other.hover;
  pressed = other.pressed;
  selected = other.selected;
  disabled = other.disabled;
  ink = other.ink;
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

// Returns the first picture that isn't null, or null if there is none.
static const Picture* FirstOf(std::initializer_list<const Picture*> pictures) {
  for (const Picture* picture : pictures) {
    if (picture) return picture;
  }
  return nullptr;
}

// The states are checked in order of precedence: disabled, pressed, selected, then hovered or
// focused. Each falls back on related pictures, so a button with only `enabled` set shows it in
// all states. The result is null if none of the candidates is set.
const Picture* ButtonLook::Plate() const {
  if (!_isInteractable) return FirstOf({disabled, enabled});
  if (_isPressed) return FirstOf({pressed, hover, enabled});
  if (_isSelected) return FirstOf({selected, pressed, enabled});
  if (_isHovered || _isFocused) return FirstOf({hover, enabled});
  return enabled;
}

void ButtonLook::Show() {
  if (!_image) return;
  _image->meanwhile = enabled;  // shown until the new plate has loaded, so that an icon is never without a plate
  _image->SetSprite(Plate());
  // With no sink, the content's offset is left alone.
  if (sink == 0) return;
  // A selected button whose plate is the pressed one looks pushed in for as long as it is
  // selected, so its content sinks as well.
  const bool isDown = _isInteractable && (_isPressed || (_isSelected && selected == pressed));
  Rect::Of(GameObject()).SetContentOffset({0, isDown ? -sink : 0});
}

bool ButtonLook::IsDark() const {
  if (!_isInteractable && disabled) return false;  // the disabled plate is dark itself
  // With Ink::OnCream the content is dark only while the button is pressed or selected. The other
  // values give the same answer in each of these states.
  if (ink != Ink::OnCream) return ink == Ink::Always;
  return _isInteractable && (_isPressed || _isSelected);
}

constexpr float Pale = 0.45f;  // opacity of disabled buttons and sliders

Colour ButtonLook::IconTint() const {
  const float alpha = _isInteractable ? 1 : Pale;
  if (!IsDark()) return {1, 1, 1, alpha};
  // The tint is multiplied with the icon's colour. If a channel were 0.8 in Cream and 0.2 in
  // DarkInk, the tint would be 0.25, and 0.8 times 0.25 gives 0.2.
  return {DarkInk.r / Cream.r, DarkInk.g / Cream.g, DarkInk.b / Cream.b, alpha};  // turns cream icons dark
}

Colour ButtonLook::TextColour() const { return (IsDark() ? DarkInk : Cream).WithAlpha(_isInteractable ? 1 : Pale); }

// ---------------------------------------------------------------- buttons

std::function<void()>& ClickSound() {
  // Does nothing until a sound is set, so it can be called without a check.
  static std::function<void()> sound = [] {};
  return sound;
}

void Button::AddFields(Fields& fields) {
  fields.Add("action", _action).Main();
  fields.Add("isInteractable", _isInteractable);
}

void Button::OnCreated() {
  // Passes only the disabled state on to the look. Passing true as well would enable a look whose
  // own field has disabled it.
  if (!_isInteractable) SetInteractable(false);
}

bool Button::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  if (event.kind == Kind::Click && _isInteractable) {
    PlayClickSound();
    _action.Run();
    _clicked.Raise();
  }
  // A disabled button takes these events too, but neither sounds nor acts.
  return event.kind == Kind::Click || event.kind == Kind::Down || event.kind == Kind::Up;
}

void Button::Click() { ui::Click(GameObject()); }

void Button::SetInteractable(bool interactable) {
  _isInteractable = interactable;
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetInteractable(interactable);
}

// ---------------------------------------------------------------- sliders

void Slider::AddFields(Fields& fields) {
  fields.Add("value", _requested).Main();
  fields.Add("least", _least);
  fields.Add("most", _most);
  fields.Add("isWhole", _isWhole);
  fields.Add("onlyShows", _onlyShows);
  fields.Add("isInteractable", _isInteractable);
  fields.Add("track", _track).Optional();
  fields.Add("fill", _fill).Optional();
  fields.Add("fillColour", _fillColour);
  fields.Add("handle", _handle).Optional();
  fields.Add("handleDown", _handleDown).Optional();
  fields.Add("handleOff", _handleOff).Optional();
  fields.Add("takesPointer", takesPointer);
}

// The value can be fitted only after all fields are read, because it depends on _least, _most and
// _isWhole. Assigning _value directly raises no event.
void Slider::OnCreated() { _value = Fitting(_requested); }
void Slider::OnSwitchedOff() { _isHeld = _isHovered = _isFocused = false; }

float Slider::Fitting(float value) const {
  // The inner max keeps the range valid if _most is below _least; the result is then _least. In a
  // whole slider from 0 to 10, 12.7 becomes 10 and 3.6 becomes 4.
  value = Clamp(value, _least, std::max(_least, _most));
  return _isWhole ? std::nearbyint(value) : value;
}

void Slider::SetValue(float value) {
  _requested = value;
  const float fitting = Fitting(value);
  // Listeners hear of fitted values only. Dragging a whole slider therefore raises an event per
  // step and not per movement of the pointer.
  if (fitting == _value) return;
  _value = fitting;
  _changed.Raise(_value);
}

// Returns the distance from the left end of the track to the middle of the handle.
float Slider::HandleAt() const {
  // The handle's middle stays half a handle away from both ends, so that it doesn't stick out. On
  // a track of 200 with a handle of 20, a quarter of the range is at 10 + 0.25 * 180 = 55, or at
  // 145 from right to left. Without a visible handle, the whole length counts.
  const float half = _onlyShows || !_handle ? 0 : _handle->box.Size().x / 2;
  // Equal limits would divide by zero, so the handle rests at the start.
  const float fraction = _most > _least ? (_value - _least) / (_most - _least) : 0;
  return Lerp(half, _rect->Size().x - half, _rect->IsRightToLeft() ? 1 - fraction : fraction);
}

void Slider::Draw(Painter& painter) const {
  if (!_rect) return;
  constexpr float usualThickness = 24, minFilledLength = 4;
  const float alpha = _isInteractable ? 1 : Pale;
  const Bounds box = _rect->Box();
  const float middle = box.Centre().y;
  const float thickness = _track ? _track->box.Size().y : usualThickness;
  const Bounds track{{box.min.x, middle - thickness / 2}, {box.max.x, middle + thickness / 2}};
  if (_track) painter.Plate(*_track, track, {.colour = Colour{}.WithAlpha(alpha)});

  const float handleX = box.min.x + HandleAt();
  const Bounds leftPart{track.min, {handleX, track.max.y}};
  const Bounds rightPart{{handleX, track.min.y}, track.max};
  // The fill begins where the text direction begins and reaches to the middle of the handle.
  const Bounds& filled = _rect->IsRightToLeft() ? rightPart : leftPart;
  const bool isFilled = filled.Size().x > minFilledLength;
  if (_fill && isFilled) painter.Plate(*_fill, filled, {.colour = _fillColour.WithAlpha(alpha)});
  if (_handle && !_onlyShows) DrawHandle(painter, {handleX, middle});
}

void Slider::DrawHandle(Painter& painter, Vector2 centre) const {
  constexpr Colour hoverLight{0.08f, 0.08f, 0.06f, 0};
  const Picture* handle = _handle;
  // States without a picture of their own fall back to the plain handle.
  if (!_isInteractable && _handleOff) {
    handle = _handleOff;
  } else if ((_isHeld || _isFocused) && _handleDown) {
    handle = _handleDown;
  }
  PictureStyle style;
  if (_isHovered && !_isHeld && _isInteractable) style.added = hoverLight;
  painter.Picture(*handle, Bounds::Around(centre, handle->box.Size()), style);
}

// Moves the handle to the pointer.
void Slider::Follow(Vector2 position) {
  // Reverses HandleAt: on a track of 200 with a handle of 20, a pointer 55 from the left gives (55
  // - 10) / 180 = 0.25. Both must use the same margins, or the handle would not stay under the
  // pointer.
  const float halfHandle = _handle ? _handle->box.Size().x / 2 : 0;
  const float length = _rect->Size().x - 2 * halfHandle;
  const float distance = _rect->FromScreen(position).x - _rect->Box().min.x - halfHandle;
  float fraction = length > 0 ? distance / length : 0;
  if (_rect->IsRightToLeft()) fraction = 1 - fraction;
  // The pointer may leave the track during a drag; the value then stays at the nearer end.
  SetValue(Lerp(_least, _most, Clamp(fraction, 0, 1)));
}

bool Slider::OnPointer(const PointerEvent& event) {
  // A slider that only shows a value lets all events through to the elements around it.
  if (_onlyShows || event.button != 0) return false;
  switch (event.kind) {
    case Kind::Enter: _isHovered = true; return false;
    case Kind::Exit: _isHovered = false; return false;
    case Kind::Up: _isHeld = false; return true;
    case Kind::Down:
    case Kind::BeginDrag:
    case Kind::Drag:
      // A disabled slider takes the event without moving.
      if (!_isInteractable) return true;
      // Only a press holds the handle; the drag events that share this code merely move it.
      if (event.kind == Kind::Down) _isHeld = true;
      Follow(event.position);
      return true;
    case Kind::EndDrag:
    case Kind::Click: return true;
    default: return false;
  }
}

bool Slider::OnKey(int key) {
  using namespace warfleet::keys;
  // Takes the keys that click buttons: they would click the middle of the slider and change its value.
  if (key == Return || key == KeypadEnter || key == Space) return true;
  if (key != RightArrow && key != LeftArrow) return false;
  // The right arrow increases the value from left to right and decreases it from right to left, so
  // the handle moves the way the arrow points.
  const bool isIncrease = (key == RightArrow) != _rect->IsRightToLeft();
  constexpr float stepsPerScale = 20;
  // A range from 0 to 1 moves by 0.05. Whole sliders need a step of 1, because rounding could
  // swallow a smaller one: from 0 to 10 it would be 0.5.
  const float step = _isWhole ? 1 : (_most - _least) / stepsPerScale;
  // Starts from the fitted _value, so presses at the end of the range don't add up.
  SetValue(isIncrease ? _value + step : _value - step);
  return true;
}

// ---------------------------------------------------------------- toggles

void Toggle::AddFields(Fields& fields) {
  fields.Add("isOn", _isOn).Main();
  fields.Add("on", _on).Optional();
  fields.Add("off", _off).Optional();
  fields.Add("isInteractable", _isInteractable);
}

float Toggle::NaturalWidth() const { return _on ? _on->box.Size().x : 104; }

void Toggle::SetOn(bool isOn) {
  if (isOn == _isOn) return;
  _isOn = isOn;
  _changed.Raise(_isOn);
}

void Toggle::OnSwitchedOff() {
  _isHovered = _isHeld = _isFocused = false;
  // When the toggle returns, it shows its state at once and doesn't finish an old animation.
  _position.reset();
}

void Toggle::ShowFrame(float) {
  constexpr float switchTimeInS = 0.1f;
  const float target = _isOn ? 1 : 0;
  // The share of the switch that passes in this frame: 0.02 s is 0.2, so a switch takes five such
  // frames.
  const float step = GetScene().GetClock().UnscaledDeltaTime() / switchTimeInS;
  // Without a position yet, the toggle starts at its target and doesn't animate.
  const float position = _position.value_or(target);
  // min and max stop the movement exactly at the target, from either side.
  _position = position < target ? std::min(target, position + step) : std::max(target, position - step);
}

void Toggle::Draw(Painter& painter) const {
  if (!_rect || !_on || !_off) return;
  constexpr float pressedSize = 0.96f, disabledAlpha = 0.4f;
  constexpr Colour hoverLight{0.1f, 0.09f, 0.06f, 0};
  const Bounds box = Bounds::Around(_rect->Box().Centre(), _on->box.Size() * (_isHeld ? pressedSize : 1));
  PictureStyle style{.colour = Colour{}.WithAlpha(_isInteractable ? 1 : disabledAlpha)};
  if ((_isHovered || _isFocused) && _isInteractable) style.added = hoverLight;

  // While the toggle switches, the picture for "on" is half transparent in front of the one for "off".
  const float opacityOfOn = _position.value_or(_isOn ? 1 : 0);
  // The picture for "off" keeps its opacity until the other one covers it completely. Fading both
  // would let the background shine through halfway.
  if (opacityOfOn < 1) painter.Picture(*_off, box, style);
  // Multiplies, so that a disabled toggle stays pale: 0.4 at position 0.3 gives 0.12.
  style.colour.a *= opacityOfOn;  // only for the second picture
  if (opacityOfOn > 0) painter.Picture(*_on, box, style);
}

bool Toggle::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  switch (event.kind) {
    case Kind::Enter: _isHovered = !event.dragged; return false;
    case Kind::Exit: _isHovered = false; return false;
    case Kind::Down: _isHeld = _isInteractable; return true;
    case Kind::Up: _isHeld = false; return true;
    case Kind::Click:
      // The click is still taken, so that it doesn't reach the elements around a disabled toggle.
      if (!_isInteractable) return true;
      PlayClickSound();
      SetOn(!_isOn);
      return true;
    default: return false;
  }
}

// ---------------------------------------------------------------- tabs

void Tabs::AddFields(Fields& fields) {
  fields.Add("selected", _selected).Main();
  fields.Add("pages", _pages);
}

// Selecting the current index applies the looks and pages without raising _changed.
void Tabs::OnCreated() { Select(_selected); }

// The position in this list is the tab's index. Children that are removed or have no ButtonLook
// don't count, so it can differ from the position among all children.
static std::vector<ButtonLook*> FindTabs(const SceneObject& object) {
  std::vector<ButtonLook*> tabs;
  for (const SceneObject* child : object.Children()) {
    ButtonLook* const tab = child->IsRemoved() ? nullptr : child->Find<ButtonLook>();
    if (tab) tabs.push_back(tab);
  }
  return tabs;
}

void Tabs::Select(int index) {
  const bool isNew = index != _selected;
  _selected = index;
  const std::vector<ButtonLook*> tabs = FindTabs(GameObject());
  // Tabs and pages are matched by index alone. An index that fits none of them, such as -1,
  // deselects all tabs and hides all pages.
  for (size_t tab = 0; tab < tabs.size(); ++tab) tabs[tab]->SetSelected(static_cast<int>(tab) == index);
  for (size_t page = 0; page < _pages.size(); ++page) {
    // A null entry stands for a tab without a page.
    if (_pages[page]) _pages[page]->SetActive(static_cast<int>(page) == index);
  }
  // Raised last, so that listeners find the new page already active.
  if (isNew) _changed.Raise(_selected);
}

bool Tabs::OnPointer(const PointerEvent& event) {
  if (event.kind != Kind::Click) return false;
  const std::vector<ButtonLook*> tabs = FindTabs(GameObject());
  // The event carries only a position, so the tab is found by its box on the screen. Inactive tabs
  // can't be hit but keep their place in the numbering.
  const auto clicked = std::find_if(tabs.begin(), tabs.end(), [&](const ButtonLook* tab) {
    const SceneObject& object = tab->GameObject();
    return object.IsActive() && object.Get<Rect>().ScreenBox().Contains(event.position);
  });
  if (clicked == tabs.end()) return false;
  // A click on a disabled tab is used up without selecting it.
  if ((*clicked)->IsInteractable()) {
    PlayClickSound();
    Select(static_cast<int>(clicked - tabs.begin()));
  }
  return true;
}

void Openable::AddFields(Fields& fields) {
  fields.Operation("Show", [this] { GameObject().SetActive(true); });
  fields.Operation("Hide", [this] { GameObject().SetActive(false); });
  fields.Operation("Switch", [this] { GameObject().SetActive(!GameObject().IsActive()); });
}

// ---------------------------------------------------------------- tooltips

constexpr int Mouse = PointerChange::Mouse;  // all other pointers are fingers
// May still refer to a tooltip that has ended since, which is why DrawShown checks _restedInS as
// well.
static Ref<Tooltip> s_shownTip;

void Tooltip::AddFields(Fields& fields) {
  fields.Add("key", _key).Main();
  fields.Add("text", _text);
}

void Tooltip::OnSwitchedOff() { _restedInS.reset(); }

bool Tooltip::OnPointer(const PointerEvent& event) {
  const bool isMousePress = event.kind == Kind::Down && event.pointer == Mouse;  // fingers press to read the tooltip
  // No count starts while something is being dragged across the element.
  if (event.kind == Kind::Enter && !event.dragged) {
    _restedInS = 0;  // starts the count
    _pointer = event.pointer;
    _at = event.position;
  } else if (event.kind == Kind::Exit || event.kind == Kind::BeginDrag || isMousePress) {
    _restedInS.reset();
  }
  return false;
}

void Tooltip::SetFocused(SceneObject* element) {
  _restedInS.reset();
  // An empty _pointer marks a tooltip that belongs to the focus; IsForFinger and DrawShown rely on
  // that.
  _pointer.reset();
  if (!element) return;
  _restedInS = 0;
  const Bounds box = element->Get<Rect>().ScreenBox();
  // The middle of the element's upper edge, since y grows upwards here. A tooltip below must
  // therefore clear the whole height of the element, which the next line keeps.
  _at = {box.Centre().x, box.max.y};
  _focusedHeight = box.Size().y;
}

constexpr float TooltipDelayInS = 0.5f;

bool Tooltip::IsForFinger() const { return _pointer && *_pointer != Mouse; }

// Shows the tooltip once the pointer or the focus has been on the element for a moment.
void Tooltip::ShowLate(float) {
  if (!_restedInS.has_value()) return;
  *_restedInS += GetScene().GetClock().UnscaledDeltaTime();
  const bool isTooEarly = *_restedInS <= TooltipDelayInS;
  if (isTooEarly) {
    if (_pointer == Mouse) _at = Input::Current().pointerPosition;  // where the tooltip will appear and stay
    return;
  }
  s_shownTip = this;  // set in each frame, so that this tooltip returns when that of an inner element ends
  const bool isReadByTouch = IsForFinger() && areTipsWanted && !ShownText().empty();
  if (isReadByTouch) PointerRouter::Instance().CancelClick(*_pointer);  // the player only wanted to read it
}

// A key takes precedence over the literal text.
std::string Tooltip::ShownText() const { return _key.empty() ? _text : texts::Find(_key); }

constexpr float TouchScale = 1.35f;  // touch screens are read from further away
constexpr float EdgeGap = 8;         // between a tooltip and the edge of the window

// Returns the lower left corner of a tooltip of this size: above the pointer, or below it if there is no room.
// `covered` is the height of what the tooltip must not cover there: the pointer's arrow, or the element with the focus.
static Vector2 PlaceByMouse(Vector2 size, Vector2 window, Vector2 pointer, float covered) {
  const Vector2 corner = pointer + Vector2{-size.x / 2, 40};
  if (corner.y + size.y <= window.y - EdgeGap) return corner;
  // In a window 1080 high, with the pointer at 1000, a tooltip 60 high would end at 1100 and not
  // fit. With 40 covered, its lower edge goes to 1000 - 40 - 20 - 60 = 880.
  return {corner.x, pointer.y - covered - 20 - size.y};
}

// A finger covers more, so the tooltip keeps a larger distance above it or, if there is no room, appears beside it.
static Vector2 PlaceByFinger(Vector2 size, Vector2 window, Vector2 finger) {
  // Positions here are already divided by a scale that contains TouchScale, so dividing the
  // distance by it too cancels that enlargement.
  const Vector2 corner = finger + Vector2{-size.x / 2, 150 / TouchScale};
  if (corner.y + size.y <= window.y - EdgeGap) return corner;
  constexpr float halfFinger = 130 / TouchScale;
  const float leftOfFinger = finger.x - halfFinger - size.x;
  // Left of the finger is preferred. With the finger at 100 and a width of 200 there is no room,
  // so the tooltip starts about 96 to the right of it, at the top of the window.
  return {leftOfFinger < EdgeGap ? finger.x + halfFinger : leftOfFinger, window.y - EdgeGap - size.y};
}

// Returns the box of a tooltip of this size, which never leaves the window at the sides.
static Bounds PlaceTip(Vector2 size, Vector2 window, Vector2 pointer, bool isFinger, float covered) {
  Vector2 corner = isFinger ? PlaceByFinger(size, window, pointer) : PlaceByMouse(size, window, pointer, covered);
  // If the tooltip is wider than the window, the inner max keeps the range valid and the tooltip
  // begins at the left gap.
  corner.x = Clamp(corner.x, EdgeGap, std::max(EdgeGap, window.x - size.x - EdgeGap));
  return {corner, corner + size};
}

static TextBlock TypesetTip(const std::string& text, float scale) {
  constexpr float fontSize = 28, maxWidth = 520;
  // Tries a single line first, so that the box of a short text is no wider than needed. Only a
  // longer text is set again with a limited width.
  TextBlock line(text, {.size = fontSize, .width = 0}, scale);
  if (line.Size().x <= maxWidth) return line;
  return TextBlock(text, {.size = fontSize, .width = maxWidth}, scale);
}

void Tooltip::DrawShown(Painter& painter) {
  const Tooltip* const tip = s_shownTip.Get();
  if (!areTipsWanted || !tip || !tip->_restedInS.has_value()) return;
  const std::string text = tip->ShownText();
  if (text.empty()) return;

  constexpr Vector2 unscaledWindow{1920, 1080};
  const Screen& screen = Screen::Current();
  const Vector2 window{static_cast<float>(screen.width), static_cast<float>(screen.height)};
  const bool isFinger = tip->IsForFinger();
  // The smaller ratio makes the tooltip suit both directions. A window of 1280 by 720 gives 2/3,
  // and for a finger 2/3 * 1.35 = 0.9.
  const float scale = (isFinger ? TouchScale : 1) * std::min(window.x / unscaledWindow.x, window.y / unscaledWindow.y);

  const TextBlock block = TypesetTip(text, scale);
  const Vector2 margin{24, 16};
  constexpr float heightOfArrow = 40;
  // _focusedHeight is in pixels of the window, like _at, and must be divided by the scale to match
  // the other sizes.
  const float covered = tip->_pointer ? heightOfArrow : tip->_focusedHeight / scale;
  // The layout is done in unscaled units; the frame set below scales the result back to the
  // window.
  const Bounds box = PlaceTip(block.Size() + margin * 2, window / scale, tip->_at / scale, isFinger, covered);

  constexpr float fadeTimeInS = 0.12f;
  constexpr float ascent = 27;  // from the top of the text to its first baseline
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{scale, 0, 0, scale, 0, 0};
  // Fades in after the delay: at 0.56 s, 0.06 / 0.12 gives half the opacity.
  painter.state.colour.a *= Clamp((*tip->_restedInS - TooltipDelayInS) / fadeTimeInS, 0, 1);
  painter.Plate(*pictures::Find("tip"), box);
  painter.Text(block, {box.min.x + margin.x, box.max.y - margin.y - ascent}, Cream);
  // Without this, whatever is drawn next would inherit the scale and the fading.
  painter.state = before;
}

// ---------------------------------------------------------------- animations

void Appearing::AddFields(Fields& fields) {
  fields.Add("seconds", _seconds).Main().Within(0.01, 10);
  fields.Add("from", _from);
  fields.Add("after", _after).Within(0, 10);
}

void Appearing::ShowFrame(float) { _passed += GetScene().GetClock().UnscaledDeltaTime(); }

// Stays 1 during the delay and then falls to 0. With _after 0.2 and _seconds 0.4, it is 1 - 0.1 /
// 0.4 = 0.75 after 0.3 s.
float Appearing::Left() const { return Clamp(1 - (_passed - _after) / _seconds, 0, 1); }

// The size is 1 during the delay, so that text is typeset for its final size.
float Appearing::Size() const {
  if (_passed < _after) return 1;
  const float left = Left();
  // The cube makes the size approach 1 ever more slowly. With 0.75 left and _from 0.5, the size is
  // about 0.79.
  return Lerp(1, _from, left * left * left);
}

void Appearing::BeforeDraw(Painter& painter) const {
  const float left = Left();
  if (left <= 0) return;
  const float size = Size();
  painter.state.frame = painter.state.frame * Affine{size, 0, 0, size, 0, 0};
  // During the delay Left is 1, which makes the element fully transparent, so its full size isn't
  // seen yet. With 0.75 left, the opacity is about 0.44.
  painter.state.colour.a *= 1 - left * left;
}

void Covering::AddFields(Fields& fields) { fields.Add("leans", leans); }
void Covering::ShowLate(float) {
  Rect* const rect = GameObject().Find<Rect>();
  // Sizes of zero would lead to a division by zero below.
  if (!rect || !rect->Parent() || rect->Size().x <= 0 || rect->Size().y <= 0) return;
  const Vector2 parent = rect->Parent()->Size(), own = rect->Size();
  // The larger ratio fills the parent in both directions and lets the rest stick out. An object of
  // 1000 by 1000 in a parent of 1920 by 1080 is scaled by 1.92.
  const float scale = std::max(parent.x / own.x, parent.y / own.y);
  GameObject().scale = {scale, scale};

  // In that example nothing is hidden at the sides and 420 at the top and bottom each. A leans.y
  // of 1 moves the object down by 420, which brings its upper edge into view.
  const Vector2 hiddenAtEachEnd = (own * scale - parent) * 0.5f;
  const float shiftX = rect->IsRightToLeft() ? leans.x : -leans.x;
  rect->SetOffset({shiftX * hiddenAtEachEnd.x, -leans.y * hiddenAtEachEnd.y});
}

void Turning::AddFields(Fields& fields) { fields.Add("speed", speed); }
void Turning::ShowFrame(float) {
  // The speed counts per second of real time, and a positive one lowers the angle.
  GameObject().turn = WrapAngle(GameObject().turn - speed * GetScene().GetClock().UnscaledDeltaTime());
}

}  // namespace warfleet::ui
