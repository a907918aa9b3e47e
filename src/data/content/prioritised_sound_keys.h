// The announcements of a battle and their priorities. The player chooses whether they are spoken or whistled by drones.
#pragma once

#include "core/sound_keys.h"

namespace warfleet::data {

// The announcement for a completed building or unit. Templates refer to it by these names.
enum class CompletedSound {
  None,
  AirFactory,
  AntiAirTurret,
  AntiShipTurret,
  Artillery,
  Booster,
  DroneStation,
  ControlTower,
  Mortar,
  NavalFactory,
  Railgun,
  RocketLauncher,
  SamSite,
  SpySatellite,
  Shields,
  StealthGenerator,
  TeslaCoil,
  Ultra,
};

struct PrioritisedSoundKeys {
  struct Completed {
    static inline PrioritisedSoundKey Ultra;
    struct Buildings {
      static inline PrioritisedSoundKey AirFactory, AntiAirTurret, AntiShipTurret, Artillery, Booster, DroneStation,
          ControlTower, Mortar, NavalFactory, Railgun, RocketLauncher, SamSite, SpySatellite, Shields, StealthGenerator,
          TeslaCoil;
    };
    static const PrioritisedSoundKey* Of(CompletedSound sound);  // null if nothing is announced
  };
  struct Events {
    static inline PrioritisedSoundKey EnemyStartedUltra, IncompleteFactory, PopulationLimitReached;
    struct Cruiser {
      static inline PrioritisedSoundKey UnderAttack, SignificantlyDamaged, NoBuildingSlotsLeft;
    };
    struct Drones {
      static inline PrioritisedSoundKey NewDronesReady, Idle, NotEnoughDronesToBuild, NotEnoughDronesToFocus, Focusing,
          AllFocused, Dispersing;
    };
    struct Targetting {
      static inline PrioritisedSoundKey NewTarget, TargetCleared;
    };
  };

  // Called at the start of each battle with the player's setting. The announcement for a completed air factory is
  // spoken in online matches, and a whoosh in other battles.
  static void SetSoundKeys(bool usingDroneWhistles, bool isMatch = false);
};

}  // namespace warfleet::data
