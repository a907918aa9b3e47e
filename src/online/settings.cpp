#include "online/settings.h"

#include <atomic>
#include <charconv>
#include <chrono>
#include <ctime>
#include <fstream>
#include <nlohmann/json.hpp>
#include <sstream>

namespace warfleet::online {

static std::string ReadWholeFile(const std::filesystem::path& file) {
  std::ifstream stream(file);
  if (!stream) throw std::runtime_error("cannot read " + file.string());
  return {std::istreambuf_iterator<char>(stream), {}};
}

// Returns the number of the line that the JSON parser has reached.
static std::ptrdiff_t LineReached(std::istringstream& text) {
  const std::string whole = text.str();
  const std::streamoff position = text.rdbuf()->pubseekoff(0, std::ios::cur, std::ios::in);  // tellg() fails at the end
  // Leaves out the last byte, because the parser reads one byte beyond a number, which may be the line break.
  const auto end = whole.begin() + std::max<std::streamoff>(0, position - 1);
  return 1 + std::count(whole.begin(), end, '\n');
}

// Reports mistakes by line and never quotes the text, which may contain a password. `check` may throw invalid_argument.
static nlohmann::json ReadJson(const std::filesystem::path& file,
                               const nlohmann::json::parser_callback_t& check = nullptr) {
  std::istringstream text(ReadWholeFile(file));
  const auto mistake = [&](const std::string& what) {
    return std::runtime_error(file.string() + ":" + std::to_string(LineReached(text)) + ": " + what);
  };
  try {
    return nlohmann::json::parse(text, check, true, true);  // throws errors, and allows comments
  } catch (const nlohmann::json::parse_error&) {
    throw mistake("this is not valid JSON");
  } catch (const std::invalid_argument& reason) {
    throw mistake(reason.what());
  }
}

static void WarnIfPublic(const std::filesystem::path& secret) {
  std::error_code missing;
  const std::filesystem::perms allowed = std::filesystem::status(secret, missing).permissions();
  if (missing) return;
  const bool isPublic = (allowed & std::filesystem::perms::others_read) != std::filesystem::perms::none;
  if (isPublic) Log("All users of this machine can read the secrets in " + secret.string() + ".");
}

static void WarnIfSecretsArePublic(const Settings& settings, const std::filesystem::path& file) {
  const bool hasSecrets = !settings.serversKey.empty() || settings.database.starts_with("postgresql://");
  if (hasSecrets) WarnIfPublic(file);
  if (!settings.privateKey.empty()) WarnIfPublic(settings.privateKey);
}

static void ResolvePaths(Settings& settings, const std::filesystem::path& folder) {
  for (std::string* const path : {&settings.certificate, &settings.privateKey, &settings.values}) {
    if (!path->empty()) *path = (folder / *path).string();
  }
  const std::string sqlite = "sqlite3://";
  if (settings.database.starts_with(sqlite))
    settings.database = sqlite + (folder / settings.database.substr(sqlite.size())).string();
}

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Settings, listen, publicAddress, region, otherRegions, proxy,
                                                certificate, privateKey, database, values, serversKey,
                                                connectionsPerAddress, callsPerSecond, signInsPerSecond,
                                                lobbiesPerAddress, matchCountsAfterInS, databaseConnections)

Settings Settings::Read(const std::filesystem::path& file) {
  const nlohmann::json json = ReadJson(file), allSettings = Settings();
  for (const auto& [name, value] : json.items()) {
    if (!allSettings.contains(name)) throw std::runtime_error(file.string() + ": there is no setting \"" + name + "\"");
  }
  Settings settings = json;
  ResolvePaths(settings, file.parent_path());
  WarnIfSecretsArePublic(settings, file);
  return settings;
}

static std::atomic<const char*> mark = "";

void SetLogPrefix(const char* newMark) { mark = newMark; }

static std::string LocalTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[32];
  std::strftime(text, sizeof(text), "%F %T", &local);
  return text;
}

struct LineCount {
  std::chrono::steady_clock::time_point since;
  int lines = 0;
};

static constexpr std::chrono::minutes logPeriod{10};

// Returns the counter for one kind of log line. `kind` is a hash, to save memory. Once there are too many kinds, all
// new ones share one counter, so that even lines with random text can neither fill the memory nor flood the log.
static LineCount& CountOf(size_t kind, std::unordered_map<size_t, LineCount>& counts) {
  constexpr size_t maxKinds = 1000, otherKinds = 0;
  if (counts.size() >= maxKinds) {
    const auto begin = std::chrono::steady_clock::now() - logPeriod;
    std::erase_if(counts, [begin](const auto& entry) { return entry.second.since < begin; });
  }
  const bool hasRoom = counts.size() < maxKinds || counts.contains(kind);
  return counts[hasRoom ? kind : otherKinds];
}

