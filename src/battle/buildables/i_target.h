// Whatever can be aimed at, damaged, repaired and destroyed: cruisers, buildings, units, shields, rockets in flight.
#pragma once

#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/maths.h"

namespace warfleet {
class Collider;
class SceneObject;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class ITarget;
class IRepairCommand;

enum class Faction { Blues, Reds };  // on the left, on the right; LocalSide says whose player holds the device
enum class Direction { Left, Right, Up, Down };
enum class TargetType { Aircraft, Ships, Cruiser, Buildings, Rocket, Satellite, PaddleMine, PlayedTime };
enum class TargetValue { Low, Medium, High };

inline const char* NamesOf(Faction) { return "Blues Reds"; }
inline const char* NamesOf(Direction) { return "Left Right Up Down"; }
inline const char* NamesOf(TargetType) {
  return "Aircraft Ships Cruiser Buildings Rocket Satellite PaddleMine PlayedTime";
}
inline const char* NamesOf(TargetValue) { return "Low Medium High"; }

// The colours that drawings have for a side.
constexpr const char* LookOf(Faction faction) { return faction == Faction::Blues ? "player" : "opponent"; }
constexpr Faction Opposite(Faction faction) { return faction == Faction::Blues ? Faction::Reds : Faction::Blues; }

struct TargetColours {
  static constexpr Colour Default{0, 0, 0, 1};
  static constexpr Colour Selected = Colour::Bytes(186, 56, 32);
  // Whoever is not selected has no outline but that of his drawing.
  static constexpr Colour OutlineOf(Colour colour) { return colour.WithAlpha(colour == Default ? 0 : colour.a); }
};

struct DamagedEventArgs {
  ITarget* DamageSource;  // may be nobody
};
struct DestroyedEventArgs {
  ITarget& DestroyedTarget;
};

class IDamagable {
 public:
  virtual ~IDamagable() = default;
  virtual bool IsDestroyed() const = 0;
  virtual float Health() const = 0;
  virtual float MaxHealth() const = 0;
  virtual SceneObject& GameObject() const = 0;
  virtual ITarget* LastDamagedSource() const = 0;
  virtual const Event<DamagedEventArgs>& Damaged() const = 0;
  virtual const Event<>& HealthChanged() const = 0;
  virtual const Event<DestroyedEventArgs>& Destroyed() const = 0;
  virtual void TakeDamage(float damageAmount, ITarget* damageSource, bool ignoreImmuneStatus = false) = 0;
  virtual void Destroy() = 0;
};

class IRepairable : public virtual IDamagable {
 public:
  virtual float HealthGainPerDroneS() const = 0;
  virtual IRepairCommand& RepairCommand() = 0;
  // Where the drones fly that work on it.
  virtual Vector2 DroneAreaSize() const = 0;
  virtual Vector2 DroneAreaPosition() const = 0;
};

class ITarget : public virtual IRepairable {
 public:
  virtual Faction GetFaction() const = 0;
  virtual TargetType GetTargetType() const = 0;
  virtual Vector2 Velocity() const = 0;
  virtual const std::vector<TargetType>& AttackCapabilities() const = 0;
  virtual TargetValue GetTargetValue() const = 0;
  virtual void SetColor(Colour colour) = 0;  // of its outline: one of TargetColours
  virtual bool IsInScene() const = 0;
  virtual Vector2 Size() const = 0;
  virtual Vector2 Position() const = 0;
  virtual void SetPosition(Vector2 position) = 0;
  virtual bool IsShield() const = 0;
  virtual void SetBuildingImmunity(bool isCovered) = 0;  // each shield tells once that it covers it, and once the end
  virtual bool IsBuildingImmune() const = 0;
};

// A collider stands for a target through this, on its own scene object.
class ITargetProxy {
 public:
  virtual ~ITargetProxy() = default;
  virtual ITarget* GetTarget() const = 0;
};
ITarget* TargetOf(const Collider& collider);  // none for what is no target

// What colliders are.
struct Layer {
  enum { Buildings = 15, Cruisers, Ships, Aircraft, Shields, Rockets, Projectiles, Zones };
  static constexpr uint32_t Targets = (1u << Projectiles) - (1u << Buildings);  // a mask: whatever can be hit
};

// What the other device hears of at once. Health, progress and the like it is told from time to time.
enum class Fact {
  BuildableState,
  DroneConsumer,
  Place,
  Activated,
  Completed,
  Hit,
  Destroyed,
  Ramming,
  Rammed,
  Unfolding,
  UnitUnderConstruction,
};

}  // namespace warfleet::battle
