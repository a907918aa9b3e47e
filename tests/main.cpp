#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "engine/base/device.h"
#include "engine/files/files.h"

// c-ares, which gRPC uses for DNS, leaks ten bytes at each lookup.
extern "C" const char* __lsan_default_suppressions() { return "leak:libcares"; }

// Gives the tests a folder of their own for saved data, which is deleted afterwards, and sets English whatever the
// device's language.
int main(int count, char** arguments) {
  warfleet::Device::Current().language = "en";
  testing::InitGoogleMock(&count, arguments);
  char folder[] = "/tmp/warfleet-tests-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  warfleet::files::SetSavedData(folder);
  const int result = RUN_ALL_TESTS();
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  return result;
}
