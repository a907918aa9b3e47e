/*
 * Assembles the computer opponent out of parts that the battle's scene creates. CreateAI first
 * sets up the factory managers for ships and aircraft, then constructs the opponent, whose
 * constructor connects the rest. The task producers and the consumer are joined by one shared task
 * list, and each producer works from a build order or from the cruiser's losses. An adaptive
 * opponent also gets producers that are tied to threat monitors. The opponent keeps pointers to
 * its parts so that it can pass on DisposeManagedState.
 */
#include "battle/ai/ai_manager.h"

#include "battle/ai/drone_focusing.h"
#include "battle/ai/factory_managers.h"
#include "battle/ai/task_producers.h"
#include "battle/factories.h"
#include "core/deferrers.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

using Buildings = data::StaticPrefabKeys::Buildings;

namespace {

// Delays every decision by BattleRules::aiTaskDelayInS, which cheats can shorten.
class DecisionDeferrer final : public IConstantDeferrer {
 public:
  DecisionDeferrer(IDeferrer& deferrer, const BattleRules& rules) : _deferrer(deferrer), _rules(rules) {}
  void Defer(const TaskOwner& owner, std::function<void()> action) override {
    _deferrer.Defer(owner, std::move(action), _rules.aiTaskDelayInS);
  }

 private:
  IDeferrer& _deferrer;
  // A reference rather than a copied delay, so a change to the rules during the battle affects the
  // next decision that is deferred.
  const BattleRules& _rules;
};

class ArtificialIntelligence final : public IArtificialIntelligence {
 public:
  ArtificialIntelligence(IFactoryProvider& factoryProvider, const BuildOrderFactory& buildOrderFactory,
                         const LevelInfo& levelInfo, bool isAdaptive);
  void DisposeManagedState() override;

 private:
  void AddAntiThreatTaskProducers(const BuildOrderFactory& buildOrderFactory, const LevelInfo& levelInfo);
  void AddDefence(IDynamicBuildOrder& buildOrder, const IThreatMonitor& threatMonitor, SlotNumCalculator numOfSlots);

