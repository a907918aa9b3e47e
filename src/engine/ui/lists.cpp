#include "engine/ui/lists.h"

#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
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
bool ScrollView::StartsAtRight() const { return _isSideways && _rect->IsMirrored() != _rect->IsRightToLeft(); }

void ScrollView::SetSideways(bool isSideways) {
  if (std::exchange(_isSideways, isSideways) == isSideways) return;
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

void ScrollView::Show(Rect& element) {
  if (Canvas* const canvas = GameObject().FindAbove<Canvas>()) canvas->Layout();
  // Determines both ends of the element, measured from the start of the content.
  Affine frame;
  for (const SceneObject* object = &element.GameObject(); object != &_content->GameObject();
       object = object->Parent()) {
    if (!object->Parent()) return;
    frame = object->ToParent() * frame;
  }
  const Bounds own = element.Box(), all = _content->Box();
  const float start = StartsAtRight() ? all.max.x - frame.Point(own.max).x
                      : _isSideways   ? frame.Point(own.min).x - all.min.x
                                      : all.max.y - frame.Point(own.max).y;
  const float end = start + (_isSideways ? own.Size().x : own.Size().y);
  constexpr float padding = 12;
  if (start - padding < _at) _target = start - padding;
  if (end + padding > _at + Length()) _target = end + padding - Length();
  _target = Clamp(_target, 0, MaxOffset());
  _isEasing = true;
}

bool ScrollView::OnKey(int key) {
  using namespace warfleet::keys;
  if (!_isEasing) _target = _at;
  const float line = 130, page = 0.9f * Length(), before = _target;
  const KeyCode back = StartsAtRight() ? RightArrow : _isSideways ? LeftArrow : UpArrow;
  const KeyCode on = StartsAtRight() ? LeftArrow : _isSideways ? RightArrow : DownArrow;
  _target += key == back       ? -line
             : key == on       ? line
             : key == PageUp   ? -page
             : key == PageDown ? page
             : key == Home     ? -MaxOffset()
             : key == End      ? MaxOffset()
                               : 0;
  _target = Clamp(_target, 0, MaxOffset());
  _isEasing = true;
  _speed = 0;
  return _target != before;  // at either end of the list, the arrow keys move the focus out of it
}

void ScrollView::Apply() {
  const float pixels = _rect->PixelsPerUnit();
  const float at = std::round(_at * pixels) / pixels;  // whole pixels keep text sharp
  _content->SetOffset(_isSideways ? Vector2{StartsAtRight() ? at : -at, 0} : Vector2{0, at});
}

void ScrollView::ShowLate(float) {
  const float elapsed = GetScene().GetClock().UnscaledDeltaTime();
  if (elapsed <= 0 || _isBarHeld) return Apply();
  const float longest = MaxOffset();
  if (!_isDragged) {
    if (Input::Current().isPointerDown) _speed = 0;  // a press stops a list that is still moving
    if (_isEasing) {
      _at = Lerp(_target, _at, std::exp(-elapsed * 16));
      if (std::abs(_at - _target) < 0.5f) _at = _target, _isEasing = false;
    } else if (_speed != 0) {
      _at += _speed * elapsed;
      _speed *= std::exp(-elapsed * 3.2f);
      if (std::abs(_speed) < 12) _speed = 0;
    }
    // A list that was pulled beyond either end springs back.
    const float within = Clamp(_at, 0, longest);
    if (within != _at) {
      _speed *= std::exp(-elapsed * 20);
      _at = Lerp(within, _at, std::exp(-elapsed * 14));
      if (std::abs(_at - within) < 0.5f) _at = within;
    }
  }
  Apply();
}

bool ScrollView::OnPointer(const PointerEvent& event) {
  const float pixels = std::max(0.01f, _rect->PixelsPerUnit());
  const auto along = [&](Vector2 v) { return (StartsAtRight() ? v.x : _isSideways ? -v.x : v.y) / pixels; };
  switch (event.kind) {
    case Kind::Down:
      _speed = 0;
      _isEasing = false;
      if (_bar && MaxOffset() > 0) {
        const Vector2 at = _rect->FromScreen(event.position);
        const Bounds bar = Bar();
        _isBarHeld = _isSideways ? at.y < bar.max.y + 8 : at.x > bar.min.x - 8 && at.x < bar.max.x + 8;
      }
      return _isBarHeld;
    case Kind::BeginDrag: {
      if (_isBarHeld) return true;
      const bool isAlong = _isSideways ? std::abs(event.delta.x) > std::abs(event.delta.y)
                                       : std::abs(event.delta.y) > std::abs(event.delta.x);
      if (!isAlong || event.button != 0) return false;  // the player may be dragging a card out of the list
      if (!std::exchange(_isDragged, true)) _finger = event.pointer;
      return true;
    }
    case Kind::Drag: {
      if (_isDragged && event.pointer != _finger) return true;  // only the first finger moves the list
      const float longest = MaxOffset();
      if (_isBarHeld) {
        const Bounds bar = Bar(), handle = Handle();
        const float room = _isSideways ? bar.Size().x - handle.Size().x : bar.Size().y - handle.Size().y;
        if (room > 0) _at = Clamp(_at - along(event.delta) * longest / room, 0, longest);
        return true;
      }
      float step = along(event.delta);
      if (_at < 0 || _at > longest) step *= 0.4f;
      _at += step;
      const float elapsed = std::max(0.004f, GetScene().GetClock().UnscaledDeltaTime());
      _speed = Lerp(_speed, Clamp(step / elapsed, -9000, 9000), 0.4f);
      return true;
    }
    case Kind::EndDrag:
      if (event.pointer == _finger) _isDragged = false;
      return true;
    case Kind::Up: return std::exchange(_isBarHeld, false);
    case Kind::Wheel: {
      if (MaxOffset() <= 0) return false;
      if (!_isEasing) _target = _at;
      const float turn =
          _isSideways && event.delta.x != 0 ? (StartsAtRight() ? event.delta.x : -event.delta.x) : event.delta.y;
      _target = Clamp(_target - turn * 130, 0, MaxOffset());
      _isEasing = true;
      _speed = 0;
      return true;
    }
    default: return false;
  }
}

Bounds ScrollView::Bar() const {
  const Bounds box = _rect->Box();
  const float width = _bar ? _bar->box.Size().x : 0;
  if (!_isSideways && _rect->IsRightToLeft()) return {box.min, {box.min.x + width, box.max.y}};
  return _isSideways ? Bounds{box.min, {box.max.x, box.min.y + width}}
                     : Bounds{{box.max.x - width, box.min.y}, box.max};
}

Bounds ScrollView::Handle() const {
  Bounds bar = Bar();
  const float length = _isSideways ? bar.Size().x : bar.Size().y;
  const float own = std::max(60.0f, length * Length() / (Length() + MaxOffset()));
  const float start = (length - own) * (StartsAtRight() ? 1 - Position() : Position());
  if (_isSideways) return {{bar.min.x + start, bar.min.y}, {bar.min.x + start + own, bar.max.y}};
  return {{bar.min.x, bar.max.y - start - own}, {bar.max.x, bar.max.y - start}};
}

void ScrollView::BeforeDraw(Painter& painter) const {
  if (_rect) painter.Clip(_rect->Box());
}

void ScrollView::Draw(Painter& painter) const {
  if (!_rect || !_bar || !_barHandle || MaxOffset() <= 0) return;
  // A horizontal bar is drawn as a vertical one, rotated.
  const auto plate = [&](const Picture& picture, const Bounds& box) {
    const Affine before = painter.state.frame;
    if (_isSideways) {
      painter.state.frame = before * Affine{0, 1, -1, 0, box.max.x, box.min.y};
      painter.Plate(picture, {{0, 0}, {box.Size().y, box.Size().x}});
      painter.state.frame = before;
    } else {
      painter.Plate(picture, box);
    }
  };
  plate(*_bar, Bar());
  plate(_isBarHeld && _barHandleDown ? *_barHandleDown : *_barHandle, Handle());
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
  const int selected = std::exchange(_selected, -1);
  _selected = _options.empty() ? 0 : std::clamp(selected, 0, static_cast<int>(_options.size()) - 1);
  ShowSelected();
  if (_selected != selected) _changed.Raise(_selected);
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
    row.Find<DropdownOption>()->index = static_cast<int>(i);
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
    ButtonLook* const look = row->IsRemoved() ? nullptr : row->Find<ButtonLook>();
    if (look) look->SetSelected(row->Get<DropdownOption>().index == _selected);
  }
  _popup->SetActive(true);
  Rect& own = Rect::Of(GameObject());
  const Bounds screen = own.ScreenBox();
  const float pixels = std::max(0.01f, own.PixelsPerUnit());
  const float below = screen.min.y / pixels - 12;
  const float above = (static_cast<float>(Screen::Current().height) - screen.max.y) / pixels - 12;
  Rect& list = Rect::Of(*_list);
  const Rect& content = Rect::Of(*_option->Parent());
  const float fullHeight = content.NaturalHeight(list.Size().x) + 32;
  const bool opensUp = fullHeight > below && above > below;
  const float height = std::min({fullHeight, opensUp ? above : below, 640.0f});
  list.height = height;
  list.top = opensUp ? None : own.Size().y - 4;
  list.bottom = opensUp ? own.Size().y : None;
  list.Changed();
  for (const SceneObject* row : _option->Parent()->Children()) {
    if (row->IsRemoved() || !row->IsActive() || row->Get<DropdownOption>().index != _selected) continue;
    _list->GetBelow<ScrollView>().SetPosition(0);
    _list->GetBelow<ScrollView>().Show(row->Get<Rect>());
  }
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetSelected(true);
}

void Dropdown::Close() {
  if (!IsOpen()) return;
  _popup->SetActive(false);
  if (ButtonLook* const look = GameObject().Find<ButtonLook>()) look->SetSelected(false);
}

bool Dropdown::OnPointer(const PointerEvent& event) {
  const ButtonLook* const look = GameObject().Find<ButtonLook>();
  if (event.kind != Kind::Click || (look && !look->IsInteractable())) return false;
  ClickSound()();
  IsOpen() ? Close() : Open();
  return true;
}

bool DropdownOption::OnPointer(const PointerEvent& event) {
  Dropdown* const dropdown = GameObject().FindAbove<Dropdown>();
  if (!dropdown) return false;
  if (index < 0) {  // the curtain: the player has pressed outside the list
    if (event.kind == Kind::Down) dropdown->Close();
    return event.kind != Kind::Wheel && event.kind != Kind::Enter;
  }
  if (event.kind != Kind::Click) return false;
  ClickSound()();
  dropdown->Close();
  dropdown->Select(index);
  return true;
}

}  // namespace warfleet::ui
