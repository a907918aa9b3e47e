/*
 * Draws the scenery around a battle and gives it the look of the level's sky. The BeforeDraw
 * methods work out a View from the painter's state at each draw and bend the transform, so that
 * distant things keep their place while the camera zooms. CloudInitialiser picks one SkyStats and
 * hands its values to the camera, coast, clouds, sea, fog and mist. From then on the clouds drift
 * by themselves, and the teleporter recycles them at each update.
 */
#include "battle/scene/sky.h"

#include "battle/hulls/fog.h"
#include "battle/hulls/i_cruiser.h"
#include "core/fetchers.h"
#include "engine/base/log.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<FarAway, SeaToHorizon, Glitter, NearSea, BackgroundImageStats, CloudController,
                                CloudInitialiser>
    registered;

// ---------------------------------------------------------------- distance

namespace {

// The part of the battle that is being drawn.
struct View {
  // The length of a transformed unit vector is the number of pixels per metre. A clip area 1600
  // pixels wide at 16 pixels per metre gives a halfWidth of 800 / 16 = 50 metres.
  explicit View(const Painter::State& state) {
    const Painter::ClipArea& area = state.clip;
    const Vector2 middle{(area.left + area.right) / 2.0f, (area.top + area.bottom) / 2.0f};
    centreX = state.world.Inverse().Point(middle).x;
    halfWidth = (area.right - area.left) / 2.0f / state.world.Vector({1, 0}).Length();
    // The lower limit of 1 avoids a division by zero when the clip area has no height.
    aspect = static_cast<float>(area.right - area.left) / std::max(1, area.bottom - area.top);
  }
  // Returns the width of the view as a fraction of the widest view.
  float Share() const {
    constexpr float halfWidthOfTheSea = 50.65f;
    return halfWidth / halfWidthOfTheSea;
  }
  // The height shrinks with the view: at a share of 0.5 it is 1.3 metres, drawn at twice the
  // scale, which takes up as many pixels as 2.6 metres in the widest view.
  float Horizon() const {
    constexpr float heightInTheWidestView = 2.6f;
    return WaterLine + heightInTheWidestView * Share();
  }

  float centreX;
  float halfWidth;
  float aspect;
};

// Moves what is drawn as if `change` had been applied to the world.
void MoveWorld(Painter::State& state, const Affine& change) {
  // Read from the right: the frame is taken from the screen back to the world, changed there, and
  // taken to the screen again.
  state.frame = state.world * change * state.world.Inverse() * state.frame;
}

}  // namespace

void FarAway::AddFields(Fields& fields) { fields.Add("distance", distance).Within(0, 100000); }

void FarAway::BeforeDraw(Painter& painter) const {
  constexpr float widening = 5;  // metres that come into view on each side, per metre of distance
  const View view(painter.state);
  // At a distance of 290, a halfWidth of 50 gives 50 / 1500 = 0.0333, and one of 25 gives 25 /
  // 1475 = 0.0169. Zooming in twofold thus makes the object only about 2% larger on the screen.
  const float shrinking = view.halfWidth / (view.halfWidth + widening * distance);
  // The middle of the view stays fixed horizontally, and a height of 0 lands on the horizon.
  MoveWorld(painter.state, {shrinking, 0, 0, shrinking, view.centreX * (1 - shrinking), view.Horizon()});
}

void SeaToHorizon::BeforeDraw(Painter& painter) const {
  const float flattening = View(painter.state).Share();
  // Scales heights about the water line, which stays put. The factor is the one in View::Horizon,
  // so the far edge and the objects of FarAway keep together.
  MoveWorld(painter.state, {1, 0, 0, flattening, 0, WaterLine * (1 - flattening)});
}

void Glitter::AddFields(Fields& fields) { fields.Add("sunPosition", sunPosition).Main(); }

void Glitter::BeforeDraw(Painter& painter) const {
  constexpr float aspectOfTheSky = 16 / 9.0f;  // the sky's picture covers the view, whatever the window's aspect ratio
  const View view(painter.state);
  // A view of 4:3 is narrower than the picture, so a view 100 metres wide has a sky of about 133
  // metres, and a sunPosition of 0.25 lies 33 metres right of the middle.
  const float widthOfTheSky = 2 * view.halfWidth * std::max(1.0f, aspectOfTheSky / view.aspect);
  const float flattening = view.Share();
  const float x = view.centreX + sunPosition * widthOfTheSky;
  MoveWorld(painter.state, {flattening, 0, 0, flattening, x, WaterLine * (1 - flattening)});
  // Fog in front of the glitter dims it: a shade of 0.4 leaves 60% of its opacity.
  painter.state.colour.a *= 1 - FogBanks::ShadeAt(GetScene(), x);
}

void NearSea::AddFields(Fields& fields) {
  fields.Add("colour", colour);
  fields.Add("deepColour", deepColour);
  fields.Add("surface", surface);
  fields.Add("swells", swells);
  fields.Add("deep", deep);
  fields.Add("glitter", glitter);
}

