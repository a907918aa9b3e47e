// The fields of a class that designers can set, listed once in its AddFields. Templates, scenes, copies, saved games
// and the network all use that list. Include this only in source files.
#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/enums.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"

namespace warfleet {

class AudioClip;
class Fields;
class Picture;

// Constructor tag for objects that are about to be filled from a file, and so need no initial values.
struct Blank {};

// Type-erased access to the values of one type.
struct Kind {
  enum class Type {
    Bool,
    Int,
    Long,
    Float,
    Double,
    Text,
    Enum,
    Vector,
    Colour,
    List,
    Record,
    Object,
    Component,
    Template,
    Picture,
    Clip,
    Map,
    Optional,
    Shared,  // only in saved records
  };

  Type type;
  void (*copy)(void* to, const void* from) = nullptr;
  // For Int, Long and Enum.
  int64_t (*number)(const void*) = nullptr;
  void (*setNumber)(void*, int64_t) = nullptr;
  const char* names = nullptr;  // for Enum: "Utility=1 Mast Bow"
  // For List; `element` also for Map, Optional and Shared, `size` also for Map.
  const Kind* element = nullptr;
  size_t (*size)(const void*) = nullptr;
  void* (*item)(void*, size_t) = nullptr;
  void (*resize)(void*, size_t) = nullptr;
  // For Record.
  void (*addFields)(void*, Fields&) = nullptr;
  bool (*hasNoReferences)() = nullptr;  // no field refers to an object, so a plain copy is enough
  std::string_view savedName;           // T::SavedName, the name of the class in saved files
  void (*afterLoad)(void*) = nullptr;   // T::OnDeserializedMethod, called once everything has been read
  // For Map. `each` calls back for each entry; `insert` adds an empty one, or returns null if the key exists.
  const Kind* key = nullptr;
  void (*each)(void*, const std::function<void(const void* key, void* value)>&) = nullptr;
  void* (*insert)(void*, const void* key) = nullptr;
  // For Optional and Shared. `held` returns the value or null; `create` makes a new value.
  void* (*held)(const void*) = nullptr;
  void* (*create)(void*) = nullptr;
  // For Component. `component` returns the component that the field refers to. `tryRefer` changes it, or clears it
  // and returns false if the new component has the wrong class.
  Component* (*component)(const void*) = nullptr;
  bool (*tryRefer)(void* field, Component*) = nullptr;
  // For Template: whether the root object, or one below it, has the required component.
  bool (*fits)(const SceneObject&) = nullptr;
  std::string_view className;  // for Component, Template, Enum and Record
};

// A field listed in AddFields, with the rules for its value in files.
struct Field {
  std::string_view name;
  void* value;
  const Kind* kind;
  double low = -std::numeric_limits<double>::infinity();
  double high = std::numeric_limits<double>::infinity();
  bool isOptional = false;
  bool isMain = false;
  std::string_view child;

  // Sets inclusive limits. Meant for numbers where a wrong value would only be noticed in a battle.
  Field& Within(double lowest, double highest) {
    low = lowest;
    high = highest;
    return *this;
  }
  // Allows a reference to be empty.
  Field& Optional() {
    isOptional = true;
    return *this;
  }
  // Sets the default target of a reference: "." is the object itself, "A/B" a descendant.
  Field& Child(std::string_view path) {
    child = path;
    return *this;
  }
  // Makes this the main field, the one that `Component: value` sets. By default, that is the first field in the list.
  Field& Main() {
    isMain = true;
    return *this;
  }
};

// A function that files can refer to by name, as buttons do: "/.Hide".
struct Operation {
  std::string_view name;
  std::function<void()> call;
};

template <class T>
const Kind& KindOf();

class Fields {
 public:
  Fields() {
    constexpr size_t usualNumber = 40;  // avoids growing the list field by field
    _fields.reserve(usualNumber);
  }
  template <class T>
  Field& Add(std::string_view name, T& value) {
    return _fields.emplace_back(Field{name, &value, &KindOf<T>()});
  }
  void Operation(std::string_view name, std::function<void()> call) { _operations.push_back({name, std::move(call)}); }

