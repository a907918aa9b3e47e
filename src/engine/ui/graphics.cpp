#include "engine/ui/graphics.h"

#include "engine/base/utf8.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

static const RegisterComponents<Image, Text, LocalisedImage, LocalisedText, ObjectView, Mask> registered;

void Graphic::OnLoaded() { Rect::Of(GameObject()); }

void Graphic::OnSwitchedOn() {
  _rect = &Rect::Of(GameObject());
  _rect->Add(*this);
  const SceneObject* const parent = GameObject().Parent();
  _look = parent ? parent->FindAbove<ButtonLook>() : nullptr;
}

// ---------------------------------------------------------------- pictures

void Image::AddFields(Fields& fields) {
  fields.Add("sprite", _sprite).Optional().Main();
  fields.Add("colour", colour);
  fields.Add("fill", fill);
  fields.Add("fillAmount", fillAmount).Within(0, 1);
  fields.Add("keepsShape", keepsShape);
  fields.Add("covers", covers);
  fields.Add("turnsWithLanguage", turnsWithLanguage);
  fields.Add("takesPointer", takesPointer);
}

void Image::SetSprite(const Picture* sprite) {
  if (sprite == _sprite) return;
  const Vector2 before = _sprite ? _sprite->box.Size() : Vector2{};
  const Vector2 after = sprite ? sprite->box.Size() : Vector2{};
  _sprite = sprite;
  if (after != before) ContentChanged();
}

float Image::NaturalWidth() const { return _sprite ? _sprite->box.Size().x : -1; }
float Image::NaturalHeight(float width) const {
  if (!_sprite) return -1;
  const Vector2 size = _sprite->box.Size();
  return keepsShape && size.x > 0 ? width * size.y / size.x : size.y;
}

// Icon pictures are cream. Returns the tint that turns them into the given colour.
static Colour TintFromCream(const Colour& colour) {
  return {std::min(1.0f, colour.r / Cream.r), std::min(1.0f, colour.g / Cream.g), std::min(1.0f, colour.b / Cream.b),
          colour.a};
}

// Returns the tint for an icon. On a button, the button's look determines it, unless the icon has a colour of its own.
static Colour IconTint(const Colour& colour, const ButtonLook* button) {
  const bool isPlain = colour.r == 1 && colour.g == 1 && colour.b == 1;
  if (button && isPlain) return button->IconTint() * Colour{1, 1, 1, colour.a};
  Colour tint = colour == Colour{} ? colour : TintFromCream(colour);
  if (button) tint.a *= button->IconTint().a;
  return tint;
}

static void DrawPlainArea(Painter& painter, const Image& image) {
  Bounds box = image.GetRect().Box();
  switch (image.fill) {
    case Image::Fill::None: break;
    case Image::Fill::Right: box.max.x = Lerp(box.min.x, box.max.x, image.fillAmount); break;
    case Image::Fill::Left: box.min.x = Lerp(box.max.x, box.min.x, image.fillAmount); break;
    case Image::Fill::Up: box.max.y = Lerp(box.min.y, box.max.y, image.fillAmount); break;
    case Image::Fill::Radial: return painter.Pie(nullptr, box, image.fillAmount, {.colour = image.colour});
  }
  painter.Area(box, image.colour);
}

// Fills the box with the middle of a picture, without distortion.
static void DrawCropped(Painter& painter, const Picture& picture, const Bounds& box, PictureStyle style) {
  const Vector2 own = picture.box.Size(), size = box.Size();
  const Vector2 fullSize = own * std::max(size.x / own.x, size.y / own.y);
  // Rounding must not push the part beyond the picture: SDL rejects texture coordinates above 1 and draws nothing.
  const Vector2 halfPart{std::min(0.5f, size.x / fullSize.x / 2), std::min(0.5f, size.y / fullSize.y / 2)};
  style.part = {{0.5f - halfPart.x, 0.5f - halfPart.y}, {0.5f + halfPart.x, 0.5f + halfPart.y}};
  painter.Picture(picture, Bounds::Around(box.Centre(), fullSize), style);
}

