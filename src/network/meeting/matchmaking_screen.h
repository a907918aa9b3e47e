// The screen from the start of a search until the battle is ready. It shows the player, the progress of the search, and
// then the opponent. It replaces the loading screen, and stays while the scenes beneath it change.
#pragma once

#include "data/content/game_kinds.h"
#include "engine/objects/scene_object.h"
#include "network/meeting/connection_manager.h"

namespace warfleet::ui {
class DestructionRanker;
class Image;
class ObjectView;
class Text;
}  // namespace warfleet::ui

namespace warfleet::network {

class ClientWarfleetLoadingScreen;

// A player with rank, cruiser and captain.
class PlayerCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // `isMine` says which player is the local one, because both may have the same name.
  void Show(const ConnectionPayload& player, battle::Faction side, bool isMine);
  void Rejoice();

 private:
  ui::Text* playerName = nullptr;
  ui::DestructionRanker* rank = nullptr;
  ui::Text* cruiserName = nullptr;
  ui::ObjectView* cruiser = nullptr;
  ui::Image* captain = nullptr;
  SceneObject* you = nullptr;
};

enum class MMStatus {
  FindingLobby,
  JoinLobby,
  CreatingLobby,
  Connecting,
  LoadingAssets,
  LookingVictim,
  NoAnswer,
  WaitingForHost,  // in a direct match; the status shows the host's address
  WatersTaken,     // the host, or every server, is busy with another match
  OtherVersions,   // players are waiting, but with another version
  OlderVersions,   // ... with an older version
  NewerVersions,   // ... with a newer version
};

class MatchmakingScreenController final : public Component {
 public:
  static MatchmakingScreenController* Instance();

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;
  void OnRemoved() override;

  void SetMMStatus(MMStatus status, const std::string& address = {});
  void ShowOtherArena(data::Map map);  // another player is searching in that arena, not in this one
  void SetConnectionQuality(std::optional<int> latencyInMs);  // nullopt: not measured yet
  void ShowBadInternetMessageBox();
  void ConnectionFailed(const std::exception_ptr& reason);

  // Ways to leave the search. They do nothing once an opponent is found.
  void Flee();
  void FightComputer();

  // Returns whether the opponent has been shown for long enough.
  static bool HasIntroducedOpponent();

 private:
  void ShowSearch();
  void ShowStatus(const std::string& words);
  void ShowArena(data::Map map);
  void OnStateChanged(ConnectionManager::State state);
  void FoundCompetitor();
  void ShowPlayers(const MatchRecord& record);
  void LoadBattleSoon();
  void LoseCompetitor(bool hasLeft);  // before the battle has begun
  void FailedMatchmaking(GameMode next = GameMode::PvP_1VS1);

  ui::Image* sky = nullptr;
  PlayerCard *leftCard = nullptr, *rightCard = nullptr;
  ui::Text *title = nullptr, *heading = nullptr, *statusText = nullptr;
  ui::Text *costCoins = nullptr, *costCredits = nullptr, *prizeCoins = nullptr, *prizeCredits = nullptr;
  ClientWarfleetLoadingScreen* loading = nullptr;
  SceneObject *searching = nullptr, *buttons = nullptr, *versus = nullptr, *badInternet = nullptr;
  std::vector<SceneObject*> qualities;  // icons for the connection: dead, low, medium, high
  std::optional<double> _foundAt;       // when the opponent was found
  std::string _status;
  std::optional<double> _noticeUntil;  // until then, a short notice replaces _status
  bool _isOver = false;
};

}  // namespace warfleet::network
