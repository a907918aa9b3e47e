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

// Returns the name of T without namespaces: "Mortar" for warfleet::battle::Mortar. About `auto`, see NameFromCompiler.
template <class T>
constexpr auto ClassName() {
  std::string_view name = __PRETTY_FUNCTION__;
  name = name.substr(name.find("T = ") + 4);
  name = name.substr(0, name.rfind(']'));
  const size_t angle = name.find('<');
  const size_t colon = name.rfind(':', angle);
  return colon == std::string_view::npos ? name : name.substr(colon + 1);
}

// Whether T overrides a callback. If it doesn't, `&T::Draw` is accessible and has the same type as `&Component::Draw`.
#define OVERRIDES(callback) \
  (!requires { requires std::is_same_v<decltype(&T::callback), decltype(&Component::callback)>; })

template <class T>
constexpr unsigned CallbacksOf() {
  unsigned callbacks = 0;
  if (OVERRIDES(SimulateStep)) callbacks |= CallsSimulateStep;
  if (OVERRIDES(ShowStep)) callbacks |= CallsShowStep;
  if (OVERRIDES(SimulateFrame)) callbacks |= CallsSimulateFrame;
  if (OVERRIDES(ShowFrame)) callbacks |= CallsShowFrame;
  if (OVERRIDES(ShowLate)) callbacks |= CallsShowLate;
  if (OVERRIDES(BeforeDraw)) callbacks |= CallsBeforeDraw;
  if (OVERRIDES(Draw)) callbacks |= CallsDraw;
  if (OVERRIDES(OnTriggerEnter) || OVERRIDES(OnTriggerExit)) callbacks |= CallsOnTrigger;
  if (OVERRIDES(OnPointer)) callbacks |= CallsOnPointer;
  if (requires { T::HidesWhenOff; }) callbacks |= HidesWhenOff;  // not a callback, but kept in the same bits
  return callbacks;
}
#undef OVERRIDES

}  // namespace detail

// Never inlined: files that only include scene_object.h see just its declaration, and link to the compiled function.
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
