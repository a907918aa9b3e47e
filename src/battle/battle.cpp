#include "battle/battle.h"

#include "battle/assembly.h"
#include "battle/buildables/build_speed.h"
#include "battle/combat/i_targeting.h"
#include "battle/factory_provider.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/prefab_factory.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "engine/files/audio_clip.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

namespace {

class NoScore final : public IBattleScore {
 public:
  void AddDeadBuildable(Faction, TargetType, int) override {}
  void AddPlayedTime(TargetType, float) override {}
};

}  // namespace

Battle::Battle(Scene& scene, const BattleSetup& setup) : _random(std::make_unique<Random>(setup.seed)) {
  FillMemoryReserve();
  IBattleScore& score = setup.score ? *setup.score : scene.Make<NoScore>();
  IUIManager& uiManager = setup.uiManager ? *setup.uiManager : scene.Make<DummyUIManager>();
  const ISlotFilter& slotFilter = setup.highlightableFilter ? *setup.highlightableFilter : scene.Make<FreeSlotFilter>();
  _context.reset(new BattleContext{scene, setup.rules, LocalSide(setup.localSide), *_random, score});

  const ILocTable& commonStrings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON);
  auto& prefabFactory = scene.Make<PrefabFactory>(scene, scene.Make<PrefabFetcher>(), commonStrings);
  if (setup.preloadsAssets) {
    prefabFactory.PrefabCache().Fill(data::StaticPrefabKeys::AllBattleKeys());
    clips::FindAll();
  }
  _factoryProvider = &scene.Make<FactoryProvider>(*_context, prefabFactory, setup.settingsManager);
  _factoryProvider->Initialise(uiManager);

  constexpr Faction both[] = {Faction::Blues, Faction::Reds};
  BattleRules& rules = _context->rules;
  CruiserFactory cruiserFactory(*_factoryProvider, uiManager, slotFilter);
  for (const Faction side : both)
    _cruisers[static_cast<int>(side)] = &cruiserFactory.CreateCruiser(rules.Of(side).hull, side);
  for (const Faction side : both) {  // nukes must not decide the fight against a boss
    if (!Of(Opposite(side)).IsCruiser())
      std::erase(rules.Of(side).buildings, data::StaticPrefabKeys::Buildings::NukeLauncher);
  }
  ICameraFocuser& camera =
      setup.makeCamera ? setup.makeCamera(Mine(), Theirs(), *_factoryProvider) : scene.Make<DummyCameraFocuser>();

  struct Orders {
    UserChosenTarget target;
    IPlayerCommands& commands;
  };
  const auto makeOrders = [&](Faction side) -> Orders {
    const bool isMine = _context->localSide.IsMine(side);
    ISoundFactoryProvider& sound = _factoryProvider->Sound();
    const UserChosenTarget target =
        MakeUserChosenTarget(scene, isMine ? sound.PrioritisedSoundPlayer() : sound.DummySoundPlayer(),
                             isMine ? setup.targetIndicator : nullptr);
    return {target, isMine && setup.makeCommands ? setup.makeCommands(Of(side), target.helper)
                                                 : scene.Make<PlayerCommands>(Of(side), target.helper)};
  };
  const Orders orders[] = {makeOrders(Faction::Blues), makeOrders(Faction::Reds)};
  const Orders& mine = orders[static_cast<int>(setup.localSide)];
  _userChosenTargetHelper = &mine.target.helper;
  IDoubleClickHandler& doubleClickHandler = scene.Make<DoubleClickHandler>(mine.commands);
  for (const Faction side : both) {
    const Orders& own = orders[static_cast<int>(side)];
    cruiserFactory.InitialiseCruiser(Of(side), Of(Opposite(side)), side,
                                     {.BuildProgressCalculator = MakeBuildSpeed(side),
                                      .UserChosenTargetTracker = own.target.tracker,
                                      .Commands = own.commands,
                                      .DoubleClickHandler = doubleClickHandler,
                                      .Helper = cruiserFactory.MakeHelper(side, camera)});
  }
  scene.Make<CruiserDeathManager>(Of(Faction::Blues), Of(Faction::Reds), rules);
}

const IBuildProgressCalculator& Battle::MakeBuildSpeed(Faction side) {
  Scene& scene = _context->scene;
  const BattleRules& rules = _context->rules;
  const auto linear = [&](float multiplier) -> const IBuildProgressCalculator& {
    return scene.Make<LinearCalculator>(multiplier);
  };
  const bool isTutorial = rules.mode == GameMode::Tutorial;  // the tutorial ignores turbo mode
  const float usual = rules.isTurbo ? BuildSpeedCalculator::TurboBuildSpeed : rules.Of(side).buildSpeedMultiplier;
  auto& speeds = isTutorial ? scene.Make<CompositeCalculator>(scene.Make<AsymptoticCalculator>(), linear(3), linear(50))
                            : scene.Make<CompositeCalculator>(linear(usual), linear(50), linear(500));
  speeds.SetBuildSpeed(isTutorial ? BuildSpeed::Normal : BuildSpeed::InfinitelySlow);
  _buildSpeeds[static_cast<int>(side)] = &speeds;
  return speeds;
}

Battle::~Battle() = default;

}  // namespace warfleet::battle
