// Placeholder adverts for when there is no publisher's SDK. They report when they are shown, clicked and closed.
#pragma once

#include <functional>

#include "engine/objects/scene_object.h"
#include "publisher/sdk.h"

namespace warfleet::publisher {

// isEarned matters only for AD_CLOSE: whether a video was watched to the end.
using TellOfAdvert = std::function<void(AdParams::AdStatus status, bool isEarned)>;

// Shows a placeholder and reports its events to `tell` for as long as the owner exists. Only icons use `place`, which
// runs from (0, 0) in the upper left corner of the screen to (1, 1) in the lower right one.
void ShowPlaceholder(const TaskOwner& owner, AdParams::AdType adType, Vector2 place, TellOfAdvert tell);
void HidePlaceholder(AdParams::AdType adType);

class PlaceholderAdvert final : public Component {
 public:
  AdParams::AdType adType = AdParams::AD_TYPE_UNKNOW;

  void AddFields(Fields& fields) override;
  void Show(Vector2 place, TellOfAdvert tell);
  void Close(bool isEarned);
  void ShowFrame(float) override;

 private:
  SceneObject* panel = nullptr;
  float seconds = 0;  // until it closes by itself; 0: never
  bool isPlaced = false;
  float _secondsLeft = 0;
  TellOfAdvert _tell;
};

}  // namespace warfleet::publisher
