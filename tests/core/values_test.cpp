/*
 * Checks small helpers that mostly stand alone: input, random numbers, collections, hashes, star
 * ratings, position clampers and logging. Many cases sit at an edge, where a bound is just reached
 * or just missed. The singleton test differs in that it works in the shared current scene, which
 * it has to empty at its end.
 */
#include <gmock/gmock.h>

#include "battle/scene/stars.h"
#include "core/clampers.h"
#include "core/collections.h"
#include "core/helper.h"
#include "core/input.h"
#include "core/logging.h"
#include "core/random_generator.h"
#include "core/wrappers.h"
#include "engine/base/log.h"

namespace warfleet {
namespace {

TEST(InputTest, TheFirstOfTheListedKeysCounts) {
  Input input;
  const InputWF wrapped(input);
  EXPECT_EQ(103u, InputWF::ValidHotkeys().size());
  for (const KeyCode key : InputWF::ValidHotkeys()) EXPECT_TRUE(std::isupper(keys::NameOf(key)[0])) << key;
  EXPECT_EQ("Alpha1 Keypad9 F15 Q",
            keys::NameOf(49) + " " + keys::NameOf(265) + " " + keys::NameOf(296) + " " + keys::NameOf(113));
  input.Press(keys::Escape);
  // Escape is not among the valid hotkeys, so it doesn't count.
  EXPECT_EQ(keys::None, wrapped.GetFirstKeyDown());
  input.Press(keys::Alpha1);
  input.Press(keys::A);
  // A was pressed after Alpha1 but comes earlier in the list, and that decides.
  EXPECT_EQ(97, wrapped.GetFirstKeyDown());
  input.Release(keys::A);
  EXPECT_TRUE(wrapped.GetKeyUp(keys::A));
  input.EndFrame();
  EXPECT_FALSE(wrapped.GetKeyUp(keys::A));
  EXPECT_EQ(keys::None, wrapped.GetFirstKeyDown());
}

TEST(RandomGeneratorTest, StaysWithinItsBounds) {
  Random source(7);
  RandomGenerator random(source);
  int drawn[4] = {};
  for (int i = 0; i < 3000; ++i) {
    ++drawn[random.Range(1, 3)];
    EXPECT_GE(random.Randomise(10, 0.2f, ChangeDirection::Up), 10);
    EXPECT_LE(random.Randomise(-10, 0.2f, ChangeDirection::Down), -10);
    // A fifth of 10 either way allows 8 to 12; the extra 0.001 is for float rounding.
    EXPECT_NEAR(10, random.Randomise(10, 0.2f, ChangeDirection::Both), 2.001f);
  }
  EXPECT_EQ(0, drawn[0]);
  // The seed is fixed. For 3000 even draws among three numbers the standard deviation is about 26,
  // so 120 leaves ample room.
  for (int number = 1; number <= 3; ++number) EXPECT_NEAR(1000, drawn[number], 120);
  EXPECT_THROW(random.RandomItem(std::vector<int>{}), std::invalid_argument);
}

TEST(CollectionsTest, ACircularListGoesRound) {
  CircularList<char> list({'a', 'b', 'c'});
  // The list starts on its last item, so the first Next wraps to a.
  EXPECT_EQ('c', list.Current());
  std::string walked;
  for (int i = 0; i < 4; ++i) walked += list.Next();
  EXPECT_EQ("abca", walked);
  try {
    list.SetIndex(3);
    FAIL();
  } catch (const std::invalid_argument& error) {
    EXPECT_STREQ("Invalid index 3.  Must be >= 0 and < 3", error.what());
  }
  EXPECT_THROW(CircularList<char>({}).Next(), std::out_of_range);
}

TEST(CollectionsTest, RecordsHashByTheirFieldsInAnyOrder) {
  EXPECT_EQ(17, GetHashCode());
  EXPECT_EQ(391, GetHashCode(1));
  EXPECT_EQ(GetHashCode(2, 3), GetHashCode(3, 2));
  // A null pointer changes nothing: the hash is 391 with or without it.
  EXPECT_EQ(391, GetHashCode(1, static_cast<int*>(nullptr)));
}

TEST(CollectionsTest, TheLastPartOfAPath) {
  EXPECT_EQ("Longbow", GetFileName("Hulls/Longbow", '/'));
  EXPECT_EQ("Longbow", GetFileName("Longbow", '/'));
  EXPECT_EQ("Hulls/", GetFileName("Hulls/", '/'));
}

class Lone final : public SingletonMonoBehaviour<Lone> {};

TEST(SingletonTest, ThereIsOnlyOne) {
  log::Recorder log;
  EXPECT_EQ(nullptr, Lone::Find());
  Lone& first = Lone::Instance();
  EXPECT_TRUE(log.Has("Loneis nothing"));
  SceneObject& other = first.GetScene().AddObject("Other");
  other.Add<Lone>();
  // The second Lone is gone after one frame, and the first stays the instance.
  Scenes::Current().Frame(0);
  EXPECT_EQ(nullptr, other.Find<Lone>());
  EXPECT_EQ(&first, &Lone::Instance());
  Scenes::Current().RemoveAll();
}

TEST(HelperTest, HalvesAndStages) {
  EXPECT_EQ(2, Helper::Half(5, false));
  EXPECT_EQ(3, Helper::Half(5, true));
  // Rounding up means away from zero: -2.5 becomes -3.
  EXPECT_EQ(-3, Helper::Half(-5, true));
  EXPECT_EQ(2, Helper::Half(4, true));
  EXPECT_TRUE(LevelStages::IsFirstOfStage(27));
  EXPECT_FALSE(LevelStages::IsFirstOfStage(28));
}

TEST(StarsTest, EachThresholdReachedEarnsOne) {
  // A threshold counts once it is equalled. NAN fails every ordered comparison and still earns
  // five, so counting the thresholds with speed >= threshold would break that case by giving 0.
  const std::pair<float, int> cases[] = {{1.49f, 0}, {1.5f, 1}, {7.99f, 4}, {8, 5}, {100, 5}, {NAN, 5}};
  for (const auto& [speed, stars] : cases)
    EXPECT_EQ(stars, UnitMovementSpeedToStarsConverter().ConvertValueToStars(speed)) << speed;
  EXPECT_EQ(1, CruiserHealthToStarsConverter().ConvertValueToStars(2399));
  EXPECT_EQ(4, AntiCruiserDamageToStarsConverter().ConvertValueToStars(69.9f));
}

TEST(ClampersTest, KeepPositionsUnderARoof) {
  const Pyramid pyramid({0, 0}, {10, 0}, {5, 4});
  // The left side rises 4 over a width of 5, so at 2.5 the roof is at 2; the right side mirrors it
  // at 7.5.
  EXPECT_EQ(2, pyramid.FindMaxY(2.5f));
  EXPECT_EQ((Range<float>{2.5f, 7.5f}), pyramid.FindGlobalXRange(2));
  // 12 is held to 10, and the roof there is at 0, so y drops from 3 to 0.
  EXPECT_EQ((Vector2{10, 0}), PyramidPositionClamper(pyramid).Clamp({12, 3}));
  EXPECT_EQ((Vector2{5, 4}), PyramidPositionClamper(pyramid).Clamp({5, 9}));
  EXPECT_EQ(12, BufferClamper(2).Clamp(20, {0, 10}));
  EXPECT_EQ(5, OrderedRange(5, 2).Max);
}

TEST(LoggingTest, WritesWhatIsSwitchedOn) {
  log::Recorder log;
  Logging::Log(Tags::GENERIC, "all is well");
  Logging::Warn(Tags::ALWAYS, "mind the rocks");
  Logging::Log(Tags::CAMERA, "nothing to see");
  Logging::Verbose(Tags::ALWAYS, "nothing to hear");
  // ASSERT, because the lines are indexed below. CAMERA is switched off, and Verbose writes
  // nothing even under ALWAYS.
  ASSERT_EQ(2u, log.Lines().size());
  EXPECT_THAT(
      log.Lines()[0].text,
      testing::MatchesRegex(R"([0-9:]+\.[0-9]+ - Generic:  .*values_test\.cpp:TestBody\[[0-9]+\]: all is well)"));
  EXPECT_EQ(log::Level::Warning, log.Lines()[1].level);
  EXPECT_EQ(91u, Logging::TagsToActiveness().size());
}

}  // namespace
}  // namespace warfleet