void Image::Draw(Painter& painter) const {
  if (!_rect || colour.a <= 0) return;
  if (!_sprite) return DrawPlainArea(painter, *this);
  const bool isIcon = _sprite->name.starts_with("i-");
  PictureStyle style{.colour = isIcon ? IconTint(colour, _look) : colour};

  Bounds box = _rect->Box();
  const Vector2 own = _sprite->box.Size(), size = box.Size();
  const bool hasShape = own.x > 0 && own.y > 0;
  if (keepsShape && hasShape) box = Bounds::Around(box.Centre(), own * std::min(size.x / own.x, size.y / own.y));

  const Affine before = painter.state.frame;
  const Affine mirrored = before * Affine{-1, 0, 0, 1, box.min.x + box.max.x, 0};
  const bool turnsNow = turnsWithLanguage && _rect->IsRightToLeft();
  if (covers && hasShape && box.Size().x > 0 && box.Size().y > 0) {
    if (turnsNow) painter.state.frame = mirrored;
    DrawCropped(painter, *_sprite, box, style);
    painter.state.frame = before;
    return;
  }

  if (_rect->IsMirrored() != turnsNow) painter.state.frame = mirrored;
  switch (fill) {
    case Fill::None:
      if (!painter.Plate(*_sprite, box, style) && meanwhile) painter.Plate(*meanwhile, box, style);
      break;
    case Fill::Radial: painter.Pie(_sprite, box, fillAmount, style); break;
    case Fill::Right: style.part.max.x = fillAmount; break;
    case Fill::Left: style.part.min.x = 1 - fillAmount; break;
    case Fill::Up: style.part.max.y = fillAmount; break;
  }
  if (fill == Fill::Right || fill == Fill::Left || fill == Fill::Up) painter.Picture(*_sprite, box, style);
  painter.state.frame = before;
}

// ---------------------------------------------------------------- text

Text::Text() {
  colour = Cream;
  takesPointer = false;
}

void Text::AddFields(Fields& fields) {
  fields.Add("text", _text).Main();
  fields.Add("font", _font);
  fields.Add("size", _size).Within(4, 400);
  fields.Add("smallest", _smallest);
  fields.Add("lineHeight", _lineHeight);
  fields.Add("wraps", _wraps);
  fields.Add("capitals", _capitals);
  fields.Add("align", _align);
  fields.Add("vertical", _vertical);
  fields.Add("colour", colour);
  fields.Add("shadow", shadow);
  fields.Add("takesPointer", takesPointer);
}

void Text::OnSwitchedOn() {
  Graphic::OnSwitchedOn();
  Forget();
}

void Text::Forget() {
  _fittedTo = {-1, -1};
  _naturalWidth = -1;
}

void Text::SetText(std::string_view text) {
  if (text == _text) return;
  _text = text;
  Forget();
  ContentChanged();
}

void Text::SetSize(float size) {
  if (size == _size) return;
  _size = size;
  Forget();
  ContentChanged();
}

// Arabic needs more room for the dots and marks above and below its letters.
float Text::LineHeight() const { return texts::IsRightToLeft() ? 1.14f * _lineHeight : _lineHeight; }

Align Text::Turned() const {
  // Right-to-left text starts on the right. Paragraphs do so even if the layout isn't mirrored. In a flipped panel,
  // text changes sides as well, so that it stays next to its icon.
  const bool isFromRight = _rect && (_rect->IsRightToLeft() || (_wraps && texts::IsRightToLeft()));
  const bool isTurned = _rect && _rect->IsMirrored() != isFromRight;
  if (!isTurned || _align == Align::Centre) return _align;
  return _align == Align::Start ? Align::End : Align::Start;
}

static TextStyle::Align AlignOfLines(Align align) {
  if (align == Align::Start) return TextStyle::Align::Left;
  return align == Align::Centre ? TextStyle::Align::Centre : TextStyle::Align::Right;
}

TextBlock Text::Set(std::string_view text, float size, float width, float pixelsPerUnit) const {
  const texts::Look look = texts::LookOfLanguage();
  std::string_view font = _font;
  if (look.isBold && _font == "Body") font = "Strong";
  if (!look.font.empty() && fonts::Exists(look.font)) font = look.font;
  const TextStyle style{.font = font,
                        .size = size * look.size,
                        .width = width,
                        .align = AlignOfLines(Turned()),
                        .lineHeight = LineHeight() / look.size};  // cancels out look.size in the line spacing
  return TextBlock(text, style, pixelsPerUnit);
}

