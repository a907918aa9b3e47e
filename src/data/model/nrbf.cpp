#include "data/model/nrbf.h"

#include <fmt/format.h>

#include <unordered_set>

#include "engine/base/enums.h"
#include "engine/objects/fields.h"

namespace warfleet::nrbf {

Error::Error(size_t position, std::string_view what)
    : std::runtime_error(fmt::format("{} (at byte {})", what, position)) {}

namespace {

enum class RecordType : uint8_t {
  Header = 0,
  ClassWithId = 1,
  ClassWithMembersAndTypes = 5,
  String = 6,
  Reference = 9,
  Null = 10,
  End = 11,
  Library = 12,
  PrimitiveArray = 15,
  ObjectArray = 16,
  StringArray = 17,
};
enum class MemberType : uint8_t {
  Primitive,
  String,
  Object,
  SystemClass,
  Class,
  ObjectArray,
  StringArray,
  PrimitiveArray
};
enum class Primitive : uint8_t { Boolean = 1, Double = 6, Int32 = 8, Int64 = 9, Single = 11 };

constexpr int majorVersion = 1, minorVersion = 0;
constexpr int headerId = -1, rootId = 1, libraryId = 2;
constexpr std::string_view libraryName = "Warfleet";
constexpr std::string_view pairName = "Warfleet.Pair";  // class name of a map's entries
constexpr int maxDepth = 32;                            // how deep records may be nested
constexpr size_t maxFieldsOnOneLine = 9;                // in descriptions of records

bool IsPrimitive(const Kind& kind) {
  switch (kind.type) {
    case Kind::Type::Bool:
    case Kind::Type::Int:
    case Kind::Type::Long:
    case Kind::Type::Enum:
    case Kind::Type::Float:
    case Kind::Type::Double: return true;
    default: return false;
  }
}

// Optional and shared values are saved like plain ones, or as null.
bool IsHolder(const Kind& kind) { return kind.type == Kind::Type::Optional || kind.type == Kind::Type::Shared; }

// These functions only read the value. They cast const away because the functions of a Kind can also change values.
Fields FieldsOf(const void* record, const Kind& kind) {
  Fields fields;
  kind.addFields(const_cast<void*>(record), fields);
  return fields;
}
const void* ItemOf(const void* list, const Kind& kind, size_t i) { return kind.item(const_cast<void*>(list), i); }
template <class Call>
void ForEachEntry(const void* map, const Kind& kind, const Call& call) {
  kind.each(const_cast<void*>(map), call);
}

Primitive PrimitiveOf(const Kind& kind) {
  switch (kind.type) {
    case Kind::Type::Bool: return Primitive::Boolean;
    case Kind::Type::Long: return Primitive::Int64;
    case Kind::Type::Float: return Primitive::Single;
    case Kind::Type::Double: return Primitive::Double;
    default: return Primitive::Int32;
  }
}

// Writes the root first. Lists, maps and shared objects are written as references where they occur; their content
// follows after the root, in the same order.
class Writer {
 public:
  std::string Write(const void* root, const Kind& kind) {
    WriteHeader();
    WriteRecord(rootId, root, kind);
    for (size_t i = 0; i < _deferred.size(); ++i) {
      const Deferred deferred = _deferred[i];  // a copy, because WriteDeferred may enlarge the list
      WriteDeferred(deferred);
    }
    Put(RecordType::End);
    return std::move(_stream);
  }

 private:
  struct Deferred {
    int32_t id;
    const void* value;
    const Kind* kind;
  };

  template <class T>
  void Put(T value) {
    char bytes[sizeof(T)];
    std::memcpy(bytes, &value, sizeof(T));
    _stream.append(bytes, sizeof(T));
  }
  // Writes seven bits of the length per byte, lowest first. The eighth bit says that another byte follows.
  void PutText(std::string_view text) {
    size_t length = text.size();
    while (length >= 128) {
      Put<uint8_t>(static_cast<uint8_t>(length | 128));
      length >>= 7;
    }
    Put<uint8_t>(static_cast<uint8_t>(length));
    _stream += text;
  }
  int32_t NewId() { return ++_lastId; }