void NearSea::SetColours(const Colour& sea, const Colour& deepSea) {
  surface->paint.colour = sea;
  for (size_t i = 0; i < swells.size(); ++i) {
    // With four swells, the mix comes to 0.30, 0.58, 0.82 and 1. The last swell has exactly the
    // colour of the deep water below it.
    const float share = static_cast<float>(i + 1) / static_cast<float>(swells.size());
    // The steps between dark swells are smaller, because the eye tells dark shades apart more easily.
    swells[i]->paint.colour = Lerp(sea, deepSea, 1 - std::pow(1 - share, 1.25f));
  }
  deep->colour = deepSea;
}

// Makes the crests on the water reflect a share of the light.
static void LightCrests(const SpriteRenderer& water, const Colour& light, float share) {
  static const Colour foam = Colour::Bytes(228, 247, 240);
  for (SceneObject* const crests : water.GameObject().Children()) {
    Colour& colour = crests->Get<SpriteRenderer>().paint.colour;
    // Mixing starts from the constant foam, not from the present colour, so repeated calls do not
    // add up. Each crest keeps its own opacity.
    colour = Lerp(foam, light, share).WithAlpha(colour.a);
  }
}

void NearSea::SetGlitter(float sunPosition, const Colour& glitterColour) {
  glitter->sunPosition = sunPosition;
  for (SpriteRenderer* const lights : glitter->GameObject().FindAllBelow<SpriteRenderer>()) {
    lights->paint.colour = glitterColour.WithAlpha(lights->paint.colour.a);
  }
  // The crests reflect the glitter's colour, too, most strongly on the farthest swell, swells[0].
  LightCrests(*surface, glitterColour, 0.6f);
  // The shares fall from 0.8 to 0.4 and then 0.27 on the first three swells.
  for (size_t i = 0; i < swells.size(); ++i) LightCrests(*swells[i], glitterColour, 0.8f / static_cast<float>(i + 1));
}

// ---------------------------------------------------------------- the sky and coast of a level

void SkyStats::AddFields(Fields& fields) {
  fields.Add("skyMaterial", skyMaterial);
  fields.Add("tint", tint);
  fields.Add("lamps", lamps).Within(0, 1);
  fields.Add("edgeLight", edgeLight);
  // The limits are the left and right edges of the sky's picture.
  fields.Add("sunPosition", sunPosition).Within(-0.5, 0.5);
  fields.Add("glitterColour", glitterColour);
  fields.Add("horizonColour", horizonColour);
  fields.Add("seaColour", seaColour);
  fields.Add("deepColour", deepColour);
  fields.Add("coastColour", coastColour);
  fields.Add("clouds", clouds);
  fields.Add("cloudColour", cloudColour);
  fields.Add("cloudYPosition", cloudYPosition);
  fields.Add("movementSpeedInMPerS", movementSpeedInMPerS).Within(0, 1000);
  fields.Add("mistColour", mistColour);
  fields.Add("mistYPosition", mistYPosition);
  fields.Add("fogColour", fogColour);
}

void BackgroundImageStats::AddFields(Fields& fields) {
  fields.Add("sprite", sprite).Optional().Main();
  fields.Add("size", size).Within(1, 1000);
  fields.Add("positionAt4to3", positionAt4to3);
  fields.Add("yPositionAt16to9", yPositionAt16to9);
  fields.Add("colour", colour);
  fields.Add("flipX", flipX);
}

Vector2 BackgroundImageStats::FindPosition(float cameraAspectRatio) const {
  constexpr float RATIO_4_TO_3 = 1.333f, RATIO_16_TO_9 = 1.778f;
  constexpr float yOnUprightScreens = -300, loweringOnWiderScreens = 70;
  if (cameraAspectRatio < 1) return {positionAt4to3.x, yOnUprightScreens};

  // A straight line through the heights at the two ratios. With 100 at 4:3 and 140 at 16:9, a
  // ratio of 1.6 gives 140 - 89.9 * 0.178 = 124.
  const float slope = (yPositionAt16to9 - positionAt4to3.y) / (RATIO_16_TO_9 - RATIO_4_TO_3);
  const float lowering = cameraAspectRatio > RATIO_16_TO_9 ? loweringOnWiderScreens * cameraAspectRatio : 0;
  return {positionAt4to3.x, yPositionAt16to9 + slope * (cameraAspectRatio - RATIO_16_TO_9) - lowering};
}

// ---------------------------------------------------------------- clouds

void CloudController::Initialise(const SkyStats& skyStats) {
  if (_formation) _formation->Remove();
  _formation = &Templates::Clone(*skyStats.clouds.root, GameObject());
  GameObject().at.y = skyStats.cloudYPosition;
  _speed = skyStats.movementSpeedInMPerS;

  std::optional<Bounds> bounds;
  for (SpriteRenderer* const cloud : _formation->FindAllBelow<SpriteRenderer>()) {
    // The tint multiplies the clone's own colours. As each call starts from a fresh clone, the
    // tints of successive skies do not pile up.
    cloud->paint.colour = cloud->paint.colour * skyStats.cloudColour;
    const Bounds box = cloud->WorldBounds();
    // Starting from the first cloud's box keeps the origin out of the bounds, which would
    // otherwise make the formation seem wider.
    if (!bounds) bounds = box;
    bounds->Include(box.min);
    bounds->Include(box.max);
  }
  _width = bounds ? bounds->Size().x : 0;
}