std::string Text::Shown() const { return _capitals ? texts::Capitals(_text, texts::Language()) : _text; }

float Text::NaturalWidth() const {
  if (_naturalWidth >= 0) return _naturalWidth;
  _naturalWidth = 0;
  if (!_text.empty()) _naturalWidth = std::ceil(Set(Shown(), _size, 0, _rect ? _rect->PixelsPerUnit() : 1).Size().x);
  return _naturalWidth;
}

float Text::NaturalHeight(float width) const {
  int lines = 1 + static_cast<int>(std::count(_text.begin(), _text.end(), '\n'));
  const bool breaks = _wraps && NaturalWidth() > width && width > 0;
  if (breaks) lines = Set(Shown(), _size, width, _rect ? _rect->PixelsPerUnit() : 1).Lines();
  return std::ceil(_size * LineHeight() * static_cast<float>(lines));
}

static float LengthOfLastLine(const TextBlock& block) {
  float lowest = 0, length = 0;
  for (const TextBlock::Run& run : block.Runs()) lowest = std::min(lowest, run.at.y);
  for (const TextBlock::Run& run : block.Runs()) {
    if (run.at.y <= lowest + 0.01f) length = std::max(length, run.at.x + run.width);
  }
  return length;
}

void Text::UpdateBlock(const std::string& text, float size, bool breaks, float pixelsPerUnit) const {
  const float room = _rect->Size().x;
  _fittedSize = size;
  _isWrapped = breaks;
  _block = Set(text, size, breaks ? room : 0, pixelsPerUnit);
  if (!breaks || Turned() != Align::Start) return;

  // Wraps at a smaller width if the last line would be a single short word.
  constexpr float shortestLastLine = 0.25f, narrowest = 0.6f, step = 0.05f;  // fractions of the width
  for (float fraction = 1 - step; fraction > narrowest; fraction -= step) {
    const bool endsWithShortLine = _block.Lines() > 1 && LengthOfLastLine(_block) < shortestLastLine * room;
    if (!endsWithShortLine) break;
    TextBlock narrower = Set(text, size, fraction * room, pixelsPerUnit);
    if (narrower.Lines() > _block.Lines()) break;
    _block = std::move(narrower);
  }
}

bool Text::IsTooWide() const { return _block.Size().x > _rect->Size().x + 1; }
bool Text::IsTooHigh() const { return _block.Size().y > _rect->Size().y + 0.35f * _fittedSize; }

// Returns the text at its normal size if it fits. Otherwise shrinks it, wraps it into two lines or, as a last resort,
// truncates it.
const TextBlock& Text::Fitted(float pixelsPerUnit) const {
  const Vector2 room = _rect->Size();
  // While the scale is changing, the old text block is stretched. The text is typeset again once the scale has settled.
  const float errorInPixels = std::abs(pixelsPerUnit - _block.PixelsPerUnit()) * _fittedSize;
  const bool isScaleChanging = pixelsPerUnit != _lastPixels;
  _lastPixels = pixelsPerUnit;
  if (_fittedTo == room && (errorInPixels < 0.6f || isScaleChanging)) return _block;
  _fittedTo = room;

  const std::string text = Shown();
  UpdateBlock(text, _size, _wraps, pixelsPerUnit);
  if (room.x <= 0) return _block;
  const float smallest = _smallest > 0 ? _smallest : 0.6f * _size;
  if (!_wraps && IsTooWide()) {
    const float fitting = _size * room.x / _block.Size().x;  // the font size at which a single line fits
    const bool isRoomForTwo = room.y > 2 * LineHeight() * 0.7f * _size && text.find(' ') != std::string::npos;
    if (fitting > 0.8f * _size || !isRoomForTwo) {
      UpdateBlock(text, std::max(smallest, std::floor(fitting)), false, pixelsPerUnit);
    } else {
      UpdateBlock(text, 0.9f * _size, true, pixelsPerUnit);
    }
  }

  // Letters are aligned to whole pixels, so shrunk text may be slightly wider than calculated.
  while (!_isWrapped && _fittedSize > smallest && IsTooWide())
    UpdateBlock(text, std::max(smallest, _fittedSize - 1), false, pixelsPerUnit);
  while (_isWrapped && _fittedSize > smallest && (IsTooWide() || IsTooHigh()))
    UpdateBlock(text, std::max(smallest, _fittedSize * 0.94f), true, pixelsPerUnit);
  if (!_isWrapped && IsTooWide()) Truncate(text, pixelsPerUnit);
  return _block;
}

