// Loads all templates and scenes and prints every fault, a line each.
#include <cstdio>

#include "engine/templates.h"

int main() {
  const std::vector<std::string> faults = warfleet::Templates::CheckAll();
  for (const std::string& fault : faults) std::fprintf(stderr, "%s\n", fault.c_str());
  if (faults.empty()) std::printf("%zu templates and scenes are sound.\n", warfleet::Templates::AllNames().size());
  return faults.empty() ? 0 : 1;
}
