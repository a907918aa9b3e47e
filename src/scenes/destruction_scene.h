// The results of a battle: counts up what was destroyed, raises the player's rank, and shows the reward.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "core/sound_players.h"
#include "data/model/application_model.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "ui/destruction_ranker.h"

namespace warfleet::screens {
class CruiserPicture;
}
namespace warfleet::ui {
class DestructionRanker;
class ObjectView;
class Slider;
class Text;
}  // namespace warfleet::ui

namespace warfleet::scenes {

std::string FormatTime(float seconds);
std::string FormatRankNumber(int rank);
using ui::FormatNumber;

// A card for one category of destroyed targets.
class DestructionCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  ui::Text *description = nullptr, *numberOfUnitsDestroyed = nullptr, *destructionValue = nullptr;
  ui::ObjectView* image = nullptr;
  SceneObject* untouched = nullptr;  // dims the picture if nothing of its kind was destroyed
};

// Fireworks: whenever the particle system on the same object stops, restarts it with a random colour from the list.
class RandomParticleMaterial final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::vector<Colour> materials;
};

// Makes a button stop the fireworks below the scene object "Stage". Their last particles still burn out.
class StopParticlesOnStage final : public Component {
 public:
  void OnStart() override;
};

class DestructionSceneGod final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;
  void OnQuit() override;

  void Done();
  void SkipAnim();

 private:
  // Statistics of the last battle, or sample data if the scene was opened on its own.
  struct Report {
    int64_t values[4], counts[4];  // for aircraft, ships, cruiser and buildings
    int64_t total, lifetimeScore;
    float seconds;
  };
  static Report MakeSampleReport();
  static Report MakeBattleReport();

  void PopulateScreen(const std::optional<data::ApplicationModel::MatchReward>& match);
  void PopulateCards();
  void ShowEnemyHull(DestructionCard& card);
  void ShowLifetimeScore(int64_t lifetimeScore);
  void ShowMatchRewards(const data::ApplicationModel::MatchReward& match);
  void ShowBattleRewards();
  void ShowSampleRewards();
  void ShowRewards(int coins, int credits);
  void ShowEntry(int coins, int credits);
  void ShowNotoriety(int64_t value, int64_t gained);
  Task<> AnimateScreen();
  Task<> CountDamage();
  int64_t CalculateBattleScore() const;
  void RevealRewards();
  Task<> Count(float seconds, std::function<void(float)> show);  // calls show with values from 0 to 1
  Task<> AdvanceRank(int64_t amount);
  Task<> RankUp();
  void ShowRank();
  void SetXP(int64_t xp);

  std::vector<DestructionCard*> cards;
  ui::Text *screenTitle = nullptr, *damageCaused = nullptr, *battleTime = nullptr, *score = nullptr,
           *allTimeDamage = nullptr;
  ui::Text *rankNumber = nullptr, *xpNumbers = nullptr, *rankUpMessage = nullptr;
  screens::CruiserPicture* ownCruiser = nullptr;  // below the badges of a promotion
  ui::DestructionRanker *rankBadge = nullptr, *oldRank = nullptr, *newRank = nullptr;
  ui::Slider* rankBar = nullptr;
  SceneObject *rankUpPanel = nullptr, *rewards = nullptr, *skipButton = nullptr, *nextButton = nullptr;
  ui::Text *coins = nullptr, *credits = nullptr;
  std::vector<SceneObject*> uses;  // labels that say what coins and credits are good for
  ui::Text* unpaid = nullptr;      // label that replaces the rewards and explains why there are none
  SceneObject* entry = nullptr;    // entry fee; only shown after matches
  ui::Text *entryCoins = nullptr, *entryCredits = nullptr;
  ui::Text *notoriety = nullptr, *notorietyGained = nullptr;  // only shown after matches
  float timeStep = 0.9f;                                      // seconds for each number that counts up
  float modalPeriod = 2.2f;                                   // seconds for which a new rank is displayed

  Report _report{};
  bool _isBattleKnown = false, _isMatch = false;
  const char* _whyUnpaid = nullptr;  // key of the text that explains why there is no reward; null: no explanation
  int _coinsToAward = 0, _creditsToAward = 0;
  int _rank = 0;              // as displayed
  int64_t _lifetimeGain = 0;  // part of the report's total that was added to the lifetime score
  int64_t _xp = 0;            // lifetime score, as displayed
  bool _isSkipped = false;
};

}  // namespace warfleet::scenes
