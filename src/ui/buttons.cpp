/*
 * Gives elements an enabled state, pointer feedback, click sounds and actions, and shows short
 * messages one at a time. Pointer events enter at ClickableTogglable::OnPointer, which tracks
 * pressing and hovering; a click goes on to the virtual OnClicked, where subclasses call their
 * base for the sound and stored action before running their own. Commands and filters work in the
 * other direction: their change events lead to Togglable::SetEnabled, which updates the look and
 * then tells listeners. CanvasGroupButton and ButtonController find the parts they fade during
 * Initialise, so it has to run first.
 */
#include "ui/buttons.h"

#include "core/commands.h"
#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "engine/base/log.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::ui {

static const RegisterComponents<CanvasGroupButton, CanvasGroupButtonChunky, ButtonController, ClickableEmitter,
                                ErrorMessageHandler>
    registered;

using Kind = PointerEvent::Kind;

// ---------------------------------------------------------------- enabling and disabling

void Togglable::AddFields(Fields& fields) { fields.Add("highlightSizeMultiplier", highlightSizeMultiplier); }

void Togglable::Initialise() {
  _enabled = true;
  // 0 means that the file set no multiplier. Until this has run, CreateHighlightArgs may pass on
  // that 0.
  if (highlightSizeMultiplier == 0) highlightSizeMultiplier = DEFAULT_HIGHLIGHT_SIZE_MULTIPLIER;
}

ButtonLook* Togglable::Look() const { return GameObject().Find<ButtonLook>(); }

void Togglable::SetEnabled(bool enabled) {
  // Stored first, because the calls below can lead to overrides and listeners that ask Enabled().
  _enabled = enabled;
  if (IgnoresPointerWhenOff()) Component::SetEnabled(enabled);
  if (enabled) {
    ShowEnabledState();
  } else {
    ShowDisabledState();
  }
  if (ButtonLook* const look = Look()) look->SetInteractable(enabled);
  if (IsHiddenWhenOff()) GameObject().SetActive(enabled);
  // Raised last, so listeners find the look and visibility already updated. It is raised even if
  // the value is the same as before.
  _enabledChange.Raise();
}

// Does nothing if there is a ButtonLook: its plates already show the state.
void Togglable::SetAlpha(float alpha) {
  if (Look()) return;
  if (Graphic* const graphic = GetGraphic()) graphic->SetAlpha(alpha);
  if (ui::CanvasGroup* const group = GetCanvasGroup()) group->alpha = alpha;
}

HighlightArgs Togglable::CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) {
  return highlightArgsFactory.CreateForOnCanvasObject(Rect::Of(GameObject()), highlightSizeMultiplier);
}

// ---------------------------------------------------------------- the pointer

void ClickableTogglable::AddFields(Fields& fields) {
  Togglable::AddFields(fields);
  fields.Add("selectedFeedbackIcon", selectedFeedbackIcon).Optional();
}

void ClickableTogglable::ShowHoverOrEnabledState() {
  if (_isHover) return ShowHoverState();
  ShowEnabledState();
}

bool ClickableTogglable::OnPointer(const PointerEvent& event) {
  if (event.button != 0) return false;
  // Only the feedback depends on being enabled. The flags and events below are kept up for a
  // disabled element too.
  const bool showsPress = Enabled() && ShowPressedFeedback();
  const bool showsHover = Enabled() && ShowHoverFeedback();
  switch (event.kind) {
    case Kind::Click:  // also while disabled: some elements, such as build buttons, then tell the player why
      OnClicked();
      if (selectedFeedbackIcon) selectedFeedbackIcon->SetActive(true);
      _clicked.Raise();
      return true;
    case Kind::Down:
      _isPressed = true;
      if (showsPress) ShowClickedState();
      _pointerDown.Raise();
      return true;
    case Kind::Up:
      _isPressed = false;
      if (showsPress) ShowHoverOrEnabledState();
      _pointerUp.Raise();
      return true;
    case Kind::Enter:
    case Kind::Exit:
      _isHover = event.kind == Kind::Enter;
      // While the button is held, entering or leaving changes only the flag. The look stays
      // pressed until Up, which then picks the hovered or plain state from _isHover.
      if (showsHover && !_isPressed) ShowHoverOrEnabledState();
      return false;
    default: return false;
  }
}

