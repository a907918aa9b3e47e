// The service's TLS certificate. gRPC accepts unusable files without an error, and then rejects every connection.
#pragma once

#include <string>

namespace warfleet::online {

struct Certificate {
  std::string certificate, key;  // as PEM

  // Throws, with a message for the operators, if the certificate or its key is unusable.
  static Certificate Read(const std::string& certificateFile, const std::string& keyFile);
  // Returns whether the certificate covers the host in this address ("host:port").
  bool Holds(const std::string& address) const;
};

}  // namespace warfleet::online
