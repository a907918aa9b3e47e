// The changes that a variant makes to the stats of its building or unit.
#pragma once

namespace warfleet {

class Fields;

struct StatVariant {
  // The stats are multiplied by these; 1 changes nothing.
  float max_health = 1, fire_rate = 1, range = 1, damage = 1;
  // These are added to the stats; 0 changes nothing.
  int drone_num = 0, burst_fire_rate = 0, burst_size = 0;
  float build_time = 0, min_range = 0, accuracy = 0, rotate_speed = 0, laser_duration = 0, damagePerS = 0,
        initial_velocity_multiplier = 0, max_velocity = 0, gravity_scale = 0, damage_radius = 0, detection_range = 0,
        cruising_altitude = 0, boost_multiplier = 0, shield_recharge_delay = 0, shield_recharge_rate = 0,
        shield_health = 0;

  void AddFields(Fields& fields);
  bool operator==(const StatVariant&) const = default;
};

}  // namespace warfleet
