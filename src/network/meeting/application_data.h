// Reads the addresses of a match server from its command line and stores them in the preferences. Players connect to
// -ip ADDRESS and -port NUMBER; -queryPort NUMBER is for the operator's monitoring tools.
#pragma once

#include <cstdint>
#include <string>

namespace warfleet::network {

class ApplicationData {
 public:
  ApplicationData();  // from the command line
  static std::string IP();
  static uint16_t Port();
  static uint16_t QPort();

  // An invalid port is logged and ignored.
  static void SetIP(const std::string& ip);
  static void SetPort(const std::string& port);
  static void SetQueryPort(const std::string& queryPort);
};

}  // namespace warfleet::network
