// Bars in the world: an outline, and a fill that is as wide as what it tells.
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

 protected:
  FillImage* progressSoFar = nullptr;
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

// Follows a target and tells its health, while it is damaged. A moment after each hit it is quieter, so that one sees
// where the fight is; in a crowd of aircraft, and while the target is still being built, it is gone by then.
class HealthBarController final : public BaseProgressBarController {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowLate(float deltaTime) override;

  void Initialise(IDamagable& damagable, bool followDamagable);
  // The target's health as it is now counts as a full bar: after a variant changed it.
  void OverrideHealth();
  Vector2 Offset() const { return _offset; }
  void SetOffset(Vector2 offset);
  // The badge of the variant, shown beside a damaged target's bar; none hides it.
  void ShowVariant(const Picture* icon);

 private:
  bool IsBeingBuilt() const;
  void Place();
  void ShowSide();
  SceneObject* variantIcon = nullptr;
  bool manualOffsetOverride = false;
  Vector2 manualOffset;
  IDamagable* _damagable = nullptr;
  const ITarget* _target = nullptr;        // the same
  const IBuildable* _buildable = nullptr;  // the same, unless it is a shield
  const DrawnAside* _aside = nullptr;
  float _sinceHit = 100;  // seconds: at first, long ago
  bool _followDamagable = false;
  bool _hasVariant = false;
  float _maxHealth = 1;
  Vector2 _offset;
};

class BuildableProgressBarController final : public BaseProgressBarController {
 public:
  void SetBuildable(IBuildable* buildable);

 private:
  Subscription _progress;
};

}  // namespace warfleet::battle
