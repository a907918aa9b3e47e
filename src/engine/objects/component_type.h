// Registers component classes by name, so that templates and scenes can use them.
#pragma once

#include "engine/objects/arena.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

enum Callback : unsigned {
  CallsSimulateStep = 1,
  CallsShowStep = 2,
  CallsSimulateFrame = 4,
  CallsShowFrame = 8,
  CallsShowLate = 16,
  CallsBeforeDraw = 32,
  CallsDraw = 64,
  CallsOnTrigger = 128,
  CallsOnPointer = 256,
  HidesWhenOff = 512,  // while disabled, hides its object and all descendants; set by T::HidesWhenOff
};

namespace detail {

// Returns the name of T without namespaces: "Mortar" for warfleet::battle::Mortar.
template <class T>
constexpr std::string_view ClassName() {
  std::string_view name = __PRETTY_FUNCTION__;
  name = name.substr(name.find("T = ") + 4);
  name = name.substr(0, name.rfind(']'));
  const size_t angle = name.find('<');
  const size_t colon = name.rfind(':', angle);
  return colon == std::string_view::npos ? name : name.substr(colon + 1);
}

// Returns the callbacks that T overrides. A callback is inherited if, for example, `&T::Draw` is accessible and has the
// type of a member of Component.
template <class T>
constexpr unsigned CallbacksOf() {
  using Inherited = void (Component::*)(float);
  unsigned callbacks = 0;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::SimulateStep), Inherited>; })
    callbacks |= CallsSimulateStep;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::ShowStep), Inherited>; }) callbacks |= CallsShowStep;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::SimulateFrame), Inherited>; })
    callbacks |= CallsSimulateFrame;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::ShowFrame), Inherited>; }) callbacks |= CallsShowFrame;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::ShowLate), Inherited>; }) callbacks |= CallsShowLate;
  using InheritedDrawing = void (Component::*)(Painter&) const;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::BeforeDraw), InheritedDrawing>; })
    callbacks |= CallsBeforeDraw;
  if constexpr (!requires { requires std::is_same_v<decltype(&T::Draw), InheritedDrawing>; }) callbacks |= CallsDraw;
  using Met = void (Component::*)(Collider&);
  if constexpr (!requires {
                  requires std::is_same_v<decltype(&T::OnTriggerEnter), Met>;
                  requires std::is_same_v<decltype(&T::OnTriggerExit), Met>;
                }) {
    callbacks |= CallsOnTrigger;
  }
  using Pointed = bool (Component::*)(const PointerEvent&);
  if constexpr (!requires { requires std::is_same_v<decltype(&T::OnPointer), Pointed>; }) callbacks |= CallsOnPointer;
  if constexpr (requires { T::HidesWhenOff; }) callbacks |= HidesWhenOff;
  return callbacks;
}

}  // namespace detail

// Source files that only include scene_object.h link to this function, so it must not be inlined where T is registered.
template <class T>
[[gnu::noinline]] const ComponentType& TypeOf() {
  static const ComponentType type{std::string(detail::ClassName<T>()),
                                  [](Arena& arena) -> Component* { return &arena.Make<T>(); }, detail::CallbacksOf<T>(),
                                  sizeof(T)};
  return type;
}

const ComponentType* FindComponentType(std::string_view name);
std::vector<std::string> ComponentNames();
void RegisterComponent(const ComponentType& type);

// Registers components when the program starts. In a source file:
// static const RegisterComponents<AirFactory, NavalFactory> registered;
template <class... Components>
struct RegisterComponents {
  RegisterComponents() { (RegisterComponent(TypeOf<Components>()), ...); }
};

}  // namespace warfleet
