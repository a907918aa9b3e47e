// The first screen after a battle: the result, the appraisal drone's comment, the loot, and where to go next.
#pragma once

#include <optional>

#include "data/content/game_kinds.h"
#include "data/content/loot.h"
#include "screens/screen_controller.h"

namespace warfleet {
class Animator;
}
namespace warfleet::battle {
class ItemDetails;
}
namespace warfleet::data {
struct FittedOutCruiser;
}
namespace warfleet::ui {
class Image;
class ObjectView;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

// Previews for developers. Default shows the actual result.
enum class PostBattleScreenBehaviour {
  Default,
  TutorialCompleted,
  Defeat,
  Victory_LootUnlocked,
  Victory_NoNewLoot,
  Victory_GameCompleted,
  Victory_Skirmish,
  Defeat_Skirmish,
  Victory_SideQuest_LootUnlocked,
  Victory_SideQuest_NoNewLoot,
  Defeat_SideQuest,
};

class CruiserPicture;
class CruiserWreck;

class PostBattleScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;

 protected:
  void OnInitialise() override;

 private:
  void PreparePreview();
  void ShowTutorialCompleted();
  void ShowWaysAfterTutorial();
  void ShowSkirmish();
  void ShowDefeat();
  void ShowVictory();
  const data::TrashTalkData& ShowOpponent();
  void ShowResult(const char* titleKey, bool isVictory);
  void StyleTitle(bool isVictory);
  void HighlightNextStep();
  data::FittedOutCruiser NewOpponent() const;
  void ShowCruisers(bool isVictory);
  bool HasLoot(int levelWon) const;  // levelWon: the number of a level or side quest
  void OfferLoot(int levelWon);
  void MakeRoomBesideCruiser();
  void Appraise(const std::string& text);
  void ShowDifficulty(Difficulty difficulty);
  void OpenCrate();
  void ShowPrize(const data::ILootItem& item, battle::ItemDetails& card, ui::ObjectView& aboveCrate);
  void ShowLoot();
  void PlaceLoot(size_t index, size_t count);
  void PlaceDetails(size_t index, size_t count);
  void NameLoot();
  void FinishOpening();
  void ShowOnlyButtons();
  bool CanGoToNextLevel() const;
  bool WasLastLevel() const;

  void GoToHomeScreen();
  void GoToLoadoutScreen();
  void GoToNext();
  void Retry();

  ui::Text *title = nullptr, *levelName = nullptr, *appraisalDroneText = nullptr;
  ui::Image* background = nullptr;
  // After a victory, the player's cruiser floats beside the opponent's wreck; after a defeat, it is the other way
  // round.
  SceneObject *triumph = nullptr, *fireworks = nullptr, *downfall = nullptr;
  std::vector<SceneObject*> finale;  // shown after the last victory of the campaign
  CruiserPicture *ownCruiser = nullptr, *victor = nullptr;
  CruiserWreck *beaten = nullptr, *ownWreck = nullptr;
  const Picture *victoryBackground = nullptr, *defeatBackground = nullptr;
  const Picture *victoryBanner = nullptr, *defeatBanner = nullptr;
  ui::Image* titlePlate = nullptr;
  SceneObject* foot = nullptr;  // the plate with the drone's comment and the buttons
  SceneObject *appraisalSection = nullptr, *lootButton = nullptr, *completedDifficultySymbol = nullptr;
  Animator *crate = nullptr, *opening = nullptr;  // opening: animates the rest of the screen while the crate opens
  SceneObject* unlockedItems = nullptr;
  std::vector<battle::ItemDetails*> itemDetails;
  std::vector<ui::ObjectView*> prizes;  // pictures of these items, rising out of the crate
  SceneObject *buttons = nullptr, *homeButton = nullptr, *loadoutButton = nullptr, *retryButton = nullptr,
              *nextButton = nullptr, *clockedGameButton = nullptr, *onwardButton = nullptr, *returnButton = nullptr;
  PostBattleScreenBehaviour desiredBehaviour = PostBattleScreenBehaviour::Default;
  int levelNum = 2;  // for previews

  GameMode _gameMode = GameMode::Campaign;  // mode of the finished battle
  std::optional<data::Loot> _unlockedLoot;
};

}  // namespace warfleet::screens
