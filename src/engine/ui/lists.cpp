#include "engine/ui/lists.h"

#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/pointer.h"
#include "engine/ui/texts.h"

namespace warfleet::ui {

static const RegisterComponents<ScrollView, Dropdown, DropdownOption> registered;

using Kind = PointerEvent::Kind;

// ---------------------------------------------------------------- scroll views

void ScrollView::AddFields(Fields& fields) {
  fields.Add("isSideways", _isSideways).Main();
  fields.Add("content", _content).Child("Content");
  fields.Add("bar", _bar).Optional();
  fields.Add("barHandle", _barHandle).Optional();
  fields.Add("barHandleDown", _barHandleDown).Optional();
}

void ScrollView::OnSwitchedOn() {
  Graphic::OnSwitchedOn();
  _rect->clipping = this;
  if (!_content) _content = &Rect::Of(GameObject().Child("Content"));
  _content->skipsUnseen = true;
}

void ScrollView::OnSwitchedOff() {
  _isDragged = _isBarHeld = _isEasing = false;
  _speed = 0;
}

float ScrollView::Length() const { return _isSideways ? _rect->Size().x : _rect->Size().y; }

float ScrollView::MaxOffset() const {
  const Vector2 size = _content->Size();
  return std::max(0.0f, (_isSideways ? size.x : size.y) - Length());
}

// Returns whether the view scrolls sideways and starts at its right end, as it does in right-to-left languages.
bool ScrollView::StartsAtRight() const { return _isSideways && _rect->AreSidesSwapped(); }

void ScrollView::SetSideways(bool isSideways) {
  if (isSideways == _isSideways) return;
  _isSideways = isSideways;
  _at = _target = _speed = 0;
  _isEasing = _isDragged = _isBarHeld = false;
  Apply();
}

float ScrollView::Position() const { return MaxOffset() > 0 ? Clamp(_at / MaxOffset(), 0, 1) : 0; }

void ScrollView::SetPosition(float fraction) {
  if (Canvas* const canvas = GameObject().FindAbove<Canvas>()) canvas->Layout();
  _at = _target = Clamp(fraction, 0, 1) * MaxOffset();
  _speed = 0;
  _isEasing = false;
  Apply();
}

float ScrollView::StartOf(const Bounds& element) const {
  const Bounds content = _content->Box();
  if (StartsAtRight()) return content.max.x - element.max.x;
  return _isSideways ? element.min.x - content.min.x : content.max.y - element.max.y;
}

void ScrollView::Show(Rect& element) {
  if (Canvas* const canvas = GameObject().FindAbove<Canvas>()) canvas->Layout();
  if (!IsWithin(&element.GameObject(), &_content->GameObject())) return;
  const Affine toContent = FrameWithin(element.GameObject(), _content->GameObject());
  const Bounds box = toContent.Box(element.Box());
  const float start = StartOf(box);
  const float end = start + (_isSideways ? box.Size().x : box.Size().y);

  constexpr float padding = 12;
  const float wantedStart = start - padding, wantedEnd = end + padding;
  const float visibleStart = _at, visibleEnd = _at + Length();
  _speed = 0;
  _target = _at;  // a visible element stays where it is
  if (wantedStart < visibleStart) _target = wantedStart;
  if (wantedEnd > visibleEnd) _target = wantedEnd - Length();
  _target = Clamp(_target, 0, MaxOffset());
  _isEasing = true;
}

constexpr float LineStep = 130;  // units per press of an arrow key, or notch of the wheel

bool ScrollView::OnKey(int key) {
  using namespace warfleet::keys;
  KeyCode back = _isSideways ? LeftArrow : UpArrow, forward = _isSideways ? RightArrow : DownArrow;
  if (StartsAtRight()) std::swap(back, forward);

  const float page = 0.9f * Length();  // keeps a little of what was visible before
  float step = 0;
  if (key == back) step = -LineStep;
  if (key == forward) step = LineStep;
  if (key == PageUp) step = -page;
  if (key == PageDown) step = page;
  if (key == Home) step = -MaxOffset();
  if (key == End) step = MaxOffset();
  return EaseBy(step);  // false for other keys, and at either end, where the arrow keys move the focus out of the list
}

bool ScrollView::EaseBy(float step) {
  if (!_isEasing) _target = _at;
  const float before = _target;
  _target = Clamp(_target + step, 0, MaxOffset());
  _isEasing = true;
  _speed = 0;
  return _target != before;
}

void ScrollView::Apply() {
  const float pixels = _rect->PixelsPerUnit();
  const float at = std::round(_at * pixels) / pixels;  // whole pixels keep text sharp
  _content->SetOffset(_isSideways ? Vector2{StartsAtRight() ? at : -at, 0} : Vector2{0, at});
}

void ScrollView::ShowLate(float) {
  const float elapsed = GetScene().GetClock().UnscaledDeltaTime();
  if (elapsed > 0 && !_isBarHeld && !_isDragged) {
    Glide(elapsed);
    SpringBack(elapsed);
  }
  const bool isHeldStill = _isDragged && Input::Current().changes.empty();
  constexpr float slowing = 15;                             // per second
  if (isHeldStill) _speed *= std::exp(-elapsed * slowing);  // so that the list doesn't run on when it is released
  Apply();
}

constexpr float CloseEnough = 0.5f;  // units; at this distance from its target, the list jumps there

void ScrollView::Glide(float elapsed) {
  constexpr float easing = 16, friction = 3.2f;    // per second
  constexpr float minSpeed = 12;                   // units per second
  if (Input::Current().isPointerDown) _speed = 0;  // a press stops a list that is still moving
  if (_isEasing) {
    _at = Lerp(_target, _at, std::exp(-elapsed * easing));
    if (std::abs(_at - _target) < CloseEnough) {
      _at = _target;
      _isEasing = false;
    }
  } else if (_speed != 0) {
    _at += _speed * elapsed;
    _speed *= std::exp(-elapsed * friction);
    if (std::abs(_speed) < minSpeed) _speed = 0;
  }
}

// A list that was pulled beyond either end springs back.
void ScrollView::SpringBack(float elapsed) {
  const float within = Clamp(_at, 0, MaxOffset());
  if (within == _at) return;
  constexpr float braking = 20, pull = 14;  // per second
  _speed *= std::exp(-elapsed * braking);
  _at = Lerp(within, _at, std::exp(-elapsed * pull));
  if (std::abs(_at - within) < CloseEnough) _at = within;
}

bool ScrollView::OnPointer(const PointerEvent& event) {
  switch (event.kind) {
    case Kind::Down:
      _speed = 0;
      _isEasing = false;
      _isBarHeld = _bar && MaxOffset() > 0 && IsOnBar(_rect->FromScreen(event.position));
      return _isBarHeld;
    case Kind::BeginDrag: return BeginDrag(event);
    case Kind::Drag: Drag(event); return true;
    case Kind::EndDrag:
      if (event.pointer == _finger) _isDragged = false;
      return true;
    case Kind::Up: return std::exchange(_isBarHeld, false);
    case Kind::Wheel: return TurnWheel(event.delta);
    default: return false;
  }
}

// Scrolls back for notches upwards, and towards the side to which the wheel is tilted.
bool ScrollView::TurnWheel(Vector2 notches) {
  if (MaxOffset() <= 0) return false;
  float notchesBack = notches.y;
  if (_isSideways && notches.x != 0) notchesBack = StartsAtRight() ? notches.x : -notches.x;
  EaseBy(-notchesBack * LineStep);
  return true;
}

bool ScrollView::IsOnBar(Vector2 point) const {
  constexpr float margin = 8;  // makes the narrow bar easier to hit
  const Bounds bar = BarBox();
  if (_isSideways) return point.y < bar.max.y + margin;
  return point.x > bar.min.x - margin && point.x < bar.max.x + margin;
}

bool ScrollView::BeginDrag(const PointerEvent& event) {
  if (_isBarHeld) return true;
  const float across = std::abs(event.delta.x), upOrDown = std::abs(event.delta.y);
  const bool isAlong = _isSideways ? across > upOrDown : upOrDown > across;
  if (!isAlong || event.button != 0) return false;  // the player may be dragging a card out of the list
  if (!_isDragged) _finger = event.pointer;
  _isDragged = true;
  _isEasing = false;  // a row under the pointer takes the press, so the list may still be moving by itself
  return true;
}

void ScrollView::Drag(const PointerEvent& event) {
  const bool isSecondFinger = _isDragged && event.pointer != _finger;
  if (isSecondFinger) return;  // only the first finger moves the list
  if (_isBarHeld) return DragBar(event);
  DragContent(event);
}

float ScrollView::Along(Vector2 pixels) const {
  const float pixelsPerUnit = _rect->PixelsPerUnit();
  if (!_isSideways) return pixels.y / pixelsPerUnit;
  return (StartsAtRight() ? pixels.x : -pixels.x) / pixelsPerUnit;
}

void ScrollView::DragBar(const PointerEvent& event) {
  const Vector2 bar = BarBox().Size(), handle = HandleBox().Size();
  const float room = _isSideways ? bar.x - handle.x : bar.y - handle.y;
  const float longest = MaxOffset();
  if (room > 0) _at = Clamp(_at - Along(event.delta) * longest / room, 0, longest);
}

void ScrollView::DragContent(const PointerEvent& event) {
  constexpr float resistance = 0.4f;  // fraction of the pointer's movement that a list follows beyond its end
  float step = Along(event.delta);
  const bool isBeyondEnd = _at < 0 || _at > MaxOffset();
  if (isBeyondEnd) step *= resistance;
  _at += step;

  constexpr float maxSpeed = 9000;   // units per second
  constexpr float smoothing = 0.4f;  // evens out irregular movements
  constexpr float minFrameInS = 0.004f;
  const float elapsed = std::max(minFrameInS, GetScene().GetClock().UnscaledDeltaTime());
  const float speed = Clamp(step / elapsed, -maxSpeed, maxSpeed);
  _speed = Lerp(_speed, speed, smoothing);
}

Bounds ScrollView::BarBox() const {
  const Bounds box = _rect->Box();
  const float width = _bar ? _bar->box.Size().x : 0;
  if (_isSideways) return {box.min, {box.max.x, box.min.y + width}};
  if (_rect->IsRightToLeft()) return {box.min, {box.min.x + width, box.max.y}};
  return {{box.max.x - width, box.min.y}, box.max};
}

Bounds ScrollView::HandleBox() const {
  constexpr float minLength = 60;
  const Bounds bar = BarBox();
  const float barLength = _isSideways ? bar.Size().x : bar.Size().y;
  const float length = std::max(minLength, barLength * Length() / (Length() + MaxOffset()));
  const float start = (barLength - length) * (StartsAtRight() ? 1 - Position() : Position());
  if (_isSideways) return {{bar.min.x + start, bar.min.y}, {bar.min.x + start + length, bar.max.y}};
  return {{bar.min.x, bar.max.y - start - length}, {bar.max.x, bar.max.y - start}};
}

void ScrollView::BeforeDraw(Painter& painter) const {
  if (_rect) painter.Clip(_rect->Box());
}

// Draws a plate after a quarter turn, because the pictures are those of an upright scroll bar.
static void DrawTurnedPlate(Painter& painter, const Picture& plate, const Bounds& box) {
  const Vector2 uprightSize{box.Size().y, box.Size().x};
  const Affine quarterTurn{0, 1, -1, 0, box.max.x, box.min.y};  // its origin is the lower right corner
  const Affine before = painter.state.frame;
  painter.state.frame = before * quarterTurn;
  painter.Plate(plate, {{0, 0}, uprightSize});
  painter.state.frame = before;
}

void ScrollView::Draw(Painter& painter) const {
  if (!_rect || !_bar || !_barHandle || MaxOffset() <= 0) return;
  const Picture& handle = _isBarHeld && _barHandleDown ? *_barHandleDown : *_barHandle;
  if (_isSideways) {
    DrawTurnedPlate(painter, *_bar, BarBox());
    DrawTurnedPlate(painter, handle, HandleBox());
  } else {
    painter.Plate(*_bar, BarBox());
    painter.Plate(handle, HandleBox());
  }
}

// ---------------------------------------------------------------- dropdown lists

void Dropdown::AddFields(Fields& fields) {
  fields.Operation("Close", [this] { Close(); });
  fields.Add("options", _options).Main();
  fields.Add("keys", _keys);
  fields.Add("selected", _selected);
  fields.Add("symbols", _symbols);
  fields.Add("label", _label).Child("Label");
  fields.Add("symbol", _symbol).Optional();
  fields.Add("popup", _popup).Child("Popup");
  fields.Add("list", _list).Child("Popup/List");
  fields.Add("option", _option).Child("Popup/List/View/Content/Option");
}

void Dropdown::OnCreated() {
  if (!_keys.empty()) _options.clear();
  for (const std::string& key : _keys) _options.push_back(texts::Find(key));
  Select(_selected);
}
void Dropdown::OnSwitchedOff() { Close(); }

void Dropdown::SetOptions(std::vector<std::string> options) {
  Close();
  _options = std::move(options);
  _isFilled = false;
  const int before = _selected;
  _selected = _options.empty() ? 0 : std::clamp(before, 0, static_cast<int>(_options.size()) - 1);
  ShowSelected();
  if (_selected != before) _changed.Raise(_selected);
}

void Dropdown::Select(int index) {
  if (index < 0 || index >= static_cast<int>(_options.size())) return;
  const bool isNew = index != _selected;
  _selected = index;
  ShowSelected();
  if (isNew) _changed.Raise(_selected);
}

void Dropdown::ShowSelected() {
  const auto index = static_cast<size_t>(_selected);
  _label->SetText(_options.empty() ? "" : _options[index]);
  if (_symbol) _symbol->SetSprite(SymbolOf(index));
}

void Dropdown::Fill() {
  if (_isFilled) return;
  _isFilled = true;
  SceneObject& content = *_option->Parent();
  for (SceneObject* row : std::vector(content.Children())) {
    if (row != _option) row->Remove();
  }
  for (size_t i = 0; i < _options.size(); ++i) {
    SceneObject& row = Templates::Clone(*_option, content);
    row.Find<DropdownOption>()->option = static_cast<int>(i);
    row.GetBelow<Text>().SetText(_options[i]);
    if (_symbol) row.Child("Symbol").Get<Image>().SetSprite(SymbolOf(i));
    if (dressRow) dressRow(row, static_cast<int>(i));
    row.SetActive(true);
  }
}

void Dropdown::Open() {
  if (IsOpen() || _options.empty()) return;
  Fill();
  for (const SceneObject* row : _option->Parent()->Children()) {
    if (row->IsRemoved()) continue;
    ButtonLook* const look = row->Find<ButtonLook>();
    if (look) look->SetSelected(row->Get<DropdownOption>().option == _selected);
  }
  _popup->SetActive(true);
  PlaceList();
  ScrollToSelected();
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetSelected(true);
}

void Dropdown::PlaceList() {
  constexpr float margin = 12;  // between the list and the edge of the window
  constexpr float padding = 32;
  constexpr float maxHeight = 600;  // a list near the top ends above the buttons at the foot of the screen
  constexpr float overlap = 4;      // with the lower edge of the dropdown
  Rect& own = Rect::Of(GameObject());
  const Bounds box = own.ScreenBox();
  const float pixelsPerUnit = own.PixelsPerUnit();
  const float roomBelow = box.min.y / pixelsPerUnit - margin;
  const float roomAbove = (static_cast<float>(Screen::Current().height) - box.max.y) / pixelsPerUnit - margin;

  Rect& list = Rect::Of(*_list);
  Rect& content = Rect::Of(*_option->Parent());
  const float fullHeight = content.NaturalHeight(list.Size().x) + padding;
  const bool opensUp = fullHeight > roomBelow && roomAbove > roomBelow;
  list.height = std::min({fullHeight, opensUp ? roomAbove : roomBelow, maxHeight});
  // Hangs the list from the lower edge of the dropdown, or stands it on the upper edge.
  list.top = list.bottom = None;
  if (opensUp) {
    list.bottom = own.Size().y;
  } else {
    list.top = own.Size().y - overlap;
  }
  list.Changed();
}

void Dropdown::ScrollToSelected() {
  for (const SceneObject* row : _option->Parent()->Children()) {
    if (row->IsRemoved() || !row->IsActive() || row->Get<DropdownOption>().option != _selected) continue;
    auto& view = _list->GetBelow<ScrollView>();
    view.SetPosition(0);
    view.Show(row->Get<Rect>());
  }
}

void Dropdown::Close() {
  if (!IsOpen()) return;
  _popup->SetActive(false);
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetSelected(false);
}

bool Dropdown::OnPointer(const PointerEvent& event) {
  const ButtonLook* const look = GameObject().Find<ButtonLook>();
  if (event.kind != Kind::Click || (look && !look->IsInteractable())) return false;
  PlayClickSound();
  if (IsOpen()) {
    Close();
  } else {
    Open();
  }
  return true;
}

// The curtain is the transparent area around the open list. A press on it only closes the list.
static bool PressCurtain(Dropdown& dropdown, const PointerEvent& event) {
  if (event.kind == Kind::Down) dropdown.Close();
  const bool isPress = event.kind != Kind::Enter && event.kind != Kind::Wheel;
  return isPress;
}

bool DropdownOption::OnPointer(const PointerEvent& event) {
  Dropdown* const dropdown = GameObject().FindAbove<Dropdown>();
  if (!dropdown) return false;
  if (!option) return PressCurtain(*dropdown, event);  // only the curtain has no option
  if (event.kind != Kind::Click) return false;
  PlayClickSound();
  dropdown->Close();
  dropdown->Select(*option);
  return true;
}

}  // namespace warfleet::ui
