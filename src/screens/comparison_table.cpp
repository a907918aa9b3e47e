/*
 * Fills a table that sets two items side by side, pairing their figures by position in the lists.
 * A pair is turned into text and judged once from either side to pick the colours, then written
 * into the next free row. The rows are reused between calls.
 */
#include "screens/comparison_table.h"

#include <cmath>

#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"

namespace warfleet::screens {

static const RegisterComponents<ComparisonTable> registered;

void ComparisonTable::AddFields(Fields& fields) {
  fields.Add("firstName", _firstName).Child("Headings/First");
  fields.Add("secondName", _secondName).Child("Headings/Second");
  fields.Add("rows", _rows).Child("Rows");
  fields.Add("usual", _usual);
  fields.Add("better", _better);
}

static std::string InWords(const battle::ComparedFigure& figure) {
  if (figure.value <= 0) return "\u2013";
  if (figure.unit.empty()) return texts::Number(figure.value, 1);
  return texts::Fill(texts::Find(figure.unit), {texts::Number(figure.value, 1)});
}

// Compares the values as they are shown.
static bool IsBetter(const battle::ComparedFigure& figure, const battle::ComparedFigure& other) {
  // Values that differ only beyond the shown decimals tie, so neither gets the better colour.
  if (InWords(figure) == InWords(other)) return false;
  // An absent value can't win by being lowest: 0 against 5 is false both ways, while 3 against 5
  // is true.
  if (figure.isLessBetter) return figure.value > 0 && other.value > 0 && figure.value < other.value;
  return figure.value > other.value;
}

void ComparisonTable::ShowValue(ui::Text& text, const battle::ComparedFigure& figure,
                                const battle::ComparedFigure& other) const {
  text.SetText(InWords(figure));
  text.colour = IsBetter(figure, other) ? _better : _usual;
}

void ComparisonTable::Show(const Item& first, const Item& second) {
  _firstName->SetText(first.name);
  _secondName->SetText(second.name);
  size_t shown = 0;
  for (size_t i = 0; i < first.figures.size(); ++i) {
    // Both lists need the same order, and the second must be at least as long, or at() throws.
    const battle::ComparedFigure &one = first.figures[i], &other = second.figures.at(i);
    if (one.value <= 0 && other.value <= 0) continue;
    // Skipped figures don't advance the index, so they leave no gap between rows.
    SceneObject& row = *_rows->Children().at(shown++);
    row.SetActive(true);
    row.Child("Icon").Get<ui::Image>().SetSprite(pictures::Find(one.icon));
    row.Child("Name").Get<ui::Text>().SetText(texts::Find("Common/Stats/" + one.name));
    ShowValue(row.Child("First").Get<ui::Text>(), one, other);
    ShowValue(row.Child("Second").Get<ui::Text>(), other, one);
  }
  // Hides rows that an earlier, longer comparison left active.
  for (size_t i = shown; i < _rows->Children().size(); ++i) _rows->Children()[i]->SetActive(false);
}

}  // namespace warfleet::screens
