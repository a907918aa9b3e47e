/*
 * Keeps named numbers and texts in memory and mirrors them in one file. The constructor loads the
 * file; the getters fall back to the caller's standard value if a name is missing or has another
 * type. Changes take effect in memory first, then Write replaces the whole file. A failed write is
 * logged, not thrown, and Save can repeat it.
 */
#include "engine/files/preferences.h"

#include <fmt/format.h>

#include <filesystem>
#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"

namespace warfleet {

// The path is fixed at the first call, so SetSavedData has an effect here only if it is called
// earlier.
Preferences& Preferences::Current() {
  static Preferences preferences(files::SavedData() + "/preferences.txt");
  return preferences;
}

// Parses the text of a preferences file. Throws if the file is damaged.
static Preferences::Values ReadValues(const std::string& text, const std::string& file) {
  const Node document = ReadDocument(text, file);
  if (!document.Is(Node::Kind::Object)) throw DocumentError(file, document.line, "the preferences must be an object");
  Preferences::Values values;
  for (const auto& [name, value] : document.members) {
    // Values of other kinds are dropped, so they also vanish from the file at the next Write.
    if (value.Is(Node::Kind::Number)) values.emplace(name, value.number);
    if (value.Is(Node::Kind::Text)) values.emplace(name, value.text);
  }
  return values;
}

Preferences::Preferences(std::string file) : _file(std::move(file)) {
  if (!files::Exists(_file)) return;
  std::string text;
  try {
    text = ReadWholeFile(_file);
  } catch (const std::exception& fault) {
    log::Warning(std::string(fault.what()) + ". Changes to the preferences will not be saved.");
    // The file may still hold good values, so Write must not replace it with the empty set in
    // memory.
    _mayReplaceFile = false;
    return;
  }

  try {
    // Assigned only after the whole file is parsed, so a damaged file never leaves half of its
    // values behind.
    _values = ReadValues(text, _file);
  } catch (const std::exception& fault) {
    const std::string aside = files::SetAside(_file);
    log::Warning(std::string(fault.what()) + ". The preferences were reset; the damaged file was kept as " + aside +
                 ".");
    _damagedFile = std::filesystem::path(aside).filename();
  }
}

// Returns null if the value isn't set or has another type.
template <class T>
static const T* Find(const Preferences::Values& values, std::string_view name) {
  const auto found = values.find(name);
  return found == values.end() ? nullptr : std::get_if<T>(&found->second);
}

int Preferences::Int(std::string_view name, int standard) const {
  using Limits = std::numeric_limits<int>;
  const double* const value = Find<double>(_values, name);
  // Checked before the cast, which is undefined for a double outside the range of int. 3e9 gives
  // the standard value, while 2.9 is cut to 2.
  const bool isInt = value && *value >= Limits::min() && *value <= Limits::max();
  return isInt ? static_cast<int>(*value) : standard;
}

float Preferences::Float(std::string_view name, float standard) const {
  const double* const value = Find<double>(_values, name);
  return value ? static_cast<float>(*value) : standard;
}

std::string Preferences::Text(std::string_view name, std::string_view standard) const {
  const std::string* const value = Find<std::string>(_values, name);
  return value ? *value : std::string(standard);
}

void Preferences::Change(std::string_view name, Value value) {
  // JSON has no notation for infinity or NaN, so such a number is ignored and the old value stays.
  if (const double* const number = std::get_if<double>(&value); number && !std::isfinite(*number)) return;
  // An equal value costs no write to the disk, not even after a failed one; Save repeats that.
  if (const auto found = _values.find(name); found != _values.end() && found->second == value) return;
  _values.insert_or_assign(std::string(name), std::move(value));
  Write();
}

void Preferences::Set(const Values& values) {
  // Merges: names that aren't in `values` keep their old value. One Write follows for all of them.
  for (const auto& [name, value] : values) _values.insert_or_assign(name, value);
  Write();
}

void Preferences::Remove(std::string_view name) {
  if (_values.erase(std::string(name)) > 0) Write();
}

void Preferences::Save() {
  if (!_isSaved) Write();
}

static std::string Quoted(const std::string& text) {
  // Keeps non-ASCII letters as they are and replaces invalid UTF-8, which would otherwise make
  // dump throw.
  return nlohmann::json(text).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

static std::string ToText(const Preferences::Value& value) {
  if (const std::string* const text = std::get_if<std::string>(&value)) return Quoted(*text);
  // Gives the shortest digits that read back as the same double, so saving and loading doesn't
  // alter a number.
  std::string number = fmt::format("{}", std::get<double>(value));
  std::erase(number, '+');  // ReadDocument doesn't accept the plus sign in 1e+20
  return number;
}

void Preferences::Write() {
  if (!_mayReplaceFile) return;
  std::string text = "{\n";  // ReadDocument accepts a comma after the last value
  for (const auto& [name, value] : _values) text += "  " + Quoted(name) + ": " + ToText(value) + ",\n";
  try {
    files::WriteAtomically(_file, text + "}\n");
    _isSaved = true;
  } catch (const std::exception& fault) {
    log::Exception(fault);
    _isSaved = false;
  }
}

}  // namespace warfleet