void Text::Truncate(std::string text, float pixelsPerUnit) const {
  while (IsTooWide() && !text.empty()) {
    text.resize(utf8::Before(text, text.size()));
    _block = Set(text + "…", _fittedSize, 0, pixelsPerUnit);
  }
}

void Text::Draw(Painter& painter) const {
  if (_text.empty() || !_rect) return;
  const Bounds box = _rect->Box();
  if (!painter.Sees(box)) return;
  const TextBlock& block = Fitted(painter.PixelsPerUnit());
  const float size = _fittedSize;

  // The lines of an unwrapped block are already aligned around its origin.
  const float x = _isWrapped ? box.min.x : Lerp(box.min.x, box.max.x, ShareBefore(Turned()));
  constexpr float capitalHeight = 0.714f;  // times the font size
  const float height = (capitalHeight + static_cast<float>(block.Lines() - 1) * LineHeight()) * size;
  const float lead = (LineHeight() - capitalHeight) * 0.5f * size;
  float top = box.Centre().y + height / 2;
  if (_vertical == Vertical::Top) top = box.max.y - lead;
  if (_vertical == Vertical::Bottom) top = box.min.y + lead + height;
  const Vector2 at{x, top - capitalHeight * size};

  Colour paint = colour;
  const bool isPlain = colour.r == Cream.r && colour.g == Cream.g && colour.b == Cream.b;
  if (_look && isPlain) paint = _look->TextColour() * Colour{1, 1, 1, colour.a};
  if (_look && !isPlain) paint.a *= _look->TextColour().a;
  constexpr float depth = 0.035f;  // times the font size
  if (shadow.a > 0) painter.Text(block, at - Vector2{0, depth * size}, shadow * Colour{1, 1, 1, paint.a});
  painter.Text(block, at, paint);
}

float Text::CaretAt(size_t byte) const {
  const float size = _fittedSize > 0 ? _fittedSize : _size;
  const TextBlock all = Set(_text, size, 0, _rect->PixelsPerUnit());
  const TextBlock before = Set(std::string_view(_text).substr(0, byte), size, 0, _rect->PixelsPerUnit());
  const float width = all.Size().x;
  const Bounds box = _rect->Box();
  const float start = Lerp(box.min.x, box.max.x - width, ShareBefore(Turned()));
  return all.IsRightToLeft() ? start + width - before.Size().x : start + before.Size().x;
}

void LocalisedImage::OnCreated() {
  auto& image = GameObject().Get<Image>();
  const std::string localised = image.Sprite()->name + "-" + texts::Language();
  if (pictures::Exists(localised)) image.SetSprite(pictures::Find(localised));
}

void LocalisedText::AddFields(Fields& fields) {
  fields.Add("key", _key).Main();
  fields.Add("text", _text).Child(".");
}

void LocalisedText::OnCreated() {
  if (!_text) _text = GameObject().Find<Text>();
  if (_text && !_key.empty()) _text->SetText(texts::Find(_key));
}

void LocalisedText::SetKey(std::string key) {
  _key = std::move(key);
  OnCreated();
}

// ---------------------------------------------------------------- game objects

void ObjectView::AddFields(Fields& fields) {
  fields.Add("object", _object).Optional().Main();
  fields.Add("look", look);
  fields.Add("scale", scale);
  fields.Add("most", most);
  fields.Add("vertical", vertical);
  fields.Add("rim", rim);
  fields.Add("water", water);
  fields.Add("colour", colour);
  fields.Add("takesPointer", takesPointer);
}

void ObjectView::OnCreated() {
  if (!shows) shows = _object.root;
}

// Extends `all` by the pictures of an object and its descendants.
static void Measure(const SceneObject& object, const Affine& frame, std::optional<Bounds>& all) {
  for (const Component* component : object.Components()) {
    if (component->IsRemoved() || !component->Enabled()) continue;
    const auto* const renderer = dynamic_cast<const SpriteRenderer*>(component);
    if (!renderer || !renderer->sprite) continue;
    Bounds box = renderer->sprite->box;
    if (renderer->size.x > 0) box = Bounds::Around(box.Centre(), renderer->size);
    box = frame.Box(box);
    if (!all) all = box;
    all->Include(box.min);
    all->Include(box.max);
  }
  for (const SceneObject* child : object.Children()) {
    if (child->IsActive() && !child->IsRemoved()) Measure(*child, frame * child->ToParent(), all);
  }
}

