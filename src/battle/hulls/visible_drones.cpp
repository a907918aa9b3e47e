/*
 * Keeps the drones seen around a buildable equal in number to those that its consumer has, and
 * turns drone changes into events and sounds. A DroneFeedback takes drones from a pool or
 * deactivates them, and their Activated and Deactivated events drive the counts in DroneMonitor.
 * The observable flags of such a monitor can in turn trigger the whirr of
 * DroneSoundFeedbackInitialiser. DroneMonitor learns of drones only through DroneCreated, so it
 * must exist before the factory makes the first one. DroneManagerMonitor works apart from this: it
 * watches the drone manager itself, and DroneEventSoundPlayer plays sounds for its events.
 */
#include "battle/hulls/visible_drones.h"

#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "core/deferrers.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/random.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<DroneController, DroneSoundFeedbackInitialiser> registered;

void DroneController::AddFields(Fields& fields) { fields.Add("animation", _animation).Child("."); }

// Two out of three drones work behind the building, so that the player sees it grow. The position decides which, so
// that both devices of a match agree.
static int ChooseDrawingOrder(float x) {
  constexpr int behindBuildings = 14, beforeShips = 22;
  // Rounding to tenths gives a whole number for the remainder. For example, x = 1.2 gives 12,
  // which is divisible by 3, so the order is 22; x = 1.3 gives 13 and the order 14. Negative
  // positions work too, because only a remainder of zero is tested.
  const long xInDm = std::lround(10 * x);
  return xInDm % 3 == 0 ? beforeShips : behindBuildings;
}

void DroneController::Activate(const DroneActivationArgs& args) {
  GameObject().SetWorldPosition(args.Position);
  GameObject().SetActive(true);
  GameObject().order = ChooseDrawingOrder(args.Position.x);
  _faction = args.Faction;
  GameObject().Get<PaintBelow>().paint.look = LookOf(_faction);
  // Drones must not move in unison. This is only visual, so it doesn't use the battle's own random numbers.
  _animation->Play("BuilderDrone", Random::Shared().Uniform());
  // Raised last, because DroneMonitor's handler reads GetFaction(), which must already return the
  // side of this activation.
  _activated.Raise();
}

// Leaves _faction as it is, so that DroneMonitor subtracts the drone from the same side to which
// Activate added it.
void DroneController::Deactivate() {
  GameObject().SetActive(false);
  _deactivated.Raise();
}

DroneController& DroneFactory::CreateItem() {
  DroneController& drone =
      _prefabFactory.Create(data::StaticPrefabKeys::Effects::BuilderDrone).GetBelow<DroneController>();
  drone.GameObject().SetActive(false);
  // Raised before the drone is returned, so that DroneMonitor has subscribed to it before anyone
  // can activate it.
  _droneCreated.Raise({drone});
  return drone;
}

DroneMonitor::DroneMonitor(DroneFactory& droneFactory) {
  // The inner handlers refer to the drone itself and not to the event arguments, which exist only
  // during the call.
  Listen(droneFactory.DroneCreated(), [this](const DroneCreatedEventArgs& args) {
    DroneController& drone = args.Drone;
    Listen(drone.Activated(), [this, &drone] { Count(drone.GetFaction(), 1); });
    Listen(drone.Deactivated(), [this, &drone] { Count(drone.GetFaction(), -1); });
  });
}

void DroneMonitor::Count(Faction faction, int change) {
  const int side = static_cast<int>(faction);
  _numOfActiveDrones[side] += change;
  // The flag follows the count: 0 to 1 sets it to true, 2 to 1 leaves it true, and 1 to 0 sets it
  // to false.
  _hasActiveDrones[side].SetValue(_numOfActiveDrones[side] != 0);
}

