// A match within one program: a host, a guest, and a way between them.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/slots.h"
#include "data/content/static_prefab_keys.h"
#include "engine/enums.h"
#include "engine/scene.h"
#include "network/match.h"
#include "sandbox/local_link.h"

namespace warfleet::network {

inline battle::BattleRules RulesOfMatch(const data::HullKey& left, const data::HullKey& right) {
  battle::BattleRules rules;
  for (battle::SideSetup& side : rules.sides) {
    side.isPerson = true;
    side.buildings = data::StaticPrefabKeys::Buildings::AllKeys();
    side.units = data::StaticPrefabKeys::Units::AllKeys();
  }
  rules.sides[0].hull = left;
  rules.sides[1].hull = right;
  return rules;
}

class TwoDevices {
 public:
  explicit TwoDevices(const battle::BattleRules& rules) : way(std::make_shared<sandbox::LocalWay>()) {
    auto [hosts, guests] = sandbox::LocalWay::Connect(way);
    host = Begin(hostScene, std::move(hosts), Match::Role::Host, rules);
    guest = Begin(guestScene, std::move(guests), Match::Role::Guest, rules);
  }

  void Run(double seconds) {
    constexpr double frame = 1.0 / 60;
    for (int frames = static_cast<int>(std::lround(seconds / frame)); frames > 0; --frames) {
      hostScene.Frame(frame);
      guestScene.Frame(frame);
      way->Advance(frame);
    }
  }

  // The battle that the player of a side sees.
  battle::Battle& BattleOf(battle::Faction side) const { return (side == battle::Faction::Blues ? host : guest)->GetBattle(); }

  // What differs, a line each, once the guest has caught up with a moment of the host's.
  std::string Differences() {
    hostScene.GetClock().SetTimeScale(0);
    Run(way->delayInS + 0.05);
    guestScene.GetClock().SetTimeScale(0);
    Run(way->delayInS + 0.1);
    std::string differences;
    const std::vector<NetworkObject*>& hosts = host->GetStream().Objects();
    const std::vector<NetworkObject*>& guests = guest->GetStream().Objects();
    if (hosts.size() != guests.size()) differences += std::to_string(hosts.size()) + " objects against " + std::to_string(guests.size()) + "\n";
    for (size_t i = 1; i < std::min(hosts.size(), guests.size()); ++i) {
      const std::string ofHost = Describe(*hosts[i]), ofGuest = Describe(*guests[i]);
      if (ofHost == ofGuest && AreNear(*hosts[i], *guests[i])) continue;
      differences += std::to_string(i) + ": " + ofHost + WhereIs(*hosts[i]) + " / " + ofGuest + WhereIs(*guests[i]) + "\n";
    }
    hostScene.GetClock().SetTimeScale(1);
    guestScene.GetClock().SetTimeScale(1);
    return differences;
  }

  std::shared_ptr<sandbox::LocalWay> way;
  Scene hostScene{"Host"}, guestScene{"Guest"};
  Match* host;
  Match* guest;

 private:
  static Match* Begin(Scene& scene, std::unique_ptr<Link> link, Match::Role role, const battle::BattleRules& rules) {
    Match& match = scene.AddObject("Match").Add<Match>();
    match.Begin(std::move(link), role, {.rules = rules});
    return &match;
  }

  static std::string Describe(const NetworkObject& object) {
    const std::string& name = object.GameObject().name;
    if (object.GameObject().IsRemoved()) return name + " gone";
    const auto* const target = object.GameObject().FindBelow<battle::Target>();
    if (!target || target->GetTargetType() == battle::TargetType::Rocket) return name;
    if (target->IsDestroyed()) return name + " destroyed";
    std::string text = name + (target->GetFaction() == battle::Faction::Blues ? " left " : " right ");
    text += std::to_string(std::lround(20 * target->Health() / target->MaxHealth())) + "/20";
    if (const auto* const buildable = dynamic_cast<const battle::Buildable*>(target)) {
      text += " " + NameOf(buildable->GetBuildableState()) + " variant " + std::to_string(buildable->VariantIndex());
      if (buildable->DroneConsumer()) text += " " + std::to_string(buildable->DroneConsumer()->NumOfDrones()) + " drones";
    }
    return text;
  }

  static std::string WhereIs(const NetworkObject& object) {
    const auto* const target = object.GameObject().FindBelow<battle::Target>();
    const Vector2 at = target ? target->Position() : object.GameObject().WorldPosition();
    return " at " + std::to_string(at.x) + ", " + std::to_string(at.y);
  }

  static bool AreNear(const NetworkObject& a, const NetworkObject& b) {
    const auto* const first = a.GameObject().FindBelow<battle::Buildable>();
    const auto* const second = b.GameObject().FindBelow<battle::Buildable>();
    if (!first || !second || !first->GameObject().IsActiveInScene() || first->IsDestroyed()) return true;
    return Distance(first->Position(), second->Position()) < 0.5f;
  }
};

// Orders from the device of his side whatever still finds room, and a unit from every factory.
class TestPlayer {
 public:
  TestPlayer(TwoDevices& devices, battle::Faction side, std::vector<data::BuildingKey> buildings, data::UnitKey ship, data::UnitKey aircraft)
      : _battle(devices.BattleOf(side)), _buildings(std::move(buildings)), _ship(std::move(ship)), _aircraft(std::move(aircraft)) {}

  void Play() {
    battle::Cruiser& cruiser = _battle.Mine();
    if (!cruiser.IsAlive()) return;
    battle::IPlayerCommands& commands = _battle.CommandsOf(cruiser.GetFaction());
    battle::IPrefabFactory& prefabs = _battle.Factories().PrefabFactory();
    for (battle::IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
      if (building->GetBuildableState() != battle::BuildableState::Completed) return;
      auto* const factory = dynamic_cast<battle::IFactory*>(building);
      if (factory && !factory->UnitWrapper()) {
        commands.StartUnit(*factory, prefabs.GetUnitWrapperPrefab(factory->GetUnitCategory() == UnitCategory::Naval ? _ship : _aircraft));
      }
    }
    for (size_t tries = 0; tries < _buildings.size(); ++tries) {
      const auto& building = prefabs.GetBuildingWrapperPrefab(_buildings[_next++ % _buildings.size()]);
      const battle::SlotSpecification& place = building.Buildable().GetSlotSpecification();
      const std::vector<battle::ISlot*> slots = cruiser.SlotAccessor().GetFreeSlots(place.Type);
      if (!slots.empty() && commands.Construct(*slots.front(), building)) return;
    }
  }

 private:
  battle::Battle& _battle;
  const std::vector<data::BuildingKey> _buildings;
  const data::UnitKey _ship, _aircraft;
  size_t _next = 0;
};

}  // namespace warfleet::network
