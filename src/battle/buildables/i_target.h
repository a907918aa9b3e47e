// Anything that can be aimed at, damaged, repaired or destroyed: cruisers, buildings, units, shields, rockets in
// flight.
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

enum class Faction { Blues, Reds };  // left and right; LocalSide knows which one the local player commands
enum class Direction { Left, Right, Up, Down };
enum class TargetType { Aircraft, Ships, Cruiser, Buildings, Rocket, Satellite, PaddleMine, PlayedTime };
enum class TargetValue { Low, Medium, High };

// Returns the look in which a side's drawings are painted.
constexpr const char* LookOf(Faction faction) { return faction == Faction::Blues ? "player" : "opponent"; }
constexpr Faction Opposite(Faction faction) { return faction == Faction::Blues ? Faction::Reds : Faction::Blues; }

struct TargetColours {
  static constexpr Colour Default{0, 0, 0, 1};
  static constexpr Colour Selected = Colour::Bytes(186, 56, 32);
  static constexpr Colour Awaited = Colour::Bytes(233, 181, 74);  // another building waits for this one's builders
  // All but the default add an outline to the one in the artwork.
  static constexpr Colour OutlineOf(Colour colour) { return colour.WithAlpha(colour == Default ? 0 : colour.a); }
};

struct DamagedEventArgs {
  ITarget* DamageSource;  // null if there was no attacker, and always on the guest's device in a match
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
  // The area in which drones hover while they work on this target.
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
  virtual void SetColor(Colour colour) = 0;  // the outline's colour: one of TargetColours
  virtual bool IsInScene() const = 0;
  virtual Vector2 Size() const = 0;
  virtual Vector2 Position() const = 0;
  virtual void SetPosition(Vector2 position) = 0;
  virtual bool IsShield() const = 0;
  // Each shield calls this once when it starts to cover the target, and once when it stops.
  virtual void SetBuildingImmunity(bool isCovered) = 0;
  virtual bool IsBuildingImmune() const = 0;
};

// Links a collider to its target. Attached to the collider's scene object.
class ITargetProxy {
 public:
  virtual ~ITargetProxy() = default;
  virtual ITarget* GetTarget() const = 0;
};
ITarget* TargetOf(const Collider& collider);  // null if the collider belongs to no target

// Collision layers.
struct Layer {
  enum { Buildings = 15, Cruisers, Ships, Aircraft, Shields, Rockets, Projectiles, Zones };
  static constexpr uint32_t Targets = (1u << Projectiles) - (1u << Buildings);  // a mask: everything that can be hit
};

// What the host of a match reports to the guest immediately. Health, progress and similar values are sent regularly.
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
