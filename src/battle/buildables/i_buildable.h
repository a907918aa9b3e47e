// Buildables: the buildings and units that drones construct.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/clickable_emitter.h"

namespace warfleet {
class ICommand;
class Picture;
struct StatVariant;
}  // namespace warfleet

namespace warfleet::battle {

class IBoostable;
class IBuildable;
class ICruiser;
class ICruiserSpecificFactories;
class IDamageCapability;
class IDroneConsumer;
class IFactoryProvider;
class HealthBarController;

enum class BuildableState { NotStarted, InProgress, Paused, Completed };

constexpr int NoVariant = -1;  // the variant index of a buildable with its usual stats

// Passed to a buildable each time it enters play.
struct BuildableActivationArgs {
  ICruiser& ParentCruiser;
  ICruiser& EnemyCruiser;
  ICruiserSpecificFactories& CruiserSpecificFactories;
  int VariantIndex = NoVariant;  // chosen before construction starts
};

struct BuildProgressEventArgs {
  IBuildable& Buildable;
};
struct DroneNumChangedEventArgs {
  int NewNumOfDrones;
};

// An item that details views and menus can show.
class IComparableItem {
 public:
  virtual ~IComparableItem() = default;
  virtual const Picture* Sprite() const = 0;
  virtual std::string Description() const = 0;
  virtual std::string Name() const = 0;
};

class IBuildable : public virtual ITarget, public virtual IComparableItem, public virtual IClickableEmitter {
 public:
  virtual float BuildProgress() const = 0;  // 0 to 1
  virtual BuildableState GetBuildableState() const = 0;
  virtual int NumOfDronesRequired() const = 0;
  virtual float BuildTimeInS() const = 0;
  // Null unless the buildable is under construction or is a factory with a chosen unit.
  virtual IDroneConsumer* DroneConsumer() const = 0;
  virtual ICommand& ToggleDroneConsumerFocusCommand() = 0;
  virtual float CostInDroneS() const = 0;
  virtual const std::vector<IDamageCapability*>& DamageCapabilities() const = 0;
  virtual IBoostable& BuildProgressBoostable() const = 0;
  virtual bool IsInitialised() const = 0;
  virtual ICruiser& ParentCruiser() const = 0;
  virtual ICruiser& EnemyCruiser() const = 0;
  virtual HealthBarController& HealthBar() const = 0;
  virtual std::string PrefabName() const = 0;  // the template's name, such as "AirFactory"
  virtual std::string KeyName() const = 0;
  virtual void SetKeyName(std::string keyName) = 0;
  virtual int VariantIndex() const = 0;
  virtual void ApplyVariantStats(const StatVariant& variant) = 0;

  virtual const Event<>& StartedConstruction() const = 0;
  virtual const Event<>& CompletedBuildable() const = 0;
  virtual const Event<BuildProgressEventArgs>& BuildableProgress() const = 0;
  virtual const Event<DroneNumChangedEventArgs>& DroneNumChanged() const = 0;
  virtual const Event<>& Deactivated() const = 0;  // raised when it leaves play; a unit may return from its pool later

  virtual void StartConstruction() = 0;
  // Raised for every Fact, whether local rules or the host decided it.
  virtual const Event<Fact>& FactChanged() const = 0;
};

// The root of a buildable's template and of each copy. It holds the buildable and its health bar. Templates are passed
// around as wrappers, so that they are not mistaken for buildables in play.
template <class TBuildable>
class IBuildableWrapper {
 public:
  virtual ~IBuildableWrapper() = default;
  virtual TBuildable& Buildable() const = 0;
  virtual SceneObject& GameObject() const = 0;
};

}  // namespace warfleet::battle
