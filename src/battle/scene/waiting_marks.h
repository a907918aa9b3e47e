// Marks the player's buildings that are waiting for something. Builders stay with a building until the player calls
// them away, so new buildings may have to wait. An hourglass marks each waiting building, and pressing it calls
// builders there. A factory is marked if there is no room for its units, if they are shot before they are finished, or
// if no unit has been chosen. Pressing that mark shows what the factory can build.
//
// A call-out in the corner says in words what the building waits for that is quickest to build.
#pragma once

#include "core/observable.h"
#include "engine/objects/template.h"
#include "ui/buttons.h"

namespace warfleet {
class Camera;
}

namespace warfleet::battle {

class BuildMenu;
class IBuilding;
class ICruiser;
class IPlayerCommands;
class ITarget;
class IUIManager;

// A mark on a building, or the call-out, which also has a picture of the building and words.
class WaitingMark final : public ui::CanvasGroupButton {
 public:
  // Why a building is waiting.
  enum class Cause { Building, Repair, Nobody, Missing, NoRoom, UnderFire, NoSky, NoUnit };

  void AddFields(Fields& fields) override;
  struct Reason {
    Cause cause;
    IBuilding* busyBuilding = nullptr;       // where the builders are
    std::optional<Cause> busyWaitsFor = {};  // why they do nothing there, if that is a factory without room
    bool operator==(const Reason&) const = default;
  };
  void Show(const Reason& reason);
  void PointAt(float x);  // moves the tail this far from the middle, or hides it if that is beyond the mark
  bool IsAboutLaunch() const { return _shown && _shown->reason.cause >= Cause::NoRoom; }
  bool NeedsMoreBuilders() const { return _shown && _shown->reason.cause == Cause::Missing; }
  bool CanCall() const { return _shown && _shown->reason.cause < Cause::Missing; }

  IBuilding* waitingBuilding = nullptr;
  float waitedForS = 0;  // since the building began to wait

 private:
  void ShowWords(const std::string& detail);
  ui::ObjectView* picture = nullptr;  // the picture and the words: null on a building
  ui::Text *name = nullptr, *caption = nullptr, *advice = nullptr;
  ui::Image* icon = nullptr;
  SceneObject* tail = nullptr;                                  // null in the call-out
  ui::ButtonLook *waitingLook = nullptr, *readyLook = nullptr;  // readyLook: for a factory without orders
  const Picture *hourglassIcon = nullptr, *factoryIcon = nullptr;
  ui::Tooltip* tip = nullptr;
  struct Shown {
    const IBuilding* building;
    Reason reason;
    int numOfDronesRequired;
    bool operator==(const Shown&) const = default;
  };
  std::optional<Shown> _shown;
};

class WaitingMarks final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOff() override;
  void Initialise(const ICruiser& cruiser, IPlayerCommands& commands, IUIManager& uiManager,
                  ISingleSoundPlayer& soundPlayer);
  void ShowLate(float deltaTime) override;
  static bool Waits(const ICruiser& cruiser, const IBuilding& building);
  // ReminderDue is raised every few seconds while a building is waiting for builders that the player could call.
  // ReminderObsolete is raised when the player has called them, or when no building is waiting for a call any more.
  const Event<>& ReminderDue() const { return _reminderDue; }
  const Event<>& ReminderObsolete() const { return _reminderObsolete; }
  // The building whose builders the call-out names, or null.
  const ObservableValue<ITarget*>& AwaitedBuilding() const { return _awaitedBuilding; }

 private:
  bool HasNoUnit(const IBuilding& building) const;
  bool Waits(const IBuilding& building) const { return Waits(*_cruiser, building) || HasNoUnit(building); }
  WaitingMark::Reason FindReason(const IBuilding& waiting) const;
  WaitingMark::Reason FindWhyNobodyBuilds(const IBuilding& waiting) const;
  IBuilding* FindQuickestToBuild() const;  // the quickest of those that are waiting, or null
  void Press(WaitingMark& pressed);
  void UpdateReminder(const WaitingMark* quickest);
  void UpdateCallOut(const WaitingMark* quickest);
  void HideCallOut();
  bool IsInView(const WaitingMark& shown) const;
  void FreeUnneededMarks();
  void UpdateMark(IBuilding& building);  // called in each frame
  WaitingMark& MarkOf(IBuilding& building);
  WaitingMark* FindMark(const IBuilding* building) const;  // null: finds an unused mark
  WaitingMark& AddMark();
  void Place(WaitingMark& shown);
  float FindScale(const Camera& camera) const;
  Bounds FindArea(float x) const;
  Vector2 FindTop(const IBuilding& building, const Camera& camera) const;
  static Vector2 FindPlaceAbove(Vector2 top, Vector2 size, const Bounds& area);
  const Bounds* FindOverlapped(Vector2 middle, Vector2 size) const;
  Vector2 FindRoom(Vector2 middle, Vector2 size, const Bounds& area) const;
  void FadeWhereInTheWay(WaitingMark& shown) const;
  bool HidesHighlightedSlot(const Bounds& box) const;  // box: in pixels
  bool HidesConstruction(const Bounds& box) const;

  Template<WaitingMark> mark;
  WaitingMark* callOut = nullptr;
  SceneObject* labels = nullptr;  // the help labels, which hide all marks while they are shown
  std::vector<SceneObject*> callOutGivesWayTo;
  BuildMenu* buildMenu = nullptr;
  ui::ErrorMessageHandler* notice = nullptr;  // the call-out gives way to this, too
  const ICruiser* _cruiser = nullptr;
  IPlayerCommands* _commands = nullptr;
  IUIManager* _uiManager = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  std::vector<WaitingMark*> _marks;  // marks without a building are hidden, and reused later
  std::vector<Bounds> _takenAreas;   // covered by the marks placed so far in this frame
  bool _canCall = false;             // whether the player could call builders in the last frame
  float _sinceReminderInS = 0;       // since the last reminder, or since the player could first call builders
  Event<> _reminderDue, _reminderObsolete;
  ObservableValue<ITarget*> _awaitedBuilding;
};

}  // namespace warfleet::battle
