// Stand-ins for adverts, for whoever has no publisher's SDK at hand. They open, are clicked and closed, and tell so.
#pragma once

#include <functional>

#include "engine/objects/scene_object.h"
#include "publisher/sdk.h"

namespace warfleet::publisher {

// Whether a video was watched to its end is said when it closes.
using TellOfAdvert = std::function<void(AdParams::AdStatus status, bool isEarned)>;

// It tells for as long as its owner lives. The place matters for icons: shares of the way from the upper left corner to
// the lower right one.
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
