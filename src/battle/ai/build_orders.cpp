/*
 * Decides which building the computer opponent constructs next. BuildOrderFactory divides the
 * cruiser's slots among the requests of a strategy, then nests small orders that all answer
 * MoveNext. At the top, StrategyBuildOrder walks through the base list and asks an inner order
 * whenever it meets a placeholder. The inner orders count what they have handed out, so a call
 * can't be undone or repeated, and each placeholder order continues where its last call ended.
 * LevelInfo answers what is unlocked and affordable at the moment of the call.
 */
#include "battle/ai/build_orders.h"

#include "battle/factories.h"
#include "core/helper.h"
#include "core/logging.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

using Buildings = data::StaticPrefabKeys::Buildings;
using data::BuildingKey;
using data::OffensiveRequest;
using data::OffensiveType;

bool LevelInfo::CanConstructBuilding(const BuildingKey& buildingKey) const {
  // Comes first so that the prefab of a locked building is never requested.
  if (!_gameModel.IsBuildingUnlocked(buildingKey)) return false;
  const IBuilding& building = _prefabFactory.GetBuildingWrapperPrefab(buildingKey).Buildable();
  // The number of drones is read on each call, so a building that is refused now may be accepted
  // later. Having exactly the required number is enough.
  return _aiCruiser.DroneManager().NumOfDrones() >= building.NumOfDronesRequired();
}

std::vector<BuildingKey> LevelInfo::GetAvailableBuildings(BuildingCategory category) const {
  return _gameModel.GetUnlockedBuildings(category);
}

bool LevelInfo::HasSlotType(SlotType slotType) const {
  // Looks only at unlocked buildings of the offence category, so ultras don't count. The number of
  // drones plays no role: a building that is still too expensive makes its slot type count as
  // well.
  const std::vector<BuildingKey> offensives = GetAvailableBuildings(BuildingCategory::Offence);
  return std::any_of(offensives.begin(), offensives.end(), [&](const BuildingKey& key) {
    return _prefabFactory.GetBuildingWrapperPrefab(key).Buildable().GetSlotSpecification().Type == slotType;
  });
}

InfiniteBuildOrder::InfiniteBuildOrder(BuildingCategory category, const LevelInfo& levelInfo, Random& random,
                                       const std::vector<BuildingKey>& bannedBuildings)
    : _levelInfo(levelInfo), _random(random), _availableBuildings(levelInfo.GetAvailableBuildings(category)) {
  std::erase_if(_availableBuildings, [&](const BuildingKey& key) {
    return std::find(bannedBuildings.begin(), bannedBuildings.end(), key) != bannedBuildings.end();
  });
}

const BuildingKey* InfiniteBuildOrder::MoveNext() {
  // The pointers refer to elements of _availableBuildings, which doesn't change after the
  // constructor, so a returned key stays valid as long as this order. Nothing is removed after a
  // choice, and the same building can come up repeatedly.
  std::vector<const BuildingKey*> candidates;
  for (const BuildingKey& key : _availableBuildings) {
    if (_levelInfo.CanConstructBuilding(key)) candidates.push_back(&key);
  }
  return candidates.empty() ? nullptr : _random.Item(candidates);
}

const BuildingKey* CombinedBuildOrders::MoveNext() {
  // Starts at the first order on each call instead of remembering a position. With finite orders
  // of sizes 2 and 1 whose buildings are all available, the results come from the first, the first
  // and the second, then null. If an order returns null only for the moment, the next one steps
  // in, and the earlier one is asked again next time.
  for (IDynamicBuildOrder* buildOrder : _buildOrders) {
    if (const BuildingKey* const key = buildOrder->MoveNext()) return key;
  }
  return nullptr;
}

