/*
 * Runs shields that absorb hits, recharge after a delay and make the buildings under them immune.
 * Each physics step handles recharging, sounds and, now and then, the list of covered buildings,
 * while each frame only fades the pictures. Derived shields choose which buildings are covered. A
 * generator initialises its shield on activation, turns it on when completed and turns it off when
 * destroyed. The graphene barrier also ties its own health to its shield's through events in both
 * directions.
 */
#include "battle/buildables/shields.h"

#include "battle/buildables/health_bar.h"
#include "battle/buildables/variants.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "core/collections.h"
#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<ShieldStats, ShieldController, SectorShieldController, GrapheneSectorShieldController,
                                ShieldGenerator, GrapheneBarrier>
    registered;

using ShieldSounds = data::SoundKeys::Shields;

void ShieldStats::AddFields(Fields& fields) {
  fields.Add("shieldRadiusInM", shieldRadiusInM).Within(0.1, 100);
  fields.Add("shieldRechargeDelayInS", shieldRechargeDelayInS).Within(0, 1000);
  fields.Add("shieldRechargeRatePerS", shieldRechargeRatePerS).Within(0, 1e5);
}

// The picture and its flash may be missing, and the code of Shield checks for that.
// ShieldController uses visuals without a check, so its template must have them.
void Shield::AddFields(Fields& fields) {
  Target::AddFields(fields);
  fields.Add("visuals", visuals).Child("Visuals").Optional();
  fields.Add("flash", flash).Child("Visuals/Flash").Optional();
  fields.Add("healthBar", healthBar).Child("HealthBar");
  fields.Add("stats", _stats).Child(".");
  fields.Add("collider", _collider).Child(".");
}

void Shield::StaticInitialise(const ILocTable& commonStrings) {
  Target::StaticInitialise(commonStrings);
  _size = _collider->WorldBounds().Size();
  if (!visuals) return;
  _films = visuals->FindAllBelow<SpriteRenderer>();
  // ShowFrame gives the flash its own opacity, so it must not fade with the other sprites.
  std::erase(_films, flash);
}

void Shield::Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType) {
  constexpr float longAgoInS = 1000;
  _soundPlayer = &factoryProvider.Sound().SoundPlayer();
  _targetType = targetType;
  // A new shield has no recent hit to wait for before it may recharge.
  _timeSinceDamageInS = longAgoInS;
  _brightness = _flashBrightness = 0;
  // The shield starts full, and this keeps UpdateSounds from announcing that as a finished
  // recharge.
  _wasFull = true;
  SetFaction(faction);
  SetHealthToMax();
  // OnDestroyed switches the collider off, so a shield that is used again needs it back on.
  _collider->SetEnabled(true);
  healthBar->Initialise(*this);
}

// Keeps the share of health while the maximum changes: at 100 of 200, a bonus of 50 gives 125 of
// 250. The share must be read before the maximum is altered. All bonuses are added to the present
// values, so a second call would add them again.
void Shield::ApplyVariantStats(const IBuilding& building) {
  const Variant* const variant = FindVariant(building.VariantIndex());
  if (!variant) return;
  const float healthFraction = Health() / maxHealth;
  // At least 1, because health is divided by the maximum here and in the barrier.
  maxHealth = std::max(1.0f, maxHealth + variant->stats.shield_health);
  Tracker().OverrideMaxHealth(maxHealth);
  Tracker().OverrideHealth(maxHealth * healthFraction);
  healthBar->OverrideHealth(maxHealth);  // the health that counts as a full bar
  _stats->shieldRechargeDelayModifier += variant->stats.shield_recharge_delay;
  _stats->shieldRechargeRateModifier += variant->stats.shield_recharge_rate;
}

void Shield::SimulateStep(float deltaTime) {
  if (Health() < MaxHealth()) Recharge(deltaTime);
  UpdateSounds();
  constexpr int stepsBetweenUpdates = 100;  // so that the shield also covers buildings added since the last update
  shieldUpdateCnt = (shieldUpdateCnt + 1) % stepsBetweenUpdates;
  // The collider is on only while the shield is up, so a broken shield covers nothing. At 50 steps
  // per second, this would run every 2 seconds.
  if (shieldUpdateCnt == 0) CoverBuildings(_collider->Enabled());
}

void Shield::Recharge(float deltaTime) {
  _timeSinceDamageInS += deltaTime;
  if (_timeSinceDamageInS < _stats->ShieldRechargeDelayInS()) return;
  // Must be asked before health is added: afterwards the shield no longer counts as destroyed, and
  // its collider would stay off.
  if (IsDestroyed()) EnableShield();
  Tracker().AddHealth(_stats->ShieldRechargeRatePerS() * deltaTime);
}

