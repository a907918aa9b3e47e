// Runs both devices of a match in one process. This scene shows the guest's view. The host's scene, which simulates the
// battle, isn't drawn.
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/slots.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "network/match/match.h"
#include "sandbox/local_link.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// The host builds test aircraft, and the guest builds spy planes.
class MatchTestGod final : public Component {
 public:
  void OnStart() override {
    BattleRules rules{.isRich = true};
    for (SideSetup& side : rules.sides) {
      side = {.isPerson = true,
              .hull = data::StaticPrefabKeys::Hulls::Longbow,
              .buildings = {AirFactory},
              .units = {Units::TestAircraft, SpyPlane}};
      side.buildSpeedMultiplier = 10;
    }
    auto [host, guest] = LocalWay::Connect(_way);
    _host = &_hostScene.AddObject("Match").Add<network::Match>();
    _host->Begin(std::move(host), network::Match::Role::Host, {.rules = rules});
    _guest = &GetScene().AddObject("Match").Add<network::Match>();
    _guest->Begin(std::move(guest), network::Match::Role::Guest, {.rules = rules});
  }

  void ShowFrame(float) override {
    const double deltaTime = GetScene().GetClock().UnscaledDeltaTime();
    _hostScene.Frame(deltaTime);
    _way->Advance(deltaTime);
    Order(*_host, Units::TestAircraft);
    Order(*_guest, SpyPlane);
  }

 private:
  using Units = data::StaticPrefabKeys::Units;
  static const inline data::UnitKey SpyPlane{UnitCategory::Aircraft, "SpyPlane"};
  static const inline data::BuildingKey& AirFactory = data::StaticPrefabKeys::Buildings::AirFactory;

  // Called in each frame. Makes the device's player order an air factory, and then units of one kind.
  static void Order(const network::Match& match, const data::UnitKey& unit) {
    if (!match.HasBegun()) return;
    Battle& battle = match.GetBattle();
    const std::vector<IBuilding*>& buildings = battle.Mine().BuildingMonitor().AliveBuildings();
    if (buildings.empty()) return OrderFactory(battle);

    auto& factory = dynamic_cast<IFactory&>(*buildings.front());  // the only building
    const bool isIdle = factory.GetBuildableState() == BuildableState::Completed && !factory.UnitWrapper();
    if (!isIdle) return;
    const auto& prefab = battle.Factories().PrefabFactory().GetUnitWrapperPrefab(unit);
    battle.CommandsOf(battle.Mine().GetFaction()).StartUnit(factory, prefab);
  }

  static void OrderFactory(Battle& battle) {
    Cruiser& cruiser = battle.Mine();
    const auto& prefab = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(AirFactory);
    ISlot& slot = *cruiser.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification());
    battle.CommandsOf(cruiser.GetFaction()).Construct(slot, prefab);
    cruiser.SlotHighlighter().UnhighlightSlots();  // highlights are for players who choose a slot by hand
  }

  const std::shared_ptr<LocalWay> _way = std::make_shared<LocalWay>();
  Scene _hostScene{"Host"};
  network::Match *_host = nullptr, *_guest = nullptr;
};

const RegisterComponents<MatchTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