const BuildingKey* AntiUnitBuildOrder::MoveNext() {
  if (_numOfSlotsUsed >= _numOfSlotsToUse) return nullptr;
  const bool isFirstKey = _numOfSlotsUsed == 0;
  // Counts each key that is handed out, even if the caller then rejects it. With 3 slots and an
  // affordable advanced defence, the results are basic, advanced, advanced, then null.
  ++_numOfSlotsUsed;
  const bool canBeAdvanced = !isFirstKey && _levelInfo.CanConstructBuilding(_advancedDefenceKey);
  // The basic key is returned without asking whether it can be constructed. Both keys are held by
  // reference, so they must outlive this order.
  return canBeAdvanced ? &_advancedDefenceKey : &_basicDefenceKey;
}

const BuildingKey* StrategyBuildOrder::MoveNext() {
  while (_next < _baseBuildOrder.size()) {
    const data::BuildOrderEntry& entry = _baseBuildOrder[_next];
    // Moves on before the entry is tried. Otherwise, an entry without a usable building would keep
    // the loop running forever.
    ++_next;
    const BuildingKey* const key = ChooseFor(entry);
    // Keys named by the strategy, static orders and basic defences haven't been checked up to this
    // point. If the check fails for a placeholder, its inner order has still used up one of its
    // buildings.
    if (key && _levelInfo.CanConstructBuilding(*key)) return key;
  }
  return nullptr;
}

// Returns the building that the entry names or, if the entry is a placeholder, the next building of the order that
// fills it.
const BuildingKey* StrategyBuildOrder::ChooseFor(const data::BuildOrderEntry& entry) {
  using Kind = data::BuildOrderEntry::Kind;
  // An order may be null, as both defence orders are for the adaptive opponent. The entry is then
  // skipped like one whose order has ended.
  const auto takeNext = [](IDynamicBuildOrder* order) { return order ? order->MoveNext() : nullptr; };
  switch (entry.kind) {
    case Kind::Building: return entry.key;
    case Kind::Offensive: return takeNext(_buildOrders.OffensiveBuildOrder);
    case Kind::AntiAir: return takeNext(_buildOrders.AntiAirBuildOrder);
    case Kind::AntiNaval: return takeNext(_buildOrders.AntiNavalBuildOrder);
  }
  return nullptr;
}

void SlotAssigner::AssignSlots(const std::vector<OffensiveRequest*>& slotRequests, int numOfSlotsAvailable) {
  // Take 6 slots and the requests A (high), B (low) and C (high). The first round gives A and C
  // one slot each, the second gives one to B, and the repeated rounds give A two more and C one
  // more: A has 3, B has 1 and C has 2.
  int numOfSlotsUsed = 0;
  const auto assignOneToEach = [&](data::OffensiveFocus focus) {
    for (OffensiveRequest* request : slotRequests) {
      // The limit is checked for each request, so a round can stop halfway and earlier requests
      // win. With no slots, nothing is assigned.
      if (request->Focus != focus || numOfSlotsUsed >= numOfSlotsAvailable) continue;
      // Adds to the present value, so the requests should arrive with zero slots.
      ++request->NumOfSlotsToUse;
      ++numOfSlotsUsed;
    }
  };

  assignOneToEach(data::OffensiveFocus::High);
  assignOneToEach(data::OffensiveFocus::Low);
  // All other slots go to the requests with high focus. Without such requests, the loop would never end.
  const bool hasHighFocus = std::ranges::any_of(
      slotRequests, [](const OffensiveRequest* request) { return request->Focus == data::OffensiveFocus::High; });
  while (hasHighFocus && numOfSlotsUsed < numOfSlotsAvailable) assignOneToEach(data::OffensiveFocus::High);
}

IDynamicBuildOrder& BuildOrderFactory::CreateBasicBuildOrder(const LevelInfo& levelInfo) const {
  return GetBuildOrder(_strategyFactory.GetBasicStrategy(), levelInfo, /*hasDefensivePlaceholders=*/true);
}

