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

// Reports a mistake by its line number and never quotes the text, which may contain a password.
static nlohmann::json ReadJson(const std::filesystem::path& file) {
  const std::string text = ReadWholeFile(file);
  try {
    return nlohmann::json::parse(text, nullptr, true, true);
  } catch (const nlohmann::json::parse_error& error) {
    const size_t position = std::clamp<size_t>(error.byte, 1, text.size() + 1) - 1;
    const auto line = 1 + std::count(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(position), '\n');
    throw std::runtime_error(file.string() + ":" + std::to_string(line) + ": this is not valid JSON");
  }
}

static void WarnIfPublic(const std::filesystem::path& secret) {
  std::error_code missing;
  const std::filesystem::perms allowed = std::filesystem::status(secret, missing).permissions();
  if (missing) return;
  const bool isPublic = (allowed & std::filesystem::perms::others_read) != std::filesystem::perms::none;
  if (isPublic) Log("All users of this machine can read the secrets in " + secret.string() + ".");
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
    else if (name == "proxy")
      value.get_to(settings.proxy);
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
    else if (name == "lobbiesPerAddress")
      value.get_to(settings.lobbiesPerAddress);
    else if (name == "matchCountsAfterInS")
      value.get_to(settings.matchCountsAfterInS);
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
  if (hasSecrets) WarnIfPublic(file);
  if (!settings.privateKey.empty()) WarnIfPublic(settings.privateKey);

  const std::string sqlite = "sqlite3://";
  if (settings.database.starts_with(sqlite))
    settings.database = sqlite + (folder / settings.database.substr(sqlite.size())).string();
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

namespace {

struct LineCount {
  std::chrono::steady_clock::time_point since;
  int lines = 0;
};

constexpr std::chrono::minutes logPeriod{10};

}  // namespace

// Returns the count of a kind of lines, which is given as a hash to save memory. Above a limit, all new kinds share one
// count, so that even lines with random text can neither fill the memory nor flood the log.
static LineCount& CountOf(size_t kind, std::unordered_map<size_t, LineCount>& counts) {
  constexpr size_t maxKinds = 1000, otherKinds = 0;
  if (counts.size() >= maxKinds) {
    const auto begin = std::chrono::steady_clock::now() - logPeriod;
    std::erase_if(counts, [begin](const auto& entry) { return entry.second.since < begin; });
  }
  const bool hasRoom = counts.size() < maxKinds || counts.contains(kind);
  return counts[hasRoom ? kind : otherKinds];
}

void Log(const std::string& text, const std::string& kind) {
  constexpr int maxInPeriod = 12;
  static Mutex mutex;
  static std::unordered_map<size_t, LineCount> counts GUARDED_BY(mutex);

  const MutexLock lock(mutex);
  LineCount& count = CountOf(std::hash<std::string>()(kind.empty() ? text : kind), counts);
  std::string line = text;
  const auto now = std::chrono::steady_clock::now();
  if (now - count.since >= logPeriod) {
    const int unlogged = count.lines - maxInPeriod;
    if (unlogged > 0) line += "  (and " + std::to_string(unlogged) + " similar lines before)";
    count = {now, 0};
  }
  ++count.lines;
  if (count.lines > maxInPeriod) return;

  std::replace_if(line.begin(), line.end(), [](unsigned char c) { return c < ' '; }, ' ');
  std::fprintf(stderr, "%s  %s%s\n", LocalTime().c_str(), mark.load(), line.c_str());
}

namespace {

// Iterates over a string and keeps track of the line number.
class LineReader {
 public:
  using iterator_category = std::input_iterator_tag;
  using value_type = char;
  using difference_type = std::ptrdiff_t;
  using pointer = const char*;
  using reference = const char&;
  LineReader(const char* at, int& line) : _at(at), _line(&line) {}
  reference operator*() const { return *_at; }
  LineReader& operator++() {
    // Counts a line only at the next step, because the parser reads one character past a number.
    if (_isNext) ++*_line;
    _isNext = *_at == '\n';
    ++_at;
    return *this;
  }
  bool operator==(const LineReader& other) const { return _at == other._at; }

 private:
  const char* _at;
  int* _line;
  bool _isNext = false;
};

}  // namespace

static bool IsWholeNumber(const std::string& text) {
  constexpr int largest = 1'000'000'000;
  int number = -1;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() && number >= 0 && number <= largest;
}

static bool IsVersion(const std::string& text) {
  if (text == "EDITOR") return true;  // allows every version
  std::istringstream numbers(text + ".");
  for (std::string number; std::getline(numbers, number, '.');) {
    if (!IsWholeNumber(number)) return false;
  }
  return true;
}

// Returns a description of the expected value, or null if the value is valid. `part` is the top-level key that contains
// the value.
static const char* ExpectedInstead(const std::string& part, const std::string& key, const nlohmann::json& value) {
  const std::string text = value.is_string() ? value.get<std::string>() : "";
  if (key == "coins" || key == "credits") return IsWholeNumber(text) ? nullptr : "a whole number in quotes, as \"12\"";
  if (key == "CURRENT_VERSION") return IsVersion(text) ? nullptr : "a version in quotes, as \"1.0.0\"";
  if (key == "id") return value.is_string() ? nullptr : "a name in quotes";
  if (key == "PVP_SERVER_AVAILABLE" || key == "PVP_MATCHMAKER" || key == "enabledFlag")
    return value.is_boolean() ? nullptr : "true or false";
  if (part != "GAME_CONFIG" && part != "PVP_REQUIREMENTS" && part != "PVP_CONFIG") return nullptr;
  return value.is_number_unsigned() && IsWholeNumber(value.dump()) ? nullptr : "a whole number, as 12";
}

// Reads the values, and throws at the first invalid one. The game would treat an unreadable price as zero, and ignore
// all of the operators' values after most other mistakes.
static nlohmann::json ReadValues(const std::filesystem::path& file) {
  using json = nlohmann::json;
  constexpr int maxDepth = 32;
  const std::string text = ReadWholeFile(file);
  int line = 1, end = 1;
  std::string part, key;
  const auto fault = [&](const std::string& what) {
    return std::runtime_error(file.string() + ":" + std::to_string(line) + ": " + what);
  };
  const auto check = [&](int depth, json::parse_event_t event, const json& value) {
    if (depth > maxDepth) throw fault("this is nested too deeply");
    if (event == json::parse_event_t::key) {
      key = value;
      if (depth == 1) part = key;
    }
    if (event != json::parse_event_t::value) return true;
    if (const char* const wanted = ExpectedInstead(part, key, value)) throw fault("\"" + key + "\" must be " + wanted);
    return true;
  };
  try {
    return json::parse(LineReader(text.data(), line), LineReader(text.data() + text.size(), end), check, true, true);
  } catch (const json::parse_error&) {
    throw fault("this is not valid JSON");
  }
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
  const std::filesystem::file_time_type changed = std::filesystem::last_write_time(_file, missing);
  if (!missing && changed == _changed) return;
  _changed = changed;
  std::string fault;
  try {
    std::map<std::string, std::string> values;
    const nlohmann::json json = ReadValues(_file);
    for (const auto& [key, value] : json.items()) values[key] = value.dump();
    if (_values) Log("The operators' values have changed.");
    _values = std::move(values);
  } catch (const std::exception& exception) {
    fault = exception.what();
    if (fault != _fault) Log("The operators' values stay as they were: " + fault);
  }
  _fault = fault;
}

}  // namespace warfleet::online
