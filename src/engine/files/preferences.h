// Small things to remember between two runs that do not belong to the saved game, each under a name.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>

namespace warfleet {

class Preferences {
 public:
  static Preferences& Current();
  // A damaged file is put aside under another name, with a line in the log, and all begins anew. One that the disk does
  // not give away stays as it is: nothing is written in this run.
  explicit Preferences(std::string file);
  // Once, after such a new beginning: the name of the file that was put aside. Else empty.
  std::string TakeDamagedFile() { return std::exchange(_damagedFile, ""); }

  // What was never set, or set as another kind, reads as the default.
  int Int(std::string_view name, int standard = 0) const;
  float Float(std::string_view name, float standard = 0) const;
  std::string Text(std::string_view name, std::string_view standard = {}) const;
  bool Has(std::string_view name) const { return _values.find(name) != _values.end(); }

  // Written at once. When that fails the value holds for this run, and the log says so; `Save` tries again.
  void Set(std::string_view name, int value) { Change(name, static_cast<double>(value)); }
  void Set(std::string_view name, float value) { Change(name, static_cast<double>(value)); }
  void Set(std::string_view name, std::string_view value) { Change(name, std::string(value)); }
  void Set(std::string_view name, const char* value) { Change(name, std::string(value)); }
  // In one write: whenever the game ends, all of them hold or none. Whole numbers are given as double.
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
