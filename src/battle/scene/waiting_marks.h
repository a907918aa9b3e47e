// Whoever holds all builders keeps them, and what is placed next waits. Here that is seen: over each thing of the
// player's that waits stands a mark with a picture of what has the builders, and a press on it calls them.
#pragma once

#include "engine/template.h"
#include "ui/buttons.h"

namespace warfleet::ui {
class ObjectView;
class Tooltip;
}  // namespace warfleet::ui

namespace warfleet::battle {

class IBuilding;
class ICruiser;
class IPlayerCommands;

class WaitingMark final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void ShowEmployer(const IBuilding* building, bool isRepair);

  const IBuilding* waits = nullptr;
  float seconds = 0;  // since it began to wait

 private:
  ui::ObjectView* employer = nullptr;
  SceneObject *repair = nullptr, *missing = nullptr;
  ui::Tooltip* tip = nullptr;
  std::optional<std::pair<const IBuilding*, bool>> _shown;
};

class WaitingMarks final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ICruiser& cruiser, IPlayerCommands& commands, ISingleSoundPlayer& soundPlayer);
  void ShowLate(float deltaTime) override;

 private:
  bool Waits(const IBuilding& building) const;
  WaitingMark& MarkOf(const IBuilding& building);
  void Place(WaitingMark& shown) const;
  bool HidesLitPlace(const Bounds& box) const;  // pixels

  Template<WaitingMark> mark;
  const ICruiser* _cruiser = nullptr;
  IPlayerCommands* _commands = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  std::vector<WaitingMark*> _marks;  // those without a building are not shown
};

}  // namespace warfleet::battle
