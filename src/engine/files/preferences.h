// Small named values that are kept between runs but don't belong to the saved game.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>

namespace warfleet {

class Preferences {
 public:
  static Preferences& Current();
  // If the file is damaged, renames it, logs a warning and starts without any values. If the file exists but can't be
  // read, leaves it alone and saves nothing during this run.
  explicit Preferences(std::string file);
  // Returns the new name of a damaged file, but only on the first call; otherwise returns an empty string.
  std::string TakeDamagedFile() { return std::exchange(_damagedFile, ""); }

  // Return `standard` if the value was never set or has another type.
  int Int(std::string_view name, int standard = 0) const;
  float Float(std::string_view name, float standard = 0) const;
  std::string Text(std::string_view name, std::string_view standard = {}) const;
  bool Has(std::string_view name) const { return _values.find(name) != _values.end(); }

  // Saves the value immediately. If that fails, logs an error and keeps the value for this run, and `Save` tries again.
  void Set(std::string_view name, double value) { Change(name, value); }
  void Set(std::string_view name, std::string_view value) { Change(name, std::string(value)); }
  // Saves several values in one write, so that a crash can't leave only some of them saved. Pass integers as double.
  using Value = std::variant<double, std::string>;
  using Values = std::map<std::string, Value, std::less<>>;
  void Set(const Values& values);
  void Remove(std::string_view name);
  void Save();
  bool IsSaved() const { return _isSaved; }

 private:
  void Change(std::string_view name, Value value);
  void Write();

  const std::string _file;
  bool _mayReplaceFile = true, _isSaved = true;
  std::string _damagedFile;
  Values _values;
};

}  // namespace warfleet
