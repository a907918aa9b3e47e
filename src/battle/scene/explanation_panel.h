// The text box for the tutorial and the hints. It grows with its text, and shows a button only while the game is
// waiting for the player to press it. The box is between the build menu and the details: at the lower edge if there is
// room, and above the menu otherwise. Even on the widest phone, it is low enough not to hide the player's cruiser.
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
  virtual void DisplayText(const std::string& text) = 0;  // also shows the panel
  virtual const std::string& Text() const = 0;
  virtual const Event<>& TextChanged() const = 0;
  virtual bool IsAsking() const = 0;  // waiting for the player to press its button, Return or Space
  // While Return has another use, only Space presses the button.
  virtual void SetIgnoresReturn(bool ignoresReturn) = 0;
  virtual ui::ClickableTogglable& OkButton() const = 0;
  virtual ui::ClickableTogglable& DoneButton() const = 0;
};

// This button is only visible while it is enabled.
class ExplanationDismissButton final : public ui::CanvasGroupButton {
 protected:
  bool ToggleVisibility() const override { return true; }
};

class ExplanationPanel final : public Component, public virtual IExplanationPanel {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ISingleSoundPlayer& soundPlayer);  // hides the panel
  // Makes room for a help label, which is shown where the panel usually is.
  void MakeRoomForLabel(bool isShown) { _makesRoomForLabel = isShown; }

  bool IsVisible() const override { return GameObject().IsActive(); }
  void SetIsVisible(bool isVisible) override { GameObject().SetActive(isVisible); }
  void DisplayText(const std::string& text) override;
  void ShowFrame(float deltaTime) override;  // Return and Space press the button
  void ShowLate(float deltaTime) override;
  const std::string& Text() const override;
  const Event<>& TextChanged() const override { return _textChanged; }
  bool IsAsking() const override { return ShownButton(); }
  void SetIgnoresReturn(bool ignoresReturn) override { _ignoresReturn = ignoresReturn; }
  ui::ClickableTogglable& OkButton() const override { return *okButton; }
  ui::ClickableTogglable& DoneButton() const override { return *doneButton; }

 private:
  void FitText();
  Vector2 FindOffset() const;
  ExplanationDismissButton* ShownButton() const;

  ui::Text* text = nullptr;
  ExplanationDismissButton *okButton = nullptr, *doneButton = nullptr;
  bool _makesRoomForLabel = false, _ignoresReturn = false;
  ExplanationDismissButton* _lastShownButton = nullptr;  // shown in the last frame; null: none
  BuildMenu* buildMenu = nullptr;
  ui::Rect* details = nullptr;  // the panel in the lower right corner
  Event<> _textChanged;
};

}  // namespace warfleet::battle
