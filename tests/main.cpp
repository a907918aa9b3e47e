#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files.h"

// Tests have a player's folder of their own, gone afterwards.
int main(int count, char** arguments) {
  testing::InitGoogleMock(&count, arguments);
  char folder[] = "/tmp/warfleet-tests-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  warfleet::files::SetSavedData(folder);
  const int result = RUN_ALL_TESTS();
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  return result;
}
