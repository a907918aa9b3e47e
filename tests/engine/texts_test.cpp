#include "engine/ui/texts.h"

#include <gtest/gtest.h>

#include "engine/drawing/text.h"

namespace warfleet::texts {
namespace {

TEST(TextsTest, CapitalsOfManyLanguages) {
  EXPECT_EQ("START 2 ÜBER GROSS ÉCOLE ЖУК ΆΛΦΑ", Capitals("Start 2 über groß école жук άλφα"));
  EXPECT_EQ("İPTAL IŞIK", Capitals("iptal ışık", "tr"));
  EXPECT_EQ("ابدأ 中文 🚢", Capitals("ابدأ 中文 🚢"));
  EXPECT_EQ("A\xFF\xC3(B\xE2\x82", Capitals("a\xFF\xC3(b\xE2\x82"));  // invalid UTF-8 stays as it is
}

TEST(TextsTest, PartsGoWhereTheTranslationWantsThem) {
  EXPECT_EQ("Jib and Axe, Jib", Fill("{0} and {1}, {0}", {"Jib", "Axe"}));
  EXPECT_EQ("only Axe", Fill("only {1}", {"Jib", "Axe"}));
  EXPECT_EQ("{2} {x} {1x} {", Fill("{2} {x} {1x} {", {"Jib", "Axe"}));
  EXPECT_EQ("{1}", Fill("{0}", {"{1}", "Axe"}));
}

TEST(TextsTest, NumbersAreTheSameEverywhere) {
  EXPECT_EQ("12.5", Number(12.5f));
  EXPECT_EQ("40", Number(40.0f));
  EXPECT_EQ("0.1", Number(0.1f));
  EXPECT_EQ("1.23", Number(1.2345, 2));
  EXPECT_EQ("100", Number(100.001, 2));
  EXPECT_EQ("0", Number(-0.001, 2));
  EXPECT_EQ("999", GroupDigits(999));
  EXPECT_EQ("-1,234,567", GroupDigits(-1234567));
  EXPECT_EQ("-123,456", GroupDigits(-123456));
  EXPECT_EQ(1.5, ParseNumber("1.5"));
  EXPECT_EQ(std::nullopt, ParseNumber("1,5"));
  EXPECT_EQ(std::nullopt, ParseNumber("BestFit is Not localised"));
  EXPECT_EQ(std::nullopt, ParseNumber("inf"));
}

// Returns the width of each line of a text.
std::vector<float> LinesOf(std::string_view text, const TextStyle& style) {
  std::vector<float> widths;
  const TextBlock block(text, style);
  for (const TextBlock::Run& run : block.Runs()) widths.push_back(run.width);
  return widths;
}

TEST(TextsTest, NoLastWordStandsAlone) {
  const std::string_view text = "Every harbour that you have reached, and what is left of it.";
  const float fullWidth = TextBlock(text, {}).Size().x;
  using Align = TextStyle::Align;
  for (const Align align : {Align::Left, Align::Centre, Align::Right}) {
    for (const int count : {2, 3, 4}) {
      const float width = fullWidth / static_cast<float>(count - 1) * 0.97f;  // a little too narrow for one line less
      const std::vector<float> lines = LinesOf(text, {.width = width, .align = align});
      EXPECT_LE(lines.size(), count + 1u);
      EXPECT_GT(lines.back(), 0.2f * width) << count << " lines";
      for (const float line : lines) EXPECT_LE(line, width);
    }
  }
  EXPECT_EQ(3u, LinesOf("One\n\nTwo three\nfour", {.width = fullWidth}).size());  // an empty line has no run
  EXPECT_EQ(4, TextBlock("One\n\nTwo three\nfour", {.width = fullWidth}).Lines());
}

}  // namespace
}  // namespace warfleet::texts
