#include "battle/buildables/aircraft/aircraft.h"
#include "battle/buildables/special_building.h"
#include "battle/hulls/i_cruiser.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/component_type.h"
#include "engine/scene.h"

namespace warfleet::battle {

using Rate = BuildingBuildRateBoostProviders;
static const SpecialBuildingKind SignalKind{
    &data::PrioritisedSoundKeys::Completed::Ultra, TargetValue::Low, {&Rate::UltrasProviders, &Rate::TacticalUltrasProviders}};

// Once, when it is complete, it sends all that flies into the enemy cruiser, whosever it is.
class KamikazeSignal final : public SpecialBuilding<> {
 public:
  KamikazeSignal() : SpecialBuilding(SignalKind) {}

 protected:
  void OnBuildableCompleted() override {
    SpecialBuilding::OnBuildableCompleted();
    for (SceneObject* object : GetScene().FindAllWithTag("Aircraft")) {
      AircraftController& aircraft = object->GetBelow<AircraftController>();
      if (aircraft.GetBuildableState() == BuildableState::Completed && !aircraft.IsDestroyed()) aircraft.Kamikaze(EnemyCruiser());
    }
  }
};

static const RegisterComponents<KamikazeSignal> registered;

}  // namespace warfleet::battle