void Shield::EnableShield() {
  _collider->SetEnabled(true);
  CoverBuildings(true);
}

void Shield::ShowHealth() const { healthBar->GameObject().SetActive(true); }

// Only leaves marks: ShowFrame fades the flash, and the next UpdateSounds plays the sound. Several
// hits within one step thus make one sound.
void Shield::ShowHit() {
  _flashBrightness = 1;
  _isHit = true;
}

void Shield::UpdateSounds() {
  constexpr double debounceTimeInS = 0.5;
  const double now = GetScene().GetClock().Time();
  const bool wasEverHeard = _lastDamageSound >= 0;
  const bool wasJustHeard = wasEverHeard && now - _lastDamageSound < debounceTimeInS;
  const bool isHit = std::exchange(_isHit, false);
  if (isHit && !wasJustHeard) {
    // Only a sound that is played restarts the wait, so steady fire is still heard. After a sound
    // at 10.0 s, a hit at 10.3 s is silent and one at 10.6 s is heard.
    _lastDamageSound = now;
    Sound(ShieldSound::Hit);
  }

  const bool isFull = IsFullHealth();
  const bool wasFull = std::exchange(_wasFull, isFull);
  // Sounds once when the shield becomes full, not at every step while it stays full.
  if (isFull && !wasFull) Sound(ShieldSound::FullyCharged);
}

void Shield::Sound(ShieldSound sound) {
  const auto& key = sound == ShieldSound::Hit ? ShieldSounds::HitWhileActive : ShieldSounds::FullyCharged;
  _soundPlayer->PlaySound(key, Position());
  _soundPlayed.Raise(sound);
}

void Shield::OnDestroyed() {
  CoverBuildings(false);
  _collider->SetEnabled(false);
  // A broken shield waits out the whole recharge delay before Recharge brings it back.
  _timeSinceDamageInS = 0;
}

void Shield::ShowDestroyed() { _soundPlayer->PlaySound(ShieldSounds::FullyDepleted, Position()); }

void Shield::TurnOff() {
  if (GameObject().IsActive()) Destroy();
  // Needed even if the shield's object is inactive, because a barrier under construction can
  // already cover buildings. After Destroy, the list is empty and this does nothing.
  CoverBuildings(false);
  GameObject().SetActive(false);
}

// Zero is ignored, so mirroring can't break the shield. An equal value is ignored too, which ends
// the exchange between a barrier and its shield.
void Shield::MirrorHealth(float health) {
  if (health > 0 && health != Health() && Tracker().CanRemoveHealth(health)) Tracker().SetHealth(health);
}

// Protects the buildings that are under the shield now, and stops protecting those that no longer are, for example
// because a turtle has moved on with its shield. Buildings count the shields that cover them, so each building must be
// told exactly once when this shield starts to cover it, and once when it stops.
void Shield::CoverBuildings(bool isUp) {
  // Swapping keeps the previous list for comparison and reuses the memory of both. If A and B were
  // covered and now B and C are, A loses this shield's protection, C gains it and B is told
  // nothing.
  _coveredBefore.swap(_covered);
  _covered.clear();
  if (isUp) ListCoveredBuildings();

  for (ITarget* target : _coveredBefore) {
    if (!target->IsDestroyed() && !Contains(_covered, target)) target->SetBuildingImmunity(false);
  }
  for (ITarget* target : _covered) {
    if (!Contains(_coveredBefore, target)) target->SetBuildingImmunity(true);
  }
}

void Shield::ListCoveredBuildings() {
  static std::vector<Collider*> colliders;  // static to avoid allocations
  // All shields share this vector, so its contents are valid only until the next search.
  FindCoveredBuildings(colliders);
  for (const Collider* collider : colliders) {
    ITarget* const target = TargetOf(*collider);
    const bool isFriendly = target && target->GetFaction() == GetFaction();
    // A target with several colliders is listed once; otherwise it would be told twice and its
    // count of shields would be wrong.
    if (isFriendly && !Contains(_covered, target)) _covered.push_back(target);
  }
}

void Shield::FindBuildingsWithin(float reachInM, std::vector<Collider*>& covered) const {
  const Vector2 centre = Position();
  GetScene().GetPhysics().FindInCircle(centre, reachInM, MaskOf(Layer::Buildings), covered);
  // The search also returns colliders that only reach into the circle. With a reach of 5, a
  // building centred 5.5 away is dropped.
  std::erase_if(covered, [&](const Collider* c) { return Distance(c->WorldBounds().Centre(), centre) > reachInM; });
}

