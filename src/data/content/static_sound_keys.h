// The catalogue of sounds and skies.
#pragma once

#include <vector>

#include "core/sound_keys.h"

namespace warfleet::data {

// Groups the keys by occasion. A key consists of a sound type and a name, and the group in C++
// needn't match the type: `AltDrones` uses the type `Events`. The strings identify the recordings,
// so an identifier can be renamed freely, but a string can't.
struct SoundKeys {
  struct Explosions {
    static inline const SoundKey Bomb{SoundType::Explosions, "bomb"}, Default{SoundType::Explosions, "default"};
  };
  struct Completed {
    // The strings often differ from the names of the buildings: `DroneStation` uses "builders" and
    // `StealthGenerator` uses "stealth-field". Don't derive them from template names. The group
    // has one key `Ultra` rather than one for each building of that category.
    static inline const SoundKey AirFactory{SoundType::Completed, "air-factory"},
        AntiAirTurret{SoundType::Completed, "anti-air"}, AntiShipTurret{SoundType::Completed, "anti-surface"},
        Artillery{SoundType::Completed, "artillery"}, Booster{SoundType::Completed, "booster"},
        DroneStation{SoundType::Completed, "builders"}, ControlTower{SoundType::Completed, "control-tower"},
        Mortar{SoundType::Completed, "mortar"}, NavalFactory{SoundType::Completed, "naval-factory"},
        Railgun{SoundType::Completed, "railgun"}, RocketLauncher{SoundType::Completed, "rocket-launcher"},
        SamSite{SoundType::Completed, "sam-site"}, Shields{SoundType::Completed, "shields"},
        StealthGenerator{SoundType::Completed, "stealth-field"}, TeslaCoil{SoundType::Completed, "tesla-coil"},
        AircraftReady{SoundType::Completed, "AircraftReadyWhoosh"}, ShipReady{SoundType::Completed, "ShipReadyWhoosh"},
        SpySatellite{SoundType::Completed, "satellite"}, Ultra{SoundType::Completed, "ultra"};
  };
  struct Events {
    // Identifiers and strings are worded and spelled differently in places, such as
    // `FactoryIncomplete` and "wait-for-factory-to-complete", or `Targetting` with two t and
    // "targeting" with one. Copy the string as it stands when looking for a recording.
    static inline const SoundKey CruiserUnderAttack{SoundType::Events, "cruiser-under-attack"},
        CruiserSignificantlyDamaged{SoundType::Events, "cruiser-significantly-damaged"},
        NoBuildingSlotsLeft{SoundType::Events, "no-building-slots-left"},
        DronesNewDronesReady{SoundType::Events, "drones-new-drones-ready"},
        DronesIdle{SoundType::Events, "drones-idle"},
        DronesNotEnoughDronesToBuild{SoundType::Events, "drones-not-enough-drones-to-build"},
        DronesNotEnoughDronesToFocus{SoundType::Events, "drones-not-enough-drones-to-focus"},
        DronesFocusing{SoundType::Events, "drones-focusing"}, DronesAllFocused{SoundType::Events, "drones-all-focused"},
        DronesDispersing{SoundType::Events, "drones-dispersing"},
        EnemyStartedUltra{SoundType::Events, "enemy-started-ultra"},
        FactoryIncomplete{SoundType::Events, "wait-for-factory-to-complete"},
        PopulationLimitReached{SoundType::Events, "population-limit-reached"},
        TargettingNewTarget{SoundType::Events, "targeting-new-target"},
        TargettingDeselected{SoundType::Events, "targeting-untargeted"};
  };
  struct Music {
    // These are single tracks without a layer for danger, unlike those in `Background`. Some are
    // called by their use in C++ and by their title in the string, such as `Cutscene` and
    // "OrionOmega".
    static inline const SoundKey MainTheme{SoundType::Music, "main-theme"}, Victory{SoundType::Music, "victory"},
        Defeat{SoundType::Music, "defeat"}, TrashTalk{SoundType::Music, "TrashTalk"},
        Cutscene{SoundType::Music, "OrionOmega"}, Credits{SoundType::Music, "SerialKillerRemaster"},
        Advertisements{SoundType::Music, "FullscreenAdsMusic"};

