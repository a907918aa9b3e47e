/*
 * Shows the result of a battle: what was destroyed, the time, the score, the rewards and the rise
 * in rank. OnStart takes the match reward out of the application model, builds a report from the
 * battle's statistics or makes one up, and puts the screen into its starting state. The coroutine
 * AnimateScreen then counts the numbers up one after another, and CountDamage interleaves the
 * cards with any promotions. All of them read _report, so it must be filled first. Skipping sets a
 * flag that makes each count jump to its final value, so the same steps run in the same order.
 */
#include "scenes/destruction_scene.h"

#include <fmt/format.h>

#include "battle/scene/destruction_statistics.h"
#include "battle/scene/music.h"
#include "core/i_scene_navigator.h"
#include "core/input.h"
#include "data/content/static_sound_keys.h"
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

namespace warfleet::scenes {

static const RegisterComponents<DestructionCard, RandomParticleMaterial, StopParticlesOnStage, DestructionSceneGod>
    registered;

// ---------------------------------------------------------------- formatting

std::string FormatTime(float seconds) {
  // Fractions of a second are dropped. 3725 seconds are 1 hour, 62 % 60 = 2 minutes and 5 seconds,
  // shown as "01:02:05"; 125.9 seconds are shown as "02:05", without hours.
  constexpr int secondsPerHour = 3600, secondsPerDay = 24 * secondsPerHour;
  const int total = static_cast<int>(seconds);
  if (total >= secondsPerDay) return "Owwww";  // a joke, because no battle lasts that long

  const int hours = total / secondsPerHour;
  const std::string minutesAndSeconds = fmt::format("{:02}:{:02}", total / 60 % 60, total % 60);
  return hours == 0 ? minutesAndSeconds : fmt::format("{:02}:{}", hours, minutesAndSeconds);
}

// Pads to two digits: 7 becomes "07", and 12 stays "12".
std::string FormatRankNumber(int rank) { return (rank < 10 ? "0" : "") + std::to_string(rank); }

// ---------------------------------------------------------------- fireworks

void RandomParticleMaterial::AddFields(Fields& fields) { fields.Add("materials", materials).Main(); }

// Plays the particles again whenever they stop, each time with a random item from the materials.
// Disabling this component ends the repetition after the current run.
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
    // The repetition must be disabled before the particles are stopped. Otherwise the Stopped
    // event would start them again.
    for (RandomParticleMaterial* const repeated : stage->FindAllBelow<RandomParticleMaterial>())
      repeated->SetEnabled(false);
    for (ParticleSystem* const particles : stage->FindAllBelow<ParticleSystem>()) particles->Stop();
  });
}

// ---------------------------------------------------------------- the scene

static void PlaySound(const SoundKey& key) {
  // Without a shared player, the scene stays silent.
  if (ISingleSoundPlayer* const player = ui::ElementWithClickSound::SharedSoundPlayer()) player->PlaySound(key);
}

