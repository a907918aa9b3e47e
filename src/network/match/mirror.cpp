/*
 * Keeps two devices' battles alike as a whole: it compares their rules, numbers their templates,
 * copies new objects to the guest and carries out the guest's orders on the host. When the host's
 * prefab factory makes a listed object, the host sends its template number, the guest makes the
 * same object through its own factory, and both devices attach replicators to it in the same
 * order. Orders go the other way as plain numbers, which the host checks, turns back into objects
 * and passes to the player commands of the sender's side. All of this rests on the template list,
 * which must be filled before objects are announced and must have the same order on both devices.
 */
#include "network/match/mirror.h"

#include "battle/battle.h"
#include "battle/buildables/shields.h"
#include "battle/buildables/units/unit.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/drones.h"
#include "battle/hulls/slots.h"
#include "battle/player_commands.h"
#include "core/i_sound_players.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/templates.h"
#include "network/match/match_record.h"
#include "network/match/replicators.h"

namespace warfleet::network {

using namespace battle;

// The lambdas run on the device that receives the message.
Mirror::Mirror(NetworkObject& object, Battle& battle)
    : NetworkBehaviour(object),
      _battle(battle),
      _projectiles(data::StaticPrefabKeys::Projectiles::AllKeys()),
      _greetingOfHost(*this, [this](uint32_t fingerprint) { Greet(fingerprint); }),
      _greetingOfGuest(*this, [this](uint32_t fingerprint) { Greet(fingerprint); }),
      _time(*this, [this](uint32_t seconds) { _latestTime = std::max(_latestTime, seconds); }),
      _made(*this, [this](uint32_t number) { Make(number); }),
      _order(*this, [this](uint8_t kind, uint32_t target, uint32_t slot,
                           uint32_t prefab) { CarryOut(kind, target, slot, prefab); }),
      _dronesOrdered(*this, [this](Faction side, DroneConsumerState before, DroneConsumerState after) {
        // The message names a side and not a device, so a device that plays the other side stays
        // silent.
        if (side == _battle.Mine().GetFaction()) PlayAnswerOfDrones(before, after);
      }) {
  // Must come before the factory is listened to, because OnMade() looks up the number of a new
  // object in this list.
  ListTemplates();
  // The two cruisers aren't announced through _made, so they are registered here, in the same
  // order on both devices.
  for (const Faction side : {Faction::Blues, Faction::Reds}) Join(battle.Of(side).GameObject());
  Listen(battle.Factories().PrefabFactory().ObjectMade(), [this](const ObjectMadeEventArgs& made) { OnMade(made); });
}

// The position in this list is the number that is sent, so the order of the calls below is part of
// the protocol. Projectiles must stay first, because Make() uses the same number to look up a key
// in _projectiles. With 10 projectile keys, for example, 1 to 10 are projectiles and 11 is the
// first building.
void Mirror::ListTemplates() {
  IPrefabFactory& factory = _battle.Factories().PrefabFactory();
  const auto add = [&](const auto& keys) {
    for (const auto& key : keys) _templates.push_back(&factory.Prefab(key));
  };
  add(_projectiles);
  add(data::StaticPrefabKeys::Buildings::AllKeys());
  add(data::StaticPrefabKeys::Units::AllKeys());
  for (const char* unit : {"Aircraft/SpySatellite", "Aircraft/Vuravediv", "Aircraft/SpyPlane"})  // these have no keys
    _templates.push_back(&Templates::Load(unit));
}

// Returns the position in the list plus 1, so the first template is 1. Null and a prefab that
// isn't listed both give 0.
uint32_t Mirror::NumberOf(const SceneObject* prefab) const {
  const auto found = std::find(_templates.begin(), _templates.end(), prefab);
  return prefab && found != _templates.end() ? static_cast<uint32_t>(found - _templates.begin() + 1) : 0;
}

// The reverse of NumberOf(). It rejects 0 as well, so a caller for whom "none" is a valid choice
// must test for 0 first.
const SceneObject& Mirror::Template(uint32_t number) const {
  if (number == 0 || number > _templates.size()) throw Malformed("a template that does not exist");
  return *_templates[number - 1];
}

// Searches upwards, because the target can lie below the registered object. A shield therefore has
// the number of the object that carries it. Returns 0 if there is no network object.
uint32_t Mirror::NumberOf(const ITarget& target) {
  const NetworkObject* const object = target.GameObject().FindAbove<NetworkObject>();
  return object ? object->Number() : 0;
}

// Slots are numbered from 0, unlike templates, by their place in the list of the cruiser's
// wrapper.
battle::Slot& Mirror::Slot(Faction side, uint32_t number) const {
  const std::vector<battle::Slot*>& slots = _battle.Of(side).GameObject().GetBelow<SlotWrapperController>().AllSlots();
  if (number >= slots.size()) throw Malformed("a slot that does not exist");
  return *slots[number];
}

// The slot must lie below a slot wrapper, as the result of the search is used unchecked. A slot
// missing from the list would give the size of the list, which Slot() rejects.
uint32_t Mirror::NumberOf(const battle::Slot& slot) {
  const std::vector<battle::Slot*>& slots = slot.GameObject().FindAbove<SlotWrapperController>()->AllSlots();
  return static_cast<uint32_t>(std::find(slots.begin(), slots.end(), &slot) - slots.begin());
}

// The two calls go in opposite directions, but both end in Greet() on the device that receives
// them.
void Mirror::SendGreeting() {
  if (IsHost()) {
    _greetingOfHost.Send(Fingerprint());
  } else {
    _greetingOfGuest.Send(Fingerprint());
  }
}

void Mirror::Greet(uint32_t fingerprint) {
  const size_t sender = Object().GetStream().Sender();
  // Each greeting requires a slow calculation of the fingerprint, so a flood of greetings could stall this device.
  if (_greeted.contains(sender)) throw Malformed("a second greeting");
  // The sender is recorded only after this check, so IsGreeted() counts devices whose rules and
  // templates match.
  if (fingerprint != Fingerprint()) throw Malformed("another version of the game, or other rules");
  _greeted.insert(sender);
}

// The side comes from the connection on which the call arrived and not from the message, so a
// guest can't give orders in the name of the other side.
Faction Mirror::SideOfSender() const { return SideOfGuest(Object().GetStream().Sender()); }

// Covers the protocol version, the rules of both sides, and the names and component types of all
// templates. The order counts as well: two devices with the same templates in another order get
// different results, as they must, because their numbers would differ.
uint32_t Mirror::Fingerprint() const {
  // An FNV-1a hash.
  constexpr uint32_t seed = 2166136261u, multiplier = 16777619u;
  uint32_t hash = seed;
  const auto add = [&hash](std::string_view text) {
    // Without the cast, a letter above 127 could be negative where char is signed, and would then
    // change the upper bits of the hash, too. The multiplication is meant to wrap around at 32
    // bits.
    for (const char letter : text) hash = (hash ^ static_cast<uint8_t>(letter)) * multiplier;
  };

  add(std::to_string(ProtocolVersion));
  for (const SideSetup& side : _battle.Context().rules.sides) {
    add(side.hull.PrefabName());
    for (const auto& [name, variant] : side.variants) add(name + std::to_string(variant));
    add(std::to_string(side.bodykit));
  }
  for (const SceneObject* prefab : _templates) {
    add(prefab->name);
    for (const Component* component : prefab->FindAllBelow<Component>()) add(component->Type().name);
  }
  return hash;
}

// Adds the replicators that an object needs. Their order must be the same on both devices.
void Mirror::Join(SceneObject& sceneObject) {
  // Registers the object first, because the replicators below are made on the network object that
  // this returns.
  NetworkObject& object = Object().GetStream().Register(sceneObject);
  if (auto* const cruiser = sceneObject.Find<Cruiser>()) {
    object.Make<CruiserReplicator>(*cruiser);
  } else if (auto* const unit = sceneObject.FindBelow<Unit>()) {  // the unit in a boss's hull needs no replicator
    object.Make<UnitReplicator>(*unit, *this);
  }
  if (auto* const building = sceneObject.FindBelow<Building>()) {
    object.Make<BuildingReplicator>(*building, *this);
    // Comes in addition to the building's replicator, which the factory's replicator later asks
    // for its stage.
    if (auto* const factory = dynamic_cast<IFactory*>(building)) object.Make<FactoryReplicator>(*factory, *this);
  }
  if (auto* const projectile = sceneObject.FindBelow<ProjectileController>())
    object.Make<ProjectileReplicator>(*projectile);
  // Shields have no network object of their own. Their replicators share the one of the object
  // that carries them.
  for (Shield* shield : sceneObject.FindAllBelow<Shield>()) object.Make<ShieldReplicator>(*shield);
  if (WeaponsReplicator::IsNeededBy(sceneObject)) object.Make<WeaponsReplicator>();
}

// Runs on both devices when the factory makes an object. The host announces it and joins it. The
// guest joins it only while Make() is running, so an object that the guest makes for itself stays
// local. Objects without a number are left out on both devices.
void Mirror::OnMade(const ObjectMadeEventArgs& made) {
  const uint32_t number = NumberOf(&made.Prefab);
  const bool isOnBothDevices = IsHost() || _isCopyingHost;
  if (number == 0 || !isOnBothDevices) return;
  // Sent before Join(), so that it goes ahead of whatever the new replicators send.
  if (IsHost()) _made.Send(number);
  Join(made.Object);
}

// Repeats on the guest what the host's factory has done. The object isn't joined here: the guest's
// own factory raises its event, and OnMade() does the rest.
void Mirror::Make(uint32_t number) {
  const SceneObject& prefab = Template(number);
  if (!_newObjectAllowance.Take(Now())) throw Malformed("too many new objects");

  IFactoryProvider& factories = _battle.Factories();
  IUIManager& uiManager = _battle.Mine().UiManager();
  // Must enclose the creation, because OnMade() runs inside the factory's calls and ignores the
  // object if this isn't set.
  _isCopyingHost = true;
  if (const auto* const building = prefab.Find<IBuildableWrapper<IBuilding>>()) {
    factories.PrefabFactory().CreateBuilding(*building, uiManager, factories);
  } else if (const auto* const unit = prefab.Find<IBuildableWrapper<IUnit>>()) {
    factories.PrefabFactory().CreateUnit(*unit, uiManager, factories);
  } else {
    const data::ProjectileKey& projectile = _projectiles.at(number - 1);  // numbered from 1, with projectiles first
    factories.PrefabFactory().Create(projectile).GetBelow<ProjectileController>().Initialise(factories);
  }
  _isCopyingHost = false;
}

// Parts that an order doesn't have are sent as 0. For a slot, 0 is also the number of the first
// one, so the receiver must go by the kind of order to know whether the slot counts.
void Mirror::SendOrder(const Order& order) {
  const uint32_t target = order.target ? NumberOf(*order.target) : 0;
  const uint32_t slot = order.slot ? NumberOf(*order.slot) : 0;
  _order.Send(static_cast<uint8_t>(order.kind), target, slot, NumberOf(order.prefab));
}

// Carries out an order for drones, and plays their reply on the device of the player who gave the order.
void Mirror::CarryOutWithReply(const IDroneConsumer* consumer, const std::function<void()>& order) {
  // Without a consumer there are no drones to reply, but the order is still carried out.
  if (!consumer) return order();
  // Read before the order changes it. The consumer is asked again afterwards, so it must still
  // exist then.
  const DroneConsumerState before = consumer->State();
  order();
  _dronesOrdered.Send(SideOfSender(), before, consumer->State());
}

void Mirror::PlayAnswerOfDrones(DroneConsumerState before, DroneConsumerState after) {
  // Null means that this change of state has no reply.
  const PrioritisedSoundKey* const answer = DroneFocusSoundPicker().PickSound(before, after);
  if (answer) _battle.Mine().FactoryProvider().Sound().PrioritisedSoundPlayer().PlaySound(*answer);
}

// Carries out a guest's order. Does nothing if it comes too late and the target is already gone.
void Mirror::CarryOut(uint8_t kind, uint32_t targetNumber, uint32_t slotNumber, uint32_t prefabNumber) {
  const Faction side = SideOfSender();
  // Counted before anything else is examined, so orders that turn out to have no effect use up the
  // allowance, too.
  if (!_orderAllowances[side].all.Take(Now())) throw Malformed("too many orders");
  if (!_battle.Of(side).IsAlive()) return;

  // Compared as a number, because the kind hasn't been checked yet. A construction has no target,
  // so it must branch off before the search for one, which would throw.
  const bool isForSlot = kind == static_cast<uint8_t>(Order::Kind::Construct);
  if (isForSlot) return Construct(side, slotNumber, prefabNumber);
  const NetworkObject* const object = Object().GetStream().Find(targetNumber);  // also finds destroyed objects
  if (!object) throw Malformed("an order for an object that does not exist");
  CarryOutFor(*object, kind, prefabNumber);
}

// An order that doesn't suit the object is ignored: the target may be null, and a cast of null or
// of another type gives null as well. Only an unknown kind ends the match.
void Mirror::CarryOutFor(const NetworkObject& object, uint8_t kind, uint32_t prefabNumber) {
  const Faction side = SideOfSender();
  IPlayerCommands& commands = _battle.CommandsOf(side);
  auto* const target = object.GameObject().FindBelow<ITarget>();
  switch (static_cast<Order::Kind>(kind)) {
    case Order::Kind::Demolish:
      if (auto* const building = dynamic_cast<IBuilding*>(target)) commands.Demolish(*building);
      break;
    case Order::Kind::DroneFocus:
      if (auto* const buildable = dynamic_cast<IBuildable*>(target))
        CarryOutWithReply(buildable->DroneConsumer(), [&] { commands.ToggleDroneFocus(*buildable); });
      break;
    case Order::Kind::RepairFocus:
      if (target) FocusOnRepair(side, *target);
      break;
    case Order::Kind::StartUnit: StartUnit(object, prefabNumber); break;
    case Order::Kind::PauseUnit:
      if (auto* const factory = dynamic_cast<IFactory*>(target)) commands.PauseUnit(*factory);
      break;
    case Order::Kind::ResumeUnit:
      if (auto* const factory = dynamic_cast<IFactory*>(target)) commands.ResumeUnit(*factory);
      break;
    case Order::Kind::ChooseTarget: ChooseTarget(side, target); break;  // null if it's gone
    default: throw Malformed("an unknown kind of order");
  }
}

void Mirror::StartUnit(const NetworkObject& factory, uint32_t prefabNumber) {
  // A number outside the list throws, while a template that is no unit is merely ignored below.
  const auto* const unit = Template(prefabNumber).Find<IBuildableWrapper<IUnit>>();
  auto* const target = dynamic_cast<IFactory*>(factory.GameObject().FindBelow<ITarget>());
  if (!unit || !target) return;
  _battle.CommandsOf(SideOfSender()).StartUnit(*target, *unit);
  factory.Get<FactoryReplicator>().ResendChoice();  // the guest already shows its choice, which may be wrong
}

// Ignores the order if the guest has sent too many of this kind, instead of ending the match.
void Mirror::Construct(Faction side, uint32_t slotNumber, uint32_t prefabNumber) {
  // Construct orders have already been counted in CarryOut(), so they must stay within both
  // allowances.
  if (!_orderAllowances[side].constructions.Take(Now())) return;
  const auto* const building = Template(prefabNumber).Find<IBuildableWrapper<IBuilding>>();
  if (building) _battle.CommandsOf(side).Construct(Slot(side, slotNumber), *building);
}

void Mirror::FocusOnRepair(Faction side, ITarget& target) {
  // Tested before the repair manager is asked for a consumer. The faction is part of the test
  // because the target's number comes from the guest and may name an enemy's object.
  const bool canBeRepaired =
      target.GetFaction() == side && !target.IsDestroyed() && target.RepairCommand().CanExecute();
  if (!canBeRepaired) return;
  CarryOutWithReply(&_battle.Of(side).RepairManager().GetDroneConsumer(target),
                    [&] { _battle.CommandsOf(side).ToggleRepairFocus(target); });
}

void Mirror::ChooseTarget(Faction side, ITarget* target) {
  IPlayerCommands& commands = _battle.CommandsOf(side);
  const bool isChosen = target && commands.ToggleChosenTarget(*target);
  if (isChosen) return;
  // The target is already gone. The guest has dropped its previous target, so the host must drop it, too.
  const RankedTarget* const previous =
      _battle.Of(side).CruiserSpecificFactories().Targets().UserChosenTargetTracker().HighestPriorityTarget();
  // The command toggles, so giving it the target that is already chosen removes the choice. If
  // none was chosen, there is nothing to drop.
  if (previous) commands.ToggleChosenTarget(*previous->Target);
}

}  // namespace warfleet::network
