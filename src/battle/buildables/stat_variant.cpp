/*
 * Binds the numbers of a variant to field names. The first four are factors kept within a range,
 * and the rest are offsets without limits here. Nothing is applied to a stat in this code.
 */
#include "battle/buildables/stat_variant.h"

#include "engine/objects/fields.h"

namespace warfleet {

void StatVariant::AddFields(Fields& fields) {
  // A factor has to stay above 0, or a stat such as health would vanish. For 100 health, these
  // bounds allow 5 to 2000.
  constexpr double smallestFactor = 0.05, largestFactor = 20;
  fields.Add("max_health", max_health).Within(smallestFactor, largestFactor);
  fields.Add("fire_rate", fire_rate).Within(smallestFactor, largestFactor);
  fields.Add("range", range).Within(smallestFactor, largestFactor);
  fields.Add("damage", damage).Within(smallestFactor, largestFactor);
  // The others are added to the stats, so they may be 0 or negative.
  fields.Add("drone_num", drone_num);
  fields.Add("burst_fire_rate", burst_fire_rate);
  fields.Add("burst_size", burst_size);
  fields.Add("build_time", build_time);
  fields.Add("min_range", min_range);
  fields.Add("accuracy", accuracy);
  fields.Add("rotate_speed", rotate_speed);
  fields.Add("laser_duration", laser_duration);
  fields.Add("damagePerS", damagePerS);
  fields.Add("initial_velocity_multiplier", initial_velocity_multiplier);
  fields.Add("max_velocity", max_velocity);
  fields.Add("gravity_scale", gravity_scale);
  fields.Add("damage_radius", damage_radius);
  fields.Add("detection_range", detection_range);
  fields.Add("cruising_altitude", cruising_altitude);
  fields.Add("boost_multiplier", boost_multiplier);
  // A negative offset shortens the delay: -3 turns 10 s into 7 s.
  fields.Add("shield_recharge_delay", shield_recharge_delay);
  fields.Add("shield_recharge_rate", shield_recharge_rate);
  fields.Add("shield_health", shield_health);
}

}  // namespace warfleet