  void WriteHeader() {
    Put(RecordType::Header);
    Put<int32_t>(rootId);
    Put<int32_t>(headerId);
    Put<int32_t>(majorVersion);
    Put<int32_t>(minorVersion);

    Put(RecordType::Library);
    Put<int32_t>(libraryId);
    PutText(libraryName);
  }

  void WriteDeferred(const Deferred& deferred) {
    switch (deferred.kind->type) {
      case Kind::Type::List: return WriteList(deferred.id, deferred.value, *deferred.kind);
      case Kind::Type::Map: return WriteMap(deferred.id, deferred.value, *deferred.kind);
      default: return WriteRecord(deferred.id, deferred.value, *deferred.kind);
    }
  }

  void WritePrimitive(const void* value, const Kind& kind) {
    switch (kind.type) {
      case Kind::Type::Bool: Put<uint8_t>(*static_cast<const bool*>(value)); break;
      case Kind::Type::Float: Put(*static_cast<const float*>(value)); break;
      case Kind::Type::Double: Put(*static_cast<const double*>(value)); break;
      case Kind::Type::Long: Put<int64_t>(kind.number(value)); break;
      default: Put<int32_t>(static_cast<int32_t>(kind.number(value)));
    }
  }

  void WriteString(const std::string& text) {
    const auto [known, isNew] = _texts.try_emplace(text);
    if (!isNew) return WriteReference(known->second);

    known->second = NewId();
    Put(RecordType::String);
    Put<int32_t>(known->second);
    PutText(text);
  }

  void WriteReference(int32_t id) {
    Put(RecordType::Reference);
    Put<int32_t>(id);
  }

  // Writes a reference to a list or map, whose content follows later.
  void WriteLater(const void* value, const Kind& kind) {
    const int32_t id = NewId();
    _deferred.push_back({id, value, &kind});
    WriteReference(id);
  }

  void WriteOptional(const void* held, const Kind& kind) {
    if (!held) return Put(RecordType::Null);
    WriteValue(held, kind);
  }

  // Writes a reference to a shared object, whose content follows later, but only once.
  void WriteShared(const void* held, const Kind& kind) {
    if (!held) return Put(RecordType::Null);
    const auto [known, isNew] = _shared.try_emplace(held);
    if (isNew) {
      known->second = NewId();
      _deferred.push_back({known->second, held, &kind});
    }
    WriteReference(known->second);
  }

  // Writes the value itself, or a reference to a value whose content follows later.
  void WriteValue(const void* value, const Kind& kind) {
    switch (kind.type) {
      case Kind::Type::Text: WriteString(*static_cast<const std::string*>(value)); break;
      case Kind::Type::Record: WriteRecord(NewId(), value, kind); break;
      case Kind::Type::List:
      case Kind::Type::Map: WriteLater(value, kind); break;
      case Kind::Type::Optional: WriteOptional(kind.held(value), *kind.element); break;
      case Kind::Type::Shared: WriteShared(kind.held(value), *kind.element); break;
      default:
        if (!IsPrimitive(kind)) throw std::logic_error("a field of this type cannot be saved");
        WritePrimitive(value, kind);
    }
  }

  static MemberType MemberTypeOf(const Kind& kind) {
    if (IsPrimitive(kind)) return MemberType::Primitive;
    switch (kind.type) {
      case Kind::Type::Text: return MemberType::String;
      case Kind::Type::Record: return MemberType::Class;
      case Kind::Type::List: return MemberTypeOfList(*kind.element);
      default: return MemberType::ObjectArray;  // a map is saved as a list of pairs
    }
  }
  static MemberType MemberTypeOfList(const Kind& element) {
    if (IsPrimitive(element)) return MemberType::PrimitiveArray;
    return element.type == Kind::Type::Text ? MemberType::StringArray : MemberType::ObjectArray;
  }
  void WriteMemberType(const Kind& kind) {
    if (!IsHolder(kind)) return Put(MemberTypeOf(kind));
    if (IsPrimitive(*kind.element)) throw std::logic_error("an optional or shared number cannot be saved");
    WriteMemberType(*kind.element);
  }
  // Writes what some types of members need in addition: the type of their numbers, or the name of their class.
  void WriteMemberDetail(const Kind& kind) {
    if (IsHolder(kind)) return WriteMemberDetail(*kind.element);
    if (IsPrimitive(kind)) {
      Put(PrimitiveOf(kind));
    } else if (kind.type == Kind::Type::Record) {
      PutText(SavedNameOf(kind));
      Put<int32_t>(libraryId);
    } else if (kind.type == Kind::Type::List && IsPrimitive(*kind.element)) {
      Put(PrimitiveOf(*kind.element));
    }
  }

