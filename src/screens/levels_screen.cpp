#include "screens/levels_screen.h"

#include "battle/buildables/i_unit.h"
#include "battle/hulls/cruiser.h"
#include "battle/prefab_factory.h"
#include "core/i_loc_table.h"
#include "data/content/levels.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/sea_chart.h"
#include "ui/buttons.h"

namespace warfleet::screens {

static const RegisterComponents<LevelsScreenController> registered;

constexpr int LastLevelOnCharts = data::StaticData::NUM_OF_LEVELS;  // higher levels are secret

void LevelsScreenController::AddFields(Fields& fields) {
  fields.Add("sets", sets).Child("Sets");
  fields.Add("indicators", indicators).Child("Indicators");
  fields.Add("nextSetButton", nextSetButton).Child("Next");
  fields.Add("previousSetButton", previousSetButton).Child("Previous");
  fields.Add("secretLevelsHint", secretLevelsHint).Child("SecretHint");
  fields.Add("levelButton", levelButton);
  fields.Add("sideQuestButton", sideQuestButton);
  fields.Add("indicator", indicator);
  fields.Operation("Next", [this] { ShowSet(_visibleSetIndex + 1); });
  fields.Operation("Previous", [this] { ShowSet(_visibleSetIndex - 1); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

// Rebuilds the charts each time they open, because the player may have won something since the last time.
void LevelsScreenController::DrawCharts() {
  for (const Set& set : _sets) {
    set.object->Remove();
    set.indicator->GameObject().Remove();
  }
  _sets.clear();
  _visibleSetIndex = 0;
  _numOfLevelsUnlocked = Services().data.LockedInfo().NumOfLevelsUnlocked();
  for (const SeaChart& chart : SeaChart::All(Services().data.LockedInfo())) AddSet(chart);
  if (_numOfLevelsUnlocked > LastLevelOnCharts) AddSecretSet();
  for (const Set& set : _sets) set.object->SetActive(false);
}

static SceneObject& AddChart(SceneObject& parent, const Picture& chart) {
  SceneObject& object = parent.AddChild(chart.name);
  ui::Rect::Of(object).SetSize(chart.box.Size());
  const auto add = [&](const Picture& picture, Vector2 size) {
    SceneObject& image = object.AddChild(picture.name);
    ui::Rect::Of(image).SetSize(size);
    image.Add<ui::Image>().SetSprite(&picture);
  };
  const Picture& sea = *pictures::Find(chart.name + ".sea");
  const Vector2 size = chart.box.Size();
  add(sea, {2 * size.x, sea.box.Size().y});
  // Windows with another aspect ratio show more than the chart, so its meridians continue beyond the chart's edges.
  constexpr float first = 120, step = 240;
  const auto line = [&](float x, float top, float height) {
    SceneObject& meridian = object.AddChild("Meridian");
    auto& rect = ui::Rect::Of(meridian);
    rect.left = x - 1;
    rect.top = top;
    rect.SetSize({2, height});
    meridian.Add<ui::Image>().SetColour(ui::Cream.WithAlpha(0.13f));
  };
  const float overhang = (sea.box.Size().y - size.y) / 2;
  for (float x = first - 4 * step; x < size.x + 4 * step; x += step) {
    const bool isOnChart = x > 0 && x < size.x;
    line(x, -overhang, isOnChart ? overhang : sea.box.Size().y);
    if (isOnChart) line(x, size.y, overhang);
  }
  add(chart, size);
  return object;
}

// Draws the route to an unlocked harbour: dots along a curve, except on land.
void LevelsScreenController::AddTrail(const Set& set, Vector2 from, Vector2 to, bool bendsUp) {
  constexpr float gap = 24, shore = 165, bend = 0.16f;
  const Vector2 way = to - from;
  const Vector2 control = (from + to) / 2 + Vector2{-way.y, way.x} * (bendsUp ? bend : -bend);
  const int dots = static_cast<int>(way.Length() * 1.05f / gap);
  for (int i = 0; i <= dots; ++i) {
    const float share = static_cast<float>(i) / static_cast<float>(dots);
    const Vector2 at = Lerp(Lerp(from, control, share), Lerp(control, to, share), share);
    const auto isAshore = [&](Vector2 harbour) {
      return harbour.x > 0 && harbour.x < set.width && Distance(at, harbour) < shore;
    };
    if (isAshore(from) || isAshore(to) || at.x < gap / 2 || at.x > set.width - gap / 2) continue;
    SceneObject& dot = set.object->AddChild("Dot");
    auto& rect = ui::Rect::Of(dot);
    rect.left = at.x - 6;
    rect.top = -at.y - 6;
    rect.Changed();
    dot.Add<ui::Image>().SetSprite(pictures::Find("dot"));
  }
}

void LevelsScreenController::AddSet(const SeaChart& chart) {
  const auto& [picture, harbours, sideQuests] = chart;
  Set set{&AddChart(*sets, picture), harbours.begin()->first, harbours.rbegin()->first, picture.box.Size().x};
  const float middle = -picture.box.Size().y / 2;
  Vector2 from{-30, middle};
  bool bendsUp = false;
  for (const auto& [levelNum, at] : harbours) {
    if (levelNum <= _numOfLevelsUnlocked) AddTrail(set, from, at, bendsUp);
    bendsUp = !bendsUp;
    from = at;
  }
  if (set.lastLevel < _numOfLevelsUnlocked) AddTrail(set, from, {set.width + 30, middle}, bendsUp);
  for (const auto& [levelNum, at] : harbours) AddLevel(set, levelNum, at);
  for (const auto& [id, at] : sideQuests) AddSideQuest(set, id, at);
  AddIndicator(set, static_cast<int>(_sets.size()));
  _sets.push_back(set);
}

// Adds the last chart, which has side quests but no harbours. It opens after the last level.
void LevelsScreenController::AddSecretSet() {
  const Picture& chart = *pictures::Find("ui-SecretChart");
  Set set{&AddChart(*sets, chart), LastLevelOnCharts + 1, static_cast<int>(Services().data.Levels().size()),
          chart.box.Size().x};
  size_t place = 0;
  for (int id = 0; id < static_cast<int>(Services().data.SideQuests().size()); ++id) {
    if (Services().data.LockedInfo().LevelOfSideQuest(id) > LastLevelOnCharts && place < chart.points.size())
      AddSideQuest(set, id, chart.points[place++].second);
  }
  AddIndicator(set, static_cast<int>(_sets.size()));
  _sets.push_back(set);
}

// Adds a button centred at this position on the chart.
SceneObject& LevelsScreenController::AddPlace(const Set& set, Vector2 at, const Template<ui::CanvasGroupButton>& look) {
  SceneObject& place = Templates::Clone(*look.root, *set.object);
  auto& rect = place.Get<ui::Rect>();
  rect.left = at.x - rect.width / 2;
  rect.top = -at.y - rect.height / 2;
  rect.Changed();
  return place;
}

static void SetText(SceneObject& object, std::string_view child, const std::string& text) {
  if (SceneObject* const label = object.FindChild(child)) label->Get<ui::Text>().SetText(text);
}

static std::string TextAfterHarbour(int levelNum) {
  return texts::Fill(texts::Find("ScreensScene/UI/LevelsScreen/AfterHarbour"), {std::to_string(levelNum)});
}

// Disables locked places without fading them, because their text says how to unlock them.
static void SetOpen(ui::CanvasGroupButton& button, bool isOpen) {
  button.SetEnabled(isOpen);
  button.GameObject().Get<ui::CanvasGroup>().alpha = 1;
}

static void ShowCaptain(SceneObject& place, const data::TrashTalkData& talk, bool isKnown) {
  auto& captain = place.FindChild("Captain")->Get<ui::Image>();
  captain.SetSprite(talk.EnemySprite());
  if (!isKnown) captain.SetColour({0, 0, 0, 0.6f});
}

void LevelsScreenController::AddLevel(const Set& set, int levelNum, Vector2 at) {
  SceneObject& place = AddPlace(set, at, levelButton);
  place.name = "Level" + std::to_string(levelNum);
  const data::TrashTalkData& talk = FindTrashTalk(levelNum);
  const bool isUnlocked = levelNum <= _numOfLevelsUnlocked;
  SetText(place, "Number", std::to_string(levelNum));
  SetText(place, "Name", talk.EnemyName);
  ShowCaptain(place, talk, isUnlocked);
  for (const char* const part : {"Plate", "Name", "Badge", "Number"}) place.FindChild(part)->SetActive(isUnlocked);
  place.FindChild("Locked")->SetActive(!isUnlocked);
  if (!isUnlocked) SetText(*place.FindChild("Locked"), "Text", TextAfterHarbour(levelNum - 1));
  const std::vector<data::CompletedLevel>& completed = Services().data.GetGameModel().CompletedLevels();
  const auto won = std::find_if(completed.begin(), completed.end(),
                                [levelNum](const data::CompletedLevel& level) { return level.LevelNum == levelNum; });
  const int stars = won == completed.end() ? 0 : StarsOf(won->HardestDifficulty);
  place.FindChild("Stars")->SetActive(stars > 0);
  for (int i = 0; i < 3; ++i)
    place.FindChild("Stars")->Children()[i]->Get<ui::Image>().SetSprite(
        pictures::Find(i < stars ? "star" : "star-off"));
  if (stars == 0) place.Get<ui::Tooltip>().SetText("");
  auto& button = place.Get<ui::CanvasGroupButton>();
  button.Initialise(Services().soundPlayer, [this, levelNum] {
    Services().application.Mode = GameMode::Campaign;
    God().GoToTrashScreen(levelNum);
  });
  SetOpen(button, isUnlocked);
  place.FindChild("Next")->SetActive(isUnlocked && levelNum > static_cast<int>(completed.size()));
}

namespace {

// Visits an item of loot to get its name.
class NameOfItem final : public data::IItemDetails {
 public:
  explicit NameOfItem(battle::PrefabFactory& prefabs) : _prefabs(prefabs) {}
  void ShowItemDetails(const data::HullKey& hull) override { name = _prefabs.GetCruiserPrefab(hull).Name(); }
  void ShowItemDetails(const data::UnitKey& unit) override {
    name = _prefabs.GetUnitWrapperPrefab(unit).Buildable().Name();
  }
  void ShowItemDetails(const data::BuildingKey& building) override {
    name = _prefabs.GetBuildingWrapperPrefab(building).Buildable().Name();
  }
  std::string name;

 private:
  battle::PrefabFactory& _prefabs;
};

}  // namespace

std::string LevelsScreenController::NameOfPrize(int sideQuestID) const {
  battle::PrefabFactory prefabs(GetScene(), Services().prefabs, Services().commonStrings);
  NameOfItem first(prefabs);
  const data::Loot loot = Services().data.GetStaticData().GetSideQuestLoot(sideQuestID);
  if (!loot.Items().empty()) loot.Items().front()->ShowItemDetails(first);
  return first.name;
}

// Describes what the player must win to unlock the side quest.
std::string LevelsScreenController::UnlockConditionOf(const data::SideQuestData& quest) const {
  if (quest.UnlockRequirementLevel > _numOfLevelsUnlocked) return TextAfterHarbour(quest.UnlockRequirementLevel - 1);
  const int before = Services().data.GetSideQuest(quest.RequiredSideQuestID).SideLevelNum;
  return texts::Fill(texts::Find("ScreensScene/UI/LevelsScreen/AfterCaptain"), {FindTrashTalk(before, true).EnemyName});
}

void LevelsScreenController::AddSideQuest(const Set& set, int sideQuestID, Vector2 at) {
  const data::SideQuestData& quest = Services().data.GetSideQuest(sideQuestID);
  const data::GameModel& game = Services().data.GetGameModel();
  const bool isOpen = Services().data.LockedInfo().IsSideQuestOpen(sideQuestID);
  const bool isWon = game.IsSideQuestCompleted(sideQuestID);
  SceneObject& place = AddPlace(set, at, sideQuestButton);
  place.name = "SideQuest" + std::to_string(sideQuestID);
  const data::TrashTalkData& talk = FindTrashTalk(quest.SideLevelNum, true);
  ShowCaptain(place, talk, isOpen);
  // Shows the name even if the place is locked, because the conditions of other side quests mention this captain.
  SetText(place, "Name", talk.EnemyName);
  const std::string prize = isOpen && !isWon ? NameOfPrize(sideQuestID) : "";
  SetText(place, "Prize",
          !isOpen         ? UnlockConditionOf(quest)
          : prize.empty() ? texts::Find("ScreensScene/UI/LevelsScreen/SideQuest")
                          : texts::Fill(texts::Find("ScreensScene/UI/LevelsScreen/SideQuestFor"), {prize}));
  place.FindChild("Checked")->SetActive(isOpen && isWon);
  place.FindChild("New")->SetActive(isOpen && !isWon);
  auto& button = place.Get<ui::CanvasGroupButton>();
  button.Initialise(Services().soundPlayer, [this, sideQuestID, first = set.firstLevel] {
    God().GoToSideQuestTrashScreen(sideQuestID, first - 1);
  });
  SetOpen(button, isOpen);
}

void LevelsScreenController::AddIndicator(Set& set, int index) {
  set.indicator = &Templates::Clone(*indicator.root, *indicators).Get<ui::CanvasGroupButton>();
  set.indicator->Initialise(Services().soundPlayer, [this, index] { ShowSet(index); });
  set.indicator->SetEnabled(set.firstLevel <= _numOfLevelsUnlocked);
  const auto isHere = [&set](int levelNum) { return levelNum >= set.firstLevel && levelNum <= set.lastLevel; };
  const data::LockedInformation& locked = Services().data.LockedInfo();
  const bool isSomethingLeft =
      (!IsCampaignWon() && isHere(_numOfLevelsUnlocked)) ||
      std::ranges::any_of(locked.SideQuestsLeft(), [&](int id) { return isHere(locked.LevelOfSideQuest(id)); });
  set.indicator->GameObject().FindChild("New")->SetActive(isSomethingLeft);
}

// Opens the chart with the next battle. Once the campaign is won, that is a side quest.
void LevelsScreenController::OnPresenting() {
  DrawCharts();
  SetSideQuestsSeen();
  const std::vector<int> left = Services().data.LockedInfo().SideQuestsLeft();
  if (IsCampaignWon() && !left.empty()) return ShowSideQuest(left.front());
  const int next = data::NextLevelHelper(Services().application).FindNextLevel();
  ShowSet(SetOf(next));
  SetKeyboardFocus("Level" + std::to_string(next));
}

void LevelsScreenController::ShowSideQuest(int sideQuestID) {
  ShowSet(SetOf(Services().data.LockedInfo().LevelOfSideQuest(sideQuestID)));
  SetKeyboardFocus("SideQuest" + std::to_string(sideQuestID));
}

int LevelsScreenController::SetOf(int levelNum) const {
  const auto found = std::find_if(_sets.begin(), _sets.end(), [levelNum](const Set& set) {
    return levelNum >= set.firstLevel && levelNum <= set.lastLevel;
  });
  return found == _sets.end() ? 0 : static_cast<int>(found - _sets.begin());
}

void LevelsScreenController::SetKeyboardFocus(const std::string& place) const {
  if (_sets.empty()) return;
  if (SceneObject* const found = _sets[_visibleSetIndex].object->FindChild(place)) ui::keys::SetFocusStart(*found);
}

bool LevelsScreenController::CanShowNext() const {
  return _visibleSetIndex + 1 < static_cast<int>(_sets.size()) &&
         _sets[_visibleSetIndex].lastLevel < _numOfLevelsUnlocked;
}

void LevelsScreenController::ShowSet(int setIndex) {
  if (_sets.empty()) return;
  _sets[_visibleSetIndex].object->SetActive(false);
  _visibleSetIndex = std::clamp(setIndex, 0, static_cast<int>(_sets.size()) - 1);
  _sets[_visibleSetIndex].object->SetActive(true);
  for (const Set& set : _sets) set.indicator->SetIsSelected(&set == &_sets[_visibleSetIndex]);
  nextSetButton->SetActive(CanShowNext());
  previousSetButton->SetActive(_visibleSetIndex > 0);
  secretLevelsHint->SetActive(IsCampaignWon() || (_numOfLevelsUnlocked == LastLevelOnCharts &&
                                                  _sets[_visibleSetIndex].lastLevel == LastLevelOnCharts));
  if (IsCampaignWon()) SetText(*secretLevelsHint, "Text", RemainingGoalsText());
}

}  // namespace warfleet::screens
