// Plays against a modified game whose messages are well formed, but whose values are not to be trusted.
// WARFLEET_LIES says for how many seconds; without it, each test plays only a short while.
#include <gmock/gmock.h>

#include <cstdlib>

#include "battle/scene/battle_view.h"
#include "battle/scene/destruction_statistics.h"
#include "engine/base/random.h"
#include "engine/objects/templates.h"
#include "network/match/heckles.h"
#include "network/match/match_scene.h"
#include "network/meeting/matchplay.h"
#include "network/service/relay_link.h"
#include "network/test_service.h"
#include "network/two_devices.h"
#include "player.h"

namespace warfleet::network {

using battle::Faction;

namespace {

// Names the device that the lies are meant for. With Guest the host lies, with Host its only guest
// lies, and with Server there are three devices and the left guest lies.
enum class Victim { Guest, Host, Server };

// Falsifies one in `share` values, so that the liar isn't found out too soon, or none if `share` is 0.
Lies LiesOf(Random& random, const int& share) {
  // Both `random` and `share` are held by reference, so they must outlive the returned Lies. In
  // return, a caller can turn the lying on and off later by changing its own `share`. With 8, one
  // value in eight is false on average; with 1, none is left honest.
  const auto isTrue = [&random, &share] { return share == 0 || random.Below(share) != 0; };
  return {.number =
              [&random, isTrue](uint32_t honest) {
                if (isTrue()) return honest;
                switch (random.Below(6)) {
                  case 0: return honest + 1;
                  // On an honest 0 this wraps round to 4294967295, which is defined for unsigned
                  // numbers.
                  case 1: return honest - 1;
                  // Gives a run of one bits, for example 255 when shifted by 24. The shift stays
                  // below 32, as a larger one would be undefined.
                  case 2: return ~0u >> random.Below(32);
                  case 3: return 1u << random.Below(32);
                  // Takes both 4 and 5, so small plausible numbers come twice as often as each
                  // other kind of lie.
                  default: return static_cast<uint32_t>(random.Below(random.Bool() ? 10 : 500));
                }
              },
          .real =
              [&random, isTrue](float honest) {
                if (isTrue()) return honest;
                // Mixes huge, tiny and negated values with 0.999, which lies just below a limit of
                // one.
                const float odd[] = {0, 1, -1, 1e9f, -1e9f, 1e-30f, -honest, honest * 1000, 0.999f};
                return odd[random.Below(std::size(odd))];
              }};
}

// Plays one match, for a minute or until the liar is found out.
void PlayAgainstLiar(Victim victim, Random& random) {
  using Role = Match::Role;
  const std::vector<data::HullKey> hulls = data::StaticPrefabKeys::Hulls::AllKeysExplicit();
  battle::BattleRules rules = sandbox::RulesOfMatch(random.Item(hulls), random.Item(hulls));
  rules.isRich = true;
  for (battle::SideSetup& side : rules.sides) side.buildSpeedMultiplier = 50;

  const bool hasServer = victim == Victim::Server;
  // Simulated connections that move on only when Advance is called below, so a match runs as fast
  // as the machine allows. The second one is used only with a server.
  const auto ways = std::array{std::make_shared<sandbox::LocalWay>(), std::make_shared<sandbox::LocalWay>()};
  auto [toRight, right] = sandbox::LocalWay::Connect(ways[0]);
  auto [toLeft, left] = sandbox::LocalWay::Connect(ways[1]);
  Scene scenes[] = {Scene("Host"), Scene("Right"), Scene("Left")};
  std::vector<Match*> matches;
  // Starts the next device. Its scene is picked by the number of matches so far, so `matches[i]`
  // always lives in `scenes[i]`: 0 is the host or server, 1 the right guest and 2 the left guest.
  // The calls below must keep this order, since the later indices rely on it.
  const auto begin = [&](std::unique_ptr<Link> link, Role role, std::unique_ptr<Link> leftGuest = nullptr) {
    Scene& scene = scenes[matches.size()];
    if (role == Role::Guest) {  // with its display, which has to withstand the lies, too
      Templates::Fill(scene, "MatchViewScene");
      scene.Frame(0);
      matches.push_back(&sandbox::ShowMatch(*scene.FindFirst<battle::BattleView>(), std::move(link), role, rules, 1));
    } else {
      matches.push_back(&scene.AddObject("Match").Add<Match>());
      matches.back()->Begin(std::move(link), role, {.rules = rules, .preloadsAssets = true}, std::move(leftGuest));
    }
    auto& statistics = scene.Make<battle::DestructionStatistics>();
    matches.back()->Add<MatchTunnel>(*matches.back(), scene.Make<MatchScore>(statistics, Difficulty::Normal),
                                     MatchTunnel::Listeners{[](int, Faction) {}, [] {}, [] {}});
  };
  begin(std::move(toRight), hasServer ? Role::Server : Role::Host, hasServer ? std::move(toLeft) : nullptr);
  begin(std::move(right), Role::Guest);
  if (hasServer) begin(std::move(left), Role::LeftGuest);

  bool isFoundOut = false;
  // The comparison serves as an index: 1 for a guest as victim, otherwise 0. The match that ends
  // is thus watched on the victim's device.
  const Subscription ended =
      matches[victim == Victim::Guest]->Ended().Subscribe([&](const auto&) { isFoundOut = true; });
  // A host or server may also drop the liar without ending its own match, which counts as found
  // out too.
  const Subscription guestLeft = matches[0]->GuestLeft().Subscribe([&](Faction) { isFoundOut = true; });
  std::vector<MatchPlayer> players{
      MatchPlayer(matches[hasServer ? 2 : 0]->GetBattle(), Faction::Blues, random.Below(35)),
      MatchPlayer(matches[1]->GetBattle(), Faction::Reds, random.Below(35))};
  // Keeps the battle from being decided early, since an ended match would be taken for a liar
  // found out.
  for (const Faction side : {Faction::Blues, Faction::Reds}) matches[0]->GetBattle().Of(side).MakeInvincible();
  // Starts at 0, so everybody is honest until the loop below raises it through the reference in
  // `lies`.
  int share = 0;
  const Lies lies = LiesOf(random, share);
  matches[victim == Victim::Guest ? 0 : matches.size() - 1]->Lie(lies);
  // The lies start after 10 to 69 half seconds, so at least 51 of the 120, or 25.5 seconds, are
  // left for them.
  const int beginsToLieAfter = 10 + random.Below(60), halfSeconds = 120;
  for (int i = 0; i < halfSeconds && !isFoundOut; ++i) {
    // Gives a share from 8 to 1024, so some liars are blatant and others almost honest.
    if (i == beginsToLieAfter) share = 1 << (3 + random.Below(8));
    for (MatchPlayer& player : players) player.Play();
    for (int frame = 0; frame < 30; ++frame) {
      // Each device takes its frame before the connections advance by the same time, so that all
      // clocks stay in step.
      for (size_t device = 0; device < matches.size(); ++device) scenes[device].Frame(1.0 / 60);
      for (const auto& way : ways) way->Advance(1.0 / 60);
    }
  }
}

// Gives 0 if the variable is unset or is no number, which the tests take as a wish for a short
// run.
double Patience() {
  const char* const seconds = std::getenv("WARFLEET_LIES");
  return seconds ? std::atof(seconds) : 0;
}

// A player who joins a server's match by its address.
struct Guest {
  explicit Guest(const std::string& name, Random& random) : service(ServicePlace{}, name) {
    payload = ConnectionPayload::OfThisDevice(name);
    using data::StaticPrefabKeys::Hulls;
    std::vector<data::HullKey> hulls = Hulls::AllKeysExplicit();
    std::erase(hulls, Hulls::FortressPrime);
    payload.playerHullPrefabName = random.Item(hulls).PrefabName();
  }
  // The payload is encoded at this call, so whatever is to be falsified in it must be changed
  // before.
  Task<MatchRecord> Enter(uint16_t port) {
    return client.Connect(JoinMatch(service, {std::nullopt, "127.0.0.1", port}), payload.Encode());
  }
  // Needs the record of a finished Enter, and takes the link out of the client, so it is called
  // once. The side given by the server decides the role: Reds play as Guest, Blues as LeftGuest.
  void Begin(const MatchRecord& record) {
    auto& score = scene.Make<MatchScore>(scene.Make<battle::DestructionStatistics>(), Difficulty::Normal);
    match = &scene.AddObject("Match").Add<Match>();
    match->Begin(client.TakeLink(), record.mine == Faction::Reds ? Match::Role::Guest : Match::Role::LeftGuest,
                 {.rules = record.Rules(), .preloadsAssets = true, .score = &score});
    tunnel = &match->Add<MatchTunnel>(*match, score, MatchTunnel::Listeners{[](int, Faction) {}, [] {}, [] {}});
    player.emplace(match->GetBattle(), record.mine);
  }
  OnlineService service;
  ConnectionPayload payload;
  MatchplayNetworkClient client;
  // Owns the match and the tunnel, which are plain pointers below. Members are destroyed in
  // reverse order, so the player goes before the battle it refers to.
  Scene scene{"Guest"};
  Match* match = nullptr;
  MatchTunnel* tunnel = nullptr;
  std::optional<MatchPlayer> player;
};

// Plays one match on a server. Whatever the liar says, the honest player must not be sent away.
void PlayOnServer(uint16_t port, Random& random, double longestInS) {
  Guest honest("ann", random), liar("bob", random);
  // About half of the payload's numbers are falsified at first. The share goes back to 0 before
  // the two enter, so the match itself begins honestly.
  int share = 2;
  const Lies lies = LiesOf(random, share);
  for (int* number : {&liar.payload.playerGameMap, &liar.payload.playerBodykit})
    *number = static_cast<int>(lies.number(static_cast<uint32_t>(*number)));
  liar.payload.playerRating = lies.real(liar.payload.playerRating);
  // Up to 2999 bytes of 0xff, which never occurs in valid UTF-8.
  liar.payload.playerName = std::string(static_cast<size_t>(random.Below(3000)), '\xff');
  share = 0;
  Task<MatchRecord> first = honest.Enter(port), second = liar.Enter(port);
  ASSERT_TRUE(RunUntil([&] { return first.IsDone() && second.IsDone(); }));
  honest.Begin(first.await_resume());
  liar.Begin(second.await_resume());
  liar.match->Lie(lies);
  bool isFoundOut = false, isSentAway = false;
  const Subscription found = liar.match->Ended().Subscribe([&](const auto&) { isFoundOut = true; });
  const Subscription sent = honest.match->Ended().Subscribe([&](const auto&) { isSentAway = true; });
  // The server is a separate process with its own clock, so each frame here also sleeps for about
  // as long as it simulates.
  const auto frame = [&] {
    for (Guest* guest : {&honest, &liar}) guest->scene.Frame(1.0 / 60);
    std::this_thread::sleep_for(std::chrono::milliseconds(16));
  };
  for (int i = 0; i < 1200 && !honest.match->HasBegun(); ++i) frame();
  ASSERT_TRUE(honest.match->HasBegun());
  // Lying begins in the first half. One second gives 60 frames, with lies from frame 0 to 29 on.
  const int frames = static_cast<int>(60 * longestInS), beginsToLieAfter = random.Below(frames / 2);
  for (int i = 0; i < frames && !isFoundOut; ++i) {
    // From 1, where every value is false, to 64.
    if (i == beginsToLieAfter) share = 1 << random.Below(7);
    if (i % 6 == 0) {
      for (Guest* guest : {&honest, &liar}) guest->player->Play();
    }
    // Once a second, a heckle with an arbitrary number from 0 to 99 goes through the tunnel,
    // whatever the share is.
    if (i % 60 == 0) liar.tunnel->SendHeckle(random.Below(100));
    frame();
  }
  EXPECT_FALSE(isSentAway);
}

}  // namespace

TEST(LiarTest, CrashesNoServer) {
  BeginAnew();
  const OwnPort port;
  Process server({Process::Built("warfleet-server"), "-port", std::to_string(port.number)},
                 {"WARFLEET_SAVED=" + files::SavedData()});
  ASSERT_NE("", server.Hear("Starting server at ", 60000));
  // A long run is seeded with the port number to vary its matches, a short one with 1 to repeat
  // the same choices.
  Random random(Patience() > 0 ? port.number : 1);
  const auto begin = std::chrono::steady_clock::now();
  int matches = 0;
  do {
    PlayOnServer(port.number, random, Patience() > 0 ? 5 + random.Below(40) : 1);
    // A failed ASSERT in PlayOnServer leaves only that function, so it has to be checked for here.
    ASSERT_FALSE(HasFatalFailure()) << server.heard;
    // The server must get ready for another match after this one, which shows that it outlived the
    // liar.
    ASSERT_NE("", server.Hear("Waiting for ")) << server.heard;
    // These are the words with which the undefined behaviour sanitizer reports a finding, even
    // where the program runs on.
    EXPECT_EQ(std::string::npos, server.heard.find("runtime error")) << server.heard;
    // The next round then waits for new output instead of finding this match's lines again.
    server.heard.clear();
    ++matches;
  } while (std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count() < Patience());
  std::printf("%d matches on a server against a liar\n", matches);
  server.Signal(SIGTERM);
  // The server must also end in good order when asked to, with exit code 0.
  EXPECT_EQ(0, server.Wait());
}

TEST(LiarTest, CrashesNoOtherDevice) {
  const double seconds = Patience();
  const auto begin = std::chrono::steady_clock::now();
  // Static, so it runs on if the test is repeated within one process. As it grows by one per
  // match, it also serves as the count printed at the end.
  static uint64_t seed = 0;
  do {
    for (const Victim victim : {Victim::Guest, Victim::Host, Victim::Server}) {
      Random random(++seed);
      // A failure then shows the seed of its match, with which that match can be played again.
      SCOPED_TRACE(seed);
      PlayAgainstLiar(victim, random);
    }
  } while (std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count() < seconds);
  std::printf("%d matches against a liar\n", static_cast<int>(seed));
}

}  // namespace warfleet::network
