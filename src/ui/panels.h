// Parts of the interface that can be shown and hidden, immediately or by sliding.
#pragma once

#include "core/observable.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class Rect;

class IPanel {
 public:
  virtual ~IPanel() = default;
  virtual void Show() = 0;
  virtual void Hide() = 0;
};

class Panel : public Component, public virtual IPanel {
 public:
  void AddFields(Fields& fields) override;
  void Show() override;
  void Hide() override;
};

// Hides its object on phones and tablets. For controls that are of no use there, such as key bindings and window
// settings.
class DisableGameObjectOnMobile final : public Component {
 public:
  void OnStart() override;
};

// Shows `hoverRect` while the pointer is over this component's object, which must take the pointer.
class ShowOnHover final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  bool OnPointer(const PointerEvent& event) override;

 private:
  SceneObject* hoverRect = nullptr;
};

enum class PanelState { Shown, Hidden, Sliding };

class ISlidingPanel : public virtual IPanel {
 public:
  virtual PanelState TargetState() const = 0;
  virtual const ObservableValue<PanelState>& State() const = 0;
};

// Slides up when it is shown and down again when it is hidden, in real time. Its Rect defines the hidden position.
class SlidingPanel : public Panel, public virtual ISlidingPanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise();
  void Show() override { SetTargetState(PanelState::Shown); }
  void Hide() override { SetTargetState(PanelState::Hidden); }
  PanelState TargetState() const override { return _targetState; }
  const ObservableValue<PanelState>& State() const override { return _state; }
  void ShowFrame(float deltaTime) override;

 private:
  void SetTargetState(PanelState state);
  bool AdjustPosition(float deltaTime);
  bool AdjustScale(float deltaTime);

  float shownPositionYDelta = 500;
  float showSmoothTimeInS = 0.05f;
  float hideSmoothTimeInS = 0.2f;
  float positionEqualityMarginInPixels = 2;
  bool ignoreLocalScale = false;
  bool changeScale = false;
  Vector2 shownScale{1, 1};
  float scaleEqualityMargin = 0.005f;
  SceneObject* blocker = nullptr;

  Rect* _rect = nullptr;
  Vector2 _hiddenPosition, _shownPosition, _hiddenScale, _targetPosition, _targetScale;
  Vector2 _slidePositionVelocity, _slideScaleVelocity;
  float _smoothTimeInS = 0;
  bool _positionDone = false, _scaleDone = false;
  PanelState _targetState = PanelState::Hidden;
  ObservableValue<PanelState> _state{PanelState::Sliding};
};

}  // namespace warfleet::ui
