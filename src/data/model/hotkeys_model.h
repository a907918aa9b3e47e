// The player's key bindings in battle.
#pragma once

#include "core/input.h"

namespace warfleet {
class Fields;
}

namespace warfleet::data {

// The categories of the build menu may share keys, because only one category is open at a time.
struct HotkeysModel {
  HotkeysModel();
  static HotkeysModel CreateDefault() { return {}; }

  // Camera.
  KeyCode PlayerCruiser = keys::Z, Overview = keys::X, EnemyCruiser = keys::C;
  // Game speed.
  KeyCode PauseSpeed = keys::None, SlowMotion = keys::Alpha1, NormalSpeed = keys::Alpha2, FastForward = keys::Alpha3,
          ToggleSpeed = keys::None;
  // Categories of the build menu.
  KeyCode Factories = keys::A, Defensives = keys::S, Offensives = keys::D, Tacticals = keys::F, Ultras = keys::G;
  // The five buttons of each category. The fields have the names of the default items, but a key belongs to a position
  // in the build menu, where the player may have put another item.
  KeyCode DroneStation = keys::Q, AirFactory = keys::W, NavalFactory = keys::E, DroneStation4 = keys::R,
          DroneStation8 = keys::T;
  KeyCode ShipTurret = keys::Q, AirTurret = keys::W, Mortar = keys::E, SamSite = keys::R, TeslaCoil = keys::T;
  KeyCode Artillery = keys::Q, Railgun = keys::W, RocketLauncher = keys::E, MLRS = keys::R, GatlingMortar = keys::T;
  KeyCode Shield = keys::Q, Booster = keys::W, StealthGenerator = keys::E, SpySatellite = keys::R,
          ControlTower = keys::T;
  KeyCode Vuravediv = keys::Q, NukeLauncher = keys::W, Ultralisk = keys::E, KamikazeSignal = keys::R,
          Broadsides = keys::T;
  KeyCode Bomber = keys::Q, Gunship = keys::W, Fighter = keys::E, SteamCopter = keys::R, Zedovavudo = keys::T;
  KeyCode AttackBoat = keys::Q, Frigate = keys::W, Destroyer = keys::E, Ruvori = keys::R, AttackRIB = keys::T;

  static constexpr std::string_view SavedName = "Warfleet.Data.Models.HotkeysModel";
  void AddFields(Fields& fields);
  bool operator==(const HotkeysModel&) const = default;
};

}  // namespace warfleet::data