  static std::string_view SavedNameOf(const Kind& kind) {
    if (kind.savedName.empty()) throw std::logic_error(std::string(kind.className) + " cannot be saved");
    return kind.savedName;
  }

  struct Member {
    std::string_view name;
    const void* value;
    const Kind* kind;
  };
  // The first object of each class contains the names and types of its members. Later objects refer to the first one.
  void WriteClass(int32_t id, std::string_view name, const Kind& kind, std::span<const Member> members) {
    const auto [firstObject, isNew] = _classes.try_emplace(&kind, id);
    if (isNew) {
      Put(RecordType::ClassWithMembersAndTypes);
      Put<int32_t>(id);
      PutText(name);
      Put<int32_t>(static_cast<int32_t>(members.size()));
      for (const Member& member : members) PutText(member.name);
      for (const Member& member : members) WriteMemberType(*member.kind);
      for (const Member& member : members) WriteMemberDetail(*member.kind);
      Put<int32_t>(libraryId);
    } else {
      Put(RecordType::ClassWithId);
      Put<int32_t>(id);
      Put<int32_t>(firstObject->second);
    }
    for (const Member& member : members) WriteValue(member.value, *member.kind);
  }

  void WriteRecord(int32_t id, const void* value, const Kind& kind) {
    Fields fields = FieldsOf(value, kind);
    std::vector<Member> members;
    members.reserve(fields.All().size());
    for (const Field& field : fields.All()) members.push_back({field.name, field.value, field.kind});
    WriteClass(id, SavedNameOf(kind), kind, members);
  }

  static RecordType RecordTypeOfList(const Kind& element) {
    if (IsPrimitive(element)) return RecordType::PrimitiveArray;
    return element.type == Kind::Type::Text ? RecordType::StringArray : RecordType::ObjectArray;
  }
  void WriteList(int32_t id, const void* value, const Kind& kind) {
    const Kind& element = *kind.element;
    const size_t size = kind.size(value);
    Put(RecordTypeOfList(element));
    Put<int32_t>(id);
    Put<int32_t>(static_cast<int32_t>(size));
    if (IsPrimitive(element)) Put(PrimitiveOf(element));

    for (size_t i = 0; i < size; ++i) WriteValue(ItemOf(value, kind, i), element);
  }

  void WriteMap(int32_t id, const void* value, const Kind& kind) {
    Put(RecordType::ObjectArray);
    Put<int32_t>(id);
    Put<int32_t>(static_cast<int32_t>(kind.size(value)));
    ForEachEntry(value, kind, [&](const void* key, const void* entry) {
      const Member members[] = {{"key", key, kind.key}, {"value", entry, kind.element}};
      WriteClass(NewId(), pairName, kind, members);
    });
  }

  std::string _stream;
  int32_t _lastId = libraryId;
  std::vector<Deferred> _deferred;
  std::unordered_map<const void*, int32_t> _shared;
  std::unordered_map<std::string_view, int32_t> _texts;
  std::unordered_map<const Kind*, int32_t> _classes;  // id of the first object of each class
};

// Reads the stream twice: first to find all objects, then to fill the root and everything that it refers to. The stream
// isn't trusted: each object is filled at most once, and each length is checked against the number of remaining bytes.
class Reader {
 public:
  explicit Reader(std::string_view stream) : _stream(stream) {}

  void Read(void* root, const Kind& kind) {
    const int32_t id = ReadHeader();
    IndexObjects();

    AddReference(id, {root, &kind});
    for (size_t i = 0; i < _toFill.size(); ++i) FillObject(_toFill[i]);  // may find more objects to fill
    CopyShares();
    for (const Place& loaded : _loaded) loaded.kind->afterLoad(loaded.value);
  }

