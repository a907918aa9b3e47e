#include <benchmark/benchmark.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <fstream>

#include "battle/battle.h"
#include "battle/factories.h"
#include "battle/hulls/monitors.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "network/two_devices.h"
#include "sandbox/scripted_battle.h"

// Counts all memory allocations, including those in libraries.
static std::atomic<size_t> s_allocations;
extern "C" void* __libc_malloc(size_t size);
extern "C" void* malloc(size_t size) {
  s_allocations.fetch_add(1, std::memory_order_relaxed);
  return __libc_malloc(size);
}

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;

// Three duels in the same place: sixty turrets fire at cruisers that can't sink.
struct Barrage {
  Scene scene{"Bench"};
  std::vector<std::unique_ptr<Battle>> battles;

  Barrage() {
    BattleRules rules;
    rules.Of(Faction::Blues).buildSpeedMultiplier = rules.Of(Faction::Reds).buildSpeedMultiplier = 500;
    rules.Of(Faction::Blues).hull = data::StaticPrefabKeys::Hulls::Trident;
    rules.Of(Faction::Reds).hull = data::StaticPrefabKeys::Hulls::Rockjaw;
    for (int i = 0; i < 3; ++i) {
      battles.push_back(std::make_unique<Battle>(scene, BattleSetup{.rules = rules}));
      constexpr Faction both[] = {Faction::Blues, Faction::Reds};
      for (const Faction faction : both) battles.back()->Of(faction).MakeInvincible();  // before the first gun is built
      for (const Faction faction : both) Arm(*battles.back(), battles.back()->Of(faction));
    }
    scene.Run(60);  // warms up the pools
  }
  void Arm(Battle& battle, Cruiser& cruiser) {
    cruiser.DroneManager().SetNumOfDrones(40);
    const std::pair<SlotType, const IPrefabKey*> arms[] = {{SlotType::Deck, &Buildings::GatlingMortar},
                                                           {SlotType::Platform, &Buildings::Artillery},
                                                           {SlotType::Mast, &Buildings::MissilePod},
                                                           {SlotType::Bow, &Buildings::Railgun},
                                                           {SlotType::Utility, &Buildings::RocketLauncher}};
    for (const auto& [type, key] : arms) {
      const auto& prefab = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(*key);
      for (ISlot* slot : cruiser.SlotAccessor().GetFreeSlots(type)) {
        IBuilding& building = cruiser.ConstructBuilding(prefab, *slot);
        for (int i = 0; i < 600 && building.GetBuildableState() != BuildableState::Completed; ++i) scene.Run(0.1);
        building.SetBuildingImmunity(true);
      }
    }
  }
};

void BattleStep(benchmark::State& state) {
  Barrage barrage;
  const size_t before = s_allocations;
  size_t frames = 0;
  for (auto _ : state) {
    barrage.scene.Frame(1.0 / 60);
    ++frames;
  }
  state.counters["allocations"] = static_cast<double>(s_allocations - before) / static_cast<double>(frames);
  state.counters["objects"] = static_cast<double>(barrage.scene.Roots().size());
}
BENCHMARK(BattleStep)->Unit(benchmark::kMillisecond);

static double MegabytesInUse() {
  std::ifstream statistics("/proc/self/statm");
  double total = 0, resident = 0;
  statistics >> total >> resident;
  return resident * getpagesize() / (1 << 20);
}

