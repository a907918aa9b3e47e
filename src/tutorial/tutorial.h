// Leads a new player through the first battle. The script reads from top to bottom: what is explained, what is pointed
// at, and what the player has to do before it goes on.
#pragma once

#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "battle/scene/i_camera.h"
#include "core/highlightable.h"
#include "engine/base/task.h"
#include "engine/input/input.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class IPrefabKey;
}  // namespace warfleet
namespace warfleet::battle {
class BattleSceneGod;
class IExplanationPanel;
struct TutorialParts;
}  // namespace warfleet::battle
namespace warfleet::tutorial {

class HighlighterInitialiser;
class ICoreHighlighter;

class Tutorial final : public Component {
 public:
  Tutorial();
  ~Tutorial() override;
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;  // keys press what is lit, and are spoken of when they are used
  void ShowLate(float deltaTime) override;   // the light follows what it falls on

  bool IsCompleted() const { return _isCompleted; }
  const std::string& CurrentStep() const { return _step; }  // the text that is shown, by its key
  std::optional<Vector2> PlaceToPress() const;              // the middle of what is lit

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
    bool isAircraft;
  };

  Task<> Play();
  // The chapters.
  Task<> LookAround();
  Task<> ConstructDroneStation();
  Task<> MeetEnemy(EnemyUnit enemy);
  Task<> FocusDrones();
  Task<> ChangeSpeed();
  Task<> Win();

  // What they are made of.
  Task<> Explain(std::string key, Place what = nullptr, Dismiss dismiss = Dismiss::Ok,
                 std::vector<std::string> names = {});
  Task<> LookAt(Focus focus);
  Task<> Build(BuildingCategory category, const IPrefabKey& key, battle::SlotSpecification slot, std::string text,
               bool waits);
  Task<> WaitUntilCompleted(battle::IBuildable& buildable);
  void Say(const std::string& key, const std::vector<std::string>& names = {});
  static std::string WordsOf(const std::string& key);  // for whoever plays with mouse, fingers or keys
  template <class... Events>
  Completion<> Next(const Events&... events);  // whichever comes first

  Place On(IHighlightable& element) const;
  Place On(const battle::ITarget& target) const;
  Place On(const SceneObject& element) const;
  Place On(const battle::ISlot& slot) const;
  void End();

  std::string NameOf(const IPrefabKey& building) const;

  battle::BattleSceneGod* battleScene = nullptr;
  HighlighterInitialiser* highlighterInitialiser = nullptr;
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
  std::vector<std::string> _names;  // in its words
  std::optional<Means> _saidFor;
  bool _isCompleted = false;
  bool _hasEnded = false;  // a cruiser has gone down: nothing stands over that
};

}  // namespace warfleet::tutorial
