// What holds more than it can show: views that scroll, and lists that open.
//
//   "+List": { extends: "Ui/ScrollView", Rect: { width: 600, height: 500 },
//     "/Content": { Column: 8, "+Row": { copies: 300, extends: "Ui/Row" } } }
//   "+Language": { extends: "Ui/Dropdown", Dropdown: { options: ["English", "Deutsch"] } }
#pragma once

#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

// Shows a part of its child Content, which is moved by dragging, by the wheel and by the bar at its side, and runs on
// for a moment when it is let go. Rows out of sight cost next to nothing.
class ScrollView final : public Graphic, public virtual IClipping, public virtual IFocusable {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowLate(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;
  void Draw(Painter& painter) const override;
  bool OnPointer(const PointerEvent& event) override;
  bool LetsThrough(Vector2 point) const override { return _rect->Box().Contains(point); }
  // Only for what has nothing in it that keys could reach.
  bool CanFocus() const override { return Longest() > 0; }
  bool OnKey(int key) override;

  // 0 at the start of the list, 1 at its end.
  float Position() const;
  void SetPosition(float share);
  // So far that an element in it can be seen.
  void Show(Rect& element);
  void SetSideways(bool isSideways);  // from then on; it begins anew

 private:
  float Length() const;   // of the part that is seen
  float Longest() const;  // how far it can be moved
  bool BeginsRight() const;
  void Apply();
  Bounds Bar() const;
  Bounds Handle() const;

  Rect* _content = nullptr;
  bool _isSideways = false;
  const Picture *_bar = nullptr, *_barHandle = nullptr, *_barHandleDown = nullptr;
  float _at = 0, _target = 0, _speed = 0;
  bool _isDragged = false, _isBarHeld = false, _isEasing = false;
  int _finger = 0;  // that drags it
};

// One of several options, in a list that opens below it, or above it when there is no room.
class Dropdown final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;

  void SetOptions(std::vector<std::string> options);
  const std::vector<std::string>& Options() const { return _options; }
  int Selected() const { return _selected; }
  void Select(int index);
  const Event<int>& Changed() const { return _changed; }
  std::function<void(SceneObject& row, int index)> dressRow;  // adds what a row shows beside its text
  void Open();
  void Close();
  bool IsOpen() const { return _popup && _popup->IsActive(); }

 private:
  friend class DropdownOption;
  void Fill();
  void ShowSelected();
  const Picture* SymbolOf(size_t option) const { return option < _symbols.size() ? _symbols[option] : nullptr; }
  std::vector<std::string> _options;
  std::vector<std::string> _keys;  // of options in the language of the player
  int _selected = 0;
  std::vector<const Picture*> _symbols;  // of the options
  Text* _label = nullptr;
  Image* _symbol = nullptr;
  SceneObject *_popup = nullptr, *_list = nullptr, *_option = nullptr;
  bool _isFilled = false;
  Event<int> _changed;
};

// One row of an open list, and the curtain behind it, which closes it.
class DropdownOption final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override;
  int index = -1;
};

}  // namespace warfleet::ui