 private:
  // Where to store a value from the stream.
  struct Place {
    void* value;
    const Kind* kind;
  };
  static constexpr Place nowhere{nullptr, nullptr};  // for values that are read but not stored

  struct Number {
    Primitive type;
    int64_t integer = 0;  // for whole numbers, and 0 or 1 for booleans
    double real = 0;      // for floating-point numbers
  };
  struct Member {
    std::string_view name;
    MemberType type;
    Primitive primitive;
  };
  // The description of a class in the stream.
  struct Class {
    std::string_view name;
    std::vector<Member> members;
    size_t endPosition;  // of the description
  };

  [[noreturn]] void Fail(std::string_view what) const { throw Error(_position, what); }

  size_t Left() const { return _stream.size() - _position; }
  template <class T>
  T Get() {
    if (Left() < sizeof(T)) Fail("the data ends too early");
    T value;
    std::memcpy(&value, _stream.data() + _position, sizeof(T));
    _position += sizeof(T);
    return value;
  }
  // Reads a length as written by Writer::PutText. It takes at most five bytes.
  size_t GetTextLength() {
    size_t length = 0;
    for (int shift = 0;; shift += 7) {
      const uint8_t part = Get<uint8_t>();
      if (shift > 28) Fail("an impossible length");
      length |= static_cast<size_t>(part & 127) << shift;
      if (part < 128) return length;
    }
  }
  std::string_view GetText() {
    const size_t length = GetTextLength();
    if (length > Left()) Fail("an impossible length");
    const std::string_view text = _stream.substr(_position, length);
    _position += length;
    return text;
  }
  void SkipId() { Get<int32_t>(); }
  void SkipText() { GetText(); }
  // Checks a length from the stream against the remaining bytes. Each item takes at least `itemSize` bytes.
  size_t CheckLength(int32_t length, size_t itemSize) const {
    if (length < 0 || static_cast<size_t>(length) > Left() / itemSize) Fail("an impossible length");
    return static_cast<size_t>(length);
  }

  // Returns the id of the root.
  int32_t ReadHeader() {
    if (Get<RecordType>() != RecordType::Header) Fail("this is not a saved record");
    const int32_t id = Get<int32_t>();
    SkipId();  // the header's
    if (Get<int32_t>() != majorVersion) Fail("an unsupported version of the format");
    if (Get<int32_t>() != minorVersion) Fail("an unsupported version of the format");
    return id;
  }

  // Reads the stream to its end, to find the positions of all objects, their classes and all strings.
  void IndexObjects() {
    while (true) {
      const size_t start = _position;
      const RecordType type = Get<RecordType>();
      if (type == RecordType::End) break;
      if (type == RecordType::Library) {
        SkipId();
        SkipText();
      } else {
        const int32_t id = ReadObject(type, nowhere);
        _starts[id] = start;
      }
    }
    if (_position != _stream.size()) Fail("unexpected data after the end");
    _isIndexed = true;
  }

  void FillObject(int32_t id) {
    const auto start = _starts.find(id);
    if (start == _starts.end()) Fail(fmt::format("object {} is missing", id));
    _position = start->second;
    const RecordType type = Get<RecordType>();
    ReadObject(type, OpenHolder(_places[id]));
  }

  // Each shared object was read into the first place that refers to it. Copies it to the other places.
  void CopyShares() {
    for (const auto& [place, id] : _shares) {
      const Place& from = _places[id];
      if (from.kind != place.kind) Fail(fmt::format("object {} has the wrong class", id));
      place.kind->copy(place.value, from.value);
    }
  }

  // Reads the id of an object. Fails if another object already has this id.
  int32_t GetId() {
    const int32_t id = Get<int32_t>();
    if (!_isIndexed) {
      const bool isNew = _ids.insert(id).second;
      if (!isNew) Fail(fmt::format("object {} appears twice", id));
    }
    return id;
  }