CloudTeleporter::CloudTeleporter(IUpdater& updater, CloudController& leftCloud, CloudController& rightCloud)
    : _leftCloud(&leftCloud), _rightCloud(&rightCloud) {
  Listen(updater.Updated(), [this] {
    // Tests the left edge, so that the whole formation is past the limit before it moves.
    if (_rightCloud->X() - _rightCloud->Width() / 2 <= MAX_X_POSITION_VISIBLE_BY_USER) return;
    // Mirrors the formation about the other one, which keeps their gap. With the left one at 1000
    // and the right one at 2000, the latter goes to 0 and becomes the left one.
    _rightCloud->SetX(2 * _leftCloud->X() - _rightCloud->X());
    std::swap(_leftCloud, _rightCloud);
  });
}

// ---------------------------------------------------------------- the whole background

void CloudInitialiser::AddFields(Fields& fields) {
  fields.Add("skies", skies);
  fields.Add("leftCloud", leftCloud);
  fields.Add("rightCloud", rightCloud);
  fields.Add("glitter", glitter);
  fields.Add("mist", mist);
  fields.Add("background", background);
  fields.Add("farSea", farSea);
  fields.Add("sheen", sheen);
  fields.Add("nearSea", nearSea).Optional();
}

static void ShowBackground(SpriteRenderer& renderer, const BackgroundImageStats& stats, float cameraAspectRatio,
                           const Colour& haze) {
  renderer.GameObject().SetActive(stats.sprite != nullptr);
  renderer.sprite = stats.sprite;
  renderer.paint.colour = stats.colour * haze;
  renderer.flipX = stats.flipX;
  renderer.GameObject().at = stats.FindPosition(cameraAspectRatio);
  renderer.GameObject().scale = {stats.size, stats.size};
}

const SkyStats& CloudInitialiser::FindSky(const std::string& skyMaterialName) const {
  const auto sky = std::ranges::find(skies, skyMaterialName, &SkyStats::skyMaterial);
  if (sky != skies.end()) return *sky;
  log::Error("There is no sky " + skyMaterialName);
  // Relies on at least one sky having been loaded.
  return skies.front();
}

// May be called again for another sky. The clouds and the mist draw from `weather` in a fixed
// order, so changing that order changes the background that a given seed produces.
void CloudInitialiser::Initialise(Camera& camera, const std::string& skyMaterialName,
                                  const BackgroundImageStats& backgroundStats, IUpdater& updater, Random& weather) {
  const SkyStats& sky = FindSky(skyMaterialName);
  camera.sky = MaterialFetcher().GetMaterialAsync(sky.skyMaterial);
  camera.tint = sky.tint;
  camera.lamps = sky.lamps;
  camera.edgeLight = sky.edgeLight;
  ShowBackground(*background, backgroundStats, camera.Aspect(), sky.coastColour);
  StartClouds(sky, updater, weather);
  ColourSea(sky);
  FogBanks::SetLight(GetScene(), sky.fogColour);
  ShowMist(sky, weather);
}

// Call it after Initialise, which sets the position and the flip anew. A second call undoes the
// first.
void CloudInitialiser::SwapSides() {
  background->GameObject().at.x *= -1;
  background->flipX = !background->flipX;
}

void CloudInitialiser::StartClouds(const SkyStats& sky, IUpdater& updater, Random& weather) {
  leftCloud->Initialise(sky);
  rightCloud->Initialise(sky);
  // Measured before either formation moves. The absolute value matters on a later call, when the
  // teleporter may have left rightCloud on the left.
  const float gap = std::abs(rightCloud->X() - leftCloud->X());
  rightCloud->SetX(weather.Uniform(-100, 400));
  leftCloud->SetX(rightCloud->X() - gap);
  // Replaces any earlier teleporter, whose idea of left and right may no longer match the
  // positions just set.
  _teleporter.emplace(updater, *leftCloud, *rightCloud);
}

void CloudInitialiser::ColourSea(const SkyStats& sky) {
  farSea->colour = sky.seaColour;
  sheen->paint.colour = sky.horizonColour;
  // Without a near sea, only the far sea, its sheen and the glitter are coloured.
  if (nearSea) {
    nearSea->SetColours(sky.seaColour, sky.deepColour);
    nearSea->SetGlitter(sky.sunPosition, sky.glitterColour);
  }
  glitter->sunPosition = sky.sunPosition;
  // This replaces the opacity too, whereas NearSea::SetGlitter keeps that of its lights.
  glitter->GameObject().Get<SpriteRenderer>().paint.colour = sky.glitterColour;
}

void CloudInitialiser::ShowMist(const SkyStats& sky, Random& weather) {
  mist->at.y = sky.mistYPosition;
  for (SpriteRenderer* const layer : mist->FindAllBelow<SpriteRenderer>()) layer->paint.colour = sky.mistColour;
  for (Animator* const animator : mist->FindAllBelow<Animator>()) animator->Play("MistRotor", weather.Uniform());
}

}  // namespace warfleet::battle
