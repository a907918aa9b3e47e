// Usage: long-match [SEED [MINUTES [NUMBER]]], where NUMBER selects a single match. Plays long matches between two
// devices, and prints everything that the guest sees or hears differently from the host. Every hull takes part in one
// of the matches. Sometimes the connection stalls, or the guest gives orders that are no longer possible.
#include <cstdio>
#include <cstdlib>

#include "battle/buildables/variants.h"
#include "battle/player_commands.h"
#include "engine/base/random.h"
#include "network/same_look.h"
#include "network/same_sound.h"
#include "network/two_devices.h"

using namespace warfleet;
using battle::Faction;

static constexpr Faction Both[] = {Faction::Blues, Faction::Reds};

static battle::BattleRules RulesOf(const data::HullKey& left, const data::HullKey& right, Random& random) {
  battle::BattleRules rules = sandbox::RulesOfMatch(left, right);
  rules.isRich = true;
  for (battle::SideSetup& side : rules.sides) {
    side.buildSpeedMultiplier = random.Uniform(3, 50);
    const auto choose = [&](const std::string& name) {
      const std::vector<int> variants = battle::FindVariantsOf(name);
      if (!variants.empty() && random.Below(2) == 0) side.variants[name] = random.Item(variants);
    };
    for (const data::BuildingKey& key : side.buildings) choose(key.PrefabName());
    for (const data::UnitKey& key : side.units) choose(key.PrefabName());
  }
  return rules;
}

// Destroys a building of each side on the host's device, then lets the guest, who still sees them, give random orders.
static void OrderTooLate(const network::TwoDevices& devices, Random& random) {
  for (const Faction side : Both) {
    const std::vector<battle::IBuilding*>& buildings =
        devices.host->GetBattle().Of(side).BuildingMonitor().AliveBuildings();
    if (!buildings.empty()) random.Item(buildings)->Destroy();
  }
  for (int times = 0; times < 50; ++times) network::PressAnything(devices.guest->GetBattle(), Faction::Reds, random);
}

// Returns the number of minutes in which something differed.
static int Play(const data::HullKey& left, const data::HullKey& right, int minutes, Random& random) {
  network::TwoDevices devices(RulesOf(left, right, random));
  for (const Faction side : Both) devices.host->GetBattle().Of(side).MakeInvincible();
  network::MatchPlayer players[] = {devices.PlayerOf(Faction::Blues, random.Below(35)),
                                    devices.PlayerOf(Faction::Reds, random.Below(35))};
  std::string looks;
  const auto play = [&](int seconds, int picturesCatchUpInS = 8) {
    network::SameLook look;
    double now = 0;
    for (int halfSecond = 1; halfSecond <= 2 * seconds; ++halfSecond) {
      while (now < 0.5 * halfSecond) {
        // The interval varies, so that it never keeps step with a repeating animation.
        const double next = now + random.Uniform(0.05f, 0.2f);
        devices.Run(next - now);
        now = next;
        if (now > picturesCatchUpInS && !devices.way->isStalled)
          look.Compare(devices.host->GetStream(), devices.guest->GetStream(), now);
      }
      for (network::MatchPlayer& player : players) player.Play();
      if (random.Below(60) == 0) OrderTooLate(devices, random);
    }
    looks += look.Lasting();
  };
  const std::string name = left.PrefabName() + " against " + right.PrefabName();
  int found = 0;
  for (int minute = 1; minute <= minutes; ++minute) {
    looks.clear();
    {
      const network::SameSound sound(devices);
      play(20 + random.Below(20));
      looks += sound.Differences();
    }
    devices.way->isStalled = random.Below(2) == 0;
    play(1 + random.Below(8));
    devices.way->isStalled = false;
    constexpr int rubbleLiesForS = 17;  // includes the delay until the guest sees the building collapse
    play(rubbleLiesForS + 3 + random.Below(10), rubbleLiesForS);
    const std::string differences = devices.Differences() + looks;
    if (differences.empty()) continue;
    ++found;
    std::printf("%s, minute %d:\n%s", name.c_str(), minute, differences.c_str());
  }
  std::printf("%s: %zu objects, %.0f bytes per second\n", name.c_str(), devices.host->GetStream().Objects().size(),
              static_cast<double>(devices.host->GetStream().BytesSent()) / devices.host->SecondsPlayed());
  std::fflush(stdout);
  return found;
}

int main(int count, char** arguments) {
  const int seed = count > 1 ? std::atoi(arguments[1]) : 1, minutes = count > 2 ? std::atoi(arguments[2]) : 30;
  const std::vector<data::HullKey> hulls = data::StaticPrefabKeys::Hulls::AllKeysExplicit();
  const int only = count > 3 ? std::atoi(arguments[3]) : -1;
  int found = 0;
  for (size_t i = 0; i < hulls.size(); i += 2) {
    if (only >= 0 && i != 2 * static_cast<size_t>(only)) continue;
    Random random(1000 * seed + i);
    found += Play(hulls[i], hulls[(i + 1 + 2 * seed) % hulls.size()], minutes, random);
  }
  return found == 0 ? 0 : 1;
}
