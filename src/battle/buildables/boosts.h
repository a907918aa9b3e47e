// Implements the interfaces in i_boosts.h.
#pragma once

#include "battle/buildables/i_boosts.h"

namespace warfleet {
class Scene;
}

namespace warfleet::battle {

// A fixed multiplier, such as a hull's perk or a local booster, that knows which consumers it boosts.
class BoostProvider final : public IBoostProvider {
 public:
  explicit BoostProvider(float boostMultiplier) : _boostMultiplier(boostMultiplier) {}
  float BoostMultiplier() const override { return _boostMultiplier; }
  void AddBoostConsumer(IBoostConsumer& consumer) override;
  void RemoveBoostConsumer(IBoostConsumer& consumer) override;

 private:
  // Constant, because consumers read it only when a provider is added or removed and wouldn't
  // notice a change.
  const float _boostMultiplier;
  std::vector<IBoostConsumer*> _boostConsumers;
};

// Multiplies the boosts of all its providers.
class BoostConsumer final : public IBoostConsumer {
 public:
  float CumulativeBoost() const override { return _cumulativeBoost; }
  const Event<>& BoostChanged() const override { return _boostChanged; }
  void AddBoostProvider(IBoostProvider& provider) override;
  void RemoveBoostProvider(IBoostProvider& provider) override;

 private:
  // Must follow each change to _boostProviders, or the stored product goes stale.
  void Update();
  // A provider that is added twice is listed twice and counts twice: 1.5 becomes 2.25.
  std::vector<IBoostProvider*> _boostProviders;
  float _cumulativeBoost = 1;
  Event<> _boostChanged;
};

// Holds the multiplier that was last set and raises no event, so its readers ask for it whenever
// they need it, as LinearCalculator does on each calculation.
class Boostable final : public IBoostable {
 public:
  explicit Boostable(float boostMultiplier) : _boostMultiplier(boostMultiplier) {}
  float BoostMultiplier() const override { return _boostMultiplier; }
  void SetBoostMultiplier(float multiplier) override { _boostMultiplier = multiplier; }

 private:
  float _boostMultiplier;
};

// Gives all its boostables the product of the providers in all the lists it watches. After CleanUp
// it no longer updates them.
class BoostableGroup final : public IBoostableGroup {
 public:
  explicit BoostableGroup(IBoostFactory& boostFactory);
  const Event<>& BoostChanged() const override { return _boostChanged; }
  void AddBoostable(IBoostable& boostable) override;
  bool RemoveBoostable(IBoostable& boostable) override;
  void AddBoostProvidersList(BoostProviders& providers) override;
  void CleanUp() override;  // removes all providers, which resets its boostables' multipliers to 1

 private:
  // Pairs a list with the subscription to its changes, because CleanUp needs the list again to
  // detach its providers.
  struct Watched {
    BoostProviders* list;
    Subscription changes;
  };
  IBoostConsumer& _boostConsumer;
  Subscription _consumerChanges;
  std::vector<IBoostable*> _boostables;
  std::vector<Watched> _boostProviders;
  Event<> _boostChanged;
};

// Makes each object through the scene and hands out references, so callers don't delete them.
class BoostFactory final : public IBoostFactory {
 public:
  explicit BoostFactory(Scene& scene) : _scene(scene) {}
  IBoostConsumer& CreateBoostConsumer() override;
  IBoostProvider& CreateBoostProvider(float boostMultiplier) override;
  IBoostableGroup& CreateBoostableGroup() override;
  IBoostable& CreateBoostable() override;

 private:
  Scene& _scene;
};

}  // namespace warfleet::battle