// Plays a battle in which both sides use many kinds of weapons. Memory must not grow from minute to minute.
void MinuteOfWar(benchmark::State& state) {
  Scene scene{"Bench"};
  auto& war = scene.AddObject("War").Add<sandbox::ScriptedBattle>();
  war.isEndless = war.isRich = true;
  war.playerBuildings = war.opponentBuildings = {"NavalFactory", "AirFactory", "ShieldGenerator", "AntiAirTurret",
                                                 "SamSite",      "Artillery",  "MissilePod",      "Mortar"};
  war.playerShip = war.opponentShip = "Frigate";
  war.playerAircraft = "Bomber";
  war.opponentAircraft = "Fighter";
  scene.Run(1200);
  const double before = MegabytesInUse();
  double minutes = 0;
  for (auto _ : state) {
    scene.Run(60);
    ++minutes;
  }
  state.counters["MB grown"] = MegabytesInUse() - before;
  state.counters["units"] = static_cast<double>(war.GetBattle().Mine().UnitMonitor().AliveUnits().size() +
                                                war.GetBattle().Theirs().UnitMonitor().AliveUnits().size());
  state.counters["real/game"] = benchmark::Counter(minutes * 60, benchmark::Counter::kIsRate);
}
BENCHMARK(MinuteOfWar)->Unit(benchmark::kMillisecond)->Iterations(40);

// The largest possible fight between two devices: every slot has a building, both fleets are complete, and nothing can
// be destroyed, so that the fight stays the same when the game's balance changes.
class LargestFight final : public network::TwoDevices {
 public:
  LargestFight() : TwoDevices(Rules()) {
    constexpr Faction both[] = {Faction::Blues, Faction::Reds};
    Templates::Clone(Templates::Load("Edges"), hostScene);  // as in every battle
    for (const Faction side : both) host->GetBattle().Of(side).MakeInvincible();
    for (const Faction side : both) FillSlots(host->GetBattle().Of(side));
    for (int tries = 0; IsComplete(Faction::Blues) + IsComplete(Faction::Reds) < 2; ++tries) {
      if (tries == 10000) throw std::runtime_error("The fleets are not complete after all this time");
      Run(0.1);
    }
    Run(60);  // all units take their positions, and the pools warm up
  }

 private:
  static BattleRules Rules() {
    using data::StaticPrefabKeys::Hulls;
    BattleRules rules = sandbox::RulesOfMatch(Hulls::Longbow, Hulls::Rockjaw);
    rules.isRich = true;
    for (SideSetup& side : rules.sides) side.buildSpeedMultiplier = 500;
    return rules;
  }

  void FillSlots(Cruiser& cruiser) {
    constexpr const data::BuildingKey* arms[] = {
        &Buildings::ShieldGenerator, &Buildings::Artillery, &Buildings::AntiAirTurret,  &Buildings::MissilePod,
        &Buildings::GatlingMortar,   &Buildings::Railgun,   &Buildings::RocketLauncher, &Buildings::IonCannon};
    Fill(cruiser, Buildings::NavalFactory);
    Fill(cruiser, Buildings::AirFactory);
    for (bool isFull = false; !isFull;) {
      isFull = true;
      for (const data::BuildingKey* const key : arms) isFull &= !Fill(cruiser, *key);
    }
  }

  // Builds this building in a free slot. Returns false if there is no free slot.
  bool Fill(Cruiser& cruiser, const data::BuildingKey& key) {
    const auto& prefab = host->GetBattle().Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
    for (ISlot* const slot : cruiser.SlotAccessor().GetSlots(prefab.Buildable().GetSlotSpecification())) {
      if (!slot->IsFree()) continue;
      IBuilding& building = cruiser.ConstructBuilding(prefab, *slot);
      KeepAlive(building);
      for (int i = 0; i < 1000 && building.GetBuildableState() != BuildableState::Completed; ++i) Run(0.1);
      return true;
    }
    return false;
  }

  // Sets the health to its maximum. ApplyHealth() also makes it immutable, so hits no longer change it.
  static void KeepAlive(ITarget& target) { dynamic_cast<Target&>(target).ApplyHealth(target.MaxHealth()); }

