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
  _button = parent ? parent->FindAbove<ButtonLook>() : nullptr;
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

float Image::NaturalWidth() const { return _sprite ? _sprite->box.Size().x : NoSize; }
float Image::NaturalHeight(float width) const {
  if (!_sprite) return NoSize;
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
    case Image::Fill::Radial: return painter.Pie(/*picture=*/nullptr, box, image.fillAmount, {.colour = image.colour});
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

// Draws the whole picture as a plate, whose corners keep their size.
static void DrawWhole(Painter& painter, const Image& image, const Bounds& box, const PictureStyle& style) {
  const bool isLoaded = painter.Plate(*image.Sprite(), box, style);
  if (!isLoaded && image.meanwhile) painter.Plate(*image.meanwhile, box, style);
}

static bool HasArea(Vector2 size) { return size.x > 0 && size.y > 0; }

// Draws the image in a box: cropped to cover it, as a whole, or only the part that `fill` and `fillAmount` show.
static void DrawInto(const Bounds& box, Painter& painter, const Image& image, PictureStyle style) {
  const bool mustCrop = image.covers && HasArea(image.Sprite()->box.Size()) && HasArea(box.Size());
  if (mustCrop) return DrawCropped(painter, *image.Sprite(), box, style);
  if (image.fill == Image::Fill::None) return DrawWhole(painter, image, box, style);
  if (image.fill == Image::Fill::Radial) return painter.Pie(image.Sprite(), box, image.fillAmount, style);
  if (image.fill == Image::Fill::Right) style.part.max.x = image.fillAmount;
  if (image.fill == Image::Fill::Left) style.part.min.x = 1 - image.fillAmount;
  if (image.fill == Image::Fill::Up) style.part.max.y = image.fillAmount;
  painter.Picture(*image.Sprite(), box, style);
}

static bool IsIcon(const Picture& picture) { return picture.name.starts_with("i-"); }

// Returns the largest box with these proportions, centred in the available area.
static Bounds FitInto(const Bounds& room, Vector2 shape) {
  if (!HasArea(shape)) return room;
  const Vector2 size = room.Size();
  return Bounds::Around(room.Centre(), shape * std::min(size.x / shape.x, size.y / shape.y));
}

// A mirrored panel only moves its elements to the other side, so pictures in it have to flip themselves. Backgrounds,
// which cover their element, don't follow the panel.
static bool IsFlipped(const Image& image) {
  const bool flipsWithPanel = image.GetRect().IsMirrored() && !image.covers;
  const bool flipsForLanguage = image.turnsWithLanguage && image.GetRect().IsRightToLeft();
  return flipsWithPanel != flipsForLanguage;  // flipped twice, it looks as usual
}

// Swaps the left and right sides of a box.
static Affine FlipWithin(const Bounds& box) { return {-1, 0, 0, 1, box.min.x + box.max.x, 0}; }

void Image::Draw(Painter& painter) const {
  if (!_rect || colour.a <= 0) return;
  if (!_sprite) return DrawPlainArea(painter, *this);
  const Bounds box = keepsShape ? FitInto(_rect->Box(), _sprite->box.Size()) : _rect->Box();
  const PictureStyle style{.colour = IsIcon(*_sprite) ? IconTint(colour, _button) : colour,
                           .asSilhouette = asSilhouette};

  const Affine before = painter.state.frame;
  if (IsFlipped(*this)) painter.state.frame = before * FlipWithin(box);
  DrawInto(box, painter, *this, style);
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
  _fittedTo.reset();
  _naturalWidth = None;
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

Align Text::AlignOnScreen() const {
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

constexpr float Unwrapped = 0;  // as the width of a text block

TextBlock Text::Typeset(std::string_view text, float size, float width, float pixelsPerUnit) const {
  const texts::Look look = texts::LookOfLanguage();
  std::string_view font = _font;
  if (look.isBold && _font == "Body") font = "Strong";
  if (!look.font.empty() && fonts::Exists(look.font)) font = look.font;
  const TextStyle style{.font = font,
                        .size = size * look.sizeFactor,
                        .width = width,
                        .align = AlignOfLines(AlignOnScreen()),
                        .lineHeight = LineHeight() / look.sizeFactor};  // keeps the usual line spacing
  return TextBlock(text, style, pixelsPerUnit);
}

std::string Text::ShownText() const { return _capitals ? texts::Capitals(_text, texts::Language()) : _text; }

float Text::NaturalWidth() const {
  if (IsSet(_naturalWidth)) return _naturalWidth;
  const float pixelsPerUnit = _rect ? _rect->PixelsPerUnit() : 1;
  _naturalWidth = _text.empty() ? 0 : std::ceil(Typeset(ShownText(), _size, Unwrapped, pixelsPerUnit).Size().x);
  return _naturalWidth;
}

float Text::NaturalHeight(float width) const {
  int lines = 1 + static_cast<int>(std::count(_text.begin(), _text.end(), '\n'));
  const bool breaks = _wraps && NaturalWidth() > width && width > 0;
  if (breaks) lines = Typeset(ShownText(), _size, width, _rect ? _rect->PixelsPerUnit() : 1).Lines();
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
  _fittedSize = size;
  _isBlockWrapped = breaks;
  _block = Typeset(text, size, breaks ? _rect->Size().x : Unwrapped, pixelsPerUnit);
  // Text with another alignment keeps the full width, because its lines are placed within this width.
  if (breaks && AlignOnScreen() == Align::Start) _block = WithLongerLastLine(std::move(_block), text, pixelsPerUnit);
}

// If the last line is very short, wraps the text at a smaller width, as long as this doesn't add a line.
TextBlock Text::WithLongerLastLine(TextBlock block, const std::string& text, float pixelsPerUnit) const {
  constexpr float shortestLastLine = 0.25f, narrowest = 0.6f, step = 0.05f;  // fractions of the width
  const float room = _rect->Size().x;
  for (float fraction = 1 - step; fraction > narrowest; fraction -= step) {
    const bool endsWithShortLine = block.Lines() > 1 && LengthOfLastLine(block) < shortestLastLine * room;
    if (!endsWithShortLine) return block;
    TextBlock narrower = Typeset(text, _fittedSize, fraction * room, pixelsPerUnit);
    if (narrower.Lines() > block.Lines()) return block;
    block = std::move(narrower);  // if its last line is still short, the next step narrows it further
  }
  return block;
}

bool Text::IsTooWide() const { return _block.Size().x > _rect->Size().x + 1; }
bool Text::IsTooHigh() const { return _block.Size().y > _rect->Size().y + 0.35f * _fittedSize; }

// Returns whether players can see that a text block was typeset for another scale.
static bool IsStretched(const TextBlock& block, float fontSize, float pixelsPerUnit) {
  constexpr float maxErrorInPixels = 0.6f;
  return std::abs(pixelsPerUnit - block.PixelsPerUnit()) * fontSize >= maxErrorInPixels;
}

// Returns the text as it fits the element. Typesets it again only if the element's size or the scale has changed.
const TextBlock& Text::Fitted(float pixelsPerUnit) const {
  // While the scale is changing, the old text block is stretched. The text is typeset again once the scale has settled.
  const bool hasScaleSettled = pixelsPerUnit == _lastPixelsPerUnit;
  _lastPixelsPerUnit = pixelsPerUnit;
  const bool needsNewScale = hasScaleSettled && IsStretched(_block, _fittedSize, pixelsPerUnit);
  if (_fittedTo == _rect->Size() && !needsNewScale) return _block;
  _fittedTo = _rect->Size();
  Fit(ShownText(), pixelsPerUnit);
  return _block;
}

// Typesets the text at its normal size if it fits. Otherwise shrinks it, wraps it or, at worst, truncates it.
void Text::Fit(const std::string& text, float pixelsPerUnit) const {
  UpdateBlock(text, _size, _wraps, pixelsPerUnit);
  const bool hasRoom = _rect->Size().x > 0;
  if (!hasRoom) return;

  constexpr float usualSmallest = 0.6f;  // times the normal size
  const float smallest = _smallest > 0 ? _smallest : usualSmallest * _size;
  if (_wraps) return ShrinkParagraph(text, smallest, pixelsPerUnit);
  if (IsTooWide()) ShrinkOrBreakLine(text, smallest, pixelsPerUnit);
}

// Shrinks a line that is too long. If it would become much smaller, and there is room, breaks it into two instead.
void Text::ShrinkOrBreakLine(const std::string& text, float smallest, float pixelsPerUnit) const {
  constexpr float minSizeOfOneLine = 0.8f, sizeOfTwoLines = 0.9f, minSizeOfTwoLines = 0.7f;  // times the normal size
  const Vector2 room = _rect->Size();
  const float fittingSize = _size * room.x / _block.Size().x;
  const bool isHighEnough = room.y > 2 * LineHeight() * minSizeOfTwoLines * _size;
  const bool canBreak = isHighEnough && text.find(' ') != std::string::npos;
  if (canBreak && fittingSize <= minSizeOfOneLine * _size) {
    UpdateBlock(text, sizeOfTwoLines * _size, /*breaks=*/true, pixelsPerUnit);
    return ShrinkParagraph(text, smallest, pixelsPerUnit);
  }
  UpdateBlock(text, std::max(smallest, std::floor(fittingSize)), /*breaks=*/false, pixelsPerUnit);
  TrimLine(text, smallest, pixelsPerUnit);
}

// How much a paragraph has to shrink can't be calculated, so this tries one size after another.
void Text::ShrinkParagraph(const std::string& text, float smallest, float pixelsPerUnit) const {
  constexpr float step = 0.94f;
  while (_fittedSize > smallest && (IsTooWide() || IsTooHigh())) {
    UpdateBlock(text, std::max(smallest, _fittedSize * step), /*breaks=*/true, pixelsPerUnit);
  }
}

// Letters are aligned to whole pixels, so a line may still be slightly too wide. Shrinks or, at worst, truncates it.
void Text::TrimLine(const std::string& text, float smallest, float pixelsPerUnit) const {
  while (_fittedSize > smallest && IsTooWide()) {
    UpdateBlock(text, std::max(smallest, _fittedSize - 1), /*breaks=*/false, pixelsPerUnit);
  }
  if (IsTooWide()) Truncate(text, pixelsPerUnit);
}

void Text::Truncate(std::string text, float pixelsPerUnit) const {
  while (IsTooWide() && !text.empty()) {
    text.resize(utf8::Before(text, text.size()));
    _block = Typeset(text + "…", _fittedSize, Unwrapped, pixelsPerUnit);
  }
}

constexpr float CapitalHeight = 0.714f;  // times the font size

// Returns the top of the first line's capitals. Text is aligned by its capitals, without the space around them.
float Text::TopOfLetters(int lines) const {
  const Bounds box = _rect->Box();
  const float spaceAbove = (LineHeight() - CapitalHeight) * 0.5f * _fittedSize;  // half of the space between two lines
  if (_vertical == Vertical::Top) return box.max.y - spaceAbove;
  const float heightToLastBaseline = (CapitalHeight + static_cast<float>(lines - 1) * LineHeight()) * _fittedSize;
  if (_vertical == Vertical::Bottom) return box.min.y + spaceAbove + heightToLastBaseline;
  return box.Centre().y + heightToLastBaseline / 2;
}

Vector2 Text::FirstBaseline(const TextBlock& block) const {
  const float y = TopOfLetters(block.Lines()) - CapitalHeight * _fittedSize;
  const Bounds box = _rect->Box();
  if (_isBlockWrapped) return {box.min.x, y};
  // Lines that don't wrap are aligned around x = 0, which lies at the left end, the middle or the right end of the box.
  const float shareOnLeft = ShareBefore(AlignOnScreen());
  return {Lerp(box.min.x, box.max.x, shareOnLeft), y};
}

// On a button, plain cream text takes the button's colour. Text with a colour of its own only fades with the button.
Colour Text::ShownColour() const {
  if (!_button) return colour;
  const Colour onButton = _button->TextColour();
  const bool isPlain = colour.WithAlpha(1) == Cream;
  return isPlain ? onButton * Colour{1, 1, 1, colour.a} : colour.WithAlpha(colour.a * onButton.a);
}

void Text::Draw(Painter& painter) const {
  if (_text.empty() || !_rect || !painter.Sees(_rect->Box())) return;
  const TextBlock& block = Fitted(painter.PixelsPerUnit());
  const Vector2 baseline = FirstBaseline(block);
  const Colour shown = ShownColour();
  constexpr float shadowDepth = 0.035f;  // times the font size
  const Vector2 belowLetters{0, shadowDepth * _fittedSize};
  if (shadow.a > 0) painter.Text(block, baseline - belowLetters, shadow * Colour{1, 1, 1, shown.a});
  painter.Text(block, baseline, shown);
}

// Returns the left end of a line of this width in the box.
static float LeftOfLine(float width, const Bounds& box, Align align) {
  return Lerp(box.min.x, box.max.x - width, ShareBefore(align));
}

// Typesets the text before the caret on its own: its width is the caret's distance from where the text begins.
float Text::CaretAt(size_t byte) const {
  const float pixelsPerUnit = _rect->PixelsPerUnit();
  if (!_fittedTo) Fitted(pixelsPerUnit);  // the caret is drawn before the text, which may have to shrink
  const TextBlock all = Typeset(_text, _fittedSize, Unwrapped, pixelsPerUnit);
  const TextBlock before = Typeset(std::string_view(_text).substr(0, byte), _fittedSize, Unwrapped, pixelsPerUnit);
  const float width = all.Size().x;
  const float left = LeftOfLine(width, _rect->Box(), AlignOnScreen());
  return all.IsRightToLeft() ? left + width - before.Size().x : left + before.Size().x;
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
  fields.Add("asSilhouette", asSilhouette);
  fields.Add("rim", rim);
  fields.Add("margin", margin);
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

const Bounds& ObjectView::ObjectBounds() const {
  if (shows == _measured) return _measuredBounds;
  constexpr Bounds ofNothing{{-1, -1}, {1, 1}};
  std::optional<Bounds> all;
  Measure(*shows, {}, all);
  _measured = shows;
  _measuredBounds = all.value_or(ofNothing);
  return _measuredBounds;
}

float ObjectView::UnitsPerMetre() const {
  if (scale > 0) return scale;
  constexpr float minSize = 0.01f;
  const Vector2 size = ObjectBounds().Size(), room = _rect->Box().Size() - Vector2{2 * margin, 0};
  const float fitting = std::min(room.x / std::max(minSize, size.x), room.y / std::max(minSize, size.y));
  return most > 0 ? std::min(fitting, most) : fitting;
}

Vector2 ObjectView::Origin() const {
  const Bounds box = _rect->Box();
  const Bounds& object = ObjectBounds();
  const float factor = UnitsPerMetre();
  Vector2 origin = box.Centre() - object.Centre() * factor;
  if (vertical == Align::End) origin.y = box.min.y - object.min.y * factor;
  if (vertical == Align::Start) origin.y = box.max.y - object.max.y * factor;
  return origin;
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
  const Vector2 origin = Origin();
  const Painter::State before = painter.state;
  painter.state.frame = before.frame * Affine{factor, 0, 0, factor, origin.x, origin.y};
  painter.state.colour = before.colour * colour;
  painter.state.look = look;
  painter.state.isPreview = true;
  if (_button) painter.state.colour.a *= _button->IconTint().a;
  if (rim.a > 0) DrawRim(painter);
  painter.state.asSilhouette = asSilhouette;
  painter.BranchAtOrigin(*shows);
  painter.state = before;

  const Bounds belowWaterline{_rect->Box().min, {_rect->Box().max.x, origin.y}};
  if (water.a > 0) painter.Area(belowWaterline, water);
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