// The shield fades in when it comes up, fades out when it breaks, and flashes when it is hit.
void Shield::ShowFrame(float deltaTime) {
  if (!visuals) return;
  constexpr float timeToComeInS = 0.5f, timeToBreakInS = 0.25f, timeOfFlashInS = 0.45f, maxFlashAlpha = 0.6f;
  const bool isUp = !IsDestroyed();
  // A frame of 0.05 s adds 0.1 while the shield comes up and takes away 0.2 while it breaks.
  const float change = isUp ? deltaTime / timeToComeInS : -deltaTime / timeToBreakInS;
  _brightness = Clamp(_brightness + change, 0, 1);
  _flashBrightness = std::max(0.0f, _flashBrightness - deltaTime / timeOfFlashInS);

  visuals->SetActive(_brightness > 0);
  for (SpriteRenderer* film : _films) film->SetAlpha(_brightness);
  const float flashBrightness = isUp ? _flashBrightness : _brightness;  // a broken shield flashes while it fades out
  // For example, a broken shield at half brightness has a flash with an alpha of 0.3.
  if (flash) flash->SetAlpha(maxFlashAlpha * flashBrightness);
}

void Shield::OnSwitchedOff() {
  // ShieldController detaches its picture from the shield, so the picture has to be hidden
  // separately.
  if (visuals) visuals->SetActive(false);
}

void ShieldController::StaticInitialise(const ILocTable& commonStrings) {
  // In the template, the collider is as large as the picture, so both are scaled by the same factor.
  CircleCollider& circle = GameObject().Get<CircleCollider>();
  const float radius = Stats().ShieldRadiusInM();
  // Needs the template's radius, so it must run before the next line. A template radius of 2 and a
  // wanted radius of 5 enlarge the picture 2.5 times; a repeated call scales by 1.
  visuals->scale = visuals->scale * (radius / circle.radius);
  circle.radius = radius;
  // Comes last because it measures the shield's size from the collider.
  Shield::StaticInitialise(commonStrings);
}

void ShieldController::Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType) {
  constexpr float HEALTH_BAR_Y_POSITION_MULTIPLIER = 1.2f;
  Shield::Initialise(faction, factoryProvider, targetType);
  // A bubble with a radius of 5 has its bar 6 above the centre.
  HealthBar().SetOffset({0, HEALTH_BAR_Y_POSITION_MULTIPLIER * Stats().ShieldRadiusInM()});
}

void ShieldController::TurnOn() {
  Shield::TurnOn();
  visuals->SetParent(nullptr);
}

void ShieldController::SetIsInFog(bool isInFog) {
  constexpr int overTheDeck = 23, behindFog = 17;
  visuals->order = isInFog ? behindFog : overTheDeck;
}

void ShieldController::FindCoveredBuildings(std::vector<Collider*>& covered) const {
  constexpr float reachInM = 5;  // the same for bubbles of any size
  FindBuildingsWithin(reachInM, covered);
}

void SectorShieldController::Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType) {
  _reachInM = factoryProvider.Context().rules.combat.sectorShieldReachInM;
  Shield::Initialise(faction, factoryProvider, targetType);
}

void SectorShieldController::FindCoveredBuildings(std::vector<Collider*>& covered) const {
  // Without a reach in the rules, the shield covers what lies within its collider's bounding box,
  // which can include its own building.
  if (_reachInM <= 0) {
    GetScene().GetPhysics().FindInBox(GetCollider().WorldBounds(), MaskOf(Layer::Buildings), covered);
    return;
  }
  FindBuildingsWithin(_reachInM, covered);
  const IBuilding* const owner = GameObject().FindAbove<IBuilding>();
  // With a reach, the barrier would otherwise be immune through its own shield, and the hits that
  // OnShieldDamaged passes on would not count.
  if (owner) std::erase_if(covered, [owner](const Collider* collider) { return TargetOf(*collider) == owner; });
}

void GrapheneSectorShieldController::OnTakeDamage() {
  SectorShieldController::OnTakeDamage();
  _shieldDamaged.Raise();
}

void ShieldGenerator::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                       const ILocTable& commonStrings) {
  Building::StaticInitialise(parent, healthBar, commonStrings);
  _shield = &GameObject().GetBelow<Shield>();
  _shield->StaticInitialise(commonStrings);
}

