// The leaderboard: the best players of online matches.
#pragma once

#include "core/services.h"
#include "engine/objects/template.h"
#include "screens/screen_controller.h"

namespace warfleet::ui {
class Image;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

// A player's row. Account names look like "player#captain".
class LeaderboradPanel final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const ILeaderboards::Score& score);

 private:
  ui::Text *PlayerName = nullptr, *EOL = nullptr, *PlaceNumber = nullptr;
  ui::Image* Captain = nullptr;
};

class LeaderboardPanelScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { RefreshWhenOnline(); }
  void OnPresenting() override { Refresh(); }

 private:
  Task<> RefreshWhenOnline();
  // Keeps the old rows if the service doesn't answer.
  Task<> Refresh();
  void Show(const std::vector<ILeaderboards::Score>& scores);
  Task<bool> ShowScores();
  void ShowUnreachable();

  LeaderboradPanel* TopPlayer = nullptr;
  Template<LeaderboradPanel> leaderboardPanelPrefab;
  SceneObject *board = nullptr, *leaderboardPanelParent = nullptr, *noData = nullptr, *spinner = nullptr;
  ui::Text* noDataText = nullptr;
  bool _isAsking = false;
};

}  // namespace warfleet::screens