// In each period, writes the first lines of a kind, and then only counts them.
void Log(const std::string& text, const std::string& kind) {
  constexpr int maxInPeriod = 12;
  static Mutex mutex;
  static std::unordered_map<size_t, LineCount> counts GUARDED_BY(mutex);

  const MutexLock lock(mutex);
  const std::string& countedKind = kind.empty() ? text : kind;
  LineCount& count = CountOf(std::hash<std::string>()(countedKind), counts);
  std::string line = text;
  const auto now = std::chrono::steady_clock::now();
  if (now - count.since >= logPeriod) {  // a new period begins
    const int unlogged = count.lines - maxInPeriod;
    if (unlogged > 0) line += "  (and " + std::to_string(unlogged) + " similar lines before)";
    count = {.since = now};
  }
  ++count.lines;
  if (count.lines > maxInPeriod) return;

  std::replace_if(line.begin(), line.end(), [](unsigned char c) { return c < ' '; }, ' ');
  std::fprintf(stderr, "%s  %s%s\n", LocalTime().c_str(), mark.load(), line.c_str());
}

static constexpr int largestNumber = 1'000'000'000;

static bool IsWholeNumber(const std::string& text) {
  int number = -1;
  const char* const textEnd = text.data() + text.size();
  const auto [end, error] = std::from_chars(text.data(), textEnd, number);
  return error == std::errc() && end == textEnd && number >= 0 && number <= largestNumber;
}

static bool IsVersion(const std::string& text) {
  if (text == "EDITOR") return true;  // allows every version
  std::istringstream numbers(text + ".");
  for (std::string number; std::getline(numbers, number, '.');) {
    if (!IsWholeNumber(number)) return false;
  }
  return true;
}

// Throws if the game couldn't read the value. `section` is the top-level key above it.
static void CheckValue(const std::string& section, const std::string& key, const nlohmann::json& value) {
  const auto require = [&key](bool isValid, const std::string& expected) {
    if (!isValid) throw std::invalid_argument("\"" + key + "\" must be " + expected);
  };
  const std::string text = value.is_string() ? value.get<std::string>() : "";
  if (key == "coins" || key == "credits") return require(IsWholeNumber(text), "a whole number in quotes, as \"12\"");
  if (key == "CURRENT_VERSION") return require(IsVersion(text), "a version in quotes, as \"1.0.0\"");
  if (key == "id") return require(value.is_string(), "a name in quotes");
  if (key == "PVP_SERVER_AVAILABLE" || key == "PVP_MATCHMAKER" || key == "enabledFlag")
    return require(value.is_boolean(), "true or false");
  const bool holdsNumbers = section == "GAME_CONFIG" || section == "PVP_REQUIREMENTS" || section == "PVP_CONFIG";
  if (holdsNumbers)
    require(value.is_number_unsigned() && value.get<uint64_t>() <= largestNumber, "a whole number, as 12");
}

// Checks keys and values one by one, while the file is parsed.
struct ValueChecker {
  std::string section, key;  // of the next value
  bool operator()(int depth, nlohmann::json::parse_event_t event, const nlohmann::json& parsed) {
    constexpr int maxDepth = 32;
    if (depth > maxDepth) throw std::invalid_argument("this is nested too deeply");
    if (event == nlohmann::json::parse_event_t::key) {
      key = parsed;
      if (depth == 1) section = key;  // a top-level key
    } else if (event == nlohmann::json::parse_event_t::value) {
      CheckValue(section, key, parsed);
    }
    return true;  // keeps what was parsed
  }
};

// Reads the values, and throws at the first invalid one. The game would treat an unreadable price as zero, and ignore
// the whole configuration after most other mistakes.
static std::map<std::string, std::string> ReadValues(const std::filesystem::path& file) {
  ValueChecker checker;
  const nlohmann::json json = ReadJson(file, std::ref(checker));
  std::map<std::string, std::string> values;
  for (const auto& [name, value] : json.items()) values[name] = value.dump();
  return values;
}

std::map<std::string, std::string> OperatorValues::Get() {
  Refresh();
  const MutexLock lock(_mutex);
  if (!_values) throw std::runtime_error("the operators' values have not been read yet");
  return *_values;
}

void OperatorValues::Check() const {
  if (std::filesystem::exists(_file)) ReadValues(_file);
}

void OperatorValues::Refresh() {
  const MutexLock lock(_mutex);
  std::error_code missing;
  const std::filesystem::file_time_type lastChange = std::filesystem::last_write_time(_file, missing);
  const bool isUnchanged = !missing && lastChange == _lastChange;  // ReadValues() will report a missing file
  if (isUnchanged) return;
  _lastChange = lastChange;

  try {
    std::map<std::string, std::string> values = ReadValues(_file);
    if (_values) Log("The operators' values have changed.");
    _values = std::move(values);
    _loggedMistake.clear();
  } catch (const std::exception& error) {
    const std::string mistake = error.what();
    if (mistake != _loggedMistake) Log("The operators' values stay as they were: " + mistake);
    _loggedMistake = mistake;
  }
}

}  // namespace warfleet::online