  // Orders the units that the fleet still lacks. Returns true if it is complete.
  bool IsComplete(Faction side) {
    using data::StaticPrefabKeys::Units;
    const std::pair<const data::UnitKey*, int> fleet[] = {
        {&Units::Frigate, 4}, {&Units::Bomber, 13}, {&Units::Gunship, 13}};
    const Cruiser& cruiser = host->GetBattle().Of(side);
    bool isComplete = true;
    for (IBuilding* const building : cruiser.BuildingMonitor().AliveBuildings()) {
      auto* const factory = dynamic_cast<IFactory*>(building);
      if (!factory) continue;
      const IBuildableWrapper<IUnit>* missing = nullptr;
      for (const auto& [key, number] : fleet) {
        const auto& unit = host->GetBattle().Factories().PrefabFactory().GetUnitWrapperPrefab(*key);
        if (unit.Buildable().Category() == factory->GetUnitCategory() && CountCompleted(cruiser, *key) < number)
          missing = &unit;
      }
      if (missing) {
        factory->StartBuildingUnit(*missing);
        isComplete = false;
      } else {
        factory->StopBuildingUnit();
      }
    }
    return isComplete;
  }

  // Counts the completed units of this type. Also moves them to the middle of the sea, where they don't block new ones.
  static int CountCompleted(const Cruiser& cruiser, const data::UnitKey& key) {
    constexpr float heightInM = 15;
    int number = 0;
    for (IUnit* const unit : cruiser.UnitMonitor().AliveUnits()) {
      KeepAlive(*unit);
      if (unit->GetBuildableState() != BuildableState::Completed || unit->PrefabName() != key.PrefabName()) continue;
      unit->SetPosition({0, unit->GetTargetType() == TargetType::Ships ? unit->Position().y : heightInM});
      ++number;
    }
    return number;
  }
};

// Measures what a frame of this fight costs on each device, and how many bytes are sent per second.
void SecondOfMatch(benchmark::State& state) {
  LargestFight devices;
  struct Device {
    Scene& scene;
    double time = 0;
    size_t allocations = 0;
    size_t framesWithout = 0;
  } host{devices.hostScene}, guest{devices.guestScene};
  size_t mostBytes = 0, frames = 0;
  const size_t bytesBefore = devices.host->GetStream().BytesSent();
  for (auto _ : state) {
    const size_t before = devices.host->GetStream().BytesSent();
    for (int frame = 0; frame < 60; ++frame, ++frames) {
      for (Device* device : {&host, &guest}) {
        const size_t allocations = s_allocations;
        const auto start = std::chrono::steady_clock::now();
        device->scene.Frame(1.0 / 60);
        device->time += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        device->allocations += s_allocations - allocations;
        device->framesWithout += s_allocations == allocations;
      }
      devices.way->Advance(1.0 / 60);
    }
    mostBytes = std::max(mostBytes, devices.host->GetStream().BytesSent() - before);
  }
  const auto perFrame = [&](double all) { return all / static_cast<double>(frames); };
  state.counters["host ms"] = perFrame(host.time);
  state.counters["guest ms"] = perFrame(guest.time);
  state.counters["host allocations"] = perFrame(static_cast<double>(host.allocations));
  state.counters["guest allocations"] = perFrame(static_cast<double>(guest.allocations));
  // Only the completion of buildings and units may allocate memory; all other frames should do without.
  state.counters["host without"] = perFrame(static_cast<double>(host.framesWithout));
  state.counters["guest without"] = perFrame(static_cast<double>(guest.framesWithout));
  state.counters["bytes"] = 60 * perFrame(static_cast<double>(devices.host->GetStream().BytesSent() - bytesBefore));
  state.counters["most bytes"] = static_cast<double>(mostBytes);
  state.counters["units"] = static_cast<double>(devices.host->GetBattle().Mine().UnitMonitor().AliveUnits().size() +
                                                devices.host->GetBattle().Theirs().UnitMonitor().AliveUnits().size());
}
BENCHMARK(SecondOfMatch)->Unit(benchmark::kMillisecond)->Iterations(120);

}  // namespace
}  // namespace warfleet::battle
