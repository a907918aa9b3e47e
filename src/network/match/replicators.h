// Replicators copy the host's battle to the guest. On the host they watch an object, and on the guest they call its
// `Apply...` functions. Explosions, wrecks, slots, fog and monitors need none, because each device derives them from
// other objects.
#pragma once

#include "battle/buildables/i_buildable.h"
#include "battle/buildables/i_target.h"
#include "network/match/courses.h"

namespace warfleet::battle {
class AircraftController;
class BarrelController;
class Buildable;
class Building;
class Cruiser;
class IFactory;
class IDroneConsumer;
class LaserEmitter;
class LightningEmitter;
class NukeController;
class ProjectileController;
class ProjectileSpawner;
class Shield;
class Target;
class Unit;
enum class FlightEnd;
enum class ShieldSound;
}  // namespace warfleet::battle

namespace warfleet::network {

class Mirror;

class TargetReplicator : public NetworkBehaviour {
 public:
  TargetReplicator(NetworkObject& object, battle::Target& target);
  void Sample() override;
  void Advance(float deltaTime) override;

 protected:
  virtual void Tell(battle::Fact fact);
  virtual void CheckIsAlive() const;  // on the guest: throws if the object isn't active yet, or is already gone
  virtual void ApplyDestroyed();
  void SendHealth();
  battle::Target& GetTarget() const { return _target; }
  // Wraps a function that applies a change on the guest, so that it first checks whether the object is alive.
  template <class Function>
  auto IfAlive(Function apply) const {
    return [this, apply](const auto&... values) {
      CheckIsAlive();
      apply(values...);
    };
  }

 private:
  void SendHit();
  battle::Target& _target;
  bool _isFull = true, _isGone = false;
  NetCourse _health;
  ClientCall<> _destroyed;
  ClientCall<> _hit;
  double _lastHit = -1;
};

// Unlike other targets, a destroyed shield comes back after a while.
class ShieldReplicator final : public TargetReplicator {
 public:
  ShieldReplicator(NetworkObject& object, battle::Shield& shield);
  void Sample() override;
  void Advance(float deltaTime) override;

 protected:
  void CheckIsAlive() const override;

 private:
  ClientCall<battle::ShieldSound> _sounded;
};

// The drones that are working on a buildable. A negative `numOfDronesRequired` means that none can work on it.
struct Work {
  int numOfDronesRequired = -1;
  int numOfDrones = 0;
  bool operator==(const Work&) const = default;
};
void Put(Writer& writer, const Work& work);
void Take(Reader& reader, Work& work);

class BuildableReplicator : public TargetReplicator {
 public:
  BuildableReplicator(NetworkObject& object, battle::Buildable& buildable);
  void Sample() override;
  void Advance(float deltaTime) override;

  // The guest's buildable goes through these stages, one after the other.
  enum class Stage { Idle, Activated, Started, Completed };
  void CheckIsAt(Stage least) const;

 protected:
  template <class Function>
  auto IfAt(Stage least, Function apply) const {  // like IfAlive(), but checks the stage
    return [this, least, apply](const auto&... values) {
      CheckIsAt(least);
      apply(values...);
    };
  }
  void Tell(battle::Fact fact) override;
  void CheckIsAlive() const override { CheckIsAt(Stage::Activated); }
  void Enter(Stage stage);
  void EndLife() { _stage = Stage::Idle; }
  void ApplyDestroyed() override;
  virtual void ApplyStarted();
  void ApplyCompleted();
  virtual void ApplyWork(const Work& work);

 private:
  void SendState();
  void SendWork();
  battle::Buildable& _buildable;
  Stage _stage = Stage::Idle;
  NetVar<battle::BuildableState> _state;
  NetCourse _progress;
  NetVar<Work> _work;
  ClientCall<> _started;
  ClientCall<> _completed;
};

class BuildingReplicator final : public BuildableReplicator {
 public:
  BuildingReplicator(NetworkObject& object, battle::Building& building, Mirror& mirror);
  void Sample() override;

 protected:
  void Tell(battle::Fact fact) override;
  void ApplyStarted() override;
  void ApplyWork(const Work& work) override;

 private:
  void ApplyPlaced(battle::Faction side, uint32_t slot, int variantIndex);
  void ApplyNumOfRepairDrones(int numOfDrones);
  battle::IDroneConsumer* Repair() const;
  battle::Building& _building;
  Mirror& _mirror;
  ClientCall<battle::Faction, uint32_t, int> _placed;
  NetVar<int> _numOfRepairDrones;
};

class FactoryReplicator final : public NetworkBehaviour {
 public:
  FactoryReplicator(NetworkObject& object, battle::IFactory& factory, Mirror& mirror);
  void Sample() override;
  void ResendChoice();  // sends the chosen unit even if it hasn't changed

