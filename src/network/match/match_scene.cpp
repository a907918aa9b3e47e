#include "network/match/match_scene.h"

#include "battle/buildables/buildable.h"
#include "battle/combat/beams.h"
#include "battle/combat/projectiles.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/monitors.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/battle_view.h"
#include "battle/scene/game_end.h"
#include "battle/updaters.h"
#include "core/i_scene_navigator.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/online_start.h"
#include "data/model/rewards.h"
#include "data/model/settings.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scenes.h"
#include "engine/ui/texts.h"
#include "network/match/heckles.h"
#include "network/match/stakes.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/connection_manager.h"
#include "network/meeting/matchmaking.h"
#include "network/meeting/matchmaking_screen.h"

namespace warfleet::network {

using battle::Faction;
using battle::TargetType;

static const RegisterComponents<PvPBattleSceneGod> registered;

// Matches shorter than this don't count: they cost nothing, and change no rating except that of a player who leaves.
constexpr float CountsAfterInS = online::MatchCountsAfterInS;

MatchScore::MatchScore(battle::DestructionStatistics& left, Difficulty difficulty) : _left(left) {
  _right.Reset(difficulty, Faction::Reds);
}

void MatchScore::AddDeadBuildable(Faction side, TargetType type, int value) {
  _left.AddDeadBuildable(side, type, value);
  _right.AddDeadBuildable(side, type, value);
}

void MatchScore::AddPlayedTime(TargetType type, float seconds) {
  _left.AddPlayedTime(type, seconds);
  _right.AddPlayedTime(type, seconds);
}

template <class T>
static std::vector<T*> AllIn(const Scene& scene) {
  std::vector<T*> all;
  for (const SceneObject* root : scene.Roots()) {
    for (T* found : root->FindAllBelow<T>()) {
      if (found->GameObject().IsActiveInScene()) all.push_back(found);
    }
  }
  return all;
}

// Ends all projectiles and beams on a guest's device, which no longer receives the host's messages that would end them.
static void EndOrphanedShots(const Scene& scene) {
  if (scene.Simulates()) return;
  for (battle::ProjectileController* shot : AllIn<battle::ProjectileController>(scene)) {
    const bool waitsInItsSilo = shot->GameObject().Get<Rigidbody>().velocity == Vector2{};
    shot->ApplyFlightEnded(waitsInItsSilo ? battle::FlightEnd::Removed : battle::FlightEnd::Detonated);
  }
  for (battle::LaserEmitter* laser : AllIn<battle::LaserEmitter>(scene)) laser->StopLaser();
}

static void EndFleet(const Scene& scene, Faction side) {
  for (battle::Buildable* buildable : AllIn<battle::Buildable>(scene)) {
    if (buildable->GetFaction() != side || buildable->IsDestroyed()) continue;
    buildable->ApplyDroneConsumer(std::nullopt);
    buildable->ApplyHealth(0);
    buildable->ApplyDestroyed();
  }
}

// Returns the score for an abandoned cruiser, which can't be based on damage, because the cruiser may have taken none.
// The numbers are a matter of game design, like prices. A hull that isn't listed scores its maximum health.
static int WorthOfAbandoned(const battle::Cruiser& cruiser) {
  static const std::map<std::string, int> worth{
      {"BlackRig", 5800},   {"Bullshark", 4000}, {"Eagle", 2400},     {"Flea", 4000},       {"Goatherd", 5700},
      {"Hammerhead", 3900}, {"Longbow", 5000},   {"Megalodon", 5000}, {"Microlodon", 1500}, {"Pistol", 2200},
      {"Raptor", 1500},     {"Rickshaw", 1500},  {"Rockjaw", 3600},   {"Shepherd", 4000},   {"TasDevil", 6800},
      {"Trident", 3500},    {"Yeti", 8000}};
  const battle::SideSetup& side = cruiser.FactoryProvider().Context().rules.Of(cruiser.GetFaction());
  const auto found = worth.find(side.hull.PrefabName());
  return found == worth.end() ? static_cast<int>(cruiser.MaxHealth()) : found->second;
}

static constexpr int MaxMultiplier = 2;  // of the hardest difficulty, which doubles the value of everything destroyed

void MatchScore::Fleet::Start(const battle::IBuildable& begun) {
  // The drones' last step of work may exceed the cost, especially on a slow device, where steps are long.
  constexpr float maxOvershoot = 0.5f;
  maxWorth += MaxMultiplier * static_cast<int64_t>(std::ceil(begun.CostInDroneS() * (1 + maxOvershoot)));
}

void MatchScore::Fleet::Complete(const battle::IBuildable& finished) {
  completed.emplace_back(finished.GetTargetType(), static_cast<int>(finished.CostInDroneS()));
}

void MatchScore::Watch(battle::Battle& battle) {
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    battle::Cruiser& cruiser = battle.Of(side);
    Fleet& fleet = _fleets[static_cast<int>(side)];
    const auto worthIfSunk = static_cast<int64_t>(std::ceil(cruiser.MaxHealth()));
    const int64_t worthIfAbandoned = WorthOfAbandoned(cruiser);
    fleet.maxWorth = MaxMultiplier * std::max(worthIfSunk, worthIfAbandoned);

    const battle::ICruiserBuildingMonitor& buildings = cruiser.BuildingMonitor();
    Listen(buildings.BuildingStarted(), [&fleet](const auto& args) { fleet.Start(args.StartedBuilding); });
    Listen(buildings.BuildingCompleted(), [&fleet](const auto& args) { fleet.Complete(args.CompletedBuilding); });
    const battle::ICruiserUnitMonitor& units = cruiser.UnitMonitor();
    Listen(units.UnitStarted(), [&fleet](const auto& args) { fleet.Start(args.StartedUnit); });
    Listen(units.UnitCompleted(), [&fleet](const auto& args) { fleet.Complete(args.CompletedUnit); });
  }
}

