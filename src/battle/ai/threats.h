// Rates the threats that the player builds: factories, rocket launchers and stealth generators. The computer opponent
// reacts to them.
#pragma once

#include <vector>

#include "battle/hulls/i_cruiser.h"

namespace warfleet {
class Clock;
class IDeferrer;
}  // namespace warfleet

namespace warfleet::battle {

enum class ThreatLevel { None, Low, High };

class IThreatMonitor {
 public:
  virtual ~IThreatMonitor() = default;
  virtual ThreatLevel CurrentThreatLevel() const = 0;
  virtual const Event<>& ThreatLevelChanged() const = 0;
};

class BaseThreatMonitor : public IThreatMonitor, public Listener {
 public:
  ThreatLevel CurrentThreatLevel() const override { return _currentThreatLevel; }
  const Event<>& ThreatLevelChanged() const override { return _threatLevelChanged; }

 protected:
  void SetCurrentThreatLevel(ThreatLevel threatLevel);

 private:
  ThreatLevel _currentThreatLevel = ThreatLevel::None;
  Event<> _threatLevelChanged;
};

struct ThreatEvaluator {
  float valueRequiredForHighThreatLevel;
  ThreatLevel FindThreatLevel(float value) const;
};

// Rates the factories of one kind by the number of drones that are building them or their units.
class FactoryThreatMonitor final : public BaseThreatMonitor {
 public:
  FactoryThreatMonitor(ICruiserController& enemyCruiser, ThreatEvaluator threatEvaluator, UnitCategory threatCategory);

 private:
  struct WatchedFactory {
    IFactory* factory;
    Subscription droneNumChanged, destroyed;
  };
  void Watch(IFactory& factory);
  void StopWatching(const IFactory& factory);
  void EvaluateThreatLevel();

  const ThreatEvaluator _threatEvaluator;
  std::vector<WatchedFactory> _factories;
};

// Rates all buildings of one kind by the sum of their build progress. The sum is updated when one of them is half
// built, completed or destroyed.
class BuildingThreatMonitor final : public BaseThreatMonitor {
 public:
  BuildingThreatMonitor(ICruiserController& enemyCruiser, ThreatEvaluator threatEvaluator,
                        bool (*isThreat)(const IBuilding&));

 private:
  struct WatchedBuilding {
    IBuilding* building;
    Subscription progress, completed, destroyed;
  };
  void Watch(IBuilding& building);
  void StopWatching(const IBuilding& building);
  void OnProgress(const IBuilding& building);
  void EvaluateThreatLevel();

  const ThreatEvaluator _threatEvaluator;
  std::vector<WatchedBuilding> _buildings;
};

// Adopts another monitor's threat level once that level hasn't changed for a while.
class DelayedThreatMonitor final : public BaseThreatMonitor, public TaskOwner {
 public:
  static constexpr float DEFAULT_DELAY_IN_S = 5;
  DelayedThreatMonitor(const IThreatMonitor& coreThreatMonitor, const Clock& clock, IDeferrer& deferrer,
                       float delayInS = DEFAULT_DELAY_IN_S);

 private:
  struct ThreatChangeSnapshot {
    ThreatLevel threatLevel = ThreatLevel::None;
    double changeTimeSinceGameStartInS = 0;
    bool operator==(const ThreatChangeSnapshot&) const = default;
  };
  ThreatChangeSnapshot _lastThreatChange;
};

// Each call creates a new monitor, which only notices buildings that the player's cruiser starts afterwards.
class ThreatMonitorFactory final {
 public:
  ThreatMonitorFactory(IFactoryProvider& factoryProvider, ICruiserController& playerCruiser)
      : _factoryProvider(factoryProvider), _playerCruiser(playerCruiser) {}
  IThreatMonitor& CreateAirThreatMonitor() const;
  IThreatMonitor& CreateNavalThreatMonitor() const;
  IThreatMonitor& CreateRocketThreatMonitor() const;
  IThreatMonitor& CreateStealthThreatMonitor() const;

 private:
  IThreatMonitor& CreateFactoryThreatMonitor(UnitCategory threatCategory) const;
  IFactoryProvider& _factoryProvider;
  ICruiserController& _playerCruiser;
};

}  // namespace warfleet::battle
