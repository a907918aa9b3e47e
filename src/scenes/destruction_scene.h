// What a victory was worth: the destroyed are counted up, the player rises in rank, and sees what he was paid.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "core/sound_players.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "ui/destruction_ranker.h"

namespace warfleet::data {
class ApplicationModel;
}
namespace warfleet::ui {
class Button;
class DestructionRanker;
class Image;
class ObjectView;
class Slider;
class Text;
}  // namespace warfleet::ui

namespace warfleet::scenes {

std::string FormatTime(float seconds);
std::string FormatRankNumber(int rank);
using ui::FormatNumber;

// One kind of destroyed things.
class DestructionCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  ui::Text *description = nullptr, *numberOfUnitsDestroyed = nullptr, *destructionValue = nullptr;
  ui::ObjectView* image = nullptr;
};

// Fireworks: when the particles beside it have gone, they come again in another of these colours.
class RandomParticleMaterial final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::vector<Colour> materials;
};

// On a button: its press lets all particles at the scene object "Stage" burn out.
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
  // Of the last battle, or made up when there was none.
  struct Report {
    int64_t values[4], counts[4];  // aircraft, ships, cruiser, buildings
    int64_t total, allTime;
    float seconds;
  };
  static Report MakeUp();
  static Report OfLastBattle();

  void PopulateScreen();
  void ShowRewards(int coins, int credits);
  void ShowEntry(int coins, int credits);
  void ShowNotoriety(int64_t value, int64_t gained);
  Task<> AnimateScreen();
  Task<> Count(float seconds, std::function<void(float)> show);  // with 0 to 1
  Task<> AdvanceRank(int64_t amount);
  Task<> RankUp();
  void ShowRank();
  void ShowXP(int64_t score);

  std::vector<DestructionCard*> cards;
  ui::Text *screenTitle = nullptr, *damageCaused = nullptr, *battleTime = nullptr, *score = nullptr,
           *allTimeDamage = nullptr;
  ui::Text *rankNumber = nullptr, *xpNumbers = nullptr, *rankUpMessage = nullptr;
  ui::DestructionRanker *rankBadge = nullptr, *oldRank = nullptr, *newRank = nullptr;
  ui::Slider* rankBar = nullptr;
  SceneObject *rankUpPanel = nullptr, *rewards = nullptr, *skipButton = nullptr, *nextButton = nullptr;
  ui::Text *coins = nullptr, *credits = nullptr;
  std::vector<SceneObject*> uses;  // of coins and credits, in words
  ui::Text* unpaid = nullptr;      // in place of the rewards: why there are none
  SceneObject* entry = nullptr;    // matches only
  ui::Text *entryCoins = nullptr, *entryCredits = nullptr;
  ui::Text *notoriety = nullptr, *notorietyGained = nullptr;  // matches only
  float timeStep = 0.9f;                                      // for counting up one card
  float modalPeriod = 2.2f;                                   // a new rank stays on view

  Report _report{};
  bool _isBattleKnown = false;
  bool _isMatch = false;
  const char* _whyUnpaid = nullptr;  // the text's name; none where the rewards say it all
  int _coinsToAward = 0, _creditsToAward = 0;
  int _rank = 0;         // as shown
  int64_t _counted = 0;  // of the report, in the lifetime score
  int64_t _xp = 0;       // the same, of the lifetime score
  bool _isSkipped = false;
};

}  // namespace warfleet::scenes
