// Scenes with cruisers: their slots, their buildings, and how they sink.
#include "battle/buildables/boosts.h"
#include "battle/buildables/building.h"
#include "battle/combat/ship_deaths.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/slots.h"
#include "core/i_prefab_key.h"
#include "data/content/static_prefab_keys.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/input/input.h"
#include "engine/objects/templates.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Creates the wreck that replaces a cruiser. The wreck stays hidden until it is activated.
CruiserDeathExplosion& CreateDeath(const Cruiser& cruiser, Scene& scene, Faction faction = Faction::Blues) {
  // A hull without a death prefab has no root to clone, so callers must skip such hulls first, as
  // AllCruiserDeathsTestGod does.
  SceneObject& object = Templates::Clone(*cruiser.DeathPrefab().root, scene);
  // The wreck must face the same way as the cruiser that it replaces, and the death prefab knows
  // nothing of how this cruiser is placed.
  object.mirrored = cruiser.GameObject().mirrored;
  object.Get<PaintBelow>().paint.look = LookOf(faction);
  auto& death = object.Get<CruiserDeathExplosion>();
  // Comes before any Activate. The callers get a prepared wreck and choose the moment and the
  // place themselves.
  death.Initialise(cruiser);
  return death;
}

// Finds a building by the name of its prefab, so that scene files can choose buildings with plain
// text. The list is built on the first call and then kept, so the returned reference stays valid
// and callers may store its address, as SmartSlotPlacementTestGod does.
const data::BuildingKey& FindBuildingKey(const std::string& name) {
  static const std::vector<data::BuildingKey> all = data::StaticPrefabKeys::Buildings::AllKeys();
  for (const data::BuildingKey& key : all) {
    if (key.PrefabName() == name) return key;
  }
  // A mistyped name in a scene file stops the setup here instead of silently leaving a slot empty.
  throw std::invalid_argument("There is no building \"" + name + "\"");
}

// Lays out every hull of the game in rows, and sinks them all at the same time.
class AllCruiserDeathsTestGod : public Component {
 public:
  void AddFields(Fields& fields) override {
    // At least one column, because OnStart divides by this number.
    fields.Add("columns", columns).Within(1, 100);
    fields.Add("distance", distance);
  }
  void OnStart() override {
    // Counts only the hulls that have a wreck, so a skipped hull leaves no gap in the rows.
    int index = 0;
    for (const data::HullKey& key : data::StaticPrefabKeys::Hulls::AllKeys()) {
      // The loaded hull is only read. Its wreck is the only thing that gets cloned into the scene.
      const auto& hull = Templates::Load("Hulls/" + key.PrefabName()).Get<Cruiser>();
      if (!hull.DeathPrefab()) continue;
      // Fills each row from left to right. With 5 columns, index 7 gives column 2 and row 1, so
      // with the default distance the wreck lies at (80, 22) from this object.
      const int column = index % columns, row = index / columns;
      const Vector2 place{distance.x * static_cast<float>(column), distance.y * static_cast<float>(row)};
      // Every wreck is painted as Blues, the default of CreateDeath, and starts to sink in the
      // same pass of the loop that creates it.
      CreateDeath(hull, GetScene()).Activate(GameObject().WorldPosition() + place);
      ++index;
    }
  }

 private:
  int columns = 5;
  // x is the step between columns, y the step between rows.
  Vector2 distance{40, 22};
};