  // If the place is an optional or a shared pointer, creates the value in it and returns the place of that value.
  static Place OpenHolder(Place place) {
    while (place.value && IsHolder(*place.kind)) {
      place = {place.kind->create(place.value), place.kind->element};
    }
    return place;
  }

  void AddReference(int32_t id, const Place& place) {
    const bool isFirst = _places.try_emplace(id, place).second;
    if (isFirst) {
      _toFill.push_back(id);
    } else {
      _shares.push_back({place, id});
    }
  }

  int32_t ReadObject(RecordType type, const Place& place) {
    const int32_t id = GetId();
    switch (type) {
      case RecordType::ClassWithId:
      case RecordType::ClassWithMembersAndTypes: ReadClass(type, id, place, /*depth=*/0); break;
      case RecordType::PrimitiveArray: ReadPrimitives(place); break;
      case RecordType::ObjectArray:
      case RecordType::StringArray: ReadValues(place); break;
      default: Fail(fmt::format("an unknown record of type {}", static_cast<int>(type)));
    }
    return id;
  }

  void ReadPrimitives(const Place& list) {
    const int32_t count = Get<int32_t>();
    const Primitive primitive = GetPrimitive();
    const size_t length = CheckLength(count, SizeOf(primitive));
    OpenList(list, length);
    for (size_t i = 0; i < length; ++i) ReadPrimitive(primitive, Item(list, i));
  }

  void ReadValues(const Place& listOrMap) {
    const size_t length = CheckLength(Get<int32_t>(), 1);
    if (listOrMap.value && listOrMap.kind->type == Kind::Type::Map) {
      for (size_t i = 0; i < length; ++i) ReadEntry(listOrMap);
    } else {
      OpenList(listOrMap, length);
      for (size_t i = 0; i < length; ++i) ReadValue(Item(listOrMap, i), /*depth=*/1);
    }
  }

  // Empties the list first, so that no item keeps an old value.
  void OpenList(const Place& list, size_t length) {
    if (!list.value) return;
    if (list.kind->type != Kind::Type::List) Fail("an unexpected list");
    list.kind->resize(list.value, 0);
    list.kind->resize(list.value, length);
  }
  static Place Item(const Place& list, size_t i) {
    return list.value ? Place{list.kind->item(list.value, i), list.kind->element} : nowhere;
  }

  static size_t SizeOf(Primitive primitive) {
    switch (primitive) {
      case Primitive::Boolean: return 1;
      case Primitive::Int32:
      case Primitive::Single: return 4;
      default: return 8;
    }
  }
  Primitive GetPrimitive() {
    const Primitive primitive = Get<Primitive>();
    switch (primitive) {
      case Primitive::Boolean:
      case Primitive::Double:
      case Primitive::Int32:
      case Primitive::Int64:
      case Primitive::Single: return primitive;
    }
    Fail("an unknown kind of number");
  }

  void ReadPrimitive(Primitive primitive, const Place& place) {
    const Number number = GetNumber(primitive);
    if (place.value) SetNumber(place, number);
  }

  Number GetNumber(Primitive primitive) {
    switch (primitive) {
      case Primitive::Boolean: return {.type = primitive, .integer = Get<uint8_t>() != 0};
      case Primitive::Int32: return {.type = primitive, .integer = Get<int32_t>()};
      case Primitive::Int64: return {.type = primitive, .integer = Get<int64_t>()};
      case Primitive::Single: return {.type = primitive, .real = Get<float>()};
      case Primitive::Double: return {.type = primitive, .real = Get<double>()};
    }
    Fail("an unknown kind of number");
  }

  static bool IsReal(const Number& number) {
    return number.type == Primitive::Single || number.type == Primitive::Double;
  }

  void SetNumber(const Place& place, const Number& number) {
    const bool isReal = IsReal(number);
    switch (place.kind->type) {
      case Kind::Type::Bool:
        if (number.type != Primitive::Boolean) Fail("expected true or false, not a number");
        *static_cast<bool*>(place.value) = number.integer != 0;
        break;
      case Kind::Type::Float:
        if (!isReal) Fail("expected a floating-point number, not a whole one");
        *static_cast<float*>(place.value) = static_cast<float>(number.real);
        break;
      case Kind::Type::Double:
        if (!isReal) Fail("expected a floating-point number, not a whole one");
        *static_cast<double*>(place.value) = number.real;
        break;
      case Kind::Type::Int:
      case Kind::Type::Enum:
      case Kind::Type::Long: SetWholeNumber(place, number); break;
      default: Fail("an unexpected number");
    }
  }

