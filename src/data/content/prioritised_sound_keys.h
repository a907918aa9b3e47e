// The announcements of a battle with their priorities, in the set that the player has chosen: spoken, or drone
// whistles.
#pragma once

#include "core/sound_keys.h"

namespace warfleet::data {

// What is announced when a buildable is finished, as templates name it.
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
inline const char* NamesOf(CompletedSound) {
  return "None AirFactory AntiAirTurret AntiShipTurret Artillery Booster DroneStation ControlTower Mortar NavalFactory "
         "Railgun "
         "RocketLauncher SamSite SpySatellite Shields StealthGenerator TeslaCoil Ultra";
}

struct PrioritisedSoundKeys {
  struct Completed {
    static PrioritisedSoundKey Ultra;
    struct Buildings {
      static PrioritisedSoundKey AirFactory, AntiAirTurret, AntiShipTurret, Artillery, Booster, DroneStation,
          ControlTower, Mortar, NavalFactory, Railgun, RocketLauncher, SamSite, SpySatellite, Shields, StealthGenerator,
          TeslaCoil;
    };
    static const PrioritisedSoundKey* Of(CompletedSound sound);  // none: nothing is said
  };
  struct Events {
    static PrioritisedSoundKey EnemyStartedUltra, IncompleteFactory, PopulationLimitReached;
    struct Cruiser {
      static PrioritisedSoundKey UnderAttack, SignificantlyDamaged, NoBuildingSlotsLeft;
    };
    struct Drones {
      static PrioritisedSoundKey NewDronesReady, Idle, NotEnoughDronesToBuild, NotEnoughDronesToFocus, Focusing,
          AllFocused, Dispersing;
    };
    struct Targetting {
      static PrioritisedSoundKey NewTarget, TargetCleared;
    };
  };

  // At the start of each battle, from the settings. In a match the air factory says its name, otherwise it whooshes.
  static void SetSoundKeys(bool usingDroneWhistles, bool isMatch = false);
};

}  // namespace warfleet::data
