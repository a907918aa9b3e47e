/*
 * Writes small template files, lets Templates read them, and checks the loaded objects, their
 * clones or the text of the faults. A test calls Write first and then Read; from then on Load
 * answers from what was read, not from the disk. TestBarrel has a field of each kind needed here,
 * and its registration makes it known by name to the files. In them "+Name" adds a child, "/Name"
 * changes an inherited one, and "extends" starts from another template.
 */
#include "engine/objects/templates.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/drawing/sprites.h"
#include "engine/files/files.h"
#include "engine/objects/action.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

// Starts at 2, so the list of choices in a fault message must show the number: "Small=2 Large".
enum class Calibre { Small = 2, Large };

class TestBarrel final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("accuracy", accuracy).Within(0.01, 1);
    fields.Add("calibre", calibre);
    // If the file gives no object, the child at "Muzzle" is taken; if that is missing too, loading
    // fails, as "Lonely" shows.
    fields.Add("muzzle", muzzle).Child("Muzzle");
    fields.Add("targets", targets);
    // May stay null without a fault, unlike `muzzle`.
    fields.Add("sight", sight).Optional();
    fields.Add("fire", fire);
  }
  float accuracy = 1;
  Calibre calibre = Calibre::Small;
  SceneObject* muzzle = nullptr;
  std::vector<std::string> targets;
  TestBarrel* sight = nullptr;
  Action fire;
};
// Runs before main, so the name is known before any test reads a file.
const RegisterComponents<TestBarrel> registered;

// A folder of templates for one test.
class TemplatesTest : public testing::Test {
 protected:
  TemplatesTest() : _folder(files::SavedData() + "/templates") {
    std::filesystem::remove_all(_folder);
    std::filesystem::create_directories(_folder + "/Prefabs/Guns");
  }
  // Templates are shared by the whole program, so the tests that follow must get the real assets
  // back.
  ~TemplatesTest() override { Templates::Reset(files::Assets()); }

  void Write(const std::string& name, const std::string& text) { std::ofstream(_folder + "/Prefabs/" + name) << text; }
  // Takes in the folder as it stands now; files written later stay unseen until the next call.
  void Read() { Templates::Reset(_folder); }
  // Gives the message of a failed Load. The text for success differs from any expected message, so
  // a fault that goes unnoticed fails the test.
  std::string Fault(const char* name) {
    try {
      Templates::Load(name);
    } catch (const std::exception& exception) {
      return exception.what();
    }
    return "no fault";
  }

  const std::string _folder;
};

// Updating the project while the game runs may replace files with versions that the running program can't read.
TEST_F(TemplatesTest, StayAsTheyWereWhenTheProgramBegan) {
  Write("Guns/_Gun.prefab", "{ TestBarrel: { accuracy: 0.5 }, \"+Muzzle\": {} }");
  Write("Guns/Mortar.prefab", "{ extends: \"_Gun\" }");
  Read();
  const uint32_t print = Templates::FingerprintOf("Guns");
  // The base now has a field that TestBarrel doesn't know, and the template itself is deleted
  // next. Load must still succeed, with the old 0.5.
  Write("Guns/_Gun.prefab", "{ TestBarrel: { newField: 1 } }");
  std::filesystem::remove(_folder + "/Prefabs/Guns/Mortar.prefab");
  EXPECT_FLOAT_EQ(0.5f, Templates::Load("Mortar").Get<TestBarrel>().accuracy);
  EXPECT_EQ(print, Templates::FingerprintOf("Guns"));
  Read();
  EXPECT_NE(print, Templates::FingerprintOf("Guns"));
}

TEST_F(TemplatesTest, ExtendsAndClonesWithReferencesIntoTheCopy) {
  // The accuracy comes from this base and the calibre from Mortar, so the clone shows that the
  // fields are merged one by one.
  Write("Guns/_Gun.prefab", R"({ "+Barrel": { TestBarrel: { accuracy: 0.5 }, "+Muzzle": { at: [2, 0] } } })");
  Write("Guns/Mortar.prefab", R"(
    // Throws far.
    { extends: "_Gun", tag: "Offensive",
      "/Barrel": { turn: 45, TestBarrel: { calibre: "Large", targets: ["Ships", "Cruiser"], sight: "." }, },
      "+Flag": { copies: 2, SpriteRenderer: { built: 0.5 } } })");
  Read();
  const SceneObject& mortar = Templates::Load("Assets/Resources_moved/Prefabs/Guns/Mortar.prefab");
  // The long path and the bare name must lead to the same object, not to two copies.
  EXPECT_EQ(&mortar, &Templates::Load("Mortar"));
  EXPECT_FALSE(mortar.IsInScene());

  Scene scene("Test");
  SceneObject& copy = Templates::Clone(mortar, scene);
  EXPECT_EQ("Mortar(Clone)", copy.name);
  EXPECT_EQ("Offensive", copy.tag);
  const TestBarrel& barrel = copy.Child("Barrel").Get<TestBarrel>();
  EXPECT_FLOAT_EQ(0.5f, barrel.accuracy);
  EXPECT_EQ(Calibre::Large, barrel.calibre);
  EXPECT_EQ((std::vector<std::string>{"Ships", "Cruiser"}), barrel.targets);
  // The reference must point to the clone's own muzzle; one into the template would be shared by
  // all clones.
  EXPECT_EQ(&copy.Child("Barrel/Muzzle"), barrel.muzzle);
  // "." stands for the object that the field is on.
  EXPECT_EQ(&barrel, barrel.sight);
  // With two copies, the second gets the number in its name.
  EXPECT_EQ(0.5f, copy.Child("Flag2").Get<SpriteRenderer>().built);
}

