// The designer's fields of a class, listed once in its AddFields. Templates, scenes, copies, the save file and the
// network all walk that list. Only sources include this file.
#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/component_type.h"
#include "engine/scene_object.h"
#include "engine/template.h"

namespace warfleet {

class AudioClip;
class Fields;
class Picture;

// What can be done with the values of one type, without knowing it.
struct Kind {
  enum class Type { Bool, Int, Long, Float, Double, Text, Enum, Vector, Colour, List, Record, Object, Component, Template, Picture, Clip };

  Type type;
  void (*copy)(void* to, const void* from) = nullptr;
  // Of Int, Long and Enum.
  int64_t (*number)(const void*) = nullptr;
  void (*setNumber)(void*, int64_t) = nullptr;
  const char* names = nullptr;  // of an enumeration: "Utility=1 Mast Bow"
  // Of a List.
  const Kind* element = nullptr;
  size_t (*size)(const void*) = nullptr;
  void* (*item)(void*, size_t) = nullptr;
  void (*resize)(void*, size_t) = nullptr;
  // Of a Record.
  void (*addFields)(void*, Fields&) = nullptr;
  // Of a Component: the one referred to, and whether another one could be.
  Component* (*component)(const void*) = nullptr;
  bool (*refer)(void*, Component*) = nullptr;
  // Of a Template: whether a root object has what it must have.
  bool (*fits)(const SceneObject&) = nullptr;
  std::string_view className;  // of Component, Template, Enum and Record
};

// One line of AddFields, with what a file must keep to.
struct Field {
  std::string_view name;
  void* value;
  const Kind* kind;
  double low = -std::numeric_limits<double>::infinity();
  double high = std::numeric_limits<double>::infinity();
  bool isOptional = false;
  bool isMain = false;
  std::string_view child;

  // Limits, both included: for numbers that would only show in a battle.
  Field& Within(double lowest, double highest) {
    low = lowest;
    high = highest;
    return *this;
  }
  // A reference that may stay empty.
  Field& Optional() {
    isOptional = true;
    return *this;
  }
  // Where the reference leads unless the file says otherwise: "." is the object itself, "A/B" a child.
  Field& Child(std::string_view path) {
    child = path;
    return *this;
  }
  // The field that `Component: value` sets; without one it is the first of the class itself.
  Field& Main() {
    isMain = true;
    return *this;
  }
};

// Something that a button can call by name: "/.Hide".
struct Operation {
  std::string_view name;
  std::function<void()> call;
};

template <class T>
const Kind& KindOf();

class Fields {
 public:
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

template <class T>
struct KindMaker {
  static_assert(Record<T>, "a field is a number, text, enumeration with NamesOf, list, reference, or has AddFields itself");
  static Kind Make() {
    return {.type = Kind::Type::Record,
            .addFields = [](void* value, Fields& fields) { static_cast<T*>(value)->AddFields(fields); },
            .className = ClassName<T>()};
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
template <> struct KindMaker<bool> : PlainKind<bool, Kind::Type::Bool> {};
template <> struct KindMaker<int> : WholeKind<int, Kind::Type::Int> {};
template <> struct KindMaker<uint32_t> : WholeKind<uint32_t, Kind::Type::Long> {};
template <> struct KindMaker<int64_t> : WholeKind<int64_t, Kind::Type::Long> {};
template <> struct KindMaker<float> : PlainKind<float, Kind::Type::Float> {};
template <> struct KindMaker<double> : PlainKind<double, Kind::Type::Double> {};
template <> struct KindMaker<std::string> : PlainKind<std::string, Kind::Type::Text> {};
template <> struct KindMaker<Vector2> : PlainKind<Vector2, Kind::Type::Vector> {};
template <> struct KindMaker<Colour> : PlainKind<Colour, Kind::Type::Colour> {};
template <> struct KindMaker<const Picture*> : PlainKind<const Picture*, Kind::Type::Picture> {};
template <> struct KindMaker<const AudioClip*> : PlainKind<const AudioClip*, Kind::Type::Clip> {};
template <> struct KindMaker<SceneObject*> : PlainKind<SceneObject*, Kind::Type::Object> {};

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
template <class T>
struct KindMaker<T*> {
  static Kind Make() {
    return {.type = Kind::Type::Component,
            .component = [](const void* value) {
              T* const referred = *static_cast<T* const*>(value);
              return referred ? dynamic_cast<Component*>(referred) : nullptr;
            },
            .refer = [](void* value, Component* component) {
              T* const fitting = dynamic_cast<T*>(component);
              *static_cast<T**>(value) = fitting;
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
