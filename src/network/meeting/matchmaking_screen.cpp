/*
 * Drives what the player sees from the start of a search for an opponent until the battle loads.
 * Signals from ConnectionManager move it between searching and opponent found, and `_foundAt`
 * tells which one holds, as it has a value only while an opponent is known. Finding one fills both
 * player cards, starts the loading bar and loads the battle scene shortly afterwards, while losing
 * one restores the search. Status words pass through ShowStatus(), which holds them back while a
 * short notice is up. Fleeing, fighting the computer and a failed connection all end in
 * FailedMatchmaking(), which acts only once.
 */
#include "network/meeting/matchmaking_screen.h"

#include "battle/hulls/bodykits.h"
#include "battle/scene/music.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "data/model/settings.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "network/match/stakes.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/client_loading_screen.h"
#include "network/meeting/connection_status.h"
#include "scenes/loading_screen.h"
#include "screens/trash_screen.h"
#include "ui/destruction_ranker.h"
#include "ui/figure.h"

namespace warfleet::network {

static const RegisterComponents<PlayerCard, MatchmakingScreenController> registered;
// Set in OnCreated() and cleared in OnRemoved(), so it is null while no screen exists, and callers
// of Instance() have to check for that.
static MatchmakingScreenController* s_instance = nullptr;

static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }

// ---------------------------------------------------------------- a player

void PlayerCard::AddFields(Fields& fields) {
  fields.Add("playerName", playerName).Child("Plate/Name");
  fields.Add("rank", rank).Child("Plate/Rank");
  fields.Add("cruiserName", cruiserName).Child("Plate/CruiserName");
  fields.Add("cruiser", cruiser).Child("Cruiser");
  fields.Add("captain", captain).Child("Captain/Portrait");
  fields.Add("you", you).Child("Plate/You");
}

void PlayerCard::Show(const ConnectionPayload& player, battle::Faction side, bool isMine) {
  constexpr int noBodykit = -1;
  you->SetActive(isMine);
  playerName->SetText(data::DisplayName(player.playerName));
  rank->DisplayRank(player.playerScore);

  const std::string& hull = player.playerHullPrefabName;
  const battle::Bodykit* const bodykit = battle::FindBodykit(player.playerBodykit);
  // A bodykit counts only if it exists and belongs to this very hull. Otherwise the cruiser is
  // shown with -1 as its bodykit and named after the hull, so hull "X" gives the key
  // "Common/Cruisers/XName".
  const bool isWorn = bodykit && bodykit->cruiserType == hull;
  screens::ShowCruiser(*cruiser, hull, isWorn ? player.playerBodykit : noBodykit, side == battle::Faction::Reds);
  const std::string nameKey = isWorn ? bodykit->nameKey : "Cruisers/" + hull + "Name";
  cruiserName->SetText(texts::Find("Common/" + nameKey));
  captain->SetSprite(ui::PortraitOf(player.playerCaptainPrefabName));
}

void PlayerCard::Rejoice() { captain->GameObject().Get<ui::Figure>().Happy(); }

// ---------------------------------------------------------------- the search

MatchmakingScreenController* MatchmakingScreenController::Instance() { return s_instance; }

void MatchmakingScreenController::AddFields(Fields& fields) {
  fields.Add("sky", sky).Child("Sky");
  fields.Add("leftCard", leftCard).Child("LeftCard");
  fields.Add("rightCard", rightCard).Child("RightCard");
  fields.Add("title", title).Child("Title/Label");
  fields.Add("heading", heading).Child("Words/Heading");
  fields.Add("statusText", statusText).Child("Words/Status");
  fields.Add("costCoins", costCoins).Child("Words/Stakes/Cost/Coins/Number");
  fields.Add("costCredits", costCredits).Child("Words/Stakes/Cost/Credits/Number");
  fields.Add("prizeCoins", prizeCoins).Child("Words/Stakes/Prize/Coins/Number");
  fields.Add("prizeCredits", prizeCredits).Child("Words/Stakes/Prize/Credits/Number");
  fields.Add("loading", loading).Child("Loading");
  fields.Add("searching", searching).Child("Searching");
  fields.Add("buttons", buttons).Child("Buttons");
  fields.Add("versus", versus).Child("Versus");
  fields.Add("badInternet", badInternet).Child("BadInternet");
  fields.Add("qualities", qualities);
  fields.Operation("Flee", [this] { Flee(); });
  fields.Operation("FightComputer", [this] { FightComputer(); });
}

void MatchmakingScreenController::OnCreated() { s_instance = this; }

