// The order in which the computer opponent constructs buildings. Each building is chosen only when it is requested. A
// building that can't be constructed at that moment is skipped for good.
#pragma once

#include "battle/hulls/i_cruiser.h"
#include "data/content/strategies.h"

namespace warfleet {
class Random;
}
namespace warfleet::data {
class GameModel;
class StaticData;
}  // namespace warfleet::data

namespace warfleet::battle {

class IPrefabFactory;

// The battle from the computer opponent's point of view. The opponent only builds what the player has unlocked.
class LevelInfo final {
 public:
  LevelInfo(ICruiserController& aiCruiser, ICruiserController& playerCruiser, const data::GameModel& gameModel,
            IPrefabFactory& prefabFactory)
      : _aiCruiser(aiCruiser), _playerCruiser(playerCruiser), _gameModel(gameModel), _prefabFactory(prefabFactory) {}
  ICruiserController& AICruiser() const { return _aiCruiser; }
  ICruiserController& PlayerCruiser() const { return _playerCruiser; }
  const data::GameModel& GameModel() const { return _gameModel; }
  bool CanConstructBuilding(const data::BuildingKey& buildingKey) const;  // unlocked, and the cruiser has enough drones
  std::vector<data::BuildingKey> GetAvailableBuildings(BuildingCategory category) const;
  bool HasMastOffensive() const { return HasSlotType(SlotType::Mast); }
  bool HasBowOffensive() const { return HasSlotType(SlotType::Bow); }

 private:
  bool HasSlotType(SlotType slotType) const;
  ICruiserController& _aiCruiser;
  ICruiserController& _playerCruiser;
  const data::GameModel& _gameModel;
  IPrefabFactory& _prefabFactory;
};

class IDynamicBuildOrder {
 public:
  virtual ~IDynamicBuildOrder() = default;
  // Returns the next building, or null when the order has ended or none of its choices can be built now.
  virtual const data::BuildingKey* MoveNext() = 0;
};

class InfiniteStaticBuildOrder final : public IDynamicBuildOrder {
 public:
  explicit InfiniteStaticBuildOrder(const data::BuildingKey& key) : _key(key) {}
  const data::BuildingKey* MoveNext() override { return &_key; }

 private:
  const data::BuildingKey _key;
};

// Returns random buildings of a category, chosen from those that can currently be built.
class InfiniteBuildOrder final : public IDynamicBuildOrder {
 public:
  InfiniteBuildOrder(BuildingCategory category, const LevelInfo& levelInfo, Random& random,
                     const std::vector<data::BuildingKey>& bannedBuildings = {});
  const data::BuildingKey* MoveNext() override;

 private:
  const LevelInfo& _levelInfo;
  Random& _random;
  std::vector<data::BuildingKey> _availableBuildings;
};

// Returns a limited number of buildings from another order. A null result also counts towards the limit.
class FiniteBuildOrder final : public IDynamicBuildOrder {
 public:
  FiniteBuildOrder(IDynamicBuildOrder& infiniteBuildOrder, int size)
      : _infiniteBuildOrder(infiniteBuildOrder), _numLeft(size) {}
  const data::BuildingKey* MoveNext() override {
    if (_numLeft <= 0) return nullptr;
    --_numLeft;
    return _infiniteBuildOrder.MoveNext();
  }

 private:
  IDynamicBuildOrder& _infiniteBuildOrder;
  int _numLeft;
};

// Returns the next building of the first order that still has one.
class CombinedBuildOrders final : public IDynamicBuildOrder {
 public:
  explicit CombinedBuildOrders(std::vector<IDynamicBuildOrder*> buildOrders) : _buildOrders(std::move(buildOrders)) {}
  const data::BuildingKey* MoveNext() override;

