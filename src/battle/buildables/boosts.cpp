/*
 * Carries multipliers from their sources to what they speed up. A group attaches its own consumer
 * to the providers in the lists it watches. The consumer multiplies their values and, if the
 * product changed, raises an event, on which the group passes the product to its boostables and
 * then raises its own event. Links between providers and consumers are made and cut through the
 * provider, which updates both sides.
 */
#include "battle/buildables/boosts.h"

#include "engine/objects/scene.h"

namespace warfleet::battle {

// None, like a value without a case, ends up at the dummy list, so callers needn't check for it.
BoostProviders& GlobalBoostProviders::Of(Boost boost) {
  switch (boost) {
    case Boost::None: break;
    case Boost::DefenseFireRate: return DefenseFireRateBoostProviders;
    case Boost::OffenseFireRate: return OffenseFireRateBoostProviders;
    case Boost::RocketBuildingsFireRate: return RocketBuildingsFireRateBoostProviders;
    case Boost::ShieldRechargeRate: return ShieldRechargeRateBoostProviders;
    case Boost::Defensives: return BuildingBuildRate.DefensivesProviders;
    case Boost::Offensives: return BuildingBuildRate.OffensivesProviders;
    case Boost::Tacticals: return BuildingBuildRate.TacticalsProviders;
    case Boost::Shields: return BuildingBuildRate.ShieldsProviders;
    case Boost::Ultras: return BuildingBuildRate.UltrasProviders;
    case Boost::AirFactories: return BuildingBuildRate.AirFactoryProviders;
    case Boost::NavalFactories: return BuildingBuildRate.NavalFactoryProviders;
    case Boost::RocketBuildings: return BuildingBuildRate.RocketBuildingsProviders;
    case Boost::DroneBuildings: return BuildingBuildRate.DroneBuildingsProviders;
    case Boost::AllBuildings: return BuildingBuildRate.AllBuildingsProviders;
    case Boost::TacticalUltras: return BuildingBuildRate.TacticalUltrasProviders;
    case Boost::Aircraft: return UnitBuildRate.AircraftProviders;
    case Boost::Ships: return UnitBuildRate.ShipProviders;
  }
  return DummyBoostProviders;
}

// Erases only the first match, so an entry that was added twice stays in the list once.
template <class T>
static bool EraseOne(std::vector<T*>& list, const T* wanted) {
  const auto found = std::find(list.begin(), list.end(), wanted);
  if (found == list.end()) return false;
  list.erase(found);
  return true;
}

void BoostProvider::AddBoostConsumer(IBoostConsumer& consumer) {
  _boostConsumers.push_back(&consumer);
  consumer.AddBoostProvider(*this);
}

void BoostProvider::RemoveBoostConsumer(IBoostConsumer& consumer) {
  EraseOne(_boostConsumers, &consumer);
  consumer.RemoveBoostProvider(*this);
}

void BoostConsumer::AddBoostProvider(IBoostProvider& provider) {
  _boostProviders.push_back(&provider);
  Update();
}

void BoostConsumer::RemoveBoostProvider(IBoostProvider& provider) {
  EraseOne(_boostProviders, &provider);
  Update();
}

// Recalculates the whole product instead of dividing a provider out, so an empty list gives
// exactly 1. With 1.5 and 2 the boost is 3; removing 2 makes it 1.5.
void BoostConsumer::Update() {
  float boost = 1;
  for (const IBoostProvider* provider : _boostProviders) boost *= provider->BoostMultiplier();
  if (boost == _cumulativeBoost) return;
  _cumulativeBoost = boost;
  _boostChanged.Raise();
}

BoostableGroup::BoostableGroup(IBoostFactory& boostFactory) : _boostConsumer(boostFactory.CreateBoostConsumer()) {
  _consumerChanges = _boostConsumer.BoostChanged().Subscribe([this] {
    for (IBoostable* boostable : _boostables) boostable->SetBoostMultiplier(_boostConsumer.CumulativeBoost());
    _boostChanged.Raise();
  });
}

void BoostableGroup::AddBoostable(IBoostable& boostable) {
  _boostables.push_back(&boostable);
  // The current boost is set at once, because the consumer's event only reports later changes.
  boostable.SetBoostMultiplier(_boostConsumer.CumulativeBoost());
}

// The removed boostable keeps its last multiplier.
bool BoostableGroup::RemoveBoostable(IBoostable& boostable) { return EraseOne(_boostables, &boostable); }

void BoostableGroup::AddBoostProvidersList(BoostProviders& providers) {
  // Iterates over a copy, because attaching a provider raises events, and a listener could change
  // the list meanwhile.
  for (IBoostProvider* provider : std::vector(providers.Items())) provider->AddBoostConsumer(_boostConsumer);
  Subscription changes = providers.CollectionChanged().Subscribe([this](const BoostProviders::ChangedArgs& change) {
    using Action = BoostProviders::ChangedArgs::Action;
    if (change.action == Action::Add) change.item->AddBoostConsumer(_boostConsumer);
    if (change.action == Action::Remove) change.item->RemoveBoostConsumer(_boostConsumer);
  });
  _boostProviders.push_back({&providers, std::move(changes)});
}

void BoostableGroup::CleanUp() {
  // Emptying the member first makes a second call find nothing to detach.
  for (Watched& watched : std::exchange(_boostProviders, {})) {
    watched.changes.End();
    for (IBoostProvider* provider : std::vector(watched.list->Items())) provider->RemoveBoostConsumer(_boostConsumer);
  }
  // Ended last, so that the boostables still receive the changes caused by the removals above.
  _consumerChanges.End();
}

IBoostConsumer& BoostFactory::CreateBoostConsumer() { return _scene.Make<BoostConsumer>(); }
IBoostProvider& BoostFactory::CreateBoostProvider(float boostMultiplier) {
  return _scene.Make<BoostProvider>(boostMultiplier);
}
IBoostableGroup& BoostFactory::CreateBoostableGroup() { return _scene.Make<BoostableGroup>(*this); }
IBoostable& BoostFactory::CreateBoostable() { return _scene.Make<Boostable>(1.0f); }

}  // namespace warfleet::battle