    // Each battle's music has a calm layer and a layer for danger.
    struct Background {
      // Derives both layers from one name: "zarro" gives "zarro-base" and "zarro-danger". A new
      // piece therefore has to come as two recordings with these endings.
      static SoundKeyPair Pair(const std::string& name) {
        return {{SoundType::Music, name + "-base"}, {SoundType::Music, name + "-danger"}};
      }
      // `Boss` and `Fortress` are built from the same name and so play the same music. They are
      // separate constants, so one can get another piece without changing the other.
      static inline const SoundKeyPair Zarro = Pair("zarro"), Confusion = Pair("confusion"),
                                       Experimental = Pair("experimental"), Againagain = Pair("againagain"),
                                       Juggernaut = Pair("juggernaut"), Nothing = Pair("nothing"),
                                       Sleeper = Pair("sleeper"), Fortress = Pair("fortress"), Boss = Pair("fortress");
      // The list is written by hand, and a new pair isn't included until it is added here.
      // `Againagain` isn't in it. The music of `Fortress` appears twice because `Boss` is listed
      // too, which counts for code that picks at random or expects distinct entries.
      static std::vector<SoundKeyPair> All() {
        return {Zarro, Confusion, Experimental, Juggernaut, Nothing, Sleeper, Fortress, Boss};
      }
    };
  };
  struct UI {
    static inline const SoundKey Click{SoundType::UI, "default-click"}, ChunkyClick{SoundType::UI, "chunky-click"},
        Delete{SoundType::UI, "delete"}, ScreenChange{SoundType::UI, "screen-change"},
        Purchase{SoundType::UI, "purchase"}, CardTurn{SoundType::UI, "card-turn"}, Counting{SoundType::UI, "counting"},
        Promotion{SoundType::UI, "promotion"};
    // Nested for the sake of naming; the keys have the type `UI` like those around them.
    struct Selected {
      static inline const SoundKey EnemyCruiser{SoundType::UI, "EnemyCruiserSelected"},
          FriendlyCruiser{SoundType::UI, "FriendlyCruiserSelected"};
    };
  };
  struct Shields {
    // Covers three moments of a shield: it is full again, it takes a hit while it is up, and it
    // has run out.
    static inline const SoundKey FullyCharged{SoundType::Shields, "shields-blinking-on"},
        HitWhileActive{SoundType::Shields, "shield-bracing"}, FullyDepleted{SoundType::Shields, "shields-broken"};
  };
  // The announcements as drone whistles.
  struct AltDrones {
    // Alternatives to spoken announcements, mostly those in `Events`. The names don't correspond
    // one to one: `InsufficientBuildersAlt` has two relatives there, one for building and one for
    // focusing. Code that switches between the sets needs an explicit mapping.
    static inline const SoundKey AllDronesFocused{SoundType::Events, "AllDronesFocusedAlt"},
        BuildersReadyAlt{SoundType::Events, "BuildersReadyAlt"},
        BuildingReadyAlt{SoundType::Events, "BuildingReadyAlt"},
        CruiserSignificantlyDamagedAlt{SoundType::Events, "CruiserSignificantlyDamagedAlt"},
        CruiserUnderAttackAlt{SoundType::Events, "CruiserUnderAttackAlt"},
        DispersingAlt{SoundType::Events, "DispersingAlt"}, DronesIdleAlt{SoundType::Events, "DronesIdleAlt"},
        EnemyBuildingUltraAlt{SoundType::Events, "EnemyBuildingUltraAlt"},
        FocusingAlt{SoundType::Events, "FocusingAlt"},
        InsufficientBuildersAlt{SoundType::Events, "InsufficientBuildersAlt"},
        NowhereToBuildAlt{SoundType::Events, "NowhereToBuildAlt"},
        PopCapReachedAlt{SoundType::Events, "PopCapReachedAlt"}, TargetingAlt{SoundType::Events, "TargetingAlt"},
        UntargetAlt{SoundType::Events, "UntargetAlt"},
        WaitForFactoryToCompleteAlt{SoundType::Events, "WaitForFactoryToCompleteAlt"},
        UltraReadyAlt{SoundType::Events, "UltraReadyAlt"};
  };
};

struct SkyMaterials {
  // The asterisk belongs to the single name, so each further sky needs its own. The digit is part
  // of the material's name and gives neither an index nor the position in `All()`.
  static constexpr const char *Cold = "Skybox4-Cold", *Dusk = "Skybox6-Dusk", *Midday = "Skybox5-Midday",
                              *Midnight = "Skybox7-Midnight", *Purple = "Skybox3-Purple", *Morning = "Skybox1-Morning",
                              *Sunrise = "Skybox2-Sunrise";
  // Makes new strings from the constants on each call. A sky that is missing in this list can
  // still be used by its constant, but code that goes through all skies won't see it.
  static std::vector<std::string> All() { return {Cold, Dusk, Midday, Midnight, Purple, Morning, Sunrise}; }
};

}  // namespace warfleet::data
