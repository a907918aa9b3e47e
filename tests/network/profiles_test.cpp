/*
 * Checks that the device keeps its GUID and its list of profiles in the preferences, where the
 * profiles are stored as one text with commas.
 */
#include <gmock/gmock.h>

#include "engine/files/preferences.h"
#include "network/service/authentication.h"

namespace warfleet::network {

TEST(ProfilesTest, AreRememberedByThisDevice) {
  const std::string guid = ClientPrefs::GetGuid();
  EXPECT_EQ(36u, guid.size());
  EXPECT_EQ(guid, ClientPrefs::GetGuid());

  ProfileManager profiles;
  EXPECT_EQ("", profiles.Profile()) << "none was given on the command line";
  EXPECT_TRUE(profiles.AvailableProfiles().empty());
  for (const char* const profile : {"Ann", "Bob", "Ann"}) profiles.CreateProfile(profile);
  profiles.DeleteProfile("Ann");
  profiles.DeleteProfile("Eve");
  // Creating the profiles stored Ann, Bob and Ann. Deleting removes only the first match, and an
  // unknown name changes nothing.
  EXPECT_EQ("Bob,Ann,", ClientPrefs::GetAvailableProfiles());
  EXPECT_THAT(ProfileManager().AvailableProfiles(), testing::ElementsAre("Bob", "Ann"));
  // Empty parts between commas are no profiles and are skipped.
  ClientPrefs::SetAvailableProfiles(",Ann,,Bob");
  EXPECT_THAT(ProfileManager().AvailableProfiles(), testing::ElementsAre("Ann", "Bob"));
  ClientPrefs::SetAvailableProfiles("");
}

}  // namespace warfleet::network
