// The battle's display over the sea: health of both cruisers, the drone counter, speeds, build menu and details.
#pragma once

#include <functional>

#include "battle/combat/user_target.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class IPrioritisedSoundPlayer;
class ISingleSoundPlayer;
class ITime;
class Picture;
class Preferences;
}  // namespace warfleet
namespace warfleet::data {
class StaticData;
}
namespace warfleet::ui {
class ErrorMessageHandler;
class Figure;
class Image;
class Text;
}  // namespace warfleet::ui

namespace warfleet::battle {

class Attackers;
class Battle;
class Cruiser;
class BuildMenu;
class ExplanationPanel;
class HelpButton;
class HelpLabelManager;
class HelpLabels;
class HudFilters;
class IDroneManager;
class IDroneManagerMonitor;
class IExplanationPanel;
class IUIManager;
class ItemDetailsPanel;
class Losses;
class NavigationButtonsPanel;
class NavigationPermitterManager;
class SpeedPanelController;
class UIManager;
class WaitingMarks;

// Something of the display that only shows, and that the tutorial points at.
class HighlightablePanel : public Component, public virtual IHighlightable {
 public:
  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& factory) override;
};

// Who commands a cruiser.
struct Commander {
  std::string name;
  const Picture* portrait = nullptr;
  bool isMarked = false;  // as the player himself, where the other one could have the same face
};

// A cruiser's captain, and its health. It flashes with each blow, and warns when little is left.
class CruiserHealthBar final : public HighlightablePanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ICruiser& cruiser, const Commander& commander);
  ui::Figure& Captain() const { return *captain; }

 private:
  void Update();
  void FlashUp();
  ui::Text *name = nullptr, *health = nullptr;
  ui::Image* dial = nullptr;
  ui::Figure* captain = nullptr;
  SceneObject* mark = nullptr;
  SceneObject* damageTakenIndicator = nullptr;
  SceneObject* lowHealthFeedback = nullptr;
  const ICruiser* _cruiser = nullptr;
};

// How many drones there are, how many of them have nothing to do, and how many repair.
class DronesPanel final : public HighlightablePanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ICruiser& cruiser, const IDroneManagerMonitor& droneManagerMonitor);
  void ShowFrame(float deltaTime) override;

 private:
  ui::Text *numOfDrones = nullptr, *numOfFreeDrones = nullptr, *numOfRepairers = nullptr;
  SceneObject *highlight = nullptr, *repairers = nullptr;
  const ICruiser* _cruiser = nullptr;
  std::array<int, 3> _shown{-1, -1, -1};
};

// Closes the details when the sea or the sky is pressed.
class InformatorDismisser final : public Component {
 public:
  void Initialise(IUIManager& uiManager) { _uiManager = &uiManager; }
  bool OnPointer(const PointerEvent& event) override;

 private:
  IUIManager* _uiManager = nullptr;
};

// Marks everybody's target.
class TargetIndicatorController final : public Component, public virtual ITargetIndicator {
 public:
  void Show(Vector2 position) override;
  void Hide() override { GameObject().SetActive(false); }
};

// The thing whose details are shown stands out in the battle.
class UserTargetTracker final : public Listener {
 public:
  explicit UserTargetTracker(const ObservableValue<ITarget*>& itemShownInInformator);

 private:
  ITarget* _selectedTarget = nullptr;
};

// Joins the panels with a battle, and gives the manager all that it manages.
class Hud final : public Component {
 public:
  struct Args {
    Battle& battle;
    UIManager& uiManager;
    Commander mine, theirs;
    const data::StaticData& staticData;
    IPlayerCruiserFocusHelper& playerCruiserFocusHelper;
    NavigationPermitterManager& navigationPermitterManager;
    ITime& time;
  };
  Hud();
  ~Hud() override;
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  // For whose cruiser lies to the right: his builders stand beside his health, the buttons beside the enemy's.
  void ChangeSides(SceneObject& menuButton);
  // For those who are new to it.
  void GiveHints(UIManager& uiManager, const Event<>& gameEnded, Preferences* memory = nullptr);

  HudFilters& Filters() const { return *_filters; }
  const IDroneManagerMonitor& DroneMonitor() const { return *_droneManagerMonitor; }
  IHighlightable& PlayerCruiserHealthBar() const;
  IHighlightable& NumberOfDronesHighlightable() const;
  IBuildMenu& GetBuildMenu() const;
  IItemDetailsManager& ItemDetails() const;
  ISpeedComponents& Speeds() const;
  IExplanationPanel& Explanation() const;
  WaitingMarks& MarksOverWhatWaits() const { return *waitingMarks; }
  // Beside the health bars. They look happy, angry or taunting when they are told to.
  ui::Figure& CaptainOf(Faction side) const { return cruiserHealth[static_cast<int>(side)]->Captain(); }
  NavigationButtonsPanel& Captains() const { return *captains; }
  SceneObject& PopLimitReachedFeedback() const { return *popLimitReachedFeedback; }
  void ShowUltraWarning();

 private:
  void LetCaptainsReact(Cruiser& cruiser);  // to what it loses
  WaitingMarks* waitingMarks = nullptr;
  Attackers* attackers = nullptr;
  ui::ErrorMessageHandler* notice = nullptr;
  Losses* losses = nullptr;
  CruiserHealthBar* cruiserHealth[2] = {};  // by faction: each on its cruiser's side
  NavigationButtonsPanel* captains = nullptr;
  DronesPanel* drones = nullptr;
  BuildMenu* buildMenu = nullptr;
  SceneObject* popLimitReachedFeedback = nullptr;
  ItemDetailsPanel* itemDetails = nullptr;
  SpeedPanelController* speeds = nullptr;
  ExplanationPanel* explanation = nullptr;
  HelpButton* helpButton = nullptr;
  HelpLabels* helpLabels = nullptr;

  std::unique_ptr<HudFilters> _filters;
  std::unique_ptr<HelpLabelManager> _helpLabelManager;
  Battle* _battle = nullptr;
  std::string _noPlace;  // what was last said of the chosen card
  const IDroneManagerMonitor* _droneManagerMonitor = nullptr;
  std::unique_ptr<Listener> _colourController, _userTargetTracker;
};

}  // namespace warfleet::battle
