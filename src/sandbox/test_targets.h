// Stand-ins for real battle objects in developers' scenes: targets whose properties the scene sets.
#pragma once

#include "battle/buildables/aircraft/satellites.h"

namespace warfleet {
class Camera;
}

namespace warfleet::sandbox {

// A target without a scene object. It serves as something to aim at, or as the owner of a shot. Its getters return
// plain fields, and it can't be damaged or destroyed.
class NonMonoBehaviourTarget final : public virtual battle::ITarget {
 public:
  explicit NonMonoBehaviourTarget(battle::Faction faction = battle::Faction::Blues, Vector2 position = {})
      : faction(faction), position(position) {}

  battle::Faction faction;
  Vector2 position;
  Vector2 velocity, size;
  battle::TargetType targetType = battle::TargetType::Aircraft;
  battle::TargetValue targetValue = battle::TargetValue::Low;
  std::vector<battle::TargetType> attackCapabilities;
  bool isDestroyed = false;
  float health = 0, maxHealth = 0;

  battle::Faction GetFaction() const override { return faction; }
  battle::TargetType GetTargetType() const override { return targetType; }
  Vector2 Velocity() const override { return velocity; }
  const std::vector<battle::TargetType>& AttackCapabilities() const override { return attackCapabilities; }
  battle::TargetValue GetTargetValue() const override { return targetValue; }
  void SetColor(Colour) override {}
  bool IsInScene() const override { return false; }
  Vector2 Size() const override { return size; }
  Vector2 Position() const override { return position; }
  void SetPosition(Vector2 newPosition) override { position = newPosition; }
  bool IsShield() const override { return false; }
  void SetBuildingImmunity(bool) override {}
  bool IsBuildingImmune() const override { return false; }
  bool IsDestroyed() const override { return isDestroyed; }
  float Health() const override { return health; }
  float MaxHealth() const override { return maxHealth; }
  battle::ITarget* LastDamagedSource() const override { return nullptr; }
  const Event<battle::DamagedEventArgs>& Damaged() const override { return _damaged; }
  const Event<>& HealthChanged() const override { return _healthChanged; }
  const Event<battle::DestroyedEventArgs>& Destroyed() const override { return _destroyed; }
  float HealthGainPerDroneS() const override { return 0; }
  Vector2 DroneAreaSize() const override { return size; }
  Vector2 DroneAreaPosition() const override { return position; }

  SceneObject& GameObject() const override { Refuse(); }
  void TakeDamage(float, battle::ITarget*, bool) override { Refuse(); }
  void Destroy() override { Refuse(); }
  battle::IRepairCommand& RepairCommand() override { Refuse(); }

 private:
  [[noreturn]] static void Refuse() { throw std::logic_error("This target is a stub that can only be aimed at"); }
  Event<battle::DamagedEventArgs> _damaged;
  Event<> _healthChanged;
  Event<battle::DestroyedEventArgs> _destroyed;
};

// A plain target, as large as its sprite.
class TestTarget final : public battle::Target {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ILocTable& commonStrings, battle::Faction faction);
  battle::TargetType GetTargetType() const override { return targetType; }
  Vector2 Size() const override { return _size; }

 private:
  battle::TargetType targetType = battle::TargetType::Cruiser;
  Vector2 _size;
};

// An aircraft that flies the scene's route or stays in place. The scene chooses its target type and value, and can set
// its health freely.
class TestAircraftController final : public battle::RoutePlaneController {
 public:
  void AddFields(Fields& fields) override;
  battle::TargetType GetTargetType() const override { return targetType; }
  battle::TargetValue GetTargetValue() const override { return targetValue; }
  void SetHealth(float healthProportion);

  battle::TargetType targetType = battle::TargetType::Aircraft;
  battle::TargetValue targetValue = battle::TargetValue::Low;
  bool useDummyMovementController = false;

 protected:
  void OnBuildableCompleted() override;
};

// Enables one camera at a time: the one that was set last.
class CameraSwitcher {
 public:
  void SetActiveCamera(Camera* camera);

 private:
  Camera* _activeCamera = nullptr;
};

// Logs every click on its object.
class ClickController final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override;
};

}  // namespace warfleet::sandbox
