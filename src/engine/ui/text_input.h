// A text field.
//
//   "+Name": { extends: "Ui/TextField", TextInput: { mostCharacters: 20, placeholder: "ScreensScene/YourName" } }
#pragma once

#include <string>

#include "engine/base/event.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

// While active, the field gets all keys except those that leave it: Escape, Tab and the up and down arrows. Unless a
// click has activated the field, its whole text is selected at first, so that typing replaces it.
class TextInput final : public Component, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;
  bool OnPointer(const PointerEvent& event) override;

  const std::string& GetText() const { return _text; }
  void SetText(std::string text);
  const Event<>& Changed() const { return _changed; }
  const Event<>& Submitted() const { return _submitted; }  // when the player presses Return
  void Begin();
  void End();
  static TextInput* Writing();  // the active text field, or null
  bool IsActive() const;
  void SetInteractable(bool interactable);

  bool CanFocus() const override { return _isInteractable; }
  void SetFocused(bool focused) override;

 private:
  void TakeTypedText(const std::string& typed);
  void Insert(std::string_view typed);
  void Erase(size_t from, size_t to);
  void MoveCaret();
  size_t FindGapNear(Vector2 position) const;
  void Show();

  std::string _text, _placeholder;
  Text* _label = nullptr;
  int _mostCharacters = 0;  // 0: any number
  const Picture *_idle = nullptr, *_focused = nullptr, *_off = nullptr;
  bool _isInteractable = true;
  size_t _caret = 0;  // in bytes, always between two characters
  bool _isAllSelected = false;
  float _blink = 0;
  Event<> _changed, _submitted;
};

}  // namespace warfleet::ui
