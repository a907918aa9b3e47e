// What the player loses is noticed, wherever he looks: a bell, a word, and for a while its picture where a
// building stood, finished or begun. Small boats go down without a word. So is what threatens the whole sea.
#pragma once

#include "engine/base/event.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"

namespace warfleet {
class AudioClip;
class ISingleSoundPlayer;
}  // namespace warfleet
namespace warfleet::ui {
class ErrorMessageHandler;
class ObjectView;
}  // namespace warfleet::ui

namespace warfleet::battle {

class Battle;
class IBuildable;
class IBuilding;

class LossMark final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const IBuilding& lost);
  void ShowLate(float deltaTime) override;  // stays where it stood when the view moves

 private:
  ui::ObjectView* picture = nullptr;
  float seconds = 8;
  Vector2 _place;
};

class Losses final : public Component {
 public:
  struct Args {
    const Battle& battle;
    ui::ErrorMessageHandler& notice;
    ISingleSoundPlayer& soundPlayer;
  };
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void ShowFrame(float deltaTime) override;
  // The player takes it down himself, which another device may do a moment later.
  void Expect(const IBuilding& building) { _takenDown.push_back(&building); }
  const Event<>& BuildingLost() const { return _buildingLost; }
  void Tell(std::string line);

 private:
  void Tell(const IBuildable& lost);
  Template<LossMark> mark;
  const AudioClip* sound = nullptr;
  std::optional<Args> _args;
  std::vector<const IBuilding*> _takenDown;
  Event<> _buildingLost;
  std::vector<std::string> _untold;  // lines that wait until another notice has been read
};

}  // namespace warfleet::battle
