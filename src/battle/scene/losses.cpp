#include "battle/scene/losses.h"

#include "battle/battle.h"
#include "battle/buildables/units/great_ships.h"
#include "battle/combat/effects.h"
#include "battle/hulls/monitors.h"
#include "battle/scene/explanation_panel.h"
#include "core/i_sound_players.h"
#include "engine/drawing/camera.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "ui/buttons.h"

namespace warfleet::battle {

static const RegisterComponents<LossMark, Losses> registered;

void LossMark::AddFields(Fields& fields) {
  fields.Add("word", word).Child("Word");
  fields.Add("tail", tail).Child("Tail");
  fields.Add("seconds", seconds).Within(0.1, 60);
}

static std::string LineFor(const IBuildable& lost) {
  return texts::Fill(texts::Find("BattleScene/Lost"), {lost.Name()});
}

void LossMark::Show(const IBuilding& lost) {
  _place = lost.Position();
  word->SetText(LineFor(lost));
  GameObject().SetActive(true);
  GetScene().DeferReal(*this, seconds, [this] { GameObject().Remove(); });  // real time: as long at any game speed
}

void LossMark::OmitName() { word->SetText(texts::Find("BattleScene/LostMark")); }

bool LossMark::IsOver(const IBuilding& building) const {
  constexpr float reachInM = 2;
  return (building.Position() - _place).Length() < reachInM;
}

void LossMark::ShowLate(float) {
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return;
  constexpr Vector2 toMark{0, -46};  // from the foot of the building to the middle of the mark, in display units
  const ui::Rect& display = ui::Rect::Of(*GameObject().Parent());
  ui::Rect& rect = ui::Rect::Of(GameObject());
  const Vector2 below = display.FromScreen(camera->WorldToScreen(_place)) + toMark;
  const bool isInView = std::abs(below.x) < display.Size().x / 2;
  const float furthest = isInView ? (display.Size().x - rect.Size().x) / 2 : std::abs(below.x);
  const float x = Clamp(below.x, -furthest, furthest);  // so that the mark can be read whole
  rect.SetOffset({x, below.y});
  tail->SetOffset({below.x - x, 0});
}

void Losses::AddFields(Fields& fields) {
  fields.Add("mark", mark);
  fields.Add("sound", sound);
}

void Losses::Initialise(const Args& args) {
  _args.emplace(args);
  const Cruiser& mine = args.battle.Mine();
  Listen(mine.BuildingMonitor().BuildingDestroyed(),
         [this](const BuildingDestroyedEventArgs& event) { OnBuildingDestroyed(event.DestroyedBuilding); });
  Listen(mine.BuildingStarted(), [this](const BuildingStartedEventArgs& event) {
    for (LossMark* const old : GameObject().FindAllBelow<LossMark>()) {
      if (old->IsOver(event.StartedBuilding)) old->GameObject().Remove();
    }
  });
  Listen(mine.UnitMonitor().UnitDestroyed(),
         [this](const UnitDestroyedEventArgs& event) { OnUnitDestroyed(event.DestroyedUnit); });
  if (auto* const huntress = args.battle.Theirs().GameObject().FindBelow<HuntressUnit>()) WarnOf(*huntress);
}

void Losses::WarnOf(const HuntressUnit& huntress) {
  Listen(huntress.GameObject().GetBelow<BroadcastingAnimationController>().AnimationAnnounced(),
         [this] { Tell(texts::Find("BattleScene/HuntressRears")); });
  Listen(huntress.RearingStarted(), [this] { Tell(texts::Find("BattleScene/HuntressStruck")); });
}

void Losses::OnBuildingDestroyed(const IBuilding& building) {
  const bool isTakenDown = std::erase(_takenDown, &building) > 0;
  const bool wasStarted = building.GetBuildableState() != BuildableState::NotStarted;
  if (isTakenDown || !wasStarted || _args->battle.IsDecided()) return;
  MarkPlaceOf(building);
  Tell(building);
  _buildingLost.Raise();
}

// Only the latest mark has the building's name, because several names would cover each other.
void Losses::MarkPlaceOf(const IBuilding& lost) {
  for (LossMark* const older : GameObject().FindAllBelow<LossMark>()) older->OmitName();
  Templates::Clone(*mark.root, GameObject()).Get<LossMark>().Show(lost);
}

void Losses::OnUnitDestroyed(const IUnit& unit) {
  constexpr float minCostInDroneS = 400;  // the loss of cheaper units isn't reported
  const bool isLarge = unit.CostInDroneS() >= minCostInDroneS;
  const bool isCompleted = unit.GetBuildableState() == BuildableState::Completed;
  if (isLarge && isCompleted && !_args->battle.IsDecided()) Tell(unit);
}

void Losses::Tell(const IBuildable& lost) { Add({.line = LineFor(lost), .isLoss = true}); }

void Losses::Tell(std::string line) { Add({.line = std::move(line), .isLoss = false}); }

void Losses::Add(News news) {
  constexpr size_t maxUntold = 3;  // a nuke destroys many buildings at once, and later notices would be old news
  if (_untold.size() < maxUntold) _untold.push_back(std::move(news));
  ShowFrame(0);
}

// Shows the news in red if it is a warning, which is all news except losses.
bool Losses::Show(const News& news) const {
  return news.isLoss ? _args->notice.ShowMessage(news.line) : _args->notice.ShowAlarm(news.line);
}

// Shows the next notice. While the player reads a hint, only a sound and the mark tell of a loss.
void Losses::ShowFrame(float) {
  const bool isHintShown = _args && _args->hint.IsVisible();
  if (isHintShown && _last.isLoss) _args->notice.Withdraw(_last.line);
  if (_untold.empty()) return;
  if (_args->battle.IsDecided()) return _untold.clear();

  const News& next = _untold.front();
  const bool isInWords = !isHintShown || !next.isLoss;
  if (isInWords && !Show(next)) return;
  _last = std::move(_untold.front());
  _untold.erase(_untold.begin());
  _args->soundPlayer.PlaySound(*sound);
}

}  // namespace warfleet::battle
