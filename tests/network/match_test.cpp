/*
 * Plays whole matches between a host and a guest inside one process and checks that both devices
 * show, hear, count and finish the same battle. The host computes the battle, and what happens
 * there reaches the guest as messages over a simulated way, which can stall, break off or damage
 * them; the guest's orders travel the other way. Time passes only when a test runs the devices, so
 * a test gives orders, runs long enough for the answers to arrive, and then compares both sides.
 * Players that act by themselves fill the battles, while other tests press single buttons or
 * destroy things directly on the host. Later tests cover scores, stakes, ratings and heckles.
 * Sound callbacks, statistics and preferences are shared by the whole process, so tests that use
 * them reset or clear them.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "battle/buildables/aircraft/aircraft.h"
#include "battle/combat/effects.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/ship_deaths.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/monitors.h"
#include "battle/hulls/slots.h"
#include "battle/scene/battle_scene_god.h"
#include "battle/scene/battle_view.h"
#include "battle/scene/game_end.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/losses.h"
#include "core/click_handler.h"
#include "data/model/game_model.h"
#include "engine/base/random.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/templates.h"
#include "engine/sound/audio.h"
#include "engine/ui/widgets.h"
#include "network/match/heckles.h"
#include "network/match/match_record.h"
#include "network/match/match_scene.h"
#include "network/same_look.h"
#include "network/same_sound.h"
#include "network/two_devices.h"
#include "player.h"

namespace warfleet::network {

using battle::Faction;
using Buildings = data::StaticPrefabKeys::Buildings;
using Hulls = data::StaticPrefabKeys::Hulls;

// Rules for quick building, with bodykits and variants wherever there are any.
static battle::BattleRules QuickRules(const data::HullKey& left, const data::HullKey& right) {
  battle::BattleRules rules = sandbox::RulesOfMatch(left, right);
  rules.isRich = true;
  for (battle::SideSetup& side : rules.sides) {
    // The setup is changed in a copy of the rules, so each call starts from the plain rules of the
    // two hulls.
    side.buildSpeedMultiplier = 50;
    sandbox::DressUp(side);
  }
  return rules;
}

// Lets time pass first and then gives both players one turn, so a player reacts to what the last
// half second has brought. Three seconds, for example, are six steps with six turns for each side.
// Orders given in the last turn are still on their way when this returns, unless the caller runs
// the devices further.
static void PlayOn(TwoDevices& devices, MatchPlayer& left, MatchPlayer& right, int seconds) {
  for (int halfSecond = 0; halfSecond < 2 * seconds; ++halfSecond) {
    devices.Run(0.5);
    left.Play();
    right.Play();
  }
}

// Clears the sea, and orders the units that chance has left out.
static void OrderMissing(battle::Battle& battle, const std::set<std::string>& missing) {
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    // Walks over a copy, because destroying a unit can change the list of alive units during the
    // loop.
    for (battle::IUnit* unit : std::vector(battle.Of(side).UnitMonitor().AliveUnits())) unit->Destroy();
    for (battle::IBuilding* building : battle.Of(side).BuildingMonitor().AliveBuildings()) {
      // A building that isn't a factory gives null here and is passed over by the condition below.
      auto* const factory = dynamic_cast<battle::IFactory*>(building);
      for (const data::UnitKey& key : battle.Context().rules.Of(side).units) {
        // The set holds the names of objects in the scene, which are the prefab's name plus
        // "(Clone)", so the same ending is added here. A factory is asked for every missing unit
        // in turn, without a look at whether it can build that kind.
        if (factory && missing.contains(key.PrefabName() + "(Clone)"))
          battle.CommandsOf(side).StartUnit(*factory, battle.Factories().PrefabFactory().GetUnitWrapperPrefab(key));
      }
    }
  }
}

// Pairs up all hulls. Together, the players of these matches build everything that there is, half of it ordered by the
// guest. Then one cruiser sinks.
TEST(MatchTest, BothDevicesSeeTheSameWar) {
  const std::vector<data::HullKey> hulls = Hulls::AllKeysExplicit();
  // These three are looked for in addition to the buildings and units that the rules list. A name
  // is struck off as soon as the guest has such an object, in whichever match that happens, so the
  // set is shared by all matches of the loop.
  std::set<std::string> missing{"SpySatellite(Clone)", "Vuravediv(Clone)", "Nuke(Clone)"};
  const battle::SideSetup all = sandbox::RulesOfMatch(hulls[0], hulls[1]).sides[0];
  for (const data::BuildingKey& key : all.buildings) missing.insert(key.PrefabName() + "(Clone)");
  for (const data::UnitKey& key : all.units) missing.insert(key.PrefabName() + "(Clone)");
  for (size_t i = 0; i < hulls.size(); i += 2) {
    // The remainder lets the last hull meet the first when their number is odd: five hulls would
    // give the pairs 0-1, 2-3 and 4-0.
    const battle::BattleRules rules = QuickRules(hulls[i], hulls[(i + 1) % hulls.size()]);
    SCOPED_TRACE(rules.sides[0].hull.PrefabName() + " against " + rules.sides[1].hull.PrefabName());
    TwoDevices devices(rules);
    MatchPlayer left = devices.PlayerOf(Faction::Blues, 5 * i), right = devices.PlayerOf(Faction::Reds, 5 * i + 17);
    const bool isLast = i + 2 >= hulls.size();
    for (const Faction side : {Faction::Blues, Faction::Reds})
      devices.host->GetBattle().Of(side).MakeInvincible();  // until all has been built
    // Each match gets one part of 30 seconds. Only the last match goes on, for up to nine parts
    // more, and only while something is still missing. The missing units are then ordered
    // directly, at the start of each further part.
    for (int part = 1; part <= 1 || (isLast && !missing.empty() && part <= 10); ++part) {
      if (part > 1) OrderMissing(devices.host->GetBattle(), missing);
      for (int second = 0; second < 30; ++second) {
        PlayOn(devices, left, right, 1);
        // The guest's objects are looked through every second rather than once at the end, since
        // things like shells or lost units may be gone by then.
        for (const NetworkObject* object : devices.guest->GetStream().Objects()) {
          const auto* const unit = object->GameObject().FindBelow<battle::IUnit>();
          // Units exist before anybody has ordered them, so a unit without any progress proves
          // nothing. Satellites are exempt from this and count at once.
          const bool onlyWaitsInItsPool =
              unit && unit->BuildProgress() == 0 && unit->GetTargetType() != battle::TargetType::Satellite;
          if (!onlyWaitsInItsPool) missing.erase(object->GameObject().name);
        }
      }
      // Stops the whole test here, because a comparison after further parts would only repeat the
      // same difference.
      ASSERT_EQ("", devices.Differences()) << "after " << 30 * part << " s";
    }

    // The index only takes even values, so the losers alternate: 0 gives the Blues, 2 the Reds, 4
    // the Blues again. Both the host's and the guest's cruiser get their turn if there are enough
    // hulls.
    const Faction loser = i % 4 == 0 ? Faction::Blues : Faction::Reds;
    // Takes back the invincibility from the start of the match before the cruiser is destroyed.
    // The five seconds that follow give the guest time to learn of it.
    devices.host->GetBattle().Of(loser).MakeDamagable();
    devices.host->GetBattle().Of(loser).Destroy();
    devices.Run(5);
    EXPECT_TRUE(devices.guest->GetBattle().Of(loser).IsDestroyed());
    EXPECT_EQ("", devices.Differences()) << "after the end";
  }
  // Comparing with an empty set, instead of asking whether the set is empty, makes a failure print
  // the names that never turned up.
  EXPECT_EQ(std::set<std::string>(), missing);
}

// Compares animations, beams, flashes, health bars, smoke and sounds on both devices.
TEST(MatchTest, BothDevicesLookAlike) {
  const battle::BattleRules rules = QuickRules(Hulls::Longbow, Hulls::Yeti);
  TwoDevices devices(rules, rules, Match::Role::LeftGuest);
  battle::Battle& battle = devices.host->GetBattle();
  for (const Faction side : {Faction::Blues, Faction::Reds}) battle.Of(side).MakeInvincible();
  // Both players act on the host's battle, so no order has to cross the way, and the guest's
  // device only shows what it is told.
  MatchPlayer left(battle, Faction::Blues, 5), right(battle, Faction::Reds, 22);
  // One step is seven frames of a 60th of a second. Forty seconds thus give 343 comparisons, and
  // the players act at every fifth, which is about every 0.58 seconds.
  constexpr double interval = 7 / 60.0, seconds = 40;
  SameLook look;
  const SameSound sound(devices);
  for (int i = 0; i * interval < seconds; ++i) {
    devices.Run(interval);
    look.Compare(devices.host->GetStream(), devices.guest->GetStream(), i * interval);
    if (i % 5 != 0) continue;
    left.Play();
    right.Play();
  }
  EXPECT_EQ("", look.Lasting());
  EXPECT_EQ("", sound.Differences());
  std::set<std::string> kinds;
  for (const auto& [name, times] : sound.Heard()) {
    // The kind is the part of the clip's name before the first slash: "Completed/ShipReadyWhoosh"
    // gives "Completed". A name without a slash is kept whole.
    kinds.insert(name.substr(0, name.find('/')));
    const size_t host = times[0].size(), guest = times[1].size();
    // These sounds are meant for the player of one side, so hearing them on one device alone is no
    // difference.
    const bool isForOneSide = name.starts_with("Completed/") || name.starts_with("Placement/") ||
                              name.ends_with("focusing") || name.ends_with("all-focused") ||
                              name.ends_with("dispersing") || name.ends_with("not-enough-drones-to-focus");
    // For spoken words it only matters whether a device has heard them at all. The numbers may
    // differ.
    if (SameSound::IsWord(name) && !isForOneSide) EXPECT_EQ(host == 0, guest == 0) << name;
    // Some announcements are skipped while another one is playing.
    if (name.starts_with("Completed/")) EXPECT_NEAR(host, guest, 3) << name;
  }
  for (const char* const kind : {"Deaths", "Engines", "Firing", "Impacts", "Shields"})
    EXPECT_TRUE(kinds.contains(kind)) << "neither device plays any sounds from " << kind;
}

// Records where wrecks meet the water, and how often each explosion, splash and sinking ship is seen.
class Losses {
 public:
  // Has to be called once after each frame, and with the same match and scene for one object of
  // this class, because it finds events by comparing each frame with the one before. One part
  // looks for aircraft that cross the water line, the other for effects that appear.
  void Watch(const Match& match, const Scene& scene) {
    const std::vector<NetworkObject*>& objects = match.GetStream().Objects();
    // Starts at 1, so the first entry is left out. The index serves as the aircraft's number, and
    // the wrecks of both devices are compared by it, so an aircraft must have the same index in
    // both streams.
    for (size_t i = 1; i < objects.size(); ++i) {
      const auto* const aircraft = objects[i]->GameObject().FindBelow<battle::AircraftController>();
      if (!aircraft) continue;
      const Vector2 at = aircraft->Position();
      const bool isAbove = at.y > battle::WaterLine;
      // The exchange comes first in the condition so that the height is remembered in every frame,
      // even for an aircraft that is still alive. The remembered value starts as false, so an
      // aircraft that is first seen under water is not taken for one that has just fallen in.
      if (std::exchange(_isAbove[i], isAbove) && !isAbove && aircraft->IsDestroyed())
        wrecks[i].push_back(at.x + DrawnElsewhere::Offset(aircraft->GameObject(), at).x);
    }
    for (const SceneObject* root : scene.Roots()) {
      // What a root shows is looked up only when the root is met for the first time. Later frames
      // reuse the stored component, which saves searching all roots again in each of thousands of
      // frames.
      const auto [known, isNew] = _effects.try_emplace(root);
      Effect& effect = known->second;
      // A root that holds a target, such as a ship or a building, keeps a null here and is never
      // counted, even if it has an explosion somewhere below it.
      if (isNew && !root->FindBelow<battle::ITarget>()) {
        effect.shown = root->FindBelow<battle::ExplosionController>();
        if (!effect.shown) effect.shown = root->FindBelow<battle::ShipDeath>();
      }
      const bool isSeen = effect.shown && effect.shown->GameObject().IsActiveInScene();
      // Counts only the change from unseen to seen. An explosion that stays visible for 50 frames
      // counts once, and one that is hidden and used again counts a second time.
      if (!std::exchange(effect.isSeen, isSeen) && isSeen) ++effects[root->name];
    }
  }
  std::map<size_t, std::vector<float>> wrecks;  // by the aircraft's number
  std::map<std::string, int> effects;

 private:
  std::map<size_t, bool> _isAbove;
  struct Effect {
    const Component* shown = nullptr;
    bool isSeen = false;
  };
  // Keyed by address. A stored component is only used while its root is still among the roots of
  // the scene.
  std::map<const SceneObject*, Effect> _effects;
};

TEST(MatchTest, WhatIsLostGoesDownAtTheSamePlaceOnBothDevices) {
  using Units = data::StaticPrefabKeys::Units;
  battle::BattleRules rules = QuickRules(Hulls::Longbow, Hulls::Raptor);
  for (battle::SideSetup& side : rules.sides) {
    side.buildSpeedMultiplier = 20;
    side.buildings = {Buildings::AirFactory, Buildings::NavalFactory, Buildings::AntiAirTurret, Buildings::SamSite,
                      Buildings::Artillery};
    side.units = {Units::Bomber, Units::Fighter, Units::Gunship, Units::AttackBoat, Units::Frigate};
  }
  TwoDevices devices(rules);
  for (const Faction side : {Faction::Blues, Faction::Reds}) devices.host->GetBattle().Of(side).MakeInvincible();
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds, 3);
  Losses host, guest;
  constexpr int seconds = 90;
  // Runs single frames, because the crossing of the water line has to be caught in the frame in
  // which it happens. Ninety seconds are 5400 frames, and the players act every 120 frames, which
  // is every two seconds.
  for (int frame = 0; frame < 60 * seconds; ++frame) {
    devices.Run(1 / 60.0);
    host.Watch(*devices.host, devices.hostScene);
    guest.Watch(*devices.guest, devices.guestScene);
    if (frame % 120 != 0) continue;
    left.Play();
    right.Play();
  }
  size_t numOfWrecks = 0;
  float apart = 0;
  // Pairs the falls of each aircraft in their order: the first fall on the host with the first on
  // the guest, and so on. An aircraft that the guest has not recorded gets an empty list, so it
  // only shows in the comparison of the sizes.
  for (const auto& [aircraft, places] : host.wrecks) {
    const std::vector<float>& seen = guest.wrecks[aircraft];
    for (size_t i = 0; i < std::min(places.size(), seen.size()); ++i, ++numOfWrecks) {
      apart += std::abs(places[i] - seen[i]);
      EXPECT_NEAR(places[i], seen[i], 4) << "aircraft " << aircraft;
    }
    EXPECT_NEAR(places.size(), seen.size(), 1) << "at most one wreck may still be falling";
  }
  EXPECT_GT(numOfWrecks, 10u);
  // A single wreck may be up to 4 apart, but the average over all of them has to stay below 0.3.
  // This catches a small shift that all wrecks share, which the limit for each one would let pass.
  EXPECT_LT(apart / static_cast<float>(numOfWrecks), 0.3f);
  EXPECT_GT(host.effects.size(), 5u);
  for (const auto& [effect, times] : host.effects) EXPECT_NEAR(times, guest.effects[effect], 2) << effect;
}

TEST(MatchTest, ShotsBurstOnBothDevicesWhereTheyHit) {
  TwoDevices devices(QuickRules(Hulls::Longbow, Hulls::Rockjaw));
  devices.Run(1);
  ASSERT_TRUE(devices.Construct(Faction::Blues, Buildings::Artillery));
  devices.Run(30);
  // Without the artillery no new shells are fired, so all of them can come to rest before their
  // places are compared.
  devices.host->GetBattle().Mine().BuildingMonitor().AliveBuildings().at(0)->Destroy();
  devices.Run(6);  // until the last shell has come down, where it stays until it is reused
  int hits = 0;
  for (const NetworkObject* object : devices.host->GetStream().Objects()) {
    if (!object->GameObject().FindBelow<battle::ProjectileController>()) continue;
    const Vector2 place = object->GameObject().WorldPosition();
    // Objects are matched by their number, which both streams share. The guest must know every
    // shell of the host, since the result is used without a check.
    const SceneObject& seen = devices.guest->GetStream().Find(object->Number())->GameObject();
    EXPECT_LT(Distance(place, seen.WorldPosition()), 0.05f) << seen.name;
    // The artillery stands on the left, so a shell that rests at a positive x has flown across to
    // the opponent. At least one must have, or the test would only have compared shells that were
    // never fired.
    hits += place.x > 0;
  }
  EXPECT_GT(hits, 0);
}

// Guests hear the horns of their own ships and aircraft, and only they are told that their fleet is full.
TEST(MatchTest, AGuestIsToldOfTheirOwnFleet) {
  const battle::BattleRules rules = QuickRules(Hulls::Trident, Hulls::Raptor);
  // The two devices are put together by hand from view scenes here, because the test needs the
  // menus and the HUD that belong to them.
  const auto way = std::make_shared<sandbox::LocalWay>();
  auto [hosts, guests] = sandbox::LocalWay::Connect(way);
  Scene scenes[] = {Scene("Host"), Scene("Guest")};
  Match* matches[2];
  for (const bool isGuest : {false, true}) {
    Templates::Fill(scenes[isGuest], "MatchViewScene");
    // A frame without any length starts the objects of the scene before the view is looked up,
    // while no time passes.
    scenes[isGuest].Frame(0);
    matches[isGuest] =
        &sandbox::ShowMatch(*scenes[isGuest].FindFirst<battle::BattleView>(), std::move(isGuest ? guests : hosts),
                            isGuest ? Match::Role::Guest : Match::Role::Host, rules, 1);
  }
  EXPECT_EQ(0, scenes[0].GetClock().TimeScale()) << "neither side should start before the other";
  // Counts how often each clip starts, with the host at index 0 and the guest at 1. Both devices
  // share one audio device, so the flag below tells whose frame is running when a sound starts.
  std::map<std::string, std::array<int, 2>> heard;
  bool isGuestsTurn = false;
  Audio::Device().onStart = [&](const AudioClip& clip) { ++heard[clip.name][isGuestsTurn]; };
  // Both scenes take their frame before the way moves on, so neither device gets ahead of the
  // other by more than one frame.
  const auto run = [&](double seconds) {
    constexpr double frame = 1.0 / 60;
    for (double time = 0; time < seconds; time += frame) {
      for (const bool isGuest : {false, true}) {
        isGuestsTurn = isGuest;
        scenes[isGuest].Frame(frame);
      }
      way->Advance(frame);
    }
  };
  run(1);
  // Keeps the guest's growing fleet from sinking the host's cruiser and ending the match before
  // the fleet is full.
  matches[0]->GetBattle().Mine().MakeInvincible();
  battle::Battle& seen = matches[1]->GetBattle();
  battle::Cruiser& cruiser = seen.Mine();
  battle::IPlayerCommands& commands = seen.CommandsOf(Faction::Reds);
  battle::IPrefabFactory& prefabs = seen.Factories().PrefabFactory();
  const std::pair<data::BuildingKey, data::UnitKey> factories[] = {
      {Buildings::AirFactory, data::StaticPrefabKeys::Units::Gunship},
      {Buildings::NavalFactory, data::StaticPrefabKeys::Units::AttackBoat}};
  for (const auto& [factory, unit] : factories) {
    const auto& prefab = prefabs.GetBuildingWrapperPrefab(factory);
    battle::UIManager& uiManager = scenes[1].FindFirst<battle::BattleView>()->GetUIManager();
    // Goes the way of a player: the building is chosen in the menu, then ordered for a free slot,
    // and then the cruiser's details are opened while the answer is still on its way. Fifteen
    // seconds are also enough for the factory to be finished, which the orders for units below
    // rely on.
    uiManager.SelectBuildingFromMenu(prefab);
    ASSERT_TRUE(commands.Construct(*cruiser.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification())));
    uiManager.ShowCruiserDetails(cruiser);
    run(15);
    // The host's answer must not close the details.
    EXPECT_TRUE(scenes[1].FindFirst<battle::Hud>()->ItemDetails().SelectedItem().Value());
  }
  for (size_t i = 0; i < std::size(factories); ++i) {
    // The buildings are expected in the order in which they were constructed, so index 0 is the
    // air factory and 1 the naval factory. The cast throws if another building has come between
    // them.
    auto& factory = dynamic_cast<battle::IFactory&>(*cruiser.BuildingMonitor().AliveBuildings().at(i));
    ASSERT_TRUE(commands.StartUnit(factory, prefabs.GetUnitWrapperPrefab(factories[i].second)));
    run(1);
  }
  // The click below happens outside of any frame, so the flag is set by hand to credit its sound
  // to the guest.
  isGuestsTurn = true;
  cruiser.GameObject().Get<ClickHandlerWrapper>().GetClickHandler(0).OnClick(0);
  EXPECT_EQ(1, heard["UI/FriendlyCruiserSelected"][1]);  // the guest's own cruiser is the one on the right
  const auto isMarkShown = [&](Scene& scene) {
    return scene.FindFirst<battle::Hud>()->PopLimitReachedFeedback().IsActiveInScene();
  };
  // Waits for up to 300 seconds, but stops in the second in which the guest's mark appears.
  for (int i = 0; i < 300 && !isMarkShown(scenes[1]); ++i) run(1);
  EXPECT_TRUE(isMarkShown(scenes[1]));
  EXPECT_FALSE(isMarkShown(scenes[0]));
  run(3);
  // The callback refers to local variables of this test, so it has to be gone before they are.
  Audio::Device().onStart = nullptr;
  EXPECT_EQ((std::array{0, 1}), heard["Events/population-limit-reached"]);
  for (const char* horn : {"Completed/AircraftReadyWhoosh", "Completed/ShipReadyWhoosh"}) {
    EXPECT_EQ(0, heard[horn][0]) << horn;
    EXPECT_LT(0, heard[horn][1]) << horn;
  }
}

// A guest's device corrects the construction progress that it has extrapolated. Neither that nor a demolition counts as
// an attack.
TEST(MatchTest, AGuestIsWarnedOfHitsOnly) {
  // Uses the plain rules without the fiftyfold build speed, so that the construction is still
  // going on while the builders are moved about.
  TwoDevices devices(sandbox::RulesOfMatch(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  battle::Battle& seen = devices.guest->GetBattle();
  battle::Cruiser& cruiser = seen.Mine();
  int warnings = 0;
  battle::CruiserDamageMonitor& monitor = devices.guestScene.Make<battle::CruiserDamageMonitor>(cruiser);
  const Subscription damaged = monitor.CruiserOrBuildingDamaged().Subscribe([&] { ++warnings; });
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(devices.Construct(Faction::Reds, Buildings::Artillery));
    devices.Run(5);
  }
  // Sends the builders to and fro between the two buildings, every 1.5 seconds for nine seconds.
  // Each change of speed makes the guest's own estimate of the progress wrong for a moment, and so
  // calls for a correction.
  for (int i = 0; i < 6; ++i) {
    seen.CommandsOf(Faction::Reds).ToggleDroneFocus(*cruiser.BuildingMonitor().AliveBuildings().at(i % 2));
    devices.Run(1.5);
  }
  seen.CommandsOf(Faction::Reds).Demolish(*cruiser.BuildingMonitor().AliveBuildings().at(0));
  devices.Run(1);
  EXPECT_EQ(0, warnings);
  // One of the two buildings has been demolished, so index 0 is now the other one. It is hit on
  // the host, since that device computes the damage.
  battle::IBuilding& target = *devices.host->GetBattle().Of(Faction::Reds).BuildingMonitor().AliveBuildings().at(0);
  // One hit that scratches and one of a million points. Each must give exactly one warning, so the
  // loss of a building is not announced in addition to the hit.
  for (const float damage : {1.0f, 1e6f}) {
    warnings = 0;
    target.TakeDamage(damage, nullptr);
    devices.Run(1);
    EXPECT_EQ(1, warnings);
  }
}

TEST(MatchTest, TheNukeIsHeardOnBothDevicesAsItLeaves) {
  TwoDevices devices(QuickRules(Hulls::Longbow, Hulls::Yeti));
  devices.Run(1);
  std::map<std::string, std::array<int, 2>> heard;
  Audio::Device().onStart = [&](const AudioClip& clip) { ++heard[clip.name][devices.isGuestsTurn]; };
  ASSERT_TRUE(devices.Construct(Faction::Blues, Buildings::NukeLauncher));
  // Waits until the host has heard the launch, for a minute at most. One more second lets the
  // sound reach the guest and would also reveal a second launch sound on either device.
  for (int second = 0; second < 60 && heard["Effects/nuke-launch"][0] == 0; ++second) devices.Run(1);
  devices.Run(1);
  Audio::Device().onStart = nullptr;
  EXPECT_EQ((std::array{1, 1}), heard["Effects/nuke-launch"]);
}

// Builders also answer when all of them already work there, so that nothing changes.
TEST(MatchTest, BuildersAnswerAGuestAsTheyAnswerAHost) {
  TwoDevices devices(sandbox::RulesOfMatch(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  std::map<std::string, std::array<int, 2>> heard;
  Audio::Device().onStart = [&](const AudioClip& clip) { ++heard[clip.name][devices.isGuestsTurn]; };
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    ASSERT_TRUE(devices.Construct(side, Buildings::Artillery));
    devices.Run(3);
    // Takes the battle as the player of this side sees it, so the Blues press the button on the
    // host and the Reds on the guest. That gives one answer on each device.
    battle::Battle& battle = devices.BattleSeenBy(side);
    battle::IBuilding& artillery = *battle.Mine().BuildingMonitor().AliveBuildings().at(0);
    battle.CommandsOf(side).ToggleDroneFocus(artillery);
    devices.Run(3);
    EXPECT_EQ(battle.Mine().DroneManager().NumOfDrones(), artillery.DroneConsumer()->NumOfDrones())
        << "all builders should work on the artillery";
  }
  Audio::Device().onStart = nullptr;
  EXPECT_EQ((std::array{1, 1}), heard["Events/drones-all-focused"]);
}

// The host's device computes the battle, so an order that only the guest's own device follows changes nothing.
TEST(MatchTest, AGuestsBuildersGoWhereTheyAreSent) {
  TwoDevices devices(sandbox::RulesOfMatch(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(devices.Construct(Faction::Reds, Buildings::Artillery));
    devices.Run(1);
  }
  battle::Battle& seen = devices.guest->GetBattle();
  battle::IPlayerCommands& commands = seen.CommandsOf(Faction::Reds);
  battle::Cruiser& cruiser = devices.host->GetBattle().Of(Faction::Reds);
  // The second building comes first and then the first one. Wherever the builders were to begin
  // with, at least one of the two orders has to move them, so the check can't pass by mere chance.
  for (const size_t building : {1, 0}) {
    commands.ToggleDroneFocus(*seen.Mine().BuildingMonitor().AliveBuildings().at(building));
    devices.Run(1);
    EXPECT_EQ(cruiser.DroneManager().NumOfDrones(),
              cruiser.BuildingMonitor().AliveBuildings().at(building)->DroneConsumer()->NumOfDrones());
  }
  // Gives the builders something to repair. The damage is done on the host, and the guest learns
  // of it in the next second.
  cruiser.TakeDamage(cruiser.MaxHealth() / 2, nullptr);
  devices.Run(1);
  commands.ToggleRepairFocus(seen.Mine());
  devices.Run(1);
  EXPECT_LT(0, cruiser.RepairManager().GetDroneConsumer(cruiser).NumOfDrones()) << "nobody repairs the cruiser";
}

TEST(MatchTest, PicturesCatchUpAfterAStall) {
  TwoDevices devices(QuickRules(Hulls::Yeti, Hulls::Megalodon));
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds, 9);
  PlayOn(devices, left, right, 30);
  // Twelve seconds without messages end a match, as a test further down shows, so even the longest
  // stall stays below that. Both players keep giving orders meanwhile, and these arrive together
  // afterwards.
  for (const int seconds : {1, 3, 8}) {
    devices.way->isStalled = true;
    PlayOn(devices, left, right, seconds);
    devices.way->isStalled = false;
    PlayOn(devices, left, right, 5);
    EXPECT_EQ("", devices.Differences()) << "after a stall of " << seconds << " s";
  }
}

TEST(MatchTest, StandsStillWhileTheDevicesReconnect) {
  TwoDevices devices(QuickRules(Hulls::Yeti, Hulls::Megalodon));
  std::vector<int> told;
  const Subscription attempts = devices.guest->Reconnecting().Subscribe([&](int attempt) { told.push_back(attempt); });
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds, 9);
  PlayOn(devices, left, right, 30);
  devices.way->attempt = 1;
  // Gives both devices a moment to notice the search for a connection before their clocks are
  // read. From then on the clocks are compared exactly, because not even one frame may pass.
  devices.Run(0.1);
  const double hostsTime = devices.hostScene.GetClock().Time(), guestsTime = devices.guestScene.GetClock().Time();
  const float played = devices.host->SecondsPlayed();
  PlayOn(devices, left, right, 15);  // a silence as long as this would end the match
  EXPECT_EQ(hostsTime, devices.hostScene.GetClock().Time());
  EXPECT_EQ(guestsTime, devices.guestScene.GetClock().Time());
  EXPECT_NEAR(played, devices.host->SecondsPlayed(), 0.1);
  devices.way->attempt = 0;
  PlayOn(devices, left, right, 5);
  // Of the five seconds since the connection is back, a part may be lost until both go on, but the
  // battle must have run for more than four.
  EXPECT_GT(devices.hostScene.GetClock().Time(), hostsTime + 4);
  EXPECT_EQ("", devices.Differences());
  // The listener hears the number of the attempt and then 0 once the connection is back. Each of
  // them comes just once, however long the search takes.
  EXPECT_EQ((std::vector{1, 0}), told);
}

// A losing host must not be able to keep the opponent waiting forever. Bad connections and slow devices don't count as
// pauses.
TEST(MatchTest, AHostWhoseBattleStandsStillForAMinuteInAllHasLeft) {
  using Cause = MatchEnd::Cause;
  // Stops the frames of one scene for a while and then lets both devices run together again. The
  // pointer has to be cleared in between, or the device would stay frozen for the rest of the
  // case.
  const auto freeze = [](TwoDevices& devices, const Scene& whose, double seconds, double then) {
    devices.frozen = &whose;
    devices.Run(seconds);
    devices.frozen = nullptr;
    devices.Run(then);
  };
  const auto search = [](TwoDevices& devices, double seconds) {
    devices.way->attempt = 1;
    devices.Run(seconds);
    devices.way->attempt = 0;
  };
  // Describes something that happens again and again, and what it must lead to. Cases come in
  // pairs that lie close together: freezing for 1.9 of every 2 seconds adds up to a lost match,
  // but 1.5 of every 3 seconds does not.
  struct Case {
    const char* name;
    std::function<void(TwoDevices&)> play;  // repeated until the match ends
    double lostInS;                         // in each call of `play`; 0: nobody has left
    Cause host = {}, guest = {};
  };
  const Case cases[] = {
      {"a host", [&](auto& devices) { freeze(devices, devices.hostScene, 8, 4); }, 8, Cause::Slept,
       Cause::OpponentSilent},
      {"a guest, whom the match doesn't wait for", [&](auto& devices) { freeze(devices, devices.guestScene, 8, 4); },
       0},
      {"a host who freezes again at once", [&](auto& devices) { freeze(devices, devices.hostScene, 1.9, 0.1); }, 1.9,
       Cause::Slept, Cause::OpponentLeft},
      {"a host whose battle stands still while messages go on",
       [](auto& devices) {
         devices.hostScene.GetClock().SetTimeScale(0);
         devices.Run(1);
       },
       1, Cause::Slept, Cause::OpponentLeft},
      {"a host who cuts their own connection",
       [&](auto& devices) {
         devices.way->onlyHostNotices = true;
         search(devices, 1.8);
         devices.Run(0.2);
       },
       1.8, Cause::Slept, Cause::OpponentSilent},
      {"a host whose connection breaks now and then",
       [&](auto& devices) {
         // Over 80 rounds, one second of searching adds up to 80 seconds, which is more than a
         // minute. It must still not count as having left, because 19 good seconds follow each
         // break.
         devices.way->onlyHostNotices = true;
         search(devices, 1);
         devices.Run(19);
       },
       0},
      {"no service",
       [&](auto& devices) {
         devices.way->isStalled = true;
         devices.Run(5);
         devices.way->isStalled = false;
         search(devices, 5);
         devices.Run(2);
       },
       0},
      {"a bad line",
       [](auto& devices) {
         // Switches between a stall and a good connection with every call, so five silent seconds
         // are followed by five in which everything arrives.
         devices.way->isStalled = !devices.way->isStalled;
         devices.Run(5);
       },
       0},
      {"a slow device", [&](auto& devices) { freeze(devices, devices.hostScene, 2 / 60.0, 3 / 60.0); }, 0},
      {"short moments", [&](auto& devices) { freeze(devices, devices.hostScene, 1.5, 1.5); }, 0}};
  for (const Case& match : cases) {
    SCOPED_TRACE(match.name);
    TwoDevices devices(sandbox::RulesOfMatch(Hulls::Trident, Hulls::Raptor));
    devices.Run(1);
    std::optional<Cause> host, guest;
    const Subscription hostEnded = devices.host->Ended().Subscribe([&](const MatchEnd& end) { host = end.cause; });
    const Subscription guestEnded = devices.guest->Ended().Subscribe([&](const MatchEnd& end) { guest = end.cause; });
    double lostInS = 0;
    // Goes on until either device reports an end. Eighty rounds are enough for the case that loses
    // least, one second per round, to pass a minute. The cases that must not end run through all
    // of them.
    for (int i = 0; i < 80 && !host && !guest; ++i) {
      match.play(devices);
      lostInS += match.lostInS;
    }
    devices.Run(1);
    EXPECT_EQ(match.lostInS > 0, host && guest);
    if (match.lostInS == 0) continue;
    EXPECT_EQ(match.host, host);
    EXPECT_EQ(match.guest, guest);
    // The end has to come after about a minute of lost time, with some room for the length of a
    // round. With 8 seconds per round, the limits are 58 and 76, so the match may end in the
    // eighth round (64) or the ninth (72), but not in the seventh (56).
    EXPECT_GT(lostInS, 58);
    EXPECT_LT(lostInS, 60 + 2 * match.lostInS);
  }
}

// The guest's clock runs too fast, as if it had been altered to prove that the host's battle has stood still: that
// would win the match. Short interruptions of the connection must not add up to such a proof either.
TEST(MatchTest, AGuestWithAFastClockCannotClaimThatTheHostStoodStill) {
  TwoDevices devices(sandbox::RulesOfMatch(Hulls::Trident, Hulls::Raptor));
  std::optional<MatchEnd::Cause> host, guest;
  const Subscription hostEnded = devices.host->Ended().Subscribe([&](const MatchEnd& end) { host = end.cause; });
  const Subscription guestEnded = devices.guest->Ended().Subscribe([&](const MatchEnd& end) { guest = end.cause; });
  devices.way->onlyHostNotices = true;
  // Sixty interruptions of one second make a full minute in all, spread over 25 minutes. Only the
  // host notices them.
  for (int i = 0; i < 60; ++i) {
    devices.way->attempt = 1;
    devices.Run(1);
    devices.way->attempt = 0;
    devices.Run(24);
  }
  for (int i = 0; i < 70 * 60 && !host; ++i) {
    devices.Run(1 / 60.0);
    // The additional frame makes the guest's clock run twice as fast as the host's.
    devices.guestScene.Frame(1 / 60.0);
  }
  // The guest may give up on a host that seems silent, but that must not turn against the host:
  // its own device reports that the opponent has left, and not that it has slept.
  EXPECT_EQ(MatchEnd::Cause::OpponentSilent, guest);
  EXPECT_EQ(MatchEnd::Cause::OpponentLeft, host);
}

// The guest still sees buildings that are gone on the host's device, and gives them orders.
TEST(MatchTest, OrdersThatComeTooLateChangeNothing) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  battle::Battle& seen = devices.guest->GetBattle();
  battle::IPlayerCommands& commands = seen.CommandsOf(Faction::Reds);
  ASSERT_TRUE(devices.Construct(Faction::Reds, Buildings::NavalFactory));
  ASSERT_TRUE(devices.Construct(Faction::Blues, Buildings::AirFactory));
  devices.Run(15);
  // Gives the first alive building of a side. Each side has built just one, so both devices mean
  // the same building by it.
  const auto only = [](battle::Battle& battle, Faction side) {
    return battle.Of(side).BuildingMonitor().AliveBuildings().at(0);
  };
  auto& factory = dynamic_cast<battle::IFactory&>(*only(seen, Faction::Reds));
  battle::IBuilding& target = *only(seen, Faction::Blues);
  ASSERT_EQ(battle::BuildableState::Completed, factory.GetBuildableState());
  EXPECT_TRUE(commands.ToggleChosenTarget(seen.Of(Faction::Blues)));
  devices.Run(0.5);
  // Destroys both buildings on the host alone. No time passes before the orders below, so the
  // guest still sees the buildings and accepts the orders, which then reach a host that no longer
  // has them.
  for (const Faction side : {Faction::Blues, Faction::Reds}) only(devices.host->GetBattle(), side)->Destroy();

  EXPECT_TRUE(commands.StartUnit(
      factory, seen.Factories().PrefabFactory().GetUnitWrapperPrefab(data::StaticPrefabKeys::Units::Frigate)));
  EXPECT_TRUE(commands.ToggleChosenTarget(target));
  EXPECT_TRUE(commands.Demolish(factory));
  devices.Run(3);
  EXPECT_TRUE(factory.IsDestroyed());
  battle::Cruiser& guests = devices.host->GetBattle().Of(Faction::Reds);
  EXPECT_TRUE(guests.UnitMonitor().AliveUnits().empty());
  EXPECT_EQ(nullptr, seen.UserChosenTargetHelper().UserChosenTarget());
  EXPECT_EQ(nullptr, guests.CruiserSpecificFactories().Targets().UserChosenTargetTracker().HighestPriorityTarget())
      << "the guest's guns should no longer have a chosen target";
  EXPECT_EQ("", devices.Differences());
  EXPECT_TRUE(devices.Construct(Faction::Reds, Buildings::NavalFactory)) << "the match should go on";
  devices.Run(1);
  // The demolition was meant for the lost factory and must not hit the new one that stands in its
  // place.
  EXPECT_EQ(1u, devices.host->GetBattle().Of(Faction::Reds).BuildingMonitor().AliveBuildings().size());
}

// Orders cross the host's answers, and some are for buildings that are gone.
TEST(MatchTest, AHailOfOrdersLeavesBothDevicesAlike) {
  using Units = data::StaticPrefabKeys::Units;
  battle::BattleRules rules = QuickRules(Hulls::Longbow, Hulls::Rockjaw);
  for (battle::SideSetup& side : rules.sides) {
    side.buildings = {Buildings::NavalFactory, Buildings::AirFactory, Buildings::DroneStation, Buildings::Artillery};
    side.units = {Units::Frigate, Units::AttackBoat, Units::Bomber, Units::Gunship};
  }
  TwoDevices devices(rules);
  for (const Faction side : {Faction::Blues, Faction::Reds}) devices.host->GetBattle().Of(side).MakeInvincible();
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds);
  // The seed is fixed, so a failing round fails again in the next run.
  Random random(1);
  // Each player presses on their own device, with a tenth of a second in between, so new orders
  // leave while the answers to earlier ones are still under way.
  const auto press = [&](int times) {
    for (; times > 0; --times) {
      PressAnything(devices.host->GetBattle(), Faction::Blues, random);
      PressAnything(devices.guest->GetBattle(), Faction::Reds, random);
      devices.Run(0.1);
    }
  };
  for (int round = 0; round < 25; ++round) {
    PlayOn(devices, left, right, 3);
    press(3);
    devices.way->isStalled = true;
    // This refers to the living list of the host and not to a copy, so the building is picked
    // before it is destroyed and the list is not used afterwards.
    const std::vector<battle::IBuilding*>& targets =
        devices.host->GetBattle().Mine().BuildingMonitor().AliveBuildings();
    // The loss happens during the stall, so the guest's next five presses can still be aimed at a
    // building that the host has lost. Before the first building stands there is nothing to pick.
    if (!targets.empty()) random.Item(targets)->Destroy();
    press(5);
    devices.way->isStalled = false;
    devices.Run(1);
    EXPECT_EQ("", devices.Differences()) << "round " << round;
  }
}

TEST(MatchTest, AGuestSeesTheirOrdersAtOnce) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  battle::Battle& seen = devices.guest->GetBattle();
  const auto& prefab = seen.Factories().PrefabFactory().GetBuildingWrapperPrefab(Buildings::Artillery);
  // Orders once with a connection and once without. In both cases the outline has to appear in the
  // same moment as the order, before any time has passed.
  for (const bool isHostThere : {true, false}) {
    devices.way->isStalled = !isHostThere;
    battle::ISlot& slot = *seen.Of(Faction::Reds).SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification());
    EXPECT_TRUE(seen.CommandsOf(Faction::Reds).Construct(slot, prefab));
    EXPECT_TRUE(slot.HasOutline());
    // With a connection, the host's answer replaces the outline by a building within half a
    // second, and the slot is taken. Without one, the guest's device gives up its guess after
    // about two seconds, and the slot is free again.
    devices.Run(isHostThere ? 0.5 : 2.1);
    EXPECT_FALSE(slot.HasOutline());
    EXPECT_NE(isHostThere, slot.IsFree());
  }
  devices.way->isStalled = false;

  EXPECT_TRUE(devices.Construct(Faction::Reds, Buildings::NavalFactory));
  devices.Run(15);
  // Takes the building that was constructed last, since the artillery from above stands before the
  // factory in the list.
  const auto factoryOf = [](battle::Battle& battle) {
    return dynamic_cast<battle::IFactory*>(battle.Of(Faction::Reds).BuildingMonitor().AliveBuildings().back());
  };
  battle::IFactory& factory = *factoryOf(seen);
  // A guest may pause a unit right after choosing it. What the host doesn't grant is undone.
  const auto& frigate = seen.Factories().PrefabFactory().GetUnitWrapperPrefab(data::StaticPrefabKeys::Units::Frigate);
  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).StartUnit(factory, frigate));
  EXPECT_EQ(&frigate, factory.UnitWrapper());
  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).PauseUnit(factory));
  devices.Run(0.5);
  EXPECT_TRUE(factoryOf(devices.host->GetBattle())->IsUnitPaused().Value());
  EXPECT_FALSE(seen.Of(Faction::Reds).DroneManager().HasDroneConsumer(*factory.DroneConsumer()))
      << "a paused unit should not wait for drones";
  // Changes the number of drones on the host only, so that it refuses the destroyer. The guest
  // first shows its order as usual and has to return to the frigate when the answer comes.
  devices.host->GetBattle().Of(Faction::Reds).DroneManager().SetNumOfDrones(2);
  const auto& destroyer =
      seen.Factories().PrefabFactory().GetUnitWrapperPrefab(data::StaticPrefabKeys::Units::Destroyer);
  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).StartUnit(factory, destroyer));
  devices.Run(0.5);
  EXPECT_EQ(&frigate, factory.UnitWrapper());

  devices.host->GetBattle().Of(Faction::Reds).DroneManager().SetNumOfDrones(10);
  devices.Run(0.5);
  // Changes the unit twice in a row, so that one is given up. The unit that the host is building
  // after that is then destroyed. The guest hears of both and must not take them for a problem at
  // the factory's exit.
  for (const auto* unit : {&destroyer, &frigate}) {
    EXPECT_TRUE(seen.CommandsOf(Faction::Reds).StartUnit(factory, *unit));
    devices.Run(0.3);
  }
  factoryOf(devices.host->GetBattle())->UnitUnderConstruction()->Destroy();
  devices.Run(0.3);
  EXPECT_EQ(battle::LaunchTrouble::None, factory.GetLaunchTrouble())
      << "a unit that was lost and one that was given up are no sign of trouble";

  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).PauseUnit(factory));
  devices.Run(0.12);
  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).StartUnit(factory, destroyer));
  EXPECT_TRUE(seen.CommandsOf(Faction::Reds).PauseUnit(factory))
      << "the guest hears only now that the previous unit was paused, but should be able to pause the new one";
  devices.Run(0.5);
  EXPECT_FALSE(seen.Of(Faction::Reds).DroneManager().HasDroneConsumer(*factory.DroneConsumer()));
}

TEST(MatchTest, EndsWithAReasonOnBothDevices) {
  // Each case does something to a running match once and names the end that each device must
  // report for it.
  struct Case {
    const char* name;
    std::function<void(TwoDevices&)> happens;
    MatchEnd::Cause forHost, forGuest;
  };
  using enum MatchEnd::Cause;
  const Case cases[] = {
      {"the guest leaves", [](TwoDevices& devices) { devices.guest->Leave(); }, OpponentLeft, Left},
      {"the host's battle is gone", [](TwoDevices& devices) { devices.host->GameObject().Remove(); }, Left,
       OpponentLeft},
      {"nothing arrives", [](TwoDevices& devices) { devices.way->isStalled = true; }, OpponentSilent, OpponentSilent},
      {"the cable is pulled",
       [](TwoDevices& devices) {
         // Five silent seconds are not enough to end the match, so it is the way's giving up that
         // ends it here.
         devices.way->isStalled = true;
         devices.Run(5);
         devices.way->isGivenUp = true;
       },
       OpponentSilent, OpponentSilent},
      {"nonsense",
       [](TwoDevices& devices) {
         devices.way->damage = [](std::string& message, bool isToGuest) {
           if (isToGuest) message = "nonsense";
         };
       },
       OpponentLeft, Misunderstood},
      {"talk without end",
       [](TwoDevices& devices) {
         devices.way->damage = [](std::string& message, bool isToGuest) {
           // The length is passed explicitly, because the bytes contain zeros, and a plain literal
           // would end at the first of them. Repeated 9000 times, they add 27,000 bytes to each
           // message for the guest.
           const std::string time("\0\2\0", 3);
           for (int i = 0; isToGuest && i < 9000; ++i) message += time;
         };
       },
       OpponentLeft, Misunderstood},
      {"a fleet without end",
       [](TwoDevices& devices) {
         devices.way->damage = [](std::string& message, bool isToGuest) {
           const std::string shell("\0\3\1", 3);
           for (int i = 0; isToGuest && i < 100; ++i) message += shell;
         };
       },
       OpponentLeft, Misunderstood},
      {"orders without end",
       [](TwoDevices& devices) {
         battle::Battle& battle = devices.guest->GetBattle();
         // All 600 orders are given without any time passing in between, so the host gets them as
         // one burst and ends the match.
         for (int i = 0; i < 600; ++i) battle.CommandsOf(Faction::Reds).ToggleChosenTarget(battle.Theirs());
       },
       Misunderstood, OpponentLeft},
  };
  for (const Case& end : cases) {
    SCOPED_TRACE(end.name);
    TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
    std::vector<MatchEnd::Cause> hosts, guests;
    const Subscription host =
        devices.host->Ended().Subscribe([&](const MatchEnd& ended) { hosts.push_back(ended.cause); });
    const Subscription guest =
        devices.guest->Ended().Subscribe([&](const MatchEnd& ended) { guests.push_back(ended.cause); });
    devices.Run(1);
    end.happens(devices);
    // Long enough for the cases in which a device has to find out by the silence alone.
    devices.Run(12);
    // Where the host counts as having left, its match was removed and can't report anything any
    // more. Comparing whole lists also makes sure that an end is reported just once.
    if (end.forHost != Left) EXPECT_EQ(std::vector{end.forHost}, hosts);
    EXPECT_EQ(std::vector{end.forGuest}, guests);
  }
}

// Nothing produces more data than two fleets of fighters.
TEST(MatchTest, ASkyFullOfFightersIsNotTakenForNonsense) {
  battle::BattleRules rules = QuickRules(Hulls::Longbow, Hulls::Rockjaw);
  for (battle::SideSetup& side : rules.sides) {
    side.buildings = {Buildings::AirFactory};
    side.units = {data::StaticPrefabKeys::Units::Fighter};
  }
  TwoDevices devices(rules);
  std::string reason;
  const Subscription ended = devices.guest->Ended().Subscribe([&](const MatchEnd& end) { reason = end.reason; });
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds);
  PlayOn(devices, left, right, 60);
  // Nine seconds of two large fleets pile up and then arrive all at once, which is the largest
  // amount of data that the guest must still accept. The stall is short enough not to end the
  // match by itself.
  devices.way->isStalled = true;
  PlayOn(devices, left, right, 9);
  devices.way->isStalled = false;
  PlayOn(devices, left, right, 1);
  EXPECT_EQ("", reason);
}

// The match ends even if such a guest keeps sending messages.
TEST(MatchTest, NobodyWaitsForAGuestWhoNeverBegins) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  std::optional<MatchEnd::Cause> cause;
  const Subscription ended = devices.host->Ended().Subscribe([&](const MatchEnd& end) { cause = end.cause; });
  // Empties whatever the guest sends, so the host can't learn that the guest has begun.
  devices.way->damage = [](std::string& message, bool isToGuest) {
    if (!isToGuest) message.clear();
  };
  devices.Run(1);
  EXPECT_EQ(MatchEnd::Cause::Misunderstood, cause);
}

// Each guest gives orders for one side. When one leaves, the other plays on.
TEST(MatchTest, AServerPlaysForTwoGuests) {
  const battle::BattleRules rules = QuickRules(Hulls::Trident, Hulls::Raptor);
  const auto ways = std::array{std::make_shared<sandbox::LocalWay>(), std::make_shared<sandbox::LocalWay>()};
  // The server has a way of its own to each guest. The first leads to the player on the right and
  // the second to the one on the left, and the matches are kept in the order server, right, left.
  auto [toRight, rights] = sandbox::LocalWay::Connect(ways[0]);
  auto [toLeft, lefts] = sandbox::LocalWay::Connect(ways[1]);
  Scene scenes[] = {Scene("Server"), Scene("Right"), Scene("Left")};
  Match* matches[3];
  for (int i = 0; i < 3; ++i) matches[i] = &scenes[i].AddObject("Match").Add<Match>();
  matches[0]->Begin(std::move(toRight), Match::Role::Server, {.rules = rules}, std::move(toLeft));
  matches[1]->Begin(std::move(rights), Match::Role::Guest, {.rules = rules});
  matches[2]->Begin(std::move(lefts), Match::Role::LeftGuest, {.rules = rules});
  const auto run = [&](double seconds) {
    constexpr double frame = 1.0 / 60;
    for (double time = 0; time < seconds; time += frame) {
      for (Scene& scene : scenes) scene.Frame(frame);
      for (const auto& way : ways) way->Advance(frame);
    }
  };
  run(1);
  ASSERT_TRUE(matches[0]->HasBegun());
  MatchPlayer right(matches[1]->GetBattle(), Faction::Reds, 0), left(matches[2]->GetBattle(), Faction::Blues, 0);
  for (int i = 0; i < 12; ++i) {
    right.Play();
    left.Play();
    run(0.5);
  }
  // Each guest has only given orders for its own side, so buildings on both sides in all three
  // battles prove that the orders have gone through the server to the other guest as well.
  for (const Match* match : matches) {
    for (const Faction side : {Faction::Blues, Faction::Reds})
      EXPECT_FALSE(match->GetBattle().Of(side).BuildingMonitor().AliveBuildings().empty());
  }
  std::vector<Faction> gone;
  const Subscription guestLeft = matches[0]->GuestLeft().Subscribe([&](Faction side) { gone.push_back(side); });
  bool isOver = false;
  const Subscription ended = matches[0]->Ended().Subscribe([&](const MatchEnd&) { isOver = true; });
  // The first to leave is only reported with their side. The match ends for the server when nobody
  // is left.
  matches[2]->Leave();
  run(1);
  EXPECT_EQ(std::vector{Faction::Blues}, gone);
  EXPECT_FALSE(isOver);
  matches[1]->Leave();
  run(1);
  EXPECT_TRUE(isOver);
}

// What another device says about its player is corrected or refused.
TEST(MatchTest, OnlyPlayersWhoCanBePlayedAgainstAreAccepted) {
  ConnectionPayload player;
  player.playerHullPrefabName = "Trident";
  player.gameVersion = MatchVersion();
  const std::string longest = "القبطان عبد الرحمن";
  // The line break and what follows it have to go, while the Arabic name, whose letters take two
  // bytes each in UTF-8, must be kept whole.
  player.playerName = longest + "\n!";
  player.playerCaptainPrefabName = "Nobody";
  player.playerBodykit = 4711;
  // One entry has a number that doesn't exist and the other a name that doesn't, so both are
  // dropped. Of the units below, only the bomber is left, and only once.
  player.variants = {{"Mortar", 4711}, {"Nothing", 0}};
  player.units = {"TestAircraft", "Canoe", "Bomber", "Bomber"};
  for (const data::BuildingKey& key : Buildings::AllKeys()) player.buildings.push_back(key.PrefabName());
  ASSERT_TRUE(Accept(player));
  EXPECT_EQ(longest, player.playerName);
  EXPECT_EQ("CaptainExo000", player.playerCaptainPrefabName);
  EXPECT_EQ(-1, player.playerBodykit);
  EXPECT_TRUE(player.variants.empty());
  EXPECT_EQ(std::vector<std::string>{"Bomber"}, player.units);
  std::map<BuildingCategory, int> menu;
  // Counts the accepted buildings by category. All buildings were offered, so the limit for each
  // category must have cut the list.
  for (const data::BuildingKey& key : Buildings::AllKeys())
    menu[key.GetBuildingCategory()] += std::count(player.buildings.begin(), player.buildings.end(), key.PrefabName());
  EXPECT_EQ(5, menu[BuildingCategory::Offence])
      << "only as many buildings should be left as the build menu has room for";
  const std::optional<MatchRecord> record =
      MatchRecord::Decode(MatchRecord{player, player, data::Map::UACBattleNight}.Encode(Faction::Reds));
  ASSERT_TRUE(record);
  EXPECT_EQ(Faction::Reds, record->mine);
  EXPECT_EQ(data::Map::UACBattleNight, record->map);
  EXPECT_FALSE(MatchRecord::Decode("{\"host\": 5}"));
  std::string nested = record->Encode(Faction::Reds);
  const std::string answer = "\"isOnLeft\":";
  // Replaces the value after the key by thousands of nested brackets and cuts off the rest. The
  // result doesn't matter: decoding just has to return instead of running out of stack.
  for (const size_t depth : {10'000u, 90'000u}) {
    const size_t at = nested.find(answer) + answer.size();
    MatchRecord::Decode(nested.substr(0, at) + std::string(depth, '[') + std::string(depth, ']') + "}");
  }
  for (const char* hull : {"Canoe", "FortressPrime"}) {
    player.playerHullPrefabName = hull;
    EXPECT_FALSE(Accept(player)) << "no player can own this hull";
  }

  // These are the values that the Elo formula gives with a factor of 30. Between equals, 30 * (1 -
  // 0.5) is 15. For a victor who is 400 points ahead, 30 * (1 - 10/11) is about 2.7, so beating
  // weaker players pays little.
  EXPECT_FLOAT_EQ(15, online::RatingChange(1200, 1200, true));
  EXPECT_FLOAT_EQ(-15, online::RatingChange(1200, 1200, false));
  EXPECT_LT(online::RatingChange(1600, 1200, true), 3);
}

// The host may leave at any time, so the guest's score is kept up to date before the battle is decided. Afterwards, the
// victor's fleet goes down a little later than the loser's.
TEST(MatchTest, AGuestKnowsTheirScore) {
  using battle::TargetType;
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  // Both devices run in one process and would share the last statistics, so the host gets an
  // object of its own and the guest keeps the shared one, which is reset first.
  battle::DestructionStatistics ofHost, &ofGuest = battle::DestructionStatistics::Last();
  ofGuest.Reset(Difficulty::Normal, Faction::Reds);
  MatchScore hosts(ofHost, Difficulty::Normal), guests(ofGuest, Difficulty::Normal);
  const auto ignore = [] {};
  bool isDecided = false;
  devices.host->Add<MatchTunnel>(*devices.host, hosts, MatchTunnel::Listeners{[](int, Faction) {}, ignore, ignore});
  devices.guest->Add<MatchTunnel>(*devices.guest, guests,
                                  MatchTunnel::Listeners{[](int, Faction) {}, [&] { isDecided = true; }, ignore});
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds);
  const int64_t worthOfCruiser = guests.MaxWorthOf(Faction::Blues);
  PlayOn(devices, left, right, 3);
  EXPECT_GT(guests.MaxWorthOf(Faction::Blues), worthOfCruiser)
      << "in a long match, the guest should believe that more was destroyed than the cruiser is worth";
  // What the Blues lose counts for the guest, who plays the Reds, so 70 must arrive there and not
  // the 30 for the host.
  hosts.AddDeadBuildable(Faction::Blues, TargetType::Ships, 70);
  hosts.AddDeadBuildable(Faction::Reds, TargetType::Ships, 30);
  devices.Run(0.5);
  EXPECT_EQ(70, ofGuest.TotalScore());
  EXPECT_FALSE(isDecided);

  // One second is taken off on purpose. If the guest showed the time of its own device, the
  // comparison below would fail, so it can only pass with the number that the host has sent.
  const float secondsOnHost = devices.host->SecondsPlayed() - 1;
  hosts.AddPlayedTime(TargetType::PlayedTime, secondsOnHost);
  battle::Cruiser &loser = devices.host->GetBattle().Mine(), &winner = devices.host->GetBattle().Theirs();
  loser.Destroy();
  battle::FreezeBattlefield(winner, loser);
  // This is the victor's cruiser as the guest sees it. Its buildings must still stand after four
  // seconds and be gone after six.
  const battle::ICruiser& seen = devices.guest->GetBattle().Mine();
  devices.Run(4);
  EXPECT_TRUE(isDecided);
  EXPECT_EQ(secondsOnHost, ofGuest.Of(TargetType::PlayedTime).GetPlayedTime())
      << "both players should read the same time";
  EXPECT_FALSE(seen.BuildingMonitor().AliveBuildings().empty());
  devices.Run(2);
  EXPECT_TRUE(seen.BuildingMonitor().AliveBuildings().empty());

  hosts.AddDeadBuildable(Faction::Reds, TargetType::Cruiser, 500);
  hosts.AddDeadBuildable(Faction::Blues, TargetType::Buildings, 90);
  // At this point the cruiser of the Reds still adds its 500 to the 30 of the Blues, while the 90
  // for a building of the Blues no longer changes the 70 of the Reds.
  EXPECT_EQ(30 + 500, hosts.Of(Faction::Blues).TotalScore());
  EXPECT_EQ(70, hosts.Of(Faction::Reds).TotalScore());
}

// The host can no longer report what is destroyed, so the guest's device has to end all enemies by itself.
TEST(MatchTest, AllEnemiesGoDownForAGuestWhoseHostHasLeft) {
  using battle::TargetType;
  TwoDevices devices(QuickRules(Hulls::Longbow, Hulls::Raptor));
  MatchPlayer left = devices.PlayerOf(Faction::Blues), right = devices.PlayerOf(Faction::Reds);
  battle::DestructionStatistics& mine = battle::DestructionStatistics::Last();
  mine.Reset(Difficulty::Harder, Faction::Reds);
  MatchScore score(mine, Difficulty::Harder);
  score.Watch(devices.guest->GetBattle());
  int built = 0;
  const Subscription completed = devices.guest->GetBattle()
                                     .Of(Faction::Blues)
                                     .BuildingMonitor()
                                     .BuildingCompleted()
                                     .Subscribe([&built](const auto&) { ++built; });
  PlayOn(devices, left, right, 20);
  // One building is reported as destroyed beforehand. When the rest goes down, it must not be
  // counted again, so the total has to equal the number of completed buildings and not one more.
  score.AddDeadBuildable(Faction::Blues, TargetType::Buildings, 77);  // one of the completed buildings counted above
  // Lists everything in the guest's scene that is still active and alive, on both sides, and all
  // shots that are in flight. Inactive objects are left out. An empty text means that the sea is
  // clear.
  const auto whatIsLeft = [&devices] {
    std::string names;
    for (const SceneObject* root : devices.guestScene.Roots()) {
      for (const auto* buildable : root->FindAllBelow<battle::Buildable>()) {
        if (buildable->GameObject().IsActiveInScene() && !buildable->IsDestroyed()) names += root->name + " ";
      }
      for (const auto* shot : root->FindAllBelow<battle::ProjectileController>())
        names += shot->IsFlying() ? root->name + " " : "";
    }
    return names;
  };
  // Makes sure that there is something to destroy, or the same check after the end would prove
  // nothing.
  EXPECT_NE("", whatIsLeft());
  devices.host->Leave();
  // Gives the guest a moment to notice that the host is gone before the abandoned cruiser is sunk.
  devices.Run(0.5);
  score.SinkAbandoned(devices.guest->GetBattle().Of(Faction::Blues));
  devices.Run(6);
  EXPECT_EQ("", whatIsLeft());
  EXPECT_LT(0, built);
  EXPECT_EQ(built, mine.Of(TargetType::Buildings).GetTotalDestroyed());
  EXPECT_EQ(1, mine.Of(TargetType::Cruiser).GetTotalDestroyed());
  EXPECT_EQ(5000, mine.Of(TargetType::Cruiser).GetTotalDamageInCredits());
}

// The winner's device would take a higher score for a lie, and leave the match that it has won.
TEST(MatchTest, AnAbandonedCruiserIsWorthNoMoreThanItsOpponentBelieves) {
  // The cruiser is sunk before any time has passed. What the opponent believes grows with the
  // length of the match, so this is where the limit is tightest.
  for (const data::HullKey& hull : {Hulls::Yeti, Hulls::Goatherd, Hulls::Longbow}) {
    const TwoDevices devices(QuickRules(hull, Hulls::Raptor));
    battle::DestructionStatistics mine;
    mine.Reset(Difficulty::Harder, Faction::Reds);
    MatchScore score(mine, Difficulty::Harder);
    score.Watch(devices.guest->GetBattle());
    score.SinkAbandoned(devices.guest->GetBattle().Of(Faction::Blues));
    EXPECT_LT(0, mine.TotalScore());
    EXPECT_GE(score.MaxWorthOf(Faction::Blues), mine.TotalScore()) << hull.PrefabName();
  }
}

// While an object of this class exists, no file of this program can grow.
class FullDisk {
 public:
  // The signal has to be ignored before the limit is set. A write beyond the limit raises it, and
  // by default it ends the program. When it is ignored, the write fails with an error instead,
  // much as on a full disk.
  FullDisk() : _signal(std::signal(SIGXFSZ, SIG_IGN)) {
    ::getrlimit(RLIMIT_FSIZE, &_before);
    // Lowers only the soft limit and keeps the hard one, because a process without special rights
    // can't raise its hard limit again.
    const rlimit none{0, _before.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &none);
  }
  // Undoes both steps in reverse order, so that the signal stays ignored for as long as the limit
  // is in force.
  ~FullDisk() {
    ::setrlimit(RLIMIT_FSIZE, &_before);
    std::signal(SIGXFSZ, _signal);
  }
  // A copy would lift the limit when it is destroyed, while the original still relies on it.
  FullDisk(const FullDisk&) = delete;

 private:
  rlimit _before{};
  void (*const _signal)(int);
};

// The arena costs 100 credits and pays 500 to the winner. In the first minute nobody loses credits, and only players
// who leave lose notoriety. A player who is cut off gets the entry fee back. Leaderboard points differ from notoriety.
TEST(MatchTest, IsPaidOnceAndWhatItWasWorth) {
  using Fault = MatchCompletionHandler::Fault;
  struct Case {
    const char* name;
    bool isLong, wasVictory, hasFled;
    int credits;
    float rating;
    bool isCutOff = false;
    int owned = 1000;
    bool hasDied = false;  // the program ended in mid-battle
    bool isDiskFull = false;
    Fault fault = Fault::Unknown;
  };
  // The numbers are changes against what the player had before. A victory gives 400, which is 500
  // less the fee of 100. A player who owns only 40 can't lose more than these 40.
  const Case cases[] = {{"sunk at once", false, false, false, 0, 0},
                        {"fled at once", false, false, true, 0, -15},
                        {"slept at once", false, false, false, 0, -15, true, 1000, false, false, Fault::DeviceAsleep},
                        {"won at once", false, true, false, 0, 0},
                        {"won", true, true, false, 400, 15},
                        {"won on a full disk", true, true, false, 400, 15, false, 1000, false, true},
                        {"lost", true, false, false, -100, -15},
                        {"fled", true, false, true, -100, -15},
                        {"cut off", true, false, false, 0, -15, true},
                        {"the server ended", true, false, false, 0, 0, true, 1000, false, false, Fault::Servers},
                        {"slept", true, false, false, -100, -15, true, 1000, false, false, Fault::DeviceAsleep},
                        {"lost more than the player had", true, false, false, -40, -15, false, 40},
                        {"cut off after staking everything", true, false, false, 0, -15, true, 40},
                        {"died at once", false, false, true, 0, -15, false, 1000, true},
                        {"died", true, false, true, -100, -15, false, 1000, true}};
  // All cases share this one match, whose time only grows. The first four need its first minute,
  // so they have to stay in front of the first long case.
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  for (const Case& match : cases) {
    SCOPED_TRACE(match.name);
    // The first long case runs the match past the minute, and the others find it already there.
    // "Died at once" comes after that and still loses no credits, since nothing is staked for it
    // below.
    if (match.isLong && devices.host->SecondsPlayed() < 61) devices.Run(61);
    data::ApplicationModel& application = BeginAnew();
    data::GameModel& game = application.GetDataProvider().GetGameModel();
    game.Credits = match.owned;
    MatchRecord record{.map = data::Map::UACBattleNight};
    // Both players have equal leaderboard points, so a match is worth 15 either way. They differ
    // from the notoriety of 1200, which shows if one is mistaken for the other.
    record.host.playerRating = record.guest.playerRating = 43;
    game.SetBattleWinScore(1200);
    Preferences& preferences = Preferences::Current();
    preferences.Set({{"SETNAME", 1.0}, {"RATINGUNTOLD", 0.0}});
    battle::DestructionStatistics& mine = battle::DestructionStatistics::Last();
    mine.Reset(Difficulty::Normal, Faction::Blues);
    mine.Set(battle::TargetType::PlayedTime, 0, 0, devices.host->SecondsPlayed());
    if (match.wasVictory) mine.Set(battle::TargetType::Cruiser, 1, 1);
    if (match.isCutOff) mine.Set(battle::TargetType::Buildings, 20, 8000);  // not paid to a player who was cut off

    MatchCompletionHandler completion(application, record, Faction::Blues, *devices.host);
    completion.Begin();
    // The fee is demanded twice and must be taken only once. Further below, settling is repeated
    // for the same reason.
    for (int time = 0; match.isLong && time < 2; ++time) completion.PayArena();
    std::optional<FullDisk> disk;
    // The disk fills up only after the fee has been paid, and it has room again before the next
    // start of the program is acted out.
    if (match.isDiskFull) disk.emplace();
    if (match.isCutOff) completion.CutOff(match.fault);
    EXPECT_EQ(match.isCutOff, completion.IsDecided())
        << "the menu should ask for confirmation only while the match is undecided";
    if (!match.hasFled) completion.Decide(match.wasVictory, 0, {});
    for (int time = 0; !match.hasFled && time < 2; ++time) completion.SettleOnceDecided();
    // When the program has died, nothing of this runs, and only the next start can settle the
    // stake.
    if (!match.hasDied) {
      completion.CompleteBattle(match.wasVictory, false);
      completion.PayArena();
    }
    disk.reset();
    EXPECT_EQ(match.hasDied, application.Online().PayStakeOfClosedMatch())
        << "a stake that a crash left unpaid should be settled at the next start";
    EXPECT_FALSE(application.Online().PayStakeOfClosedMatch()) << "the stake should be settled only once";
    EXPECT_EQ(match.owned + match.credits, game.Credits);
    EXPECT_FLOAT_EQ(1200 + match.rating, game.BattleWinScore());
    EXPECT_EQ(match.rating != 0, preferences.Int("RATINGUNTOLD") == 1);
    if (match.rating != 0) EXPECT_FLOAT_EQ(43 + match.rating, preferences.Float("POINTSUNTOLD"));
    // A player who has fled sees no reward, so there is none to look at.
    if (!match.hasFled) {
      EXPECT_EQ(static_cast<int64_t>(match.rating), application.LastMatchReward->notorietyGained);
    }
  }
  // Leaves neither the preference nor a changed game behind for the tests that follow.
  Preferences::Current().Set("SETNAME", 0);
  BeginAnew();
}

// Changes, cuts off or repeats bytes in both directions. --gtest_repeat tries other damage each time.
TEST(MatchTest, NoMessageEndsTheProgram) {
  // Being static, the seed goes on counting when the test is repeated within one process: the
  // first run uses 1 to 6, the next one 7 to 12. The trace prints it, so that a failure can be
  // followed up.
  static uint64_t seed = 0;
  constexpr int matches = 6, damagedMessages = 40;
  for (int match = 0; match < matches; ++match) {
    Random random(++seed);
    SCOPED_TRACE(seed);
    battle::BattleRules rules =
        QuickRules(random.Item(Hulls::AllKeysExplicit()), random.Item(Hulls::AllKeysExplicit()));
    rules.sides[0].bodykit = rules.sides[1].bodykit = -1;
    TwoDevices devices(rules);
    MatchPlayer left = devices.PlayerOf(Faction::Blues, random.Below(35)),
                right = devices.PlayerOf(Faction::Reds, random.Below(35));
    PlayOn(devices, left, right, 10 + random.Below(10));
    // Most damaged messages still make sense, so the receiver goes on until one doesn't.
    int toDamage = damagedMessages;
    devices.way->damage = [&](std::string& message, bool) {
      // Empty messages are passed over, since there would be no byte to pick. Of the others, about
      // one in four is damaged until the 40 are used up.
      if (message.empty() || toDamage == 0 || random.Below(4) != 0) return;
      --toDamage;
      const int at = random.Below(static_cast<int>(message.size()));
      switch (random.Below(4)) {
        case 0: message.resize(at); break;
        // Copies up to eight bytes that begin at or before this place and inserts them here, so a
        // part of the message comes twice.
        case 1: message.insert(at, message.substr(random.Below(at + 1), 8)); break;
        // Two of the four draws end up here. Half of these set a random byte, and the other half
        // raise the byte by one, which more often gives a message that still looks valid.
        default: message[at] = static_cast<char>(random.Below(2) ? random.Below(256) : message[at] + 1);
      }
    };
    // Nothing is compared afterwards, because the devices may well differ or part. The test passes
    // if the program is still running.
    PlayOn(devices, left, right, 6);
  }
}

// The host sends each heckle on to be shown, and too many of them would overload the connection.
TEST(MatchTest, APlayerWhoNeverStopsHecklingIsIgnored) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  battle::DestructionStatistics statistics;
  MatchScore hosts(statistics, Difficulty::Normal), guests(statistics, Difficulty::Normal);
  int heard = 0;
  // Both devices share this counter, so a heckle that is shown everywhere counts twice.
  const MatchTunnel::Listeners listeners{[&heard](int, Faction) { ++heard; }, [] {}, [] {}};
  MatchTunnel& host = devices.host->Add<MatchTunnel>(*devices.host, hosts, listeners);
  MatchTunnel& guest = devices.guest->Add<MatchTunnel>(*devices.guest, guests, listeners);
  for (int i = 0; i < 1000; ++i) guest.SendHeckle(1);
  devices.Run(0.5);
  EXPECT_EQ(6, heard) << "each device should show only three heckles of one player";
  // The host has not heckled yet, so the guest's flood must not have used up the host's share. One
  // heckle on two devices raises the count from 6 to 8.
  host.SendHeckle(1);
  devices.Run(0.5);
  EXPECT_EQ(8, heard);
}

// The other player's device would take so many buildings for a lie, and leave.
TEST(MatchTest, BuildingAndDemolishingWithoutEndDrivesNobodyAway) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  bool hasEnded = false;
  const Subscription ended = devices.guest->Ended().Subscribe([&hasEnded](const MatchEnd&) { hasEnded = true; });
  devices.Run(1);
  battle::Battle& battle = devices.guest->GetBattle();
  battle::IPlayerCommands& commands = battle.CommandsOf(Faction::Reds);
  int constructions = 0;
  for (int i = 0; i < 100 && !hasEnded; ++i) {
    // Several kinds of buildings fit the same slot, so this set keeps a slot from being ordered
    // twice in one round.
    std::set<battle::ISlot*> asked;
    for (const data::BuildingKey& key : battle.Context().rules.Of(Faction::Reds).buildings) {
      const auto& prefab = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
      // The order of the conditions matters: a slot is only noted if it is free, and an order is
      // only given if the slot was not noted before. The sum grows by one for each order that is
      // accepted.
      for (battle::ISlot* slot : battle.Mine().SlotAccessor().GetSlots(prefab.Buildable().GetSlotSpecification()))
        constructions += slot->IsFree() && asked.insert(slot).second && commands.Construct(*slot, prefab);
    }
    devices.Run(0.3);
    // Loops over a copy, since demolishing can change the list of alive buildings.
    for (battle::IBuilding* building : std::vector(battle.Mine().BuildingMonitor().AliveBuildings()))
      commands.Demolish(*building);
    devices.Run(0.3);
  }
  EXPECT_FALSE(hasEnded);
  // More than 700 in 100 rounds means over seven buildings per round, so the match has really been
  // put under strain.
  EXPECT_GT(constructions, 700);
}

TEST(MatchTest, AGuestMayReplaceABuildingAnyNumberOfTimes) {
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor));
  devices.Run(1);
  battle::Battle& battle = devices.guest->GetBattle();
  // Refers to the list itself, so each round sees its current state. Exactly one building must be
  // there after each construction, which also shows that the one before is gone.
  const std::vector<battle::IBuilding*>& buildings = battle.Mine().BuildingMonitor().AliveBuildings();
  for (int i = 0; i < 250; ++i) {
    ASSERT_TRUE(devices.Construct(Faction::Reds, Buildings::Artillery));
    devices.Run(0.3);
    ASSERT_EQ(1u, buildings.size()) << i;
    battle.CommandsOf(Faction::Reds).Demolish(*buildings.front());
    devices.Run(0.3);
  }
}

TEST(MatchTest, DevicesWithDifferentRulesDoNotPlay) {
  battle::BattleRules other = QuickRules(Hulls::Trident, Hulls::Raptor);
  // A single variant on one side is all that differs, and it must be enough to keep both devices
  // from beginning.
  other.sides[1].variants["Mortar"] = 77;
  TwoDevices devices(QuickRules(Hulls::Trident, Hulls::Raptor), other);
  devices.Run(1);
  EXPECT_FALSE(devices.host->HasBegun());
  EXPECT_FALSE(devices.guest->HasBegun());
}

// Without another player, the computer heckles: three times in all, when it destroys something, and never twice in a
// row.
TEST(ComputerHecklesTest, AreHeardInCoinBattlesOnly) {
  for (const GameMode mode : {GameMode::Campaign, GameMode::CoinBattle}) {
    Scenes::Current().RemoveAll();
    data::ApplicationModel& application = BeginAnew();
    // The mode has to be set before the scene is loaded, since the scene decides then whether the
    // heckles are shown.
    application.Mode = mode;
    application.CoinBattleLevel = 1;
    Scenes::Current().Load("BattleScene");
    PlayFor(3);
    const auto& roots = Scenes::Current().Find("BattleScene")->Roots();
    SceneObject& panel =
        **std::find_if(roots.begin(), roots.end(), [](const SceneObject* root) { return root->name == "Heckles"; });
    ASSERT_EQ(mode == GameMode::CoinBattle, panel.IsActive());
    if (mode == GameMode::Campaign) continue;

    battle::Battle& battle = Scenes::Current().FindFirst<battle::BattleSceneGod>()->GetBattle();
    battle.Mine().MakeInvincible();
    battle::IPlayerCommands& commands = battle.CommandsOf(Faction::Blues);
    const auto& station = battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(Buildings::DroneStation);
    // Gets told in advance about a loss that the player causes, so that it isn't taken for a
    // success of the computer.
    auto& losses = Scenes::Current().FindObject("Losses")->Get<battle::Losses>();
    const SceneObject& computers = panel.Child("RightMessage");
    int numOfWords = 0;
    for (int i = 0; i < 5; ++i) {
      // Leaves a long pause before each round, so that a silent computer in a later round can't be
      // explained by a heckle that was just shown.
      PlayFor(41);
      EXPECT_FALSE(computers.IsActive());
      for (int loss = 0; loss < 3; ++loss) {
        battle::ISlot& slot = *battle.Mine().SlotAccessor().GetFreeSlot(station.Buildable().GetSlotSpecification());
        ASSERT_TRUE(commands.Construct(slot, station));
        PlayFor(0.1);
        if (loss == 0) losses.Expect(*slot.Building().Value());  // demolished by the player
        slot.Building().Value()->Destroy();
        // Each round has three losses. The first is the player's own doing and the third follows
        // closely on the second, so the computer may only speak at the second. Of these five
        // chances it must take three.
        EXPECT_TRUE(loss == 1 || !computers.IsActive());
        numOfWords += computers.IsActive();
        // Six seconds after the second loss are enough for a message to vanish, so one seen after
        // the third loss would be a new one.
        PlayFor(loss == 1 ? 6 : 0.1);
      }
      EXPECT_FALSE(computers.IsActive());
    }
    EXPECT_EQ(3, numOfWords);

    // The player's own heckle appears on the left, even though the computer has used up its words.
    panel.Child("Panel/Heckle1").Get<ui::Button>().Click();
    EXPECT_TRUE(panel.Child("LeftMessage").IsActive());
  }
  Scenes::Current().RemoveAll();
}

}  // namespace warfleet::network