float ObjectView::UnitsPerMetre() const {
  if (shows != _measured) {
    _measured = shows;
    std::optional<Bounds> all;
    Measure(*shows, {}, all);
    _bounds = all.value_or(Bounds{{-1, -1}, {1, 1}});
  }
  if (scale > 0) return scale;
  const Vector2 size = _bounds.Size(), room = _rect->Box().Size();
  const float fitting = std::min(room.x / std::max(0.01f, size.x), room.y / std::max(0.01f, size.y));
  return most > 0 ? std::min(fitting, most) : fitting;
}

Vector2 ObjectView::Origin() const {
  const Bounds box = _rect->Box();
  const float factor = UnitsPerMetre();
  Vector2 origin = box.Centre() - _bounds.Centre() * factor;
  if (vertical == Align::Start) origin.y = box.max.y - _bounds.max.y * factor;
  if (vertical == Align::End) origin.y = box.min.y - _bounds.min.y * factor;
  return origin;
}

Bounds ObjectView::Seen() const {
  if (!shows || !_rect) return {};
  const float factor = UnitsPerMetre();
  const Vector2 at = Origin();
  return {at + _bounds.min * factor, at + _bounds.max * factor};
}

// Draws the object's silhouette several times, shifted slightly in all directions. What sticks out from behind the
// object forms the rim. The layers are faint, so that transparent parts of the object stay clear.
void ObjectView::DrawRim(Painter& painter) const {
  constexpr int sides = 12;
  constexpr float width = 5;  // units
  const Painter::State before = painter.state;
  painter.state.asSilhouette = true;
  painter.state.colour = rim * Colour{1, 1, 1, before.colour.a};
  for (int side = 0; side < sides; ++side) {
    const Vector2 away = UnitVector(360.0f * static_cast<float>(side) / sides) * (width / UnitsPerMetre());
    painter.state.frame = before.frame * Affine{1, 0, 0, 1, away.x, away.y};
    painter.BranchAtOrigin(*shows);
  }
  painter.state = before;
}

void ObjectView::Draw(Painter& painter) const {
  if (!shows || !_rect || !painter.Sees(_rect->Box())) return;
  const float factor = UnitsPerMetre();
  const Vector2 at = Origin();
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{factor, 0, 0, factor, at.x, at.y};
  painter.state.colour = before.colour * colour;
  painter.state.look = look;
  painter.state.isPreview = true;
  if (_look) painter.state.colour.a *= _look->IconTint().a;
  if (rim.a > 0) DrawRim(painter);
  painter.BranchAtOrigin(*shows);
  painter.state = before;
  if (water.a > 0) painter.Area({_rect->Box().min, {_rect->Box().max.x, at.y}}, water);
}

// ---------------------------------------------------------------- masks

void Mask::AddFields(Fields& fields) {
  fields.Add("inverted", inverted).Main();
  fields.Add("colour", colour);
}

void Mask::OnSwitchedOn() {
  Graphic::OnSwitchedOn();
  _rect->clipping = this;
}

void Mask::BeforeDraw(Painter& painter) const {
  if (!inverted && _rect) painter.Clip(_rect->Box());
}

void Mask::Draw(Painter& painter) const {
  if (inverted && _rect) painter.AreaAround(_rect->Box(), hole, colour);
}

void Mask::SetHoleOnScreen(const Bounds& pixels, const Bounds& nextPixels) {
  const Bounds own = _rect->ScreenBox();
  const float scale = own.Size().x > 0 ? _rect->Size().x / own.Size().x : 1;
  const auto inOwnFrame = [&](Vector2 point) { return _rect->Box().min + (point - own.min) * scale; };
  hole = {inOwnFrame(pixels.min), inOwnFrame(pixels.max)};
  nextHole = {inOwnFrame(nextPixels.min), inOwnFrame(nextPixels.max)};
}

}  // namespace warfleet::ui