static const char* RejectionKey(OtherVersion version) {
  switch (version) {
    case OtherVersion::Older: return "Common/OlderVersionCame";
    case OtherVersion::Newer: return "Common/NewerVersionCame";
    case OtherVersion::Unknown: break;
  }
  return "Common/OtherVersionCame";
}

void MatchmakingScreenController::OnStart() {
  Scenes::Current().Keep(GameObject());
  scenes::SetCurtain(GameObject());  // this screen covers the next scene until that is ready
  // The player may have pressed Escape while the scene was still loading and couldn't be left.
  if (_isOver) return ISceneNavigator::Current().GoToScene("ScreensScene", /*stopMusic=*/true);
  ShowSearch();
  SetConnectionQuality(std::nullopt);

  ConnectionManager& connection = *ConnectionManager::Instance();
  Listen(connection.StateChanged(), [this](ConnectionManager::State state) { OnStateChanged(state); });
  Listen(connection.OpponentFound(), [this] { FoundCompetitor(); });
  Listen(connection.OpponentLost(), [this](bool hasLeft) { LoseCompetitor(hasLeft); });
  Listen(connection.CheaperArenaRejected(), [this](data::Map map) { ShowOtherArena(map); });
  Listen(connection.OtherVersionRejected(),
         [this](OtherVersion version) { ShowStatus(texts::Find(RejectionKey(version))); });
}

// Ends the search, because the battle has begun or an error leads back to the menus.
void MatchmakingScreenController::OnRemoved() {
  // If a newer screen has already taken over s_instance, this one must neither clear the pointer
  // nor remove the search, which may now belong to the newer screen.
  if (s_instance != this) return;
  s_instance = nullptr;
  if (SceneObject* const search = Scenes::Current().FindObject("PvPBootManager")) search->Remove();
}

// Runs at the start and again after an opponent is lost. It therefore puts back the player's own
// arena and card, which the host's arena and the match's Blues player may have replaced.
void MatchmakingScreenController::ShowSearch() {
  const data::GameModel& game = Data().GetGameModel();
  ShowArena(data::ArenaAt(game.GameMap));
  heading->SetText(texts::Find("Common/LookingForOpponents"));
  leftCard->Show(ConnectionPayload::OfThisDevice(game.PlayerName), battle::Faction::Blues, true);
  SetMMStatus(ConnectionManager::Instance()->IsHost() ? MMStatus::LookingVictim : MMStatus::FindingLobby);
  battle::MusicPlayer::Current().PlayTrashMusic();
}

void MatchmakingScreenController::ShowArena(data::Map map) {
  sky->SetSprite(MaterialFetcher().GetMaterialAsync(Data().GetPvPLevel(map).SkyMaterialName));
  title->SetText(texts::Find("ScreensScene/" + data::ArenaNameKey(map)));

  const data::Arena* const arena = FindArena(Data().GetGameModel(), map);
  const data::Arena stakes = arena ? *arena : data::Arena();
  // Fills one row, the cost or the prize, and hides what is zero. With 0 coins and 50 credits only
  // the coins part disappears; with 0 and 0 the whole row does, because the parent of the part is
  // the row itself.
  const auto show = [](ui::Text& coins, int numOfCoins, ui::Text& credits, int numOfCredits) {
    coins.SetText(texts::GroupDigits(numOfCoins));
    credits.SetText(texts::GroupDigits(numOfCredits));
    SceneObject* const coinsPart = coins.GameObject().Parent();
    coinsPart->SetActive(numOfCoins > 0);
    credits.GameObject().Parent()->SetActive(numOfCredits > 0);
    coinsPart->Parent()->SetActive(numOfCoins > 0 || numOfCredits > 0);
  };
  show(*costCoins, stakes.costcoins, *costCredits, stakes.costcredits);
  show(*prizeCoins, stakes.prizecoins, *prizeCredits, stakes.prizecredits);
}

static const char* KeyOf(MMStatus status) {
  switch (status) {
    case MMStatus::FindingLobby: return "Common/FindingLobby";
    case MMStatus::JoinLobby: return "Common/JoiningLobby";
    case MMStatus::CreatingLobby: return "Common/CreatingLobby";
    case MMStatus::Connecting: return "Common/Connecting";
    case MMStatus::LoadingAssets: return "Common/LoadingAssets";
    case MMStatus::LookingVictim: return "Common/LookingVictim";
    case MMStatus::NoAnswer: return "Common/NoAnswer";
    case MMStatus::WaitingForHost: return "Common/WaitingForHost";
    case MMStatus::WatersTaken: return "Common/WatersTaken";
    case MMStatus::OlderVersions: return "Common/OlderVersions";
    case MMStatus::NewerVersions: return "Common/NewerVersions";
    case MMStatus::OtherVersions: break;
  }
  return "Common/Disconnected/IncompatibleBuildType";
}

