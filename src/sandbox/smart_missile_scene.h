// An aircraft, a ship, a factory and a target as large as a cruiser: whom a smart missile may choose.
#pragma once

#include "sandbox/test_god.h"

namespace warfleet::sandbox {

class SmartMissileTestGod : public TestGodBase {
 protected:
  void Setup(Helper& helper) override;
  virtual void InitialiseMissile(Helper& helper) {}
};

}  // namespace warfleet::sandbox
