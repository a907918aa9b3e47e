// How a server was started: -ip ADDRESS and -port NUMBER, as players reach it, and -queryPort NUMBER, where an
// operator's tools may ask after it. All of them stay in the preferences.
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

  // What is no port changes nothing.
  static void SetIP(const std::string& ip);
  static void SetPort(const std::string& port);
  static void SetQueryPort(const std::string& queryPort);
};

}  // namespace warfleet::network
