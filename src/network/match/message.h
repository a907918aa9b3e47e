// What two devices say to each other, as bytes. The same few operations write and read every value, and reading
// believes nothing: whatever could not have been written ends the match.
#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/enums.h"
#include "engine/base/maths.h"

namespace warfleet::network {

// What came over the link cannot be, or not now.
class Malformed : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// What a dishonest device says in place of its values: so tests find out what others make of it.
struct Lies {
  std::function<uint32_t(uint32_t)> number;
  std::function<float(float)> real;
};

class Writer {
 public:
  explicit Writer(std::string& bytes, const Lies* lies = nullptr) : _bytes(bytes), _lies(lies) {}
  void Byte(uint8_t byte) { Append(static_cast<uint8_t>(_lies ? _lies->number(byte) : byte)); }
  void Number(uint32_t number);  // small ones take little room
  void Short(int16_t number);
  void Real(float number);
  void Text(std::string_view text);

 private:
  void Append(uint8_t byte) { _bytes.push_back(static_cast<char>(byte)); }
  std::string& _bytes;
  const Lies* const _lies;
};

class Reader {
 public:
  explicit Reader(std::string_view bytes) : _rest(bytes) {}
  bool IsAtEnd() const { return _rest.empty(); }
  uint8_t Byte();
  uint32_t Number();
  uint32_t NumberBelow(size_t end);
  int16_t Short();
  float Real();
  std::string Text();

 private:
  std::string_view _rest;
};

// A value and how fast it grows: the other device goes on by itself.
struct Course {
  float value = 0;
  float perSecond = 0;
  bool operator==(const Course&) const = default;
};

// A name as others can show it: in one line, no longer than there is room for, and without marks that turn round what
// stands beside it.
struct FixedPlayerName : std::string {
  static constexpr size_t LongestInBytes = 29;
  FixedPlayerName(std::string name = {});
  FixedPlayerName(const char* name) : FixedPlayerName(std::string(name)) {}
};

inline void Put(Writer& writer, bool value) { writer.Byte(value); }
inline void Put(Writer& writer, uint8_t value) { writer.Byte(value); }
inline void Put(Writer& writer, uint32_t value) { writer.Number(value); }
inline void Put(Writer& writer, int value) {
  writer.Number(static_cast<uint32_t>(value) << 1 ^ static_cast<uint32_t>(value >> 31));
}
inline void Put(Writer& writer, float value) { writer.Real(value); }
inline void Put(Writer& writer, const std::string& value) { writer.Text(value); }
void Put(Writer& writer, Vector2 value);  // to the centimetre: places and speeds
Vector2 AsSent(Vector2 value);            // what the other device reads
void Put(Writer& writer, const Course& course);
template <class T>
  requires std::is_enum_v<T>
void Put(Writer& writer, T value) {
  writer.Byte(static_cast<uint8_t>(value));
}

inline void Take(Reader& reader, bool& value) { value = reader.NumberBelow(2) != 0; }
inline void Take(Reader& reader, uint8_t& value) { value = reader.Byte(); }
inline void Take(Reader& reader, uint32_t& value) { value = reader.Number(); }
inline void Take(Reader& reader, int& value) {
  const uint32_t number = reader.Number();
  value = static_cast<int>(number >> 1 ^ (0 - (number & 1)));
}
inline void Take(Reader& reader, float& value) { value = reader.Real(); }
inline void Take(Reader& reader, std::string& value) { value = reader.Text(); }
inline void Take(Reader& reader, FixedPlayerName& value) { value = reader.Text(); }
void Take(Reader& reader, Vector2& value);
void Take(Reader& reader, Course& course);
// Only values that have a name.
template <class T>
  requires std::is_enum_v<T>
void Take(Reader& reader, T& value) {
  const uint8_t number = reader.Byte();
  if (!IsEnumNumber(NamesOf(T{}), number)) throw Malformed("a value that does not exist");
  value = static_cast<T>(number);
}

}  // namespace warfleet::network
