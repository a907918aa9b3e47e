// Marks at the edge of the screen that show what is attacking the player's cruiser from out of view. There is one mark
// for each kind of attacker.
#pragma once

#include "engine/objects/template.h"
#include "ui/buttons.h"

namespace warfleet::battle {

class Cruiser;
class IBuildable;
class ICameraFocuser;
class IUIManager;

class AttackerMark final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void Show(const IBuildable& attacker, int number);
  const IBuildable* Attacker() const { return _attacker; }  // one attacker of the kind that the mark stands for

 private:
  ui::ObjectView* picture = nullptr;
  ui::Text* count = nullptr;
  ui::Tooltip* tip = nullptr;
  const IBuildable* _attacker = nullptr;
  std::string _kind;
  int _number = 0;
};

class Attackers final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const Cruiser& mine, const Cruiser& theirs, IUIManager& uiManager, ICameraFocuser& cameraFocuser,
                  ISingleSoundPlayer& soundPlayer);
  void ShowFrame(float deltaTime) override;

 private:
  struct Kind {
    const IBuildable* example;
    int number;
  };
  size_t CountPlaces() const;
  void FindKinds();
  void Note(const IBuildable& attacker);
  bool IsSeen(const IBuildable& attacker) const;
  AttackerMark& MarkOf(size_t place);
  void LookAt(const IBuildable& attacker) const;

  Template<AttackerMark> mark;
  ui::Rect* details = nullptr;
  const Cruiser* _mine = nullptr;
  const Cruiser* _theirs = nullptr;
  IUIManager* _uiManager = nullptr;
  ICameraFocuser* _cameraFocuser = nullptr;
  ISingleSoundPlayer* _soundPlayer = nullptr;
  std::vector<Kind> _kinds;
  std::vector<AttackerMark*> _marks;
  float _untilNextLook = 0;
};

}  // namespace warfleet::battle
