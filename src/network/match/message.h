// Encodes and decodes the messages between two devices. Decoding trusts nothing: a value that the game can't have
// written ends the match.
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

// Thrown when received data is invalid, or not allowed at this moment.
class Malformed : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Replaces the values that a device sends, so that tests can check how the other device copes with a dishonest one.
struct Lies {
  std::function<uint32_t(uint32_t)> number;
  std::function<float(float)> real;
};

class Writer {
 public:
  explicit Writer(std::string& bytes, const Lies* lies = nullptr) : _bytes(bytes), _lies(lies) {}
  void Byte(uint8_t byte) { Append(static_cast<uint8_t>(_lies ? _lies->number(byte) : byte)); }
  void Number(uint32_t number);  // small numbers take fewer bytes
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

// A value and its rate of change, from which the other device extrapolates.
struct Course {
  float value = 0;
  float perSecond = 0;
  bool operator==(const Course&) const = default;
};

// A player's name that is safe to show: on one line, limited in length, and without control characters that would
// change the direction of the text beside it.
struct FixedPlayerName : std::string {
  static constexpr size_t MaxBytes = 29;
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
void Put(Writer& writer, Vector2 value);  // positions and velocities, to the centimetre
Vector2 AsSent(Vector2 value);            // rounded as the other device will read it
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
// Accepts only numbers of existing enumerators.
template <class T>
  requires std::is_enum_v<T>
void Take(Reader& reader, T& value) {
  const uint8_t number = reader.Byte();
  if (!IsEnumNumber(NamesOf(T{}), number)) throw Malformed("a value that does not exist");
  value = static_cast<T>(number);
}

}  // namespace warfleet::network