// Gives every slot of a cruiser two local boosters.
class SlotBoostersTestGod final : public TestGodBase {
 protected:
  // Puts a turret on each free deck slot, then gives the boosters to every slot of the scene,
  // whether it holds a building or not.
  void Setup(Helper& helper) override {
    constexpr int boostersPerSlot = 2;
    constexpr float boost = 1.5f;
    auto& cruiser = First<Cruiser>();
    helper.SetupCruiser(cruiser, Faction::Blues);
    const auto& turret =
        helper.PrefabFactory().GetBuildingWrapperPrefab(data::StaticPrefabKeys::Buildings::AntiAirTurret);
    for (ISlot* slot : cruiser.SlotAccessor().GetFreeSlots(SlotType::Deck)) cruiser.ConstructBuilding(turret, *slot);

    // One provider serves all slots. It is added to the list of each slot twice, which counts as
    // two boosters of 1.5.
    IBoostProvider& booster = helper.FactoryProvider().BoostFactory().CreateBoostProvider(boost);
    for (Slot* slot : All<Slot>()) {
      for (int i = 0; i < boostersPerSlot; ++i) slot->BoostProviders().Add(&booster);
    }
  }
};

// Shows damaged cruisers. Each gets the next value of healthProportions.
class DamagedCruisersTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("healthProportions", healthProportions);
  }

 protected:
  void Setup(Helper& helper) override {
    std::vector<Cruiser*> cruisers = All<Cruiser>();
    for (size_t i = 0; i < cruisers.size(); ++i) {
      helper.SetupCruiser(*cruisers[i], Faction::Blues);
      // Starts again at the first value when there are more cruisers than values. With the three
      // defaults, a fourth cruiser gets 0.6 again.
      const float left = healthProportions.at(i % healthProportions.size());
      // Turns the health that should be left into damage: for 0.3 left, the cruiser takes 0.7 of
      // its maximum. This relies on the cruiser having full health after SetupCruiser.
      cruisers[i]->TakeDamage((1 - left) * cruisers[i]->MaxHealth(), nullptr);
    }
  }

 private:
  std::vector<float> healthProportions{0.6f, 0.3f, 0.05f};
};

// Destroys the buildings on a deck one after another, and rebuilds them.
class LostBuildingsTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("buildings", buildings);
    // The lower limit keeps a rebuilt building standing for a moment before it is destroyed again.
    // The interval may be 0, and then all the buildings fall together.
    fields.Add("standsForS", standsForS).Within(0.1, 100);
    fields.Add("intervalInS", intervalInS).Within(0, 100);
  }

 protected:
  void Setup(Helper& helper) override {
    auto& cruiser = First<Cruiser>();
    helper.SetupCruiser(cruiser, Faction::Blues);
    // Staggers the first destruction by the position in the list. With the defaults, the buildings
    // fall after 2, 3 and 4 seconds, and so on. A building without a free slot is skipped but
    // keeps its turn, so the later ones don't move up.
    for (size_t i = 0; i < buildings.size(); ++i) {
      const auto& wrapper = helper.PrefabFactory().GetBuildingWrapperPrefab(FindBuildingKey(buildings[i]));
      const SlotType type = wrapper.Buildable().GetSlotSpecification().Type;
      // Looked up again for each building, since the ones before it may have taken slots of the
      // same type.
      const std::vector<ISlot*> freeSlots = cruiser.SlotAccessor().GetFreeSlots(type);
      if (freeSlots.empty()) continue;
      const float endsAfterS = standsForS + intervalInS * static_cast<float>(i);
      Build(cruiser, wrapper, *freeSlots.front(), endsAfterS);
    }
  }

 private:
  // Runs an endless cycle for one slot: build, destroy after endsAfterS, wait, then call itself.
  // Only the first round uses the staggered time; later rounds last standsForS. All slots
  // therefore repeat with the same period, 2 + 6 = 8 seconds by default, and keep their distance:
  // a building that first falls at 3 seconds returns at 9 and falls again at 11.
  void Build(Cruiser& cruiser, const IBuildableWrapper<IBuilding>& wrapper, ISlot& slot, float endsAfterS) {
    IBuilding& building = cruiser.ConstructBuilding(wrapper, slot);
    // The cruiser, the wrapper and the slot are captured by reference through every round, so they
    // must live as long as this component keeps rebuilding.
    GetScene().Defer(*this, endsAfterS, [this, &cruiser, &wrapper, &slot, &building] {
      constexpr float ruinLiesForS = 6;
      building.Destroy();
      // Captures the slot but not the building, because the next Build creates a new one. The slot
      // must be free again when this delay ends.
      GetScene().Defer(*this, ruinLiesForS,
                       [this, &cruiser, &wrapper, &slot] { Build(cruiser, wrapper, slot, standsForS); });
    });
  }
  std::vector<std::string> buildings;
  float standsForS = 2;
  float intervalInS = 1;
};

