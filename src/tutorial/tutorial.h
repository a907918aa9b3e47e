// Guides a new player through the first battle. The script reads from top to bottom: what is explained, what is
// highlighted, and what the player has to do before the script continues.
#pragma once

#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "battle/scene/i_camera.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class IPrefabKey;
}  // namespace warfleet
namespace warfleet::battle {
class BattleSceneGod;
class IExplanationPanel;
struct TutorialParts;
}  // namespace warfleet::battle
namespace warfleet::ui {
class CanvasGroup;
}
namespace warfleet::tutorial {

class HighlighterInitialiser;
class ICoreHighlighter;

class Tutorial final : public Component {
 public:
  Tutorial();
  ~Tutorial() override;
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;  // keys press the highlighted object; the text adapts to the input device
  void ShowLate(float deltaTime) override;   // moves the highlight along with moving objects, and fades buttons

  bool IsCompleted() const { return _isCompleted; }
  const std::string& CurrentStep() const { return _step; }  // the key of the displayed text
  std::optional<Vector2> PlaceToPress() const;              // the centre of the highlighted object

 private:
  using Place = std::function<HighlightArgs()>;
  using Focus = void (battle::ICameraFocuser::*)();
  enum class Dismiss { Ok, Done };
  struct EnemyUnit {
    const IPrefabKey& factory;
    const IPrefabKey& unit;
    const IPrefabKey& defence;
    battle::SlotSpecification slot;
    Focus focus;
  };

  Task<> Play();
  void Prepare();
  // The chapters and their parts.
  Task<> LookAround();
  Task<> TryNavigationButtons();
  Task<> MoveCamera();
  Task<> ConstructDroneStation();
  Task<> MeetEnemy(EnemyUnit enemy);
  Task<battle::IFactory*> BuildEnemyFactory(const IPrefabKey& key);
  Task<battle::IUnit*> StartEnemyUnit(battle::IFactory& factory, const IPrefabKey& key);
  Task<> RepelEnemy(battle::IFactory& factory, battle::IUnit& unit);
  Task<> HurryAircraft(battle::IUnit& unit);
  Task<> FocusDrones();
  Task<> ShowBuildersButton();
  Task<> SelectLastStarted();
  Task<> ChangeSpeed();
  Task<> Win();

  // The steps of a chapter.
  Task<> Explain(std::string key, Place what = nullptr, Dismiss dismiss = Dismiss::Ok,
                 std::vector<std::string> names = {});
  Task<> LetTry(std::string key, std::vector<std::string> names = {});  // until the player presses "Done"
  Task<> LookAt(Focus focus);
  // Order makes the player order a building. Build also waits until it is finished.
  Task<battle::IBuilding*> Order(BuildingCategory category, const IPrefabKey& key, battle::SlotSpecification wanted,
                                 std::string text);
  Task<> Build(BuildingCategory category, const IPrefabKey& key, battle::SlotSpecification wanted, std::string text);
  Task<> OpenCategory(BuildingCategory category);
  Task<> PlaceBuilding(battle::IBuildableButton& card, battle::ISlot& slot);
  void Permit(const IPrefabKey* building, const battle::ISlot* slot);  // null: permits none
  battle::IBuildableButton& CardOf(BuildingCategory category, const IPrefabKey& key) const;
  Task<> WaitUntilCompleted(battle::IBuildable& buildable);
  void Say(const std::string& key, const std::vector<std::string>& names = {});
  void SayWords(const std::string& words);
  static std::string WordsOf(const std::string& key);  // the text for the current input device: mouse, touch or keys
  template <class... Events>
  Completion<> EitherOf(const Events&... events);  // completes with the first of these events
  Completion<> Next(const auto& event) { return EitherOf(event); }

  Place On(IHighlightable& element) const;
  Place On(const battle::ITarget& target) const;
  Place On(const SceneObject& element) const;
  Place On(const battle::ISlot& slot) const;
  bool IsAnswerShown() const;
  void PressHighlighted();
  void FadeButtons();
  void End();

  std::string NameOf(const IPrefabKey& building) const;

  battle::BattleSceneGod* battleScene = nullptr;
  HighlighterInitialiser* highlighterInitialiser = nullptr;
  // Buttons that distract the player from steps that don't need them.
  ui::CanvasGroup *speeds = nullptr, *views = nullptr, *buildMenu = nullptr, *menuButton = nullptr;
  ICoreHighlighter* _highlighter = nullptr;
  std::unique_ptr<battle::TutorialParts> _parts;
  battle::IExplanationPanel* _panel = nullptr;
  Place _highlighted;
  battle::IBuilding* _lastStarted = nullptr;
  struct Wait {
    Subscription subscription;
    Completion<> raised;
  };
  std::vector<Wait> _waits;
  std::string _step;
  std::vector<std::string> _names;      // inserted into the text of the current step
  std::optional<InputDevice> _saidFor;  // device that the text is for; empty: the text stays when the device changes
  bool _isOrdering = false;             // the player has to choose a building and its slot
  bool _isCompleted = false;
  bool _hasEnded = false;  // a cruiser has sunk, and no text or highlight may cover it
};

}  // namespace warfleet::tutorial
