// How a language wants its texts to look.
#pragma once

#include "engine/scene_object.h"

namespace warfleet {

class ILocTable;

namespace ui {
class Text;
}

// On an element with a text: takes font, size and weight from the table "Fonts". Scripts that are read from the right need
// nothing more, since every text is set in the order in which it is read.
class LocalisationFontChanges final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

  bool allowScaleAdjustment = true;

 private:
  void UpdateString(const ILocTable& table);
  ui::Text* _text = nullptr;
};

// Shows the text beside it in capitals, in languages that have them.
class AllCaps final : public Component {
 public:
  void OnStart() override;
};

}  // namespace warfleet
