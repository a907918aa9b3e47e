// Progress bars in the world: an outline, and a fill whose width shows the value.
#pragma once

#include "battle/buildables/i_target.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class DrawnAside;
class FillImage;
class Picture;
}  // namespace warfleet

namespace warfleet::battle {

class IBuildable;

class BaseProgressBarController : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnProgressChanged(float newProgress);
  void ShowProgressBar() { SetShown(true); }
  void HideProgressBar() { SetShown(false); }
  void UpdateSize(float width, float height);
  bool AreImagesEnabled() const;
  void SetOpacity(float opacity);
  void SetThickness(float factor);  // relative to the template

 protected:
  FillImage* progressSoFar = nullptr;
  FillImage* pointer = nullptr;  // points down at the bar's owner
  virtual void OnProgressHitsZero() { HideProgressBar(); }
  virtual void OnProgressHitsOne() {
    if (hideWhenFull) HideProgressBar();
  }

 private:
  void SetShown(bool isShown);
  FillImage* progressBarOutline = nullptr;
  bool hideWhenFull = true;
  float originalProgress = 1;
  float _outlineWidth = 0;
  float _outlineAlpha = 1;
};

// Follows a target and shows its health while it is damaged. The bar is bright after a hit and dims soon afterwards, so
// that players see where the fighting is. In a crowd of aircraft, and during construction, it fades out completely. In
// the view of the whole battle, targets that are barely scratched have none.
class HealthBarController final : public BaseProgressBarController {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowLate(float deltaTime) override;

  void Initialise(IDamagable& damagable, bool followDamagable = true);
  void OverrideHealth(float maxHealth) { _maxHealth = maxHealth; }  // call this after a variant has changed the health
  Vector2 Offset() const { return _offset; }
  void SetOffset(Vector2 offset);
  // Shows the variant's badge beside the bar while the target is damaged; null: no badge.
  void ShowVariant(const Picture* icon);

 private:
  bool IsBeingBuilt() const;
  void Place();
  void ShowSide();
  void ShowVariantIfDamaged();
  void OnHealthChanged();
  bool IsInCrowd() const;
  bool IsMinor() const;
  float FindOpacityNearby() const;
  float FindOpacity(float viewWidthInM) const;
  void Grow(float viewWidthInM);
  SceneObject* variantIcon = nullptr;
  bool manualOffsetOverride = false;
  Vector2 manualOffset;
  IDamagable* _damagable = nullptr;
  const ITarget* _target = nullptr;        // the same object as _damagable; null if it is no target
  const IBuildable* _buildable = nullptr;  // the same object as _damagable; null if it is no buildable
  const DrawnAside* _drawnAside = nullptr;
  float _sinceChange = 100;  // seconds since the last hit or repair; starts as if that were long ago
  bool _followDamagable = false, _hasVariant = false;
  float _maxHealth = 1;
  Vector2 _offset, _usualScale;
};

class BuildableProgressBarController final : public BaseProgressBarController {
 public:
  void SetBuildable(IBuildable* buildable);

 private:
  Subscription _progress;
};

}  // namespace warfleet::battle
