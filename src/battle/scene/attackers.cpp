#include "battle/scene/attackers.h"

#include "battle/buildables/i_unit.h"
#include "battle/buildables/launchers.h"
#include "battle/buildables/turrets/barrels.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/monitors.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/i_camera.h"
#include "battle/scene/item_facts.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<AttackerMark, Attackers> registered;

void AttackerMark::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("picture", picture).Child("Picture");
  fields.Add("count", count).Child("Count");
  fields.Add("tip", tip).Child(".");
}

void AttackerMark::Show(const IBuildable& attacker, int number) {
  _attacker = &attacker;
  const bool isAlreadyShown = attacker.PrefabName() == _kind && number == _number;
  if (isAlreadyShown) return;
  _kind = attacker.PrefabName();
  _number = number;

  picture->look = LookOf(attacker.GetFaction());
  picture->shows = &TemplateOf(attacker);
  count->SetText(number > 1 ? std::to_string(number) : "");
  tip->SetText(texts::Fill(texts::Find("BattleScene/Attacker"), {attacker.Name()}));
}

void Attackers::AddFields(Fields& fields) {
  fields.Add("mark", mark);
  fields.Add("details", details);
}

void Attackers::Initialise(const Cruiser& mine, const Cruiser& theirs, IUIManager& uiManager,
                           ICameraFocuser& cameraFocuser, ISingleSoundPlayer& soundPlayer) {
  _mine = &mine;
  _theirs = &theirs;
  _uiManager = &uiManager;
  _cameraFocuser = &cameraFocuser;
  _soundPlayer = &soundPlayer;
}

void Attackers::ShowFrame(float deltaTime) {
  constexpr float lookIntervalInS = 0.3f;
  _untilNextLook -= deltaTime;
  if (!_mine || _untilNextLook > 0) return;
  _untilNextLook = lookIntervalInS;

  _kinds.clear();
  if (_mine->IsAlive() && _theirs->IsAlive()) FindKinds();

  const size_t shownMarks = std::min(CountPlaces(), _kinds.size());
  for (size_t i = 0; i < shownMarks; ++i) MarkOf(i).Show(*_kinds[i].example, _kinds[i].number);
  for (size_t i = 0; i < _marks.size(); ++i) _marks[i]->GameObject().SetActive(i < shownMarks);
}

// Returns how many marks there is room for. Below them can be the details of an item, which are higher with its
// figures. A player on the right has the marks on the left, above the button for heckles.
size_t Attackers::CountPlaces() const {
  constexpr size_t maxMarks = 4;
  constexpr float height = 130, gap = 6, topOfHeckleButton = 480;
  const ui::Rect& column = ui::Rect::Of(GameObject());
  const bool isAboveDetails = column.right == details->right;
  const float topOfDetails = details->GameObject().IsActive() ? details->bottom + details->Size().y : 0;
  const float lowerEnd = isAboveDetails ? topOfDetails : topOfHeckleButton;
  const float room = ui::Rect::Of(*GameObject().Parent()).Size().y - column.top - lowerEnd;
  return std::min(maxMarks, static_cast<size_t>(std::max(0.0f, (room + gap) / (height + gap))));
}

static bool ShootsAtHulls(const std::vector<TargetType>& targets) {
  const TargetTypes types = targets;
  return types.Has(TargetType::Cruiser) || types.Has(TargetType::Buildings);
}

static float ReachOf(const IUnit& ship) {
  float reach = 0;
  for (const IBarrelWrapper* gun : ship.GameObject().FindAllBelow<IBarrelWrapper>()) {
    if (ShootsAtHulls(gun->DamageCapability().AttackCapabilities())) reach = std::max(reach, gun->RangeInM());
  }
  return reach;
}

