/*
 * Completes a captain's template after loading: a missing name or picture is derived from the
 * object's name, and the picture then goes to the object's sprite renderer if there is one.
 */
#include "data/content/captain_exo.h"

#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"

namespace warfleet {

static const RegisterComponents<CaptainExo> registered;

void CaptainExo::AddFields(Fields& fields) {
  fields.Add("captainName", captainName);
  fields.Add("captainExoImage", captainExoImage);
}

void CaptainExo::OnLoaded() {
  if (captainName.empty()) captainName = GameObject().name;
  if (!captainExoImage) {
    const std::string picture = "cap-" + GameObject().name;
    captainExoImage = pictures::Find(pictures::Exists(picture) ? picture : "cap-Unknown");
  }
  SpriteRenderer* const renderer = GameObject().Find<SpriteRenderer>();
  // A sprite that is already set has priority.
  if (renderer && !renderer->sprite) renderer->sprite = captainExoImage;
}

}  // namespace warfleet
