// Scroll views and dropdown lists.
//
//   "+List": { extends: "Ui/ScrollView", Rect: { width: 600, height: 500 },
//     "/Content": { Column: 8, "+Row": { copies: 300, extends: "Ui/Row" } } }
//   "+Language": { extends: "Ui/Dropdown", Dropdown: { options: ["English", "Deutsch"] } }
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

// Shows a part of its child Content. The player scrolls by dragging, with the wheel or with the scroll bar. After a
// drag, the content keeps moving for a moment. Rows that are out of sight cost next to nothing.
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
  // Keys can focus the view itself only if nothing inside it can be focused.
  bool CanFocus() const override { return MaxOffset() > 0; }
  bool OnKey(int key) override;

  // 0 at the start of the list, 1 at its end.
  float Position() const;
  void SetPosition(float fraction);
  // Scrolls until this element of the content is visible.
  void Show(Rect& element);
  void SetSideways(bool isSideways);  // also scrolls back to the start

 private:
  float Length() const;     // of the visible part, along the scrolling direction
  float MaxOffset() const;  // how far the content can be scrolled
  bool StartsAtRight() const;
  float Along(Vector2 pixels) const;  // converts a movement of the pointer to units along the scrolling direction
  float StartOf(const Bounds& element) const;  // measured from the start of the content
  bool EaseBy(float step);                     // returns false if the list can't scroll any further
  void Glide(float elapsed);
  void SpringBack(float elapsed);
  bool TurnWheel(Vector2 notches);
  bool BeginDrag(const PointerEvent& event);
  void Drag(const PointerEvent& event);
  void DragBar(const PointerEvent& event);
  void DragContent(const PointerEvent& event);
  void Apply();
  Bounds BarBox() const;
  Bounds HandleBox() const;
  bool IsOnBar(Vector2 point) const;

  Rect* _content = nullptr;
  bool _isSideways = false;
  const Picture *_bar = nullptr, *_barHandle = nullptr, *_barHandleDown = nullptr;
  float _at = 0, _target = 0, _speed = 0;
  bool _isDragged = false, _isBarHeld = false, _isEasing = false;
  int _finger = 0;  // the pointer that drags the content
};

// Lets the player choose one of several options from a list that opens below it, or above it if there is no room.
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
  std::function<void(SceneObject& row, int index)> dressRow;  // called for each new row, to add more than its label
  void Open();
  void Close();
  bool IsOpen() const { return _popup && _popup->IsActive(); }

 private:
  friend class DropdownOption;
  void Fill();
  void PlaceList();
  void ScrollToSelected();
  void ShowSelected();
  const Picture* SymbolOf(size_t option) const { return option < _symbols.size() ? _symbols[option] : nullptr; }
  std::vector<std::string> _options;
  std::vector<std::string> _keys;  // keys of localised strings, which become the options
  int _selected = 0;
  std::vector<const Picture*> _symbols;  // icons of the options, in the same order
  Text* _label = nullptr;
  Image* _symbol = nullptr;
  SceneObject *_popup = nullptr, *_list = nullptr, *_option = nullptr;
  bool _isFilled = false;
  Event<int> _changed;
};

// A row of an open list, or the list's curtain: the transparent area around the list, which closes it when pressed.
class DropdownOption final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override;
  std::optional<int> option;  // the index of the row's option; the curtain has none
};

}  // namespace warfleet::ui
