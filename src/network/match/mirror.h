// Mirrors the host's battle on the devices of its guests.
#pragma once

#include <set>

#include "battle/buildables/i_target.h"
#include "battle/hulls/i_drones.h"
#include "data/content/prefab_keys.h"
#include "network/match/stream.h"

namespace warfleet::battle {
class Battle;
class Slot;
struct ObjectMadeEventArgs;
struct Order;
}  // namespace warfleet::battle

namespace warfleet::network {

// Replicates what concerns the whole battle: the creation of objects, and the guest's orders. Belongs to the match's
// first network object.
class Mirror final : public NetworkBehaviour {
 public:
  Mirror(NetworkObject& object, battle::Battle& battle);

  battle::Battle& GetBattle() const { return _battle; }
  // Templates have the same numbers on both devices, from 1. 0 means none.
  uint32_t NumberOf(const SceneObject* prefab) const;
  const SceneObject& Template(uint32_t number) const;
  static uint32_t NumberOf(const battle::ITarget& target);
  battle::Slot& Slot(battle::Faction side, uint32_t number) const;
  static uint32_t NumberOf(const battle::Slot& slot);

  // Each device first sends a fingerprint of its rules and templates. If they differ, the match ends.
  void SendGreeting();
  bool IsGreeted() const { return _greeted.size() == Object().GetStream().Guests(); }
  bool IsGreetedBy(size_t sender) const { return _greeted.contains(sender); }
  static battle::Faction SideOfGuest(size_t number) {  // only servers have a second guest
    return number == 0 ? battle::Faction::Reds : battle::Faction::Blues;
  }
  battle::Faction SideOfSender() const;  // the side of the guest whose call is being carried out
  void SendOrder(const battle::Order& order);
  // The number of seconds that the host's battle has run, according to the host.
  void SetTime(uint32_t seconds) { _time.Set(seconds); }
  uint32_t Time() const { return _latestTime; }

 private:
  void ListTemplates();
  uint32_t Fingerprint() const;
  void Greet(uint32_t fingerprint);
  void Join(SceneObject& object);
  void OnMade(const battle::ObjectMadeEventArgs& made);
  void Make(uint32_t number);
  void CarryOutWithReply(const battle::IDroneConsumer* consumer, const std::function<void()>& order);
  void PlayAnswerOfDrones(battle::DroneConsumerState before, battle::DroneConsumerState after);
  void CarryOut(uint8_t kind, uint32_t target, uint32_t slot, uint32_t prefab);
  void CarryOutFor(const NetworkObject& object, uint8_t kind, uint32_t prefab);
  void Construct(battle::Faction side, uint32_t slot, uint32_t prefab);
  void StartUnit(const NetworkObject& factory, uint32_t prefab);
  void FocusOnRepair(battle::Faction side, battle::ITarget& target);
  void ChooseTarget(battle::Faction side, battle::ITarget* target);  // null: the target is gone

  battle::Battle& _battle;
  const std::vector<data::ProjectileKey> _projectiles;  // these come first in _templates
  std::vector<const SceneObject*> _templates;
  bool _isCopyingHost = false;  // on the guest: while it makes an object that the host has announced
  // Limits the objects that a host can create on a guest's device, to protect its memory. Ships, aircraft and
  // projectiles are reused, but buildings and satellites aren't. Two players who replace everything that is destroyed
  // need 1500 new objects in five minutes.
  Allowance _newObjectAllowance{2000, 2};
  std::set<size_t> _greeted;  // numbers of the devices that have sent a greeting
  uint32_t _latestTime = 0;
  // Limits a guest's orders, far above what a real player gives. The answer to an order is larger than the order, so a
  // flood of orders could overload the connection. The other player's device also accepts only a limited number of
  // buildings.
  struct OrderAllowance {
    Allowance all{500, 50}, constructions{300, 1};
  };
  std::map<battle::Faction, OrderAllowance> _orderAllowances;  // on the host: for its guests, by side
  ClientCall<uint32_t> _greetingOfHost;
  ServerCall<uint32_t> _greetingOfGuest;
  NetVar<uint32_t> _time;
  ClientCall<uint32_t> _made;
  ServerCall<uint8_t, uint32_t, uint32_t, uint32_t> _order;
  // Makes drones reply to an order. Passes the side that gave it, and the drone consumer's state before and after.
  ClientCall<battle::Faction, battle::DroneConsumerState, battle::DroneConsumerState> _dronesOrdered;
};

}  // namespace warfleet::network
