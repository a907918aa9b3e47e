/*
 * Checks that LocalisationFontChanges multiplies a text's size and smallest size by a scale from
 * the Fonts string table, within one frame.
 */
#include "core/localised_fonts.h"

#include <gtest/gtest.h>

#include "core/string_tables.h"
#include "engine/component_type.h"
#include "engine/scene.h"
#include "engine/ui/graphics.h"

namespace warfleet {
namespace {

TEST(LocalisationFontChangesTest, ScalesTheSizesThatATextMayHave) {
  Scene scene("Test");
  SceneObject& element = scene.AddObject("Text");
  ui::Text& text = element.Add<ui::Text>();
  text.SetSize(40);
  text.SetSmallest(11);
  element.Add<LocalisationFontChanges>();
  const std::string scale = LocTableFactory::Instance().LoadTable("Fonts").GetString("BestFitScaleAdjustment");
  scene.Frame(0.02);
  // The product is cut, not rounded: a scale of 0.9 would turn 11 into 9.9 and then 9.
  EXPECT_EQ(std::trunc(40 * std::stof(scale)), text.Size());
  EXPECT_EQ(std::trunc(11 * std::stof(scale)), text.Smallest());
  EXPECT_EQ("Body", text.Font());
}

}  // namespace
}  // namespace warfleet