  // Converts between 32 and 64 bits, because the type of a field may have changed since the game was saved.
  void SetWholeNumber(const Place& place, const Number& number) {
    if (IsReal(number) || number.type == Primitive::Boolean) Fail("expected a whole number");
    const bool fitsInt = number.integer == static_cast<int32_t>(number.integer);
    if (place.kind->type != Kind::Type::Long && !fitsInt) Fail("a number that is too large");
    place.kind->setNumber(place.value, number.integer);
  }

  void SetText(const Place& place, std::string_view text) {
    const Place open = OpenHolder(place);
    if (open.kind->type != Kind::Type::Text) Fail("unexpected text");
    *static_cast<std::string*>(open.value) = text;
  }

  void ReadText(const Place& place) {
    const int32_t id = GetId();
    const std::string_view text = GetText();
    if (!_isIndexed) _texts[id] = text;
    if (place.value) SetText(place, text);
  }

  void ReadReference(const Place& place) {
    const int32_t id = Get<int32_t>();
    if (!place.value) return;  // the caller only skips this value
    const auto text = _texts.find(id);
    if (text != _texts.end()) {
      SetText(place, text->second);
    } else {
      AddReference(id, place);
    }
  }

  // Reads any value except a primitive member.
  void ReadValue(const Place& place, int depth) {
    const RecordType type = Get<RecordType>();
    switch (type) {
      case RecordType::Null: break;
      case RecordType::String: ReadText(place); break;
      case RecordType::Reference: ReadReference(place); break;
      case RecordType::ClassWithId:
      case RecordType::ClassWithMembersAndTypes: {
        const int32_t id = GetId();
        const Place object = OpenHolder(place);  // creates the object if the place is a pointer
        ReadClass(type, id, object, depth);
        break;
      }
      default: Fail(fmt::format("an unknown value of type {}", static_cast<int>(type)));
    }
  }

  // Returns the class of the object `id`. The stream contains either a description of the class, or the id of an
  // earlier object of the same class.
  const Class& GetClass(RecordType type, int32_t id) {
    if (type == RecordType::ClassWithId) return FindClass(Get<int32_t>());
    if (!_isIndexed) return ReadClassDescription(id);
    const Class& known = FindClass(id);
    _position = known.endPosition;
    return known;
  }

  const Class& FindClass(int32_t id) const {
    const auto found = _classes.find(id);
    if (found == _classes.end()) Fail("an object of an unknown class");
    return found->second;
  }

  const Class& ReadClassDescription(int32_t id) {
    constexpr size_t minMemberSize = 2;  // one byte for the length of its name, and one for its type
    Class& description = _classes[id];
    description.name = GetText();
    description.members.resize(CheckLength(Get<int32_t>(), minMemberSize));

    // The stream lists the names of all members first, then their types, and then the details.
    for (Member& member : description.members) member.name = GetText();
    for (Member& member : description.members) {
      member.type = Get<MemberType>();
      if (member.type > MemberType::PrimitiveArray) Fail("an unknown type of member");
    }
    for (Member& member : description.members) ReadMemberDetail(member);

    SkipId();  // the library's
    description.endPosition = _position;
    return description;
  }

  // Skips the names of classes, because each object names its own class.
  void ReadMemberDetail(Member& member) {
    switch (member.type) {
      case MemberType::Primitive:
      case MemberType::PrimitiveArray: member.primitive = GetPrimitive(); break;
      case MemberType::SystemClass: SkipText(); break;
      case MemberType::Class:
        SkipText();
        SkipId();  // the library's
        break;
      default: break;
    }
  }

  void ReadMember(const Member& member, const Place& place, int depth) {
    if (member.type == MemberType::Primitive) {
      ReadPrimitive(member.primitive, place);
    } else {
      ReadValue(place, depth);
    }
  }

