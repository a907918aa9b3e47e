#include <gmock/gmock.h>

#include "network/test_service.h"

namespace warfleet::network {

// With an unusable certificate, the service would run, but nobody could connect.
TEST(CertificateTest, FaultsAreReportedBeforeAnythingStarts) {
  const std::string folder = files::SavedData() + "/certificates/";
  const auto certify = [&](const std::string& name, const std::string& place) {
    EXPECT_EQ(0, Process({files::Assets() + "/../tools/certificate", folder + name, place}).Wait());
  };
  certify("good", "127.0.0.1");
  certify("other", "games.example.org");
  std::ofstream(folder + "empty.pem");
  EXPECT_EQ(0, Process({"openssl", "x509", "-in", folder + "good/certificate.pem", "-signkey", folder + "good/key.pem",
                        "-days", "0", "-out", folder + "old.pem"})
                   .Wait());
  const auto start = [&](const std::string& certificate, const std::string& key, bool checks, const char* proxy = "") {
    std::ofstream(folder + "settings.json") << R"({"listen": "127.0.0.1:0", "certificate": ")" << certificate
                                            << R"(", "privateKey": ")" << key << R"(", "proxy": ")" << proxy << R"("})";
    std::vector<std::string> command{Process::Built("warfleet-online"), folder + "settings.json"};
    if (checks) command.emplace_back("check");
    return std::make_unique<Process>(command);
  };
  const std::tuple<const char*, const char*, const char*> faults[] = {
      {"good/certificate.pem", "other/key.pem", "other/key.pem does not belong to the certificate in "},
      {"good/key.pem", "good/key.pem", "good/key.pem is not a certificate"},
      {"good/certificate.pem", "good/certificate.pem", "good/certificate.pem is not a private key"},
      {"good/certificate.pem", "missing.pem", "missing.pem: No such file"},
      {"good/certificate.pem", "", "\"privateKey\" is missing"},
      {"empty.pem", "good/key.pem", "empty.pem is not a certificate"},
      {"old.pem", "good/key.pem", "old.pem has expired"},
  };
  for (const auto& [certificate, key, reason] : faults) {
    for (const auto& [checks, proxy] : {std::pair(false, ""), std::pair(true, ""), std::pair(true, "127.0.0.1")}) {
      const auto service = start(certificate, key, checks, proxy);
      service->Hear(reason);
      EXPECT_THAT(service->heard, testing::HasSubstr(reason)) << proxy;
      EXPECT_EQ(1, service->Wait());
    }
  }
  EXPECT_EQ(0, start("good/certificate.pem", "good/key.pem", true)->Wait());
  EXPECT_NE("", start("other/certificate.pem", "other/key.pem", false)->Hear("Players can't connect to 127.0.0.1"));
}

}  // namespace warfleet::network
