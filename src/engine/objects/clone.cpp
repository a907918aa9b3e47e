#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet {

struct Cloner {
  static SceneObject& Copy(const SceneObject& source, Scene& scene, SceneObject* parent, std::string name) {
    SceneObject& copy = Cloner().CopyWithFields(source, scene, std::move(name));
    copy._parent = parent;
    std::vector<SceneObject*>& siblings = parent ? parent->_children : scene._roots;
    siblings.push_back(&copy);
    copy.UpdateLive();
    return copy;
  }

 private:
  struct Step {
    ptrdiff_t offset;  // of a field, from the component's start
    const Kind* kind;
    bool hasNoReferences;
  };
  using CopyPlan = std::vector<Step>;  // for all fields of one class; determined once
  struct Pair {
    const Component* from;
    Component* to;
  };
  std::vector<Pair> _pairs;
  std::vector<const SceneObject*> _copied;  // each points to its copy until the Cloner is destroyed

  Cloner() = default;
  ~Cloner() {
    for (const SceneObject* object : _copied) object->_copy = nullptr;
  }

  SceneObject& CopyWithFields(const SceneObject& source, Scene& scene, std::string name) {
    SceneObject& copy = CopyObject(source, scene, std::move(name));
    for (const Pair& pair : _pairs) CopyFields(pair);
    return copy;
  }

  SceneObject& CopyObject(const SceneObject& source, Scene& scene, std::string name) {
    SceneObject& copy = scene.GetArena().Make<SceneObject>(scene, std::move(name));
    static_cast<ObjectSettings&>(copy) = source;
    copy._active = source._active;
    if (!scene.IsLive()) copy.atPoint = source.atPoint;  // only used while templates are built
    source._copy = &copy;                                // references to the source will point to its copy
    _copied.push_back(&source);                          // the destructor clears `_copy`

    copy._components.reserve(source._components.size());
    for (const Component* component : source._components) {
      if (component->_removed) continue;
      Component& made = copy.Add(component->Type());
      made._enabled = component->_enabled;
      _pairs.push_back({component, &made});  // their fields are copied once all objects have a copy
    }

    copy._children.reserve(source._children.size());
    for (const SceneObject* child : source._children) {
      if (child->_removed) continue;
      SceneObject& made = CopyObject(*child, scene, child->name);
      made._parent = &copy;
      copy._children.push_back(&made);
    }
    return copy;
  }

  static char* Start(const Component& component) {
    return static_cast<char*>(const_cast<void*>(dynamic_cast<const void*>(&component)));
  }

  // Lists all fields, including those of records, by their offset from the component's start.
  static void AddSteps(Fields& fields, const char* start, CopyPlan& plan) {
    for (const Field& field : fields.All()) {
      if (field.kind->type == Kind::Type::Record) {
        Fields inner;
        field.kind->addFields(field.value, inner);
        AddSteps(inner, start, plan);
      } else {
        const ptrdiff_t offset = static_cast<const char*>(field.value) - start;
        plan.push_back({offset, field.kind, detail::HasNoReferences(*field.kind)});
      }
    }
  }

  // AddFields() notes the addresses of this component's fields. The offsets are the same in all components of a class.
  static const CopyPlan& PlanFor(const Component& component) {
    static std::unordered_map<const ComponentType*, CopyPlan> plans;  // for the main thread, the only one that copies
    const ComponentType& type = component.Type();
    if (const auto known = plans.find(&type); known != plans.end()) return known->second;

    CopyPlan plan;
    Fields fields;
    const_cast<Component&>(component).AddFields(fields);
    AddSteps(fields, Start(component), plan);
    for (const Step& step : plan) {
      const bool isInside = step.offset >= 0 && step.offset < static_cast<ptrdiff_t>(type.size);
      if (!isInside) throw std::logic_error(type.name + "::AddFields lists a field outside the component");
    }
    return plans.emplace(&type, std::move(plan)).first->second;
  }

  static void CopyFields(const Pair& pair) {
    const CopyPlan& plan = PlanFor(*pair.from);
    char* const from = Start(*pair.from);
    char* const to = Start(*pair.to);
    for (const Step& step : plan) {
      if (step.hasNoReferences) {
        step.kind->copy(to + step.offset, from + step.offset);
      } else {
        CopyValue(*step.kind, to + step.offset, from + step.offset);
      }
    }
  }

  static bool IsCopied(const SceneObject* object) { return object && object->_copy; }

  // Copies a value. References between copied objects are redirected to the copies.
  static void CopyValue(const Kind& kind, void* to, void* from) {
    switch (kind.type) {
      case Kind::Type::Object: return CopyObjectReference(to, from);
      case Kind::Type::Component: return CopyComponentReference(kind, to, from);
      case Kind::Type::List: return CopyList(kind, to, from);
      case Kind::Type::Record: return CopyRecord(kind, to, from);
      default: kind.copy(to, from);
    }
  }

  static void CopyObjectReference(void* to, const void* from) {
    SceneObject* const object = *static_cast<SceneObject* const*>(from);
    *static_cast<SceneObject**>(to) = IsCopied(object) ? object->_copy : object;
  }

  static void CopyComponentReference(const Kind& kind, void* to, void* from) {
    const Component* const component = kind.component(from);
    if (component && IsCopied(component->_object)) {
      kind.tryRefer(to, CopyOf(*component));  // converts it to the class or interface that the field refers to
    } else {
      kind.copy(to, from);
    }
  }

  static void CopyList(const Kind& kind, void* to, void* from) {
    kind.resize(to, kind.size(from));
    for (size_t i = 0; i < kind.size(from); ++i) CopyValue(*kind.element, kind.item(to, i), kind.item(from, i));
  }

  static void CopyRecord(const Kind& kind, void* to, void* from) {
    Fields toFields, fromFields;
    kind.addFields(to, toFields);
    kind.addFields(from, fromFields);
    for (size_t i = 0; i < fromFields.All().size(); ++i) {
      const Field& source = fromFields.All()[i];
      CopyValue(*source.kind, toFields.All()[i].value, source.value);
    }
  }

  // Returns the component at the same place in the copied object. Removed components have no copy.
  static Component* CopyOf(const Component& component) {
    size_t place = 0;
    for (const Component* other : component._object->_components) {
      if (other == &component) break;
      if (!other->_removed) ++place;
    }
    const std::vector<Component*>& copies = component._object->_copy->_components;
    return place < copies.size() ? copies[place] : nullptr;
  }
};

SceneObject& CloneInto(const SceneObject& source, Scene& scene, SceneObject* parent, std::string name) {
  return Cloner::Copy(source, scene, parent, std::move(name));
}

SceneObject& Templates::Clone(const SceneObject& source, SceneObject& parent) {
  return Cloner::Copy(source, parent.GetScene(), &parent, source.name + "(Clone)");
}

SceneObject& Templates::Clone(const SceneObject& source, Scene& scene) {
  return Cloner::Copy(source, scene, nullptr, source.name + "(Clone)");
}

}  // namespace warfleet
