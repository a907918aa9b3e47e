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
  _sprite = sprite;
  if ((sprite ? sprite->box.Size() : Vector2{}) != before) ContentChanged();
}

float Image::NaturalWidth() const { return _sprite ? _sprite->box.Size().x : -1; }
float Image::NaturalHeight(float width) const {
  if (!_sprite) return -1;
  const Vector2 size = _sprite->box.Size();
  return keepsShape && size.x > 0 ? width * size.y / size.x : size.y;
}

// Icons are drawn in cream; what they are multiplied with to get another colour.
static Colour OverCream(const Colour& colour) {
  return {std::min(1.0f, colour.r / Cream.r), std::min(1.0f, colour.g / Cream.g), std::min(1.0f, colour.b / Cream.b),
          colour.a};
}

void Image::Draw(Painter& painter) const {
  if (!_rect || colour.a <= 0) return;
  Bounds box = _rect->Box();
  if (!_sprite) {
    if (fill == Fill::Radial) return painter.Pie(nullptr, box, fillAmount, {.colour = colour});
    if (fill == Fill::Right) box.max.x = Lerp(box.min.x, box.max.x, fillAmount);
    if (fill == Fill::Left) box.min.x = Lerp(box.max.x, box.min.x, fillAmount);
    if (fill == Fill::Up) box.max.y = Lerp(box.min.y, box.max.y, fillAmount);
    return painter.Area(box, colour);
  }
  PictureStyle style{.colour = colour};
  if (_sprite->name.starts_with("i-")) {
    style.colour = colour == Colour{} ? colour : OverCream(colour);
    const bool isPlain = colour.r == 1 && colour.g == 1 && colour.b == 1;
    if (_look && isPlain) style.colour = _look->OfIcons() * Colour{1, 1, 1, colour.a};
    if (_look && !isPlain) style.colour.a *= _look->OfIcons().a;
  }
  if (keepsShape) {
    const Vector2 own = _sprite->box.Size(), size = box.Size();
    if (own.x > 0 && own.y > 0) box = Bounds::Around(box.Centre(), own * std::min(size.x / own.x, size.y / own.y));
  }
  const Affine before = painter.state.frame;
  const Affine turned = before * Affine{-1, 0, 0, 1, box.min.x + box.max.x, 0};
  const bool turnsNow = turnsWithLanguage && _rect->IsRightToLeft();
  if (covers) {
    const Vector2 own = _sprite->box.Size(), size = box.Size();
    if (own.x > 0 && own.y > 0 && size.x > 0 && size.y > 0) {
      const Vector2 whole = own * std::max(size.x / own.x, size.y / own.y);
      // Never a hair's breadth more than the whole picture: the library would leave it out.
      const Vector2 seen{std::min(0.5f, size.x / whole.x / 2), std::min(0.5f, size.y / whole.y / 2)};
      style.part = {{0.5f - seen.x, 0.5f - seen.y}, {0.5f + seen.x, 0.5f + seen.y}};
      if (turnsNow) painter.state.frame = turned;
      painter.Picture(*_sprite, Bounds::Around(box.Centre(), whole), style);
      painter.state.frame = before;
      return;
    }
  }
  if (_rect->IsMirrored() != turnsNow) painter.state.frame = turned;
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

// ---------------------------------------------------------------- texts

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

// Arabic letters have dots and signs above and below.
float Text::LineHeight() const { return texts::IsRightToLeft() ? 1.14f * _lineHeight : _lineHeight; }

Align Text::Turned() const {
  // What is read from the right begins there, paragraphs also where icons stay in their places; and a panel seen in a
  // mirror keeps its texts at the same icons.
  const bool isFromRight = _rect && (_rect->IsRightToLeft() || (_wraps && texts::IsRightToLeft()));
  const bool isTurned = _rect && _rect->IsMirrored() != isFromRight;
  return !isTurned || _align == Align::Centre ? _align : _align == Align::Start ? Align::End : Align::Start;
}

TextBlock Text::Set(std::string_view text, float size, float width, float pixelsPerUnit) const {
  const Align align = Turned();
  const texts::Look look = texts::LookOfLanguage();
  const std::string_view usual = look.isBold && _font == "Body" ? std::string_view("Strong") : _font;
  const TextStyle style{.font = !look.font.empty() && fonts::Exists(look.font) ? look.font : usual,
                        .size = size * look.size,
                        .width = width,
                        .align = align == Align::Start    ? TextStyle::Align::Left
                                 : align == Align::Centre ? TextStyle::Align::Centre
                                                          : TextStyle::Align::Right,
                        .lineHeight = LineHeight() / look.size};  // lines keep their places
  return TextBlock(text, style, pixelsPerUnit);
}

std::string Text::Shown() const { return _capitals ? texts::Capitals(_text, texts::Language()) : _text; }

float Text::NaturalWidth() const {
  if (_naturalWidth < 0)
    _naturalWidth = _text.empty() ? 0 : std::ceil(Set(Shown(), _size, 0, _rect ? _rect->PixelsPerUnit() : 1).Size().x);
  return _naturalWidth;
}

float Text::NaturalHeight(float width) const {
  const bool breaks = _wraps && NaturalWidth() > width && width > 0;
  const int lines = breaks ? Set(Shown(), _size, width, _rect ? _rect->PixelsPerUnit() : 1).Lines()
                           : 1 + static_cast<int>(std::count(_text.begin(), _text.end(), '\n'));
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

// The text as large as it was meant to be, or as it fits: first smaller, then in two lines, and at last cut short.
const TextBlock& Text::Fitted(float pixelsPerUnit) const {
  const Vector2 room = _rect->Size();
  // While something grows or shrinks, its text is stretched; it is set anew when that has ended.
  const bool isSharp =
      std::abs(pixelsPerUnit - _block.PixelsPerUnit()) * _fittedSize < 0.6f || pixelsPerUnit != _lastPixels;
  _lastPixels = pixelsPerUnit;
  if (_fittedTo == room && isSharp) return _block;
  _fittedTo = room;
  const std::string text = Shown();
  const float smallest = _smallest > 0 ? _smallest : 0.6f * _size;
  const auto set = [&](float size, bool breaks) {
    _fittedSize = size;
    _isBroken = breaks;
    _block = Set(text, size, breaks ? room.x : 0, pixelsPerUnit);
    // No last word stands alone: the lines above leave it some company.
    constexpr float lonely = 0.25f;
    for (float share = 0.95f; breaks && share > 0.6f && Turned() == Align::Start && _block.Lines() > 1 &&
                              LengthOfLastLine(_block) < lonely * room.x;
         share -= 0.05f) {
      TextBlock narrower = Set(text, size, share * room.x, pixelsPerUnit);
      if (narrower.Lines() > _block.Lines()) break;
      _block = std::move(narrower);
    }
  };
  const auto isTooWide = [&] { return _block.Size().x > room.x + 1; };
  const auto isTooHigh = [&] { return _block.Size().y > room.y + 0.35f * _fittedSize; };
  set(_size, _wraps);
  if (room.x <= 0) return _block;
  if (!_wraps && isTooWide()) {
    const float fitting = _size * room.x / _block.Size().x;
    const bool isRoomForTwo = room.y > 2 * LineHeight() * 0.7f * _size && text.find(' ') != std::string::npos;
    if (fitting > 0.8f * _size || !isRoomForTwo) {
      set(std::max(smallest, std::floor(fitting)), false);
    } else {
      set(0.9f * _size, true);
    }
  }
  // Letters stand on whole pixels, so a smaller text may be a little wider than its share.
  while (!_isBroken && _fittedSize > smallest && isTooWide()) set(std::max(smallest, _fittedSize - 1), false);
  while (_isBroken && _fittedSize > smallest && (isTooWide() || isTooHigh()))
    set(std::max(smallest, _fittedSize * 0.94f), true);
  if (!_isBroken && isTooWide()) {
    std::string shorter = text;
    while (isTooWide() && !shorter.empty()) {
      shorter.resize(utf8::Before(shorter, shorter.size()));
      _block = Set(shorter + "…", _fittedSize, 0, pixelsPerUnit);
    }
  }
  return _block;
}

void Text::Draw(Painter& painter) const {
  if (_text.empty() || !_rect) return;
  const Bounds box = _rect->Box();
  if (!painter.Sees(box)) return;
  const TextBlock& block = Fitted(painter.PixelsPerUnit());
  const float size = _fittedSize;
  const Align align = Turned();
  const float share = align == Align::Start ? 0 : align == Align::Centre ? 0.5f : 1;
  // Without a width of its own the block's lines already stand about its start.
  const float x = _isBroken ? box.min.x : Lerp(box.min.x, box.max.x, share);
  constexpr float capital = 0.714f;  // the height of capitals and digits, in sizes
  const float height = (capital + static_cast<float>(block.Lines() - 1) * LineHeight()) * size;
  const float lead = (LineHeight() - capital) * 0.5f * size;
  const float top = _vertical == Vertical::Top      ? box.max.y - lead
                    : _vertical == Vertical::Bottom ? box.min.y + lead + height
                                                    : box.Centre().y + height / 2;
  Colour paint = colour;
  const bool isPlain = colour.r == Cream.r && colour.g == Cream.g && colour.b == Cream.b;
  if (_look && isPlain) paint = _look->OfTexts() * Colour{1, 1, 1, colour.a};
  if (_look && !isPlain) paint.a *= _look->OfTexts().a;
  const Vector2 at{x, top - capital * size};
  constexpr float depth = 0.035f;  // in sizes
  if (shadow.a > 0) painter.Text(block, at - Vector2{0, depth * size}, shadow * Colour{1, 1, 1, paint.a});
  painter.Text(block, at, paint);
}

float Text::CaretAt(size_t byte) const {
  const Bounds box = _rect->Box();
  const auto set = [&](std::string_view text) {
    return Set(text, _fittedSize > 0 ? _fittedSize : _size, 0, _rect->PixelsPerUnit());
  };
  const TextBlock block = set(_text);
  const float whole = block.Size().x, before = set(std::string_view(_text).substr(0, byte)).Size().x;
  const Align align = Turned();
  const float share = align == Align::Start ? 0 : align == Align::Centre ? 0.5f : 1;
  const float start = Lerp(box.min.x, box.max.x - whole, share);
  return block.IsRightToLeft() ? start + whole - before : start + before;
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

// ---------------------------------------------------------------- objects of the game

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

static void Measure(const SceneObject& object, const Affine& frame, std::optional<Bounds>& all) {
  for (const Component* component : object.Components()) {
    const SpriteRenderer* const renderer =
        component->IsRemoved() || !component->Enabled() ? nullptr : dynamic_cast<const SpriteRenderer*>(component);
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

float ObjectView::Factor() const {
  if (shows != _measured) {
    _measured = shows;
    std::optional<Bounds> all;
    Measure(*shows, {}, all);
    _bounds = all.value_or(Bounds{{-1, -1}, {1, 1}});
  }
  if (scale > 0) return scale;
  const Vector2 size = _bounds.Size(), room = _rect->Box().Size();
  const float factor = std::min(room.x / std::max(0.01f, size.x), room.y / std::max(0.01f, size.y));
  return most > 0 ? std::min(factor, most) : factor;
}

Vector2 ObjectView::Origin() const {
  const Bounds box = _rect->Box();
  const float factor = Factor();
  return {box.Centre().x - _bounds.Centre().x * factor, vertical == Align::End ? box.min.y - _bounds.min.y * factor
                                                        : vertical == Align::Start
                                                            ? box.max.y - _bounds.max.y * factor
                                                            : box.Centre().y - _bounds.Centre().y * factor};
}

Bounds ObjectView::Seen() const {
  if (!shows || !_rect) return {};
  const float factor = Factor();
  const Vector2 at = Origin();
  return {at + _bounds.min * factor, at + _bounds.max * factor};
}

// The object's shape, thinly and a little to every side: what stands out behind it is the rim, and what one sees
// through stays so.
void ObjectView::DrawRim(Painter& painter) const {
  constexpr int sides = 12;
  constexpr float width = 5;  // units
  const Painter::State before = painter.state;
  painter.state.asSilhouette = true;
  painter.state.colour = rim * Colour{1, 1, 1, before.colour.a};
  for (int side = 0; side < sides; ++side) {
    const Vector2 away = UnitVector(360.0f * static_cast<float>(side) / sides) * (width / Factor());
    painter.state.frame = before.frame * Affine{1, 0, 0, 1, away.x, away.y};
    painter.BranchAtOrigin(*shows);
  }
  painter.state = before;
}

void ObjectView::Draw(Painter& painter) const {
  if (!shows || !_rect || !painter.Sees(_rect->Box())) return;
  const float factor = Factor();
  const Vector2 at = Origin();
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{factor, 0, 0, factor, at.x, at.y};
  painter.state.colour = before.colour * colour;
  painter.state.look = look;
  painter.state.isPicture = true;
  if (_look) painter.state.colour.a *= _look->OfIcons().a;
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
  const Bounds own = _rect->OnScreen();
  const float scale = own.Size().x > 0 ? _rect->Size().x / own.Size().x : 1;
  const auto inOwnFrame = [&](Vector2 point) { return _rect->Box().min + (point - own.min) * scale; };
  hole = {inOwnFrame(pixels.min), inOwnFrame(pixels.max)};
  nextHole = {inOwnFrame(nextPixels.min), inOwnFrame(nextPixels.max)};
}

}  // namespace warfleet::ui
