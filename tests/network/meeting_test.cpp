/*
 * Starts the built game twice as separate processes and follows their output, to check that they
 * meet through a test service, talk through the relay first and then directly, and end cleanly.
 */
#include <gmock/gmock.h>

#include "network/test_service.h"

namespace warfleet::network {

// Two real games, as two players start them.
TEST(MeetingTest, TwoGamesFindEachOtherAndTalkThroughTheRelayAndDirectly) {
  TestService service;
  const auto game = [&](const std::string& player) {
    // Each player gets a profile and a save folder of their own, so the two processes on one
    // machine don't share an account or files. Picture and sound go to dummy drivers.
    return std::make_unique<Process>(
        std::vector<std::string>{Process::Built("warfleet"), "Test/Meeting", "-AuthProfile", player},
        std::vector<std::string>{"WARFLEET_SERVICE=" + service.address,
                                 "WARFLEET_SAVED=" + service.folder + "/" + player, "SDL_VIDEODRIVER=offscreen",
                                 "SDL_AUDIODRIVER=dummy", "ALSOFT_DRIVERS=null",
                                 "ASAN_OPTIONS=detect_leaks=0"});  // display drivers leak
  };
  const std::unique_ptr<Process> ann = game("Ann"), zed = game("Zed");
  for (Process* const player : {ann.get(), zed.get()}) {
    EXPECT_EQ(" through the relay", player->Hear("heard 30 frames", 60000)) << player->heard;
    EXPECT_NE("", player->Hear("30 frames directl", 30000)) << player->heard;
  }
  // Only Ann's output is searched for the guest leaving, so Ann has to be the host.
  EXPECT_EQ("that was all", ann->Hear("the guest left: "));
  EXPECT_NE(ann->Hear("Ann is player "), zed->Hear("Zed is player "));
  EXPECT_EQ(0, ann->Wait());
  EXPECT_EQ(0, zed->Wait());
}

}  // namespace warfleet::network
