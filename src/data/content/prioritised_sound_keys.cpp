/*
 * Decides which sound each announcement of a battle plays. One table ties every announcement to
 * its priority and to two sounds, and SetSoundKeys copies one of the two into the shared static
 * keys. This happens once during static initialisation and again whenever SetSoundKeys is called,
 * so the keys hold whatever the last call chose. Completed::Of returns pointers to the same keys,
 * so a pointer obtained earlier sees the new sound too.
 */
#include "data/content/prioritised_sound_keys.h"

#include "data/content/static_sound_keys.h"

namespace warfleet::data {

using Priority = SoundPriority;
using Alt = SoundKeys::AltDrones;
using Keys = PrioritisedSoundKeys;

// Because `key` is a reference, assigning to it changes the announcement itself, even through a
// const Entry. The two sounds are references as well and are read on each call of SetSoundKeys.
struct Entry {
  PrioritisedSoundKey& key;
  SoundPriority priority;
  const SoundKey& standard;
  const SoundKey& alternative;
};

static const std::vector<Entry>& Entries() {
  using Buildings = Keys::Completed::Buildings;
  using Done = SoundKeys::Completed;
  using Said = SoundKeys::Events;
  // Only keys listed here are ever set, so a new announcement needs a row. The order of rows
  // doesn't matter. All buildings share one whistle, so with whistles a finished mortar sounds
  // like a finished railgun. NotEnoughDronesToBuild and NotEnoughDronesToFocus share one too, but
  // keep different priorities.
  static const std::vector<Entry> entries = {
      {Keys::Completed::Ultra, Priority::VeryHigh, Done::Ultra, Alt::UltraReadyAlt},
      {Buildings::AirFactory, Priority::VeryLow, Done::AircraftReady, Alt::BuildingReadyAlt},
      {Buildings::AntiAirTurret, Priority::VeryLow, Done::AntiAirTurret, Alt::BuildingReadyAlt},
      {Buildings::AntiShipTurret, Priority::VeryLow, Done::AntiShipTurret, Alt::BuildingReadyAlt},
      {Buildings::Artillery, Priority::VeryLow, Done::Artillery, Alt::BuildingReadyAlt},
      {Buildings::Booster, Priority::VeryLow, Done::Booster, Alt::BuildingReadyAlt},
      {Buildings::DroneStation, Priority::VeryLow, Done::DroneStation, Alt::BuildingReadyAlt},
      {Buildings::ControlTower, Priority::VeryLow, Done::ControlTower, Alt::BuildingReadyAlt},
      {Buildings::Mortar, Priority::VeryLow, Done::Mortar, Alt::BuildingReadyAlt},
      {Buildings::NavalFactory, Priority::VeryLow, Done::NavalFactory, Alt::BuildingReadyAlt},
      {Buildings::Railgun, Priority::VeryLow, Done::Railgun, Alt::BuildingReadyAlt},
      {Buildings::RocketLauncher, Priority::VeryLow, Done::RocketLauncher, Alt::BuildingReadyAlt},
      {Buildings::SamSite, Priority::VeryLow, Done::SamSite, Alt::BuildingReadyAlt},
      {Buildings::SpySatellite, Priority::VeryLow, Done::SpySatellite, Alt::BuildingReadyAlt},
      {Buildings::Shields, Priority::VeryLow, Done::Shields, Alt::BuildingReadyAlt},
      {Buildings::StealthGenerator, Priority::VeryLow, Done::StealthGenerator, Alt::BuildingReadyAlt},
      {Buildings::TeslaCoil, Priority::VeryLow, Done::TeslaCoil, Alt::BuildingReadyAlt},
      {Keys::Events::EnemyStartedUltra, Priority::VeryHigh, Said::EnemyStartedUltra, Alt::EnemyBuildingUltraAlt},
      {Keys::Events::IncompleteFactory, Priority::VeryHigh, Said::FactoryIncomplete, Alt::WaitForFactoryToCompleteAlt},
      {Keys::Events::PopulationLimitReached, Priority::VeryHigh, Said::PopulationLimitReached, Alt::PopCapReachedAlt},
      {Keys::Events::Cruiser::UnderAttack, Priority::Normal, Said::CruiserUnderAttack, Alt::CruiserUnderAttackAlt},
      {Keys::Events::Cruiser::SignificantlyDamaged, Priority::High, Said::CruiserSignificantlyDamaged,
       Alt::CruiserSignificantlyDamagedAlt},
      {Keys::Events::Cruiser::NoBuildingSlotsLeft, Priority::VeryHigh, Said::NoBuildingSlotsLeft,
       Alt::NowhereToBuildAlt},
      {Keys::Events::Drones::NewDronesReady, Priority::VeryLow, Said::DronesNewDronesReady, Alt::BuildersReadyAlt},
      {Keys::Events::Drones::Idle, Priority::Normal, Said::DronesIdle, Alt::DronesIdleAlt},
      {Keys::Events::Drones::NotEnoughDronesToBuild, Priority::VeryHigh, Said::DronesNotEnoughDronesToBuild,
       Alt::InsufficientBuildersAlt},
      {Keys::Events::Drones::NotEnoughDronesToFocus, Priority::High, Said::DronesNotEnoughDronesToFocus,
       Alt::InsufficientBuildersAlt},
      {Keys::Events::Drones::Focusing, Priority::High, Said::DronesFocusing, Alt::FocusingAlt},
      {Keys::Events::Drones::AllFocused, Priority::High, Said::DronesAllFocused, Alt::AllDronesFocused},
      {Keys::Events::Drones::Dispersing, Priority::High, Said::DronesDispersing, Alt::DispersingAlt},
      {Keys::Events::Targetting::NewTarget, Priority::Normal, Said::TargettingNewTarget, Alt::TargetingAlt},
      {Keys::Events::Targetting::TargetCleared, Priority::Normal, Said::TargettingDeselected, Alt::UntargetAlt},
  };
  return entries;
}

const PrioritisedSoundKey* Keys::Completed::Of(CompletedSound sound) {
  using B = Buildings;
  // Indexed by the value of CompletedSound, so both must keep the same order: None (0) gives null,
  // SamSite (12) starts the third row, and Ultra (17) comes last. The argument must be one of
  // these enumerators.
  static constexpr const PrioritisedSoundKey* keys[] = {
      nullptr,          &B::AirFactory,   &B::AntiAirTurret, &B::AntiShipTurret,   &B::Artillery, &B::Booster,
      &B::DroneStation, &B::ControlTower, &B::Mortar,        &B::NavalFactory,     &B::Railgun,   &B::RocketLauncher,
      &B::SamSite,      &B::SpySatellite, &B::Shields,       &B::StealthGenerator, &B::TeslaCoil, &Ultra};
  return keys[static_cast<int>(sound)];
}

void Keys::SetSoundKeys(bool usingDroneWhistles, bool isMatch) {
  for (const Entry& entry : Entries())
    entry.key = {usingDroneWhistles ? entry.alternative : entry.standard, entry.priority};
  // Must follow the loop, which has just stored AircraftReady here and would overwrite this sound.
  // The priority stays VeryLow. Because the loop runs on every call, the next battle that isn't a
  // match gets AircraftReady back.
  if (isMatch && !usingDroneWhistles) Keys::Completed::Buildings::AirFactory.Key = SoundKeys::Completed::AirFactory;
}

// The variable exists for the sake of its initialiser, which gives the keys their spoken sounds
// before any battle has called SetSoundKeys. Without it they would stay default-constructed until
// then.
static const bool initialised = [] {
  Keys::SetSoundKeys(false, true);
  return true;
}();

}  // namespace warfleet::data