void MatchmakingScreenController::SetMMStatus(MMStatus status, const std::string& address) {
  ShowStatus(texts::Fill(texts::Find(KeyOf(status)), {address}));
  // Without an answer, an earlier latency says nothing about the connection any more, so its icon
  // goes.
  if (status == MMStatus::NoAnswer) SetConnectionQuality(std::nullopt);
}

void MatchmakingScreenController::ShowOtherArena(data::Map map) {
  ShowStatus(texts::Fill(texts::Find("Common/OtherArena"), {texts::Find("ScreensScene/" + data::ArenaNameKey(map))}));
}

// Remembers the words in any case, but leaves the label alone during a notice. If a notice runs
// until second 15 and a status comes at second 12, ShowFrame() writes it on the first frame after
// 15.
void MatchmakingScreenController::ShowStatus(const std::string& words) {
  _status = words;
  if (!_noticeUntil) statusText->SetText(words);
}

// Returns the index of the icon for this latency; see MatchmakingScreenController::qualities.
static size_t QualityOf(int latencyInMs) {
  // The bounds are exclusive: 49 ms gives icon 3, 50 ms gives 2, 100 ms gives 1, and 150 ms or
  // more gives 0.
  if (latencyInMs < 50) return 3;
  if (latencyInMs < 100) return 2;
  return latencyInMs < 150 ? 1 : 0;
}

void MatchmakingScreenController::SetConnectionQuality(std::optional<int> latencyInMs) {
  for (size_t i = 0; i < qualities.size(); ++i) {
    const bool isShown = latencyInMs && i == QualityOf(*latencyInMs);
    qualities[i]->SetActive(isShown);
  }
}

void MatchmakingScreenController::OnStateChanged(ConnectionManager::State state) {
  using State = ConnectionManager::State;
  if (state == State::ClientConnecting || state == State::StartingHost) SetMMStatus(MMStatus::Connecting);
  if (state == State::Hosting) SetMMStatus(MMStatus::LookingVictim);
}

// ---------------------------------------------------------------- opponent found

void MatchmakingScreenController::FoundCompetitor() {
  ConnectionManager& connection = *ConnectionManager::Instance();
  const MatchRecord& record = *connection.Record();
  // From here on Flee() and FightComputer() do nothing, the loading bar advances, and this time
  // identifies the opponent in LoadBattleSoon().
  _foundAt = GetScene().GetClock().UnscaledTime();
  // Must come before SetMMStatus(). A notice about a previous opponent would otherwise keep the
  // new status off the label until it ran out.
  _noticeUntil.reset();
  log::Message("Opponent sighted: " + record.Of(battle::Opposite(record.mine)).playerName);

  ShowArena(record.map);  // the host's arena, which may differ from the player's choice
  heading->SetText(texts::Find("Common/FoundOpponent"));
  SetMMStatus(MMStatus::LoadingAssets);
  ShowPlayers(record);
  searching->SetActive(false);
  buttons->SetActive(false);

  connection.LockLobby();
  battle::MusicPlayer::Current().PlayVictoryMusic();
  LoadBattleSoon();
}

// Loading freezes the picture for a moment, so the opponent's cruiser must be drawn first.
void MatchmakingScreenController::LoadBattleSoon() {
  constexpr float delayInS = 0.1f;
  // The time works as a tag for the opponent. If one is found at 20.00, lost at 20.05 and another
  // found at 20.08, the first call at 20.10 sees a different time and does nothing, and the second
  // loads the battle at about 20.18.
  GetScene().DeferReal(*this, delayInS, [this, foundAt = _foundAt] {
    const bool isSameOpponent = _foundAt == foundAt;
    if (isSameOpponent && !_isOver) Scenes::Current().Load("PvPBattleScene");
  });
}

void MatchmakingScreenController::ShowPlayers(const MatchRecord& record) {
  rightCard->GameObject().SetActive(true);
  // The cards belong to factions, not to the local player: Blues are on the left and Reds on the
  // right. A local player on the Reds side therefore moves from the left card, used during the
  // search, to the right one.
  for (const battle::Faction side : {battle::Faction::Blues, battle::Faction::Reds}) {
    const bool isMine = record.mine == side;
    PlayerCard& card = side == battle::Faction::Blues ? *leftCard : *rightCard;
    card.Show(record.Of(side), side, isMine);
    if (isMine) card.Rejoice();
  }
  versus->SetActive(true);

  PersistentPlayerRuntimeCollection players;
  players.Add(record.host);
  players.Add(record.guest);
  loading->Begin(players, record.Of(record.mine).playerNetworkId);
}

