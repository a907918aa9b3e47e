/*
 * Fits a text to the current language when its component starts. OnStart finds the text, loads the
 * fonts table and hands it to UpdateString, and logs any exception from those last two steps
 * instead of passing it on.
 */
#include "core/localised_fonts.h"

#include "core/string_tables.h"
#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/text.h"
#include "engine/texts.h"
#include "engine/ui/graphics.h"

namespace warfleet {

static const RegisterComponents<LocalisationFontChanges, AllCaps> registered;

void LocalisationFontChanges::AddFields(Fields& fields) {
  fields.Add("allowScaleAdjustment", allowScaleAdjustment);
  fields.Add("text", _text).Optional();  // none: the one beside it
}

void LocalisationFontChanges::OnStart() {
  if (!_text) _text = &GameObject().Get<ui::Text>();
  try {
    UpdateString(*LocTableFactory::Instance().LoadFontsTableAsync().await_resume());
  } catch (const std::exception&) {
    log::Error("font localisation failed - Start");
    log::Error("NAna");
  }
}

void LocalisationFontChanges::UpdateString(const ILocTable& table) {
  const std::string font = table.GetString("FontName");
  // Parsed before the text is touched, so a table without a valid number leaves font and size as
  // they were.
  const std::optional<double> scale = texts::ParseNumber(table.GetString("BestFitScaleAdjustment"));
  if (!scale) throw std::runtime_error("BestFitScaleAdjustment is no number");
  if (!font.empty() && fonts::Exists(font)) _text->SetFont(font);
  // Looks at the font after the change above: a table font other than "Body" is not replaced by
  // "Strong".
  if (texts::Capitals(table.GetString("Bold")) == "TRUE" && _text->Font() == "Body") _text->SetFont("Strong");
  if (!allowScaleAdjustment) return;
  // Drops the fraction: a size of 25 scaled by 0.9 becomes 22.
  const auto scaled = [&](float size) { return std::trunc(static_cast<float>(*scale) * size); };
  _text->SetSmallest(scaled(_text->Smallest()));
  _text->SetSize(scaled(_text->Size()));
}

void AllCaps::OnStart() { GameObject().Get<ui::Text>().SetCapitals(true); }

}  // namespace warfleet
