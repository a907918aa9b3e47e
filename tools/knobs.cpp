/*
 * Scales chosen numbers inside loaded templates up or down. ReadKnobs turns each entry of a file
 * into pointers to the matching float fields and notes their usual values; Turn then writes a
 * scaled value through each pointer. The templates and their lists have to stay in place as long
 * as the knobs are used.
 */
#include "knobs.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include "engine/objects/fields.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/templates.h"
#include "plan_words.h"

namespace warfleet {

// Finds the numbers in all fields with these names, including those of list items.
static void Collect(Fields& fields, const std::vector<std::string>& names, std::vector<float*>& values) {
  for (const Field& field : fields.All()) {
    const Kind& kind = *field.kind;
    const bool isNamed = std::ranges::find(names, field.name) != names.end();
    if (kind.type == Kind::Type::Float && isNamed) {
      values.push_back(static_cast<float*>(field.value));
    } else if (kind.type == Kind::Type::List && kind.element->addFields) {
      // Lists are searched whatever their own name is. `below` only describes an item, so the
      // pointers found in it remain valid when it is gone.
      for (size_t i = 0; i < kind.size(field.value); ++i) {
        Fields below;
        kind.element->addFields(kind.item(field.value, i), below);
        Collect(below, names, values);
      }
    }
  }
}

static void Collect(SceneObject& object, const std::vector<std::string>& names, std::vector<float*>& values) {
  for (Component* component : object.Components()) {
    Fields fields;
    component->AddFields(fields);
    Collect(fields, names, values);
  }
  for (SceneObject* child : object.Children()) Collect(*child, names, values);
}

std::vector<Knob> ReadKnobs() {
  std::vector<Knob> knobs;
  const char* const file = std::getenv("KNOBS");
  std::ifstream in(file ? file : "");
  for (std::string name, templates, fields; in >> name >> templates >> fields;) {
    Knob& knob = knobs.emplace_back();
    in >> knob.amount;
    knob.isPerk = fields == "perks";
    for (const std::string& one : Split(templates, ',')) {
      Collect(Templates::Load(one), knob.isPerk ? std::vector<std::string>{"by"} : Split(fields, ','), knob.values);
    }
    if (knob.values.empty()) throw std::runtime_error(name + " changes nothing");
    // Has to happen before the first Turn, which overwrites these numbers.
    for (const float* value : knob.values) knob.usual.push_back(*value);
  }
  return knobs;
}

void Turn(std::vector<Knob>& knobs, uint64_t raised) {
  for (size_t i = 0; i < knobs.size(); ++i) {
    const Knob& knob = knobs[i];
    const bool isRaised = raised >> i & 1;
    // An amount of 0.2 turns a damage of 50 into 60 or 41.67, and a perk of 1.1 into 1.12 or
    // 1.083. Both start from the usual value, so repeated turns don't add up.
    const float factor = isRaised ? 1 + knob.amount : 1 / (1 + knob.amount);
    const float base = knob.isPerk ? 1.0f : 0.0f;
    for (size_t value = 0; value < knob.values.size(); ++value)
      *knob.values[value] = base + (knob.usual[value] - base) * factor;
  }
}

}  // namespace warfleet