// Replaces every slot with a visible copy of the slot template.
class SlotReplacer final : public Component {
 public:
  void AddFields(Fields& fields) override { fields.Add("slotPrefab", slotPrefab); }
  void OnStart() override {
    constexpr std::string_view prefix = "slot-";  // the slot's kind follows: "slot-Deck-2-AntiAir"
    // The old slots are collected before the loop adds the first copy. Otherwise the copies could
    // be found too, and replaced in turn.
    const std::vector<Slot*> oldSlots = FindAll<Slot>(GetScene());
    for (const Slot* oldSlot : oldSlots) {
      SceneObject& oldObject = oldSlot->GameObject();
      // The copy goes below the same parent as the old slot, so the position and the turn copied
      // below mean the same place on the hull.
      SceneObject& newObject = Templates::Clone(*slotPrefab.root, *oldObject.Parent());
      newObject.name = oldObject.name;
      newObject.at = oldObject.at;
      newObject.turn = oldObject.turn;
      auto& slot = newObject.Get<Slot>();
      // The kind is the name without its prefix: "slot-Deck-2-AntiAir" gives "Deck-2-AntiAir". The
      // prefix itself isn't compared, but a name shorter than it makes substr throw.
      slot.SetKind(std::string_view(oldObject.name).substr(prefix.size()));
      slot.SetIsVisible(true);
      // Comes last, since the name, position and turn are read from the old object until here.
      oldObject.Remove();
    }
  }

 private:
  Template<Slot> slotPrefab;
};

// A cruiser with its own camera, which is activated by a click on the cruiser, its buildings or the area around them.
class CruiserRegionController final : public Component {
 public:
  void AddFields(Fields& fields) override { fields.Add("camera", camera).Child("Camera"); }
  bool OnPointer(const PointerEvent& event) override {
    if (event.kind != PointerEvent::Kind::Click) return false;
    ShowCloseUp();
    return true;
  }
  // Constructs each of the given buildings on all free slots that suit it.
  void Initialise(CameraSwitcher& cameraSwitcher, Helper& helper, const std::vector<const IPrefabKey*>& buildingKeys) {
    // Stored before any listener is attached, because each click ends in ShowCloseUp, which
    // dereferences this pointer.
    _cameraSwitcher = &cameraSwitcher;
    // The close-up camera starts switched off, so the overview stays in view until somebody
    // clicks.
    camera->SetEnabled(false);
    auto& cruiser = GameObject().GetBelow<Cruiser>();
    helper.SetupCruiser(cruiser);
    // The cruiser and its buildings report their own clicks, which don't pass through OnPointer of
    // this object. Each of them is therefore connected to the same close-up.
    Listen(cruiser.Clicked(), [this] { ShowCloseUp(); });
    // The order of the keys matters. A building takes all the free slots of its type, so a later
    // key with the same slot type finds none left.
    for (const IPrefabKey* key : buildingKeys) {
      const auto& wrapper = helper.PrefabFactory().GetBuildingWrapperPrefab(*key);
      const SlotType type = wrapper.Buildable().GetSlotSpecification().Type;
      for (ISlot* slot : cruiser.SlotAccessor().GetFreeSlots(type)) {
        const IBuilding& building = cruiser.ConstructBuilding(wrapper, *slot);
        Listen(building.Clicked(), [this] { ShowCloseUp(); });
      }
    }
  }

 private:
  void ShowCloseUp() { _cameraSwitcher->SetActiveCamera(camera); }
  Camera* camera = nullptr;
  CameraSwitcher* _cameraSwitcher = nullptr;
};