void MatchScore::SinkAbandoned(battle::Cruiser& cruiser) {
  CreditAbandoned(cruiser);
  Scene& scene = cruiser.GameObject().GetScene();
  scene.GetClock().SetTimeScale(1);  // the lost connection may have stopped the clock
  if (scene.Simulates()) return cruiser.Destroy();

  // A guest doesn't simulate the battle, so it has to apply everything that a sinking cruiser causes.
  cruiser.ApplyHealth(0);
  cruiser.ApplyDestroyed();
  EndOrphanedShots(scene);
  EndFleet(scene, cruiser.GetFaction());
  scene.Defer(scene, battle::VictorsFleetStaysForS,
              [&scene, victor = battle::Opposite(cruiser.GetFaction())] { EndFleet(scene, victor); });
}

// Returns the statistics in which this side's losses count, which are the opponent's. On the right player's device,
// both _left and _right belong to that player.
std::vector<battle::DestructionStatistics*> MatchScore::LedgersOfLosses(Faction loser) {
  std::vector<battle::DestructionStatistics*> ledgers;
  for (battle::DestructionStatistics* const ledger : {&_left, &_right}) {
    if (ledger->LocalSide() != loser) ledgers.push_back(ledger);
  }
  return ledgers;
}

static void ClearLosses(battle::DestructionStatistics& ledger) {
  for (const TargetType type : {TargetType::Aircraft, TargetType::Ships, TargetType::Buildings}) ledger.Set(type, 0, 0);
}

