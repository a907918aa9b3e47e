// Compares two items in the shipyard.
#pragma once

#include "battle/scene/item_facts.h"
#include "engine/base/maths.h"

namespace warfleet::screens {

// Has a row for each figure that at least one of the items has. The better value is green.
class ComparisonTable final : public Component {
 public:
  struct Item {
    std::string name;
    std::vector<battle::ComparedFigure> figures;
  };
  void AddFields(Fields& fields) override;
  void Show(const Item& first, const Item& second);

 private:
  void ShowValue(ui::Text& text, const battle::ComparedFigure& figure, const battle::ComparedFigure& other) const;

  ui::Text *_firstName = nullptr, *_secondName = nullptr;
  SceneObject* _rows = nullptr;
  Colour _usual, _better;  // of the values
};

}  // namespace warfleet::screens
