/*
 * Works out the stats of a building or unit, with or without a variant's changes, and presents
 * them or a cruiser's as panel rows, as sentences and as lists for comparison. StatsOf is the
 * common source for buildables: ShowBuildable, FiguresToCompare and ChangesOf all start from it,
 * so their numbers agree. In most places a stat of 0 means that the item has none and is left out.
 * The ItemDetails panel is reused for one item after another, so ShowItem first resets the picture
 * and hides all rows, and the steps after it only switch on or adjust what the new item needs.
 */
#include "battle/scene/item_facts.h"

#include "battle/buildables/build_speed.h"
#include "battle/buildables/launchers.h"
#include "battle/buildables/shields.h"
#include "battle/buildables/turrets/barrels.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/name_to_key.h"
#include "battle/scene/stars.h"
#include "core/fetchers.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"

namespace warfleet::battle {

static const RegisterComponents<StatsValue, ItemDetails> registered;

// ---------------------------------------------------------------- figures

void StatsValue::AddFields(Fields& fields) {
  // Both children are optional, because a row may have just a number or just stars. ShowNumber and
  // ShowStars check for the one that they need, but switch the row on in either case.
  fields.Add("rowValue", rowValue).Child("Number").Optional();
  fields.Add("diceStars", diceStars).Child("Stars").Optional();
  fields.Add("unit", unit);
}

void StatsValue::ShowNumber(float value) {
  GameObject().SetActive(true);
  if (!rowValue) return;
  if (unit.empty()) {
    rowValue->SetText(texts::Number(value, 1));
  } else {
    // A unit's text takes a whole number, so 12.6 is shown as 13.
    rowValue->SetText(texts::Fill(texts::Find(unit), {texts::Number(std::round(value))}));
  }
}

void StatsValue::ShowStars(int stars) {
  constexpr float faded = 0.15f;
  GameObject().SetActive(true);
  if (!diceStars) return;
  int starsLeft = std::max(1, stars);  // stats of 0 aren't shown at all
  // With 3 stars, the first three children become opaque, then starsLeft is 0 and the rest are
  // faded. Every child is set, because the row may still show another item's stars.
  for (SceneObject* star : diceStars->Children()) {
    star->Get<ui::Image>().SetAlpha(starsLeft > 0 ? 1 : faded);
    --starsLeft;
  }
}

static bool Has(const std::vector<TargetType>& types, TargetType type) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

// Returns the factor by which a variant changes the damage. Guns calculate the effect of shorter pauses and longer
// bursts themselves. Bombs are dropped as often as before, so only the damage of a single bomb matters.
static float DamageFactorOf(const IBuildable& item, TargetType type, const StatVariant& changes) {
  float before = 0, after = 0;
  // The sums make strong guns count for more than weak ones. If guns with 10 and 30 damage per
  // second change to 15 and 30, the factor is 45 / 40 = 1.125, not the average of 1.5 and 1.
  for (const BarrelController* gun : item.GameObject().FindAllBelow<BarrelController>()) {
    if (!Has(gun->GetDamageCapability().AttackCapabilities(), type)) continue;
    before += gun->GetDamageCapability().DamagePerS();
    after += gun->FindDamagePerSWith(changes);
  }
  // Without a gun that damages this kind of target there is nothing to divide by, so the variant's
  // plain damage factor is used.
  return before > 0 ? after / before : changes.damage;
}

static float DamageAgainst(const IBuildable& item, TargetType type, const StatVariant& changes) {
  float damagePerS = 0;
  for (const IDamageCapability* capability : item.DamageCapabilities()) {
    if (Has(capability->AttackCapabilities(), type)) damagePerS += capability->DamagePerS();
  }
  // The sum covers all of the item's damage capabilities, while the factor is found from its
  // barrels alone and then applied to the whole sum: 40 damage per second with a factor of 1.125
  // become 45.
  return damagePerS * DamageFactorOf(item, type, changes);
}

// Returns the longest range of the item's guns, or 0 if that range is practically unlimited.
static float ReachOf(const IBuildable& item, float rangeOfVariant) {
  constexpr float unlimitedInM = 90;
  float reach = 0;
  for (const IBarrelWrapper* gun : item.GameObject().FindAllBelow<IBarrelWrapper>())
    reach = std::max(reach, gun->RangeInM() * rangeOfVariant);
  // The limit applies to the range with the variant's factor. A gun with 80 m and a factor of 1.2
  // gets 96 m, which counts as unlimited and gives 0, the same result as for an item without guns.
  return reach < unlimitedInM ? reach : 0;
}

// Returns how long a single drone needs, or 0 for a satellite, because that is built together with its launcher.
static float TimeForOneDrone(const IBuildable& item, int drones, float extraTime) {
  if (item.GetTargetType() == TargetType::Satellite) return 0;
  // A variant's extra time can be negative. The lower limit keeps the result above 0, which
  // ShowStats would otherwise take for an item without a build time of its own.
  const float timeWithAllDrones = std::max(0.1f, item.BuildTimeInS() + extraTime);
  // The item's build time holds for all of its required drones working together, so a single drone
  // needs that many times as long: 20 s with 3 drones are 60 s of work, which is then divided by
  // the player's build speed.
  return timeWithAllDrones * static_cast<float>(drones) / BuildSpeedCalculator::PlayerBuildSpeed;
}

// Returns the variant's changes that the item doesn't include yet. An item in a battle was built with all of them.
static StatVariant MissingChanges(const IBuildable& item, const Variant* variant) {
  // Adding the changes to an item in a scene would count them twice. StatsOf therefore gives the
  // same result for it with and without a variant, and ChangesOf finds no difference.
  return variant && !item.IsInScene() ? variant->stats : StatVariant();
}

// A variant adds to some stats and multiplies others.
ItemStats StatsOf(const IBuildable& item, const Variant* variant) {
  const StatVariant changes = MissingChanges(item, variant);
  // This is null for buildings, which then keep a speed of 0 and get their cruiser damage worked
  // out.
  const auto* const unit = dynamic_cast<const IUnit*>(&item);
  ItemStats stats;
  // The drones have to be known before the build time, which is multiplied by their number. If a
  // variant raises 2 drones to 3 and leaves a time of 30 s as it is, the work grows from 60 to 90
  // s before the division by the build speed. At least one drone is needed, even if a variant
  // subtracts more.
  stats.drones = std::max(1, item.NumOfDronesRequired() + changes.drone_num);
  stats.buildTime = TimeForOneDrone(item, stats.drones, changes.build_time);
  stats.maxHealth = item.MaxHealth() * changes.max_health;

  stats.shipDamage = DamageAgainst(item, TargetType::Ships, changes);
  stats.airDamage = DamageAgainst(item, TargetType::Aircraft, changes);
  // Damage to cruisers isn't shown for units that can attack ships, because attacking ships is their purpose.
  const bool isForShips = unit && Has(unit->AttackCapabilities(), TargetType::Ships);
  if (!isForShips) stats.cruiserDamage = DamageAgainst(item, TargetType::Cruiser, changes);

  stats.reach = ReachOf(item, changes.range);
  // A building's speed is never set and stays exactly 0. FiguresOf and ShowStats use this to tell
  // items that stay in place from those that move.
  if (unit) stats.speed = unit->MaxVelocityInMPerS() + changes.max_velocity;
  return stats;
}

static void AddSentence(std::string& words, const std::string& sentence) {
  if (!words.empty()) words += " ";
  words += sentence;
}

// Returns "+20%", or an empty string if the percentage rounds to 0.
static std::string PercentChange(float before, float after) {
  // A stat that was 0 has no percentage, so one that the variant newly adds isn't reported. A
  // change from 100 to 120 gives 20, while one from 1000 to 1004 rounds to 0 and is dropped.
  const long percent = before > 0 ? std::lrint(100 * (after / before - 1)) : 0;
  if (percent == 0) return "";
  // The sign is chosen here and the number written without one, because std::to_string would put a
  // hyphen in place of the minus sign.
  const char* const sign = percent > 0 ? "+" : "\u2212";
  return sign + std::to_string(std::abs(percent)) + "%";
}

std::string ChangesOf(const IBuildable& item, const Variant& variant) {
  // Comparing complete stats, rather than reading the variant's own values, also shows indirect
  // effects. A variant that only raises the drones from 2 to 3 gives "+50%" for both the drones
  // and the build time.
  const ItemStats plain = StatsOf(item, nullptr), changed = StatsOf(item, &variant);
  const std::pair<const char*, std::string> changes[] = {
      {"Health", PercentChange(plain.maxHealth, changed.maxHealth)},
      {"CruiserDamage", PercentChange(plain.cruiserDamage, changed.cruiserDamage)},
      {"ShipDamage", PercentChange(plain.shipDamage, changed.shipDamage)},
      {"AirDamage", PercentChange(plain.airDamage, changed.airDamage)},
      {"Reach", PercentChange(plain.reach, changed.reach)},
      {"Speed", PercentChange(plain.speed, changed.speed)},
      {"Drones", PercentChange(static_cast<float>(plain.drones), static_cast<float>(changed.drones))},
      {"BuildTime", PercentChange(plain.buildTime, changed.buildTime)},
  };
  std::string words;
  for (const auto& [key, change] : changes) {
    if (change.empty()) continue;
    AddSentence(words, texts::Fill(texts::Find(std::string("Common/Changes/") + key), {change}));
  }
  return words;
}

// ---------------------------------------------------------------- details

void ItemDetails::AddFields(Fields& fields) {
  // Unlike the children of StatsValue, none of these is marked as optional, and the methods below
  // use them without checking for null.
  fields.Add("itemName", itemName).Child("Name");
  fields.Add("itemDescription", itemDescription).Child("Description");
  fields.Add("figures", figures).Child("Figures");
  fields.Add("itemImage", itemImage).Child("Window/Item");
  fields.Add("ground", ground).Child("Window/Sea");
  fields.Add("variantIcon", variantIcon).Child("Window/Variant");
  fields.Add("drones", drones).Child("Facts/Cost/Drones");
  fields.Add("buildTime", buildTime).Child("Facts/Cost/BuildTime");
  fields.Add("health", health).Child("Facts/Health");
  fields.Add("builders", builders).Child("Facts/Builders");
  fields.Add("cruiserDamage", cruiserDamage).Child("Facts/CruiserDamage");
  fields.Add("shipDamage", shipDamage).Child("Facts/ShipDamage");
  fields.Add("airDamage", airDamage).Child("Facts/AirDamage");
  fields.Add("speed", speed).Child("Facts/Speed");
  fields.Add("reach", reach).Child("Facts/Reach");
  fields.Add("platformSlots", platformSlots).Child("Facts/Slots1/Platform");
  fields.Add("deckSlots", deckSlots).Child("Facts/Slots1/Deck");
  fields.Add("utilitySlots", utilitySlots).Child("Facts/Slots2/Utility");
  fields.Add("mastSlots", mastSlots).Child("Facts/Slots2/Mast");
}

// Describes each stat above 0 in a sentence: "12 direct damage per second to ships."
static std::string InWords(std::initializer_list<std::pair<const char*, float>> figures) {
  std::string words;
  for (const auto& [key, value] : figures) {
    // The caller can list every figure an item might have, because those without a value drop out
    // here. The sentences keep the order of the list.
    if (value <= 0) continue;
    AddSentence(words, texts::Fill(texts::Find(std::string("Common/Figures/") + key), {texts::Number(value, 1)}));
  }
  return words;
}

// Background colours below an item in its picture. Water also covers the lower part of a ship.
static const Colour Deck = Colour::Bytes(102, 114, 122), NoWater{0, 0, 0, 0};

// The methods that show stats only switch rows on. Without this step, the slots of a cruiser would
// stay visible when a building is shown after it.
void ItemDetails::HideStats() {
  for (StatsValue* row : {drones, buildTime, health, builders, cruiserDamage, shipDamage, airDamage, speed, reach,
                          platformSlots, deckSlots, utilitySlots, mastSlots})
    row->Hide();
}

static std::string NameWith(const Variant& variant, const IComparableItem& item) {
  return texts::Fill(texts::Find("Common/NameOfVariant"), {texts::Find("Common/" + variant.nameKey), item.Name()});
}

void ItemDetails::ShowItem(const IComparableItem& item, const SceneObject& picture, const char* look,
                           const Variant* variant) {
  GameObject().SetActive(true);
  itemName->SetText(variant ? NameWith(*variant, item) : item.Name());
  itemDescription->SetText(item.Description());

  itemImage->shows = &picture;
  itemImage->look = look;
  // These values are set anew for each item, since the one before may have changed them. The
  // ShowItemDetails methods adjust them afterwards for buildings, ships and aircraft.
  itemImage->vertical = ui::Align::End;
  itemImage->water = NoWater;
  ground->colour = sea;

  // The icon is hidden for an item without a variant, so that the icon of the item before doesn't
  // remain.
  const bool hasIcon = variant && variant->icon;
  variantIcon->GameObject().SetActive(hasIcon);
  if (hasIcon) variantIcon->SetSprite(variant->icon);
  HideStats();
}

static std::string TemplateAddressOf(const IBuildable& item) {
  if (const auto* const unit = dynamic_cast<const IUnit*>(&item))
    return PrefabFetcher::AddressOf(BuildableKeyFactory::CreateUnitKey(*unit));
  // Whatever isn't a unit must be a building here, because a dynamic_cast to a reference throws
  // std::bad_cast if it fails.
  return PrefabFetcher::AddressOf(BuildableKeyFactory::CreateBuildingKey(dynamic_cast<const IBuilding&>(item)));
}

const SceneObject& TemplateOf(const IBuildable& item) {
  const std::string address = TemplateAddressOf(item);
  return Templates::Exists(address) ? Templates::Load(address) : item.GameObject();
}

// The damage of these launchers gets text keys of its own, so that it isn't described as damage
// per second.
static bool StrikesOnce(const IBuildable& item) { return dynamic_cast<const NukeLauncherController*>(&item); }

// Uses the shield's full strength, not what is left of it in a battle. Without a shield the result
// is 0, which InWords leaves out. A variant's changes aren't applied to it.
static float StrengthOfShield(const IBuildable& item) {
  const Shield* const shield = item.GameObject().FindBelow<Shield>();
  return shield ? shield->MaxHealth() : 0;
}

static std::string FiguresOf(const IBuildable& item, const ItemStats& stats) {
  const bool canMove = stats.speed > 0;  // buildings can't, so their range is measured from the cruiser's deck
  // Figures of 0 are left out.
  return InWords({{"Health", stats.maxHealth},
                  {"Shield", StrengthOfShield(item)},
                  {"Work", std::round(stats.buildTime)},
                  {StrikesOnce(item) ? "CruiserDamageOnce" : "CruiserDamage", stats.cruiserDamage},
                  {"ShipDamage", stats.shipDamage},
                  {"AirDamage", stats.airDamage},
                  {canMove ? "Reach" : "ReachFromDeck", stats.reach},
                  {"Speed", stats.speed}});
}

std::vector<ComparedFigure> FiguresToCompare(const IBuildable& item, const Variant* variant) {
  const ItemStats stats = StatsOf(item, variant);
  // Cruiser damage has two entries, one of which is always 0, so that a single strike is never
  // compared with damage per second. A nuke launcher with 500 gets 0 and 500, and a turret with 12
  // gets 12 and 0. Figures of 0 stay in the list, because dropping them would shift the entries of
  // one item against those of the other.
  const bool strikesOnce = StrikesOnce(item);
  return {
      {"Health", "i-Health", std::round(stats.maxHealth)},
      {"Shield", "i-Health", StrengthOfShield(item)},
      {"Drones", "i-Drone", static_cast<float>(stats.drones), "", /*isLessBetter=*/true},
      {"BuildTime", "i-BuildTime", std::round(stats.buildTime), "Common/Seconds", /*isLessBetter=*/true},
      {"CruiserDamage", "i-DamageCruiser", strikesOnce ? 0 : stats.cruiserDamage},
      {"CruiserDamageOnce", "i-DamageCruiser", strikesOnce ? stats.cruiserDamage : 0},
      {"ShipDamage", "i-DamageShip", stats.shipDamage},
      {"AirDamage", "i-DamageAircraft", stats.airDamage},
      {"Reach", "i-Range", std::round(stats.reach), "Common/Metres"},
      {"Speed", "i-Speed", stats.speed, "Common/MetresPerSecond"},
  };
}

std::vector<ComparedFigure> FiguresToCompare(const ICruiser& cruiser) {
  // The slot counts become floats, because all compared figures share one type of value.
  const auto slots = [&cruiser](SlotType type) {
    return static_cast<float>(cruiser.SlotNumProvider().GetSlotCount(type));
  };
  return {
      {"Health", "i-Health", cruiser.MaxHealth()},
      {"Builders", "i-Drone", static_cast<float>(cruiser.NumOfDrones())},
      {"Platforms", "i-Platform", slots(SlotType::Platform)},
      {"Deck", "i-Deck", slots(SlotType::Deck)},
      {"Inside", "i-Utility", slots(SlotType::Utility)},
      {"Masts", "i-Mast", slots(SlotType::Mast)},
  };
}

void ItemDetails::ShowBuildable(const IBuildable& item, const Variant* variant, const char* look) {
  const ItemStats stats = StatsOf(item, variant);
  // This has to come before ShowStats, because it hides all the rows that ShowStats then switches
  // on. Without a given look, the item gets the colours of its faction.
  ShowItem(item, TemplateOf(item), look ? look : LookOf(item.GetFaction()), variant);
  figures->SetText(FiguresOf(item, stats));
  ShowStats(stats);
}

void ItemDetails::ShowStats(const ItemStats& stats) {
  // The check for 0 belongs before ShowStars, which lights at least one star and would make an
  // unarmed item look weakly armed.
  const auto showStarsIfAny = [](StatsValue& row, float value, const ValueToStarsConverter& converter) {
    if (value > 0) row.ShowStars(converter.ConvertValueToStars(value));
  };
  // Only a satellite has a time of 0. Its drones are hidden too, as they belong to the same cost.
  if (stats.buildTime > 0) {
    drones->ShowNumber(static_cast<float>(stats.drones));
    buildTime->ShowNumber(stats.buildTime);
  }
  // Health is the one stat here that is shown without a check, so each item gets at least one star
  // for it.
  health->ShowStars(BuildableHealthToStarsConverter().ConvertValueToStars(stats.maxHealth));
  showStarsIfAny(*cruiserDamage, stats.cruiserDamage, AntiCruiserDamageToStarsConverter());
  showStarsIfAny(*shipDamage, stats.shipDamage, AntiShipDamageToStarsConverter());
  showStarsIfAny(*airDamage, stats.airDamage, AntiAirDamageToStarsConverter());
  showStarsIfAny(*speed, stats.speed, UnitMovementSpeedToStarsConverter());
  if (stats.reach > 0 && stats.speed == 0) reach->ShowNumber(stats.reach);  // units move into range by themselves
}

void ItemDetails::ShowItemDetails(const IBuilding& building, const Variant* variant, const char* look) {
  ShowBuildable(building, variant, look);
  // Must follow ShowBuildable, which sets the ground to the colour of the sea through ShowItem.
  ground->colour = Deck;
}
void ItemDetails::ShowItemDetails(const IUnit& unit, const Variant* variant, const char* look) {
  ShowBuildable(unit, variant, look);
  // This also has to follow ShowBuildable, which resets the water and the alignment. Naval units
  // keep the alignment at the end and get water over their lower part; all other units are centred
  // without water.
  if (unit.Category() == UnitCategory::Naval) {
    itemImage->water = sea.WithAlpha(0.88f);
  } else {
    itemImage->vertical = ui::Align::Centre;  // it flies
  }
}

// Returns the hull's template, without the marks and tints that a cruiser has in a battle.
static const SceneObject& HullTemplateOf(const ICruiser& cruiser) {
  const std::string& name = cruiser.GameObject().name;
  // A clone called "Heron(Clone)" leads to "Hulls/Heron". If the name has no such ending, find
  // returns npos and substr keeps the whole name.
  const std::string hull = "Hulls/" + name.substr(0, name.find("(Clone)"));
  return Templates::Exists(hull) ? Templates::Load(hull) : cruiser.GameObject();
}

// Returns the cruiser's own paint, or its side's colours.
static const char* LookInBattle(const ICruiser& cruiser) {
  // This has to be a reference, because the returned pointer can point into the string. With a
  // local copy, it would dangle as soon as the function returns.
  const std::string& paint = cruiser.GameObject().Get<SpriteRenderer>().paint.look;
  return paint.empty() ? LookOf(cruiser.GetFaction()) : paint.c_str();
}

void ItemDetails::ShowItemDetails(const ICruiser& cruiser, const char* look) {
  // Resets the panel, so the water and the rows have to be set after it.
  ShowItem(cruiser, HullTemplateOf(cruiser), look ? look : LookInBattle(cruiser), /*variant=*/nullptr);
  itemImage->water = sea.WithAlpha(0.88f);
  figures->SetText(InWords({{"Health", cruiser.MaxHealth()}}));

  health->ShowStars(CruiserHealthToStarsConverter().ConvertValueToStars(cruiser.MaxHealth()));
  builders->ShowNumber(static_cast<float>(cruiser.NumOfDrones()));
  // Slots are shown even if the cruiser has 0 of a kind, unlike the damage or speed of a
  // buildable, whose rows stay hidden at 0.
  const auto showSlots = [&cruiser](StatsValue& row, SlotType type) {
    row.ShowNumber(static_cast<float>(cruiser.SlotNumProvider().GetSlotCount(type)));
  };
  showSlots(*platformSlots, SlotType::Platform);
  showSlots(*deckSlots, SlotType::Deck);
  showSlots(*utilitySlots, SlotType::Utility);
  showSlots(*mastSlots, SlotType::Mast);
}

}  // namespace warfleet::battle
