// A match within one process: a host, a guest, and a simulated connection.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/i_drones.h"
#include "battle/hulls/monitors.h"
#include "battle/hulls/slots.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/enums.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"
#include "network/match/match.h"
#include "sandbox/local_link.h"
#include "sandbox/match_scenes.h"

namespace warfleet::network {

using sandbox::MatchPlayer;

class TwoDevices {
 public:
  explicit TwoDevices(const battle::BattleRules& rules) : TwoDevices(rules, rules) {}
  // The guest's rules and role can differ, because the left guest of a match server has the same view as a host.
  TwoDevices(const battle::BattleRules& rules, const battle::BattleRules& guestsRules,
             Match::Role guestsRole = Match::Role::Guest)
      : way(std::make_shared<sandbox::LocalWay>()) {
    auto [hosts, guests] = sandbox::LocalWay::Connect(way);
    host = Begin(hostScene, std::move(hosts), Match::Role::Host, rules);
    guest = Begin(guestScene, std::move(guests), guestsRole, guestsRules);
  }

  void Run(double seconds) {
    constexpr double frame = 1.0 / 60;
    for (int frames = static_cast<int>(std::lround(seconds / frame)); frames > 0; --frames) {
      Advance(hostScene, frame);
      isGuestsTurn = true;
      Advance(guestScene, frame);
      isGuestsTurn = false;
      way->Advance(frame);
    }
  }

  // Returns the battle as the device of the given side shows it.
  battle::Battle& BattleSeenBy(battle::Faction side) const {
    return (side == battle::Faction::Blues ? host : guest)->GetBattle();
  }
  // Returns a scripted player who gives orders on the device of the given side.
  MatchPlayer PlayerOf(battle::Faction side, size_t first = 0) const {
    return MatchPlayer(BattleSeenBy(side), side, first);
  }
  // Orders a building on the device of the given side. Returns whether that device accepts the order.
  bool Construct(battle::Faction side, const data::BuildingKey& key) const {
    battle::Battle& battle = BattleSeenBy(side);
    const auto& prefab = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
    battle::ISlot* const slot = battle.Of(side).SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification());
    return slot && battle.CommandsOf(side).Construct(*slot, prefab);
  }

  // Pauses the host until the guest has caught up. Returns one line for each difference between their battles.
  std::string Differences() {
    hostScene.GetClock().SetTimeScale(0);
    Run(way->delayInS + 0.05);
    guestScene.GetClock().SetTimeScale(0);
    Run(way->delayInS + 0.1);
    std::string differences;
    const std::vector<NetworkObject*>& hosts = host->GetStream().Objects();
    const std::vector<NetworkObject*>& guests = guest->GetStream().Objects();
    if (hosts.size() != guests.size())
      differences += std::to_string(hosts.size()) + " objects against " + std::to_string(guests.size()) + "\n";
    for (size_t i = 1; i < std::min(hosts.size(), guests.size()); ++i) {
      const std::string ofHost = Describe(*hosts[i]), ofGuest = Describe(*guests[i]);
      if (ofHost == ofGuest && AreNear(*hosts[i], *guests[i])) continue;
      differences +=
          std::to_string(i) + ": " + ofHost + WhereIs(*hosts[i]) + " / " + ofGuest + WhereIs(*guests[i]) + "\n";
    }
    for (const battle::Faction side : {battle::Faction::Blues, battle::Faction::Reds}) {
      const std::string ofHost = Describe(host->GetBattle().Of(side)), ofGuest = Describe(guest->GetBattle().Of(side));
      if (ofHost != ofGuest) differences += ofHost + " / " + ofGuest + "\n";
    }
    const std::string ofHost = TargetOf(*host), ofGuest = TargetOf(*guest);
    if (ofHost != ofGuest) differences += "the guest has chosen " + ofHost + " / " + ofGuest + "\n";
    hostScene.GetClock().SetTimeScale(1);
    Run(way->delayInS + 0.05);  // makes up for the time that the guest ran alone
    guestScene.GetClock().SetTimeScale(1);
    return differences;
  }

  std::shared_ptr<sandbox::LocalWay> way;
  Scene hostScene{"Host"}, guestScene{"Guest"};
  Match* host;
  Match* guest;
  bool isGuestsTurn = false;      // set during the guest's frame
  const Scene* frozen = nullptr;  // the device that has stopped responding