// Counts everything that the side has ever completed as lost. That includes earlier losses, so the count restarts from
// zero.
void MatchScore::CreditAbandoned(const battle::Cruiser& cruiser) {
  const Faction loser = cruiser.GetFaction();
  const std::vector<battle::DestructionStatistics*> ledgers = LedgersOfLosses(loser);
  for (battle::DestructionStatistics* const ledger : ledgers) ClearLosses(*ledger);
  for (const auto& [type, worth] : _fleets[static_cast<int>(loser)].completed) AddDeadBuildable(loser, type, worth);

  EndCount(loser);
  // The cruiser's worth is set directly, because the count would multiply it by the difficulty.
  const int worth = WorthOfAbandoned(cruiser);
  for (battle::DestructionStatistics* const ledger : ledgers) ledger->Set(TargetType::Cruiser, 1, worth);
}

MatchCompletionHandler::MatchCompletionHandler(data::ApplicationModel& application, MatchRecord record, Faction side,
                                               const Match& match)
    : _application(application), _record(std::move(record)), _side(side), _match(match) {}

static void Spend(data::Wallet& wallet, int coins, int credits) { wallet.EarnAndSave(-coins, -credits); }

void MatchCompletionHandler::PayArena() {
  if (IsDecided() || _hasPaidArena) return;
  _hasPaidArena = true;
  const data::DataProvider& data = _application.GetDataProvider();
  const data::Arena* const arena = FindArena(data.GetGameModel(), _record.map);
  if (!arena) return;
  // A player who can no longer afford the fee pays what is left.
  const auto affordable = [&data](data::Currency currency, int cost) {
    return static_cast<int>(std::clamp<int64_t>(data.GetWallet().Balance(currency), 0, std::max(0, cost)));
  };
  _paidCoins = affordable(data::Currency::Coins, arena->costcoins);
  _paidCredits = affordable(data::Currency::Credits, arena->costcredits);
  Spend(data.GetWallet(), _paidCoins, _paidCredits);
}

float MatchCompletionHandler::RatingAfter(float rating, bool wasVictory) const {
  return rating + online::RatingChange(_record.Of(_side).playerRating, _record.Of(battle::Opposite(_side)).playerRating,
                                       wasVictory);
}

// Returns the player's leaderboard points after the match, or nullopt if the match doesn't count there, for example
// because it was played without the service. The points are based on the rating from the service, not on notoriety,
// which counts all matches.
std::optional<float> MatchCompletionHandler::PointsAfter(bool wasVictory) const {
  if (Preferences::Current().Int("SETNAME") == 0 || DirectMatch::FromCommandLine()) return std::nullopt;
  return RatingAfter(_record.Of(_side).playerRating, wasVictory);
}

float MatchCompletionHandler::Notoriety() const {
  return _application.GetDataProvider().GetGameModel().BattleWinScore();
}

void MatchCompletionHandler::Begin() {
  if (!IsDecided()) data::OnlineStart::SaveStake(RatingAfter(Notoriety(), false), PointsAfter(false));
}

// Changes the rating at once, so that players can't escape a defeat by closing the game.
void MatchCompletionHandler::Decide(bool wasVictory, int64_t, const data::Downfall& downfall) {
  if (IsDecided()) return;
  _wasVictory = wasVictory;
  _notorietyBefore = static_cast<int64_t>(Notoriety());

  const bool hasFled = downfall.kind == data::Downfall::Fled;
  if (Counts(hasFled)) ChangeRating(wasVictory);
  data::OnlineStart::ReleaseStake();
  _application.GetDataProvider().SaveGame();
  Settle();
}

// A short match only counts if it ended because this player left or their device was asleep.
bool MatchCompletionHandler::Counts(bool hasFled) const {
  if (_fault == Fault::Servers) return false;
  const bool wasLong = _match.SecondsPlayed() > CountsAfterInS;
  const bool isOwnFault = _match.HasBegun() && (hasFled || _fault == Fault::DeviceAsleep);
  return wasLong || isOwnFault;
}

