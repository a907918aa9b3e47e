// What lies behind a battle: the sky of its level with clouds and mist, and a coast on the horizon.
#pragma once

#include "battle/updaters.h"
#include "core/collections.h"
#include "engine/base/random.h"
#include "engine/objects/template.h"

namespace warfleet {
class Camera;
class FillImage;
class IRandomGenerator;
class Picture;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

// Stands so many metres behind the battle: the farther, the less it moves and grows when the view does. Its places and
// sizes are those that it has out there; heights count from the horizon.
class FarAway final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  float distance = 290;
};

// The sea behind the ships. Its far edge is the horizon, which keeps its height in the view.
class SeaToHorizon final : public Component {
 public:
  void BeforeDraw(Painter& painter) const override;
};

// The light of sun or moon on the water.
class Glitter final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  float sunPosition = 0;  // from the middle of the sky's picture, in shares of its width
};

// The sea before the ships: the nearer a swell, the darker.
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

// One of the seven looks that a sky can have.
struct SkyStats {
  void AddFields(Fields& fields);

  std::string skyMaterial;  // "Skybox1-Morning"
  Colour tint;              // of all that this sky lights
  float lamps = 0;          // how bright windows shine
  float sunPosition = 0;
  Colour glitterColour;
  Colour horizonColour;  // of the sea where it meets the sky
  Colour seaColour;
  Colour deepColour;
  Colour coastColour;  // the haze before a coast
  Template<SpriteRenderer> clouds;
  Colour cloudColour;
  float cloudYPosition = 0;
  float movementSpeedInMPerS = 5;
  Colour mistColour;
  float mistYPosition = 0;
  Colour fogColour;  // that hides cruisers
};

// What is seen on the horizon of a level; on the open sea nothing.
class BackgroundImageStats final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // On wider screens it lies higher or lower.
  Vector2 FindPosition(float cameraAspectRatio) const;

  const Picture* sprite = nullptr;
  float size = 100;  // times that of the drawing
  Vector2 positionAt4to3;
  float yPositionAt16to9 = 0;
  Colour colour;
  bool flipX = false;
};

// A formation of clouds that drifts to the right.
class CloudController final : public Component {
 public:
  // Again for another sky: its clouds replace those of the last.
  void Initialise(const SkyStats& skyStats);
  void ShowStep(float deltaTime) override;
  float X() const { return GameObject().at.x; }
  void SetX(float x) { GameObject().at.x = x; }
  float Width() const { return _width; }

 private:
  SceneObject* _formation = nullptr;
  float _width = 0;
  float _speed = 0;
};

// Two formations drift by for ever: when the right one is out of sight, it comes back on the left.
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
  // The first one, with a complaint in the log, when there is none of that name.
  const SkyStats& FindSky(const std::string& skyMaterialName) const;
  // The weather says where its clouds begin.
  void Initialise(Camera& camera, const std::string& skyMaterialName, const BackgroundImageStats& background,
                  IUpdater& updater, Random& weather = Random::Shared());

 private:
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