void ClickableTogglable::SetIsSelected(bool isSelected) {
  if (selectedFeedbackIcon) selectedFeedbackIcon->SetActive(isSelected);
  if (ButtonLook* const look = Look()) look->SetSelected(isSelected);
}

void ClickableTogglable::Reset() {
  _isPressed = _isHover = false;
  if (ButtonLook* const look = Look()) look->Reset();
  // Setting the current value again redraws the plain state without hover or press, and also
  // raises EnabledChange.
  SetEnabled(Enabled());
}

// Raises neither PointerDown nor PointerUp. The event keeps its default button, which must be 0 to
// pass the check in OnPointer.
void ClickableTogglable::TriggerClick() { OnPointer({.kind = Kind::Click}); }

// ---------------------------------------------------------------- sounds and actions

ISingleSoundPlayer*& ElementWithClickSound::SharedSoundPlayer() {
  // Created on the first call, so it can be used during static initialisation. Callers set the
  // player through the returned reference.
  static ISingleSoundPlayer* shared = nullptr;
  return shared;
}

// Runs during static initialisation to install the click sound for ui::ClickSound(). The player is
// looked up at each click, so it can be set later; until then these clicks are silent.
static const bool isClickSoundSet = [] {
  ui::ClickSound() = [] {
    if (ISingleSoundPlayer* const player = ElementWithClickSound::SharedSoundPlayer())
      player->PlaySound(data::SoundKeys::UI::Click);
  };
  return true;
}();

const SoundKey* ElementWithClickSound::ClickSound() const { return &data::SoundKeys::UI::Click; }

void ElementWithClickSound::Initialise(ISingleSoundPlayer& soundPlayer, std::function<void()> clickAction,
                                       IDismissableEmitter* parent) {
  Togglable::Initialise();
  _soundPlayer = &soundPlayer;
  _clickAction = std::move(clickAction);
  // A dismissed panel may take the button away before Exit or Up arrives, which would leave it
  // looking hovered or pressed.
  if (parent) _parentDismissed = parent->Dismissed().Subscribe([this] { Reset(); });
}

void ElementWithClickSound::DestroySelf() {
  // Ended before the removal, so that a later dismissal cannot call Reset on a removed button.
  _parentDismissed.End();
  GameObject().Remove();
}

void ElementWithClickSound::OnClicked() {
  if (const SoundKey* const sound = ClickSound()) {
    // The player given to Initialise takes precedence; the shared one serves buttons that were
    // never initialised.
    ISingleSoundPlayer* const player = _soundPlayer ? _soundPlayer : SharedSoundPlayer();
    if (player) {
      player->PlaySound(*sound);
    } else {
      log::Message("Sound player is null");
    }
  }
  if (_clickAction) _clickAction();
}

void CanvasGroupButton::AddFields(Fields& fields) {
  ElementWithClickSound::AddFields(fields);
  fields.Add("action", _action).Main();
  fields.Add("hasFeedback", hasFeedback);
}

void CanvasGroupButton::Initialise(ISingleSoundPlayer& soundPlayer, std::function<void()> clickAction,
                                   IDismissableEmitter* parent) {
  ElementWithClickSound::Initialise(soundPlayer, std::move(clickAction), parent);
  _canvasGroup = GameObject().Find<ui::CanvasGroup>();
  // With hasFeedback, the child replaces any icon that the file assigned to selectedFeedbackIcon.
  if (hasFeedback) selectedFeedbackIcon = GameObject().FindChild("SelectedFeedback");
}

void CanvasGroupButton::OnClicked() {
  ElementWithClickSound::OnClicked();
  // Runs after the action passed to Initialise; a button that has both runs both.
  _action.Run();
}

const SoundKey* CanvasGroupButtonChunky::ClickSound() const { return &data::SoundKeys::UI::ChunkyClick; }

void ButtonController::Initialise(ISingleSoundPlayer& soundPlayer, ICommand& command) {
  ElementWithClickSound::Initialise(soundPlayer);
  _command = &command;
  Listen(command.CanExecuteChanged(), [this] { SetEnabled(_command->CanExecute()); });
  GetAssets();
  // The event reports only later changes, so the initial state is set here, after GetAssets has
  // found what to fade.
  SetEnabled(_command->CanExecute());
}

