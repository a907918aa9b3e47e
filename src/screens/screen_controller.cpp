/*
 * Gives the menu screens their shared behaviour: leaving after a short delay, and answering
 * questions about progress from the game model, the static content and the text tables. Most of it
 * reads state and builds a text. The exceptions are the mode that is set before the campaign
 * continues, the stored count of side quests seen, and the flag that blocks a second departure.
 * Side quests are located by the harbour near them, with a separate text for those that have none.
 */
#include "screens/screen_controller.h"

#include "core/fetchers.h"
#include "core/i_loc_table.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/files/picture.h"
#include "engine/files/preferences.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "screens/sea_chart.h"
#include "ui/figure.h"

namespace warfleet::screens {

Task<> ScreenController::Leave(std::function<void()> action) {
  constexpr float delayInS = 0.5f;
  // The first press sets the flag and waits; further presses during the wait end here, so the
  // action can't run twice.
  if (std::exchange(_isAboutToLeave, true)) co_return;
  co_await GetScene().RealSeconds(*this, delayInS);
  // Reset before the action runs, so that the buttons still work if the action keeps the player on
  // this screen.
  _isAboutToLeave = false;
  action();
}

void ScreenController::ContinueCampaign() {
  // The mode may still be that of a skirmish or side quest, so it is set before the next battle is
  // prepared.
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(data::NextLevelHelper(Services().application).FindNextLevel());
}

const Picture* ScreenController::PlayersCaptain() const {
  return ui::PortraitOf(Services().data.GetGameModel().PlayerLoadout->CaptainName());
}

const data::TrashTalkData& ScreenController::FindTrashTalk(int number, bool isSideQuest) const {
  return *data::TrashTalkProvider(Services().prefabs, Services().storyStrings).GetTrashTalkAsync(number, isSideQuest);
}

bool ScreenController::IsCampaignWon() const {
  return Services().data.GetGameModel().NumOfLevelsCompleted() >= data::StaticData::NUM_OF_STANDARD_LEVELS;
}

// The row needs at least three children with an image. With 2 stars, children 0 and 1 are lit and
// child 2 is dark.
void ScreenController::ShowStars(const SceneObject& row, int stars) {
  for (int i = 0; i < 3; ++i) {
    const Picture* const star = pictures::Find(i < stars ? "star" : "star-off");
    row.Children()[i]->Get<ui::Image>().SetSprite(star);
  }
}

void ScreenController::MarkShipyard(const SceneObject& button) const {
  button.Child("New").SetActive(!Services().data.GetGameModel().NewHulls.Items().Items().empty());
}

static constexpr const char* seenSideQuestsKey = "SideQuestsSeen";
// Counts completed quests together with those left, so that winning one doesn't look like a new
// one: 2 completed and 1 left make 3, and after the win it is 3 and 0. When another opens, the sum
// of 4 exceeds the stored 3, and IsSideQuestNew returns true.
int ScreenController::NumOfSideQuestsOpened() const {
  return Services().data.GetGameModel().NumOfSideQuestsCompleted() +
         static_cast<int>(Services().data.LockedInfo().SideQuestsLeft().size());
}
bool ScreenController::IsSideQuestNew() const {
  return NumOfSideQuestsOpened() > Preferences::Current().Int(seenSideQuestsKey);
}
void ScreenController::SetSideQuestsSeen() const {
  Preferences::Current().Set(seenSideQuestsKey, NumOfSideQuestsOpened());
}

static std::string GoalsWithoutSideQuests(const data::GameModel& game) {
  // A single completed level below Harder is enough for the text about stars.
  const bool areStarsLeft = std::ranges::any_of(game.CompletedLevels(), [](const data::CompletedLevel& level) {
    return level.HardestDifficulty < Difficulty::Harder;
  });
  return texts::Find(areStarsLeft ? "ScreensScene/UI/LevelsScreen/StarsLeft"
                                  : "ScreensScene/UI/LevelsScreen/NobodyLeft");
}

std::string ScreenController::RemainingGoalsText() const {
  const data::LockedInformation& locked = Services().data.LockedInfo();
  const std::vector<int> quests = locked.SideQuestsLeft();
  if (quests.empty()) return GoalsWithoutSideQuests(Services().data.GetGameModel());

  const int next = quests.front();
  // A side quest has two numbers: its own, which HarbourNear takes, and that of its level, under
  // which the trash talk is found.
  const int levelOfQuest = Services().data.GetSideQuest(next).SideLevelNum;
  const std::string& captainName = FindTrashTalk(levelOfQuest, /*isSideQuest=*/true).EnemyName;
  const int harbour = HarbourNear(next, locked);
  const bool isOnLastChart = harbour == NoHarbour;  // the text for it doesn't mention a harbour
  const std::string text =
      texts::Find(isOnLastChart ? "ScreensScene/UI/LevelsScreen/LeftOnLastChart" : "ScreensScene/UI/LevelsScreen/Left");
  return texts::Fill(text, {std::to_string(locked.NumOfSideQuestsLeft()), captainName, std::to_string(harbour)});
}

std::string ScreenController::DefeatExplanation() const {
  const auto& [kind, by, late] = Services().application.LastDownfall;
  // The key depends on what is known about the defeat. Without a kind, the general message is
  // used; with a kind, "Downfall/" and the kind; if late is filled as well, "Downfall/Late", whose
  // text can include it. A known enemy adds a sentence in front.
  std::string key = "DefeatMessage";
  if (!kind.empty()) key = "Downfall/" + (late.empty() ? kind : "Late");
  const std::string advice = texts::Fill(Services().screensStrings.GetString("UI/PostBattleScreen/" + key), {late});
  if (by.empty()) return advice;
  return texts::Fill(Services().screensStrings.GetString("UI/PostBattleScreen/WorstEnemy"), {by}) + " " + advice;
}

// Searches the campaign first, so a hull found there is never described as a side quest's prize.
std::string ScreenController::WhereToWin(const data::HullKey& hull) const {
  const data::StaticData& content = Services().data.GetStaticData();
  const auto textFor = [](const char* key, int harbour) {
    return texts::Fill(texts::Find(std::string("ScreensScene/UI/LoadoutScreen/") + key), {std::to_string(harbour)});
  };
  const auto isAmong = [&hull](const std::vector<data::HullKey>& hulls) {
    return std::ranges::find(hulls, hull) != hulls.end();
  };

  constexpr int lastLevel = data::StaticData::NUM_OF_STANDARD_LEVELS;
  for (int level = 1; level <= lastLevel; ++level) {
    // A hull listed for level 5 is won in level 4, so the text names harbour 4. The search
    // therefore covers levels 2 to lastLevel + 1; hulls listed for level 1 aren't won in a
    // campaign battle and don't match here.
    const int nextLevel = level + 1;  // the first one in which the player can use what they win here
    if (isAmong(content.GetHullsUnlockedInLevel(nextLevel))) return textFor("WonInHarbour", /*harbour=*/level);
  }
  for (int quest = 0; quest < data::StaticData::NUM_OF_SIDEQUESTS; ++quest) {
    if (!isAmong(content.GetHullsUnlockedInSideQuest(quest))) continue;
    const int harbour = HarbourNear(quest, Services().data.LockedInfo());
    const bool isOnLastChart = harbour == NoHarbour;  // the text for it doesn't mention a harbour
    return textFor(isOnLastChart ? "WonOnLastChart" : "WonBySideQuest", harbour);
  }
  return {};
}

}  // namespace warfleet::screens
