// The game's own buttons: elements that can be enabled and disabled, respond to the pointer visibly and with a sound,
// and run an action. Their plates come from the templates in assets/Prefabs/Ui.
//
//   "+Resume": { extends: "Ui/WideButton", CanvasGroupButton: "/.Hide",
//     "/Label": { LocalisedText: "BattleScene/Resume" } }
//
//   _resumeButton->Initialise(soundPlayer, [this] { Hide(); });
#pragma once

#include <functional>
#include <vector>

#include "core/clickable_emitter.h"
#include "core/highlightable.h"
#include "engine/base/event.h"
#include "engine/objects/action.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"

namespace warfleet {
class IBroadcastingFilter;
class ICommand;
class ISingleSoundPlayer;
class SoundKey;
}  // namespace warfleet

namespace warfleet::ui {

// A panel that raises an event when it is dismissed, so that its buttons can reset their pressed and hovered states.
class IDismissableEmitter {
 public:
  virtual ~IDismissableEmitter() = default;
  virtual const Event<>& Dismissed() const = 0;
};

// An element that can be enabled and disabled. It shows its state with the plates of its ButtonLook, or by fading if it
// has no ButtonLook.
class Togglable : public Component, public virtual IHighlightable {
 public:
  static constexpr float DEFAULT_HIGHLIGHT_SIZE_MULTIPLIER = 1;

  void AddFields(Fields& fields) override;
  virtual void Initialise();
  bool Enabled() const { return _enabled; }
  void SetEnabled(bool enabled);
  const Event<>& EnabledChange() const { return _enabledChange; }
  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) override;

 protected:
  virtual bool Disable() const { return true; }  // whether a disabled element ignores the pointer
  virtual Graphic* GetGraphic() const { return nullptr; }
  virtual CanvasGroup* GetCanvasGroup() const { return nullptr; }
  virtual bool ToggleVisibility() const { return false; }
  virtual void ShowEnabledState() { SetAlpha(1); }
  virtual void ShowDisabledState() { SetAlpha(0.4f); }
  void SetAlpha(float alpha);
  ButtonLook* Look() const;

 private:
  bool IgnoresPointerWhenOff() const { return Disable(); }
  bool IsHiddenWhenOff() const { return ToggleVisibility(); }
  float highlightSizeMultiplier = 0;
  bool _enabled = true;
  Event<> _enabledChange;
};
using ITogglable = Togglable;

// A Togglable that reacts to the pointer.
class ClickableTogglable : public Togglable, public virtual IClickableEmitter, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  bool OnPointer(const PointerEvent& event) override;
  bool CanFocus() const override { return Enabled(); }
  const Event<>& Clicked() const override { return _clicked; }
  const Event<>& PointerDown() const { return _pointerDown; }
  const Event<>& PointerUp() const { return _pointerUp; }
  void SetIsSelected(bool isSelected);
  void Reset();
  void TriggerClick();  // clicks the element from code, even if it is disabled

 protected:
  virtual bool ShowPressedFeedback() const { return true; }
  virtual bool ShowHoverFeedback() const { return true; }
  virtual void OnClicked() = 0;
  virtual void ShowClickedState() { SetAlpha(1); }
  virtual void ShowHoverState() { SetAlpha(1); }
  SceneObject* selectedFeedbackIcon = nullptr;

 private:
  void ShowHoverOrEnabledState();
  bool _isPressed = false;
  bool _isHover = false;
  Event<> _clicked, _pointerDown, _pointerUp;
};

class ElementWithClickSound : public ClickableTogglable {
 public:
  using Togglable::Initialise;
  virtual void Initialise(ISingleSoundPlayer& soundPlayer, std::function<void()> clickAction = nullptr,
                          IDismissableEmitter* parent = nullptr);
  virtual void DestroySelf();

  // Plays the click sounds of buttons that code never initialises, because their action is named in their file.
  static ISingleSoundPlayer*& SharedSoundPlayer();

 protected:
  virtual const SoundKey* ClickSound() const;  // null: silent
  void OnClicked() override;

 private:
  ISingleSoundPlayer* _soundPlayer = nullptr;
  std::function<void()> _clickAction;
  Subscription _parentDismissed;
};

// A button that fades as a whole, with its icons and text. Its action may be named in its file: "/.Hide".
class CanvasGroupButton : public ElementWithClickSound {
 public:
  void AddFields(Fields& fields) override;
  using ElementWithClickSound::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, std::function<void()> clickAction = nullptr,
                  IDismissableEmitter* parent = nullptr) override;

 protected:
  CanvasGroup* GetCanvasGroup() const override { return _canvasGroup; }
  void OnClicked() override;

 private:
  Action _action;
  bool hasFeedback = false;
  CanvasGroup* _canvasGroup = nullptr;
};

class CanvasGroupButtonChunky : public CanvasGroupButton {
 protected:
  const SoundKey* ClickSound() const override;
};

// Runs a command. The button is hidden while the command cannot be executed.
class ButtonController : public ElementWithClickSound {
 public:
  using ElementWithClickSound::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, ICommand& command);

 protected:
  Graphic* GetGraphic() const override { return _buttonImage; }
  CanvasGroup* GetCanvasGroup() const override { return _canvasGroup; }
  bool ToggleVisibility() const override { return true; }
  void OnClicked() override;
  virtual void GetAssets();

 private:
  ICommand* _command = nullptr;
  Image* _buttonImage = nullptr;
  CanvasGroup* _canvasGroup = nullptr;
};

// Only raises Clicked. For the background of the battle.
class ClickableEmitter final : public Component, public virtual IClickableEmitter {
 public:
  bool OnPointer(const PointerEvent& event) override;
  const Event<>& Clicked() const override { return _clicked; }

 private:
  Event<> _clicked;
};

// Keeps its elements enabled while a filter matches, and disabled otherwise.
class FilterToggler final : public Listener {
 public:
  FilterToggler(IBroadcastingFilter& shouldBeEnabledFilter, std::vector<ITogglable*> togglables);

 private:
  void Toggle();
  IBroadcastingFilter& _shouldBeEnabledFilter;
  std::vector<ITogglable*> _togglables;
};

// Shows a message for a few seconds. Messages that arrive in the meantime are dropped.
class ErrorMessageHandler final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;
  void ShowLastMessage(const std::string& message);  // until the scene ends
  bool ShowMessage(const std::string& message);      // false if another message is still shown
  bool ShowAlarm(const std::string& message);        // the same, but in red
  void Withdraw(const std::string& message);         // hides a message that no longer applies
  bool IsShown() const { return _shownFor >= 0; }

 private:
  Image* messageBox = nullptr;
  Text* message = nullptr;
  SceneObject* alarm = nullptr;  // covers messageBox while an alarm is shown
  float secondsAtFullSize = 3;
  float _shownFor = -1;  // seconds; below 0: nothing is shown
};

}  // namespace warfleet::ui
