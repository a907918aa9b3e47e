// Hints for the loading screen.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace warfleet {
class ILocTable;
class IRandomGenerator;
namespace data {
class GameModel;
}
}  // namespace warfleet

namespace warfleet::scenes {

class IHintProvider {
 public:
  virtual ~IHintProvider() = default;
  // May return the same hint twice in a row; LandingSceneGod::NewHint redraws to avoid recent
  // ones.
  virtual std::string GetHint() = 0;
};

class HintProvider final : public IHintProvider {
 public:
  // Takes over the list but only refers to the generator, which must outlive the provider.
  HintProvider(std::vector<std::string> hints, IRandomGenerator& random) : _hints(std::move(hints)), _random(random) {}
  std::string GetHint() override;
  size_t Count() const { return _hints.size(); }

 private:
  const std::vector<std::string> _hints;
  IRandomGenerator& _random;
};

// Owns both providers. The string table is only read during construction, whereas the generator
// stays in use.
struct HintProviders {
  HintProviders(IRandomGenerator& random, const ILocTable& commonStrings, bool isHandheld);
  HintProvider BasicHints, AdvancedHints;
};

// Uses an advanced hint half of the time, once the player has won enough levels.
class CompositeHintProvider final : public IHintProvider {
 public:
  // Stores references only, so both providers, the game model and the generator must outlive this
  // object.
  CompositeHintProvider(IHintProvider& basicHints, IHintProvider& advancedHints, const data::GameModel& gameModel,
                        IRandomGenerator& random)
      : _basicHints(basicHints), _advancedHints(advancedHints), _gameModel(gameModel), _random(random) {}
  std::string GetHint() override;

 private:
  IHintProvider& _basicHints;
  IHintProvider& _advancedHints;
  // Queried at every call, so newly completed levels count without rebuilding the provider.
  const data::GameModel& _gameModel;
  IRandomGenerator& _random;
};

}  // namespace warfleet::scenes
