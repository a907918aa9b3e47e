// Every developers' scene loads, shows its subject, and runs without warnings or errors.
#include "engine/objects/scenes.h"

#include <gtest/gtest.h>

#include "battle/buildables/building.h"
#include "battle/buildables/units/unit.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "sandbox/subject.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

// Derives scene names from template names: "Test/Ships.scene" becomes "Test/Ships", while
// "Test/_Ships.scene" is left out, as is whatever lies in a folder that begins with an underscore.
static std::vector<std::string> TestScenes() {
  std::vector<std::string> scenes;
  for (const std::string& name : Templates::AllNames()) {
    const size_t end = name.rfind(".scene");
    const bool isBase = name.find("/_") != std::string::npos;
    if (end != std::string::npos && name.starts_with("Test/") && !isBase) scenes.push_back(name.substr(0, end));
  }
  return scenes;
}

TEST(TestScenesTest, ShowTheirSubjectWithoutAnError) {
  constexpr double longEnough = 20.1;
  const std::vector<std::string> names = TestScenes();
  // Guards against a filter that finds too little, since the loop below would pass with an empty
  // list.
  ASSERT_GE(names.size(), 150u);
  for (const std::string& name : names) {
    SCOPED_TRACE(name);
    // A recorder for each scene, so that an error is reported under the scene that caused it.
    const log::Recorder log;
    Templates::Reset(files::Assets());  // as if no other scene had been opened before
    Scene scene(name);
    Templates::Fill(scene, name);
    EXPECT_NO_THROW(scene.Run(longEnough));
    for (const log::Line& line : log.Lines()) EXPECT_NE(log::Level::Error, line.level) << line.text;
    for (const Buildable* buildable : FindAll<Buildable>(scene))
      EXPECT_TRUE(buildable->IsInitialised()) << buildable->GameObject().Parent()->name;
    // A scene without a subject fails too, just like one whose subject has not happened.
    const Subject* const subject = scene.FindFirst<Subject>();
    EXPECT_TRUE(subject && subject->HasHappened());
  }
  Scenes::Current().RemoveAll();  // objects that outlive their scene, such as a publisher's edition
}

TEST(HelperTest, ItsCruisersKnowWhatIsSetUpForThem) {
  // Declared before the helper that refers to it, and so destroyed after it.
  Scene scene("Helper");
  const Helper helper(scene, {});
  SceneObject& object = Templates::Clone(Templates::Load("Aircraft/TestAircraft"), scene);
  auto& aircraft = object.GetBelow<TestAircraftController>();
  helper.Start(aircraft, Faction::Reds);
  scene.Run(0.5);
  EXPECT_EQ(BuildableState::Completed, aircraft.GetBuildableState());
  // The reds' cruiser is reached as the enemy in the blues' arguments.
  const ICruiser& reds = helper.ArgsOf(Faction::Blues).EnemyCruiser;
  EXPECT_EQ(std::vector<ITarget*>{&aircraft}, reds.UnitTargets().Aircraft());
  // The argument is a share of the full health rather than a number of points, so 0.5 leaves half
  // and 1 restores it all.
  aircraft.SetHealth(0.5f);
  EXPECT_FLOAT_EQ(0.5f * aircraft.MaxHealth(), aircraft.Health());
  aircraft.SetHealth(1);
  EXPECT_EQ(aircraft.MaxHealth(), aircraft.Health());
  aircraft.Destroy();
  // The list has to be empty at once, without another run of the scene.
  EXPECT_TRUE(reds.UnitTargets().Aircraft().empty());
}

}  // namespace warfleet::sandbox