// Shows the drones of one consumer at a time. Begin starts a use and DisposeManagedState ends it,
// after which the object waits in the idle list without a consumer or drones.
class DroneFeedback final : public IDroneFeedback {
 public:
  DroneFeedback(Pool<DroneController, DroneActivationArgs>& pool, Faction faction, std::vector<DroneFeedback*>& idle)
      : _pool(pool), _faction(faction), _idle(idle) {}
  void Begin(IDroneConsumer& consumer, Vector2 position, Vector2 size) {
    _consumer = &consumer;
    _position = position;
    _size = size;
    _droneNumChanged = consumer.DroneNumChanged().Subscribe(
        [this](const DroneNumChangedEventArgs& args) { ShowDrones(static_cast<size_t>(args.NewNumOfDrones)); });
    // The subscription reports only later changes, so the present number is shown here. Position
    // and size must be set by now, since FindSpawnPosition reads them.
    ShowDrones(static_cast<size_t>(consumer.NumOfDrones()));
  }
  IDroneConsumer* DroneConsumer() const override { return _consumer; }
  void DisposeManagedState() override {
    // A second call must do nothing. Otherwise the object would be in the idle list twice, and two
    // consumers would be given the same feedback.
    if (!_consumer) return;
    _consumer = nullptr;
    _droneNumChanged.End();
    ShowDrones(0);
    _idle.push_back(this);
  }

 private:
  // Adds or removes drones at the end of the list until it has the given size. Going from 4 to 1
  // removes numbers 3, 2 and 1, so the remaining drones keep their places. The number must not be
  // negative, as the callers' casts would make it huge.
  void ShowDrones(size_t number) {
    while (_drones.size() < number) {
      DroneController* const drone = _pool.GetItem({FindSpawnPosition(), _faction});
      // If the pool has no drone to give, fewer are shown until the next change of the number
      // tries again.
      if (!drone) return;
      _drones.push_back(drone);
    }
    while (_drones.size() > number) {
      DroneController& drone = *_drones.back();
      _drones.pop_back();
      drone.Deactivate();
    }
  }

  // Returns a random point in the area, but not under water. The seed depends only on the position and the drone's
  // number, so that both devices of a match show the drone at the same point.
  Vector2 FindSpawnPosition() const {
    // For example, position (12, 3) gives 12003, and the third drone there gets the seed 12003002.
    // A negative sum wraps around in the unsigned type, which still gives the same seed on both
    // devices.
    const auto place = static_cast<uint64_t>(std::lround(_position.x) * 1000 + std::lround(_position.y));
    Random random(place * 1000 + _drones.size());
    const Bounds area = Bounds::Around(_position, _size);
    const float x = random.Uniform(area.min.x, area.max.x);
    // Both ends are raised to the water line. If only the lower one were, an area wholly under
    // water would give a range whose minimum is above its maximum.
    const float y = random.Uniform(std::max(WaterLine, area.min.y), std::max(WaterLine, area.max.y));
    return {x, y};
  }

  IDroneConsumer* _consumer = nullptr;
  Vector2 _position, _size;
  Pool<DroneController, DroneActivationArgs>& _pool;
  const Faction _faction;
  std::vector<DroneFeedback*>& _idle;
  // Its size is also the number of the next drone, which goes into the seed of that drone's
  // position.
  std::vector<DroneController*> _drones;
  Subscription _droneNumChanged;
};

namespace {

class DummyDroneFeedback final : public IDroneFeedback {
 public:
  IDroneConsumer* DroneConsumer() const override { return nullptr; }
  void DisposeManagedState() override {}
};

}  // namespace

IDroneFeedback& DroneFeedbackFactory::CreateFeedback(IDroneConsumer& consumer, Vector2 position, Vector2 size) {
  // A new feedback goes through the idle list too, so that the lines below serve both cases. The
  // scene makes the object and the list only points to it.
  if (_idle.empty()) _idle.push_back(&_scene.Make<DroneFeedback>(_dronePool, _faction, _idle));
  DroneFeedback& feedback = *_idle.back();
  _idle.pop_back();
  feedback.Begin(consumer, position, size);
  return feedback;
}

