// The battle's heads-up display: health of both cruisers, drone counter, speeds, build menu and details.
#pragma once

#include "battle/combat/user_target.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class Camera;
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
class ICameraFocuser;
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

// Returns how many units of the display a metre of the battle takes up.
float UnitsPerMetre(const ui::Rect& display, const Camera& camera);

// A display-only panel that the tutorial can highlight.
class HighlightablePanel : public Component, public virtual IHighlightable {
 public:
  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& factory) override;
};

// The name and portrait that a cruiser's health bar shows.
struct Commander {
  std::string name;
  const Picture* portrait = nullptr;
  bool isMarked = false;  // marks the player in a match, where the opponent may have the same portrait
};

// Shows a cruiser's captain and health, flashes at every hit, and warns when health is low.
class CruiserHealthBar final : public HighlightablePanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ICruiser& cruiser, const Commander& commander);
  ui::Figure& Captain() const { return *captain; }

 private:
  void Update();
  void Flash();
  ui::Text *name = nullptr, *health = nullptr;
  ui::Image* dial = nullptr;
  ui::Figure* captain = nullptr;
  SceneObject* mark = nullptr;
  SceneObject* damageTakenIndicator = nullptr;
  SceneObject* lowHealthFeedback = nullptr;
  const ICruiser* _cruiser = nullptr;
};

// Shows how many drones the cruiser has, how many are idle, and how many are repairing.
class DronesPanel final : public HighlightablePanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ICruiser& cruiser, const IDroneManagerMonitor& droneManagerMonitor);
  void ShowFrame(float deltaTime) override;

 private:
  struct Shown {
    int all = -1, free = -1, repairing = -1;
    bool areIdle = false;
    bool operator==(const Shown&) const = default;
  };
  void MakeRoomForPauseButton();
  ui::Text *numOfDrones = nullptr, *numOfFreeDrones = nullptr, *numOfRepairers = nullptr;
  SceneObject *highlight = nullptr, *repairers = nullptr, *pauseButton = nullptr;
  ui::Rect* icon = nullptr;
  const ICruiser* _cruiser = nullptr;
  const IDroneManagerMonitor* _monitor = nullptr;
  Shown _shown;
};

// Closes the details when the player clicks the sea or the sky.
class InformatorDismisser final : public Component {
 public:
  void Initialise(IUIManager& uiManager, const Cruiser& player) {
    _uiManager = &uiManager;
    _player = &player;
  }
  bool OnPointer(const PointerEvent& event) override;

 private:
  IUIManager* _uiManager = nullptr;
  const Cruiser* _player = nullptr;
};

// Marks the enemy that the player has chosen as the target of all guns.
class TargetIndicatorController final : public Component, public virtual ITargetIndicator {
 public:
  void Show(Vector2 position) override;
  void Hide() override { GameObject().SetActive(false); }
};

// Highlights the building, unit or cruiser whose details are shown. While there are none, highlights the building that
// another one waits for.
class UserTargetTracker final : public Listener {
 public:
  UserTargetTracker(const ObservableValue<ITarget*>& itemShownInInformator,
                    const ObservableValue<ITarget*>& awaitedBuilding);

 private:
  void Highlight(ITarget* target, Colour colour);
  ITarget* _highlighted = nullptr;
};

// Connects the panels to a battle, and the UIManager to the panels.
class Hud final : public Component {
 public:
  struct Args {
    Battle& battle;
    UIManager& uiManager;
    Commander mine, theirs;
    const data::StaticData& staticData;
    IPlayerCruiserFocusHelper& playerCruiserFocusHelper;
    ICameraFocuser& cameraFocuser;
    NavigationPermitterManager& navigationPermitterManager;
    ITime& time;
  };
  Hud();
  ~Hud() override;
  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  // For a player whose cruiser is on the right: moves the drone counter next to the player's health bar, and the
  // buttons next to the enemy's.
  void SwapSides(SceneObject& menuButton);
  // Shows hints to new players. `readHints` stores which of them the player has read.
  void GiveHints(UIManager& uiManager, const Event<>& gameEnded, Preferences* readHints = nullptr);

  HudFilters& Filters() const { return *_filters; }
  const IDroneManagerMonitor& DroneMonitor() const { return *_droneManagerMonitor; }
  IHighlightable& PlayerCruiserHealthBar() const;
  IHighlightable& NumberOfDronesHighlightable() const;
  IBuildMenu& GetBuildMenu() const;
  IItemDetailsManager& ItemDetails() const;
  void SetPlace(const Picture& sky, const Colour& sea);  // shown behind the selected item
  ISpeedComponents& Speeds() const;
  IExplanationPanel& Explanation() const;
  WaitingMarks& GetWaitingMarks() const { return *waitingMarks; }
  // Returns the portrait beside the health bar, which can look happy, angry or taunting.
  ui::Figure& CaptainOf(Faction side) const { return HealthBarOf(side).Captain(); }
  NavigationButtonsPanel& Captains() const { return *captains; }
  SceneObject& PopLimitReachedFeedback() const { return *popLimitReachedFeedback; }
  void ShowUltraWarning();

 private:
  CruiserHealthBar& HealthBarOf(Faction side) const { return *cruiserHealth[static_cast<int>(side)]; }
  void ShowCruisers(const Args& args);
  void ShowWarnings(const Args& args);
  void FillBuildMenu(const Args& args);
  void ConnectDetails(const Args& args);
  void ConnectSpeeds(const Args& args);
  void ConnectHelp(const Args& args);
  void HighlightSelected();
  void TellWhenNoSlotIsFree(UIManager& uiManager);
  void ConnectUIManager(UIManager& uiManager);
  void LetCaptainsReact(Cruiser& cruiser);  // makes both captains react to the cruiser's losses
  bool IsTutorial() const;
  bool IsMatch() const;

  WaitingMarks* waitingMarks = nullptr;
  Attackers* attackers = nullptr;
  ui::ErrorMessageHandler* notice = nullptr;
  Losses* losses = nullptr;
  CruiserHealthBar* cruiserHealth[2] = {};  // indexed by faction; each is on its cruiser's side of the screen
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
  std::string _noPlace;  // text of the last notice that no slot is free for a building
  const IDroneManagerMonitor* _droneManagerMonitor = nullptr;
  std::unique_ptr<Listener> _colourController, _userTargetTracker;
};

}  // namespace warfleet::battle
