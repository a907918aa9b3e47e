/*
 * Stands in for a publisher's adverts with panels from one template, of which each answers to one
 * kind of advert. A request finds the panel by its kind and shows it; timer, buttons and hide
 * requests all end in Close, which reports back through the stored handler. A panel holds one
 * handler at a time, so a new request first closes the advert that is showing.
 */
#include "publisher/placeholders.h"

#include "engine/base/enums.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/rect.h"
#include "publisher/orb_sdk_manager.h"

namespace warfleet::publisher {

static const RegisterComponents<PlaceholderAdvert> registered;
static constexpr bool watchedToEnd = true, notWatchedToEnd = false;  // only the first earns a reward

// Returns the parent of all placeholders. It is a child of the manager, so it survives scene changes.
static SceneObject& Placeholders() {
  static Ref<SceneObject> placeholders;
  if (!placeholders)
    placeholders = Templates::Clone(Templates::Load("PlaceholderAdverts"), OrbSDKManager::Instance().GameObject());
  return *placeholders.Get();
}

static PlaceholderAdvert& PlaceholderOf(AdParams::AdType adType) {
  for (PlaceholderAdvert* const advert : Placeholders().FindAllBelow<PlaceholderAdvert>()) {
    if (advert->adType == adType) return *advert;
  }
  throw std::runtime_error("There is no placeholder for adverts of the kind " + NameOf(adType));
}

// The handler is wrapped so that events arriving after the owner is gone are dropped.
void ShowPlaceholder(const TaskOwner& owner, AdParams::AdType adType, Vector2 place, TellOfAdvert tell) {
  PlaceholderOf(adType).Show(
      place, [live = owner.AliveFlag(), tell = std::move(tell)](AdParams::AdStatus status, bool isEarned) {
        if (*live) tell(status, isEarned);
      });
}
void HidePlaceholder(AdParams::AdType adType) { PlaceholderOf(adType).Close(notWatchedToEnd); }

void PlaceholderAdvert::AddFields(Fields& fields) {
  fields.Add("adType", adType);
  fields.Add("panel", panel).Child("Panel");
  fields.Add("seconds", seconds).Within(0, 60);
  fields.Add("isPlaced", isPlaced);
  fields.Operation("Close", [this] { Close(watchedToEnd); });
  fields.Operation("Skip", [this] { Close(notWatchedToEnd); });
  fields.Operation("Click", [this] {
    const TellOfAdvert tell = _tell;  // a copy, because the call may close the advert
    if (tell) tell(AdParams::AD_CLICK, notWatchedToEnd);
  });
}

// Moves an icon to its place on the screen.
static void MoveTo(Vector2 place, SceneObject& panel, SceneObject& screen) {
  screen.Get<ui::Canvas>().Layout();
  ui::Rect& rect = ui::Rect::Of(panel);
  // The room is what the panel leaves free, so place (1, 1) still fits: with a screen 1000 wide
  // and a panel 100 wide, x = 0.5 gives left = 450.
  const Vector2 room = ui::Rect::Of(screen).Size() - Vector2{rect.width, rect.height};
  rect.left = room.x * place.x;
  rect.top = room.y * place.y;
  rect.Changed();
}

void PlaceholderAdvert::Show(Vector2 place, TellOfAdvert tell) {
  Close(notWatchedToEnd);
  _tell = tell;
  _secondsLeft = seconds;
  GameObject().SetActive(true);
  if (isPlaced) MoveTo(place, *panel, GameObject());
  // Calls the parameter, not _tell, and comes last, because the handler may close the advert and
  // so empty _tell.
  tell(AdParams::AD_SHOW_SUCCESS, notWatchedToEnd);
}

void PlaceholderAdvert::Close(bool isEarned) {
  GameObject().SetActive(false);
  // Emptied before the call, so a second Close reports nothing and a handler that shows the advert
  // again keeps its new _tell.
  const TellOfAdvert tell = std::exchange(_tell, {});
  if (tell) tell(AdParams::AD_CLOSE, isEarned);
}

void PlaceholderAdvert::ShowFrame(float) {
  if (_secondsLeft <= 0) return;
  // Unscaled time keeps the countdown independent of the game's speed.
  _secondsLeft -= GetScene().GetClock().UnscaledDeltaTime();
  if (_secondsLeft <= 0) Close(watchedToEnd);
}

}  // namespace warfleet::publisher
