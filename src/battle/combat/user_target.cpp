/*
 * Carries the player's choice of target from a toggle to the trackers that weapons use.
 * ToggleChosenTarget writes to the manager, whose change event then reaches the helper and each
 * in-range tracker. The manager also clears the choice itself when the target is destroyed.
 */
#include "battle/combat/user_target.h"

#include "data/content/prioritised_sound_keys.h"

namespace warfleet::battle {

using Targetting = data::PrioritisedSoundKeys::Events::Targetting;

void UserChosenTargetManager::SetTarget(ITarget* target) {
  if (target == _userChosenTarget.Target) return;
  _userChosenTarget.Target = target;
  // Drops the choice when the target is destroyed, so no dangling pointer stays behind. The
  // assignment also replaces the subscription to the former target.
  _destroyed = target ? target->Destroyed().Subscribe([this] { SetTarget(nullptr); }) : Subscription();
  _changed.Raise();
}

UserChosenTargetHelper::UserChosenTargetHelper(IUserChosenTargetManager& manager, IPrioritisedSoundPlayer& soundPlayer,
                                               ITargetIndicator* targetIndicator)
    : _manager(manager), _soundPlayer(soundPlayer), _targetIndicator(targetIndicator) {
  Listen(manager.HighestPriorityTargetChanged(), [this] {
    _changed.Raise();
    // Covers a choice that ends without a toggle, such as when the target is destroyed.
    if (!UserChosenTarget() && _targetIndicator) _targetIndicator->Hide();
  });
}

void UserChosenTargetHelper::ToggleChosenTarget(ITarget& target) {
  // Must be read before SetTarget, which changes what UserChosenTarget returns.
  const bool isCleared = &target == UserChosenTarget();
  _manager.SetTarget(isCleared ? nullptr : &target);
  _soundPlayer.PlaySound(isCleared ? Targetting::TargetCleared : Targetting::NewTarget);
  if (!_targetIndicator) return;
  if (isCleared) {
    _targetIndicator->Hide();
  } else {
    _targetIndicator->Show(target.Position());
  }
}

UserChosenInRangeTargetTracker::UserChosenInRangeTargetTracker(ITargetTracker& inRangeTargetTracker,
                                                               IRankedTargetTracker& userChosenTargetTracker)
    : _inRangeTargetTracker(inRangeTargetTracker), _userChosenTargetTracker(userChosenTargetTracker) {
  Listen(inRangeTargetTracker.TargetsChanged(), [this] { Update(); });
  Listen(userChosenTargetTracker.HighestPriorityTargetChanged(), [this] { Update(); });
  // A target may already be chosen and in range, and no event would report that.
  Update();
}

void UserChosenInRangeTargetTracker::Update() {
  const RankedTarget* const chosen = _userChosenTargetTracker.HighestPriorityTarget();
  const RankedTarget best = chosen && _inRangeTargetTracker.ContainsTarget(*chosen->Target) ? *chosen : RankedTarget{};
  if (best == _best) return;
  _best = best;
  _changed.Raise();
}

void UserChosenInRangeTargetTracker::DisposeManagedState() {
  // Comes first because disposing the in-range tracker raises TargetsChanged. The chosen-target
  // tracker is left alone, since disposing a UserChosenTargetManager would clear the player's
  // choice.
  StopListening();
  _inRangeTargetTracker.DisposeManagedState();
}

}  // namespace warfleet::battle