 private:
  const std::vector<IDynamicBuildOrder*> _buildOrders;
};

// Returns one basic defence, then advanced ones, or more basic ones as long as the advanced ones can't be built.
class AntiUnitBuildOrder final : public IDynamicBuildOrder {
 public:
  AntiUnitBuildOrder(const data::BuildingKey& basicDefenceKey, const data::BuildingKey& advancedDefenceKey,
                     const LevelInfo& levelInfo, int numOfSlotsToUse)
      : _basicDefenceKey(basicDefenceKey),
        _advancedDefenceKey(advancedDefenceKey),
        _levelInfo(levelInfo),
        _numOfSlotsToUse(numOfSlotsToUse) {}
  const data::BuildingKey* MoveNext() override;

 private:
  const data::BuildingKey& _basicDefenceKey;
  const data::BuildingKey& _advancedDefenceKey;
  const LevelInfo& _levelInfo;
  const int _numOfSlotsToUse;
  int _numOfSlotsUsed = 0;
};

// The orders that fill the placeholders in a strategy. The adaptive opponent's strategies have no placeholders for
// defences.
struct BuildOrders {
  IDynamicBuildOrder* OffensiveBuildOrder = nullptr;
  IDynamicBuildOrder* AntiAirBuildOrder = nullptr;
  IDynamicBuildOrder* AntiNavalBuildOrder = nullptr;
};

class StrategyBuildOrder final : public IDynamicBuildOrder {
 public:
  StrategyBuildOrder(data::BuildOrder baseBuildOrder, const BuildOrders& buildOrders, const LevelInfo& levelInfo)
      : _baseBuildOrder(std::move(baseBuildOrder)), _buildOrders(buildOrders), _levelInfo(levelInfo) {}
  const data::BuildingKey* MoveNext() override;

 private:
  const data::BuildingKey* ChooseFor(const data::BuildOrderEntry& entry);
  const data::BuildOrder _baseBuildOrder;
  const BuildOrders _buildOrders;
  const LevelInfo& _levelInfo;
  size_t _next = 0;
};

// How many deck slots each kind of defence gets. If the number of slots is odd, antiAir gets one more.
struct DefenceSlots {
  int antiAir, antiNaval;
  static DefenceSlots Of(const LevelInfo& levelInfo, int numOfSlotsToReserve);
};

// Distributes a cruiser's slots. First, each request gets one slot, starting with the high-focus requests. Then the
// high-focus requests share the remaining slots.
struct SlotAssigner {
  static void AssignSlots(const std::vector<data::OffensiveRequest*>& slotRequests, int numOfSlotsAvailable);
};

class BuildOrderFactory final {
 public:
  BuildOrderFactory(IFactoryProvider& factoryProvider, const data::StaticData& staticData,
                    const data::IStrategyFactory& strategyFactory)
      : _factoryProvider(factoryProvider), _staticData(staticData), _strategyFactory(strategyFactory) {}

  IDynamicBuildOrder& CreateBasicBuildOrder(const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateAdaptiveBuildOrder(const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateAntiAirBuildOrder(const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateAntiNavalBuildOrder(const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateStaticBuildOrder(const data::BuildingKey& buildingKey, int size) const;

 private:
  IDynamicBuildOrder& GetBuildOrder(const data::Strategy& strategy, const LevelInfo& levelInfo,
                                    bool hasDefensivePlaceholders) const;
  static int FindNumOfOffensiveSlots(const LevelInfo& levelInfo);
  IDynamicBuildOrder& CreateOffensiveBuildOrder(std::vector<data::OffensiveRequest> requests, int numOfPlatformSlots,
                                                const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateBuildOrder(const data::OffensiveRequest& request, const LevelInfo& levelInfo) const;
  IDynamicBuildOrder& CreateDynamicBuildOrder(BuildingCategory category, int size, const LevelInfo& levelInfo,
                                              const std::vector<data::BuildingKey>& bannedBuildings = {}) const;

  IFactoryProvider& _factoryProvider;
  const data::StaticData& _staticData;
  const data::IStrategyFactory& _strategyFactory;
};

}  // namespace warfleet::battle
