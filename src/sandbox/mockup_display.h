// The battle's display without a battle behind it: to judge how it looks and feels. Speed buttons, a build menu with real
// buildings, which are dragged onto the cruiser and rise there, and bars that move.
#pragma once

#include "engine/scene_object.h"
#include "engine/template.h"

namespace warfleet::battle {
class Building;
}
namespace warfleet::ui {
class Image;
class ObjectView;
class Rect;
class Tabs;
class Text;
}  // namespace warfleet::ui

namespace warfleet::sandbox {

class MockupCard;

class MockupDisplay final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;
  bool OnPointer(const PointerEvent& event) override;  // what nothing else takes moves the view

  void Select(MockupCard& card);
  void Drag(MockupCard& card, const PointerEvent& event);
  void Build(const SceneObject& building, SceneObject& place);

 private:
  struct Category {
    std::vector<Template<Component>> buildings;
    void AddFields(Fields& fields);
  };
  struct Rising {
    SceneObject* object;
    float built;
  };
  void Show(int category);
  void SetSpeed(int speed);

  std::vector<Category> _categories;
  int _numOfDrones = 10;
  ui::Tabs *_categoryTabs = nullptr, *_speeds = nullptr;
  SceneObject *_cards = nullptr, *_cruiser = nullptr, *_camera = nullptr;
  ui::Text *_drones = nullptr, *_ownHealth = nullptr, *_enemyHealth = nullptr;
  ui::Image *_ownBar = nullptr, *_enemyBar = nullptr;
  ui::Text *_name = nullptr, *_health = nullptr, *_cost = nullptr, *_time = nullptr, *_description = nullptr;
  ui::ObjectView *_picture = nullptr, *_dragged = nullptr;
  std::vector<Rising> _rising;
  int _dronesAtWork = 6;
  float _own = 0.83f, _enemy = 0.57f;
};

// A building of the menu.
class MockupCard final : public Component {
 public:
  void Show(const SceneObject& newBuilding, int dronesAtHand);
  bool OnPointer(const PointerEvent& event) override;
  const SceneObject* building = nullptr;  // its template
  const battle::Building* Building() const;  // none while nobody has made it
};

// Where something can be built. It lights up when a building that fits is held over it.
class MockupPlace final : public Component {
 public:
  void SetKind(const std::string& slot);
  bool Fits(const MockupCard& card) const;
  bool OnPointer(const PointerEvent& event) override;
  MockupDisplay* display = nullptr;
  bool isFree = true;

 private:
  std::string _type;
};

}  // namespace warfleet::sandbox
