// The announcements of a battle with their priorities, in the set that the player has chosen: spoken, or drone whistles.
#pragma once

#include "core/sound_keys.h"

namespace warfleet::data {

struct PrioritisedSoundKeys {
  struct Completed {
    static PrioritisedSoundKey Ultra;
    struct Buildings {
      static PrioritisedSoundKey AirFactory, AntiAirTurret, AntiShipTurret, Artillery, Booster, DroneStation, ControlTower,
          Mortar, NavalFactory, Railgun, RocketLauncher, SamSite, SpySatellite, Shields, StealthGenerator, TeslaCoil;
    };
  };
  struct Events {
    static PrioritisedSoundKey EnemyStartedUltra, IncompleteFactory, PopulationLimitReached;
    struct Cruiser {
      static PrioritisedSoundKey UnderAttack, SignificantlyDamaged, NoBuildingSlotsLeft;
    };
    struct Drones {
      static PrioritisedSoundKey NewDronesReady, Idle, NotEnoughDronesToBuild, NotEnoughDronesToFocus, Focusing, AllFocused,
          Dispersing;
    };
    struct Targetting {
      static PrioritisedSoundKey NewTarget, TargetCleared;
    };
  };

  // At the start of each battle, from the settings.
  static void SetSoundKeys(bool usingDroneWhistles);
};

}  // namespace warfleet::data