IDroneFeedback& DroneFeedbackFactory::CreateDummyFeedback() {
  // The dummy has no state, so all callers can share one.
  static DummyDroneFeedback dummy;
  return dummy;
}

void DroneSoundFeedbackInitialiser::AddFields(Fields& fields) { fields.Add("audioSource", _audioSource).Child("."); }

void DroneSoundFeedbackInitialiser::Initialise(const ObservableValue<bool>& hasActiveDrones, bool isEndHeard) {
  Listen(hasActiveDrones.ValueChanged(), [this, &hasActiveDrones, isEndHeard] {
    // Only notes that a sound is due. Several changes before the next SimulateFrame therefore give
    // one whirr, not several.
    if (isEndHeard || hasActiveDrones.Value()) _isDue = true;
  });
}

void DroneSoundFeedbackInitialiser::SimulateFrame(float) {
  if (!_isDue) return;
  _isDue = false;
  Play();
  _played.Raise();
}

// Called directly, this plays the whirr without raising Played, which SimulateFrame does.
void DroneSoundFeedbackInitialiser::Play() { _audioSource->Play(); }

DroneManagerMonitor::DroneManagerMonitor(IDroneManager& droneManager, Scene& scene)
    : _droneManager(droneManager), _scene(scene), _previousNumOfDrones(droneManager.NumOfDrones()) {
  Listen(droneManager.DroneNumChanged(), [this](const DroneNumChangedEventArgs& args) {
    const bool hasIncreased = args.NewNumOfDrones > _previousNumOfDrones;
    // Updated before the event is raised, so that a handler that causes another change is compared
    // with the new number. Going from 4 to 6 drones raises the event, going from 6 to 4 doesn't.
    _previousNumOfDrones = args.NewNumOfDrones;
    if (hasIncreased) _droneNumIncreased.Raise();
    CheckLater();
  });
  Listen(droneManager.DroneConsumers().CollectionChanged(), [this] { CheckLater(); });
}

void DroneManagerMonitor::CheckLater() {
  constexpr float idleDroneCheckDeferralTimeInS = 0.1f;
  _scene.Defer(*this, idleDroneCheckDeferralTimeInS, [this] { Check(); });
}

void DroneManagerMonitor::Check() {
  const std::vector<IDroneConsumer*>& consumers = _droneManager.DroneConsumers().Items();
  const auto isIdle = [](const IDroneConsumer* consumer) { return consumer->State() == DroneConsumerState::Idle; };
  // Without consumers this is true, so a cruiser that builds nothing counts as having idle drones.
  const bool areIdle = std::all_of(consumers.begin(), consumers.end(), isIdle);
  // Several changes can lead to several checks, but only one that finds a different state raises
  // an event.
  if (areIdle == _areDronesIdle) return;
  _areDronesIdle = areIdle;
  if (areIdle) {
    _idleDronesStarted.Raise();
  } else {
    _idleDronesEnded.Raise();
  }
}

DroneEventSoundPlayer::DroneEventSoundPlayer(const IDroneManagerMonitor& monitor, IPrioritisedSoundPlayer& soundPlayer,
                                             IDebouncer& idleDronesDebouncer) {
  using Drones = data::PrioritisedSoundKeys::Events::Drones;
  Listen(monitor.DroneNumIncreased(), [&soundPlayer] { soundPlayer.PlaySound(Drones::NewDronesReady); });
  Listen(monitor.IdleDronesStarted(), [&soundPlayer, &idleDronesDebouncer] {
    // The idle sound goes through the debouncer, while the sound for new drones is requested at
    // once. The end of idleness has no sound.
    idleDronesDebouncer.Debounce([&soundPlayer] { soundPlayer.PlaySound(Drones::Idle); });
  });
}

}  // namespace warfleet::battle