// Changes the player's notoriety, which the game stores as the BattleWinScore, and the points on the leaderboard.
void MatchCompletionHandler::ChangeRating(bool wasVictory) {
  data::GameModel& game = _application.GetDataProvider().GetGameModel();
  game.SetBattleWinScore(RatingAfter(Notoriety(), wasVictory));

  const std::optional<float> points = PointsAfter(wasVictory);
  if (!points) return;
  const ConnectionManager* const connection = ConnectionManager::Instance();
  const std::string wonMatchId = wasVictory && connection ? connection->RelayedMatchId() : "";
  _application.Online().SendPoints(*points, wonMatchId);
}

// Losing the connection lowers the rating. Otherwise, players could avoid a defeat by pulling the cable. The only
// exception is when an operators' server ends, because no player can cause that.
void MatchCompletionHandler::CutOff(Fault fault) {
  _wasCutOff = !IsDecided();
  if (_wasCutOff) _fault = fault;
  Decide(false, 0, {});
}

void MatchCompletionHandler::Quit() {
  if (_match.HasBegun()) Decide(false, 0, {data::Downfall::Fled});
}

void MatchCompletionHandler::SettleOnceDecided() {
  _hasStatistics = true;
  Settle();
}

// Adds what the player has earned in a match that was played to the end, and updates the player's records.
static void AddEarnings(data::ApplicationModel::MatchReward& reward, data::GameModel& game, data::Map map) {
  const battle::DestructionStatistics& mine = battle::DestructionStatistics::Last();
  const int64_t total = mine.TotalScore();
  game.LifetimeDestructionScore += total;
  game.BestDestructionScore = std::max(game.BestDestructionScore, total);

  const data::RewardRules rules(game.GameConfigs);
  const float seconds = mine.Of(TargetType::PlayedTime).GetPlayedTime();
  reward.coins = rules.CalculateCoins(rules.CalculateScore(seconds, total));
  reward.credits = rules.CalculateCredits(total);

  const data::Arena* const arena = FindArena(game, map);
  const bool hasSunkCruiser = mine.Of(TargetType::Cruiser).GetTotalDestroyed() > 0;
  if (arena && reward.wasVictory && hasSunkCruiser) {
    reward.coins += arena->prizecoins;
    reward.credits += arena->prizecredits;
  }
}

// Returns how the match has ended, without the earnings. After a short or interrupted match, the player gets the entry
// fee back, unless the player's own device was asleep.
data::ApplicationModel::MatchReward MatchCompletionHandler::Outcome() const {
  const float seconds = battle::DestructionStatistics::Last().Of(TargetType::PlayedTime).GetPlayedTime();
  data::ApplicationModel::MatchReward reward{*_wasVictory};
  reward.counts = seconds > CountsAfterInS && !_wasCutOff;
  reward.hasSlept = _fault == Fault::DeviceAsleep;
  reward.wasCutOff = _wasCutOff && !reward.hasSlept;  // players whose device slept are told that instead
  reward.notoriety = static_cast<int64_t>(Notoriety());
  reward.notorietyGained = reward.notoriety - _notorietyBefore;
  const bool isFeeRefunded = !reward.counts && !reward.hasSlept;
  reward.entryCoins = isFeeRefunded ? 0 : _paidCoins;
  reward.entryCredits = isFeeRefunded ? 0 : _paidCredits;
  return reward;
}

// Pays everything in one step, and only once.
void MatchCompletionHandler::Settle() {
  if (!_wasVictory || !_hasStatistics || _isSettled) return;
  _isSettled = true;
  const data::DataProvider& data = _application.GetDataProvider();
  data::ApplicationModel::MatchReward reward = Outcome();
  if (reward.counts) AddEarnings(reward, data.GetGameModel(), _record.map);
  _application.LastMatchReward = reward;

  const int refundedCoins = _paidCoins - reward.entryCoins;
  const int refundedCredits = _paidCredits - reward.entryCredits;
  data.GetWallet().EarnAndSave(reward.coins + refundedCoins, reward.credits + refundedCredits);
}

