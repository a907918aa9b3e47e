// A relay on the host's own device or on a match server, used instead of the online service's relay. Anyone who can
// reach it may ask to join.
#pragma once

#include <grpcpp/grpcpp.h>

#include "online/relay.h"

namespace warfleet::network {

struct Route;

class OwnRelay final : public online::IGuestList {
 public:
  explicit OwnRelay(const Route& route);  // throws if the device can't listen on the route's address

  std::shared_ptr<grpc::Channel> HostsChannel() { return _server->InProcessChannel({}); }
  online::Frame::Open HostsHello() const { return Hello(_hostKey); }
  static online::Frame::Open GuestsHello() { return Hello(""); }

  // Shuts the relay down on a background thread, because that can take a second. FinishAll() joins these threads.
  static void CloseLater(std::unique_ptr<OwnRelay> relay);
  static void FinishAll();

 private:
  Entry Admit(const online::Frame::Open& who, const std::string&) override;
  void Remove(const std::string&) override {}
  static online::Frame::Open Hello(const std::string& key);

  const std::string _hostKey;
  online::RelayService _relay;
  std::unique_ptr<grpc::Server> _server;
};

}  // namespace warfleet::network
