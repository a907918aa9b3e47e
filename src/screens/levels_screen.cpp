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
  fields.Add("indicators", indicators).Child("Pages/Indicators");
  fields.Add("nextSetButton", nextSetButton).Child("Pages/After/Next");
  fields.Add("previousSetButton", previousSetButton).Child("Pages/Before/Previous");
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
  for (const Set& set : _sets) set.object->SetActive(false);  // until ShowSet shows one of them
}

static void AddPicture(SceneObject& chart, const Picture& picture, Vector2 size) {
  SceneObject& image = chart.AddChild(picture.name);
  ui::Rect::Of(image).SetSize(size);
  image.Add<ui::Image>().SetSprite(&picture);
}

static void AddMeridian(SceneObject& chart, float x, float top, float height) {
  SceneObject& meridian = chart.AddChild("Meridian");
  auto& rect = ui::Rect::Of(meridian);
  rect.left = x - 1;
  rect.top = top;
  rect.SetSize({2, height});
  meridian.Add<ui::Image>().SetColour(ui::Cream.WithAlpha(0.13f));
}

// Continues the chart's meridians beyond its edges, because very wide or high windows also show the sea around it.
static void AddMeridians(SceneObject& chart, Vector2 size, float seaHeight) {
  constexpr float firstMeridian = 120, step = 240;
  constexpr float beyondEdge = 4 * step;
  const float overhang = (seaHeight - size.y) / 2;           // of the sea, above and below the chart
  const float topOfSea = -overhang, bottomOfChart = size.y;  // downwards from the top of the chart
  for (float x = firstMeridian - beyondEdge; x < size.x + beyondEdge; x += step) {
    const bool isOnChart = x > 0 && x < size.x;
    if (isOnChart) {  // only above and below the chart, because the chart's picture includes meridians
      AddMeridian(chart, x, topOfSea, overhang);
      AddMeridian(chart, x, bottomOfChart, overhang);
    } else {
      AddMeridian(chart, x, topOfSea, seaHeight);
    }
  }
}

static SceneObject& AddChart(SceneObject& parent, const Picture& chart) {
  const Picture& sea = *pictures::Find(chart.name + ".sea");
  const Vector2 size = chart.box.Size();
  const Vector2 seaSize{2 * size.x, sea.box.Size().y};  // reaches beyond the edges of wide windows
  SceneObject& object = parent.AddChild(chart.name);
  ui::Rect::Of(object).SetSize(size);
  AddPicture(object, sea, seaSize);
  AddMeridians(object, size, seaSize.y);
  AddPicture(object, chart, size);
  return object;
}

// Darkens the island of a harbour that is still locked, so that those within reach stand out.
static void AddShade(SceneObject& chart, Vector2 harbour) {
  constexpr Vector2 size{500, 350};  // fades towards its edges
  SceneObject& shade = chart.AddChild("Shade");
  auto& rect = ui::Rect::Of(shade);
  rect.left = harbour.x - size.x / 2;
  rect.top = -harbour.y - size.y / 2;
  rect.SetSize(size);
  auto& image = shade.Add<ui::Image>();
  image.SetSprite(pictures::Find("glow"));
  image.SetColour(ui::DarkInk.WithAlpha(0.75f));
}

static void AddDot(SceneObject& chart, Vector2 centre) {
  constexpr float radius = 6;
  SceneObject& dot = chart.AddChild("Dot");
  auto& rect = ui::Rect::Of(dot);
  rect.left = centre.x - radius;
  rect.top = -centre.y - radius;
  rect.Changed();
  dot.Add<ui::Image>().SetSprite(pictures::Find("dot"));
}

// Returns whether a place is on the land around the harbour at one end of a route. Routes that lead to another chart
// end beyond the edge, where there is no harbour.
static bool IsAshore(Vector2 place, Vector2 endOfRoute, float chartWidth) {
  constexpr float landRadius = 165;
  const bool isHarbour = endOfRoute.x > 0 && endOfRoute.x < chartWidth;
  return isHarbour && Distance(place, endOfRoute) < landRadius;
}