// Shows the search again, which goes on by itself.
void MatchmakingScreenController::LoseCompetitor(bool hasLeft) {
  constexpr double noticeDurationInS = 5;
  // Emptying it also stops a battle load that is still pending in LoadBattleSoon().
  _foundAt.reset();
  for (SceneObject* const object : {&rightCard->GameObject(), versus, &loading->GameObject()}) object->SetActive(false);
  for (SceneObject* const object : {searching, buttons}) object->SetActive(true);
  ShowSearch();
  // Written straight to the label and after ShowSearch(), which has just put its own words there.
  // `_status` keeps those words, so they return when the notice ends.
  statusText->SetText(texts::Find(hasLeft ? "Common/EnemyLeftBefore" : "Common/Popups/ConnectionLost"));
  _noticeUntil = GetScene().GetClock().UnscaledTime() + noticeDurationInS;
}

// Shared by the loading bar and HasIntroducedOpponent(), so that the bar is full when the
// introduction counts as done.
static constexpr double IntroductionInS = 4;

bool MatchmakingScreenController::HasIntroducedOpponent() {
  if (!s_instance || !s_instance->_foundAt) return false;
  return Scenes::Current().GetClock().UnscaledTime() - *s_instance->_foundAt >= IntroductionInS;
}

void MatchmakingScreenController::ShowFrame(float) {
  const double now = GetScene().GetClock().UnscaledTime();
  if (_noticeUntil && now > *_noticeUntil) {
    _noticeUntil.reset();
    statusText->SetText(_status);
  }
  if (!_foundAt) return;
  // After 3 of the 4 seconds this is 0.75. The limit keeps it at 1 if the battle takes longer to
  // load.
  const double progress = std::min(1.0, (now - *_foundAt) / IntroductionInS);
  loading->SetProgress(static_cast<float>(progress));
}

// ---------------------------------------------------------------- leaving the search

void MatchmakingScreenController::Flee() {
  if (!_foundAt) FailedMatchmaking();
}

// Replaces the search with a battle against the computer, on a random level that the player has completed.
void MatchmakingScreenController::FightComputer() {
  // The check of `_isOver` keeps a second press from storing another battle and level when the
  // menus are already on their way.
  if (_foundAt || _isOver) return;
  data::GameModel& game = Data().GetGameModel();
  game.CoinBattle = data::CoinBattleModel{Data().GetSettingsManager().AIDifficulty(), game.PlayerLoadout->Hull};
  Data().SaveGame();

  // With 6 levels completed this is 5. With 0, 1 or 2 it is 1, so that the upper bound never falls
  // below the lower one.
  const int lastToRepeat = std::max(1, game.NumOfLevelsCompleted() - 1);  // not the level that was only just won
  data::ApplicationModelProvider::ApplicationModel().CoinBattleLevelNum = Random::Shared().Int(1, lastToRepeat);
  FailedMatchmaking(GameMode::CoinBattle);  // the menus open at this battle
}

void MatchmakingScreenController::ShowBadInternetMessageBox() { badInternet->SetActive(true); }

void MatchmakingScreenController::ConnectionFailed(const std::exception_ptr& reason) {
  if (_isOver) return;
  DisconnectReason cause;  // by default, the player is only told of a network error
  // Throwing the stored exception again is the way to tell its type. `reason` must not be null, as
  // std::rethrow_exception requires an exception.
  try {
    std::rethrow_exception(reason);
  } catch (const Disconnected& disconnected) {
    log::Warning(std::string("No match: ") + disconnected.what());
    cause = disconnected.reason;
  } catch (const std::exception& exception) {
    log::Exception(exception, "No match");
  }
  ISceneNavigator::Current().Tell(cause.Words());
  FailedMatchmaking();
}

// Ends the search. The menus open at the screen that belongs to `next`.
void MatchmakingScreenController::FailedMatchmaking(GameMode next) {
  // Sets the flag and tests its old value in one step, so a second call returns here, even if it
  // comes from within EndNetworkedPlay() below. OnStart() also reads the flag and repeats the
  // scene change if the screen was left before it started.
  if (std::exchange(_isOver, true)) return;
  data::ApplicationModelProvider::ApplicationModel().Mode = next;
  EndNetworkedPlay();
  ISceneNavigator::Current().GoToScene("ScreensScene", /*stopMusic=*/true);
}

}  // namespace warfleet::network
