// Tells the player about lost buildings and large units, wherever the camera is. Each loss rings a bell and shows a
// notice, and a lost building also leaves a mark where it stood. The loss of small boats isn't reported. Also warns of
// the enemy's ultras, and of the Huntress, who damages both sides in the middle of the sea.
#pragma once

#include "engine/objects/template.h"

namespace warfleet {
class AudioClip;
class ISingleSoundPlayer;
}  // namespace warfleet
namespace warfleet::ui {
class ErrorMessageHandler;
class Rect;
class Text;
}  // namespace warfleet::ui

namespace warfleet::battle {

class Battle;
class HuntressUnit;
class IBuildable;
class IBuilding;
class IExplanationPanel;
class IUnit;

class LossMark final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const IBuilding& lost);
  void OmitName();  // makes room for a newer mark
  bool IsOver(const IBuilding& building) const;
  void ShowLate(float deltaTime) override;  // keeps the mark over the same place when the view moves

 private:
  ui::Text* word = nullptr;
  ui::Rect* tail = nullptr;
  float seconds = 8;
  Vector2 _place;
};

class Losses final : public Component {
 public:
  struct Args {
    const Battle& battle;
    ui::ErrorMessageHandler& notice;
    const IExplanationPanel& hint;
    ISingleSoundPlayer& soundPlayer;
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void ShowFrame(float deltaTime) override;
  // Call this before the player demolishes a building, so that it isn't reported as lost. On a guest's device, the
  // building only disappears a moment later.
  void Expect(const IBuilding& building) { _takenDown.push_back(&building); }
  const Event<>& BuildingLost() const { return _buildingLost; }
  void Tell(std::string line);

 private:
  struct News {
    std::string line;
    bool isLoss;
  };
  void WarnOf(const HuntressUnit& huntress);
  void OnBuildingDestroyed(const IBuilding& building);
  void MarkPlaceOf(const IBuilding& lost);
  void OnUnitDestroyed(const IUnit& unit);
  void Tell(const IBuildable& lost);
  void Add(News news);
  bool Show(const News& news) const;  // false if another notice is still shown
  Template<LossMark> mark;
  const AudioClip* sound = nullptr;
  std::optional<Args> _args;
  std::vector<const IBuilding*> _takenDown;
  Event<> _buildingLost;
  std::vector<News> _untold;  // notices that wait until the current one has been read
  News _last{};               // the last notice
};

}  // namespace warfleet::battle
