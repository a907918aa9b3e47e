/*
 * Sets up the default key bindings, adapts them to the device's language and ties each binding to
 * its name in saved games. The defaults come from the header and the constructor then adjusts
 * them, so a default model can differ between devices. Comparison covers all bindings, whichever
 * way they were set.
 */
#include "data/model/hotkeys_model.h"

#include "engine/base/device.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

// German keyboards have Y where English ones have Z.
HotkeysModel::HotkeysModel() {
  // Runs after the defaults in the header, so it replaces only Z. No other default uses Y. The
  // language is read once, at construction; later changes don't touch an existing model.
  if (Device::Current().language == "de") PlayerCruiser = keys::Y;
}

// Saved games use the names of earlier versions, such as "_broadsword".
void HotkeysModel::AddFields(Fields& fields) {
  // A binding added to the header takes part in operator== by itself, but it is saved only if it
  // also gets a line here.
  fields.Add("_playerCruiser", PlayerCruiser);
  fields.Add("_overview", Overview);
  fields.Add("_enemyCruiser", EnemyCruiser);
  fields.Add("_pauseSpeed", PauseSpeed);
  fields.Add("_slowMotion", SlowMotion);
  // The saved name differs from the field's name here, as it does for "_broadsword" and "_archon"
  // below. Keep the strings when renaming fields.
  fields.Add("_play", NormalSpeed);
  fields.Add("_fastForward", FastForward);
  fields.Add("_toggleSpeed", ToggleSpeed);
  fields.Add("_factories", Factories);
  fields.Add("_defensives", Defensives);
  fields.Add("_offensives", Offensives);
  fields.Add("_tacticals", Tacticals);
  fields.Add("_ultras", Ultras);
  fields.Add("_droneStation", DroneStation);
  fields.Add("_airFactory", AirFactory);
  fields.Add("_navalFactory", NavalFactory);
  fields.Add("_droneStation4", DroneStation4);
  fields.Add("_droneStation8", DroneStation8);
  fields.Add("_shipTurret", ShipTurret);
  fields.Add("_airTurret", AirTurret);
  fields.Add("_mortar", Mortar);
  fields.Add("_samSite", SamSite);
  fields.Add("_teslaCoil", TeslaCoil);
  fields.Add("_artillery", Artillery);
  fields.Add("_railgun", Railgun);
  fields.Add("_rocketLauncher", RocketLauncher);
  fields.Add("_MLRS", MLRS);
  fields.Add("_gatlingMortar", GatlingMortar);
  fields.Add("_shield", Shield);
  fields.Add("_booster", Booster);
  fields.Add("_stealthGenerator", StealthGenerator);
  fields.Add("_spySatellite", SpySatellite);
  fields.Add("_controlTower", ControlTower);
  fields.Add("_vuravEdiv", Vuravediv);
  fields.Add("_nukeLauncher", NukeLauncher);
  fields.Add("_ultralisk", Ultralisk);
  fields.Add("_kamikazeSignal", KamikazeSignal);
  fields.Add("_broadsides", Broadsides);
  fields.Add("_bomber", Bomber);
  fields.Add("_gunship", Gunship);
  fields.Add("_fighter", Fighter);
  fields.Add("_steamCopter", SteamCopter);
  fields.Add("_broadsword", Zedovavudo);
  fields.Add("_attackBoat", AttackBoat);
  fields.Add("_frigate", Frigate);
  fields.Add("_destroyer", Destroyer);
  fields.Add("_archon", Ruvori);
  fields.Add("_attackRIB", AttackRIB);
}

}  // namespace warfleet::data
