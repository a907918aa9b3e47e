// The text box of the tutorial and of the hints. It is as high as its words, and a button shows only while it is waited
// for. It lies beside the categories of the build menu, and on top of the cards while these are out: low enough for the
// player's cruiser to be seen on the longest phone.
#pragma once

#include <string>

#include "ui/buttons.h"

namespace warfleet::battle {

class BuildMenu;

class IExplanationPanel {
 public:
  virtual ~IExplanationPanel() = default;
  virtual bool IsVisible() const = 0;
  virtual void SetIsVisible(bool isVisible) = 0;
  virtual void DisplayText(const std::string& text) = 0;  // shows the panel as well
  virtual const std::string& Text() const = 0;
  virtual const Event<>& TextChanged() const = 0;
  virtual bool IsAsking() const = 0;          // for a press on one of its buttons, which Return and Space do as well
  virtual void LeaveReturn(bool isLeft) = 0;  // to whatever else it would press: Space is enough
  virtual ui::ClickableTogglable& OkButton() const = 0;
  virtual ui::ClickableTogglable& DoneButton() const = 0;
};

// Is there exactly while it is enabled.
class ExplanationDismissButton final : public ui::CanvasGroupButton {
 protected:
  bool ToggleVisibility() const override { return true; }
};

class ExplanationPanel final : public Component, public virtual IExplanationPanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ISingleSoundPlayer& soundPlayer);  // hides it
  // Of the help, where a hint usually is.
  void MakeRoomForLabel(bool isShown) { _makesRoomForLabel = isShown; }

  bool IsVisible() const override { return GameObject().IsActive(); }
  void SetIsVisible(bool isVisible) override { GameObject().SetActive(isVisible); }
  void DisplayText(const std::string& text) override;
  void ShowFrame(float deltaTime) override;  // the keys for its buttons
  void ShowLate(float deltaTime) override;
  const std::string& Text() const override;
  const Event<>& TextChanged() const override { return _textChanged; }
  bool IsAsking() const override { return ShownButton(); }
  void LeaveReturn(bool isLeft) override { _leavesReturn = isLeft; }
  ui::ClickableTogglable& OkButton() const override { return *okButton; }
  ui::ClickableTogglable& DoneButton() const override { return *doneButton; }

 private:
  Vector2 WayDown() const;
  ExplanationDismissButton* ShownButton() const;

  ui::Text* text = nullptr;
  ExplanationDismissButton *okButton = nullptr, *doneButton = nullptr;
  bool _makesRoomForLabel = false, _leavesReturn = false;
  ExplanationDismissButton* _button = nullptr;  // of them that which is shown
  BuildMenu* buildMenu = nullptr;
  Event<> _textChanged;
};

}  // namespace warfleet::battle
