// The campaign on its sea charts: one chart a chapter, a harbour a level, and small islands with battles on the side.
// What lies where stands in the charts' drawings.
#pragma once

#include "engine/objects/template.h"
#include "screens/screen_controller.h"

namespace warfleet::data {
struct SideQuestData;
}
namespace warfleet::ui {
class CanvasGroupButton;
}

namespace warfleet::screens {

struct SeaChart;

class LevelsScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override { God().GoBack(); }

  void ShowSet(int setIndex);
  void ShowSideQuest(int sideQuestID);  // the chart on which it lies
  int VisibleSetIndex() const { return _visibleSetIndex; }

 private:
  struct Set {
    SceneObject* object;
    int firstLevel, lastLevel;
    float width;
    ui::CanvasGroupButton* indicator = nullptr;
  };
  void DrawCharts();
  void AddTrail(const Set& set, Vector2 from, Vector2 to, bool bendsUp);
  void AddSet(const SeaChart& chart);
  void AddSecretSet();
  SceneObject& AddPlace(const Set& set, Vector2 at, const Template<ui::CanvasGroupButton>& look);
  void AddLevel(const Set& set, int levelNum, Vector2 at);
  void AddSideQuest(const Set& set, int sideQuestID, Vector2 at);
  void AddIndicator(Set& set, int index);
  std::string NameOfPrize(int sideQuestID) const;  // empty: it brings nothing
  std::string WayTo(const data::SideQuestData& quest) const;
  bool CanShowNext() const;
  int SetOf(int levelNum) const;
  void BeginKeysAt(const std::string& place) const;  // on the chart that is shown

  SceneObject* sets = nullptr;
  SceneObject* indicators = nullptr;
  SceneObject* nextSetButton = nullptr;
  SceneObject* previousSetButton = nullptr;
  SceneObject* secretLevelsHint = nullptr;
  Template<ui::CanvasGroupButton> levelButton, sideQuestButton, indicator;

  std::vector<Set> _sets;
  int _visibleSetIndex = 0;
  int _numOfLevelsUnlocked = 1;
};

}  // namespace warfleet::screens