void ShieldGenerator::OnActivated(const BuildingActivationArgs& args) {
  Building::OnActivated(args);
  _shield->Initialise(GetFaction(), FactoryProvider(), TargetType::Buildings);
  // The shield is initialised now but stays inactive until ShowCompleted turns it on.
  _shield->GameObject().SetActive(false);

  IBoostableGroup& boosts = LocalBoosterBoostableGroup();
  boosts.AddBoostable(_shield->Stats());
  if (_shield->HasHullPerks()) {
    boosts.AddBoostProvidersList(CruiserSpecificFactories().GlobalBoostProviders().ShieldRechargeRateBoostProviders);
  }
}

void ShieldGenerator::ShowCompleted() {
  Building::ShowCompleted();
  _shield->TurnOn();
  _shield->ApplyVariantStats(*this);
}

void ShieldGenerator::ShowDestroyed() {
  Building::ShowDestroyed();
  _shield->TurnOff();
}

void GrapheneBarrier::AddFields(Fields& fields) {
  ShieldGenerator::AddFields(fields);
  fields.Add("animator", animator).Child(".");
  fields.Add("rechargeRateWhenCovered", rechargeRateWhenCovered).Within(0, 1000);
}

void GrapheneBarrier::StaticInitialise(SceneObject& parent, HealthBarController& healthBar,
                                       const ILocTable& commonStrings) {
  ShieldGenerator::StaticInitialise(parent, healthBar, commonStrings);
  _shieldController = &GameObject().GetBelow<GrapheneSectorShieldController>();
  animator->SetEnabled(false);
}

// Links the two healths. If a shield with 200 health drops to 150, a full barrier with 100 takes
// 25 damage. Its health change then asks the shield for 75 percent, which is the 150 it already
// has, so the exchange stops.
void GrapheneBarrier::Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) {
  ShieldGenerator::Initialise(uiManager, factoryProvider);
  Listen(_shieldController->ShieldDepleted(), [this] { Destroy(); });
  Listen(_shieldController->ShieldDamaged(), [this] { OnShieldDamaged(); });
  Listen(HealthChanged(), [this] { OnHealthChanged(); });
  Listen(Damaged(), [this] { _shieldController->ShowHit(); });
  if (HasExtendedReach()) PrepareExtendedReach();
}

// Makes the shield recharge and show its own health bar. The shield also covers buildings from the moment when drones
// start to build the barrier, except while construction is paused.
void GrapheneBarrier::PrepareExtendedReach() {
  _shieldController->ShowHealth();
  // Replaces the modifier; ApplyVariantStats adds its bonus on top at completion.
  _shieldController->Stats().shieldRechargeRateModifier = rechargeRateWhenCovered;
  Listen(FactChanged(), [this](Fact fact) {
    if (fact != Fact::BuildableState) return;
    const bool isPaused = GetBuildableState() == BuildableState::Paused;
    _shieldController->SetIsCovering(!isPaused);
  });
}

// In a match, the barrier also protects buildings beyond its shield. While other shields cover the barrier itself, hits
// on its own shield damage only that shield, which therefore recharges (faster with local boosters) and has its own
// health bar.
bool GrapheneBarrier::HasExtendedReach() const {
  return FactoryProvider().Context().rules.combat.sectorShieldReachInM > 0;
}

bool GrapheneBarrier::IsBoostable() const { return ShieldGenerator::IsBoostable() || HasExtendedReach(); }

void GrapheneBarrier::ShowCompleted() {
  ShieldGenerator::ShowCompleted();
  animator->SetEnabled(true);
}

void GrapheneBarrier::OnShieldDamaged() {
  const float healthFraction = _shieldController->Health() / _shieldController->MaxHealth();
  // The damage is whatever brings the barrier down to its shield's share of health. Without
  // extended reach it ignores immunity, so the two stay in step even under other shields.
  TakeDamage(Health() - maxHealth * healthFraction, &EnemyCruiser(), !HasExtendedReach());
}

// A repair must not lower a shield that is healthier than its barrier.
void GrapheneBarrier::OnHealthChanged() {
  const bool isRepaired = Health() > _lastHealth;
  // Updated before the early return, so that the next change is compared with the right value.
  _lastHealth = Health();
  const float shieldFraction = _shieldController->Health() / _shieldController->MaxHealth();
  // With the shield at 80 percent, a repair of the barrier from 50 to 60 percent changes nothing.
  // Damage does lower the shield: at 40 percent, a shield with a maximum of 200 is set to 80.
  if (isRepaired && shieldFraction > Health() / maxHealth) return;
  _shieldController->MirrorHealth(_shieldController->MaxHealth() * Health() / maxHealth);
}

}  // namespace warfleet::battle