  void CheckClass(const Class& saved, const Kind& kind) const {
    const bool isExpected = kind.type == Kind::Type::Record && !kind.savedName.empty() && kind.savedName == saved.name;
    if (!isExpected) Fail("an unexpected object of class \"" + std::string(saved.name) + "\"");
  }

  // Reads the members of an unwanted object without storing them, to get to the next object.
  void SkipMembers(const Class& saved, int depth) {
    for (const Member& member : saved.members) ReadMember(member, nowhere, depth + 1);
  }

  void ReadClass(RecordType type, int32_t id, const Place& place, int depth) {
    if (depth > maxDepth) Fail("the records are nested too deeply");
    const Class& saved = GetClass(type, id);
    if (!place.value) return SkipMembers(saved, depth);
    const Kind& kind = *place.kind;
    CheckClass(saved, kind);
    Fields fields;
    kind.addFields(place.value, fields);
    for (size_t i = 0; i < saved.members.size(); ++i) {
      const Member& member = saved.members[i];
      const Place field = TakeField(fields, member.name, /*likelyIndex=*/i);
      ReadMember(member, field, depth + 1);
    }
    if (kind.afterLoad) _loaded.push_back(place);
  }

  // Returns where to store a member, or nowhere if the record has no such field. Tries the field at `likelyIndex`
  // first, because the members in the stream are almost always in the same order as the record's fields.
  Place TakeField(Fields& fields, std::string_view name, size_t likelyIndex) const {
    std::vector<Field>& all = fields.All();
    const bool isAtIndex = likelyIndex < all.size() && all[likelyIndex].name == name;
    Field* const field = isAtIndex ? &all[likelyIndex] : fields.Find(name);
    if (!field) return nowhere;
    void* const value = std::exchange(field->value, nullptr);  // so that no other member can take the field
    if (!value) Fail("member \"" + std::string(name) + "\" appears twice");
    return {value, field->kind};
  }

  void ReadEntry(const Place& map) {
    const RecordType type = Get<RecordType>();
    if (type != RecordType::ClassWithId && type != RecordType::ClassWithMembersAndTypes)
      Fail("expected an entry of a map");
    const int32_t id = GetId();
    const Class& entry = GetClass(type, id);
    if (entry.name != pairName || entry.members.size() != 2) Fail("expected an entry of a map");

    const Member& key = entry.members[0];
    const Member& value = entry.members[1];
    const bool hasTextKeys = map.kind->key->type == Kind::Type::Text;
    void* const valuePlace = hasTextKeys ? InsertTextKey(key, map) : InsertNumberKey(key, map);
    if (!valuePlace) Fail("a map with two equal keys");
    ReadMember(value, {valuePlace, map.kind->element}, entryDepth);
  }

  // Read a key and insert an entry with it. Return where to store the entry's value, or null if the key exists.
  void* InsertTextKey(const Member& member, const Place& map) {
    // A reference to anything but a string would only be filled later, when the local variable no longer exists.
    if (member.type == MemberType::Primitive || !IsTextNext()) Fail("a map with keys of the wrong type");
    std::string key;
    ReadMember(member, {&key, map.kind->key}, entryDepth);
    return map.kind->insert(map.value, &key);
  }
  void* InsertNumberKey(const Member& member, const Place& map) {
    if (member.type != MemberType::Primitive) Fail("a map with keys of the wrong type");
    alignas(8) std::byte key[8]{};  // has room for any number or enumerator
    ReadMember(member, {key, map.kind->key}, entryDepth);
    return map.kind->insert(map.value, key);
  }

  // Returns whether the next value is a string or a reference to one. Doesn't change the position.
  bool IsTextNext() {
    const size_t start = _position;
    const RecordType type = Get<RecordType>();
    bool isText = type == RecordType::String;
    if (type == RecordType::Reference) isText = _texts.contains(Get<int32_t>());
    _position = start;
    return isText;
  }

  static constexpr int entryDepth = 2;  // how deep the keys and values of a map are nested

