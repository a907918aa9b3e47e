// Opens gRPC channels to the online service and to other devices. Include this only where gRPC is used: its headers are
// slow to compile.
#pragma once

#include <grpcpp/grpcpp.h>

#include <memory>
#include <string>

namespace warfleet::network {

// Opens a channel for calls. It is encrypted, unless the service is on this machine and `certificate` is empty.
std::shared_ptr<grpc::Channel> OpenChannel(const std::string& address, const std::string& certificate);
// Opens a channel for relayed matches. Like the one for calls, but it notices a broken connection sooner.
std::shared_ptr<grpc::Channel> OpenMatchChannel(const std::string& address, const std::string& certificate);
// Opens an unencrypted channel for direct connections.
std::shared_ptr<grpc::Channel> OpenPlainChannel(const std::string& address);

}  // namespace warfleet::network