  std::vector<Field>& All() { return _fields; }
  const std::vector<struct Operation>& Operations() const { return _operations; }
  Field* Find(std::string_view name) {
    for (Field& field : _fields) {
      if (field.name == name) return &field;
    }
    return nullptr;
  }

 private:
  std::vector<Field> _fields;
  std::vector<struct Operation> _operations;
};

namespace detail {

template <class T>
concept Enumeration = std::is_enum_v<T>;
template <class T>
concept Record = std::is_class_v<T> && requires(T& record, Fields& fields) { record.AddFields(fields); };

// Values without references to objects can be copied as they are. References must be redirected to the copied objects.
inline bool HasNoReferences(const Kind& kind) {
  switch (kind.type) {
    case Kind::Type::Object:
    case Kind::Type::Component: return false;
    case Kind::Type::List: return HasNoReferences(*kind.element);
    case Kind::Type::Record: return kind.hasNoReferences && kind.hasNoReferences();
    default: return true;
  }
}

template <class T>
struct KindMaker {
  static_assert(Record<T>,
                "a field must be a number, text, enumeration with NamesOf, list, reference, or a type with AddFields");
  static Kind Make() {
    Kind kind{.type = Kind::Type::Record,
              .addFields = [](void* value, Fields& fields) { static_cast<T*>(value)->AddFields(fields); },
              .className = ClassName<T>()};
    // FieldsHaveNoReferences() creates a T. If it finds no references, values of this type are simply assigned.
    if constexpr (std::is_default_constructible_v<T> && std::is_copy_assignable_v<T>) {
      kind.hasNoReferences = [] {
        static const bool answer = FieldsHaveNoReferences();  // creates a T, so it runs only when it is needed
        return answer;
      };
    }
    if constexpr (requires { T::SavedName; }) kind.savedName = T::SavedName;
    if constexpr (requires(T& record) { record.OnDeserializedMethod(); }) {
      kind.afterLoad = [](void* value) { static_cast<T*>(value)->OnDeserializedMethod(); };
    }
    return kind;
  }
  static bool FieldsHaveNoReferences() {
    T example;
    Fields fields;
    example.AddFields(fields);
    return std::ranges::all_of(fields.All(), [](const Field& field) { return HasNoReferences(*field.kind); });
  }
};
template <class T, Kind::Type type>
struct PlainKind {
  static Kind Make() { return {.type = type}; }
};
template <class T, Kind::Type type>
struct WholeKind {
  static Kind Make() {
    return {.type = type,
            .number = [](const void* value) { return static_cast<int64_t>(*static_cast<const T*>(value)); },
            .setNumber = [](void* value, int64_t number) { *static_cast<T*>(value) = static_cast<T>(number); }};
  }
};
template <>
struct KindMaker<bool> : PlainKind<bool, Kind::Type::Bool> {};
template <>
struct KindMaker<int> : WholeKind<int, Kind::Type::Int> {};
template <>
struct KindMaker<uint32_t> : WholeKind<uint32_t, Kind::Type::Long> {};
template <>
struct KindMaker<int64_t> : WholeKind<int64_t, Kind::Type::Long> {};
template <>
struct KindMaker<float> : PlainKind<float, Kind::Type::Float> {};
template <>
struct KindMaker<double> : PlainKind<double, Kind::Type::Double> {};
template <>
struct KindMaker<std::string> : PlainKind<std::string, Kind::Type::Text> {};
template <>
struct KindMaker<Vector2> : PlainKind<Vector2, Kind::Type::Vector> {};
template <>
struct KindMaker<Colour> : PlainKind<Colour, Kind::Type::Colour> {};
template <>
struct KindMaker<const Picture*> : PlainKind<const Picture*, Kind::Type::Picture> {};
template <>
struct KindMaker<const AudioClip*> : PlainKind<const AudioClip*, Kind::Type::Clip> {};
template <>
struct KindMaker<SceneObject*> : PlainKind<SceneObject*, Kind::Type::Object> {};

template <Enumeration T>
struct KindMaker<T> {
  static Kind Make() {
    Kind kind = WholeKind<T, Kind::Type::Enum>::Make();
    kind.names = NamesOf(T{});
    kind.className = ClassName<T>();
    return kind;
  }
};
template <class T>
struct KindMaker<std::vector<T>> {
  static Kind Make() {
    return {.type = Kind::Type::List,
            .element = &KindOf<T>(),
            .size = [](const void* list) { return static_cast<const std::vector<T>*>(list)->size(); },
            .item = [](void* list, size_t i) -> void* { return &(*static_cast<std::vector<T>*>(list))[i]; },
            .resize = [](void* list, size_t size) { static_cast<std::vector<T>*>(list)->resize(size); }};
  }
};
template <class K, class T>
struct KindMaker<std::map<K, T>> {
  using Map = std::map<K, T>;
  static Kind Make() {
    return {.type = Kind::Type::Map,
            .element = &KindOf<T>(),
            .size = [](const void* map) { return static_cast<const Map*>(map)->size(); },
            .key = &KindOf<K>(),
            .each =
                [](void* map, const std::function<void(const void*, void*)>& call) {
                  for (auto& [key, value] : *static_cast<Map*>(map)) call(&key, &value);
                },
            .insert = [](void* map, const void* key) -> void* {
              const auto [entry, isNew] = static_cast<Map*>(map)->try_emplace(*static_cast<const K*>(key));
              return isNew ? &entry->second : nullptr;  // null if the key exists already
            }};
  }
};
template <class T>
struct KindMaker<std::optional<T>> {
  static Kind Make() {
    return {.type = Kind::Type::Optional,
            .element = &KindOf<T>(),
            .held = [](const void* value) -> void* {
              const auto& optional = *static_cast<const std::optional<T>*>(value);
              return optional ? const_cast<T*>(&*optional) : nullptr;
            },
            .create = [](void* value) -> void* { return &static_cast<std::optional<T>*>(value)->emplace(); }};
  }
};
template <class T>
struct KindMaker<std::shared_ptr<T>> {
  static std::shared_ptr<T> New() {
    if constexpr (std::is_constructible_v<T, Blank>) {
      return std::make_shared<T>(Blank{});
    } else {
      return std::make_shared<T>();
    }
  }
  static Kind Make() {
    return {.type = Kind::Type::Shared,
            .element = &KindOf<T>(),
            .held = [](const void* value) -> void* { return static_cast<const std::shared_ptr<T>*>(value)->get(); },
            .create = [](void* value) -> void* {
              auto& shared = *static_cast<std::shared_ptr<T>*>(value);
              shared = New();
              return shared.get();
            }};
  }
};
template <class T>
struct KindMaker<T*> {
  using Pointer = T*;
  static Kind Make() {
    return {
        .type = Kind::Type::Component,
        .component = [](const void* field) { return dynamic_cast<Component*>(*static_cast<const Pointer*>(field)); },
        .tryRefer =
            [](void* field, Component* component) {
              T* const fitting = dynamic_cast<T*>(component);
              *static_cast<Pointer*>(field) = fitting;
              return fitting != nullptr;
            },
        .className = ClassName<T>()};
  }
};
template <class T>
struct KindMaker<Template<T>> {
  static Kind Make() {
    return {.type = Kind::Type::Template,
            .fits = [](const SceneObject& root) { return root.FindBelow<T>() != nullptr; },
            .className = ClassName<T>()};
  }
};

}  // namespace detail

template <class T>
const Kind& KindOf() {
  static const Kind kind = [] {
    Kind made = detail::KindMaker<T>::Make();
    if constexpr (std::is_copy_assignable_v<T>) {
      made.copy = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
    }
    return made;
  }();
  return kind;
}

}  // namespace warfleet
