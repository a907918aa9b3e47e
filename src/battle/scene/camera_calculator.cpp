#include "battle/scene/camera_calculator.h"

#include "battle/hulls/i_cruiser.h"
#include "core/camera.h"
#include "core/time.h"
#include "data/model/settings.h"
#include "engine/files/picture.h"

namespace warfleet::battle {

void CameraCalculatorSettings::FitTo(float cameraAspectRatio) {
  constexpr float minOrthographicSize = 5;
  _aspectRatio = cameraAspectRatio;
  _validOrthographicSizes = {minOrthographicSize,
                             DEFAULT_ASPECT_RATIO / cameraAspectRatio * DEFAULT_MAX_ORTHOGRAPHIC_SIZE};
  const float halfWidth = _validOrthographicSizes.Max * cameraAspectRatio;
  _cameraVisibleXRange = {-halfWidth, halfWidth};
}

float CameraCalculator::FindCameraOrthographicSize(const ICruiser& cruiser) const {
  constexpr float bossWidth = 30;  // a boss is shown as a unit, so the size of its cruiser doesn't count
  const float width = cruiser.IsCruiser() ? cruiser.Size().x * _settings.CruiserWidthMultiplier : bossWidth;
  return std::max(width / _camera.Aspect() * 0.5f, _settings.ValidOrthographicSizes().Min);
}

// Returns the height of the highest building that the hull has room for, or of a bomber above it if that is higher.
static float HighestPointOver(const Picture& hull) {
  constexpr float highestBuilding = 3.8f, factoryWithAircraft = 6;  // heights above their slots
  constexpr float bomber = 17.3f;  // height above the hull's origin, including its health bar
  float highest = bomber;
  for (const auto& [name, slot] : hull.points) {
    if (!name.starts_with("slot-")) continue;
    const float building = name.starts_with("slot-Deck") ? factoryWithAircraft : highestBuilding;
    highest = std::max(highest, slot.y + building);
  }
  return highest;
}

// Returns the share of the view's height that the bar at the top of the display covers. The display is scaled so that
// its least width and its least height both fit into the window.
static float ShareOfUpperBar(float aspect) {
  constexpr float barHeight = 124, leastWidth = 1920, leastHeight = 900;  // in units of the display
  return barHeight / std::max(leastHeight, leastWidth / aspect);
}

// Returns the smallest size at which the bar at the top of the display hides neither a building on the highest mast
// nor a bomber over the cruiser.
float CameraCalculator::FindSizeBelowBar(const ICruiser& cruiser) const {
  const Picture* const drawing = cruiser.Sprite();
  if (!drawing) return 0;
  const float heightAboveWater = cruiser.Position().y + HighestPointOver(*drawing) - _settings.MaxWaterPositionY;
  const float shareFromWaterToBar = 1 - _settings.WaterProportion - ShareOfUpperBar(_camera.Aspect());
  const float heightOfView = heightAboveWater / shareFromWaterToBar;
  return heightOfView / 2;  // a camera's size is half the height of its view
}

Vector2 CameraCalculator::FindCruiserCameraPosition(const ICruiser& cruiser, float orthographicSize) const {
  const float x = cruiser.Position().x;
  const float shift = cruiser.Size().x * _settings.CruiserCameraPositionAdjustmentMultiplier;
  const float towardsMiddle = x < 0 ? shift : -shift;
  return {x + towardsMiddle, FindCameraYPosition(orthographicSize)};
}

float CameraCalculator::FindCameraYPosition(float desiredOrthographicSize) const {
  return _settings.MaxWaterPositionY + desiredOrthographicSize -
         2 * desiredOrthographicSize * _settings.WaterProportion;
}

Range<float> CameraCalculator::FindValidCameraXPositions(float desiredOrthographicSize) const {
  const Range<float>& sizes = _settings.ValidOrthographicSizes();
  const Range<float>& visible = _settings.CameraVisibleXRange();
  const float halfWidth = Clamp(desiredOrthographicSize, sizes.Min, sizes.Max) * _camera.Aspect();
  return {visible.Min + halfWidth, visible.Max - halfWidth};
}

Range<float> CameraCalculator::FindReachableXPositions(float desiredOrthographicSize) const {
  const float x = _camera.Position().x, size = _camera.OrthographicSize();
  const float widest = _settings.ValidOrthographicSizes().Max;
  // What is beyond the valid positions shrinks as the player zooms out, because the widest view has no room for it.
  const float shareKept = size < widest ? Clamp((widest - desiredOrthographicSize) / (widest - size), 0, 1) : 0;

  const Range<float> validNow = FindValidCameraXPositions(size);
  Range<float> reachable = FindValidCameraXPositions(desiredOrthographicSize);
  reachable.Min -= shareKept * std::max(0.0f, validNow.Min - x);
  reachable.Max += shareKept * std::max(0.0f, x - validNow.Max);
  return reachable;
}

Vector2 CameraCalculator::FindZoomingCameraPosition(Vector2 zoomTarget, Vector2 targetViewportPosition,
                                                    float newCameraOrthographicSize) const {
  const float height = 2 * newCameraOrthographicSize, width = height * _camera.Aspect();
  return zoomTarget + Vector2{width * (0.5f - targetViewportPosition.x), height * (0.5f - targetViewportPosition.y)};
}

using Levels = std::array<float, 9>;

// Clamps levels that are out of range, which a saved game may contain.
static float FindMultiplier(const Levels& multipliers, int level) {
  return multipliers[std::clamp(level, 1, static_cast<int>(multipliers.size())) - 1];
}

float ZoomLevelConverter::LevelToMultiplier(int level) {
  static constexpr Levels multipliers{0.1f, 0.2f, 0.4f, 0.8f, 1, 1.5f, 2, 4, 8};
  return FindMultiplier(multipliers, level);
}

float ScrollLevelConverter::LevelToMultiplier(int level) {
  static constexpr Levels multipliers{0.2f, 0.4f, 0.6f, 0.8f, 1, 1.5f, 2, 4, 8};
  return FindMultiplier(multipliers, level);
}

float ZoomCalculator::FindOrthographicSizeDelta(float inputDelta) const {
  const float shareOfWidestView = _camera.OrthographicSize() / _settings.ValidOrthographicSizes().Max;
  return _zoomScale * std::abs(inputDelta) * shareOfWidestView * _time.UnscaledDeltaTime() *
         ZoomLevelConverter::LevelToMultiplier(_settingsManager.ZoomSpeedLevel());
}

float ScrollCalculator::FindScrollStep() const {
  const float shareOfWidestView = _camera.OrthographicSize() / _settings.ValidOrthographicSizes().Max;
  return _scrollMultiplier * shareOfWidestView * _time.UnscaledDeltaTime() *
         ScrollLevelConverter::LevelToMultiplier(_settingsManager.ScrollSpeedLevel());
}

}  // namespace warfleet::battle
