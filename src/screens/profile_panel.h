// The player's profile: name, captain, rank, and the progress to the next rank.
#pragma once

#include <vector>

#include "engine/objects/template.h"
#include "screens/screen_controller.h"
#include "ui/buttons.h"

namespace warfleet::ui {
class DestructionRanker;
class TextInput;
}  // namespace warfleet::ui

namespace warfleet::screens {

// Base of the popups that change what other players see: the player's name and captain. Both are stored on this device,
// and in the online account for the leaderboard.
class IdentityPopup : public ScreenController {
 protected:
  // Sends the name and captain to the online account. If the game is offline, the next start tries again. Throws if the
  // service refuses the change.
  Task<> UpdateAccount();
};

// Asks for the player's name.
class InputNamePopupPanelController final : public IdentityPopup {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override { Close(); }
  Task<> ApplyName();
  const Event<>& Changed() const { return _changed; }
  const Event<>& Closed() const { return _closed; }  // raised even if the player didn't enter a name
  // Returns whether to ask for a name now. The player is asked only once, before the first online match.
  static bool ShouldAsk();

 protected:
  void OnInitialise() override;

 private:
  void Close();
  void SetName(const std::string& name);
  void SetSaving(bool isSaving);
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

// Lists the captains that the player owns. The choice takes effect only when the player presses Select.
class CaptainSelectorPanel final : public IdentityPopup {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override { DisplayOwnedCaptains(); }
  void Cancel() override { Close(); }
  Task<> Select();
  // Returns false if no captain is chosen, or if the choice couldn't be stored and was undone.
  Task<bool> SaveCurrentItem();
  const Event<>& Changed() const { return _changed; }

 private:
  void Close() { GameObject().SetActive(false); }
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
  SceneObject *spinner = nullptr, *label = nullptr;
  SceneObject* atHelm = nullptr;  // takes the place of the button for the captain who is at the helm
  SceneObject* market = nullptr;  // the card that leads to the market
  std::vector<Item> _items;
  int _chosen = -1;  // index of the chosen captain; -1: none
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
  void ShowRank(int64_t score);
  void Open(ScreenController& popup);

  ui::Text *playerName = nullptr, *currentXPString = nullptr, *totalDamage = nullptr, *notorietyScore = nullptr;
  ui::Image* captainImage = nullptr;
  ui::DestructionRanker *rank = nullptr, *nextRank = nullptr;
  ui::Slider* xpBar = nullptr;
  CaptainSelectorPanel* captainsPanel = nullptr;
  InputNamePopupPanelController* captainNamePopupPanel = nullptr;
};

}  // namespace warfleet::screens
