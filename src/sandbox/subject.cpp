/*
 * Counts events or measures a state of the scene, and logs whether the value reaches a minimum in
 * time. Hits, destructions, completions and reuses arrive through listeners, which are attached to
 * the targets present at the start and to those that cruisers start later. The other kinds are
 * measured from ShowFrame at short intervals, when the scene is also searched for new targets.
 * Both paths raise the same value and end in CheckCount, which logs the success once. If the time
 * runs out first, ShowFrame logs an error and measures no more.
 */
#include "sandbox/subject.h"

#include <fmt/format.h>

#include "battle/buildables/units/unit_factories.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/drawing/particles.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"
#include "sandbox/find_all.h"

namespace warfleet::sandbox {

using namespace battle;

static const RegisterComponents<Subject> registered;

void Subject::AddFields(Fields& fields) {
  fields.Add("sight", sight);
  fields.Add("of", of);
  fields.Add("atLeast", atLeast).Within(0.1, 1e5);
  fields.Add("withinS", withinS).Within(0.1, 20);
  fields.Add("does", action);
}

// Registers the units that exist already before listening for new ones. If one of them is started
// again later, WatchUnit then recognises it as reused.
void Subject::OnStart() {
  for (ITarget* target : FindAll<ITarget>(GetScene())) {
    if (IUnit* const unit = dynamic_cast<IUnit*>(target)) {
      WatchUnit(*unit);
    } else {
      Watch(*target);
    }
  }
  for (ICruiser* cruiser : FindAll<ICruiser>(GetScene())) {
    Listen(cruiser->BuildingStarted(), [this](const BuildingStartedEventArgs& args) { Watch(args.StartedBuilding); });
    Listen(cruiser->UnitMonitor().UnitStarted(),
           [this](const UnitStartedEventArgs& args) { WatchUnit(args.StartedUnit); });
  }
  constexpr float actsAfterS = 1;
  GetScene().Defer(*this, actsAfterS, [this] { action.Run(); });  // presses a button, if the scene needs that
}

// "Boat" also matches "Boat2" and "Boat(Clone)".
bool Subject::MatchesName(const SceneObject& object) const {
  const std::string& name = object.name;
  if (!name.starts_with(of)) return false;
  if (name.size() == of.size()) return true;
  // Reading this character is valid because the name is longer than the prefix here. It keeps
  // "Boat" from matching "Boathouse", where the next character is 'h'.
  const char next = name[of.size()];
  return next == '(' || std::isdigit(static_cast<unsigned char>(next));
}

// Looks up through the parents, so a part of a matching object is included even if its own name is
// different.
bool Subject::IsIncluded(const SceneObject& object) const {
  return of.empty() || MatchesName(object) || (object.Parent() && IsIncluded(*object.Parent()));
}

void Subject::Watch(ITarget& target) {
  // Inclusion is tested first, so _watched holds only included targets. The insertion fails for a
  // known target, which keeps the repeated calls from UpdateCount from attaching a second listener
  // and counting events twice.
  if (!IsIncluded(target.GameObject()) || !_watched.insert(&target).second) return;
  if (sight == Sight::Hits) Listen(target.Damaged(), [this] { Count(); });
  if (sight == Sight::Ends) Listen(target.Destroyed(), [this] { Count(); });
  IBuildable* const buildable = dynamic_cast<IBuildable*>(&target);
  if (sight == Sight::Built && buildable) Listen(buildable->CompletedBuildable(), [this] { Count(); });
}

void Subject::WatchUnit(IUnit& unit) {
  // Must be read before Watch adds the unit below, or every included unit would look reused.
  // Excluded units never get into the set, so Returns needs no name check of its own.
  const bool isKnown = _watched.contains(&unit);
  if (sight == Sight::Returns && isKnown) Count();
  const bool isNewShip = !isKnown && dynamic_cast<IShip*>(&unit);
  if (sight == Sight::Halts && isNewShip && IsIncluded(unit.GameObject())) _ships.push_back({&unit});
  Watch(unit);
}

void Subject::ShowFrame(float deltaTime) {
  constexpr float intervalInS = 0.25f;
  if (_hasHappened || IsOverdue()) return;
  _time += deltaTime;
  _untilNextMeasurement -= deltaTime;
  if (_untilNextMeasurement <= 0) {
    _untilNextMeasurement = intervalInS;
    UpdateCount(intervalInS);
  }
  // Checked after the measurement, so a minimum reached in the last frame still counts as success.
  // The early return above keeps the error from being logged again on later frames.
  const bool hasJustFailed = IsOverdue();
  if (hasJustFailed) log::Error("The scene shows less than it should. " + State());
}

void Subject::UpdateCount(float sinceLastS) {
  for (ITarget* target : FindAll<ITarget>(GetScene())) Watch(*target);  // there may be new ones
  // Keeps the highest value so far: 12 particles followed by 5 remain 12. For the kinds counted by
  // events, Measure returns 0, so their count stays as it is.
  _count = std::max(_count, Measure(sinceLastS));
  CheckCount();
}

std::string Subject::State() const {
  return fmt::format("{}: {:.3g} of {:g} {}{} after {:.1f} s", GetScene().name, _count, atLeast, NameOf(sight),
                     of.empty() ? "" : " of " + of, _time);
}

void Subject::Count() {
  ++_count;
  CheckCount();
}

void Subject::CheckCount() {
  if (_hasHappened || _count < atLeast) return;
  _hasHappened = true;
  log::Message(State());
}

// Measures the values that aren't counted by events.
double Subject::Measure(float sinceLastS) {
  switch (sight) {
    case Sight::Halts: return UpdateAndCountHaltedShips(sinceLastS);
    case Sight::Waits: return CountWaitingFactories();
    case Sight::Metres: return MeasureDistance();
    case Sight::Objects: {
      int count = 0;
      for (const SceneObject* root : GetScene().Roots()) count += CountObjects(*root);
      return count;
    }
    case Sight::Particles: return CountParticles();
    case Sight::Sounds: return CountSounds();
    default: return 0;
  }
}

// Counts ships that have lain still for at least a second after sailing; one that has not yet
// moved doesn't count. With measurements of 0.25 s, the fourth in a row without movement reaches
// the limit. Any movement sets the time back to 0.
int Subject::UpdateAndCountHaltedShips(float sinceLastS) {
  constexpr float minSpeed = 0.05f, minHaltInS = 1;
  int count = 0;
  for (Ship& ship : _ships) {
    const bool isSailing = ship.target->Velocity().Length() > minSpeed;
    if (isSailing) ship.hasSailed = true;
    if (ship.target->IsDestroyed()) ship.hasSailed = false;  // the object may be reused for a new ship
    const bool isHalting = ship.hasSailed && !isSailing;
    ship.haltedForS = isHalting ? ship.haltedForS + sinceLastS : 0;
    if (ship.haltedForS >= minHaltInS) ++count;
  }
  return count;
}

int Subject::CountWaitingFactories() const {
  int count = 0;
  for (const IFactory* factory : FindAll<IFactory>(GetScene())) {
    // A factory waits if it has a unit to build but none under construction. Destroyed factories
    // are left out, as they would otherwise look the same.
    const bool waits = factory->UnitWrapper() && !factory->UnitUnderConstruction() && !factory->IsDestroyed();
    if (waits && IsIncluded(factory->GameObject())) ++count;
  }
  return count;
}

// Measures the straight line from the first position seen, not the path travelled: from (0, 0) to
// (3, 4) is 5. The first sighting sets the start and gives 0, as does a missing object.
float Subject::MeasureDistance() {
  const SceneObject* const object = GetScene().FindObject(of);
  if (!object) return 0;
  const ITarget* const target = object->FindBelow<ITarget>();
  const Vector2 position = target ? target->Position() : object->WorldPosition();
  if (!_startedAt) _startedAt = position;
  return Distance(*_startedAt, position);
}

int Subject::CountObjects(const SceneObject& object) const {
  // An inactive or removed object hides its whole branch, even if objects below it match.
  if (!object.IsActive() || object.IsRemoved()) return 0;
  int count = MatchesName(object) ? 1 : 0;
  for (const SceneObject* child : object.Children()) count += CountObjects(*child);
  return count;
}

int Subject::CountParticles() const {
  int count = 0;
  for (const ParticleSystem* system : FindAll<ParticleSystem>(GetScene())) {
    if (system->IsActiveAndEnabled() && IsIncluded(system->GameObject()))
      count += static_cast<int>(system->Particles().size());
  }
  return count;
}

// Counts only what is playing at this moment, so a sound that starts and ends between two
// measurements is missed.
int Subject::CountSounds() const {
  int count = 0;
  for (const AudioSource* source : FindAll<AudioSource>(GetScene())) {
    if (source->IsPlaying() && IsIncluded(source->GameObject())) ++count;
  }
  return count;
}

}  // namespace warfleet::sandbox
