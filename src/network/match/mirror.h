// A battle that two devices see: the host's is played, the guest's is kept like it.
#pragma once

#include <set>

#include "battle/buildables/i_target.h"
#include "battle/hulls/i_drones.h"
#include "data/content/prefab_keys.h"
#include "network/match/stream.h"

namespace warfleet::battle {
class Battle;
class Cruiser;
class ICruiser;
class Slot;
class IPlayerCommands;
class IUserChosenTargetHelper;
struct ObjectMadeEventArgs;
struct Order;
}  // namespace warfleet::battle

namespace warfleet::network {

// What the match itself says: what was made, and what the guest orders. Its object is the first one.
class Mirror final : public NetworkBehaviour {
 public:
  Mirror(NetworkObject& object, battle::Battle& battle);

  battle::Battle& GetBattle() const { return _battle; }
  // Templates have the same numbers on both devices, from 1; 0 is none.
  uint32_t NumberOf(const SceneObject* prefab) const;
  const SceneObject& Template(uint32_t number) const;
  static uint32_t NumberOf(const battle::ITarget& target);
  battle::Slot& Slot(battle::Faction side, uint32_t number) const;
  static uint32_t NumberOf(const battle::Slot& slot);

  // Each device first tells the other what it plays by, and ends the match when that differs.
  void SendGreeting();
  bool IsGreeted() const { return _greeted.size() == Object().GetStream().Guests(); }
  bool IsGreetedBy(size_t speaker) const { return _greeted.contains(speaker); }
  battle::Faction SideOfSpeaker() const;  // whose call the host is carrying out
  void SendOrder(const battle::Order& order);
  // For how many seconds the host's battle has gone on, as he says.
  void SetTime(uint32_t seconds) { _time.Set(seconds); }
  uint32_t Time() const { return _latestTime; }

 private:
  void ListTemplates();
  uint32_t Fingerprint() const;
  void Greet(uint32_t fingerprint);
  void Join(SceneObject& object);
  void OnMade(const battle::ObjectMadeEventArgs& made);
  void Make(uint32_t number);
  void SendDrones(const battle::IDroneConsumer* consumer, const std::function<void()>& order);
  void CarryOut(uint8_t kind, uint32_t target, uint32_t slot, uint32_t prefab);

  battle::Battle& _battle;
  std::vector<data::ProjectileKey> _projectiles;  // the first templates
  std::vector<const SceneObject*> _templates;
  bool _isMaking = false;
  // That a guest lets his host make: more would only fill this device's memory. Ships, aircraft and shots are used
  // again, buildings and satellites never. Two players who order anew whatever is shot need 1500 in five minutes.
  Allowance _things{2000, 2};
  std::set<size_t> _greeted;  // by whom
  uint32_t _latestTime = 0;
  // Nobody who plays gives more. Each order is answered with more than it takes, and the way to a host bears only so
  // much; and the other player's device takes only so many buildings for true.
  struct Orders {
    Allowance all{500, 50}, constructions{300, 1};
  };
  std::map<battle::Faction, Orders> _orders;  // of a host's guests
  ClientCall<uint32_t> _welcome;
  ServerCall<uint32_t> _hello;
  NetVar<uint32_t> _time;
  ClientCall<uint32_t> _made;
  ServerCall<uint8_t, uint32_t, uint32_t, uint32_t> _order;
  ClientCall<battle::Faction, battle::DroneConsumerState, battle::DroneConsumerState> _dronesSent;  // before and after
};

}  // namespace warfleet::network
