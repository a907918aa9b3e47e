// Whoever holds all builders keeps them, and what is placed next waits. Here that is seen: over each thing of the
// player's that waits stands an hourglass, and a press on it calls the builders. One of them says in words for what it
// waits and what a press does: that over what is built soonest. A factory whose ships find no room, or are shot on the
// slip, has a mark, too: a press shows what else it could build. So has one that nobody has told what to build.
#pragma once

#include "engine/objects/template.h"
#include "ui/buttons.h"

namespace warfleet {
class Picture;
}
namespace warfleet::ui {
class Image;
class Text;
class Tooltip;
}  // namespace warfleet::ui

namespace warfleet::battle {

class IBuilding;
class ICruiser;
class IPlayerCommands;
class IUIManager;

class WaitingMark final : public ui::CanvasGroupButton {
 public:
  // For what a building waits.
  enum class Cause { Building, Repair, Nobody, Missing, NoRoom, UnderFire, NoSky, NoUnit };
  friend const char* NamesOf(Cause) { return "Building Repair Nobody Missing NoRoom UnderFire NoSky NoUnit"; }

  void AddFields(Fields& fields) override;
  void Show(Cause cause, const IBuilding* employer = nullptr);  // whoever has the builders
  void Speak(bool inWords);                                     // or only with an hourglass
  bool IsOfLaunch() const { return _shown && _shown->cause >= Cause::NoRoom; }
  bool NeedsMoreBuilders() const { return _shown && _shown->cause == Cause::Missing; }
  bool CanCall() const { return _shown && _shown->cause < Cause::Missing; }

  const IBuilding* waits = nullptr;
  float seconds = 0;  // since it began to wait

 private:
  SceneObject* words = nullptr;
  ui::Text *caption = nullptr, *advice = nullptr;
  ui::Image* icon = nullptr;
  const Picture *hourglass = nullptr, *factory = nullptr;
  Vector2 sizeWithWords, sizeWithout;
  ui::Tooltip* tip = nullptr;
  struct Shown {
    Cause cause;
    const IBuilding* employer;
    int numOfDronesRequired;
    bool operator==(const Shown&) const = default;
  };
  std::optional<Shown> _shown;
};

class WaitingMarks final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ICruiser& cruiser, IPlayerCommands& commands, IUIManager& uiManager,
                  ISingleSoundPlayer& soundPlayer);
  void ShowLate(float deltaTime) override;
  static bool Waits(const ICruiser& cruiser, const IBuilding& building);
  // Again and again, while something could have builders if the player called them; and that he did, or that nothing
  // waits for a call any more.
  const Event<>& WaitsUncalled() const { return _waitsUncalled; }
  const Event<>& NeedsNoCall() const { return _needsNoCall; }

 private:
  bool HasNoUnit(const IBuilding& building) const;
  bool Waits(const IBuilding& building) const { return Waits(*_cruiser, building) || HasNoUnit(building); }
  void ShowCause(WaitingMark& shown) const;
  const IBuilding* BuiltSoonest() const;  // of those that wait
  void Press(WaitingMark& pressed);
  void Remind(const WaitingMark* speaker);
  WaitingMark& MarkOf(const IBuilding& building);
  void Place(WaitingMark& shown);
  Vector2 FindRoom(Vector2 middle, Vector2 size, const Bounds& seen) const;
  bool HidesLitPlace(const Bounds& box) const;  // pixels
  bool HidesWork(const Bounds& box) const;

  Template<WaitingMark> mark;
  SceneObject* givesWayTo = nullptr;  // explanations, which take its place meanwhile
  const ICruiser* _cruiser = nullptr;
  IPlayerCommands* _commands = nullptr;
  IUIManager* _uiManager = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  std::vector<WaitingMark*> _marks;  // those without a building are not shown
  std::vector<Bounds> _placed;       // in this frame
  float _uncalledFor = 0;            // seconds
  bool _couldCall = false;
  Event<> _waitsUncalled, _needsNoCall;
};

}  // namespace warfleet::battle
