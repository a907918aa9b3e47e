// Saves a record, and all that it leads to, as one MS-NRBF stream, and reads it back.
//
// The fields are those that each record lists in AddFields, found again by name: one that a stream lacks keeps its
// value, one that only the stream has is skipped. Something that several `std::shared_ptr` lead to is written once, and
// is one thing again afterwards. Only records with a SavedName can be written or made. When all has been read, each
// record with an OnDeserializedMethod is called once.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace warfleet {

struct Kind;
template <class T>
const Kind& KindOf();

namespace nrbf {

// A stream that is cut off, damaged or hostile: what is wrong, and at which byte.
class Error : public std::runtime_error {
 public:
  Error(size_t position, std::string_view what);
};

std::string Write(const void* root, const Kind& kind);
// What the record held before stays where the stream says nothing. After an error it holds anything: drop it.
void Read(std::string_view stream, void* root, const Kind& kind);

// Sources that call these include engine/objects/fields.h.
template <class T>
std::string Write(const T& root) {
  return Write(&root, KindOf<T>());
}
template <class T>
void Read(std::string_view stream, T& root) {
  Read(stream, &root, KindOf<T>());
}

// All that a record holds, a line each, for people to read.
std::string Describe(const void* root, const Kind& kind);

}  // namespace nrbf

}  // namespace warfleet
