// The hulls with perks. A perk is a number of the hull's template and the lists of boosts that it feeds.
#pragma once

#include "battle/hulls/cruiser.h"

namespace warfleet::battle {

struct HullPerk {
  std::string_view field;
  // One provider for each group of lists, in their order; the lists of a group share it.
  std::vector<std::vector<BoostProviders*>> (*lists)(GlobalBoostProviders&);
  bool isScaledOnUltra = true;
};

struct HullKind {
  std::vector<int> ultraLevels;  // on these the opponent's copy is stronger
  std::vector<HullPerk> perks;
};

class PerkHull : public Cruiser {
 public:
  static constexpr float UltraCruiserUtilityModifier = 2;
  static constexpr float UltraCruiserHealthModifier = 1.25f;

  explicit PerkHull(const HullKind& kind) : _kind(kind) { _values.fill(1); }
  void AddFields(Fields& fields) override;
  void Initialise(const CruiserArgs& args) override;

 protected:
  // Before anything else: a perk may not hold on every level.
  virtual void AdjustPerks(const CruiserArgs& args) {}
  void SetPerk(std::string_view field, float value);

 private:
  const HullKind& _kind;
  std::array<float, 4> _values;  // of the perks, in their order
};

class Bullshark final : public PerkHull { public: Bullshark(); protected: void AdjustPerks(const CruiserArgs& args) override; };
class Eagle final : public PerkHull { public: Eagle(); };
class Flea final : public PerkHull { public: Flea(); };
class Goatherd final : public PerkHull { public: Goatherd(); };
class Hammerhead final : public PerkHull { public: Hammerhead(); };
class Longbow final : public PerkHull { public: Longbow(); };
class Megalodon final : public PerkHull { public: Megalodon(); };
class Microlodon final : public PerkHull { public: Microlodon(); };
class Pistol final : public PerkHull { public: Pistol(); };
class Raptor final : public PerkHull { public: Raptor(); };
class Rickshaw final : public PerkHull { public: Rickshaw(); };
class Rockjaw final : public PerkHull { public: Rockjaw(); };
class Shepherd final : public PerkHull { public: Shepherd(); };
class Trident final : public PerkHull { public: Trident(); };
class Yeti final : public PerkHull { public: Yeti(); };

}  // namespace warfleet::battle