// Returns whether a ship or aircraft is close enough to hit the cruiser.
static bool IsInRange(const IUnit& unit, const Cruiser& target) {
  constexpr float overshootInM = 15;  // aircraft turn beyond the bow or stern between attacks
  const float distance = std::abs(unit.Position().x - target.Position().x) - target.Size().x / 2;
  switch (unit.GetTargetType()) {
    case TargetType::Aircraft: return distance <= overshootInM && ShootsAtHulls(unit.AttackCapabilities());
    case TargetType::Ships: return distance <= ReachOf(unit);
    default: return false;
  }
}

// A Vuravediv's launcher counts as a gun, because destroying it is the only way to stop the Vuravediv.
static bool IsGun(const IBuilding& building) {
  if (!ShootsAtHulls(building.AttackCapabilities())) return false;
  const bool isVuravediv = dynamic_cast<const VuravedivLauncherController*>(&building) != nullptr;
  return isVuravediv || building.GameObject().FindBelow<IBarrelWrapper>();
}

// Returns whether any gun of a boss has a target. A boss is a single unit, so it attacks as soon as one gun does.
static bool IsAttacking(const SceneObject& boss) {
  const std::vector<BarrelController*> guns = boss.FindAllBelow<BarrelController>();
  return std::ranges::any_of(guns, &BarrelController::CurrentTarget);
}

// Finds units within range, and finished guns that no fog hides. Only looks at the targets of bosses, because a guest's
// device doesn't know any targets, and matches have no bosses.
void Attackers::FindKinds() {
  for (const IUnit* unit : _theirs->UnitMonitor().AliveUnits()) {
    if (unit->GetBuildableState() == BuildableState::Completed && IsInRange(*unit, *_mine)) Note(*unit);
  }

  const SceneObject* const boss = _theirs->IsCruiser() ? nullptr : &_theirs->VisibleObject();
  if (boss && IsAttacking(*boss)) Note(boss->Get<IUnit>());

  if (_theirs->Fog().IsActive()) return;
  for (const IBuilding* building : _theirs->BuildingMonitor().AliveBuildings()) {
    if (building->GetBuildableState() == BuildableState::Completed && IsGun(*building)) Note(*building);
  }
}

// Counts an attacker, unless the player sees it and therefore needs no mark.
void Attackers::Note(const IBuildable& attacker) {
  if (IsSeen(attacker)) return;
  const auto isSameKind = [&attacker](const Kind& kind) { return kind.example->PrefabName() == attacker.PrefabName(); };
  const auto known = std::ranges::find_if(_kinds, isSameKind);
  if (known == _kinds.end()) {
    _kinds.push_back({.example = &attacker, .number = 1});
  } else {
    ++known->number;
  }
}

bool Attackers::IsSeen(const IBuildable& attacker) const {
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return true;
  const Vector2 position = attacker.Position();
  const Vector2 drawnPosition = position + DrawnElsewhere::Offset(attacker.GameObject(), position);
  const float x = camera->WorldToScreen(drawnPosition).x;
  return x > 0 && x < static_cast<float>(Screen::Current().width);
}

AttackerMark& Attackers::MarkOf(size_t place) {
  while (_marks.size() <= place) {
    AttackerMark& made = Templates::Clone(*mark.root, GameObject()).Get<AttackerMark>();
    made.Initialise(*_soundPlayer, [this, &made] { LookAt(*made.Attacker()); });
    _marks.push_back(&made);
  }
  return *_marks[place];
}

void Attackers::LookAt(const IBuildable& attacker) const {
  if (attacker.IsDestroyed() || !attacker.IsInScene()) return;
  _cameraFocuser->FocusOnOverview();  // shows both the attacker and whom it attacks
  IBuildable& shown = const_cast<IBuildable&>(attacker);
  if (shown.GetTargetType() == TargetType::Cruiser) return _uiManager->ShowCruiserDetails(shown.ParentCruiser());
  if (auto* const unit = dynamic_cast<IUnit*>(&shown)) return _uiManager->ShowUnitDetails(*unit);
  _uiManager->SelectBuilding(dynamic_cast<IBuilding&>(shown));
}

}  // namespace warfleet::battle
