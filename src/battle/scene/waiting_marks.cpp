#include "battle/scene/waiting_marks.h"

#include "battle/battle_context.h"
#include "battle/buildables/health_bar.h"
#include "battle/buildables/i_building.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/name_to_key.h"
#include "core/fetchers.h"
#include "engine/camera.h"
#include "engine/fields.h"
#include "engine/scene.h"
#include "engine/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<WaitingMark, WaitingMarks> registered;

void WaitingMark::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("employer", employer).Child("Employer");
  fields.Add("repair", repair).Child("Repair");
  fields.Add("missing", missing).Child("Missing");
  fields.Add("tip", tip).Child(".");
}

void WaitingMark::ShowEmployer(const IBuilding* building, bool isRepair) {
  if (const std::pair shown{building, isRepair}; std::exchange(_shown, shown) == shown) return;
  employer->GameObject().SetActive(building);
  if (building) employer->look = LookOf(building->GetFaction());
  employer->shows = building
                        ? &Templates::Load(PrefabFetcher::AddressOf(BuildableKeyFactory::CreateBuildingKey(*building)))
                        : nullptr;
  repair->SetActive(isRepair);
  missing->SetActive(!building && !isRepair);
  tip->SetText(building   ? texts::Fill(texts::Find("BattleScene/Waits/Building"), {building->Name()})
               : isRepair ? texts::Find("BattleScene/Waits/Repair")
                          : texts::Fill(texts::Find("BattleScene/Waits/Missing"),
                                        {std::to_string(waits->NumOfDronesRequired())}));
}

void WaitingMarks::AddFields(Fields& fields) { fields.Add("mark", mark); }

void WaitingMarks::Initialise(const ICruiser& cruiser, IPlayerCommands& commands, ISingleSoundPlayer& soundPlayer) {
  _cruiser = &cruiser;
  _commands = &commands;
  _soundPlayer = &soundPlayer;
}

// Also a factory, for the unit that it should build.
bool WaitingMarks::Waits(const IBuilding& building) const {
  const IDroneConsumer* const consumer = building.DroneConsumer();
  return consumer && consumer->State() == DroneConsumerState::Idle &&
         _cruiser->DroneManager().HasDroneConsumer(*consumer);
}

WaitingMark& WaitingMarks::MarkOf(const IBuilding& building) {
  const auto showing = [this](const IBuilding* wanted) {
    return std::find_if(_marks.begin(), _marks.end(), [&](const WaitingMark* shown) { return shown->waits == wanted; });
  };
  if (const auto found = showing(&building); found != _marks.end()) return **found;
  if (const auto unused = showing(nullptr); unused != _marks.end()) {
    (*unused)->waits = &building;
    (*unused)->seconds = 0;
    return **unused;
  }
  WaitingMark& made = Templates::Clone(*mark.root, GameObject()).Get<WaitingMark>();
  made.GameObject().name = "Waits";
  made.Initialise(*_soundPlayer, [this, &made] {
    if (made.waits) _commands->ToggleDroneFocus(const_cast<IBuilding&>(*made.waits));
  });
  made.waits = &building;
  _marks.push_back(&made);
  return made;
}

void WaitingMarks::ShowLate(float) {
  constexpr float patience = 0.6f;  // many a building gets its builders at once
  if (!_cruiser) return;
  const std::vector<IBuilding*>& buildings = _cruiser->BuildingMonitor().AliveBuildings();
  for (WaitingMark* shown : _marks) {
    const bool stillWaits = shown->waits && _cruiser->IsAlive() &&
                            std::find(buildings.begin(), buildings.end(), shown->waits) != buildings.end() &&
                            Waits(*shown->waits);
    if (!stillWaits) shown->waits = nullptr;
    shown->GameObject().SetActive(stillWaits);
  }
  if (!_cruiser->IsAlive() ||
      std::none_of(buildings.begin(), buildings.end(), [this](const IBuilding* building) { return Waits(*building); }))
    return;

  const std::vector<IDroneConsumer*>& consumers = _cruiser->DroneManager().DroneConsumers().Items();
  const IDroneConsumer* const busiest = *std::max_element(
      consumers.begin(), consumers.end(),
      [](const IDroneConsumer* a, const IDroneConsumer* b) { return a->NumOfDrones() < b->NumOfDrones(); });
  const auto employer = std::find_if(buildings.begin(), buildings.end(),
                                     [&](const IBuilding* building) { return building->DroneConsumer() == busiest; });
  for (const IBuilding* building : buildings) {
    if (!Waits(*building)) continue;
    WaitingMark& shown = MarkOf(*building);
    shown.seconds += GetScene().GetClock().UnscaledDeltaTime();
    const bool canBeBuilt = building->DroneConsumer()->NumOfDronesRequired() <= _cruiser->DroneManager().NumOfDrones();
    const bool isAnyoneBusy = canBeBuilt && busiest->NumOfDrones() > 0;
    shown.ShowEmployer(isAnyoneBusy && employer != buildings.end() ? *employer : nullptr,
                       isAnyoneBusy && employer == buildings.end());
    shown.GameObject().SetActive(shown.seconds > patience);
    Place(shown);
  }
}

// Above the building's bar, and smaller the more of the sea is seen. What stands on the highest towers has it before
// the sky, not behind the buttons.
void WaitingMarks::Place(WaitingMark& shown) const {
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return;
  const Vector2 top = shown.waits->Position() + Vector2{0, shown.waits->HealthBar().Offset().y + 0.3f};
  const ui::Rect& display = ui::Rect::Of(GameObject());
  const float unitsPerMetre =
      (camera->WorldToScreen({1, 0}).x - camera->WorldToScreen({0, 0}).x) / std::max(0.01f, display.PixelsPerUnit());
  const float size = Clamp(unitsPerMetre / 40, 0.55f, 1);
  ui::Rect& rect = ui::Rect::Of(shown.GameObject());
  constexpr float upperBar = 124;
  const float halfHeight = size * rect.Size().y / 2;
  Vector2 middle = display.FromScreen(camera->WorldToScreen(top)) + Vector2{0, halfHeight};
  middle.y = std::min(middle.y, display.Box().max.y - upperBar - halfHeight);
  rect.SetOffset(middle);
  shown.GameObject().scale = {size, size};

  ui::CanvasGroup& group = shown.GameObject().Get<ui::CanvasGroup>();
  group.blocksPointer = !HidesLitPlace(rect.OnScreen());
  group.alpha = group.blocksPointer ? 1 : 0.3f;
}

// The player is about to build there.
bool WaitingMarks::HidesLitPlace(const Bounds& box) const {
  constexpr Vector2 toMiddle{0, 1.4f};
  const Camera& camera = *Camera::Main(GetScene());
  for (const SlotType type : {SlotType::Utility, SlotType::Mast, SlotType::Bow, SlotType::Platform, SlotType::Deck}) {
    for (const ISlot* slot : _cruiser->SlotAccessor().GetFreeSlots(type)) {
      if (slot->IsVisible() && box.Contains(camera.WorldToScreen(slot->Position() + toMiddle))) return true;
    }
  }
  return false;
}

}  // namespace warfleet::battle
