/*
 * Maps class names to component types in one table for the whole program, which registration fills
 * and lookups read.
 */
#include "engine/objects/component_type.h"

namespace warfleet {

static std::unordered_map<std::string_view, const ComponentType*>& Known() {
  // Created on first use, so static registrations in other source files can run in any order.
  static std::unordered_map<std::string_view, const ComponentType*> known;
  return known;
}

void RegisterComponent(const ComponentType& type) {
  if (!Known().emplace(type.name, &type).second) {
    std::fprintf(stderr, "Two components are called %s\n", type.name.c_str());
    std::abort();
  }
}

const ComponentType* FindComponentType(std::string_view name) {
  const auto found = Known().find(name);
  return found == Known().end() ? nullptr : found->second;
}

std::vector<std::string> ComponentNames() {
  std::vector<std::string> names;
  for (const auto& [name, type] : Known()) names.emplace_back(name);
  // Hash order is unspecified; sorting makes the list repeatable.
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace warfleet
