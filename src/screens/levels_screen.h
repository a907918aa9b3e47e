// The campaign on sea charts: one chart per chapter, with a harbour for each level and a small island for each side
// quest. Their positions come from the drawings of the charts.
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
  void ShowSideQuest(int sideQuestID);  // opens the chart that shows the side quest
  int VisibleSetIndex() const { return _visibleSetIndex; }

 private:
  struct Set {
    SceneObject* object;
    int firstLevel, lastLevel;
    float width;
    ui::CanvasGroupButton* indicator = nullptr;
    bool Has(int levelNum) const { return levelNum >= firstLevel && levelNum <= lastLevel; }
  };
  void DrawCharts();
  void AddTrail(const Set& set, Vector2 from, Vector2 to, bool bendsUp);
  void AddTrails(const Set& set, const SeaChart& chart);
  void AddSet(const SeaChart& chart);
  void AddSecretSet();
  SceneObject& AddPlace(const Set& set, Vector2 at, const Template<ui::CanvasGroupButton>& look);
  void AddLevel(const Set& set, int levelNum, Vector2 at);
  void AddSideQuest(const Set& set, int sideQuestID, Vector2 at);
  void AddIndicator(Set& set, int index);
  bool IsNextBattleOn(const Set& set) const;
  void ShowSecretHint(const Set& shown) const;
  std::string NameOfPrize(int sideQuestID) const;  // empty if there is no prize
  std::string UnlockConditionOf(const data::SideQuestData& quest) const;
  std::string TextOfSideQuest(int sideQuestID, bool isOpen, bool isWon) const;
  bool CanShowNext() const;
  int SetOf(int levelNum) const;
  void SetKeyboardFocus(const std::string& place) const;  // keyboard navigation starts at this place on the shown chart

  SceneObject *sets = nullptr, *indicators = nullptr, *secretLevelsHint = nullptr;
  SceneObject *nextSetButton = nullptr, *previousSetButton = nullptr;
  Template<ui::CanvasGroupButton> levelButton, sideQuestButton, indicator;

  std::vector<Set> _sets;
  int _visibleSetIndex = 0, _numOfLevelsUnlocked = 1;
};

}  // namespace warfleet::screens
