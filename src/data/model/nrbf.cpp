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

constexpr int rootId = 1, libraryId = 2;
constexpr std::string_view libraryName = "Warfleet";
constexpr std::string_view pairName = "Warfleet.Pair";  // class name of a map's entries
constexpr int maxDepth = 32;                            // how deep records may be nested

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
    Put(RecordType::Header);
    Put<int32_t>(rootId);
    Put<int32_t>(-1);
    Put<int32_t>(1);
    Put<int32_t>(0);
    Put(RecordType::Library);
    Put<int32_t>(libraryId);
    PutText(libraryName);
    WriteRecord(rootId, root, kind);
    for (size_t i = 0; i < _deferred.size(); ++i) {
      const Deferred deferred = _deferred[i];
      switch (deferred.kind->type) {
        case Kind::Type::List: WriteList(deferred.id, deferred.value, *deferred.kind); break;
        case Kind::Type::Map: WriteMap(deferred.id, deferred.value, *deferred.kind); break;
        default: WriteRecord(deferred.id, deferred.value, *deferred.kind);
      }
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
  void PutText(std::string_view text) {
    size_t length = text.size();
    for (; length >= 128; length >>= 7) Put<uint8_t>(static_cast<uint8_t>(length | 128));
    Put<uint8_t>(static_cast<uint8_t>(length));
    _stream += text;
  }
  int32_t NewId() { return ++_lastId; }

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
    const auto [known, isNew] = _texts.try_emplace(text, _lastId + 1);
    if (!isNew) return WriteReference(known->second);
    Put(RecordType::String);
    Put<int32_t>(NewId());
    PutText(text);
  }

  void WriteReference(int32_t id) {
    Put(RecordType::Reference);
    Put<int32_t>(id);
  }

  // Writes the value itself, or a reference to a value whose content follows later.
  void WriteValue(const void* value, const Kind& kind) {
    switch (kind.type) {
      case Kind::Type::Text: WriteString(*static_cast<const std::string*>(value)); break;
      case Kind::Type::Record: WriteRecord(NewId(), value, kind); break;
      case Kind::Type::List:
      case Kind::Type::Map:
        _deferred.push_back({NewId(), value, &kind});
        WriteReference(_lastId);
        break;
      case Kind::Type::Optional:
        if (const void* const held = kind.held(value)) {
          WriteValue(held, *kind.element);
        } else {
          Put(RecordType::Null);
        }
        break;
      case Kind::Type::Shared: {
        const void* const held = kind.held(value);
        if (!held) return Put(RecordType::Null);
        const auto [known, isNew] = _shared.try_emplace(held, _lastId + 1);
        if (isNew) _deferred.push_back({NewId(), held, kind.element});
        WriteReference(known->second);
        break;
      }
      default:
        if (!IsPrimitive(kind)) throw std::logic_error("a field of this type cannot be saved");
        WritePrimitive(value, kind);
    }
  }

  void WriteMemberType(const Kind& kind) {
    if (kind.type == Kind::Type::Optional || kind.type == Kind::Type::Shared) {
      if (IsPrimitive(*kind.element)) throw std::logic_error("an optional or shared number cannot be saved");
      return WriteMemberType(*kind.element);
    }
    const bool isList = kind.type == Kind::Type::List;
    Put(IsPrimitive(kind)                                  ? MemberType::Primitive
        : kind.type == Kind::Type::Text                    ? MemberType::String
        : kind.type == Kind::Type::Record                  ? MemberType::Class
        : isList && IsPrimitive(*kind.element)             ? MemberType::PrimitiveArray
        : isList && kind.element->type == Kind::Type::Text ? MemberType::StringArray
                                                           : MemberType::ObjectArray);
  }
  void WriteMemberDetail(const Kind& kind) {
    if (kind.type == Kind::Type::Optional || kind.type == Kind::Type::Shared) return WriteMemberDetail(*kind.element);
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
    const auto [known, isNew] = _classes.try_emplace(&kind, id);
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
      Put<int32_t>(known->second);
    }
    for (const Member& member : members) WriteValue(member.value, *member.kind);
  }

  void WriteRecord(int32_t id, const void* value, const Kind& kind) {
    Fields fields;
    kind.addFields(const_cast<void*>(value), fields);
    std::vector<Member> members;
    members.reserve(fields.All().size());
    for (const Field& field : fields.All()) members.push_back({field.name, field.value, field.kind});
    WriteClass(id, SavedNameOf(kind), kind, members);
  }

  void WriteList(int32_t id, const void* value, const Kind& kind) {
    const Kind& element = *kind.element;
    const bool isPrimitive = IsPrimitive(element);
    const size_t size = kind.size(value);
    Put(isPrimitive                        ? RecordType::PrimitiveArray
        : element.type == Kind::Type::Text ? RecordType::StringArray
                                           : RecordType::ObjectArray);
    Put<int32_t>(id);
    Put<int32_t>(static_cast<int32_t>(size));
    if (isPrimitive) Put(PrimitiveOf(element));
    for (size_t i = 0; i < size; ++i) WriteValue(kind.item(const_cast<void*>(value), i), element);
  }

  void WriteMap(int32_t id, const void* value, const Kind& kind) {
    Put(RecordType::ObjectArray);
    Put<int32_t>(id);
    Put<int32_t>(static_cast<int32_t>(kind.size(value)));
    kind.each(const_cast<void*>(value), [&](const void* key, const void* entry) {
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
    if (Get<RecordType>() != RecordType::Header) Fail("this is not a saved record");
    const int32_t id = Get<int32_t>();
    Get<int32_t>();
    if (Get<int32_t>() != 1 || Get<int32_t>() != 0) Fail("an unsupported version of the format");
    IndexObjects();

    _isIndexing = false;
    AddReference(id, {root, &kind});
    for (size_t i = 0; i < _toFill.size(); ++i) {
      const int32_t object = _toFill[i];
      const auto start = _starts.find(object);
      if (start == _starts.end()) Fail(fmt::format("object {} is missing", object));
      _position = start->second;
      ReadObject(Get<RecordType>(), Open(_places[object]));
    }
    for (const auto& [place, object] : _shares) {
      const Place& from = _places[object];
      if (from.kind != place.kind) Fail(fmt::format("object {} has the wrong class", object));
      place.kind->copy(place.value, from.value);
    }
    for (const Place& loaded : _loaded) loaded.kind->afterLoad(loaded.value);
  }

 private:
  // Where to store a value from the stream; null: skip the value.
  struct Place {
    void* value = nullptr;
    const Kind* kind = nullptr;
  };
  struct Member {
    std::string_view name;
    MemberType type;
    Primitive primitive;
  };
  struct Class {
    std::string_view name;
    std::vector<Member> members;
    size_t end;  // position in the stream after the description of the class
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
  std::string_view GetText() {
    size_t length = 0;
    for (int shift = 0;; shift += 7) {
      const uint8_t part = Get<uint8_t>();
      if (shift > 28) Fail("an impossible length");
      length |= static_cast<size_t>(part & 127) << shift;
      if (part < 128) break;
    }
    if (length > Left()) Fail("an impossible length");
    const std::string_view text = _stream.substr(_position, length);
    _position += length;
    return text;
  }
  // Checks a length from the stream against the remaining bytes. Each item takes at least `itemSize` bytes.
  size_t CheckLength(int32_t length, size_t itemSize) const {
    if (length < 0 || static_cast<size_t>(length) > Left() / itemSize) Fail("an impossible length");
    return static_cast<size_t>(length);
  }

  void IndexObjects() {
    for (;;) {
      const size_t start = _position;
      const RecordType type = Get<RecordType>();
      if (type == RecordType::End) break;
      if (type == RecordType::Library) {
        Get<int32_t>();
        GetText();
      } else {
        const int32_t id = ReadObject(type, {});
        _starts[id] = start;
      }
    }
    if (_position != _stream.size()) Fail("unexpected data after the end");
  }

  // Reads the id of an object. Fails if another object already has this id.
  int32_t GetId() {
    const int32_t id = Get<int32_t>();
    if (_isIndexing && !_ids.insert(id).second) Fail(fmt::format("object {} appears twice", id));
    return id;
  }

  // If the place is an optional or a shared pointer, creates the value in it and returns the place of that value.
  static Place Open(Place place) {
    while (place.value && (place.kind->type == Kind::Type::Optional || place.kind->type == Kind::Type::Shared)) {
      place = {place.kind->hold(place.value), place.kind->element};
    }
    return place;
  }

  void AddReference(int32_t id, const Place& place) {
    if (_places.try_emplace(id, place).second) {
      _toFill.push_back(id);
    } else {
      _shares.push_back({place, id});
    }
  }

  int32_t ReadObject(RecordType type, const Place& place) {
    const int32_t id = GetId();
    switch (type) {
      case RecordType::ClassWithId:
      case RecordType::ClassWithMembersAndTypes: ReadClass(type, id, place, 0); break;
      case RecordType::PrimitiveArray: {
        const int32_t count = Get<int32_t>();
        const Primitive primitive = GetPrimitive();
        const size_t length = CheckLength(count, SizeOf(primitive));
        OpenList(place, length);
        for (size_t i = 0; i < length; ++i) ReadPrimitive(primitive, Item(place, i));
        break;
      }
      case RecordType::ObjectArray:
      case RecordType::StringArray: {
        const size_t length = CheckLength(Get<int32_t>(), 1);
        if (place.value && place.kind->type == Kind::Type::Map) {
          for (size_t i = 0; i < length; ++i) ReadEntry(place);
          break;
        }
        OpenList(place, length);
        for (size_t i = 0; i < length; ++i) ReadValue(Item(place, i), 0);
        break;
      }
      default: Fail(fmt::format("an unknown record of type {}", static_cast<int>(type)));
    }
    return id;
  }

  void OpenList(const Place& list, size_t length) {
    if (!list.value) return;
    if (list.kind->type != Kind::Type::List) Fail("an unexpected list");
    list.kind->resize(list.value, 0);
    list.kind->resize(list.value, length);
  }
  static Place Item(const Place& list, size_t i) {
    return list.value ? Place{list.kind->item(list.value, i), list.kind->element} : Place{};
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

  // Converts between 32 and 64 bits, because the type of a field may have changed since the game was saved.
  void ReadPrimitive(Primitive primitive, const Place& place) {
    int64_t integer = 0;
    double real = 0;
    switch (primitive) {
      case Primitive::Boolean: integer = Get<uint8_t>() != 0; break;
      case Primitive::Int32: integer = Get<int32_t>(); break;
      case Primitive::Int64: integer = Get<int64_t>(); break;
      case Primitive::Single: real = Get<float>(); break;
      case Primitive::Double: real = Get<double>(); break;
    }
    if (!place.value) return;
    const bool isReal = primitive == Primitive::Single || primitive == Primitive::Double;
    switch (place.kind->type) {
      case Kind::Type::Bool:
        if (primitive != Primitive::Boolean) Fail("expected true or false, not a number");
        *static_cast<bool*>(place.value) = integer != 0;
        break;
      case Kind::Type::Float:
      case Kind::Type::Double:
        if (!isReal) Fail("expected a floating-point number, not a whole one");
        if (place.kind->type == Kind::Type::Float) {
          *static_cast<float*>(place.value) = static_cast<float>(real);
        } else {
          *static_cast<double*>(place.value) = real;
        }
        break;
      case Kind::Type::Int:
      case Kind::Type::Enum:
        if (integer != static_cast<int32_t>(integer)) Fail("a number that is too large");
        [[fallthrough]];
      case Kind::Type::Long:
        if (isReal || primitive == Primitive::Boolean) Fail("expected a whole number");
        place.kind->setNumber(place.value, integer);
        break;
      default: Fail("an unexpected number");
    }
  }

  void SetText(const Place& place, std::string_view text) {
    const Place open = Open(place);
    if (open.kind->type != Kind::Type::Text) Fail("unexpected text");
    *static_cast<std::string*>(open.value) = text;
  }

  // Reads any value except a primitive member.
  void ReadValue(const Place& place, int depth) {
    const RecordType type = Get<RecordType>();
    switch (type) {
      case RecordType::Null: break;
      case RecordType::String: {
        const int32_t id = GetId();
        const std::string_view text = GetText();
        if (_isIndexing) _texts[id] = text;
        if (place.value) SetText(place, text);
        break;
      }
      case RecordType::Reference: {
        const int32_t id = Get<int32_t>();
        if (!place.value) break;
        if (const auto text = _texts.find(id); text != _texts.end()) {
          SetText(place, text->second);
        } else {
          AddReference(id, place);
        }
        break;
      }
      case RecordType::ClassWithId:
      case RecordType::ClassWithMembersAndTypes: {
        const int32_t id = GetId();
        ReadClass(type, id, Open(place), depth + 1);
        break;
      }
      default: Fail(fmt::format("an unknown value of type {}", static_cast<int>(type)));
    }
  }

  const Class& GetClass(RecordType type, int32_t id) {
    if (type == RecordType::ClassWithId) id = Get<int32_t>();
    if (type == RecordType::ClassWithId || !_isIndexing) {
      const auto found = _classes.find(id);
      if (found == _classes.end()) Fail("an object of an unknown class");
      if (type != RecordType::ClassWithId) _position = found->second.end;
      return found->second;
    }
    Class& made = _classes[id];
    made.name = GetText();
    made.members.resize(CheckLength(Get<int32_t>(), 2));
    for (Member& member : made.members) member.name = GetText();
    for (Member& member : made.members) {
      member.type = Get<MemberType>();
      if (member.type > MemberType::PrimitiveArray) Fail("an unknown type of member");
    }
    for (Member& member : made.members) {
      switch (member.type) {
        case MemberType::Primitive:
        case MemberType::PrimitiveArray: member.primitive = GetPrimitive(); break;
        case MemberType::SystemClass: GetText(); break;
        case MemberType::Class:
          GetText();
          Get<int32_t>();
          break;
        default: break;
      }
    }
    Get<int32_t>();
    made.end = _position;
    return made;
  }

  void ReadMember(const Member& member, const Place& place, int depth) {
    if (member.type == MemberType::Primitive) {
      ReadPrimitive(member.primitive, place);
    } else {
      ReadValue(place, depth);
    }
  }

  void ReadClass(RecordType type, int32_t id, const Place& place, int depth) {
    if (depth > maxDepth) Fail("the records are nested too deeply");
    const Class& read = GetClass(type, id);
    if (!place.value) {
      for (const Member& member : read.members) ReadMember(member, {}, depth);
      return;
    }
    if (place.kind->type != Kind::Type::Record || place.kind->savedName.empty() || place.kind->savedName != read.name) {
      Fail("an unexpected object of class \"" + std::string(read.name) + "\"");
    }
    Fields fields;
    place.kind->addFields(place.value, fields);
    std::vector<Field>& known = fields.All();
    for (size_t i = 0; i < read.members.size(); ++i) {
      const Member& member = read.members[i];
      // The members in the stream are almost always in the same order as the record's fields.
      Field* const field = i < known.size() && known[i].name == member.name ? &known[i] : fields.Find(member.name);
      Place to;
      if (field) {
        if (!field->value) Fail("member \"" + std::string(member.name) + "\" appears twice");
        to = {std::exchange(field->value, nullptr), field->kind};
      }
      ReadMember(member, to, depth);
    }
    if (place.kind->afterLoad) _loaded.push_back(place);
  }

  void ReadEntry(const Place& map) {
    const RecordType type = Get<RecordType>();
    if (type != RecordType::ClassWithId && type != RecordType::ClassWithMembersAndTypes)
      Fail("expected an entry of a map");
    const Class& read = GetClass(type, GetId());
    if (read.name != pairName || read.members.size() != 2) Fail("expected an entry of a map");
    std::string text;
    alignas(8) std::byte number[8]{};  // storage for a key that is a number or an enumerator
    const bool isText = map.kind->key->type == Kind::Type::Text;
    void* const key = isText ? static_cast<void*>(&text) : number;
    // Keys must be numbers or strings. A reference to any other object would only be filled later, when these local
    // variables no longer exist.
    if ((read.members[0].type == MemberType::Primitive) == isText) Fail("a map with keys of the wrong type");
    if (isText && Peek() != RecordType::String && !RefersToText()) Fail("a map with keys of the wrong type");
    ReadMember(read.members[0], {key, map.kind->key}, 1);
    void* const value = map.kind->insert(map.value, key);
    if (!value) Fail("a map with two equal keys");
    ReadMember(read.members[1], {value, map.kind->element}, 1);
  }

  RecordType Peek() {
    const RecordType type = Get<RecordType>();
    --_position;
    return type;
  }
  bool RefersToText() {
    if (Peek() != RecordType::Reference) return false;
    const size_t here = _position++;
    const int32_t id = Get<int32_t>();
    _position = here;
    return _texts.contains(id);
  }

  const std::string_view _stream;
  size_t _position = 0;
  bool _isIndexing = true;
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
      case Kind::Type::Shared:
        if (const void* const held = kind.held(value)) {
          Describe(held, *kind.element, indent);
        } else {
          text += "none";
        }
        break;
      case Kind::Type::Record: {
        Fields fields;
        kind.addFields(const_cast<void*>(value), fields);
        const bool isShort =
            std::all_of(fields.All().begin(), fields.All().end(), [](const Field& f) { return IsPlain(*f.kind); }) &&
            fields.All().size() < 10;
        for (const Field& field : fields.All()) {
          if (isShort) {
            if (&field != fields.All().data()) text += ", ";
          } else {
            NewLine(indent);
          }
          text += std::string(field.name) + ": ";
          Describe(field.value, *field.kind, indent + 1);
        }
        break;
      }
      case Kind::Type::List: {
        const size_t size = kind.size(value);
        if (size == 0) text += "empty";
        for (size_t i = 0; i < size; ++i) {
          if (!IsPlain(*kind.element)) {
            NewLine(indent);
            text += "- ";
          } else if (i > 0) {
            text += ", ";
          }
          Describe(kind.item(const_cast<void*>(value), i), *kind.element, indent + 1);
        }
        break;
      }
      case Kind::Type::Map:
        kind.each(const_cast<void*>(value), [&](const void* key, const void* entry) {
          NewLine(indent);
          Describe(key, *kind.key, indent + 1);
          text += ": ";
          Describe(entry, *kind.element, indent + 1);
        });
        break;
      default: text += "?";
    }
  }

 private:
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