void MatchCompletionHandler::CompleteBattle(bool wasVictory, bool /*retryLevel*/, int64_t destructionScore) {
  if (_isCompleted) return;
  _isCompleted = true;
  const bool isLeaving = !IsDecided();  // through the menu, while both cruisers are afloat
  if (isLeaving) {
    Decide(wasVictory, destructionScore, {.kind = data::Downfall::Fled});
  } else {
    SettleOnceDecided();  // pays now if the host has left without sending the last statistics
  }
  _battleCompleted.Raise();
  _application.ShowPostBattleScreen = false;
  Scenes::Current().GetClock().SetTimeScale(1);
  ISceneNavigator::Current().GoToScene(isLeaving ? "ScreensScene" : "PvPDestructionScene", /*stopMusic=*/true);
}

void PvPBattleSceneGod::AddFields(Fields& fields) {
  fields.Add("view", _view).Child(".");
  fields.Add("match", _match).Child(".");
  fields.Add("heckles", _heckles);
}

Task<> PvPBattleSceneGod::Open() {
  ConnectionManager* const connection = ConnectionManager::Instance();
  if (!connection) {
    log::Error("There is no ConnectionManager. Start matches in PvPInitializeScene.");
    co_return;
  }
  if (!connection->Record()) co_return CallOff();  // the opponent has left while the scene was loading
  Listen(connection->OpponentLost(), [this](bool) { CallOff(); });
  try {
    co_await SetUp();
  } catch (...) {
    MatchmakingScreenController* const screen = MatchmakingScreenController::Instance();
    if (!screen) throw;  // no screen can show the error, but it will be logged
    screen->ConnectionFailed(std::current_exception());
  }
}

static battle::BattlePlace PlaceOf(const MatchRecord& record, Faction mine, const data::DataProvider& data) {
  const data::PvPLevel& level = data.GetPvPLevel(record.map);
  const ConnectionPayload& opponent = record.Of(battle::Opposite(mine));
  const auto captains = data::StaticPrefabKeys::CaptainExos::AllKeys();
  const auto captain = std::ranges::find(captains, opponent.playerCaptainPrefabName, &data::CaptainExoKey::PrefabName);
  return {.number = level.Num,
          .music = level.MusicKeys,
          .sky = level.SkyMaterialName,
          .captain = *captain,  // Accept() has checked that there is one
          .enemyName = data::DisplayName(opponent.playerName),
          .background = level.Num};  // each arena has its own coast
}

Task<> PvPBattleSceneGod::SetUp() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  _record = connection.Record().value();
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  PrepareApplication(application);

  // Both devices show the opponent for the same time, so that they begin together.
  while (!MatchmakingScreenController::HasIntroducedOpponent()) co_await GetScene().NextFrame(*this);
  connection.LeaveLobby();
  BeginMatch(application);
  ShowBattle(application.GetDataProvider());

  // The player can't give orders before both devices are ready.
  battle::ISwitchableUpdater& input = _match->GetBattle().Factories().UpdaterProvider().SwitchableUpdater();
  input.SetEnabled(false);
  while (!_match->HasBegun()) co_await GetScene().NextFrame(*this);
  _completion->Begin();
  ApplyEconomy();
  input.SetEnabled(true);
  ISceneNavigator::Current().SceneLoaded("PvPBootScene");  // the name by which the menus requested it
}

// Prepares the settings and statistics that outlive this scene, and the score that writes to the statistics.
void PvPBattleSceneGod::PrepareApplication(data::ApplicationModel& application) {
  const ISettingsManager& settings = application.GetDataProvider().GetSettingsManager();
  data::PrioritisedSoundKeys::SetSoundKeys(settings.AltDroneSounds(), /*isMatch=*/true);
  application.Mode = GameMode::PvP_1VS1;
  application.LastMatchReward.reset();

  const Difficulty difficulty = settings.AIDifficulty();
  const ConnectionPayload& opponent = _record->Of(battle::Opposite(_record->mine));
  battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  statistics.Reset(difficulty, _record->mine);
  statistics.enemyHull = opponent.playerHullPrefabName;
  statistics.enemyBodykit = opponent.playerBodykit;
  _score = std::make_unique<MatchScore>(statistics, difficulty);
}

