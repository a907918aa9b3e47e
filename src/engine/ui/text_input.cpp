/*
 * Lets the player edit a line of UTF-8 text, in at most one field at a time, which s_active holds
 * for the whole program. Begin and End hand that role from field to field and switch Input's flag
 * and the device's text input along with it. In each frame the active field takes the typed text
 * first, then Delete, then the caret keys, and last whatever ends editing. Insert and Erase build
 * a new string and place the caret for it before they pass it to SetText, which updates the label
 * and raises _changed.
 */
#include "engine/ui/text_input.h"

#include "engine/base/device.h"
#include "engine/base/utf8.h"
#include "engine/drawing/painter.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"

namespace warfleet::ui {

static const RegisterComponents<TextInput> registered;

using Kind = PointerEvent::Kind;

static Ref<TextInput> s_active;

// Counts only the bytes that begin a character, so "né", which is three bytes long, counts as two.
static int CountCharacters(std::string_view text) {
  return static_cast<int>(
      std::count_if(text.begin(), text.end(), [](char byte) { return !utf8::IsContinuation(byte); }));
}

void TextInput::AddFields(Fields& fields) {
  fields.Add("text", _text).Main();
  fields.Add("placeholder", _placeholder);
  fields.Add("mostCharacters", _mostCharacters).Within(0, 10000);
  fields.Add("label", _label).Child("Label");
  fields.Add("idle", _idle).Optional();
  fields.Add("focused", _focused).Optional();
  fields.Add("off", _off).Optional();
  fields.Add("isInteractable", _isInteractable);
}

void TextInput::OnCreated() {
  _caret = _text.size();
  Show();
}

// Without this, a hidden field would stay the active one and leave Input's flag set.
void TextInput::OnSwitchedOff() { End(); }

bool TextInput::IsActive() const { return s_active.Get() == this; }
TextInput* TextInput::Writing() { return s_active.Get(); }

void TextInput::Begin() {
  if (IsActive() || !_isInteractable) return;
  // The other field must end before s_active changes: End does nothing in a field that isn't
  // active, and its cleanup has to come before the two switches below.
  if (TextInput* const other = s_active.Get()) other->End();
  s_active = this;
  Input::Current().isTextFieldActive = true;
  Device::SetTextInputActive(true);
  _caret = _text.size();
  _isAllSelected = !_text.empty();
  _blink = 0;
  Show();
}

void TextInput::End() {
  if (!IsActive()) return;
  // Cleared before Show, which chooses the plate and the placeholder by IsActive.
  s_active = nullptr;
  Input::Current().isTextFieldActive = false;
  Device::SetTextInputActive(false);
  Show();
}

void TextInput::SetInteractable(bool interactable) {
  _isInteractable = interactable;
  if (!interactable) End();
  Show();
}

void TextInput::SetFocused(bool focused) {
  if (focused) return Begin();
  End();
}

void TextInput::Show() {
  // The plate for "off" wins over the other two. If the chosen picture is null, the image keeps
  // the sprite it has.
  const Picture* plate = IsActive() ? _focused : _idle;
  if (!_isInteractable) plate = _off;
  Image* const image = GameObject().Find<Image>();
  if (image && plate) image->SetSprite(plate);

  constexpr float placeholderAlpha = 0.5f, disabledAlpha = 0.35f;
  // The placeholder disappears as soon as editing begins, even while the text is still empty.
  const bool showsPlaceholder = _text.empty() && !IsActive();
  _label->SetText(showsPlaceholder ? texts::Find(_placeholder) : _text);
  float alpha = showsPlaceholder ? placeholderAlpha : 1;
  if (!_isInteractable) alpha = disabledAlpha;
  _label->SetAlpha(alpha);
}

void TextInput::SetText(std::string text) {
  // An unchanged text raises no event, so a listener may set the same text again without causing a
  // loop.
  if (text == _text) return;
  _text = std::move(text);
  // The old caret may lie beyond the new text or inside one of its characters. In "aé", offset 2
  // is the second byte of é, so the caret steps back to 1.
  _caret = std::min(_caret, _text.size());
  while (_caret > 0 && _caret < _text.size() && utf8::IsContinuation(_text[_caret])) --_caret;
  Show();
  _changed.Raise();
}

// Inserts as much of the typed text as fits, in place of the selected text.
void TextInput::Insert(std::string_view typed) {
  // Selected text is about to be replaced, so it doesn't count towards the limit. With a limit of
  // 20 and 18 characters unselected, room is 2; with all of them selected, it is 20.
  std::string text = _isAllSelected ? "" : _text;
  int room = _mostCharacters == 0 ? std::numeric_limits<int>::max() : _mostCharacters - CountCharacters(text);
  std::string added;
  for (size_t i = 0; i < typed.size() && room > 0; i = utf8::Next(typed, i)) {
    // Control characters are skipped without using up room. The cast matters where char is signed:
    // the bytes of characters beyond ASCII would be negative there and pass for control
    // characters.
    const bool isControl = static_cast<unsigned char>(typed[i]) < ' ';
    if (isControl) continue;
    added += typed.substr(i, utf8::Next(typed, i) - i);
    --room;
  }
  // If nothing can be added, the text and the selection stay as they were.
  if (added.empty()) return;

  // The local text is empty in this case, and inserting at the old offset would be past its end.
  if (_isAllSelected) _caret = 0;
  _isAllSelected = false;
  text.insert(_caret, added);
  _caret += added.size();
  SetText(std::move(text));
}

// Erases these bytes or, if everything is selected, the whole text.
void TextInput::Erase(size_t from, size_t to) {
  if (_isAllSelected) {
    from = 0;
    to = _text.size();
    _isAllSelected = false;
  }
  if (from == to) return;
  std::string text = _text;
  text.erase(from, to - from);
  // Must be set here, because SetText only limits the caret to the new length. A backspace in
  // "abcd" at caret 2 erases byte 1; the caret would otherwise stay at 2, behind the "c".
  _caret = from;
  SetText(std::move(text));
}

// Inserts the text and erases a character for each backspace in it.
void TextInput::TakeTypedText(const std::string& typed) {
  for (size_t start = 0; start < typed.size();) {
    // Handles the text piece by piece: "ab\bc" inserts "ab", erases the "b" and inserts "c".
    // Without a further backspace, find returns npos, which min turns into the end of the text.
    const size_t end = std::min(typed.find('\b', start), typed.size());
    Insert(std::string_view(typed).substr(start, end - start));
    const bool isBackspace = end < typed.size();
    if (isBackspace) Erase(utf8::Before(_text, _caret), _caret);
    start = end + 1;
  }
}

void TextInput::MoveCaret() {
  namespace keys = warfleet::keys;
  const Input& input = Input::Current();
  const auto wentDown = [&input](KeyCode key) { return input.WentDown(key); };
  if (std::ranges::none_of(std::array{keys::LeftArrow, keys::RightArrow, keys::Home, keys::End}, wentDown)) return;
  // A caret key drops the selection but keeps the text. The caret then moves from where it was,
  // which after Begin is the end.
  _isAllSelected = false;

  KeyCode back = keys::LeftArrow, forward = keys::RightArrow;
  const bool isRightToLeft = _label->CaretAt(0) > _label->CaretAt(_text.size());  // the text starts at the right
  // The arrows follow what is seen: in right-to-left text, the left arrow moves forward through
  // the bytes.
  if (isRightToLeft) std::swap(back, forward);
  if (input.WentDown(back)) _caret = utf8::Before(_text, _caret);
  if (input.WentDown(forward)) _caret = utf8::Next(_text, _caret);
  if (input.WentDown(keys::Home)) _caret = 0;
  if (input.WentDown(keys::End)) _caret = _text.size();
}

void TextInput::ShowFrame(float) {
  namespace keys = warfleet::keys;
  if (!IsActive()) return;
  _blink += GetScene().GetClock().UnscaledDeltaTime();

  const Input& input = Input::Current();
  const size_t caretBefore = _caret;
  TakeTypedText(input.typedText);
  if (input.WentDown(keys::Delete)) Erase(_caret, utf8::Next(_text, _caret));
  MoveCaret();
  // Restarts the blinking, so that the caret is visible while the player types or moves it.
  if (_caret != caretBefore || !input.typedText.empty()) _blink = 0;

  if (input.WentDown(keys::Return) || input.WentDown(keys::KeypadEnter)) {
    // Ends before the event, so that a listener can begin this field again without having that
    // undone here.
    End();
    _submitted.Raise();
  } else if (input.WentDown(keys::Escape)) {
    End();
  } else if (input.isPointerDown) {
    // A press outside the field ends editing.
    Rect& own = Rect::Of(GameObject());
    if (!own.ScreenBox().Contains(input.pointerPosition)) End();
  }
}

// Returns the gap between characters that is nearest to a point in the window. Slow: typesets the text for every gap.
size_t TextInput::FindGapNear(Vector2 position) const {
  const float x = Rect::Of(_label->GameObject()).FromScreen(position).x;
  const auto distanceTo = [&](size_t gap) { return std::abs(_label->CaretAt(gap) - x); };
  size_t gap = 0, nearest = 0;
  float shortest = distanceTo(nearest);
  while (gap < _text.size()) {
    gap = utf8::Next(_text, gap);
    const float distance = distanceTo(gap);
    // On a tie the earlier gap stays. With gaps at x 0, 10 and 20 and a point at 14, the distances
    // are 14, 4 and 6, so the second gap wins. The loop goes through all gaps and doesn't stop
    // when the distance grows.
    if (distance >= shortest) continue;
    nearest = gap;
    shortest = distance;
  }
  return nearest;
}

bool TextInput::OnPointer(const PointerEvent& event) {
  if (event.kind == Kind::Down && _isInteractable) {
    // Begin puts the caret at the end and selects everything, so the caret and the selection for
    // the press must be set after it.
    Begin();
    _caret = FindGapNear(event.position);
    _isAllSelected = false;
    _blink = 0;
  }
  // A disabled field takes these events too, although it doesn't react to them.
  return event.kind == Kind::Down || event.kind == Kind::Up || event.kind == Kind::Click;
}

// Draws the blinking caret or, if the whole text is selected, an area behind it.
void TextInput::Draw(Painter& painter) const {
  if (!IsActive()) return;
  constexpr float halfHeight = 0.55f;  // of the caret and the area, times the font size
  const float half = _label->Size() * halfHeight;
  const auto pointAt = [this](size_t byte) {
    return _label->GameObject().ToParent().Point({_label->CaretAt(byte), 0});
  };
  if (_isAllSelected) {
    constexpr float margin = 4;
    const Vector2 begin = pointAt(0), end = pointAt(_text.size());  // swapped in right-to-left text
    const float left = std::min(begin.x, end.x) - margin;
    const float right = std::max(begin.x, end.x) + margin;
    return painter.Area({{left, begin.y - half}, {right, begin.y + half}}, Brass.WithAlpha(0.35f));
  }

  constexpr float blinkInS = 1, visibleInS = 0.55f, caretWidth = 3;
  // The caret shows for the first 0.55 s of each second: at a _blink of 1.3 the remainder is 0.3
  // and it is drawn, at 1.7 it is not.
  if (std::fmod(_blink, blinkInS) > visibleInS) return;
  const Vector2 caret = pointAt(_caret);
  painter.Area({{caret.x, caret.y - half}, {caret.x + caretWidth, caret.y + half}}, Brass);
}

}  // namespace warfleet::ui