TEST_F(TemplatesTest, ReportsEveryFaultWithFileObjectAndField) {
  Write("Guns/Bad.prefab",
        "{\n \"+Barrel\": {\n  TestBarel: {},\n  TestBarrel: { acuracy: 1, accuracy: 0, calibre: \"Huge\",\n   "
        "targets: 3 },\n"
        " },\n \"/Barel\": {},\n}");
  Write("Guns/Lonely.prefab", "{ TestBarrel: {} }");
  // The "/" means the root of this template, which in Jammed is the object "/Gun", so the fault
  // must name that object and not Jammed's root.
  Write("Guns/_Trigger.prefab", R"({ TestBarrel: { fire: "/.Shoot" }, "+Muzzle": {} })");
  Write("Guns/Jammed.prefab", R"({ "+Gun": { extends: "_Trigger" } })");
  Write("Guns/Orphan.prefab", "{ extends: \"Lonly\" }");
  Write("Guns/Cut.prefab", "{ at: [1, ");
  Write("Guns/Loop.prefab", "{ extends: \"Loop\" }");
  Write("Guns/Tagged.prefab", "{ tag: 5 }");
  // Larger than a 32-bit integer can hold, so the range must be checked before the number is
  // converted.
  Write("Guns/Many.prefab", "{ \"+Gun\": { copies: 1e10 } }");
  Write("Guns/Deep.prefab", "{ \"+Tower\": { \"+Hoist\": { \"+Hook\": {} } }, \"/Tower/Hoist/Hock\": {} }");
  Read();
  EXPECT_EQ(
      "Guns/Bad.prefab:3: /Barrel: there is no component TestBarel; did you mean \"TestBarrel\"?\n"
      "Guns/Bad.prefab:4: /Barrel: TestBarrel has no field \"acuracy\"; did you mean \"accuracy\"?\n"
      "Guns/Bad.prefab:4: /Barrel: TestBarrel.accuracy must be 0.01 to 1, not 0\n"
      "Guns/Bad.prefab:4: /Barrel: TestBarrel.calibre can't be \"Huge\", only one of: Small=2 Large\n"
      "Guns/Bad.prefab:5: /Barrel: TestBarrel.targets must be a list, not a number\n"
      "Guns/Bad.prefab:7: there is no child \"/Barel\" to change; did you mean \"/Barrel\"?",
      Fault("Bad"));
  EXPECT_EQ("Guns/Lonely.prefab:1: TestBarrel needs an object in \"muzzle\" or at \"Muzzle\"", Fault("Lonely"));
  EXPECT_EQ("Guns/Jammed.prefab:1: /Gun: Gun has no operation \"Shoot\"", Fault("Jammed"));
  EXPECT_EQ("Guns/Orphan.prefab:1: there is no template \"Lonly\"; did you mean \"Lonely\"?", Fault("Orphan"));
  EXPECT_EQ("Guns/Cut.prefab:1: the file ends too early", Fault("Cut"));
  EXPECT_EQ("Guns/Loop.prefab:1: Guns/Loop extends itself", Fault("Loop"));
  EXPECT_EQ("Guns/Tagged.prefab:1: \"tag\" must be text", Fault("Tagged"));
  EXPECT_EQ("Guns/Many.prefab:1: \"copies\" must be a whole number from 1 to 1000", Fault("Many"));
  EXPECT_EQ(
      "Guns/Deep.prefab:1: there is no child \"/Tower/Hoist/Hock\" to change; did you mean \"/Tower/Hoist/Hook\"?",
      Fault("Deep"));
  // One entry for each broken template: Bad counts once despite its six faults, and "_Trigger",
  // which others extend, isn't counted.
  EXPECT_EQ(9u, Templates::CheckAll().size());
}

// Lies outside any component, so a copy of the component has no place of its own for this field.
float s_elsewhere = 0;
class Misplaced final : public Component {
 public:
  void AddFields(Fields& fields) override { fields.Add("elsewhere", s_elsewhere); }
};

TEST(CloneTest, RefusesAFieldOutsideItsComponentEveryTime) {
  Scene templates("Templates", nullptr, Scene::Use::Templates);
  SceneObject& gun = templates.AddObject("Gun");
  gun.Add<Misplaced>();
  Scene scene("Battle");
  // Tried twice, because a refusal must not leave anything behind that lets the second clone pass.
  for (int i = 0; i < 2; ++i) EXPECT_THROW(Templates::Clone(gun, scene), std::logic_error);
}

}  // namespace
}  // namespace warfleet