IDynamicBuildOrder& BuildOrderFactory::CreateAdaptiveBuildOrder(const LevelInfo& levelInfo) const {
  return GetBuildOrder(_strategyFactory.GetAdaptiveStrategy(), levelInfo, /*hasDefensivePlaceholders=*/false);
}

IDynamicBuildOrder& BuildOrderFactory::GetBuildOrder(const data::Strategy& strategy, const LevelInfo& levelInfo,
                                                     bool hasDefensivePlaceholders) const {
  // Sets only the offensive order. The two defence orders stay null unless they are filled below.
  BuildOrders buildOrders{
      &CreateOffensiveBuildOrder(strategy.Offensives, FindNumOfOffensiveSlots(levelInfo), levelInfo)};
  if (hasDefensivePlaceholders) {
    buildOrders.AntiAirBuildOrder = &CreateAntiAirBuildOrder(levelInfo);
    buildOrders.AntiNavalBuildOrder = &CreateAntiNavalBuildOrder(levelInfo);
  }
  return _factoryProvider.Context().scene.Make<StrategyBuildOrder>(strategy.BaseStrategy->BuildOrder(), buildOrders,
                                                                   levelInfo);
}

// Doesn't count two of the masts, which are kept free for stealth generators, satellites and similar buildings.
int BuildOrderFactory::FindNumOfOffensiveSlots(const LevelInfo& levelInfo) {
  constexpr int numOfMastSlotsToReserve = 2;
  const ISlotNumProvider& slots = levelInfo.AICruiser().SlotNumProvider();
  // With 3 platforms, 4 masts and 1 bow slot, and offensives unlocked for both masts and bow, the
  // result is 3 + 2 + 1 = 6. Without an unlocked mast offensive, the masts are left out and it is
  // 4.
  int numOfSlots = slots.GetSlotCount(SlotType::Platform);
  if (levelInfo.HasMastOffensive()) numOfSlots += slots.GetSlotCount(SlotType::Mast) - numOfMastSlotsToReserve;
  if (levelInfo.HasBowOffensive()) numOfSlots += slots.GetSlotCount(SlotType::Bow);
  return numOfSlots;
}

// Factories have their own slots, so the first request for ships and the first for aircraft get one slot each, and any
// further ones get none. Requests for weapons share the weapon slots.
static void AssignSlots(std::vector<OffensiveRequest>& requests, int numOfPlatformSlots) {
  for (const OffensiveType type : {OffensiveType::Naval, OffensiveType::Air}) {
    const auto first = std::find_if(requests.begin(), requests.end(),
                                    [type](const OffensiveRequest& request) { return request.Type == type; });
    if (first != requests.end()) first->NumOfSlotsToUse = 1;
  }
  // Points into the caller's vector, so that the slot numbers are written to the requests
  // themselves. The vector must not grow while these pointers are in use.
  std::vector<OffensiveRequest*> forWeapons;
  for (OffensiveRequest& request : requests) {
    if (request.Type != OffensiveType::Naval && request.Type != OffensiveType::Air) forWeapons.push_back(&request);
  }
  SlotAssigner::AssignSlots(forWeapons, numOfPlatformSlots);
}

// The requests are taken by value because the slot numbers are written into them. The strategy's
// own requests stay unchanged and can be used for another battle. Despite its name,
// numOfPlatformSlots can also include mast and bow slots.
IDynamicBuildOrder& BuildOrderFactory::CreateOffensiveBuildOrder(std::vector<OffensiveRequest> requests,
                                                                 int numOfPlatformSlots,
                                                                 const LevelInfo& levelInfo) const {
  // Must come before the loop, which turns each slot number into the size of an order.
  AssignSlots(requests, numOfPlatformSlots);
  std::vector<IDynamicBuildOrder*> buildOrders;
  for (const OffensiveRequest& request : requests) {
    Logging::Log(Tags::AI_BUILD_ORDERS, request.ToString());
    // The sequence of the requests becomes their priority in CombinedBuildOrders. A request
    // without slots gets an order that ends at once.
    buildOrders.push_back(&CreateBuildOrder(request, levelInfo));
  }
  return _factoryProvider.Context().scene.Make<CombinedBuildOrders>(std::move(buildOrders));
}

