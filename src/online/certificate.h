// The certificate by which players know their service. gRPC takes any file for one, and then lets nobody in.
#pragma once

#include <string>

namespace warfleet::online {

struct Certificate {
  std::string certificate, key;  // as PEM

  // Throws in plain words why players could not connect with it.
  static Certificate Read(const std::string& certificateFile, const std::string& keyFile);
  // Whether players who connect to this address, with its port, find its name or number in the certificate.
  bool Holds(const std::string& address) const;
};

}  // namespace warfleet::online