void DestructionCard::AddFields(Fields& fields) {
  fields.Add("description", description).Child("Description");
  fields.Add("numberOfUnitsDestroyed", numberOfUnitsDestroyed).Child("Number");
  fields.Add("destructionValue", destructionValue).Child("Value");
  fields.Add("image", image).Child("Window/Wreck");
  fields.Add("untouched", untouched).Child("Untouched");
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
  fields.Add("ownCruiser", ownCruiser);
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

static float PlayedTimeInS() {
  // The played time is kept among the statistics under a target type of its own.
  return battle::DestructionStatistics::Last().Of(battle::TargetType::PlayedTime).GetPlayedTime();
}

void DestructionSceneGod::OnStart() {
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  // Takes the reward out of the model, so that it can't be shown again for a later battle. An
  // empty value means that the battle wasn't a match.
  const std::optional match = std::exchange(application.LastMatchReward, std::nullopt);
  const bool isLost = match && !match->wasVictory;  // other battles only lead here after a victory
  if (isLost) {
    battle::MusicPlayer::Current().PlayDefeatMusic();
  } else {
    battle::MusicPlayer::Current().PlayVictoryMusic();
  }

  _isMatch = match.has_value();
  _isBattleKnown = _isMatch || PlayedTimeInS() > 0;  // false if a developer has opened this scene on its own
  // The report must exist before PopulateScreen, which reads its totals and counts.
  _report = _isBattleKnown ? MakeBattleReport() : MakeSampleReport();
  PopulateScreen(match);
  ISceneNavigator::Current().SceneLoaded(GetScene().name);
  // Isn't awaited: OnStart returns while the animation continues over the following frames.
  AnimateScreen();
}

constexpr size_t CruiserCard = 2;  // position of the cruiser in a report and among the cards

DestructionSceneGod::Report DestructionSceneGod::MakeBattleReport() {
  using battle::TargetType;
  // The order must match that of the cards, because the same index is used for the values, the
  // counts and the cards. CruiserCard relies on it too.
  static constexpr TargetType types[] = {TargetType::Aircraft, TargetType::Ships, TargetType::Cruiser,
                                         TargetType::Buildings};
  const battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  const data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();

  Report report{};
  for (size_t i = 0; i < std::size(types); ++i) {
    report.values[i] = statistics.Of(types[i]).GetTotalDamageInCredits();
    report.counts[i] = statistics.Of(types[i]).GetTotalDestroyed();
  }
  report.total = statistics.TotalScore();
  // This score already includes the battle if the battle counts, so PopulateScreen subtracts the
  // gain to get the score before it.
  report.lifetimeScore = application.GetDataProvider().GetGameModel().LifetimeDestructionScore;
  report.seconds = PlayedTimeInS();
  return report;
}

// Makes up a battle for developers who open this scene on its own.
DestructionSceneGod::Report DestructionSceneGod::MakeSampleReport() {
  Random& random = Random::Shared();
  Report report{.lifetimeScore = 10000, .seconds = static_cast<float>(random.Int(300, 599))};
  for (size_t i = 0; i < std::size(report.values); ++i) {
    // No value exceeds a quarter of the lifetime score, 2500. Four of them therefore can't add up
    // to more than the 10000 that the player is said to have in all.
    report.values[i] = report.lifetimeScore / random.Int(4, 5);
    report.counts[i] = i == CruiserCard ? 1 : random.Int(1, 99);
    report.total += report.values[i];
  }
  return report;
}

// Sets the state from which AnimateScreen counts up: zeros, hidden panels, and the lifetime score
// as it was before the battle.
void DestructionSceneGod::PopulateScreen(const std::optional<data::ApplicationModel::MatchReward>& match) {
  PopulateCards();
  rewards->SetActive(false);
  rankUpPanel->SetActive(false);
  ownCruiser->Show(screens::OwnCruiser(data::ApplicationModelProvider::ApplicationModel()));
  damageCaused->SetText(ui::FormatCost(0));
  battleTime->SetText("00:00");
  score->SetText("");

  // Battles other than matches always count. With a lifetime score of 10000 and a total of 3000,
  // the display starts at 7000; if the match doesn't count, the gain is 0 and it starts at 10000.
  const bool countsForLifetimeScore = !match || match->counts;
  _lifetimeGain = countsForLifetimeScore ? _report.total : 0;
  const int64_t scoreBeforeBattle = std::max<int64_t>(0, _report.lifetimeScore - _lifetimeGain);
  ShowLifetimeScore(scoreBeforeBattle);

  // Comes first, because without a known battle there is no real reward to show.
  if (!_isBattleKnown) {
    ShowSampleRewards();
  } else if (match) {
    ShowMatchRewards(*match);
  } else {
    ShowBattleRewards();
  }
}

void DestructionSceneGod::PopulateCards() {
  const battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  for (size_t i = 0; i < cards.size(); ++i) {
    cards[i]->numberOfUnitsDestroyed->SetText(texts::GroupDigits(_report.counts[i]));
    cards[i]->destructionValue->SetText(ui::FormatCost(_report.values[i]));
    cards[i]->untouched->SetActive(_report.counts[i] == 0);
    // The wrecks belong to the enemy, so they take the look of the side opposite to the local
    // player's.
    cards[i]->image->look = battle::LookOf(battle::Opposite(statistics.LocalSide()));
    cards[i]->GameObject().SetActive(false);  // until CountDamage reveals it
  }
  // Without a known hull, the card keeps the picture from the scene file.
  if (!statistics.enemyHull.empty()) ShowEnemyHull(*cards[CruiserCard]);
}

void DestructionSceneGod::ShowEnemyHull(DestructionCard& card) {
  const battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  card.image->shows = &Templates::Load("Hulls/" + statistics.enemyHull);
  // Passes on the look that PopulateCards has just given the card, so this must run after its
  // loop.
  card.image->look = screens::LookOfHull(statistics.enemyBodykit, card.image->look);
  if (_isMatch) card.description->SetText(texts::Find("Common/Cruisers/" + statistics.enemyHull + "Name"));
}

void DestructionSceneGod::ShowLifetimeScore(int64_t lifetimeScore) {
  allTimeDamage->SetText(ui::FormatCost(lifetimeScore));
  // The rank must be known first, because ShowRank and SetXP both read _rank.
  _rank = ui::DestructionRanker::CalculateRank(lifetimeScore);
  ShowRank();
  SetXP(lifetimeScore);
}

// ---------------------------------------------------------------- rewards

static const char* TitleAfter(const data::ApplicationModel::MatchReward& match) {
  // Victory takes precedence: a match that was won and also cut off still gets the victory title.
  if (match.wasVictory) return "VictoryNoLoot";
  return match.wasCutOff ? "CutOff" : "Defeat";
}

// Picks the last part of a text key; the first reason that applies wins. Sleeping comes before
// everything else, and a match that was neither slept through nor cut off must have been too
// short. A cut-off has its own text if it lowered the notoriety.
static const char* WhyUnpaid(const data::ApplicationModel::MatchReward& match) {
  const bool hadEntryFee = match.entryCoins > 0 || match.entryCredits > 0;
  if (match.hasSlept) return hadEntryFee ? "Slept" : "SleptForFree";
  if (!match.wasCutOff) return "TooShort";
  return match.notorietyGained < 0 ? "CutOffCosts" : "CutOff";
}

void DestructionSceneGod::ShowMatchRewards(const data::ApplicationModel::MatchReward& match) {
  screenTitle->SetText(texts::Find(std::string("ScreensScene/UI/PostBattleScreen/Title/") + TitleAfter(match)));
  ShowNotoriety(match.notoriety, match.notorietyGained);
  ShowEntry(match.entryCoins, match.entryCredits);
  // Set only if the match doesn't count. RevealRewards later shows this reason in place of the
  // rewards.
  if (!match.counts) _whyUnpaid = WhyUnpaid(match);
  ShowRewards(match.coins, match.credits);
}

void DestructionSceneGod::ShowBattleRewards() {
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  // Taken out of the model like the match reward, so that it is shown only once.
  const auto reward = std::exchange(application.LastReward, std::nullopt);
  if (reward) {
    ShowRewards(reward->coins, reward->credits);
  } else if (application.Mode == GameMode::Campaign) {
    _whyUnpaid = "PaidBefore";
  }
}

void DestructionSceneGod::ShowSampleRewards() {
  screenTitle->SetText("Debug Mode");
  ShowNotoriety(1215, 15);
  ShowEntry(10000, 0);
  // Applies the real reward rules to the made-up report, so that the amounts fit the damage and
  // time on the screen.
  const data::RewardRules rules(data::ShopCatalogue::GameConfigs());
  const auto battleScore = rules.CalculateScore(_report.seconds, _report.total);
  ShowRewards(rules.CalculateCoins(battleScore), rules.CalculateCredits(_report.total));
}

constexpr const char* Minus = "\u2212";

// Shows the amount, or hides the text and the picture beside it if the amount is 0.
static void ShowMoney(ui::Text& text, const char* sign, int amount) {
  text.SetText(sign + texts::GroupDigits(amount));
  text.GameObject().Parent()->SetActive(amount > 0);
}

// Fills in the texts and remembers the amounts. The panel around them stays hidden until
// RevealRewards decides whether to show it.
void DestructionSceneGod::ShowRewards(int coinsToAward, int creditsToAward) {
  _coinsToAward = coinsToAward;
  _creditsToAward = creditsToAward;
  ShowMoney(*coins, "+", coinsToAward);
  ShowMoney(*credits, "+", creditsToAward);
}

void DestructionSceneGod::ShowEntry(int coinsPaid, int creditsPaid) {
  ShowMoney(*entryCoins, Minus, coinsPaid);
  ShowMoney(*entryCredits, Minus, creditsPaid);
  // One currency is enough. A fee of 10000 coins and 0 credits shows the entry with its coins,
  // while ShowMoney hides the credits.
  const bool hasPaid = coinsPaid > 0 || creditsPaid > 0;
  entry->SetActive(hasPaid);
  for (SceneObject* const use : uses) use->SetActive(!hasPaid);  // the entry fee takes their place
}

void DestructionSceneGod::ShowNotoriety(int64_t value, int64_t gained) {
  const char* const sign = gained > 0 ? "+" : Minus;
  notoriety->GameObject().Parent()->SetActive(true);
  notoriety->SetText(texts::GroupDigits(value));
  // The sign is added separately, so the number itself must be positive: -15 is shown as a minus
  // sign and 15. A change of 0 leaves the text empty.
  notorietyGained->SetText(gained == 0 ? "" : sign + texts::GroupDigits(std::abs(gained)));
  notorietyGained->SetColour(gained > 0 ? Colour::Bytes(0x8f, 0xd0, 0x8a) : ui::Bad);
}

// ---------------------------------------------------------------- counting up

static int64_t ShareOf(int64_t amount, float share) {
  // Calculates in double, because a float can't hold every whole number above 16777216. A share of
  // 1 thus gives back the full amount for any realistic score. Fractions are cut off: half of 1001
  // is 500.
  return static_cast<int64_t>(static_cast<double>(amount) * share);
}

// Numbers are paler until they have been counted up, so that nobody takes a 0 for the result.
constexpr Colour ResultColour = ui::Cream;

Task<> DestructionSceneGod::AnimateScreen() {
  co_await GetScene().Seconds(*this, 1);
  co_await CountDamage();
  battleTime->SetColour(ResultColour);
  co_await Count(timeStep, [this](float share) { battleTime->SetText(FormatTime(_report.seconds * share)); });
  score->SetColour(ResultColour);
  score->GameObject().Parent()->SetActive(true);  // a name without a number would look like a fault
  // The score is calculated once, when the lambda is created, and not on every frame.
  co_await Count(timeStep, [this, battleScore = CalculateBattleScore()](float share) {
    score->SetText(texts::GroupDigits(ShareOf(battleScore, share)));
  });

  // From here on only the lifetime score is still counting, so there is little left to skip.
  skipButton->SetActive(false);
  RevealRewards();

  constexpr float nextButtonDelayInS = 0.5f;  // so that a double press doesn't skip the rewards
  GetScene().Defer(*this, nextButtonDelayInS, [this] { nextButton->SetActive(true); });

  allTimeDamage->SetColour(ResultColour);
  const int64_t scoreBefore = _report.lifetimeScore - _lifetimeGain;
  co_await Count(timeStep, [this, scoreBefore](float share) {
    // Runs while the delay for the next button is still passing. The last step shows the score
    // before the battle plus the whole gain.
    allTimeDamage->SetText(ui::FormatCost(scoreBefore + ShareOf(_lifetimeGain, share)));
  });
}

// Reveals the cards one after another, while the total damage and the player's rank rise.
Task<> DestructionSceneGod::CountDamage() {
  // The sum of the cards already shown, from which the next card continues. With values of 300 and
  // 200, the second card takes the total from 300 to 500.
  int64_t counted = 0;
  for (size_t i = 0; i < cards.size(); ++i) {
    const int64_t value = _report.values[i];
    cards[i]->GameObject().SetActive(true);
    // Cards without any value, and those that follow a skip, make no sound.
    if (!_isSkipped && value > 0) PlaySound(data::SoundKeys::UI::Counting);
    co_await Count(timeStep, [this, counted, value](float share) {
      damageCaused->SetText(ui::FormatCost(counted + ShareOf(value, share)));
    });
    counted += value;
    // If the match doesn't count, the gain is 0, and the rank and its bar stay as they are.
    if (_lifetimeGain > 0) co_await AdvanceRank(value);
  }
}

int64_t DestructionSceneGod::CalculateBattleScore() const {
  constexpr float minMatchTimeInS = 60;  // without it, an opponent who gives up at once would bring a record score
  const data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  const data::RewardRules rules(application.GetDataProvider().GetGameModel().GameConfigs);
  // Only matches have this lower limit. A match of 20 seconds is scored as if it had lasted 60,
  // while any other battle of 20 seconds is scored with its real time.
  const float scoredTime = _isMatch ? std::max(minMatchTimeInS, _report.seconds) : _report.seconds;
  return rules.CalculateScore(scoredTime, _report.total);
}

// Shows the reward and the entry fee, or why there is no reward.
void DestructionSceneGod::RevealRewards() {
  // ShowEntry leaves the entry active if a fee was paid, so a player who won nothing still sees
  // what the match cost.
  const bool hasRewards = _coinsToAward > 0 || _creditsToAward > 0 || entry->IsActive();
  // A reason for not being paid takes precedence: the panel stays hidden even if there are amounts
  // or a fee.
  rewards->SetActive(hasRewards && !_whyUnpaid);
  if (!_whyUnpaid) return;
  unpaid->SetText(texts::Find(std::string("ScreensScene/UI/DestructionScene/") + _whyUnpaid));
  unpaid->GameObject().Parent()->SetActive(true);
}

// Calls show with a rising share, once per frame, and finally with exactly 1, whatever the frame
// rate. With 1 second and frames of 0.4 seconds, the shares are 0, 0.4, 0.8 and 1. After a skip it
// only shows 1, without waiting for a frame.
Task<> DestructionSceneGod::Count(float seconds, std::function<void(float)> show) {
  float passed = 0;
  while (!_isSkipped && passed < seconds) {
    show(passed / seconds);
    co_await GetScene().NextFrame(*this);
    passed += GetScene().GetClock().DeltaTime();
  }
  show(1);
}

// Ranks are numbered from 0, so with 10 ranks the highest is 9.
static bool IsHighest(int rank) { return rank == ui::DestructionRanker::NumOfRanks() - 1; }

// Counts the lifetime score up by this amount, and stops for a moment at each new rank.
Task<> DestructionSceneGod::AdvanceRank(int64_t amount) {
  // Example: at 900, with the next ranks at 1000 and 2500, an amount of 300 gives a target of
  // 1200. The first round counts to 1000 and promotes the player; the second counts from 1000 to
  // 1200 and ends the loop.
  const int64_t target = _xp + amount;
  while (!IsHighest(_rank) && _xp < target) {
    // Copied, because SetXP changes _xp on every frame of the count.
    const int64_t from = _xp;
    const int64_t nextRankAt = ui::DestructionRanker::CalculateLevelXP(_rank);
    const int64_t to = std::min(target, nextRankAt);
    const float countingTimeInS = timeStep / 2;  // less than for other numbers, because there may be several ranks
    co_await Count(countingTimeInS, [this, from, to](float share) { SetXP(from + ShareOf(to - from, share)); });
    // RankUp must raise _rank here, or the next round would find the same threshold again and make
    // no progress. Reaching the threshold exactly is enough for a promotion.
    if (to == nextRankAt) co_await RankUp();
  }
  SetXP(target);  // at the highest rank, the loop above doesn't run
}

// Must not be called at the highest rank, because it shows _rank + 1; AdvanceRank sees to that. A
// skip doesn't shorten the pause, so each promotion stays visible for modalPeriod.
Task<> DestructionSceneGod::RankUp() {
  oldRank->Show(_rank);
  newRank->Show(_rank + 1);
  rankUpMessage->SetText(texts::Find("ScreensScene/UI/DestructionScene/RankUp" + std::to_string(_rank + 1)));
  rankUpPanel->SetActive(true);
  PlaySound(data::SoundKeys::UI::Promotion);
  co_await GetScene().Seconds(*this, modalPeriod);

  rankUpPanel->SetActive(false);
  // Raised only after the panel has closed, so the badge keeps the old rank while the panel is
  // open.
  ++_rank;
  ShowRank();
  SetXP(_xp);  // the bar now shows the progress to the next rank
}

void DestructionSceneGod::ShowRank() {
  rankBadge->Show(_rank);
  rankNumber->SetText(FormatRankNumber(_rank));
}

// The bar shows the lifetime score as a fraction of the score that the next rank requires, as in the profile.
void DestructionSceneGod::SetXP(int64_t xp) {
  using ui::DestructionRanker;
  _xp = xp;
  const int64_t end = DestructionRanker::CalculateLevelXP(_rank);
  const bool isHighest = IsHighest(_rank);
  // A score of 750 with the next rank at 1000 fills the bar to 0.75. At the highest rank there is
  // no next threshold to divide by, so the bar is full and only the score is shown.
  rankBar->SetValue(isHighest ? 1 : static_cast<float>(static_cast<double>(xp) / static_cast<double>(end)));
  xpNumbers->SetText(isHighest ? texts::GroupDigits(xp) : texts::GroupDigits(xp) + " / " + texts::GroupDigits(end));
}

void DestructionSceneGod::ShowFrame(float) {
  const IInput& input = InputWF::Instance();
  // Reacts when a key is released. The keys leave the scene at any time, even before the next
  // button has appeared.
  if (input.GetKeyUp(keys::Escape) || input.GetKeyUp(keys::Space) || input.GetKeyUp(keys::Return)) Done();
}

// The music plays on into the next scene.
void DestructionSceneGod::Done() { ISceneNavigator::Current().GoToScene("ScreensScene", /*stopMusic=*/false); }

// Doesn't stop the animation: a running Count notices the flag on its next frame, and later ones
// finish at once. The cards are revealed here because CountDamage may still be held up by
// promotions before it reaches them.
void DestructionSceneGod::SkipAnim() {
  skipButton->SetActive(false);
  _isSkipped = true;
  for (DestructionCard* card : cards) card->GameObject().SetActive(true);
}

void DestructionSceneGod::OnQuit() {
  // A made-up battle must not cause the player's data to be saved and reported.
  if (_isBattleKnown) data::ApplicationModelProvider::ApplicationModel().GetDataProvider().SaveAndReport();
}

}  // namespace warfleet::scenes
