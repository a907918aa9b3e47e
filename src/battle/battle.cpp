#include "battle/battle.h"

#include "battle/assembly.h"
#include "battle/buildables/build_speed.h"
#include "battle/combat/i_targeting.h"
#include "battle/factory_provider.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/fog.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/prefab_factory.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/random.h"
#include "engine/scene.h"

namespace warfleet::battle {

namespace {

class NoScore final : public IBattleScore {
 public:
  void AddDeadBuildable(TargetType, int) override {}
  void AddPlayedTime(TargetType, float) override {}
};

}  // namespace

Battle::Battle(Scene& scene, const BattleSetup& setup) : _random(std::make_unique<Random>(setup.seed)) {
  IBattleScore& score = setup.score ? *setup.score : scene.Make<NoScore>();
  IUIManager& uiManager = setup.uiManager ? *setup.uiManager : scene.Make<DummyUIManager>();
  const ISlotFilter& slotFilter = setup.highlightableFilter ? *setup.highlightableFilter : scene.Make<FreeSlotFilter>();
  _context.reset(new BattleContext{scene, setup.rules, LocalSide(Faction::Blues), *_random, score});

  const ILocTable& commonStrings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON);
  auto& prefabFactory = scene.Make<PrefabFactory>(scene, scene.Make<PrefabFetcher>(), commonStrings);
  if (setup.readsAllBefore) prefabFactory.PrefabCache().Fill(data::StaticPrefabKeys::AllBattleKeys());
  _factoryProvider = &scene.Make<FactoryProvider>(*_context, prefabFactory, setup.settingsManager);
  _factoryProvider->Initialise(uiManager);

  CruiserFactory cruiserFactory(*_factoryProvider, uiManager, slotFilter);
  _player = &cruiserFactory.CreateCruiser(setup.playerHull, Faction::Blues);
  _opponent = &cruiserFactory.CreateCruiser(setup.opponentHull, Faction::Reds);

  ICameraFocuser& camera = setup.makeCamera ? setup.makeCamera(*_player, *_opponent, *_factoryProvider) : scene.Make<DummyCameraFocuser>();
  if (!_opponent->IsCruiser()) std::erase(_context->rules.Of(Faction::Blues).buildings, data::StaticPrefabKeys::Buildings::NukeLauncher);  // bosses are no targets for it

  ISoundFactoryProvider& sound = _factoryProvider->Sound();
  const UserChosenTarget playersTarget = MakeUserChosenTarget(scene, sound.PrioritisedSoundPlayer(), setup.targetIndicator);
  const UserChosenTarget opponentsTarget = MakeUserChosenTarget(scene, sound.DummySoundPlayer());
  _userChosenTargetHelper = &playersTarget.helper;
  IPlayerCommands& playersCommands = scene.Make<PlayerCommands>(*_player, playersTarget.helper);
  IDoubleClickHandler& doubleClickHandler = scene.Make<DoubleClickHandler>(playersCommands);
  const bool isTutorial = setup.rules.mode == GameMode::Tutorial;
  ICruiserHelper& playerHelper = isTutorial ? static_cast<ICruiserHelper&>(scene.Make<TutorialPlayerCruiserHelper>(uiManager))
                                            : scene.Make<PlayerCruiserHelper>(uiManager, camera);
  ICruiserHelper& opponentHelper = isTutorial ? static_cast<ICruiserHelper&>(scene.Make<TutorialAICruiserHelper>()) : scene.Make<AICruiserHelper>(camera);
  const auto speedOf = [&](Faction faction) -> const IBuildProgressCalculator& {
    if (isTutorial) {
      constexpr float normal = 3, fast = 50;
      auto& speeds = scene.Make<CompositeCalculator>(scene.Make<AsymptoticCalculator>(), scene.Make<LinearCalculator>(normal), scene.Make<LinearCalculator>(fast));
      _buildSpeeds[faction] = &speeds;
      return speeds;
    }
    const float speed = setup.rules.isTurbo ? BuildSpeedCalculator::TurboBuildSpeed : setup.rules.Of(faction).buildSpeedMultiplier;
    return scene.Make<LinearCalculator>(speed);
  };
  cruiserFactory.InitialiseCruiser(*_player, *_opponent,
                                   {.Faction = Faction::Blues,
                                    .FacingDirection = Direction::Right,
                                    .RepairsHull = true,
                                    .FogStrength = FogStrength::Weak,
                                    .BuildProgressCalculator = speedOf(Faction::Blues),
                                    .UserChosenTargetTracker = playersTarget.tracker,
                                    .Commands = playersCommands,
                                    .DoubleClickHandler = doubleClickHandler,
                                    .Helper = playerHelper});
  cruiserFactory.InitialiseCruiser(*_opponent, *_player,
                                   {.Faction = Faction::Reds,
                                    .FacingDirection = Direction::Left,
                                    .RepairsHull = false,
                                    .FogStrength = FogStrength::Strong,
                                    .BuildProgressCalculator = speedOf(Faction::Reds),
                                    .UserChosenTargetTracker = opponentsTarget.tracker,
                                    .Commands = scene.Make<PlayerCommands>(*_opponent, opponentsTarget.helper),
                                    .DoubleClickHandler = doubleClickHandler,
                                    .Helper = opponentHelper});
  scene.Make<CruiserDeathManager>(*_player, *_opponent, setup.rules);
}

Battle::~Battle() = default;
IFactoryProvider& Battle::Factories() const { return *_factoryProvider; }

}  // namespace warfleet::battle
