#include "battle/scene/explanation_panel.h"

#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/ui/graphics.h"

namespace warfleet::battle {

static const RegisterComponents<ExplanationPanel, ExplanationDismissButton> registered;

void ExplanationPanel::AddFields(Fields& fields) {
  fields.Add("text", text).Child("Text");
  fields.Add("okButton", okButton).Child("Ok");
  fields.Add("doneButton", doneButton).Child("Done");
}

void ExplanationPanel::Initialise(ISingleSoundPlayer& soundPlayer) {
  for (ExplanationDismissButton* button : {okButton, doneButton}) {
    button->Initialise(soundPlayer);
    button->SetEnabled(false);
  }
  SetIsVisible(false);
}

void ExplanationPanel::DisplayText(const std::string& shown) {
  SetIsVisible(true);
  text->SetText(shown);
  _textChanged.Raise();
}

const std::string& ExplanationPanel::Text() const { return text->GetText(); }

}  // namespace warfleet::battle
