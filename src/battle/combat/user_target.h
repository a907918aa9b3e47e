// Tracks the enemy building or cruiser that the player has chosen as the target for all weapons.
#pragma once

#include "battle/combat/target_chain.h"
#include "core/i_sound_players.h"

namespace warfleet::battle {

// Stores the choice and also serves it as a tracker with at most one target, so it can be combined
// with trackers that rank what they find.
class UserChosenTargetManager final : public IUserChosenTargetManager {
 public:
  // The highest int, so no other rank can exceed it in a CompositeTracker.
  static constexpr int USER_CHOSEN_TARGET_RANK = std::numeric_limits<int>::max();
  ITarget* GetTarget() const override { return _userChosenTarget.Target; }
  void SetTarget(ITarget* target) override;
  const RankedTarget* HighestPriorityTarget() const override {
    return _userChosenTarget.Target ? &_userChosenTarget : nullptr;
  }
  const Event<>& HighestPriorityTargetChanged() const override { return _changed; }
  // Goes through SetTarget, so listeners learn that the choice is gone.
  void DisposeManagedState() override { SetTarget(nullptr); }

 private:
  RankedTarget _userChosenTarget{nullptr, USER_CHOSEN_TARGET_RANK};
  // Belongs to the current target and is replaced together with it in SetTarget.
  Subscription _destroyed;
  Event<> _changed;
};

// Used for a side that never chooses a target.
class DummyUserChosenTargetManager final : public IUserChosenTargetManager {
 public:
  ITarget* GetTarget() const override { return nullptr; }
  void SetTarget(ITarget*) override {}
  const RankedTarget* HighestPriorityTarget() const override { return nullptr; }
  // Is never raised, but gives listeners a real event to subscribe to.
  const Event<>& HighestPriorityTargetChanged() const override { return _never; }
  void DisposeManagedState() override {}

 private:
  Event<> _never;
};

// Marks the chosen target on the screen.
class ITargetIndicator {
 public:
  virtual ~ITargetIndicator() = default;
  virtual void Show(Vector2 position) = 0;
  virtual void Hide() = 0;
};

// Lets the player toggle the choice, with a sound and a marker as feedback. It keeps no copy of
// the target but asks the manager, so the two can't disagree.
class UserChosenTargetHelper final : public IUserChosenTargetHelper, public Listener {
 public:
  UserChosenTargetHelper(IUserChosenTargetManager& manager, IPrioritisedSoundPlayer& soundPlayer,
                         ITargetIndicator* targetIndicator);
  ITarget* UserChosenTarget() const override { return _manager.GetTarget(); }
  const Event<>& UserChosenTargetChanged() const override { return _changed; }
  // Toggling A, then B, then B again leaves nothing chosen: the second call replaces A and the
  // third clears B.
  void ToggleChosenTarget(ITarget& target) override;

 private:
  IUserChosenTargetManager& _manager;
  IPrioritisedSoundPlayer& _soundPlayer;
  // May be null, in which case no marker is shown.
  ITargetIndicator* _targetIndicator;
  Event<> _changed;
};

// Tracks the player's chosen target, but only while it is in the shooter's range.
class UserChosenInRangeTargetTracker final : public IRankedTargetTracker, public Listener {
 public:
  // Takes both trackers by reference and updates at once, so they must be ready before this is
  // constructed.
  UserChosenInRangeTargetTracker(ITargetTracker& inRangeTargetTracker, IRankedTargetTracker& userChosenTargetTracker);
  const RankedTarget* HighestPriorityTarget() const override { return _best.Target ? &_best : nullptr; }
  const Event<>& HighestPriorityTargetChanged() const override { return _changed; }
  void DisposeManagedState() override;

 private:
  void Update();
  ITargetTracker& _inRangeTargetTracker;
  IRankedTargetTracker& _userChosenTargetTracker;
  // A copy of the last result. Update compares against it, so range changes that don't affect the
  // chosen target raise no event.
  RankedTarget _best;
  Event<> _changed;
};

}  // namespace warfleet::battle