IDynamicBuildOrder& BuildOrderFactory::CreateBuildOrder(const OffensiveRequest& request,
                                                        const LevelInfo& levelInfo) const {
  switch (request.Type) {
    case OffensiveType::Air: return CreateStaticBuildOrder(Buildings::AirFactory, request.NumOfSlotsToUse);
    case OffensiveType::Naval: return CreateStaticBuildOrder(Buildings::NavalFactory, request.NumOfSlotsToUse);
    case OffensiveType::Buildings:
      return CreateDynamicBuildOrder(BuildingCategory::Offence, request.NumOfSlotsToUse, levelInfo);
    case OffensiveType::Ultras:
      return CreateDynamicBuildOrder(BuildingCategory::Ultra, request.NumOfSlotsToUse, levelInfo,
                                     _staticData.AIBannedUltrakeys());
  }
  throw std::invalid_argument("Unknown type of offensive: " + std::to_string(static_cast<int>(request.Type)));
}

IDynamicBuildOrder& BuildOrderFactory::CreateStaticBuildOrder(const BuildingKey& buildingKey, int size) const {
  Scene& scene = _factoryProvider.Context().scene;
  // The inner order copies the key and repeats it endlessly, and the outer one ends it after the
  // given size.
  return scene.Make<FiniteBuildOrder>(scene.Make<InfiniteStaticBuildOrder>(buildingKey), size);
}

IDynamicBuildOrder& BuildOrderFactory::CreateDynamicBuildOrder(BuildingCategory category, int size,
                                                               const LevelInfo& levelInfo,
                                                               const std::vector<BuildingKey>& bannedBuildings) const {
  BattleContext& context = _factoryProvider.Context();
  return context.scene.Make<FiniteBuildOrder>(
      context.scene.Make<InfiniteBuildOrder>(category, levelInfo, context.random, bannedBuildings), size);
}

DefenceSlots DefenceSlots::Of(const LevelInfo& levelInfo, int numOfSlotsToReserve) {
  const int numOfDeckSlots = levelInfo.AICruiser().SlotNumProvider().GetSlotCount(SlotType::Deck);
  // With 6 deck slots and 1 reserved, 5 are split into 3 and 2. If a share is zero or less,
  // AntiUnitBuildOrder returns null from its first call.
  const int numOfSlots = numOfDeckSlots - numOfSlotsToReserve;
  constexpr bool roundedUp = true, roundedDown = false;
  return {.antiAir = Helper::Half(numOfSlots, roundedUp), .antiNaval = Helper::Half(numOfSlots, roundedDown)};
}

// Applies to the orders themselves, whether they fill a strategy's placeholders or serve a threat
// producer.
constexpr int NumOfDeckSlotsToReserve = 1;

IDynamicBuildOrder& BuildOrderFactory::CreateAntiAirBuildOrder(const LevelInfo& levelInfo) const {
  const int numOfSlots = DefenceSlots::Of(levelInfo, NumOfDeckSlotsToReserve).antiAir;
  return _factoryProvider.Context().scene.Make<AntiUnitBuildOrder>(Buildings::AntiAirTurret, Buildings::SamSite,
                                                                   levelInfo, numOfSlots);
}

IDynamicBuildOrder& BuildOrderFactory::CreateAntiNavalBuildOrder(const LevelInfo& levelInfo) const {
  const int numOfSlots = DefenceSlots::Of(levelInfo, NumOfDeckSlotsToReserve).antiNaval;
  return _factoryProvider.Context().scene.Make<AntiUnitBuildOrder>(Buildings::AntiShipTurret, Buildings::Mortar,
                                                                   levelInfo, numOfSlots);
}

}  // namespace warfleet::battle