 private:
  void Advance(Scene& scene, double seconds) const {
    if (&scene == frozen) return scene.GetClock().AddMissedTime(seconds);
    scene.Frame(seconds);
  }
  static Match* Begin(Scene& scene, std::unique_ptr<Link> link, Match::Role role, const battle::BattleRules& rules) {
    Match& match = scene.AddObject("Match").Add<Match>();
    match.Begin(std::move(link), role, {.rules = rules, .preloadsAssets = true});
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
      if (buildable->DroneConsumer())
        text += " " + std::to_string(buildable->DroneConsumer()->NumOfDrones()) + " drones";
    }
    const auto* const factory = dynamic_cast<const battle::IFactory*>(target);
    if (factory && factory->UnitWrapper()) {
      text +=
          (factory->IsUnitPaused().Value() ? " rests from " : " builds ") + factory->UnitWrapper()->GameObject().name;
      if (factory->ParentCruiser().DroneManager().HasDroneConsumer(*factory->DroneConsumer())) text += " with builders";
    }
    return text;
  }

  // Returns the target that the guest has chosen for their guns, according to this device's match.
  std::string TargetOf(const Match& match) const {
    battle::Cruiser& cruiser = match.GetBattle().Of(guest->GetBattle().Mine().GetFaction());
    const battle::RankedTarget* const chosen =
        cruiser.IsAlive()
            ? cruiser.CruiserSpecificFactories().Targets().UserChosenTargetTracker().HighestPriorityTarget()
            : nullptr;
    return chosen ? chosen->Target->GameObject().name : "nothing";
  }

  // Describes the state that determines the display, warnings and buttons.
  static std::string Describe(battle::Cruiser& cruiser) {
    if (!cruiser.IsAlive()) return "sunk";
    std::string text = cruiser.Name() + ": " + std::to_string(cruiser.DroneManager().NumOfDrones()) + " drones, " +
                       std::to_string(cruiser.BuildingMonitor().AliveBuildings().size()) + " buildings, " +
                       std::to_string(cruiser.UnitMonitor().AliveUnits().size()) + " units";
    if (cruiser.PopulationLimitMonitor().IsPopulationLimitReached().Value()) text += ", full";
    if (cruiser.Fog().IsActive()) text += ", in fog";
    for (const battle::ISlot* slot : cruiser.GameObject().GetBelow<battle::SlotWrapperController>().AllSlots())
      text += slot->IsFree() ? " -" : " +";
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
    constexpr float offInM = 0.3f, offInS = 0.15f;  // the guest stops a moment before or after the host
    return Distance(first->Position(), second->Position()) < offInM + offInS * first->Velocity().Length();
  }
};

// Gives every order that is possible for a random cruiser or building. A factory is also told, up to three times, to
// build, pause or resume a random unit.
inline void PressAnything(battle::Battle& battle, battle::Faction side, Random& random) {
  std::vector<battle::ITarget*> all;
  for (const battle::Faction either : {battle::Faction::Blues, battle::Faction::Reds}) {
    all.push_back(&battle.Of(either));
    const std::vector<battle::IBuilding*>& buildings = battle.Of(either).BuildingMonitor().AliveBuildings();
    all.insert(all.end(), buildings.begin(), buildings.end());
  }
  battle::ITarget& pressed = *random.Item(all);
  battle::IPlayerCommands& commands = battle.CommandsOf(side);
  commands.ToggleChosenTarget(pressed);
  commands.ToggleRepairFocus(pressed);
  auto* const building = dynamic_cast<battle::IBuilding*>(&pressed);
  if (!building) return;
  commands.ToggleDroneFocus(*building);
  if (random.Below(20) == 0) commands.Demolish(*building);
  auto* const factory = dynamic_cast<battle::IFactory*>(building);
  if (!factory) return;
  const auto& unit =
      battle.Factories().PrefabFactory().GetUnitWrapperPrefab(random.Item(battle.Context().rules.Of(side).units));
  for (int times = random.Below(3); times >= 0; --times) {
    if (factory->UnitWrapper() != &unit) {
      commands.StartUnit(*factory, unit);
    } else if (!commands.ResumeUnit(*factory)) {
      commands.PauseUnit(*factory);
    }
  }
}

// A match for benchmarks: both players build large fleets as fast as they can, and neither cruiser can sink.
class LargeWar final : public TwoDevices {
 public:
  LargeWar() : TwoDevices(Rules()) {
    for (const battle::Faction side : {battle::Faction::Blues, battle::Faction::Reds})
      host->GetBattle().Of(side).MakeInvincible();
  }
  void Order() {
    _left.Play();
    _right.Play();
  }

 private:
  static battle::BattleRules Rules() {
    using namespace data::StaticPrefabKeys;
    battle::BattleRules rules = sandbox::RulesOfMatch(Hulls::Longbow, Hulls::Rockjaw);
    rules.isRich = true;
    for (battle::SideSetup& side : rules.sides) {
      side.buildSpeedMultiplier = 10;
      side.buildings = {Buildings::NavalFactory,  Buildings::AirFactory,      Buildings::Artillery,
                        Buildings::GatlingMortar, Buildings::MissilePod,      Buildings::RocketLauncher,
                        Buildings::AntiAirTurret, Buildings::ShieldGenerator, Buildings::IonCannon,
                        Buildings::Railgun};
      side.units = {Units::Frigate, Units::Bomber, Units::Gunship};
    }
    return rules;
  }
  MatchPlayer _left = PlayerOf(battle::Faction::Blues), _right = PlayerOf(battle::Faction::Reds, 1);
};

}  // namespace warfleet::network
