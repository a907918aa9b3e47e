/*
 * Carries the state of cruisers, buildings, units, shields, weapons and projectiles from the host
 * to the guest. On the host, events are sent as they happen, while Sample() compares gradual
 * values with what was last sent and passes on larger differences. On the guest, handlers apply
 * what arrives, and Advance() moves values on between messages. Buildables also go through stages
 * on the guest, from idle to activated, started and completed, and a message that doesn't fit the
 * stage ends the match. Replicators of one object depend on each other: shields and factories ask
 * the buildable for its stage, and projectiles name the spawner by its number in the weapons'
 * list.
 */
#include "network/match/replicators.h"

#include "battle/battle.h"
#include "battle/buildables/aircraft/aircraft.h"
#include "battle/buildables/launchers.h"
#include "battle/buildables/shields.h"
#include "battle/buildables/turrets/barrels.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/beams.h"
#include "battle/hulls/i_drones.h"
#include "battle/hulls/slots.h"
#include "battle/hulls/visible_drones.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "network/match/mirror.h"

namespace warfleet::network {

using namespace battle;

TargetReplicator::TargetReplicator(NetworkObject& object, Target& target)
    : NetworkBehaviour(object),
      _target(target),
      _health(*this, IfAlive([this](float health) { _target.ApplyHealth(health); }), target.Health()),
      _destroyed(*this, IfAlive([this] { ApplyDestroyed(); })),
      _hit(*this, IfAlive([this] { _target.ApplyHit(); })) {
  // Only the host listens. The guest's target changes when messages are applied, and those changes
  // must not be sent back.
  if (IsHost()) Listen(target.FactChanged(), [this](const Fact& fact) { Tell(fact); });
}

// Tests for removal and not for destruction, because a destroyed target can still be in the scene:
// a broken shield may come back.
void TargetReplicator::CheckIsAlive() const {
  if (_target.GameObject().IsRemoved()) throw Malformed("a change to an object that has been removed");
}

void TargetReplicator::ApplyDestroyed() { _target.ApplyDestroyed(); }
// Ignores the tolerance of Sample(), for moments when the guest must have the real value.
void TargetReplicator::SendHealth() { _health.SetExactly(_target.Health()); }

// Sends at most five hits a second. Under heavy fire, one message stands for several hits.
void TargetReplicator::SendHit() {
  constexpr double shortestPauseInS = 0.2;
  const double now = Now();
  // A hit within the pause is dropped, not postponed. With hits at 10.0, 10.1 and 10.25 seconds,
  // the first and third are sent. The damage isn't lost, because health travels separately.
  if (now - _lastHit < shortestPauseInS) return;
  _lastHit = now;
  _hit.Send();
}

// Passes on the two facts that concern all targets. Overrides handle their own facts and then call
// this.
void TargetReplicator::Tell(Fact fact) {
  if (fact == Fact::Hit) SendHit();
  if (fact != Fact::Destroyed) return;
  // Goes ahead of the destruction, so that the guest has the final health when the target ends.
  SendHealth();
  _destroyed.Send();
}

// Returns how much the health that the guest sees may differ from the real value.
static float HealthTolerance(const Target& target) {
  constexpr float toleratedShare = 0.01f;  // of the full health
  const bool isCruiser = target.GetTargetType() == TargetType::Cruiser;
  // For a building with a full health of 500, the guest's value may be wrong by 5.
  return isCruiser ? 1 : toleratedShare * target.MaxHealth();  // players see a cruiser's health as a number
}

// Sends the exact health with the first damage, because the health bar and smoke appear then.
void TargetReplicator::Sample() {
  // Changes in both directions count. A target repaired to full health needs the exact value too,
  // because the guest's own extrapolation stops just below it.
  const bool isFull = _target.IsFullHealth();
  const bool isGone = _target.IsDestroyed();  // changes when a shield breaks or comes back
  if (isFull != _isFull || isGone != _isGone) SendHealth();
  _isFull = isFull;
  _isGone = isGone;
  _health.Sample(_target.Health(), HealthTolerance(_target), Now());
}

// Extrapolates the health on the guest, but never to zero or to full health: only the host decides that.
void TargetReplicator::Advance(float deltaTime) {
  const float maxHealth = _target.MaxHealth();
  // With a full health of 1000, the extrapolated value stays between 1 and 999.
  _health.Advance(deltaTime, 0.001f * maxHealth, 0.999f * maxHealth);
}

ShieldReplicator::ShieldReplicator(NetworkObject& object, Shield& shield)
    : TargetReplicator(object, shield),
      _sounded(*this, IfAlive([&shield](ShieldSound sound) { shield.Sound(sound); })) {
  // The host's shield decides when a sound is due, and the guest's shield just repeats it.
  if (IsHost()) Listen(shield.SoundPlayed(), [this](const ShieldSound& sound) { _sounded.Send(sound); });
}

// Replaces the test for removal with a stricter one: a shield can change only once the buildable
// that carries it is completed. An object with shields therefore needs a BuildableReplicator as
// well.
void ShieldReplicator::CheckIsAlive() const {
  Object().Get<BuildableReplicator>().CheckIsAt(BuildableReplicator::Stage::Completed);
}

// An inactive shield sends no health, and Advance() leaves it alone by the same test.
void ShieldReplicator::Sample() {
  if (GetTarget().GameObject().IsActiveInScene()) TargetReplicator::Sample();
}

void ShieldReplicator::Advance(float deltaTime) {
  if (GetTarget().GameObject().IsActiveInScene()) TargetReplicator::Advance(deltaTime);
}

// The order must match that of Take(). A negative number of required drones means that there is no
// consumer.
void Put(Writer& writer, const Work& work) {
  Put(writer, work.numOfDronesRequired);
  Put(writer, work.numOfDrones);
}

// Returns a number of drones that the other device has sent, or throws if no cruiser can have so many.
static int CheckNumOfDrones(int numOfDrones) {
  // The lower limit is -1 and not 0, because that value stands for a missing drone consumer.
  constexpr int maxDrones = 500;
  if (numOfDrones < -1 || numOfDrones > maxDrones) throw Malformed("an impossible number of drones");
  return numOfDrones;
}

void Take(Reader& reader, Work& work) {
  Take(reader, work.numOfDronesRequired);
  Take(reader, work.numOfDrones);
  // Checked while decoding, so handlers that receive a Work needn't test its range again.
  CheckNumOfDrones(work.numOfDronesRequired);
  CheckNumOfDrones(work.numOfDrones);
}

BuildableReplicator::BuildableReplicator(NetworkObject& object, Buildable& buildable)
    : TargetReplicator(object, buildable),
      _buildable(buildable),
      _state(*this, IfAlive([this](BuildableState state) { _buildable.ApplyBuildableState(state); })),
      _progress(*this, IfAlive([this](float progress) { _buildable.ApplyProgress(progress); }), 0),
      _work(*this, IfAlive([this](const Work& work) { ApplyWork(work); })),
      _started(*this, [this] { ApplyStarted(); }),  // ApplyStarted() and ApplyCompleted() check the stage
      _completed(*this, [this] { ApplyCompleted(); }) {
  // The base class already listens for facts. What follows are the events that don't arrive as
  // facts.
  if (!IsHost()) return;
  Listen(buildable.DroneNumChanged(), [this] { SendWork(); });
  Listen(buildable.StartedConstruction(), [this] {
    SendHealth();  // construction begins with the lowest health
    _started.Send();
  });
}

// Later stages pass as well: a completed buildable is also at Started. This relies on the order of
// the enumerators.
void BuildableReplicator::CheckIsAt(Stage least) const {
  if (_stage < least) throw Malformed("a change that is only possible at a later stage");
}

// Allows exactly one step forwards, so a repeated or skipped message throws. If the completion
// arrives at Activated, for example, the start is missing. Only handlers of received messages call
// this, so the stage has no meaning on the host.
void BuildableReplicator::Enter(Stage stage) {
  if (static_cast<int>(stage) != static_cast<int>(_stage) + 1) throw Malformed("a stage in the wrong order");
  _stage = stage;
}

// Ends the life first, so that the stage no longer counts as running when the target itself is
// destroyed.
void BuildableReplicator::ApplyDestroyed() {
  EndLife();
  TargetReplicator::ApplyDestroyed();
}

void BuildableReplicator::SendWork() {
  const IDroneConsumer* const consumer = _buildable.DroneConsumer();
  // Without a consumer, a default Work is sent, and the guest then removes its own.
  _work.Set(consumer ? Work{consumer->NumOfDronesRequired(), consumer->NumOfDrones()} : Work{});
}

void BuildableReplicator::Tell(Fact fact) {
  switch (fact) {
    case Fact::Activated: _state.SetKnown(BuildableState::NotStarted); break;  // not sent: the guest sets it, too
    case Fact::BuildableState: SendState(); break;
    case Fact::DroneConsumer: SendWork(); break;
    case Fact::Completed:
      // Progress and health go ahead of the completion, so that the guest finishes with exact
      // values. Once it is at Completed, it no longer advances the progress.
      _progress.SetExactly(1);
      SendHealth();
      _completed.Send();
      break;
    default: break;
  }
  TargetReplicator::Tell(fact);
}

void BuildableReplicator::SendState() {
  const BuildableState state = _buildable.GetBuildableState();
  // The guest enters this state by itself on activation, and Tell() has already noted it as known.
  if (state == BuildableState::NotStarted) return;
  _progress.SetExactly(_buildable.BuildProgress());  // progress is no longer sampled once construction pauses
  _state.Set(state);
}

void BuildableReplicator::Sample() {
  TargetReplicator::Sample();
  // One hundredth of the whole construction.
  constexpr float tolerance = 0.01f;
  if (_buildable.GetBuildableState() == BuildableState::InProgress)
    _progress.Sample(_buildable.BuildProgress(), tolerance, Now());
}

// An idle buildable has no life on the guest yet, so there is nothing to extrapolate. The progress
// needs both tests: the stage tells that construction has begun, and the state that it isn't
// paused. Progress may reach 1 here, but the buildable isn't completed until the host says so.
void BuildableReplicator::Advance(float deltaTime) {
  if (_stage == Stage::Idle) return;
  TargetReplicator::Advance(deltaTime);
  if (_stage == Stage::Started && _buildable.GetBuildableState() == BuildableState::InProgress)
    _progress.Advance(deltaTime, 0, 1);
}

// Enter() comes first here and in ApplyCompleted(), so a message in the wrong order throws before
// the buildable has changed.
void BuildableReplicator::ApplyStarted() {
  Enter(Stage::Started);
  _buildable.ApplyConstruction();
}

void BuildableReplicator::ApplyCompleted() {
  Enter(Stage::Completed);
  _buildable.ApplyCompleted();
}

// Makes, replaces or removes the consumer to suit the host's. If the guest has none and 4 drones
// are required, -1 differs from 4 and a consumer for 4 is applied. A later -1 removes it again.
void BuildableReplicator::ApplyWork(const Work& work) {
  const IDroneConsumer* const consumer = _buildable.DroneConsumer();
  const int numOfDronesRequired = consumer ? consumer->NumOfDronesRequired() : -1;
  // If only the number of assigned drones has changed, the present consumer stays. Two missing
  // consumers also count as equal, at -1.
  if (numOfDronesRequired == work.numOfDronesRequired) return;
  _buildable.ApplyDroneConsumer(work.numOfDronesRequired < 0 ? std::nullopt : std::optional(work.numOfDronesRequired));
}

BuildingReplicator::BuildingReplicator(NetworkObject& object, Building& building, Mirror& mirror)
    : BuildableReplicator(object, building),
      _building(building),
      _mirror(mirror),
      _placed(*this, [this](Faction side, uint32_t slot, int variantIndex) { ApplyPlaced(side, slot, variantIndex); }),
      _numOfRepairDrones(*this, IfAlive([this](int numOfDrones) { ApplyNumOfRepairDrones(numOfDrones); })) {}

// Doesn't end an earlier life first, as units do, so a second placement during the same life
// throws. An invalid slot number throws in Slot().
void BuildingReplicator::ApplyPlaced(Faction side, uint32_t slot, int variantIndex) {
  Enter(Stage::Activated);
  _mirror.GetBattle().Of(side).ApplyBuildingPlaced(_building, _mirror.Slot(side, slot), variantIndex);
}

void BuildingReplicator::ApplyNumOfRepairDrones(int numOfDrones) {
  // Without a consumer, the message came too late, for a building that can no longer be repaired,
  // and is ignored.
  if (IDroneConsumer* const repair = Repair()) repair->SetNumOfDrones(CheckNumOfDrones(numOfDrones));
}

// The placement is sent before the base class handles the fact, because the guest accepts later
// steps only after it.
void BuildingReplicator::Tell(Fact fact) {
  if (fact == Fact::Activated)
    _placed.Send(_building.GetFaction(), Mirror::NumberOf(_building.ParentSlot()), _building.VariantIndex());
  BuildableReplicator::Tell(fact);
}

// Used on both devices. The parent cruiser is asked only once the building is known to be
// completed and not destroyed, and the repair manager only if all three conditions hold.
IDroneConsumer* BuildingReplicator::Repair() const {
  const bool canBeRepaired = _building.GetBuildableState() == BuildableState::Completed && !_building.IsDestroyed() &&
                             _building.ParentCruiser().IsAlive();
  return canBeRepaired ? &_building.ParentCruiser().RepairManager().GetDroneConsumer(_building) : nullptr;
}

void BuildingReplicator::Sample() {
  if (_building.IsDestroyed()) return;
  BuildableReplicator::Sample();
  // Compared at each sample instead of being sent by an event. While there is no repair consumer,
  // the last number stands.
  if (const IDroneConsumer* const repair = Repair()) _numOfRepairDrones.Set(repair->NumOfDrones());
}

// Runs in place of the base version when the start arrives. The cruiser is told last, when
// construction has already been applied to the building.
void BuildingReplicator::ApplyStarted() {
  BuildableReplicator::ApplyStarted();
  dynamic_cast<Cruiser&>(_building.ParentCruiser()).ApplyBuildingStarted(_building, _building.ParentSlot());
}

// Also sets the number of drones. Only buildings do this, because units share the drones of their factory.
void BuildingReplicator::ApplyWork(const Work& work) {
  // Must come first, because it may replace the consumer that receives its number of drones at the
  // end.
  BuildableReplicator::ApplyWork(work);
  // If the factory's unit is paused, its new drones must pause, too.
  if (auto* const factory = dynamic_cast<IFactory*>(&_building))
    factory->ApplyIsUnitPaused(factory->IsUnitPaused().Value());
  if (IDroneConsumer* const consumer = _building.DroneConsumer()) consumer->SetNumOfDrones(work.numOfDrones);
}

FactoryReplicator::FactoryReplicator(NetworkObject& object, IFactory& factory, Mirror& mirror)
    : NetworkBehaviour(object),
      _factory(factory),
      _mirror(mirror),
      _unit(*this, [this](uint32_t number) { ApplyChosenUnit(number); }),
      _isPaused(*this, [this](bool isPaused) { _factory.ApplyIsUnitPaused(isPaused); }),
      _unitUnderConstruction(*this, [this](uint32_t number) { ApplyUnitUnderConstruction(number); }) {
  if (!IsHost()) return;
  // The unit is dereferenced here, so this fact must be raised while the factory has one.
  Listen(factory.FactChanged(), [this](const Fact& fact) {  // Sample() sends _unit and _isPaused
    if (fact == Fact::UnitUnderConstruction)
      _unitUnderConstruction.Send(Mirror::NumberOf(*_factory.UnitUnderConstruction()));
  });
}

// Applies the choice even if the guest already shows it, because this resets the count of units lost under fire. That
// count must not include the previous, unfinished unit, which has only just been removed.
void FactoryReplicator::ApplyChosenUnit(uint32_t number) {
  // 0 means that no unit is chosen. It must be handled before Template(), which would throw.
  const auto* const chosen = number == 0 ? nullptr : &_mirror.Template(number).Get<IBuildableWrapper<IUnit>>();
  _factory.ApplyChosenUnit(chosen);
}

// Links two objects that were announced separately, so both must have come far enough. The factory
// must be completed, and the unit activated, because activation is what gives it its cruiser.
void FactoryReplicator::ApplyUnitUnderConstruction(uint32_t number) {
  const NetworkObject* const unit = Object().GetStream().Find(number);
  if (!unit) throw Malformed("a unit that does not exist");
  Object().Get<BuildingReplicator>().CheckIsAt(BuildableReplicator::Stage::Completed);
  unit->Get<UnitReplicator>().CheckIsAt(BuildableReplicator::Stage::Activated);
  _factory.ApplyUnitUnderConstruction(unit->GameObject().GetBelow<Unit>());
}

// Pretends that the guest was last told a number that no template has. The next Sample() then
// finds a difference and sends the choice, even if it hasn't changed.
void FactoryReplicator::ResendChoice() {
  constexpr uint32_t unknown = ~0u;
  _unit.SetKnown(unknown);
}

void FactoryReplicator::Sample() {
  const IBuildableWrapper<IUnit>* const unit = _factory.UnitWrapper();
  // Without a chosen unit, null is looked up, which gives 0.
  _unit.Set(_mirror.NumberOf(unit ? &unit->GameObject() : nullptr));
  _isPaused.Set(_factory.IsUnitPaused().Value());
}

// The cast is made once here. For ships _aircraft stays null, which GetAircraft() uses to reject
// messages meant for aircraft.
UnitReplicator::UnitReplicator(NetworkObject& object, Unit& unit, Mirror& mirror)
    : BuildableReplicator(object, unit),
      _unit(unit),
      _aircraft(dynamic_cast<AircraftController*>(&unit)),
      _mirror(mirror),
      _place(*this, unit.GameObject(), unit.GameObject().Get<Rigidbody>(),
             [this](bool isMirrored) { _unit.SetFacingDirection(isMirrored ? Direction::Left : Direction::Right); }),
      _activated(*this, [this](Faction side, int variantIndex) { ApplyActivated(side, variantIndex); }),
      _removed(*this, IfAlive([this] { ApplyRemoved(); })),
      _ramming(*this, IfAt(Stage::Started, [this](Faction side) { GetAircraft().ApplyRamming(side); })),
      _rammed(*this, [this] { GetAircraft().ApplyRamExplosion(); }),
      _unfolding(*this, IfAt(Stage::Started, [this] { _unit.ApplyUnfolding(); })),
      _topSpeed(*this, [this](float speed) { GetAircraft().ApplyTopSpeed(speed); }) {
  if (!IsHost()) return;
  // A unit can leave the scene without being destroyed. If it was destroyed, Tell() has already
  // sent that, and a removal as well would reach a life that has ended.
  Listen(unit.Deactivated(), [this] {
    if (!_unit.IsDestroyed()) _removed.Send();
  });
}

void UnitReplicator::ApplyActivated(Faction side, int variantIndex) {
  // Units are reused, so this may follow an earlier life. Ending that one makes the step to
  // Activated valid again.
  EndLife();
  Enter(Stage::Activated);
  _place.MarkUnknown();
  // The wreck of the last life may still be visible, and it uses the same object as the new unit.
  _unit.RemoveWreck();
  Cruiser& cruiser = _mirror.GetBattle().Of(side);
  Cruiser& enemy = _mirror.GetBattle().Of(Opposite(side));
  _unit.Activate({cruiser, enemy, cruiser.CruiserSpecificFactories(), variantIndex});
}

// The counterpart of destruction for a unit that simply goes: no wreck, and no last position to
// reach.
void UnitReplicator::ApplyRemoved() {
  EndLife();
  _unit.RemoveFromScene();
}

// The handlers for aircraft reach the unit through here, so a message for a ship ends the match
// instead of using a null pointer.
AircraftController& UnitReplicator::GetAircraft() const {
  if (!_aircraft) throw Malformed("a change for aircraft, sent for another unit");
  return *_aircraft;
}

// Handles the unit's own facts first and the base class last. The activation or the final place is
// therefore sent before anything that the base class sends for the same fact.
void UnitReplicator::Tell(Fact fact) {
  switch (fact) {
    case Fact::Activated:
      _place.MarkUnknown();  // so that the next sample is sent in any case
      _activated.Send(_unit.GetFaction(), _unit.VariantIndex());
      break;
    case Fact::Place: _place.MarkUnknown(); break;
    case Fact::Destroyed:  // the wreck must start falling at the exact position
      _place.MarkUnknown();
      // Sample() skips destroyed units, so the last place must be sent from here.
      _place.Sample(_unit.Velocity());
      break;
    case Fact::DroneConsumer: _place.Sample(_unit.Velocity()); break;  // builders gather around the unit
    case Fact::Ramming: _ramming.Send(_unit.GetFaction()); break;
    case Fact::Rammed: _rammed.Send(); break;
    case Fact::Unfolding: _unfolding.Send(); break;
    default: break;
  }
  BuildableReplicator::Tell(fact);
}

void UnitReplicator::ApplyDestroyed() {
  // Comes before the destruction, because Advance() no longer moves a unit that is destroyed.
  _place.CatchUp();
  BuildableReplicator::ApplyDestroyed();
}

// Sample() and Advance() share this test, so that the place of a unit that waits for reuse, or of
// a wreck, is neither sent nor extrapolated.
static bool IsInPlay(const Unit& unit) { return unit.GameObject().IsActiveInScene() && !unit.IsDestroyed(); }

void UnitReplicator::Sample() {
  if (!IsInPlay(_unit)) return;
  BuildableReplicator::Sample();
  _place.Sample(_unit.Velocity());
  // Must not be sent for other units, because the guest would throw in GetAircraft().
  if (_aircraft) _topSpeed.Set(_aircraft->VelocityInMPerS());
}

void UnitReplicator::Advance(float deltaTime) {
  if (!IsInPlay(_unit)) return;
  BuildableReplicator::Advance(deltaTime);
  _place.Advance(deltaTime);
}

// The numbers in the messages come from the other device, so the handlers look them up with at(),
// which throws if a number is too high.
WeaponsReplicator::WeaponsReplicator(NetworkObject& object)
    : NetworkBehaviour(object),
      _turned(*this, [this](uint8_t number, uint8_t turn) { _barrels.at(number).turnInSteps = turn; }),
      _laserMoved(*this, [this](uint8_t number, Vector2 end) { ApplyLaser(_lasers.at(number), end); }),
      _laserStopped(*this, [this](uint8_t number) { ApplyLaserStopped(_lasers.at(number)); }),
      _bolt(*this, [this](uint8_t number, Vector2 end) { _lightnings.at(number)->ShowBolt(end); }) {
  // Both devices find the same parts in the same order, so messages name them by their place in these lists.
  const SceneObject& root = object.GameObject();
  _spawners = root.FindAllBelow<ProjectileSpawner>();
  // Each barrel starts with its present turn as the known one, so nothing is sent until it has
  // moved.
  for (BarrelController* barrel : root.FindAllBelow<BarrelController>())
    _barrels.push_back({barrel, TurnStepOf(barrel->GameObject().turn)});
  for (LaserEmitter* laser : root.FindAllBelow<LaserEmitter>()) _lasers.push_back({laser});
  _lightnings = root.FindAllBelow<LightningEmitter>();
  if (IsHost()) ListenToBeams();
}

// Lasers are also sampled regularly, but a beam could start and stop between two samples, so both
// moments are reported at once. The handlers keep an index, which stays valid because the lists
// are filled only in the constructor.
void WeaponsReplicator::ListenToBeams() {
  for (size_t i = 0; i < _lasers.size(); ++i)
    Listen(_lasers[i].emitter->IsLaserFiring().ValueChanged(), [this, i] { SampleLaser(i); });
  for (size_t i = 0; i < _lightnings.size(); ++i)
    Listen(_lightnings[i]->Struck(), [this, i](const Vector2& end) { _bolt.Send(static_cast<uint8_t>(i), end); });
}

// Stores the state even if the object is inactive. While the laser is firing, Advance() keeps
// showing it from these values.
void WeaponsReplicator::ApplyLaser(Laser& laser, Vector2 end) {
  laser.isFiring = true;
  laser.end = end;
  // Shown at once, because the beam may end before the next frame.
  if (Object().GameObject().IsActiveInScene()) laser.emitter->ShowLaser(end);
}

void WeaponsReplicator::ApplyLaserStopped(Laser& laser) {
  // Without this, Advance() would show the beam again in the next frame.
  laser.isFiring = false;
  laser.emitter->StopLaser();
}

// An object that has beams but neither a spawner nor a barrel gets no replicator. The answer must
// be the same on both devices, because it decides which replicators Join() adds.
bool WeaponsReplicator::IsNeededBy(const SceneObject& object) {
  return object.FindBelow<ProjectileSpawner>() || object.FindBelow<BarrelController>();
}

// The spawner must belong to this object. Otherwise the result is the size of the list, which
// isn't a valid number.
size_t WeaponsReplicator::NumberOf(const ProjectileSpawner& spawner) const {
  return std::find(_spawners.begin(), _spawners.end(), &spawner) - _spawners.begin();
}

ProjectileSpawner& WeaponsReplicator::Spawner(size_t number) const { return *_spawners.at(number); }

void WeaponsReplicator::Sample() {
  if (!Object().GameObject().IsActiveInScene()) return;
  constexpr int toleranceInSteps = 2;
  for (size_t i = 0; i < _barrels.size(); ++i) {
    Barrel& barrel = _barrels[i];
    const uint8_t turn = TurnStepOf(barrel.controller->GameObject().turn);
    const auto difference = static_cast<int8_t>(turn - barrel.turnInSteps);  // wraps: 255 and 0 are neighbours
    // Compares with the turn that was last sent, not last sampled, so slow turning adds up until
    // it counts. From 255 to 0 the difference is 1, and nothing is sent. From 254 to 1 it is 3,
    // and the turn is sent.
    if (std::abs(difference) < toleranceInSteps) continue;
    barrel.turnInSteps = turn;
    _turned.Send(static_cast<uint8_t>(i), turn);
  }
  for (size_t i = 0; i < _lasers.size(); ++i) SampleLaser(i);
}

// Called by Sample() and by the event for starting and stopping. Both may report the same change,
// but the stored state makes sure that it is sent once.
void WeaponsReplicator::SampleLaser(size_t number) {
  constexpr float toleranceInM = 0.15f;
  Laser& laser = _lasers[number];
  const bool wasFiring = laser.isFiring;
  laser.isFiring = laser.emitter->IsLaserFiring().Value();
  if (!laser.isFiring) {
    // Sent just at the change from firing to not firing. A laser that is idle sends nothing.
    if (wasFiring) _laserStopped.Send(static_cast<uint8_t>(number));
    return;
  }
  const Vector2 end = laser.emitter->End();
  // Measured from the end that was last sent, so a slow drift is also sent once it exceeds the
  // tolerance.
  const bool hasMoved = Distance(laser.end, end) > toleranceInM;
  // A new beam is sent in any case, because the stored end still belongs to the previous one.
  if (!wasFiring || hasMoved) {
    laser.end = end;
    _laserMoved.Send(static_cast<uint8_t>(number), end);
  }
}

// Turns the barrel smoothly towards the last turn received. At 0.016 seconds a frame, it covers a
// fifth of the remaining difference each time.
void WeaponsReplicator::Barrel::FollowHost(float deltaTime) const {
  constexpr float timeConstantInS = 0.08f;  // after this time, about a third of the difference is left
  constexpr float oneStepInDegrees = 1.0f / TurnStepsPerDegree;
  SceneObject& object = controller->GameObject();
  const float hostsTurnInDegrees = turnInSteps / TurnStepsPerDegree;
  // Takes the shorter way round. From 10 to 350 degrees the difference is 340, which becomes -20.
  const float degreesLeft = std::remainder(hostsTurnInDegrees - object.turn, 360.0f);
  // The received turn is rounded to steps, so getting closer than one step gains nothing. The
  // limit of 1 below keeps a long frame from turning the barrel too far.
  if (std::abs(degreesLeft) > oneStepInDegrees)
    object.turn = WrapAngle(object.turn + degreesLeft * std::min(1.0f, deltaTime / timeConstantInS));
}

void WeaponsReplicator::Advance(float deltaTime) {
  if (!Object().GameObject().IsActiveInScene()) return;
  // Barrels come before lasers, because Aim() then corrects the barrel of a firing laser, so that
  // it points exactly along the beam.
  for (const Barrel& barrel : _barrels) barrel.FollowHost(deltaTime);
  for (const Laser& laser : _lasers) {
    if (!laser.isFiring) continue;
    laser.Aim();
    laser.emitter->ShowLaser(laser.end);
  }
}

void WeaponsReplicator::Laser::Aim() const {
  const BarrelController* const barrel = emitter->GameObject().FindAbove<BarrelController>();
  // An emitter without a barrel above it can't be turned, but its beam is still shown.
  if (!barrel) return;
  SceneObject& object = barrel->GameObject();
  const float wantedAngle = AngleOf(end - emitter->GameObject().WorldPosition());
  // Measured at the emitter and applied to the barrel, which carries the emitter along. On a
  // mirrored object a positive turn goes the other way, so the sign changes below.
  const float degreesLeft = std::remainder(wantedAngle - AngleOf(emitter->GameObject().Right()), 360.0f);
  object.turn = WrapAngle(object.turn + (object.IsMirrored() ? -degreesLeft : degreesLeft));
}

// The highest value of the byte that is sent, so real spawners must have numbers below it.
constexpr uint8_t NoSpawner = 255;  // for nukes, which start from a silo

ProjectileReplicator::ProjectileReplicator(NetworkObject& object, ProjectileController& projectile)
    : NetworkBehaviour(object),
      _projectile(projectile),
      _place(*this, projectile.GameObject(), projectile.GameObject().Get<Rigidbody>()),
      _launched(*this, [this](uint32_t parent, uint8_t spawner, Vector2 at,
                              Vector2 velocity) { ApplyLaunch(parent, spawner, at, velocity); }),
      _ended(*this, [this](FlightEnd reason, Vector2 at) { ApplyEnded(reason, at); }),
      _leftSilo(*this, [this] { ProjectileAsNuke().ShowLaunch(); }) {
  // The guest only applies launches and ends. Its own projectile raises the same events, which
  // must not be sent back.
  if (!IsHost()) return;
  if (const auto* const nuke = dynamic_cast<const NukeController*>(&projectile))
    Listen(nuke->Left(), [this] { _leftSilo.Send(); });
  Listen(projectile.Launched(), [this] { SendLaunch(); });
  Listen(projectile.FlightEnded(),
         [this](const FlightEnd& reason) { _ended.Send(reason, _projectile.GameObject().WorldPosition()); });
}

// Moves the projectile to where its flight ended on the host. It has flown on here until this message arrived.
void ProjectileReplicator::ApplyEnded(FlightEnd reason, Vector2 at) {
  // If the projectile is no longer flying here, it stays where it is, but the end is applied all
  // the same.
  if (_projectile.IsFlying()) _projectile.GameObject().SetWorldPosition(at);
  _projectile.ApplyFlightEnded(reason);
}

// Used for both messages that concern nukes, so that neither is applied to another kind of
// projectile.
NukeController& ProjectileReplicator::ProjectileAsNuke() const {
  auto* const nuke = dynamic_cast<NukeController*>(&_projectile);
  if (!nuke) throw Malformed("a missile launch for another projectile");
  return *nuke;
}

void ProjectileReplicator::SendLaunch() {
  const ProjectileActivationArgs& args = _projectile.Args();
  const uint32_t parentNumber = Mirror::NumberOf(*args.Parent);
  uint8_t spawnerNumber = NoSpawner;
  // Without a spawner, the number keeps the value that tells the guest to launch from a silo.
  if (args.Spawner) {
    // The parent is dereferenced unchecked, so an object that shoots must have been registered by
    // then.
    const NetworkObject& parent = *Object().GetStream().Find(parentNumber);
    spawnerNumber = static_cast<uint8_t>(parent.Get<WeaponsReplicator>().NumberOf(*args.Spawner));
  }
  _launched.Send(parentNumber, spawnerNumber, args.Position, args.InitialVelocityInMPerS);
  // The guest begins with the same velocity in ApplyLaunch(), so both devices track the flight
  // from the same start.
  _place.Begin(args.InitialVelocityInMPerS);
}

// The silo only has to be under construction, because it launches its nuke just before it counts as completed.
void ProjectileReplicator::ApplyLaunchFromSilo(const NetworkObject& silo) {
  silo.Get<BuildingReplicator>().CheckIsAt(BuildableReplicator::Stage::Started);
  // Checked before the silo is touched, so a launch with the wrong projectile changes nothing
  // there.
  NukeController& nuke = ProjectileAsNuke();
  silo.GameObject().GetBelow<NukeLauncherController>().ApplyNuke(nuke);
}

// Takes one of two ways, depending on the spawner's number. A nuke gets its start from the silo
// and ignores the position sent, while other projectiles are shot by the spawner from that
// position.
void ProjectileReplicator::ApplyLaunch(uint32_t parentNumber, uint8_t spawnerNumber, Vector2 at, Vector2 velocity) {
  const NetworkObject* const parent = Object().GetStream().Find(parentNumber);
  if (!parent) throw Malformed("a shot from an object that does not exist");
  _projectile.EndLife();  // it is reused, and the trail of its last flight may still be visible
  const bool isNuke = spawnerNumber == NoSpawner;
  if (isNuke) {
    ApplyLaunchFromSilo(*parent);
  } else {
    ProjectileSpawner& spawner = parent->Get<WeaponsReplicator>().Spawner(spawnerNumber);
    spawner.ApplyShot(_projectile, at, velocity);
    // Lets the barrel show the shot as well. A spawner needn't have one.
    if (BarrelController* const barrel = spawner.GameObject().FindAbove<BarrelController>()) barrel->ShowShot();
  }
  // Comes last, when the projectile has already been launched.
  _place.Begin(velocity);
}

void ProjectileReplicator::Sample() {
  // Between flights the projectile waits for reuse, and its place means nothing. Advance() makes
  // the same test.
  if (_projectile.IsFlying()) _place.Sample(_projectile.GameObject().Get<Rigidbody>().velocity);
}

void ProjectileReplicator::Advance(float deltaTime) {
  if (_projectile.IsFlying()) _place.Advance(deltaTime);
}

CruiserReplicator::CruiserReplicator(NetworkObject& object, Cruiser& cruiser)
    : TargetReplicator(object, cruiser),
      _cruiser(cruiser),
      _numOfDrones(*this, [this](int number) { _cruiser.DroneManager().SetNumOfDrones(CheckNumOfDrones(number)); }),
      _dronesHeard(*this, [this] { _cruiser.GameObject().GetBelow<DroneSoundFeedbackInitialiser>().Play(); }),
      _numOfRepairDrones(*this, [this](int number) { ApplyNumOfRepairDrones(number); }) {
  // The guest's drone manager changes when these messages are applied, so the guest must not
  // listen to it.
  if (!IsHost()) return;
  // Sent at once instead of being sampled, so that both devices announce new drones before the drone bay that provides
  // them.
  Listen(cruiser.DroneManager().DroneNumChanged(),
         [this](const DroneNumChangedEventArgs& args) { _numOfDrones.Send(args.NewNumOfDrones); });
  Listen(cruiser.GameObject().GetBelow<DroneSoundFeedbackInitialiser>().Played(), [this] { _dronesHeard.Send(); });
}

void CruiserReplicator::ApplyNumOfRepairDrones(int number) {
  // A number that arrives after the cruiser's end is ignored, because there is nothing left to
  // repair.
  if (_cruiser.IsAlive()) _cruiser.RepairManager().GetDroneConsumer(_cruiser).SetNumOfDrones(CheckNumOfDrones(number));
}

void CruiserReplicator::Sample() {
  // The last health and the destruction are sent by Tell(), so nothing more is needed from here
  // once the cruiser is gone.
  if (!_cruiser.IsAlive()) return;
  TargetReplicator::Sample();
  _numOfRepairDrones.Set(_cruiser.RepairManager().GetDroneConsumer(_cruiser).NumOfDrones());
}

}  // namespace warfleet::network
