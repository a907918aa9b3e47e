/*
 * Fills in a captain's missing name and picture on loading, both derived from the name of its
 * object.
 */
#include "core/captain_exo.h"

#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/picture.h"
#include "engine/sprites.h"

namespace warfleet {

static const RegisterComponents<CaptainExo> registered;

void CaptainExo::AddFields(Fields& fields) {
  fields.Add("captainName", captainName);
  fields.Add("captainExoImage", captainExoImage);
}

void CaptainExo::OnLoaded() {
  if (captainName.empty()) captainName = GameObject().name;
  if (!captainExoImage) {
    // An object named "Rex" gets "cap-Rex" if that picture exists.
    const std::string picture = "cap-" + GameObject().name;
    captainExoImage = pictures::Find(pictures::Exists(picture) ? picture : "cap-Unknown");
  }
  // Runs after the image is chosen; a sprite that is already set stays.
  SpriteRenderer* const renderer = GameObject().Find<SpriteRenderer>();
  if (renderer && !renderer->sprite) renderer->sprite = captainExoImage;
}

}  // namespace warfleet
