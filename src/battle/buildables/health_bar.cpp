#include "battle/buildables/health_bar.h"

#include "battle/buildables/i_buildable.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<HealthBarController, BuildableProgressBarController> registered;

void BaseProgressBarController::AddFields(Fields& fields) {
  fields.Add("progressBarOutline", progressBarOutline).Child("Outline");
  fields.Add("progressSoFar", progressSoFar).Child("Fill");
  fields.Add("pointer", pointer).Child("Pointer").Optional();
  fields.Add("hideWhenFull", hideWhenFull);
  fields.Add("originalProgress", originalProgress).Within(0, 1);
}

void BaseProgressBarController::OnCreated() {
  _outlineWidth = progressBarOutline->size.x;
  _outlineAlpha = progressBarOutline->colour.a;
  OnProgressChanged(originalProgress);
}

void BaseProgressBarController::OnProgressChanged(float newProgress) {
  if (IsRemoved()) return;
  const float progress = Clamp(newProgress, 0, 1);
  if (progress == 0) {
    OnProgressHitsZero();
  } else if (progress == 1) {
    OnProgressHitsOne();
  } else if (!AreImagesEnabled()) {
    ShowProgressBar();
  }
  progressSoFar->fillAmount = progress;
}

void BaseProgressBarController::UpdateSize(float width, float height) {
  progressBarOutline->size = progressSoFar->size = {width, height};
  _outlineWidth = width;
}

bool BaseProgressBarController::AreImagesEnabled() const {
  return progressBarOutline->Enabled() && progressSoFar->Enabled();
}

void BaseProgressBarController::SetShown(bool isShown) {
  if (isShown) Wake();
  progressBarOutline->SetEnabled(isShown);
  progressSoFar->SetEnabled(isShown);
  if (pointer) pointer->SetEnabled(isShown);
}

void BaseProgressBarController::SetOpacity(float opacity) {
  progressBarOutline->colour.a = opacity * _outlineAlpha;
  progressSoFar->colour.a = std::min(1.0f, 2 * opacity);  // the fill, which shows the side's colour, fades last
  if (pointer) pointer->colour.a = progressSoFar->colour.a;
}

void BaseProgressBarController::SetThickness(float factor) {
  progressBarOutline->GameObject().scale.y = progressSoFar->GameObject().scale.y = factor;
}

constexpr float OneCruiserInM = 70, WholeBattleInM = 95;  // widths of views

// Returns 0 up to the view of one cruiser, and 1 in the view of the whole battle.
static float FindWideness(float viewWidthInM) {
  return Clamp((viewWidthInM - OneCruiserInM) / (WholeBattleInM - OneCruiserInM), 0, 1);
}

void HealthBarController::AddFields(Fields& fields) {
  BaseProgressBarController::AddFields(fields);
  fields.Add("variantIcon", variantIcon).Child("VariantIcon").Optional();
  fields.Add("manualOffsetOverride", manualOffsetOverride);
  fields.Add("manualOffset", manualOffset);
}

void HealthBarController::OnCreated() {
  BaseProgressBarController::OnCreated();
  _usualScale = GameObject().scale;
  if (variantIcon && !_hasVariant) variantIcon->SetActive(false);
}

void HealthBarController::Initialise(IDamagable& damagable, bool followDamagable) {
  _damagable = &damagable;
  _target = dynamic_cast<const ITarget*>(&damagable);
  _buildable = dynamic_cast<const IBuildable*>(&damagable);
  _maxHealth = damagable.MaxHealth();
  _offset = GameObject().WorldPosition() - damagable.GameObject().WorldPosition();
  _followDamagable = followDamagable;
  _drawnAside = GameObject().FindAbove<DrawnAside>();
  Place();

  StopListening();
  Listen(damagable.HealthChanged(), [this] { OnHealthChanged(); });
  Listen(damagable.Damaged(), [this](const DamagedEventArgs&) { _sinceChange = 0; });
}

// During construction, only hits bring up the bar, because the drawing itself shows the growing health.
void HealthBarController::OnHealthChanged() {
  ShowSide();
  if (!IsBeingBuilt()) _sinceChange = 0;
  OnProgressChanged(_damagable->Health() / _maxHealth);
}

bool HealthBarController::IsBeingBuilt() const {
  return _buildable && _buildable->GetBuildableState() != BuildableState::Completed;
}