  IFactoryProvider& _factoryProvider;
  // Declared before _taskFactory, whose constructor receives it, because members are initialized
  // in the order of their declaration.
  DecisionDeferrer _deferrer;
  TaskFactory _taskFactory;
  TaskList _tasks;
  // The scene creates the objects behind these pointers. They are kept here only for
  // DisposeManagedState.
  std::vector<TaskProducer*> _taskProducers;
  TaskConsumer* _taskConsumer;
  DroneConsumerFocusManager* _focusManager;
};

ArtificialIntelligence::ArtificialIntelligence(IFactoryProvider& factoryProvider,
                                               const BuildOrderFactory& buildOrderFactory, const LevelInfo& levelInfo,
                                               bool isAdaptive)
    : _factoryProvider(factoryProvider),
      _deferrer(factoryProvider.DeferrerProvider().Deferrer(), factoryProvider.Context().rules),
      _taskFactory(factoryProvider, levelInfo.AICruiser(), _deferrer) {
  Scene& scene = factoryProvider.Context().scene;
  ICruiserController& cruiser = levelInfo.AICruiser();
  IDynamicBuildOrder& buildOrder = isAdaptive ? buildOrderFactory.CreateAdaptiveBuildOrder(levelInfo)
                                              : buildOrderFactory.CreateBasicBuildOrder(levelInfo);

  _taskProducers.push_back(
      &scene.Make<BasicTaskProducer>(_tasks, _taskFactory, cruiser, factoryProvider.PrefabFactory(), buildOrder));
  // The adaptive build order leaves defensive placeholders unfilled, so these producers are what
  // supplies such an opponent with defences.
  if (isAdaptive) AddAntiThreatTaskProducers(buildOrderFactory, levelInfo);
  _taskProducers.push_back(&scene.Make<ReplaceDestroyedBuildingsTaskProducer>(_tasks, _taskFactory, cruiser));

  _taskConsumer = &scene.Make<TaskConsumer>(_tasks);
  _focusManager = &scene.Make<DroneConsumerFocusManager>(cruiser, factoryProvider);
}

// Lets the opponent build defences from this build order when the monitor reports a threat.
void ArtificialIntelligence::AddDefence(IDynamicBuildOrder& buildOrder, const IThreatMonitor& threatMonitor,
                                        SlotNumCalculator numOfSlots) {
  _taskProducers.push_back(&_factoryProvider.Context().scene.Make<AntiThreatTaskProducer>(
      _tasks, _taskFactory, buildOrder, threatMonitor, numOfSlots));
}

void ArtificialIntelligence::AddAntiThreatTaskProducers(const BuildOrderFactory& buildOrderFactory,
                                                        const LevelInfo& levelInfo) {
  constexpr int numOfDeckSlotsToReserve = 2;  // for other buildings, such as the Tesla coil
  // With 7 deck slots, 5 remain after the reserve: 3 for antiAir and 2 for antiNaval.
  const DefenceSlots slots = DefenceSlots::Of(levelInfo, numOfDeckSlotsToReserve);
  const ThreatMonitorFactory threats(_factoryProvider, levelInfo.PlayerCruiser());
  // The build order has a limit of its own, which reserves one deck slot instead of two. With 7
  // deck slots, the naval order below can return 3 buildings, while its calculator is given 2.
  AddDefence(buildOrderFactory.CreateAntiAirBuildOrder(levelInfo), threats.CreateAirThreatMonitor(),
             SlotNumCalculator::AntiUnit(slots.antiAir));
  AddDefence(buildOrderFactory.CreateAntiNavalBuildOrder(levelInfo), threats.CreateNavalThreatMonitor(),
             SlotNumCalculator::AntiUnit(slots.antiNaval));

  const SlotNumCalculator oneSlot = SlotNumCalculator::Static(1);
  const data::GameModel& gameModel = levelInfo.GameModel();
  // Unlocking is checked once, when the opponent is created. For a locked building, neither a
  // monitor nor a producer is made.
  if (gameModel.IsBuildingUnlocked(Buildings::TeslaCoil)) {
    const IThreatMonitor& rockets = threats.CreateRocketThreatMonitor();
    // The size of 1 means that this order returns its building once and null from then on, even if
    // the building is destroyed later.
    AddDefence(buildOrderFactory.CreateStaticBuildOrder(Buildings::TeslaCoil, 1), rockets, oneSlot);
  }
  if (gameModel.IsBuildingUnlocked(Buildings::SpySatelliteLauncher)) {
    const IThreatMonitor& stealth = threats.CreateStealthThreatMonitor();
    AddDefence(buildOrderFactory.CreateStaticBuildOrder(Buildings::SpySatelliteLauncher, 1), stealth, oneSlot);
  }
}

void ArtificialIntelligence::DisposeManagedState() {
  _taskConsumer->DisposeManagedState();
  _focusManager->DisposeManagedState();
  for (TaskProducer* taskProducer : _taskProducers) taskProducer->DisposeManagedState();
}

}  // namespace

bool AIManager::IsAdaptiveAI(Difficulty difficulty) {
  // Difficulties that aren't listed, including ones added later, get the basic opponent.
  return difficulty == Difficulty::Normal || difficulty == Difficulty::Hard || difficulty == Difficulty::Harder;
}

// The level info must outlive the opponent, because the build orders keep a reference to it and
// ask it again during the battle whether a building can be constructed.
IArtificialIntelligence& AIManager::CreateAI(const LevelInfo& levelInfo, Difficulty difficulty) const {
  const FactoryManagerFactory factoryManagers{_factoryProvider, levelInfo.GameModel()};
  factoryManagers.CreateNavalFactoryManager(levelInfo.AICruiser());
  factoryManagers.CreateAirfactoryManager(levelInfo.AICruiser(),
                                          ThreatMonitorFactory(_factoryProvider, levelInfo.PlayerCruiser()));
  return _factoryProvider.Context().scene.Make<ArtificialIntelligence>(_factoryProvider, _buildOrderFactory, levelInfo,
                                                                       IsAdaptiveAI(difficulty));
}

}  // namespace warfleet::battle
