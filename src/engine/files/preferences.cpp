#include "engine/files/preferences.h"

#include <fmt/format.h>

#include <filesystem>
#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"

namespace warfleet {

Preferences& Preferences::Current() {
  static Preferences preferences(files::SavedData() + "/preferences.txt");
  return preferences;
}

Preferences::Preferences(std::string file) : _file(std::move(file)) {
  if (!files::Exists(_file)) return;
  std::string text;
  try {
    text = ReadWholeFile(_file);
  } catch (const std::exception& fault) {
    log::Warning(std::string(fault.what()) + ". Changes to the preferences will not be saved.");
    _mayReplaceFile = false;
    return;
  }
  try {
    const Node document = ReadDocument(text, _file);
    if (!document.Is(Node::Kind::Object))
      throw DocumentError(_file, document.line, "the preferences must be an object");
    for (const auto& [name, value] : document.members) {
      if (value.Is(Node::Kind::Number)) _values.emplace(name, value.number);
      if (value.Is(Node::Kind::Text)) _values.emplace(name, value.text);
    }
  } catch (const std::exception& fault) {
    _values.clear();
    const std::string aside = files::SetAside(_file);
    log::Warning(std::string(fault.what()) + ". The preferences were reset; the damaged file was kept as " + aside +
                 ".");
    _damagedFile = std::filesystem::path(aside).filename();
  }
}

int Preferences::Int(std::string_view name, int standard) const {
  const auto found = _values.find(name);
  const double* const value = found == _values.end() ? nullptr : std::get_if<double>(&found->second);
  return value && *value >= std::numeric_limits<int>::min() && *value <= std::numeric_limits<int>::max()
             ? static_cast<int>(*value)
             : standard;
}

float Preferences::Float(std::string_view name, float standard) const {
  const auto found = _values.find(name);
  const double* const value = found == _values.end() ? nullptr : std::get_if<double>(&found->second);
  return value ? static_cast<float>(*value) : standard;
}

std::string Preferences::Text(std::string_view name, std::string_view standard) const {
  const auto found = _values.find(name);
  const std::string* const value = found == _values.end() ? nullptr : std::get_if<std::string>(&found->second);
  return value ? *value : std::string(standard);
}

void Preferences::Change(std::string_view name, Value value) {
  if (const double* const number = std::get_if<double>(&value); number && !std::isfinite(*number)) return;
  if (const auto found = _values.find(name); found != _values.end() && found->second == value) return;
  _values.insert_or_assign(std::string(name), std::move(value));
  Write();
}

void Preferences::Set(const Values& values) {
  for (const auto& [name, value] : values) _values.insert_or_assign(name, value);
  Write();
}

void Preferences::Remove(std::string_view name) {
  const auto found = _values.find(name);
  if (found == _values.end()) return;
  _values.erase(found);
  Write();
}

void Preferences::Save() {
  if (!_isSaved) Write();
}

void Preferences::Write() {
  if (!_mayReplaceFile) return;
  const auto quoted = [](const std::string& text) {
    return nlohmann::json(text).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
  };
  const auto written = [&](const Value& value) {
    if (const std::string* const text = std::get_if<std::string>(&value)) return quoted(*text);
    std::string number = fmt::format("{}", std::get<double>(value));
    std::erase(number, '+');  // ReadDocument doesn't accept the plus sign in 1e+20
    return number;
  };
  std::string text = "{\n";
  for (const auto& [name, value] : _values) text += "  " + quoted(name) + ": " + written(value) + ",\n";
  try {
    files::WriteAtomically(_file, text + "}\n");
    _isSaved = true;
  } catch (const std::exception& fault) {
    log::Exception(fault);
    _isSaved = false;
  }
}

}  // namespace warfleet