 private:
  void ApplyChosenUnit(uint32_t number);
  void ApplyUnitUnderConstruction(uint32_t number);
  battle::IFactory& _factory;
  Mirror& _mirror;
  NetVar<uint32_t> _unit;  // the number of the chosen template, from 1; 0: none
  NetVar<bool> _isPaused;
  ClientCall<uint32_t> _unitUnderConstruction;  // not a NetVar, which wouldn't be sent again if the same unit is reused
};

class UnitReplicator final : public BuildableReplicator {
 public:
  UnitReplicator(NetworkObject& object, battle::Unit& unit, Mirror& mirror);
  void Sample() override;
  void Advance(float deltaTime) override;

 protected:
  void Tell(battle::Fact fact) override;
  void ApplyDestroyed() override;

 private:
  battle::AircraftController& GetAircraft() const;  // throws Malformed if the unit isn't an aircraft
  void ApplyActivated(battle::Faction side, int variantIndex);
  void ApplyRemoved();
  battle::Unit& _unit;
  battle::AircraftController* const _aircraft;  // null for a ship
  Mirror& _mirror;
  NetPlace _place;
  ClientCall<battle::Faction, int> _activated;
  ClientCall<> _removed;
  ClientCall<battle::Faction> _ramming;
  ClientCall<> _rammed;  // may arrive after the aircraft's own destruction
  ClientCall<> _unfolding;
  NetVar<float> _topSpeed;
};

// The weapons of a building or unit: the direction of their barrels, and their beams. Projectiles have their own
// replicators.
class WeaponsReplicator final : public NetworkBehaviour {
 public:
  explicit WeaponsReplicator(NetworkObject& object);
  static bool IsNeededBy(const SceneObject& object);
  void Sample() override;
  void Advance(float deltaTime) override;
  size_t NumberOf(const battle::ProjectileSpawner& spawner) const;
  battle::ProjectileSpawner& Spawner(size_t number) const;

 private:
  struct Barrel {
    battle::BarrelController* controller;
    uint8_t turnInSteps;  // as known to the guest
    void FollowHost(float deltaTime) const;
  };
  struct Laser {
    battle::LaserEmitter* emitter;
    bool isFiring = false;
    Vector2 end;
    void Aim() const;  // turns the emitter's barrel along the beam
  };
  void ApplyLaser(Laser& laser, Vector2 end);
  static void ApplyLaserStopped(Laser& laser);
  void SampleLaser(size_t number);
  void ListenToBeams();
  std::vector<battle::ProjectileSpawner*> _spawners;
  std::vector<Barrel> _barrels;
  std::vector<Laser> _lasers;
  std::vector<battle::LightningEmitter*> _lightnings;
  ClientCall<uint8_t, uint8_t> _turned;
  ClientCall<uint8_t, Vector2> _laserMoved;  // also sent when a laser starts
  ClientCall<uint8_t> _laserStopped;
  ClientCall<uint8_t, Vector2> _bolt;
};

class ProjectileReplicator final : public NetworkBehaviour {
 public:
  ProjectileReplicator(NetworkObject& object, battle::ProjectileController& projectile);
  void Sample() override;
  void Advance(float deltaTime) override;

 private:
  void SendLaunch();
  void ApplyLaunchFromSilo(const NetworkObject& silo);
  void ApplyLaunch(uint32_t parent, uint8_t spawner, Vector2 at, Vector2 velocity);
  void ApplyEnded(battle::FlightEnd reason, Vector2 at);
  battle::NukeController& ProjectileAsNuke() const;  // throws if the projectile isn't a nuke
  battle::ProjectileController& _projectile;
  NetPlace _place;
  ClientCall<uint32_t, uint8_t, Vector2, Vector2> _launched;
  ClientCall<battle::FlightEnd, Vector2> _ended;
  ClientCall<> _leftSilo;  // only for nukes
};

class CruiserReplicator final : public TargetReplicator {
 public:
  CruiserReplicator(NetworkObject& object, battle::Cruiser& cruiser);
  void Sample() override;

 private:
  void ApplyNumOfRepairDrones(int number);
  battle::Cruiser& _cruiser;
  ClientCall<int> _numOfDrones;
  ClientCall<> _dronesHeard;
  NetVar<int> _numOfRepairDrones;
};

}  // namespace warfleet::network
