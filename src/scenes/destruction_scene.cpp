#include "scenes/destruction_scene.h"

#include "battle/scene/destruction_statistics.h"
#include "battle/scene/music.h"
#include "core/i_scene_navigator.h"
#include "core/input.h"
#include "data/content/static_sound_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/rewards.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/particles.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "scenes/landing_scene.h"
#include "screens/cruiser_pictures.h"
#include "ui/buttons.h"
#include "ui/destruction_ranker.h"

namespace warfleet::scenes {

static const RegisterComponents<DestructionCard, RandomParticleMaterial, StopParticlesOnStage, DestructionSceneGod>
    registered;

// ---------------------------------------------------------------- formatting

std::string FormatTime(float seconds) {
  const int totalSeconds = static_cast<int>(seconds);
  if (totalSeconds >= 86400) return "Owwww";
  char text[16];
  if (totalSeconds < 3600) {
    std::snprintf(text, sizeof text, "%02d:%02d", totalSeconds / 60, totalSeconds % 60);
  } else {
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", totalSeconds / 3600, totalSeconds / 60 % 60, totalSeconds % 60);
  }
  return text;
}

std::string FormatRankNumber(int rank) { return (rank < 10 ? "0" : "") + std::to_string(rank); }

// ---------------------------------------------------------------- fireworks

void RandomParticleMaterial::AddFields(Fields& fields) { fields.Add("materials", materials).Main(); }

void RandomParticleMaterial::OnStart() {
  auto& particles = GameObject().Get<ParticleSystem>();
  Listen(particles.Stopped(), [this, &particles] {
    if (!Enabled() || materials.empty()) return;
    particles.startColour = Random::Shared().Item(materials);
    particles.Play();
  });
}

void StopParticlesOnStage::OnStart() {
  Listen(GameObject().Get<ui::ClickableTogglable>().Clicked(), [this] {
    const SceneObject* const stage = GetScene().FindObject("Stage");
    if (!stage) return;
    for (RandomParticleMaterial* const repeated : stage->FindAllBelow<RandomParticleMaterial>())
      repeated->SetEnabled(false);
    for (ParticleSystem* const particles : stage->FindAllBelow<ParticleSystem>()) particles->Stop();
  });
}

// ---------------------------------------------------------------- the scene

static void PlaySound(const SoundKey& key) {
  if (ISingleSoundPlayer* const player = ui::ElementWithClickSound::SharedSoundPlayer()) player->PlaySound(key);
}

void DestructionCard::AddFields(Fields& fields) {
  fields.Add("description", description).Child("Description");
  fields.Add("numberOfUnitsDestroyed", numberOfUnitsDestroyed).Child("Number");
  fields.Add("destructionValue", destructionValue).Child("Value");
  fields.Add("image", image).Child("Window/Wreck");
}

void DestructionSceneGod::AddFields(Fields& fields) {
  fields.Add("cards", cards);
  fields.Add("screenTitle", screenTitle);
  fields.Add("damageCaused", damageCaused);
  fields.Add("battleTime", battleTime);
  fields.Add("score", score);
  fields.Add("allTimeDamage", allTimeDamage);
  fields.Add("rankNumber", rankNumber);
  fields.Add("rankBadge", rankBadge);
  fields.Add("rankBar", rankBar);
  fields.Add("xpNumbers", xpNumbers);
  fields.Add("rankUpPanel", rankUpPanel);
  fields.Add("oldRank", oldRank);
  fields.Add("newRank", newRank);
  fields.Add("rankUpMessage", rankUpMessage);
  fields.Add("rewards", rewards);
  fields.Add("coins", coins);
  fields.Add("credits", credits);
  fields.Add("uses", uses);
  fields.Add("unpaid", unpaid);
  fields.Add("entry", entry);
  fields.Add("entryCoins", entryCoins);
  fields.Add("entryCredits", entryCredits);
  fields.Add("notoriety", notoriety);
  fields.Add("notorietyGained", notorietyGained);
  fields.Add("skipButton", skipButton);
  fields.Add("nextButton", nextButton);
  fields.Add("timeStep", timeStep).Within(0.01, 10);
  fields.Add("modalPeriod", modalPeriod).Within(0.01, 10);
  fields.Operation("Done", [this] { Done(); });
  fields.Operation("SkipAnim", [this] { SkipAnim(); });
}

void DestructionSceneGod::OnStart() {
  const auto& match = data::ApplicationModelProvider::ApplicationModel().LastMatchReward;
  match && !match->wasVictory ? battle::MusicPlayer::Current().PlayDefeatMusic()
                              : battle::MusicPlayer::Current().PlayVictoryMusic();
  _isMatch = match.has_value();
  _isBattleKnown =
      _isMatch || battle::DestructionStatistics::Last().Of(battle::TargetType::PlayedTime).GetPlayedTime() > 0;
  _report = _isBattleKnown ? MakeBattleReport() : MakeSampleReport();
  PopulateScreen();
  ISceneNavigator::Current().SceneLoaded(GetScene().name);
  AnimateScreen();
}

DestructionSceneGod::Report DestructionSceneGod::MakeBattleReport() {
  using battle::TargetType;
  const battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  Report report{};
  static constexpr TargetType types[] = {TargetType::Aircraft, TargetType::Ships, TargetType::Cruiser,
                                         TargetType::Buildings};
  for (size_t i = 0; i < std::size(types); ++i) {
    report.values[i] = statistics.Of(types[i]).GetTotalDamageInCredits();
    report.counts[i] = statistics.Of(types[i]).GetTotalDestroyed();
  }
  report.total = statistics.TotalScore();
  report.allTime =
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().LifetimeDestructionScore;
  report.seconds = statistics.Of(TargetType::PlayedTime).GetPlayedTime();
  return report;
}

DestructionSceneGod::Report DestructionSceneGod::MakeSampleReport() {
  Random& random = Random::Shared();
  Report report{.allTime = 10000, .seconds = static_cast<float>(random.Int(300, 599))};
  for (int i = 0; i < 4; ++i) {
    report.values[i] = report.allTime / random.Int(4, 5);
    report.counts[i] = i == 2 ? 1 : random.Int(1, 99);
    report.total += report.values[i];
  }
  return report;
}

static const char* TitleAfter(const data::ApplicationModel::MatchReward& match) {
  return match.wasVictory ? "VictoryNoLoot" : match.wasCutOff ? "CutOff" : "Defeat";
}

static const char* WhyUnpaid(const data::ApplicationModel::MatchReward& match) {
  if (match.hasSlept) return match.entryCoins > 0 || match.entryCredits > 0 ? "Slept" : "SleptForFree";
  if (!match.wasCutOff) return "TooShort";
  return match.notorietyGained < 0 ? "CutOffCosts" : "CutOff";
}

void DestructionSceneGod::PopulateScreen() {
  for (size_t i = 0; i < cards.size(); ++i) {
    cards[i]->numberOfUnitsDestroyed->SetText(texts::GroupDigits(_report.counts[i]));
    cards[i]->destructionValue->SetText(ui::FormatCost(_report.values[i]));
    cards[i]->image->look = battle::LookOf(battle::Opposite(battle::DestructionStatistics::Last().LocalSide()));
    cards[i]->GameObject().SetActive(false);
  }
  const std::string& enemyHull = battle::DestructionStatistics::Last().enemyHull;
  if (!enemyHull.empty()) {
    cards[2]->image->shows = &Templates::Load("Hulls/" + enemyHull);
    cards[2]->image->look =
        screens::LookOfHull(battle::DestructionStatistics::Last().enemyBodykit, cards[2]->image->look);
    if (_isMatch) cards[2]->description->SetText(texts::Find("Common/Cruisers/" + enemyHull + "Name"));
  }
  rewards->SetActive(false);
  rankUpPanel->SetActive(false);
  damageCaused->SetText(ui::FormatCost(0));
  battleTime->SetText("00:00");
  score->SetText("");
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  const auto paid = std::exchange(application.LastMatchReward, std::nullopt);
  _lifetimeGain = paid && !paid->counts ? 0 : _report.total;
  const int64_t before = std::max<int64_t>(0, _report.allTime - _lifetimeGain);
  allTimeDamage->SetText(ui::FormatCost(before));
  _rank = ui::DestructionRanker::CalculateRank(before);
  ShowRank();
  ShowXP(before);

  if (!_isBattleKnown) {
    screenTitle->SetText("Debug Mode");
    ShowNotoriety(1215, 15);
    ShowEntry(10000, 0);
    const data::RewardRules rules(data::ShopCatalogue::GameConfigs());
    return ShowRewards(rules.CalculateCoins(rules.CalculateScore(_report.seconds, _report.total)),
                       rules.CalculateCredits(_report.total));
  }
  if (paid) {
    screenTitle->SetText(texts::Find(std::string("ScreensScene/UI/PostBattleScreen/Title/") + TitleAfter(*paid)));
    ShowNotoriety(paid->notoriety, paid->notorietyGained);
    ShowEntry(paid->entryCoins, paid->entryCredits);
    if (!paid->counts) _whyUnpaid = WhyUnpaid(*paid);
    return ShowRewards(paid->coins, paid->credits);
  }
  const auto reward = std::exchange(application.LastReward, std::nullopt);
  if (reward) ShowRewards(reward->coins, reward->credits);
  if (!reward && application.Mode == GameMode::Campaign) _whyUnpaid = "PaidBefore";
}

void DestructionSceneGod::ShowRewards(int coinsToAward, int creditsToAward) {
  _coinsToAward = coinsToAward;
  _creditsToAward = creditsToAward;
  const auto show = [](ui::Text& text, int reward) {
    text.SetText("+" + texts::GroupDigits(reward));
    text.GameObject().Parent()->SetActive(reward >= 1);
  };
  show(*coins, _coinsToAward);
  show(*credits, _creditsToAward);
}

void DestructionSceneGod::ShowEntry(int coinsPaid, int creditsPaid) {
  const auto show = [](ui::Text& text, int paid) {
    text.SetText("\u2212" + texts::GroupDigits(paid));
    text.GameObject().Parent()->SetActive(paid > 0);
  };
  show(*entryCoins, coinsPaid);
  show(*entryCredits, creditsPaid);
  entry->SetActive(coinsPaid > 0 || creditsPaid > 0);
  for (SceneObject* const use : uses) use->SetActive(!entry->IsActive());
}

void DestructionSceneGod::ShowNotoriety(int64_t value, int64_t gained) {
  notoriety->GameObject().Parent()->SetActive(true);
  notoriety->SetText(texts::GroupDigits(value));
  notorietyGained->SetText(gained == 0 ? "" : (gained > 0 ? "+" : "\u2212") + texts::GroupDigits(std::abs(gained)));
  notorietyGained->SetColour(gained > 0 ? Colour::Bytes(0x8f, 0xd0, 0x8a) : ui::Bad);
}

Task<> DestructionSceneGod::AnimateScreen() {
  co_await GetScene().Seconds(*this, 1);
  int64_t counted = 0;
  for (size_t i = 0; i < cards.size(); ++i) {
    const int64_t value = _report.values[i];
    cards[i]->GameObject().SetActive(true);
    if (!_isSkipped && value > 0) PlaySound(data::SoundKeys::UI::Counting);
    co_await Count(timeStep, [this, counted, value](float share) {
      damageCaused->SetText(ui::FormatCost(counted + static_cast<int64_t>(static_cast<double>(value) * share)));
    });
    counted += value;
    if (_lifetimeGain > 0) co_await AdvanceRank(value);
  }
  co_await Count(timeStep, [this](float share) { battleTime->SetText(FormatTime(_report.seconds * share)); });
  constexpr float minMatchTimeInS = 60;  // without it, an opponent who gives up at once would bring a record score
  const float scoredTime = _isMatch ? std::max(minMatchTimeInS, _report.seconds) : _report.seconds;
  const int64_t battleScore =
      data::RewardRules(data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().GameConfigs)
          .CalculateScore(scoredTime, _report.total);
  co_await Count(timeStep, [this, battleScore](float share) {
    score->SetText(texts::GroupDigits(static_cast<int64_t>(static_cast<double>(battleScore) * share)));
  });
  skipButton->SetActive(false);
  rewards->SetActive(!_whyUnpaid && (_coinsToAward > 0 || _creditsToAward > 0 || entry->IsActive()));
  if (_whyUnpaid) {
    unpaid->SetText(texts::Find(std::string("ScreensScene/UI/DestructionScene/") + _whyUnpaid));
    unpaid->GameObject().Parent()->SetActive(true);
  }
  constexpr float nextButtonDelayInS = 0.5f;  // so that a double press doesn't skip the rewards
  GetScene().Defer(*this, nextButtonDelayInS, [this] { nextButton->SetActive(true); });
  const int64_t before = _report.allTime - _lifetimeGain;
  co_await Count(timeStep, [this, before](float share) {
    allTimeDamage->SetText(ui::FormatCost(before + static_cast<int64_t>(static_cast<double>(_lifetimeGain) * share)));
  });
}

Task<> DestructionSceneGod::Count(float seconds, std::function<void(float)> show) {
  float passed = 0;
  while (!_isSkipped && passed < seconds) {
    show(passed / seconds);
    co_await GetScene().NextFrame(*this);
    passed += GetScene().GetClock().DeltaTime();
  }
  show(1);
}

Task<> DestructionSceneGod::AdvanceRank(int64_t amount) {
  const int64_t target = _xp + amount;
  while (_rank < ui::DestructionRanker::NumOfRanks() - 1 && _xp < target) {
    const int64_t from = _xp, to = std::min(target, ui::DestructionRanker::CalculateLevelXP(_rank));
    co_await Count(timeStep / 2, [this, from, to](float share) {
      ShowXP(from + static_cast<int64_t>(static_cast<double>(to - from) * share));
    });
    if (to < ui::DestructionRanker::CalculateLevelXP(_rank)) break;
    co_await RankUp();
  }
  ShowXP(target);  // at the highest rank, the loop above doesn't run
}

Task<> DestructionSceneGod::RankUp() {
  oldRank->Show(_rank);
  newRank->Show(_rank + 1);
  rankUpMessage->SetText(texts::Find("ScreensScene/UI/DestructionScene/RankUp" + std::to_string(_rank + 1)));
  rankUpPanel->SetActive(true);
  PlaySound(data::SoundKeys::UI::Promotion);
  co_await GetScene().Seconds(*this, modalPeriod);
  rankUpPanel->SetActive(false);
  ++_rank;
  ShowRank();
  ShowXP(_xp);
}

void DestructionSceneGod::ShowRank() {
  rankBadge->Show(_rank);
  rankNumber->SetText(FormatRankNumber(_rank));
}

// The bar shows the lifetime score as a fraction of the score that the next rank requires, as in the profile.
void DestructionSceneGod::ShowXP(int64_t xp) {
  using ui::DestructionRanker;
  _xp = xp;
  const int64_t end = DestructionRanker::CalculateLevelXP(_rank);
  const bool isHighest = _rank == DestructionRanker::NumOfRanks() - 1;
  rankBar->SetValue(isHighest ? 1 : static_cast<float>(static_cast<double>(xp) / static_cast<double>(end)));
  xpNumbers->SetText(isHighest ? texts::GroupDigits(xp) : texts::GroupDigits(xp) + " / " + texts::GroupDigits(end));
}

void DestructionSceneGod::ShowFrame(float) {
  const IInput& input = InputWF::Instance();
  if (input.GetKeyUp(keys::Escape) || input.GetKeyUp(keys::Space) || input.GetKeyUp(keys::Return)) Done();
}

void DestructionSceneGod::Done() { ISceneNavigator::Current().GoToScene("ScreensScene", false); }

void DestructionSceneGod::SkipAnim() {
  skipButton->SetActive(false);
  _isSkipped = true;
  for (DestructionCard* card : cards) card->GameObject().SetActive(true);
}

void DestructionSceneGod::OnQuit() {
  if (_isBattleKnown) data::ApplicationModelProvider::ApplicationModel().GetDataProvider().SaveAndReport();
}

}  // namespace warfleet::scenes
