// Serialises a record, and everything that it refers to, as an MS-NRBF stream, and reads it back.
//
// Each record lists its fields in AddFields. Fields are matched by name: a field that the stream lacks keeps its value,
// and one that only the stream has is skipped. An object that several `std::shared_ptr` point to is written once, and
// is shared again after reading. Only records with a SavedName can be saved. When everything has been read,
// OnDeserializedMethod is called once for each record that has one.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace warfleet {

struct Kind;
template <class T>
const Kind& KindOf();

namespace nrbf {

// Thrown when a stream is truncated, damaged or malicious. The message says what is wrong and at which byte.
class Error : public std::runtime_error {
 public:
  Error(size_t position, std::string_view what);
};

std::string Write(const void* root, const Kind& kind);
// Fields that the stream doesn't contain keep their values. After an error, discard the record: it may be half filled.
void Read(std::string_view stream, void* root, const Kind& kind);

// Callers must include engine/objects/fields.h.
template <class T>
std::string Write(const T& root) {
  return Write(&root, KindOf<T>());
}
template <class T>
void Read(std::string_view stream, T& root) {
  Read(stream, &root, KindOf<T>());
}

// Returns a readable description of everything that a record contains.
std::string Describe(const void* root, const Kind& kind);

}  // namespace nrbf

}  // namespace warfleet
