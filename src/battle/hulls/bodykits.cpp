/*
 * Derives a bodykit's picture, look and string keys from its hull type and its object's name, and
 * finds bodykits by index. Loading throws on an unknown hull or a wrong name, so
 * Cruiser::ApplyBodykit can use the keys without checking them.
 */
#include "battle/hulls/bodykits.h"

#include "data/content/static_prefab_keys.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

static const RegisterComponents<Bodykit> registered;

void Bodykit::AddFields(Fields& fields) { fields.Add("cruiserType", cruiserType); }

constexpr std::string_view NamePrefix = "Bodykit";  // each bodykit's template is named this, followed by a number

void Bodykit::OnLoaded() {
  if (!data::StaticPrefabKeys::Hulls::Find(cruiserType))
    throw std::runtime_error("there is no hull called \"" + cruiserType + '"');
  bodykitImage = pictures::Find("hull-" + cruiserType);
  look = GameObject().name;
  if (!look.starts_with(NamePrefix)) throw std::runtime_error("a bodykit's name must start with \"Bodykit\"");
  nameKey = look;
  // Only the part after the prefix is kept: "Bodykit7" gives the keys "Bodykit7" and
  // "BodykitDescription7".
  descriptionKey = "BodykitDescription" + look.substr(NamePrefix.size());
  if (SpriteRenderer* const renderer = GameObject().Find<SpriteRenderer>()) {
    renderer->sprite = bodykitImage;
    renderer->paint.look = look;
  }
}

const Bodykit* FindBodykit(int index) {
  // A negative index therefore means that no bodykit is worn, and the cruiser keeps its own
  // picture and name.
  if (index < 0) return nullptr;
  const std::string name = "BattleScene/Bodykits/" + data::IndexedName("Bodykit", index);
  return Templates::Exists(name) ? Templates::Load(name).Find<Bodykit>() : nullptr;
}

}  // namespace warfleet::battle