void ButtonController::GetAssets() {
  _canvasGroup = GameObject().Find<ui::CanvasGroup>();
  // The image is only a fallback: SetAlpha fades both if both are set.
  if (!_canvasGroup) _buttonImage = GameObject().FindBelow<Image>();
}

void ButtonController::OnClicked() {
  ElementWithClickSound::OnClicked();
  if (_command) _command->Execute();
}

// ---------------------------------------------------------------- helpers

bool ClickableEmitter::OnPointer(const PointerEvent& event) {
  if (event.kind != Kind::Click) return false;
  _clicked.Raise();
  return true;
}

// Keeps plain pointers and a reference, so the filter and the elements must outlive this object or
// its subscription.
FilterToggler::FilterToggler(IBroadcastingFilter& shouldBeEnabledFilter, std::vector<ITogglable*> togglables)
    : _shouldBeEnabledFilter(shouldBeEnabledFilter), _togglables(std::move(togglables)) {
  Listen(shouldBeEnabledFilter.PotentialMatchChange(), [this] { Toggle(); });
  Toggle();
}

void FilterToggler::Toggle() {
  for (ITogglable* togglable : _togglables) togglable->SetEnabled(_shouldBeEnabledFilter.IsMatch());
}

void ErrorMessageHandler::AddFields(Fields& fields) {
  fields.Add("messageBox", messageBox).Child(".");
  fields.Add("message", message).Child("Message");
  fields.Add("alarm", alarm).Child("Alarm").Optional();
  fields.Add("seconds", secondsAtFullSize);
}

void ErrorMessageHandler::OnStart() {
  // A message may have been shown before OnStart; it must not be wiped.
  if (_shownFor >= 0) return;
  messageBox->SetEnabled(false);
  message->SetText("");
  GameObject().scale = {0, 0};
}

void ErrorMessageHandler::ShowLastMessage(const std::string& text) {
  // The end is then never reached, so ShowMessage keeps returning false. The value is not
  // restored, so after a Withdraw the next message stays as well.
  secondsAtFullSize = std::numeric_limits<float>::infinity();
  _shownFor = -1;  // any other message makes way
  ShowMessage(text);
}

bool ErrorMessageHandler::ShowMessage(const std::string& text) {
  if (_shownFor >= 0) return false;
  _shownFor = 0;
  message->SetText(text);
  messageBox->SetEnabled(true);
  // Clears the red cover that an earlier alarm may have left on. ShowAlarm switches it on again
  // after this call.
  if (alarm) alarm->SetActive(false);
  return true;
}

bool ErrorMessageHandler::ShowAlarm(const std::string& text) {
  const bool isShown = ShowMessage(text);
  if (isShown && alarm) alarm->SetActive(true);
  return isShown;
}

void ErrorMessageHandler::Withdraw(const std::string& text) {
  // Comparing the text keeps a caller from hiding somebody else's message.
  if (message->GetText() != text) return;
  _shownFor = -1;
  // ShowFrame no longer touches the scale once _shownFor is negative, so the message is hidden
  // here at once.
  GameObject().scale = {0, 0};
}

// The message grows when it appears, and shrinks before it disappears.
void ErrorMessageHandler::ShowFrame(float) {
  constexpr float growTimeInS = 0.3f;
  if (_shownFor < 0) return;
  // Unscaled time keeps the duration independent of the game speed.
  _shownFor += GetScene().GetClock().UnscaledDeltaTime();
  const float totalTimeInS = 2 * growTimeInS + secondsAtFullSize;
  const float timeLeftInS = totalTimeInS - _shownFor;
  // With 3 seconds at full size the total is 3.6: the size is 0.5 at 0.15 s, 1 from 0.3 s to 3.3
  // s, and 0.5 again at 3.45 s.
  const float size = Clamp(std::min(_shownFor, timeLeftInS) / growTimeInS, 0, 1);
  GameObject().scale = {size, size};
  // The size has just been clamped to 0, so the message is already invisible when the next one is
  // let in.
  if (_shownFor >= totalTimeInS) _shownFor = -1;
}

}  // namespace warfleet::ui
