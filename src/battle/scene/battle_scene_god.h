// Sets up a battle against the computer in any game mode, and records its result. BattleView displays the battle.
#pragma once

#include "battle/scene/battle_view.h"
#include "engine/base/task.h"

namespace warfleet::data {
class ApplicationModel;
}

namespace warfleet::battle {

class BattleSceneHelper;

class BattleSceneGod final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override { Open(); }
  void OnQuit() override;

  Battle& GetBattle() const { return *_battle; }
  BattleView& GetView() const { return *_view; }
  const Event<>& Begun() const { return _begun; }
  const Event<TutorialParts>& TutorialBegins() const { return _tutorialBegins; }

  // Only used when the scene is opened directly: the level to play or, if defaultLevel is below 1, the side quest.
  int defaultLevel = 1;
  int defaultSideQuest = 0;
  bool isTutorial = false;

 private:
  Task<> Open();
  Task<> ReadTemplates();
  Task<> SetUp();
  void ChooseBattle(data::ApplicationModel& application);
  void CreateBattle(const BattleRules& rules, ISettingsManager& settings);
  void ShowBattle(data::ApplicationModel& application, const BattleSceneHelper& helper, const BattlePlace& place);
  void AnnounceBegin(data::ApplicationModel& application);

  BattleView* _view = nullptr;
  std::unique_ptr<Battle> _battle;
  Event<> _begun;
  Event<TutorialParts> _tutorialBegins;
};

}  // namespace warfleet::battle
