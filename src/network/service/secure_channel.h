// A way to a process of the online service. Only sources that speak the contract include this: gRPC's headers are
// heavy.
#pragma once

#include <grpcpp/grpcpp.h>

#include <memory>
#include <string>

namespace warfleet::network {

// Encrypted, but for a service on this machine that has no certificate.
std::shared_ptr<grpc::Channel> OpenChannel(const std::string& address, const std::string& certificate);
// The same for matches, which must know sooner that it is broken.
std::shared_ptr<grpc::Channel> OpenMatchChannel(const std::string& address, const std::string& certificate);
// To another player's device.
std::shared_ptr<grpc::Channel> OpenPlainChannel(const std::string& address);

}  // namespace warfleet::network
