/*
 * Fills in the server's addresses, first with defaults and then with the arguments that were
 * given. The values live in the preferences, not in the object, so the static getters need no
 * instance.
 */
#include "network/meeting/application_data.h"

#include <charconv>

#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"

namespace warfleet::network {

static constexpr const char *IPCmd = "ip", *PortCmd = "port", *QueryPortCmd = "queryPort";

static void SavePort(const char* name, const std::string& text, const char* what) {
  uint16_t port = 0;
  const char* const end = text.data() + text.size();
  // Parsing must reach the end, so "77a" fails. For a number above 65535, such as "70000",
  // from_chars also reaches the end but leaves port at 0, and the check for 0 refuses it, as it
  // does an empty text.
  const bool isNumber = std::from_chars(text.data(), end, port).ptr == end;
  if (!isNumber || port == 0) return log::Error(text + " does not contain a parseable " + what + "!");
  Preferences::Current().Set(name, static_cast<int>(port));
}

ApplicationData::ApplicationData() {
  // Overwrites whatever the preferences held before, so an invalid port argument leaves the
  // default in place.
  SetIP("127.0.0.1");
  SetPort("7777");
  SetQueryPort("7787");
  if (const std::optional<std::string> ip = Device::Argument("-ip"); ip && !ip->empty()) SetIP(*ip);
  if (const std::optional<std::string> port = Device::Argument("-port")) SetPort(*port);
  if (const std::optional<std::string> port = Device::Argument("-queryPort")) SetQueryPort(*port);
}

std::string ApplicationData::IP() { return Preferences::Current().Text(IPCmd); }
uint16_t ApplicationData::Port() { return static_cast<uint16_t>(Preferences::Current().Int(PortCmd)); }
uint16_t ApplicationData::QPort() { return static_cast<uint16_t>(Preferences::Current().Int(QueryPortCmd)); }

void ApplicationData::SetIP(const std::string& ip) { Preferences::Current().Set(IPCmd, ip); }
void ApplicationData::SetPort(const std::string& port) { SavePort(PortCmd, port, "port"); }
void ApplicationData::SetQueryPort(const std::string& queryPort) { SavePort(QueryPortCmd, queryPort, "query port"); }

}  // namespace warfleet::network
