// The background of a battle: the sky of its level with clouds and mist, the sea, and a coast on the horizon.
#pragma once

#include "battle/updaters.h"
#include "core/collections.h"
#include "engine/base/random.h"
#include "engine/objects/template.h"

namespace warfleet {
class Camera;
class FillImage;
class Picture;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

// Draws its object as if it were `distance` metres behind the battle, so that it moves and grows less with the view.
// Positions and sizes apply at that distance, and heights are measured from the horizon.
class FarAway final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  float distance = 290;
};

// The sea behind the ships. Its far edge is the horizon, which stays at the same height in the view.
class SeaToHorizon final : public Component {
 public:
  void BeforeDraw(Painter& painter) const override;
};

// The reflection of the sun or the moon on the water.
class Glitter final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  float sunPosition = 0;  // distance from the middle of the sky's picture, as a fraction of its width
};

// The sea in front of the ships. The nearer a swell is, the darker it looks.
class NearSea final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override { SetColours(colour, deepColour); }
  void SetColours(const Colour& sea, const Colour& deepSea);
  void SetGlitter(float sunPosition, const Colour& glitterColour);

 private:
  Colour colour{0.137f, 0.502f, 0.541f, 1};
  Colour deepColour{0.051f, 0.216f, 0.278f, 1};
  SpriteRenderer* surface = nullptr;
  std::vector<SpriteRenderer*> swells;
  FillImage* deep = nullptr;
  Glitter* glitter = nullptr;
};

// The look of a battle under one sky.
struct SkyStats {
  void AddFields(Fields& fields);

  std::string skyMaterial;       // "Skybox1-Morning"
  Colour tint;                   // of everything that this sky lights
  float lamps = 0;               // brightness of lit windows, from 0 to 1
  Colour edgeLight{0, 0, 0, 0};  // sets dark ships off from a dark sky
  float sunPosition = 0;
  Colour glitterColour;
  Colour horizonColour;  // of the sea where it meets the sky
  Colour seaColour;
  Colour deepColour;
  Colour coastColour;  // of the haze in front of a coast
  Template<SpriteRenderer> clouds;
  Colour cloudColour;
  float cloudYPosition = 0;
  float movementSpeedInMPerS = 5;
  Colour mistColour;
  float mistYPosition = 0;
  Colour fogColour;  // of the fog that hides cruisers
};

// The coast on the horizon of a level. Without a sprite there is only the open sea.
class BackgroundImageStats final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // The height depends on the screen's aspect ratio.
  Vector2 FindPosition(float cameraAspectRatio) const;

  const Picture* sprite = nullptr;
  float size = 100;  // scale of the drawing
  Vector2 positionAt4to3;
  float yPositionAt16to9 = 0;
  Colour colour;
  bool flipX = false;
};

// A formation of clouds that drifts to the right.
class CloudController final : public Component {
 public:
  // May be called again for another sky. Its clouds then replace the old ones.
  void Initialise(const SkyStats& skyStats);
  void ShowStep(float deltaTime) override { SetX(X() + _speed * deltaTime); }
  float X() const { return GameObject().at.x; }
  void SetX(float x) { GameObject().at.x = x; }
  float Width() const { return _width; }

 private:
  SceneObject* _formation = nullptr;
  float _width = 0;
  float _speed = 0;
};

// Keeps two formations drifting past: once the right one is out of sight, it starts again on the left.
class CloudTeleporter final : public Listener {
 public:
  static constexpr float MAX_X_POSITION_VISIBLE_BY_USER = 1500;
  CloudTeleporter(IUpdater& updater, CloudController& leftCloud, CloudController& rightCloud);

 private:
  CloudController* _leftCloud;
  CloudController* _rightCloud;
};

class CloudInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  const std::vector<SkyStats>& Skies() const { return skies; }
  // If there is no sky of that name, logs an error and returns the first one.
  const SkyStats& FindSky(const std::string& skyMaterialName) const;
  // `weather` decides where the clouds start.
  void Initialise(Camera& camera, const std::string& skyMaterialName, const BackgroundImageStats& background,
                  IUpdater& updater, Random& weather = Random::Shared());
  void SwapSides();  // for a player whose cruiser is on the right: it would hide the coast's landmark

 private:
  void StartClouds(const SkyStats& sky, IUpdater& updater, Random& weather);
  void ColourSea(const SkyStats& sky);
  void ShowMist(const SkyStats& sky, Random& weather);

  std::vector<SkyStats> skies;
  CloudController* leftCloud = nullptr;
  CloudController* rightCloud = nullptr;
  Glitter* glitter = nullptr;
  SceneObject* mist = nullptr;
  SpriteRenderer* background = nullptr;
  FillImage* farSea = nullptr;
  SpriteRenderer* sheen = nullptr;
  NearSea* nearSea = nullptr;
  std::optional<CloudTeleporter> _teleporter;
};

}  // namespace warfleet::battle
