#include "online/settings.h"

#include <chrono>
#include <ctime>
#include <fstream>
#include <nlohmann/json.hpp>

namespace warfleet::online {

// A slip of the pen is told by its line and not quoted: it may stand in a password.
static nlohmann::json ReadJson(const std::filesystem::path& file) {
  std::ifstream stream(file);
  if (!stream) throw std::runtime_error("cannot read " + file.string());
  const std::string text(std::istreambuf_iterator<char>(stream), {});
  try {
    return nlohmann::json::parse(text, nullptr, true, true);
  } catch (const nlohmann::json::parse_error& error) {
    const auto slip =
        text.begin() + static_cast<std::ptrdiff_t>(std::clamp<size_t>(error.byte, 1, text.size() + 1) - 1);
    throw std::runtime_error(file.string() + ":" + std::to_string(1 + std::count(text.begin(), slip, '\n')) +
                             ": this is no JSON");
  }
}

Settings Settings::Read(const std::filesystem::path& file) {
  Settings settings;
  const nlohmann::json json = ReadJson(file);
  for (const auto& [name, value] : json.items()) {
    if (name == "listen")
      value.get_to(settings.listen);
    else if (name == "publicAddress")
      value.get_to(settings.publicAddress);
    else if (name == "region")
      value.get_to(settings.region);
    else if (name == "otherRegions")
      value.get_to(settings.otherRegions);
    else if (name == "certificate")
      value.get_to(settings.certificate);
    else if (name == "privateKey")
      value.get_to(settings.privateKey);
    else if (name == "database")
      value.get_to(settings.database);
    else if (name == "values")
      value.get_to(settings.values);
    else if (name == "serversKey")
      value.get_to(settings.serversKey);
    else if (name == "connectionsPerAddress")
      value.get_to(settings.connectionsPerAddress);
    else if (name == "callsPerSecond")
      value.get_to(settings.callsPerSecond);
    else if (name == "signInsPerSecond")
      value.get_to(settings.signInsPerSecond);
    else if (name == "databaseConnections")
      value.get_to(settings.databaseConnections);
    else
      throw std::runtime_error(file.string() + ": there is no setting \"" + name + "\"");
  }
  const std::filesystem::path folder = file.parent_path();
  for (std::string* const path : {&settings.certificate, &settings.privateKey, &settings.values}) {
    if (!path->empty()) *path = (folder / *path).string();
  }
  const bool hasSecrets = !settings.serversKey.empty() || settings.database.starts_with("postgresql://");
  for (const std::filesystem::path& secret : {hasSecrets ? file : "", std::filesystem::path(settings.privateKey)}) {
    std::error_code missing;
    const std::filesystem::perms allowed = std::filesystem::status(secret, missing).permissions();
    if (!missing && (allowed & std::filesystem::perms::others_read) != std::filesystem::perms::none)
      Log("Everybody on this machine can read the secrets in " + secret.string() + ".");
  }
  const std::string sqlite = "sqlite3://";
  if (settings.database.starts_with(sqlite))
    settings.database = sqlite + (folder / settings.database.substr(sqlite.size())).string();
  return settings;
}

void Log(const std::string& text) {
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  const std::time_t now = std::time(nullptr);
  // What goes wrong with each call is told once in a while.
  constexpr std::time_t quiet = 10;
  static std::string last;
  static std::time_t lastTime = 0;
  if (text == last && now - lastTime < quiet) return;
  last = text;
  lastTime = now;
  std::tm local{};
  localtime_r(&now, &local);
  char time[32];
  std::strftime(time, sizeof(time), "%F %T", &local);
  std::string line = text;
  std::replace_if(line.begin(), line.end(), [](unsigned char c) { return c < ' '; }, ' ');
  std::fprintf(stderr, "%s  %s\n", time, line.c_str());
}

std::map<std::string, std::string> OperatorValues::Get() {
  const std::lock_guard lock(_mutex);
  std::error_code missing;
  const std::filesystem::file_time_type changed = std::filesystem::last_write_time(_file, missing);
  if (!missing && changed == _changed) return _values;
  _changed = changed;
  std::string fault;
  try {
    std::map<std::string, std::string> values;
    const nlohmann::json json = ReadJson(_file);
    for (const auto& [key, value] : json.items()) values[key] = value.dump();
    if (!_values.empty()) Log("The operators' values have changed.");
    _values = std::move(values);
  } catch (const std::exception& exception) {
    fault = exception.what();
    if (fault != _fault) Log("The operators' values stay as they were: " + fault);
  }
  _fault = fault;
  return _values;
}

}  // namespace warfleet::online