// Returns a point on the curve that leaves `from` towards `control` and bends to `to`. The share is 0 to 1.
static Vector2 PointOnCurve(Vector2 from, Vector2 control, Vector2 to, float share) {
  return Lerp(Lerp(from, control, share), Lerp(control, to, share), share);
}

// Draws the route to an unlocked harbour: dots along a curve, except on land.
void LevelsScreenController::AddTrail(const Set& set, Vector2 from, Vector2 to, bool bendsUp) {
  constexpr float gap = 24, bend = 0.16f;
  constexpr float lengthOfCurve = 1.05f;  // length of the curve relative to a straight line, with this bend
  const Vector2 way = to - from;
  const Vector2 across{-way.y, way.x};
  const Vector2 control = (from + to) / 2 + across * (bendsUp ? bend : -bend);
  const int numOfGaps = std::max(1, static_cast<int>(way.Length() * lengthOfCurve / gap));
  for (int i = 0; i <= numOfGaps; ++i) {
    const Vector2 dot = PointOnCurve(from, control, to, static_cast<float>(i) / static_cast<float>(numOfGaps));
    const bool isBeyondEdge = dot.x < gap / 2 || dot.x > set.width - gap / 2;
    if (isBeyondEdge || IsAshore(dot, from, set.width) || IsAshore(dot, to, set.width)) continue;
    AddDot(*set.object, dot);
  }
}

// Draws the route from the left edge of the chart through its unlocked harbours.
void LevelsScreenController::AddTrails(const Set& set, const SeaChart& chart) {
  constexpr float overhang = 30;                         // the route begins and ends beyond the edges
  const float middle = -chart.picture.box.Size().y / 2;  // y is 0 at the upper edge and negative below it
  Vector2 from{-overhang, middle};
  bool bendsUp = false;
  for (const auto& [levelNum, harbour] : chart.harbours) {
    if (levelNum <= _numOfLevelsUnlocked) AddTrail(set, from, harbour, bendsUp);
    bendsUp = !bendsUp;
    from = harbour;
  }
  const bool leadsToNextChart = set.lastLevel < _numOfLevelsUnlocked;
  if (leadsToNextChart) AddTrail(set, from, {set.width + overhang, middle}, bendsUp);
}

void LevelsScreenController::AddSet(const SeaChart& chart) {
  const auto& [picture, harbours, sideQuests] = chart;
  const int firstLevel = harbours.begin()->first;
  const int lastLevel = harbours.rbegin()->first;
  Set set{.object = &AddChart(*sets, picture),
          .firstLevel = firstLevel,
          .lastLevel = lastLevel,
          .width = picture.box.Size().x};
  for (const auto& [levelNum, at] : harbours) {
    if (levelNum > _numOfLevelsUnlocked) AddShade(*set.object, at);
  }
  AddTrails(set, chart);
  for (const auto& [levelNum, at] : harbours) AddLevel(set, levelNum, at);
  for (const auto& [id, at] : sideQuests) AddSideQuest(set, id, at);
  AddIndicator(set, static_cast<int>(_sets.size()));
  _sets.push_back(set);
}

