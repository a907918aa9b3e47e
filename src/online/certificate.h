// Reads and checks the TLS certificate, because gRPC accepts unusable files silently and then rejects all connections.
#pragma once

#include <string>

namespace warfleet::online {

struct Certificate {
  std::string certificate, key;  // as PEM

  // Throws an exception that explains the problem if the certificate or its key is unusable.
  static Certificate Read(const std::string& certificateFile, const std::string& keyFile);
  // Returns whether the certificate covers the host in this address ("host:port").
  bool Holds(const std::string& address) const;
};

}  // namespace warfleet::online
