// Shows the effect of single numbers on battles.
#pragma once

#include <cstdint>
#include <vector>

namespace warfleet {

// A group of numbers in templates, which is raised in a random half of the battles and lowered in the others. All knobs
// vary independently, so one series of battles shows the effect of each. KNOBS=FILE names a file with one line per
// knob: its name, templates, fields and amount ("Bombs Bomber,StratBomber damage 0.2"). The field "perks" stands for a
// hull's talents, of which only the part above 1 is changed.
struct Knob {
  std::vector<float*> values;
  std::vector<float> usual;
  float amount = 0;
  bool isPerk = false;
};

std::vector<Knob> ReadKnobs();
void Turn(std::vector<Knob>& knobs, uint64_t raised);  // `raised` has a bit for each knob

}  // namespace warfleet
