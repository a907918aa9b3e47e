#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "engine/base/device.h"
#include "engine/files/files.h"
#include "network/service/relay_link.h"

// gRPC's library for addresses loses ten bytes whenever it looks up a name.
extern "C" const char* __lsan_default_suppressions() { return "leak:libcares"; }

// Tests have a player's folder of their own, gone afterwards, and read English whatever the device speaks.
int main(int count, char** arguments) {
  warfleet::Device::Current().language = "en";
  testing::InitGoogleMock(&count, arguments);
  char folder[] = "/tmp/warfleet-tests-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  warfleet::files::SetSavedData(folder);
  const int result = RUN_ALL_TESTS();
  warfleet::network::FinishLinks();
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  return result;
}
