// The relay of a match that needs no service, on the host's device. Everybody who reaches it may ask to come in.
#pragma once

#include <grpcpp/grpcpp.h>

#include "online/relay.h"

namespace warfleet::network {

struct Route;

class OwnRelay final : public online::IGuestList {
 public:
  explicit OwnRelay(const Route& route);  // throws when the device can't listen there

  std::shared_ptr<grpc::Channel> HostsChannel() { return _server->InProcessChannel({}); }
  online::Frame::Open HostsHello() const { return Hello(_hostKey); }
  static online::Frame::Open GuestsHello() { return Hello(""); }

  // Closing it waits for its guests, the game does not.
  static void CloseLater(std::unique_ptr<OwnRelay> relay);
  static void FinishAll();

 private:
  Entry Find(const online::Frame::Open& who, const std::string&) override;
  void Remove(const std::string&) override {}
  static online::Frame::Open Hello(const std::string& key);

  const std::string _hostKey;
  online::RelayService _relay;
  std::unique_ptr<grpc::Server> _server;
};

}  // namespace warfleet::network
