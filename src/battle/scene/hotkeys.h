// The battle from the keyboard. Each key does what a press on its button does; Return builds what was chosen, at the
// place that the arrows lead to.
#pragma once

#include <array>

#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "core/input.h"
#include "data/model/hotkeys_model.h"

namespace warfleet::battle {

class IUpdater;

class BattleHotkeys final : public Listener {
 public:
  struct Args {
    const data::HotkeysModel& hotkeys;
    IInput& input;
    const IUpdater& updater;
    IBroadcastingFilter& hotkeyFilter;
    ICameraFocuser& cameraFocuser;
    ISpeedComponents& speeds;
    IBuildMenu& buildMenu;
    const ICruiser& playerCruiser;
    bool changeSpeed = true;  // not the time of two players
  };
  explicit BattleHotkeys(const Args& args);

 private:
  void Check();
  void CheckSpeeds();
  void CheckOpenMenu();
  std::array<KeyCode, 5> KeysBeside(const IBuildable& card) const;
  void CheckPlaces();
  std::vector<ISlot*> LitPlaces() const;
  void AimAtBestPlace();
  void Aim(ISlot* place);
  bool IsPressed(KeyCode key) const { return key != keys::None && _args.input.GetKeyUp(key); }
  const Args _args;
  ISlot* _aimedAt = nullptr;
};

}  // namespace warfleet::battle
