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
  fields.Add("does", does);
}

void Subject::OnStart() {
  for (ITarget* target : FindAll<ITarget>(GetScene())) {
    if (IUnit* const unit = dynamic_cast<IUnit*>(target))
      WatchUnit(*unit);
    else
      Watch(*target);
  }
  for (ICruiser* cruiser : FindAll<ICruiser>(GetScene())) {
    Listen(cruiser->BuildingStarted(), [this](const BuildingStartedEventArgs& args) { Watch(args.StartedBuilding); });
    Listen(cruiser->UnitMonitor().UnitStarted(),
           [this](const UnitStartedEventArgs& args) { WatchUnit(args.StartedUnit); });
  }
  constexpr float untilPressed = 1;
  GetScene().Defer(*this, untilPressed, [this] { does.Run(); });
}

// "Boat" also matches "Boat2" and "Boat(Clone)".
bool Subject::MatchesName(const SceneObject& object) const {
  const std::string& name = object.name;
  return name.starts_with(of) && (name.size() == of.size() || name[of.size()] == '(' ||
                                  std::isdigit(static_cast<unsigned char>(name[of.size()])));
}

bool Subject::IsIncluded(const SceneObject& object) const {
  return of.empty() || MatchesName(object) || (object.Parent() && IsIncluded(*object.Parent()));
}

void Subject::Watch(ITarget& target) {
  if (!IsIncluded(target.GameObject()) || !_watched.insert(&target).second) return;
  if (sight == Sight::Hits) Listen(target.Damaged(), [this] { Count(1); });
  if (sight == Sight::Ends) Listen(target.Destroyed(), [this] { Count(1); });
  IBuildable* const buildable = dynamic_cast<IBuildable*>(&target);
  if (sight == Sight::Built && buildable) Listen(buildable->CompletedBuildable(), [this] { Count(1); });
}

void Subject::WatchUnit(IUnit& unit) {
  if (sight == Sight::Returns && _watched.contains(&unit)) Count(1);
  if (sight == Sight::Halts && dynamic_cast<IShip*>(&unit) && IsIncluded(unit.GameObject()) &&
      !_watched.contains(&unit))
    _ships.push_back({&unit});
  Watch(unit);
}

void Subject::ShowFrame(float deltaTime) {
  if (_hasHappened || _time >= withinS) return;
  constexpr float interval = 0.25f;
  _time += deltaTime;
  _untilNextMeasurement -= deltaTime;
  if (_untilNextMeasurement <= 0) {
    for (ITarget* target : FindAll<ITarget>(GetScene())) Watch(*target);
    _untilNextMeasurement = interval;
    _count = std::max(_count, Measure(interval));
    Count(0);
  }
  if (!IsOverdue()) return;
  log::Error("The scene shows less than it should. " + State());
}

std::string Subject::State() const {
  return fmt::format("{}: {:.3g} of {:g} {}{} after {:.1f} s", GetScene().name, _count, atLeast, NameOf(sight),
                     of.empty() ? "" : " of " + of, _time);
}

void Subject::Count(float amount) {
  _count += amount;
  if (_hasHappened || _count < atLeast) return;
  _hasHappened = true;
  log::Message(State());
}

// Measures the values that aren't counted by events.
float Subject::Measure(float sinceLastS) {
  Scene& scene = GetScene();
  float seen = 0;
  switch (sight) {
    case Sight::Halts: {
      constexpr float slow = 0.05f, longEnough = 1;
      for (Ship& ship : _ships) {
        const bool isSailing = ship.target->Velocity().Length() > slow;
        ship.hasSailed = !ship.target->IsDestroyed() && (ship.hasSailed || isSailing);
        ship.stoodForS = isSailing || !ship.hasSailed ? 0 : ship.stoodForS + sinceLastS;
        if (ship.stoodForS >= longEnough) ++seen;
      }
      break;
    }
    case Sight::Waits:
      for (const IFactory* factory : FindAll<IFactory>(scene)) {
        const bool waits = factory->UnitWrapper() && !factory->UnitUnderConstruction() && !factory->IsDestroyed() &&
                           IsIncluded(factory->GameObject());
        if (waits) ++seen;
      }
      break;
    case Sight::Metres:
      if (const SceneObject* const object = scene.FindObject(of)) {
        const ITarget* const target = object->FindBelow<ITarget>();
        const Vector2 at = target ? target->Position() : object->WorldPosition();
        if (!_startedAt) _startedAt = at;
        seen = Distance(*_startedAt, at);
      }
      break;
    case Sight::Objects:
      for (const SceneObject* root : scene.Roots()) {
        const std::function<void(const SceneObject&)> count = [&](const SceneObject& object) {
          if (!object.IsActive() || object.IsRemoved()) return;
          if (MatchesName(object)) ++seen;
          for (const SceneObject* child : object.Children()) count(*child);
        };
        count(*root);
      }
      break;
    case Sight::Particles:
      for (const ParticleSystem* particles : FindAll<ParticleSystem>(scene)) {
        if (particles->IsActiveAndEnabled() && IsIncluded(particles->GameObject()))
          seen += static_cast<float>(particles->Particles().size());
      }
      break;
    case Sight::Sounds:
      for (const AudioSource* source : FindAll<AudioSource>(scene)) {
        if (source->IsPlaying() && IsIncluded(source->GameObject())) ++seen;
      }
      break;
    default: break;
  }
  return seen;
}

}  // namespace warfleet::sandbox
