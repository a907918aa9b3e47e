#include <gtest/gtest.h>

#include "network/service/relay_link.h"

namespace {

// Lets the connections of the last matches finish before the program ends.
class Links final : public testing::Environment {
 public:
  void TearDown() override { warfleet::network::FinishLinks(); }
};

const testing::Environment* const links = testing::AddGlobalTestEnvironment(new Links);

}  // namespace