static Match::Role RoleOf(const ConnectionManager& connection, Faction mine) {
  if (connection.IsHost()) return Match::Role::Host;
  return mine == Faction::Blues ? Match::Role::LeftGuest : Match::Role::Guest;
}

void PvPBattleSceneGod::BeginMatch(data::ApplicationModel& application) {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const Faction mine = _record->mine;
  battle::BattleSetup setup{
      .rules = _record->Rules(), .localSide = mine, .preloadsAssets = true, .score = _score.get()};
  _view->Prepare(setup, application.GetDataProvider().GetSettingsManager());
  std::unique_ptr<Link> link = connection.TakeLink();
  if (!link) throw Disconnected({}, "the opponent has left");

  ListenToMatch();
  _match->Begin(std::move(link), RoleOf(connection, mine), setup);
  _completion = std::make_unique<MatchCompletionHandler>(application, *_record, mine, *_match);
  OpenTunnel();
}

void PvPBattleSceneGod::OpenTunnel() {
  const MatchTunnel::Listeners listeners{
      .heckled = [this](int heckle, Faction speaker) { _heckles->Hear(heckle, speaker); },
      .statisticsReady = [this] { _completion->SettleOnceDecided(); },
      .opponentHasLeft = [this] { OnToldOpponentLeft(); }};
  _tunnel = &_match->Add<MatchTunnel>(*_match, *_score, listeners);
}

// Ignores the message unless it comes from a server. Otherwise the opponent has sent it, so they can't have left.
void PvPBattleSceneGod::OnToldOpponentLeft() {
  if (_record->IsOnServer()) ISceneNavigator::Current().Tell(texts::Find("Common/EnemyLeft"));
}

void PvPBattleSceneGod::ListenToMatch() {
  Listen(_match->Ended(), [this](const MatchEnd& end) { OnMatchEnded(end); });
  Listen(_match->Reconnecting(), [](int attempt) {
    // ReconnectMessage counts attempts from 0, and the highest number means that reconnecting has ended.
    const int currentAttempt = attempt == 0 ? Link::MaxAttempts : attempt - 1;
    ApplicationController::Instance()->Services().reconnects->Publish({currentAttempt, Link::MaxAttempts});
  });
  Listen(_match->OpponentSilent(), [] { ISceneNavigator::Current().Tell(texts::Find("Common/EnemySilent")); });
}

void PvPBattleSceneGod::ShowBattle(data::DataProvider& data) {
  _view->Show(_match->GetBattle(),
              {PlaceOf(*_record, _record->mine, data), data, *_completion,
               GetScene().Make<battle::DummyArtificialIntelligence>(), battle::DestructionStatistics::Last()});
  _heckles->Initialise(data, *_view, [this](int heckle) { _tunnel->SendHeckle(heckle); });
}

// Pays the arena's entry fee once the match has lasted long enough to count.
Task<> PvPBattleSceneGod::ApplyEconomy() {
  while (_match->SecondsPlayed() < CountsAfterInS) co_await GetScene().NextFrame(*this);
  _completion->PayArena();
}

// ---------------------------------------------------------------- the end of the match

// Returns whether the other end of the connection has caused the end of the match: the opponent or the match server.
static bool IsOtherEndToBlame(MatchEnd::Cause cause, const Match& match) {
  switch (cause) {
    case MatchEnd::Cause::OpponentLeft: return true;
    case MatchEnd::Cause::OpponentSilent:  // without a relay, this device's own connection may be the cause
      return ConnectionManager::Instance()->IsRelayed();
    // The versions were compared at the beginning. A device that sends invalid data after that is probably trying to
    // avoid a defeat.
    case MatchEnd::Cause::Misunderstood: return match.HasBegun();
    default: return false;
  }
}

