// What the player sees from the moment he looks for an opponent until the battle stands: himself, how the search goes,
// and then whom he meets. It takes the loading screen's place, and stays while scenes change beneath it.
#pragma once

#include "data/content/game_kinds.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "network/meeting/connection_manager.h"

namespace warfleet::ui {
class DestructionRanker;
class Image;
class ObjectView;
class Slider;
class Text;
}  // namespace warfleet::ui

namespace warfleet::network {

class ClientWarfleetLoadingScreen;

// A player with rank, cruiser and captain.
class PlayerCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const ConnectionPayload& player, battle::Faction side, bool isMine);  // players may be called the same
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
  WaitingForHost,  // whose address was given
  WatersTaken,     // others play on the servers
  OtherVersions,   // only those wait whose game has other numbers ...
  OlderVersions,   // ... or is older ...
  NewerVersions,   // ... or newer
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
  void ShowOtherArena(data::Map map);                         // where somebody plays who could not be met in this one
  void SetConnectionQuality(std::optional<int> latencyInMs);  // nothing: nobody has looked yet
  void ShowBadInternetMessageBox();
  void ConnectionFailed(const std::exception_ptr& reason);

  // The ways out, while nobody has been found.
  void Flee();
  void FightComputer();

  // The opponent has been on view for long enough.
  static bool HasIntroducedOpponent();

 private:
  void ShowSearch();
  void ShowStatus(const std::string& words);
  void ShowArena(data::Map map);
  void OnStateChanged(ConnectionManager::State state);
  void FoundCompetitor();
  void LoseCompetitor(bool hasLeft);  // before the battle has begun
  void FailedMatchmaking(GameMode next = GameMode::PvP_1VS1);

  ui::Image* sky = nullptr;
  PlayerCard *leftCard = nullptr, *rightCard = nullptr;
  ui::Text *title = nullptr, *heading = nullptr, *statusText = nullptr;
  ui::Text *costCoins = nullptr, *costCredits = nullptr, *prizeCoins = nullptr, *prizeCredits = nullptr;
  ClientWarfleetLoadingScreen* loading = nullptr;
  SceneObject *searching = nullptr, *buttons = nullptr, *versus = nullptr, *badInternet = nullptr;
  std::vector<SceneObject*> qualities;  // dead, low, middling, high
  double _foundAt = -1;
  std::string _status;
  double _newsUntil = 0;  // that stand in its place
  bool _isOver = false;
};

}  // namespace warfleet::network
