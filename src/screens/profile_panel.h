// Who the player is: name, captain, rank, and how far it is to the next one.
#pragma once

#include <vector>

#include "engine/objects/template.h"
#include "screens/screen_controller.h"
#include "ui/buttons.h"

namespace warfleet::ui {
class DestructionRanker;
class Figure;
class Image;
class Slider;
class Text;
class TextInput;
}  // namespace warfleet::ui

namespace warfleet::screens {

// What others see of the player: it is stored here, and in his account, where the leaderboard reads it.
class IdentityPopup : public ScreenController {
 protected:
  // What cannot be told now is told at the next start. Throws when the service refuses.
  Task<> TellAccount();
};

// Asks for the player's name.
class InputNamePopupPanelController final : public IdentityPopup {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;
  Task<> ApplyName();
  const Event<>& Changed() const { return _changed; }
  const Event<>& Closed() const { return _closed; }  // with a name or without
  // Whether it is time to ask: once, before others meet him.
  static bool IsWanted();

 protected:
  void OnInitialise() override;

 private:
  void SetName(const std::string& name);
  ui::Image* charlieImage = nullptr;
  ui::TextInput* inputField = nullptr;
  ui::CanvasGroupButton* applyBtn = nullptr;
  SceneObject *spinner = nullptr, *btnLabel = nullptr;
  bool _isSaving = false;
  Event<> _changed, _closed;
};

class CaptainSelectionItemController final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  ui::Image* captainImage = nullptr;
  ui::Text* captainName = nullptr;
};

// The captains that the player owns. Nothing changes until one is selected.
class CaptainSelectorPanel final : public IdentityPopup {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override { DisplayOwnedCaptains(); }
  void Cancel() override { GameObject().SetActive(false); }
  Task<> Select();
  // False: there was no choice, or it could not be stored and is as before.
  Task<bool> SaveCurrentItem();
  const Event<>& Changed() const { return _changed; }

 private:
  void DisplayOwnedCaptains();
  void Choose(size_t item);

  struct Item {
    int captain;
    CaptainSelectionItemController* button;
  };
  SceneObject* itemContainer = nullptr;
  Template<CaptainSelectionItemController> captainItemPrefab;
  ui::Image* figure = nullptr;
  ui::Text *captainName = nullptr, *description = nullptr;
  ui::CanvasGroupButton* selectButton = nullptr;
  SceneObject *spinner = nullptr, *label = nullptr, *alone = nullptr;
  std::vector<Item> _items;
  int _chosen = -1;  // a captain's index
  bool _isSaving = false;
  Event<> _changed;
};

class ProfilePanelScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void OnDismissing() override;

 protected:
  void OnInitialise() override;

 private:
  void Refresh();
  void Open(ScreenController& popup);

  ui::Text *playerName = nullptr, *captainName = nullptr, *currentXPString = nullptr, *totalDamage = nullptr,
           *notorietyScore = nullptr;
  ui::Image* captainImage = nullptr;
  ui::DestructionRanker *rank = nullptr, *nextRank = nullptr;
  ui::Slider* xpBar = nullptr;
  CaptainSelectorPanel* captainsPanel = nullptr;
  InputNamePopupPanelController* captainNamePopupPanel = nullptr;
};

}  // namespace warfleet::screens