// Adds the secret chart, which has side quests but no harbours. It opens once the last level with a harbour is won.
void LevelsScreenController::AddSecretSet() {
  const Picture& chart = *pictures::Find("ui-SecretChart");
  const int lastLevel = static_cast<int>(Services().data.Levels().size());
  const int numOfSideQuests = static_cast<int>(Services().data.SideQuests().size());
  Set set{.object = &AddChart(*sets, chart),
          .firstLevel = LastLevelOnCharts + 1,  // the chart shows the side quests of these levels
          .lastLevel = lastLevel,
          .width = chart.box.Size().x};

  // The side quests of this chart are assigned to its places in order.
  auto nextPlace = chart.points.begin();
  for (int id = 0; id < numOfSideQuests && nextPlace != chart.points.end(); ++id) {
    if (!set.Has(Services().data.LockedInfo().LevelOfSideQuest(id))) continue;
    AddSideQuest(set, id, nextPlace->second);
    ++nextPlace;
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

// Sets the text on the plate of a place. Widens the place if the text needs more room, so that all names have the same
// size.
static void SetTextOnPlate(SceneObject& place, std::string_view child, const std::string& text) {
  SceneObject& label = place.Child(child);
  auto& words = label.Get<ui::Text>();
  words.SetText(text);

  const auto& margins = label.Get<ui::Rect>();
  const float neededWidth = margins.left + words.NaturalWidth() + margins.right;
  auto& rect = place.Get<ui::Rect>();
  const float missing = std::max(0.0f, neededWidth - rect.width);
  rect.left -= missing / 2;
  rect.SetWidth(rect.width + missing);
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
  constexpr Colour hidden = Colour::Bytes(0x33, 0x4e, 0x5a);  // still visible in front of the darkest sea
  auto& captain = place.FindChild("Captain")->Get<ui::Image>();
  captain.SetSprite(talk.EnemySprite());
  if (isKnown) return;
  captain.asSilhouette = true;
  captain.SetColour(hidden);
}

static int StarsWonIn(int levelNum, const std::vector<data::CompletedLevel>& completed) {
  const auto won = std::ranges::find(completed, levelNum, &data::CompletedLevel::LevelNum);
  return won == completed.end() ? 0 : StarsOf(won->HardestDifficulty);
}

// Shows the number and the opponent of a level or, if it is locked, how to unlock it.
static void ShowLevel(SceneObject& place, int levelNum, const data::TrashTalkData& talk, bool isUnlocked) {
  ShowCaptain(place, talk, isUnlocked);
  SetText(place, "Number", std::to_string(levelNum));
  for (const char* const part : {"Plate", "Name", "Badge", "Number"}) place.FindChild(part)->SetActive(isUnlocked);
  SceneObject& locked = *place.FindChild("Locked");
  locked.SetActive(!isUnlocked);
  if (isUnlocked) {
    SetTextOnPlate(place, "Name", talk.EnemyName);
  } else {
    SetText(locked, "Text", TextAfterHarbour(levelNum - 1));
  }
}

void LevelsScreenController::AddLevel(const Set& set, int levelNum, Vector2 at) {
  SceneObject& place = AddPlace(set, at, levelButton);
  place.name = "Level" + std::to_string(levelNum);
  const bool isUnlocked = levelNum <= _numOfLevelsUnlocked;
  ShowLevel(place, levelNum, FindTrashTalk(levelNum), isUnlocked);

  const std::vector<data::CompletedLevel>& completed = Services().data.GetGameModel().CompletedLevels();
  const bool isNext = isUnlocked && levelNum > static_cast<int>(completed.size());
  place.FindChild("Next")->SetActive(isNext);
  if (isNext) place.FindChild("Name")->Get<ui::Text>().SetColour(ui::DarkInk);  // on a golden plate

  const int stars = StarsWonIn(levelNum, completed);
  SceneObject& row = *place.FindChild("Stars");
  row.SetActive(stars > 0);
  ShowStars(row, stars);
  if (stars == 0) place.Get<ui::Tooltip>().SetText("");  // the tooltip explains the stars

  auto& button = place.Get<ui::CanvasGroupButton>();
  button.Initialise(Services().soundPlayer, [this, levelNum] {
    Services().application.Mode = GameMode::Campaign;
    God().GoToTrashScreen(levelNum);
  });
  SetOpen(button, isUnlocked);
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
  const int earlierLevel = Services().data.GetSideQuest(quest.RequiredSideQuestID).SideLevelNum;
  const data::TrashTalkData& opponent = FindTrashTalk(earlierLevel, /*isSideQuest=*/true);
  return texts::Fill(texts::Find("ScreensScene/UI/LevelsScreen/AfterCaptain"), {opponent.EnemyName});
}

// Describes how to unlock the side quest, or what the player can win in it.
std::string LevelsScreenController::TextOfSideQuest(int sideQuestID, bool isOpen, bool isWon) const {
  if (!isOpen) return UnlockConditionOf(Services().data.GetSideQuest(sideQuestID));
  const std::string prize = isWon ? "" : NameOfPrize(sideQuestID);
  if (prize.empty()) return texts::Find("ScreensScene/UI/LevelsScreen/SideQuest");
  return texts::Fill(texts::Find("ScreensScene/UI/LevelsScreen/SideQuestFor"), {prize});
}

void LevelsScreenController::AddSideQuest(const Set& set, int sideQuestID, Vector2 at) {
  const data::SideQuestData& quest = Services().data.GetSideQuest(sideQuestID);
  const bool isOpen = Services().data.LockedInfo().IsSideQuestOpen(sideQuestID);
  const bool isWon = Services().data.GetGameModel().IsSideQuestCompleted(sideQuestID);
  SceneObject& place = AddPlace(set, at, sideQuestButton);
  place.name = "SideQuest" + std::to_string(sideQuestID);

  const data::TrashTalkData& talk = FindTrashTalk(quest.SideLevelNum, /*isSideQuest=*/true);
  ShowCaptain(place, talk, isOpen);
  // Shows the name even if the place is locked, because the conditions of other side quests mention this captain.
  SetTextOnPlate(place, "Name", talk.EnemyName);
  SetTextOnPlate(place, "Prize", TextOfSideQuest(sideQuestID, isOpen, isWon));
  place.Child("Captain/Checked").SetActive(isOpen && isWon);
  place.Child("Captain/New").SetActive(isOpen && !isWon);

  auto& button = place.Get<ui::CanvasGroupButton>();
  const int firstLevelOfStage = set.firstLevel - 1;  // counted from 0
  button.Initialise(Services().soundPlayer, [this, sideQuestID, firstLevelOfStage] {
    God().GoToSideQuestTrashScreen(sideQuestID, firstLevelOfStage);
  });
  SetOpen(button, isOpen);
}

// Returns the harbours on a chart, or for the secret chart the harbour before it.
static std::string TextOfHarbours(int firstLevel, int lastLevel) {
  if (firstLevel > LastLevelOnCharts) return std::to_string(LastLevelOnCharts) + "+";
  return std::to_string(firstLevel) + "–" + std::to_string(lastLevel);
}

void LevelsScreenController::AddIndicator(Set& set, int index) {
  set.indicator = &Templates::Clone(*indicator.root, *indicators).Get<ui::CanvasGroupButton>();
  SetText(set.indicator->GameObject(), "Label", TextOfHarbours(set.firstLevel, set.lastLevel));
  set.indicator->Initialise(Services().soundPlayer, [this, index] { ShowSet(index); });
  set.indicator->SetEnabled(set.firstLevel <= _numOfLevelsUnlocked);
}

// Returns whether the chart has the next level of the campaign, or the first side quest that is open but not won yet.
bool LevelsScreenController::IsNextBattleOn(const Set& set) const {
  if (!IsCampaignWon() && set.Has(_numOfLevelsUnlocked)) return true;
  const data::LockedInformation& locked = Services().data.LockedInfo();
  const std::vector<int> left = locked.SideQuestsLeft();
  return !left.empty() && set.Has(locked.LevelOfSideQuest(left.front()));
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
  const auto found = std::ranges::find_if(_sets, [levelNum](const Set& set) { return set.Has(levelNum); });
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
  const Set& shown = _sets[_visibleSetIndex];
  shown.object->SetActive(true);
  for (const Set& set : _sets) {
    const bool isShown = &set == &shown;
    set.indicator->SetIsSelected(isShown);
    // The mark leads to the next level and the next side quest. One for each quest would be on nearly every button.
    set.indicator->GameObject().FindChild("New")->SetActive(!isShown && IsNextBattleOn(set));
  }
  nextSetButton->SetActive(CanShowNext());
  previousSetButton->SetActive(_visibleSetIndex > 0);
  ShowSecretHint(shown);
}

// While only the last level is left, its chart hints at what follows. After the campaign, lists the remaining goals.
void LevelsScreenController::ShowSecretHint(const Set& shown) const {
  const bool isWon = IsCampaignWon();
  const bool isLastLevelNext = _numOfLevelsUnlocked == LastLevelOnCharts;
  const bool isBesideNext = isLastLevelNext && shown.lastLevel == LastLevelOnCharts;
  secretLevelsHint->SetActive(isWon || isBesideNext);
  if (isWon) SetText(*secretLevelsHint, "Text", RemainingGoalsText());
}

}  // namespace warfleet::screens