// Updates the bar's colour whenever health changes, because a ramming aircraft can change sides in flight.
void HealthBarController::ShowSide() {
  constexpr Colour blue = Colour::Bytes(0x3f, 0x8c, 0xf0), red = Colour::Bytes(0xef, 0x51, 0x36);
  if (!_target) return;
  progressSoFar->colour = _target->GetFaction() == Faction::Blues ? blue : red;
  if (pointer) pointer->colour = progressSoFar->colour;
}

void HealthBarController::SetOffset(Vector2 offset) {
  _offset = offset;
  Place();
}

void HealthBarController::ShowVariant(const Picture* icon) {
  Wake();
  _hasVariant = icon != nullptr;
  if (!variantIcon) return;
  if (SpriteRenderer* const renderer = variantIcon->Find<SpriteRenderer>()) renderer->sprite = icon;
  variantIcon->SetActive(_hasVariant);
}

void HealthBarController::Place() {
  if (!_damagable) return;
  const Vector2 offset = manualOffsetOverride ? manualOffset : _offset;
  GameObject().SetWorldPosition(_damagable->GameObject().WorldPosition() + offset);
  GameObject().SetWorldRotation(/*mirrored=*/false, 0);
}

void HealthBarController::ShowVariantIfDamaged() {
  if (!variantIcon || !_hasVariant) return;
  const float health = _damagable->Health();
  variantIcon->SetActive(health != _maxHealth && health > 0);
}

// Runs after everything else has moved, so that the bar stays beside its target.
void HealthBarController::ShowLate(float deltaTime) {
  if (!_damagable) return;
  _sinceChange += deltaTime;
  ShowVariantIfDamaged();
  const bool isHidden = !AreImagesEnabled();
  if (isHidden) return Sleep();  // until SetShown calls Wake
  const Camera* const camera = Camera::Main(GetScene());
  const float viewWidthInM = camera ? camera->Height() * camera->Aspect() : 0;
  SetOpacity(FindOpacity(viewWidthInM));
  Grow(viewWidthInM);
  if (_followDamagable) Place();
}

bool HealthBarController::IsInCrowd() const { return _drawnAside && _drawnAside->isInCrowd; }

// Makes the bar larger in wide views, and thicker still, because it would become too thin to read. In a crowd of
// aircraft, larger bars would hide the crowd.
void HealthBarController::Grow(float viewWidthInM) {
  constexpr float largest = 1.4f, thickest = 1.35f;
  const float growth = IsInCrowd() ? 1 : std::max(1.0f, viewWidthInM / OneCruiserInM);
  GameObject().scale = _usualScale * std::min(growth, largest);
  SetThickness(std::min(growth, thickest));
}

float HealthBarController::FindOpacity(float viewWidthInM) const {
  const float opacity = FindOpacityNearby();
  if (!IsMinor()) return opacity;
  return opacity * (1 - FindWideness(viewWidthInM));
}

// Returns whether the bar may be left out where many of them would hide the fight.
bool HealthBarController::IsMinor() const {
  constexpr float barelyScratched = 0.9f, halfDestroyed = 0.5f;
  return progressSoFar->fillAmount > (IsInCrowd() ? halfDestroyed : barelyScratched);
}

float HealthBarController::FindOpacityNearby() const {
  constexpr float seenForS = 1.2f, fadesForS = 0.4f, dimmedOpacity = 0.5f;
  const float fading = 1 - (_sinceChange - seenForS) / fadesForS;
  const bool isBeingBuilt = IsBeingBuilt();
  const bool isUnit = _drawnAside != nullptr;  // only units can be drawn aside
  if (!isUnit) return Clamp(fading, isBeingBuilt ? 0 : dimmedOpacity, 1);

  if (isBeingBuilt) return 0;  // the bar could seem to belong to the previous unit, which may still be sinking there
  return Clamp(fading, IsInCrowd() ? 0 : dimmedOpacity, 1);
}

void BuildableProgressBarController::SetBuildable(IBuildable* buildable) {
  _progress.End();
  if (!buildable) return;
  _progress = buildable->BuildableProgress().Subscribe(
      [this](const BuildProgressEventArgs& progress) { OnProgressChanged(progress.Buildable.BuildProgress()); });
  OnProgressChanged(buildable->BuildProgress());
}

}  // namespace warfleet::battle