// Compares how the same buildings sit on different cruisers. Each region builds the chosen set on
// its own cruiser and has its own close-up camera, while one shared switcher makes sure that a
// click on a region replaces the overview or the previous close-up. The ShowOverview button leads
// back.
class SmartSlotPlacementTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("overviewCamera", overviewCamera);
    fields.Add("deckSlotBuilding", deckSlotBuilding);
    fields.Add("platformSlotBuilding", platformSlotBuilding);
    fields.Add("mastSlotBuilding", mastSlotBuilding);
    fields.Operation("ShowOverview", [this] { _cameraSwitcher.SetActiveCamera(overviewCamera); });
  }

 protected:
  void Setup(Helper& helper) override {
    using Keys = data::StaticPrefabKeys::Buildings;
    // These two are built in every region. The three buildings named in the scene file follow, so
    // they get only the slots that these leave.
    std::vector<const IPrefabKey*> chosen{&Keys::NavalFactory, &Keys::DroneStation};
    // The loop goes over temporary copies of the names, but the stored addresses point into the
    // lasting list of FindBuildingKey and stay valid after it.
    for (const std::string& name : {deckSlotBuilding, platformSlotBuilding, mastSlotBuilding})
      chosen.push_back(&FindBuildingKey(name));
    _cameraSwitcher.SetActiveCamera(overviewCamera);
    for (CruiserRegionController* region : All<CruiserRegionController>())
      region->Initialise(_cameraSwitcher, helper, chosen);
  }

 private:
  Camera* overviewCamera = nullptr;
  std::string deckSlotBuilding, platformSlotBuilding, mastSlotBuilding;
  // The regions keep the address of this switcher, so it is a member and not a local variable of
  // Setup.
  CameraSwitcher _cameraSwitcher;
};

// Logs where it was clicked, to check that pointer events arrive with the right position. The
// coordinates are rounded to whole numbers, halves away from zero, so (2.5, -0.6) is logged as (3,
// -1).
class LittleCruiserController final : public Component {
 public:
  bool OnPointer(const PointerEvent& event) override {
    if (event.kind != PointerEvent::Kind::Click) return false;
    log::Message("Clicked (" + std::to_string(std::lround(event.position.x)) + ", " +
                 std::to_string(std::lround(event.position.y)) + ")");
    return true;
  }
};

// Buttons move the camera to a sinking or nuked cruiser, or show a nuke's explosion.
class CruiserDeathCameraTestGod final : public NavigationTestGod {
 public:
  void AddFields(Fields& fields) override {
    NavigationTestGod::AddFields(fields);
    fields.Add("playerCruiser", playerCruiser);
    fields.Add("enemyCruiser", enemyCruiser);
    // The buttons dereference their pointers only when pressed, so they can be registered before
    // Setup fills _cameraFocuser and _explosions.
    fields.Operation("PlayerNuke", [this] { ShowNuke(*playerCruiser); });
    fields.Operation("EnemyNuke", [this] { ShowNuke(*enemyCruiser); });
    fields.Operation("PlayerCruiser", [this] { _cameraFocuser->FocusOnPlayerCruiserDeath(); });
    fields.Operation("PlayerCruiserNuke", [this] { _cameraFocuser->FocusOnPlayerCruiserNuke(); });
    fields.Operation("EnemyCruiser", [this] { _cameraFocuser->FocusOnEnemyCruiserDeath(); });
    fields.Operation("EnemyCruiserNuke", [this] { _cameraFocuser->FocusOnEnemyCruiserNuke(); });
  }

 protected:
  // Doesn't call NavigationTestGod::Setup, but initialises the camera itself with the two cruisers
  // of this scene. Both cruisers are set up first, because the camera code receives them as
  // finished objects.
  void Setup(Helper& helper) override {
    helper.SetupCruiser(*playerCruiser, Faction::Blues);
    helper.SetupCruiser(*enemyCruiser, Faction::Reds);
    _cameraFocuser = &InitialiseCamera(helper, *playerCruiser, *enemyCruiser).CameraFocuser;
    _explosions = &helper.FactoryProvider().PoolProviders().ExplosionPoolProvider();
  }

