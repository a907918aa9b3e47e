/*
 * Turns numbers, texts, vectors and courses into the bytes of a message and back. Writer appends
 * to a string, while Reader takes bytes off the front of what remains and throws Malformed when
 * they run out or a value breaks a limit. Nothing in the bytes marks a field's type, so each Take
 * must read the same fields in the same order as its Put.
 */
#include "network/match/message.h"

#include <bit>

#include "engine/ui/texts.h"

namespace warfleet::network {

constexpr size_t MaxTextBytes = 1024;

void Writer::Number(uint32_t number) {
  if (_lies) number = _lies->number(number);
  // Seven bits per byte, lowest first; the high bit means that more follow. 300 becomes 0xAC 0x02.
  for (; number >= 0x80; number >>= 7) Append(static_cast<uint8_t>(number | 0x80));
  Append(static_cast<uint8_t>(number));
}

void Writer::Short(int16_t number) {
  const auto bits = static_cast<uint16_t>(_lies ? _lies->number(static_cast<uint16_t>(number)) : number);
  Append(static_cast<uint8_t>(bits));
  Append(static_cast<uint8_t>(bits >> 8));
}

void Writer::Real(float number) {
  const auto bits = std::bit_cast<uint32_t>(_lies ? _lies->real(number) : number);
  for (int shift = 0; shift < 32; shift += 8) Append(static_cast<uint8_t>(bits >> shift));
}

void Writer::Text(std::string_view text) {
  text = text.substr(0, MaxTextBytes);
  // The length bypasses this writer's _lies, since it must match the bytes that follow.
  Writer(_bytes).Number(static_cast<uint32_t>(text.size()));
  _bytes.append(text);
}

uint8_t Reader::Byte() {
  if (_rest.empty()) throw Malformed("a message that ends too early");
  const auto byte = static_cast<uint8_t>(_rest.front());
  _rest.remove_prefix(1);
  return byte;
}

uint32_t Reader::Number() {
  constexpr int shiftOfLastByte = 28;
  constexpr uint8_t maxLastByte = 0x0f;  // holds the remaining four of the 32 bits
  uint32_t number = 0;
  for (int shift = 0; shift <= shiftOfLastByte; shift += 7) {
    const uint8_t byte = Byte();
    // A fifth byte above 0x0f would overflow 32 bits or announce a sixth byte.
    if (shift == shiftOfLastByte && byte > maxLastByte) break;
    number |= static_cast<uint32_t>(byte & 0x7f) << shift;
    if (byte < 0x80) return number;
  }
  throw Malformed("a number that is too large");
}

uint32_t Reader::NumberBelow(size_t end) {
  const uint32_t number = Number();
  if (number >= end) throw Malformed("a number out of range");
  return number;
}

int16_t Reader::Short() {
  // Read in a statement of its own, because C++ doesn't fix the order in which the operands of |
  // are evaluated.
  const uint16_t low = Byte();
  return static_cast<int16_t>(low | Byte() << 8);
}

float Reader::Real() {
  uint32_t bits = 0;
  for (int shift = 0; shift < 32; shift += 8) bits |= static_cast<uint32_t>(Byte()) << shift;
  const float number = std::bit_cast<float>(bits);
  constexpr float largest = 1e9f;
  // Negated so that NaN, which fails every comparison, is rejected too.
  if (!(std::abs(number) <= largest)) throw Malformed("a number that is infinite, undefined or too large");
  return number;
}

std::string Reader::Text() {
  const uint32_t size = NumberBelow(MaxTextBytes + 1);
  if (size > _rest.size()) throw Malformed("text that ends too early");
  const std::string text(_rest.substr(0, size));
  _rest.remove_prefix(size);
  return text;
}

constexpr float Centimetres = 100;

static int16_t InCentimetres(float metres) {
  // Limits coordinates to 327.67 m either way, so that they fit into 16 bits.
  return static_cast<int16_t>(std::lround(Clamp(metres * Centimetres, -32767, 32767)));
}

void Put(Writer& writer, Vector2 value) {
  writer.Short(InCentimetres(value.x));
  writer.Short(InCentimetres(value.y));
}

// Gives the sender the same rounded value that Take() yields: 1.234 becomes 123, then 1.23.
Vector2 AsSent(Vector2 value) { return {InCentimetres(value.x) / Centimetres, InCentimetres(value.y) / Centimetres}; }

void Take(Reader& reader, Vector2& value) {
  value.x = reader.Short() / Centimetres;
  value.y = reader.Short() / Centimetres;
}

// Omits the rate of change if it is 0, which is the usual case: a hit changes a value only once.
void Put(Writer& writer, const Course& course) {
  writer.Real(course.value);
  Put(writer, course.perSecond != 0);
  if (course.perSecond != 0) writer.Real(course.perSecond);
}

void Take(Reader& reader, Course& course) {
  course.value = reader.Real();
  bool grows;
  Take(reader, grows);
  course.perSecond = grows ? reader.Real() : 0;
}

static bool IsWithinLetter(char byte) { return (static_cast<unsigned char>(byte) & 0xc0) == 0x80; }

FixedPlayerName::FixedPlayerName(std::string name) : std::string(texts::Sanitised(name)) {
  if (size() <= MaxBytes) return;
  // If the first byte to be dropped is inside a UTF-8 letter, backs up to that letter's start and
  // drops it whole.
  size_t end = MaxBytes;
  while (end > 0 && IsWithinLetter((*this)[end])) --end;
  resize(end);
}

}  // namespace warfleet::network