  const std::string_view _stream;
  size_t _position = 0;
  bool _isIndexed = false;  // the maps below contain all objects, classes and strings
  std::unordered_set<int32_t> _ids;
  std::unordered_map<int32_t, std::string_view> _texts;
  std::unordered_map<int32_t, Class> _classes;  // by the id of the class's first object
  std::unordered_map<int32_t, size_t> _starts;  // positions in the stream of all objects that references can point to
  std::unordered_map<int32_t, Place> _places;
  std::vector<int32_t> _toFill;
  std::vector<std::pair<Place, int32_t>> _shares;
  std::vector<Place> _loaded;
};

class Describer {
 public:
  std::string text;

  void Describe(const void* value, const Kind& kind, int indent) {
    switch (kind.type) {
      case Kind::Type::Bool: text += *static_cast<const bool*>(value) ? "true" : "false"; break;
      case Kind::Type::Int:
      case Kind::Type::Long: text += std::to_string(kind.number(value)); break;
      case Kind::Type::Enum: text += EnumName(kind.names, kind.number(value)); break;
      case Kind::Type::Float: text += fmt::format("{}", *static_cast<const float*>(value)); break;
      case Kind::Type::Double: text += fmt::format("{}", *static_cast<const double*>(value)); break;
      case Kind::Type::Text: text += "\"" + *static_cast<const std::string*>(value) + "\""; break;
      case Kind::Type::Optional:
      case Kind::Type::Shared: DescribeHeld(kind.held(value), *kind.element, indent); break;
      case Kind::Type::Record: DescribeRecord(value, kind, indent); break;
      case Kind::Type::List: DescribeList(value, kind, indent); break;
      case Kind::Type::Map: DescribeMap(value, kind, indent); break;
      default: text += "?";
    }
  }

 private:
  void DescribeHeld(const void* held, const Kind& kind, int indent) {
    if (held) {
      Describe(held, kind, indent);
    } else {
      text += "none";
    }
  }

  void DescribeMap(const void* map, const Kind& kind, int indent) {
    ForEachEntry(map, kind, [&](const void* key, const void* value) {
      NewLine(indent);
      Describe(key, *kind.key, indent + 1);
      text += ": ";
      Describe(value, *kind.element, indent + 1);
    });
  }

  void DescribeRecord(const void* value, const Kind& kind, int indent) {
    Fields fields = FieldsOf(value, kind);
    const std::vector<Field>& all = fields.All();
    const bool areAllPlain =
        std::all_of(all.begin(), all.end(), [](const Field& field) { return IsPlain(*field.kind); });
    const bool isOnOneLine = areAllPlain && all.size() <= maxFieldsOnOneLine;

    for (size_t i = 0; i < all.size(); ++i) {
      if (!isOnOneLine) {
        NewLine(indent);
      } else if (i > 0) {
        text += ", ";
      }
      text += std::string(all[i].name) + ": ";
      Describe(all[i].value, *all[i].kind, indent + 1);
    }
  }

  void DescribeList(const void* value, const Kind& kind, int indent) {
    const size_t size = kind.size(value);
    if (size == 0) text += "empty";
    const bool isOnOneLine = IsPlain(*kind.element);
    for (size_t i = 0; i < size; ++i) {
      if (!isOnOneLine) {
        NewLine(indent);
        text += "- ";
      } else if (i > 0) {
        text += ", ";
      }
      Describe(ItemOf(value, kind, i), *kind.element, indent + 1);
    }
  }

  static bool IsPlain(const Kind& kind) { return IsPrimitive(kind) || kind.type == Kind::Type::Text; }
  void NewLine(int indent) {
    if (text.ends_with(' ')) text.pop_back();
    if (!text.empty()) text += "\n";
    text.append(2 * indent, ' ');
  }
};

}  // namespace

std::string Write(const void* root, const Kind& kind) { return Writer().Write(root, kind); }

void Read(std::string_view stream, void* root, const Kind& kind) { Reader(stream).Read(root, kind); }

std::string Describe(const void* root, const Kind& kind) {
  Describer describer;
  describer.Describe(root, kind, 0);
  return describer.text;
}

}  // namespace warfleet::nrbf