 private:
  // Taking an explosion from the pool also shows it at the given position. The cruiser is only
  // asked where it is.
  void ShowNuke(const Cruiser& cruiser) { _explosions->GetPool(ExplosionKind::Huge).GetItem(cruiser.Position()); }
  Cruiser *playerCruiser = nullptr, *enemyCruiser = nullptr;
  ICameraFocuser* _cameraFocuser = nullptr;
  ExplosionPoolProvider* _explosions = nullptr;
};

// Plays all active explosions of the scene once.
class CruiserDeathExplosionTestGod final : public Component {
 public:
  void OnStart() override {
    for (ExplosionController* explosion : FindAll<ExplosionController>(GetScene())) {
      // FindAll also returns inactive objects. Skipping them lets a scene choose its explosions by
      // switching objects on or off.
      if (!explosion->IsActiveAndEnabled()) continue;
      explosion->Initialise();
      // Nothing listens for the end of the explosion, so it plays once. RepeatedExplosions is the
      // variant that starts again.
      explosion->Activate(explosion->GameObject().WorldPosition());
    }
  }
};

// Destroys both cruisers, which then sink as at the end of a battle.
class CruiserDeathManagerTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("playerCruiser", playerCruiser);
    fields.Add("enemyCruiser", enemyCruiser);
    fields.Add("delayInS", delayInS).Within(0, 60);
  }

 protected:
  void Setup(Helper& helper) override {
    helper.SetupCruiser(*playerCruiser, Faction::Blues);
    helper.SetupCruiser(*enemyCruiser, Faction::Reds);
    // Must exist before the cruisers are destroyed. The deferred code only destroys them, and
    // leaves the sinking to this manager.
    GetScene().Make<CruiserDeathManager>(*playerCruiser, *enemyCruiser, helper.Context().rules);
    // Both cruisers fall in the same step, the player's first.
    GetScene().Defer(*this, delayInS, [this] {
      playerCruiser->Destroy();
      enemyCruiser->Destroy();
    });
  }

 private:
  float delayInS = 0;
  Cruiser *playerCruiser = nullptr, *enemyCruiser = nullptr;
};

// Sinks many cruisers at once. Buttons stop and restart two groups of particle systems, to compare their cost.
class CruiserDeathPerformanceTestGod final : public AllCruiserDeathsTestGod {
 public:
  void AddFields(Fields& fields) override {
    AllCruiserDeathsTestGod::AddFields(fields);
    fields.Add("particleSystemParentA", particleSystemParentA);
    fields.Add("particleSystemParentB", particleSystemParentB);
    // Stops both groups together, while each group has its own restart button. To measure one
    // group alone, stop everything and restart that group.
    fields.Operation("StopAllParticles", [this] {
      for (ParticleSystem* system : particleSystemsA) system->StopAndClear();
      for (ParticleSystem* system : particleSystemsB) system->StopAndClear();
    });
    fields.Operation("RestartParticlesForParentA", [this] { Restart(*particleSystemParentA, particleSystemsA); });
    fields.Operation("RestartParticlesForParentB", [this] { Restart(*particleSystemParentB, particleSystemsB); });
  }
  void OnStart() override {
    AllCruiserDeathsTestGod::OnStart();
    // Both lists are filled once, without systems that are inactive at this moment. The buttons
    // therefore never stop or play a system that is switched on later.
    particleSystemsA = particleSystemParentA->FindAllBelow<ParticleSystem>(SceneObject::Inactive::LeftOut);
    particleSystemsB = particleSystemParentB->FindAllBelow<ParticleSystem>(SceneObject::Inactive::LeftOut);
  }

