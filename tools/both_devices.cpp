// Plays a match on two devices and saves pictures of both at the same moments. See tools/both-devices.
#include <iostream>
#include <map>

#include "battle/buildables/units/unit_factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/scene/battle_view.h"
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/camera.h"
#include "engine/objects/templates.h"
#include "engine/sound/audio.h"
#include "network/service/online.h"
#include "sandbox/local_link.h"
#include "sandbox/match_scenes.h"

using namespace warfleet;
using battle::Faction;
using network::Match;

namespace {

// A part of the sea to take a picture of. The name becomes part of the file name, and the other
// two fields replace the camera's position and orthographic size.
struct View {
  const char* name;
  Vector2 at;
  float size;
};

// Saves a picture of the given part of the sea. Ignores the space that each player's camera leaves for panels, so that
// the pictures of both devices match.
void Save(Renderer& renderer, Scene& scene, const View& view, const std::string& file) {
  Camera& camera = *Camera::Main(scene);
  // Each exchange sets the value for the picture and keeps the player's own, which is put back
  // after saving. No frame of the scene runs in between, so the match carries on with the camera
  // it had.
  const Vector2 at = std::exchange(camera.GameObject().at, view.at);
  const float size = std::exchange(camera.orthographicSize, view.size);
  const float aside = std::exchange(camera.aside, 0), lift = std::exchange(camera.lift, 0);
  renderer.Draw({&scene});
  renderer.Save(file);
  camera.GameObject().at = at;
  camera.orthographicSize = size;
  camera.aside = aside;
  camera.lift = lift;
}

battle::BattleRules Rules(const std::string& leftHull, const std::string& rightHull) {
  battle::BattleRules rules = sandbox::RulesOfMatch(data::HullKey(leftHull), data::HullKey(rightHull));
  rules.isRich = true;
  for (battle::SideSetup& side : rules.sides) {
    side.buildSpeedMultiplier = 10;
    sandbox::DressUp(side);
  }
  return rules;
}

// Saves the whole sea and both of its halves, as each device shows them.
void SaveAll(Renderer& renderer, Scene (&scenes)[2], const std::string& prefix) {
  // A prefix of "out/20-" gives "out/20-all-1.png" for the host and "out/20-all-2.png" for the
  // guest, and likewise for the halves.
  for (const View& view : {View{"all", {0, 12}, 28.49f}, View{"left", {-33, 5}, 13}, View{"right", {33, 5}, 13}}) {
    Save(renderer, scenes[0], view, prefix + view.name + "-1.png");
    Save(renderer, scenes[1], view, prefix + view.name + "-2.png");
  }
}

void Run(const std::string& leftHull, const std::string& rightHull, double seconds, double interval,
         const std::string& folder) {
  const network::Online online;
  Application application({.title = "Both devices", .width = 1920, .height = 1080, .isHidden = true});
  Renderer& renderer = application.GetRenderer();
  // Textures may otherwise load in the background and be absent from a picture.
  renderer.GetTextures().SetSynchronous(true);
  Random::Shared().Seed(1);

  const battle::BattleRules rules = Rules(leftHull, rightHull);
  const auto way = std::make_shared<sandbox::LocalWay>();
  auto [hosts, guests] = sandbox::LocalWay::Connect(way);
  Scene scenes[] = {Scene("Host"), Scene("Guest")};
  Match* matches[2];
  // The flag doubles as an index: the host is 0 and the guest is 1 in scenes, matches and players
  // alike. Each end of the link is moved into its match, so it can be used only once.
  for (const bool isGuest : {false, true}) {
    Scene& scene = scenes[isGuest];
    Templates::Fill(scene, "MatchViewScene");
    scene.Frame(0);
    matches[isGuest] = &sandbox::ShowMatch(*scene.FindFirst<battle::BattleView>(), std::move(isGuest ? guests : hosts),
                                           isGuest ? Match::Role::Guest : Match::Role::Host, rules, 1);
  }
  sandbox::MatchPlayer players[] = {{matches[0]->GetBattle(), Faction::Blues},
                                    {matches[1]->GetBattle(), Faction::Reds, 17}};
  // Neither cruiser can sink before the last quarter.
  for (const Faction side : {Faction::Blues, Faction::Reds}) matches[0]->GetBattle().Of(side).MakeInvincible();

  std::map<std::string, std::array<int, 2>> heard;  // by the host and the guest
  bool isGuestsTurn = false;
  // Counts a sound for the device whose frame is running, so isGuestsTurn must be set before
  // anything that can start one. A clip heard for the first time starts with two zeros.
  Audio::Device().onStart = [&](const AudioClip& clip) { ++heard[clip.name][isGuestsTurn]; };
  constexpr double frame = 1.0 / 60;
  constexpr int framesBetweenOrders = 30;
  double nextPicture = interval;
  bool hasSunk = false;
  // Time is computed from the frame number instead of being summed up, so rounding errors don't
  // pile up.
  for (int i = 0; i * frame < seconds; ++i) {
    const double now = i * frame;
    for (const bool isGuest : {false, true}) {
      isGuestsTurn = isGuest;
      scenes[isGuest].Frame(frame);
      // Both players give orders in the same step, twice per second of the match, beginning with
      // the first frame.
      if (i % framesBetweenOrders == 0) players[isGuest].Play();
    }
    // The link moves on only after both devices have run the same frame.
    way->Advance(frame);

    // Happens once. In a match of 120 s, the Reds' cruiser sinks just after 90 s.
    if (!hasSunk && now > 0.75 * seconds) {
      hasSunk = true;
      // The loop above leaves this true, but the sinking takes place in the host's battle, so its
      // sounds belong to the host.
      isGuestsTurn = false;
      battle::Cruiser& loser = matches[0]->GetBattle().Of(Faction::Reds);
      // Takes back the invincibility given before the match.
      loser.MakeDamagable();
      loser.Destroy();
    }
    // With 70 s and an interval of 20, pictures are taken at 20, 40 and 60 s. File names use whole
    // seconds, so intervals below one second can repeat a name and replace an earlier picture.
    if (now >= nextPicture) {
      SaveAll(renderer, scenes, folder + "/" + std::to_string(std::lround(nextPicture)) + "-");
      nextPicture += interval;
    }
  }
  // The callback refers to local variables, so it is removed before they go out of scope.
  Audio::Device().onStart = nullptr;
  for (const auto& [sound, times] : heard) std::cout << sound << ": " << times[0] << " " << times[1] << "\n";
}

}  // namespace

int main(int count, char** arguments) {
  try {
    // The program's own name plus five arguments: both hulls, the length, the interval between
    // pictures and the folder.
    if (count != 6) throw std::runtime_error("Run tools/both-devices, which calls this program.");
    Run(arguments[1], arguments[2], std::stod(arguments[3]), std::stod(arguments[4]), arguments[5]);
  } catch (const std::exception& exception) {
    log::Exception(exception, "both-devices");
  }
  // Errors logged during the match fail the run too, even if nothing was thrown.
  return log::ErrorCount() == 0 ? 0 : 1;
}