void PvPBattleSceneGod::OnMatchEnded(const MatchEnd& end) {
  const bool hasPlayerLeft = end.cause == MatchEnd::Cause::Left;
  if (hasPlayerLeft || !_completion) return;

  if (_completion->IsDecided()) return EndOrphanedShots(GetScene());
  if (!_match->HasBegun()) return OnEndedBeforeBattle(end);
  OnEndedInBattle(end.cause);
}

void PvPBattleSceneGod::OnEndedInBattle(MatchEnd::Cause cause) {
  const bool isGuest = !GetScene().Simulates();
  if (isGuest) MatchScore::SetPlayedTime(_match->SecondsPlayed());  // the host no longer sends the time
  const bool isOpponentsFault = !_record->IsOnServer() && IsOtherEndToBlame(cause, *_match);
  log::Message(isOpponentsFault ? "Opponent Quit" : "No-fault Disconnect");
  if (!isOpponentsFault) return CutOff(cause);

  ISceneNavigator::Current().Tell(texts::Find("Common/EnemyLeft"));
  _score->SinkAbandoned(_match->GetBattle().Theirs());
  _completion->SettleOnceDecided();
}

void PvPBattleSceneGod::OnEndedBeforeBattle(const MatchEnd& end) {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const bool wasInvalidData = end.cause == MatchEnd::Cause::Misunderstood;
  if (wasInvalidData && !connection.IsRelayed()) {
    // Without a service, the search would only find the same opponent again.
    return MatchmakingScreenController::Instance()->ConnectionFailed(
        std::make_exception_ptr(Disconnected({ConnectStatus::IncompatibleBuildType}, end.reason)));
  }
  const bool mustAvoidOpponent = wasInvalidData || IsOtherEndToBlame(end.cause, *_match);
  connection.LoseOpponent(mustAvoidOpponent, end.reason);
}

// A device that was asleep counts as having left, provided that a server or relay knows who was still there.
static MatchCompletionHandler::Fault FaultFor(MatchEnd::Cause cause, bool isOnServer) {
  using Fault = MatchCompletionHandler::Fault;
  if (cause == MatchEnd::Cause::OpponentLeft && isOnServer) return Fault::Servers;
  if (cause != MatchEnd::Cause::Slept) return Fault::Unknown;
  const bool hasWitness = isOnServer || ConnectionManager::Instance()->IsRelayed();
  return hasWitness ? Fault::DeviceAsleep : Fault::Unknown;
}

// Ends a battle whose connection was lost without the opponent's fault.
void PvPBattleSceneGod::CutOff(MatchEnd::Cause cause) {
  constexpr float leavesAfterInS = 5;
  const MatchCompletionHandler::Fault fault = FaultFor(cause, _record->IsOnServer());
  const bool hasSlept = fault == MatchCompletionHandler::Fault::DeviceAsleep;
  ISceneNavigator::Current().Tell(texts::Find(hasSlept ? "Common/BattleWentOn" : "Common/BattleCutOff"));
  GetScene().GetClock().SetTimeScale(0);
  _completion->CutOff(fault);
  _completion->SettleOnceDecided();
  GetScene().DeferReal(*this, leavesAfterInS,
                       [this] { _completion->CompleteBattle(/*wasVictory=*/false, /*retryLevel=*/false); });
}

// An error in the game can also remove this scene, which doesn't count as leaving.
void PvPBattleSceneGod::OnRemoved() {
  data::OnlineStart::ReleaseStake();
  if (!_isCalledOff) EndNetworkedPlay();
}

void PvPBattleSceneGod::CallOff() {
  _isCalledOff = true;
  GetScene().GetClock().SetTimeScale(1);
  Scenes::Current().Unload(GetScene());
}

void PvPBattleSceneGod::OnQuit() {
  if (_completion) _completion->Quit();
}

}  // namespace warfleet::network
