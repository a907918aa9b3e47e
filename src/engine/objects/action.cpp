/*
 * Finds an operation by its name when it is needed: ForOperation collects the fields of one
 * component after another until a name matches, Run calls what it finds, and Exists makes the same
 * search with a function that does nothing.
 */
#include "engine/objects/action.h"

#include "engine/base/log.h"
#include "engine/objects/fields.h"

namespace warfleet {

void Action::AddFields(Fields& fields) {
  fields.Add("target", target).Optional();
  fields.Add("operation", operation);
}

template <class Do>
static bool ForOperation(const Action& action, Do act) {
  if (!action.target) return false;
  for (Component* component : action.target->Components()) {
    if (component->IsRemoved()) continue;
    Fields fields;
    component->AddFields(fields);
    for (const Operation& operation : fields.Operations()) {
      if (operation.name != action.operation) continue;
      // The search ends here, so if several components have this operation, only the first that
      // isn't removed runs it.
      act(operation);
      return true;
    }
  }
  return false;
}

void Action::Run() const {
  if (!target || target->IsRemoved()) return;
  const std::string name = target->name + "." + operation;
  const bool isKnown = ForOperation(*this, [](const Operation& known) { known.call(); });
  if (!isKnown) log::Error("There is no operation " + name + ".");
}

bool Action::Exists() const {
  return ForOperation(*this, [](const Operation&) {});
}

}  // namespace warfleet
