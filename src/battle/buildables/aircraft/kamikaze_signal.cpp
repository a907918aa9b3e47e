#include "battle/buildables/aircraft/aircraft.h"
#include "battle/buildables/building.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

// When completed, sends all aircraft that are then in the air, on both sides, into the enemy cruiser.
class KamikazeSignal final : public Building {
 protected:
  void OnBuildableCompleted() override {
    Building::OnBuildableCompleted();
    for (SceneObject* object : GetScene().FindAllWithTag("Aircraft")) {
      AircraftController& aircraft = object->GetBelow<AircraftController>();
      if (aircraft.GetBuildableState() == BuildableState::Completed && !aircraft.IsDestroyed())
        aircraft.Kamikaze(EnemyCruiser());
    }
  }
};

static const RegisterComponents<KamikazeSignal> registered;

}  // namespace warfleet::battle