 private:
  static void Restart(SceneObject& parent, const std::vector<ParticleSystem*>& systems) {
    // Switched on before its systems play, in case the parent is inactive when the button is
    // pressed.
    parent.SetActive(true);
    for (ParticleSystem* system : systems) system->Play();
  }
  SceneObject *particleSystemParentA = nullptr, *particleSystemParentB = nullptr;
  std::vector<ParticleSystem*> particleSystemsA, particleSystemsB;
};

// Destroys a cruiser as soon as the scene begins.
class CruiserDeathTestGod : public TestGodBase {
 protected:
  // Chooses and prepares the cruiser, then leaves the way it goes down to DestroyCruiser, which
  // CruiserDeathTransitionTestGod replaces.
  void Setup(Helper& helper) override {
    auto& cruiser = First<Cruiser>();
    helper.SetupCruiser(cruiser);
    DestroyCruiser(helper, cruiser);
  }
  virtual void DestroyCruiser(Helper&, Cruiser& cruiser) {
    // The wreck is prepared while the cruiser still exists, since it is made from the cruiser's
    // prefab, direction and faction. It stays hidden until the event below.
    CruiserDeathExplosion& death = CreateDeath(cruiser, GetScene(), cruiser.GetFaction());
    // Attached before Destroy, or the event would pass unheard and the wreck would never appear.
    Listen(cruiser.Destroyed(), [&cruiser, &death] { death.Activate(cruiser.Position()); });
    cruiser.Destroy();
  }
};

// After a delay, replaces a cruiser with its wreck, hidden behind an explosion.
class CruiserDeathTransitionTestGod final : public CruiserDeathTestGod {
 public:
  void AddFields(Fields& fields) override {
    CruiserDeathTestGod::AddFields(fields);
    fields.Add("deathTimeInS", deathTimeInS).Within(0, 60);
    fields.Add("showArtilleryExplosion", showArtilleryExplosion);
    fields.Add("showNukeExplosion", showNukeExplosion);
    fields.Add("explosionPosition", explosionPosition);
  }

 protected:
  // Unlike the base class, this removes the cruiser's object without destroying the cruiser, so
  // the swap doesn't depend on the Destroyed event. The helper and the cruiser are captured by
  // reference and must outlive the delay.
  void DestroyCruiser(Helper& helper, Cruiser& cruiser) override {
    GetScene().Defer(*this, deathTimeInS, [this, &helper, &cruiser] {
      CruiserDeathExplosion& death = CreateDeath(cruiser, GetScene(), cruiser.GetFaction());
      // Copied before the cruiser is removed, because the wreck needs the position afterwards.
      const Vector2 position = cruiser.Position();
      cruiser.GameObject().Remove();
      ExplosionPoolProvider& explosions = helper.FactoryProvider().PoolProviders().ExplosionPoolProvider();
      // The two explosions are independent: a scene can show both, one, or none to see the bare
      // swap.
      if (showArtilleryExplosion) explosions.GetPool(ExplosionKind::Large).GetItem(explosionPosition);
      if (showNukeExplosion) explosions.GetPool(ExplosionKind::Huge).GetItem(explosionPosition);
      death.Activate(position);
    });
  }

 private:
  float deathTimeInS = 1;
  bool showArtilleryExplosion = true;
  bool showNukeExplosion = false;
  Vector2 explosionPosition{0, 1};  // the cruiser is at the scene's origin
};

// A new scene class must be added to this list as well. AllCruiserDeathsTestGod and
// CruiserDeathTestGod are in it because they serve as scenes of their own, besides being base
// classes.
const RegisterComponents<AllCruiserDeathsTestGod, SlotBoostersTestGod, DamagedCruisersTestGod, LostBuildingsTestGod,
                         SlotReplacer, CruiserRegionController, SmartSlotPlacementTestGod, LittleCruiserController,
                         CruiserDeathCameraTestGod, CruiserDeathExplosionTestGod, CruiserDeathManagerTestGod,
                         CruiserDeathPerformanceTestGod, CruiserDeathTestGod, CruiserDeathTransitionTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
