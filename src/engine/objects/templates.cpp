/*
 * Turns the template files in the assets folder into trees of objects, each built once, on first
 * demand, and then kept in a scene of its own. `Store` reads and indexes the files when it is
 * constructed; `Load` hands an entry to a new `Builder`, which may call `Load` again for the
 * templates that this one extends or refers to. A build has a fixed order: create and read all
 * objects, resolve the references between them, then fill in defaults and run the components'
 * checks. Faults are gathered as text on the way and thrown together at the end.
 */
#include "engine/objects/templates.h"

#include <filesystem>

#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/files/audio_clip.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"
#include "engine/objects/action.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {

SceneObject& CloneInto(const SceneObject& source, Scene& scene, SceneObject* parent, std::string name);

namespace {

namespace fs = std::filesystem;

// Strips each prefix at most once, in the order listed, so
// "Assets/Resources_moved/Prefabs/BattleScene/Hulls/Longbow.prefab" becomes
// "BattleScene/Hulls/Longbow", the form in which entries are indexed. The extension ".scene"
// stays, because scenes are indexed with it.
std::string_view WithoutAddress(std::string_view name) {
  for (const std::string_view prefix : {"Assets/Resources_moved/", "Prefabs/", "Scenes/"}) {
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
  }
  constexpr std::string_view extension = ".prefab";
  if (name.ends_with(extension)) name.remove_suffix(extension.size());
  return name;
}

// Without a slash, `rfind` returns `npos`, and adding 1 wraps it to 0, so the whole path is
// returned.
std::string_view BaseName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// Files whose names begin with an underscore only exist to be extended, so they may be incomplete.
bool IsIncomplete(std::string_view path) { return BaseName(path).starts_with('_'); }

// Returns a file's path without its first folder, which is "Prefabs" or "Scenes".
std::string WithoutFirstFolder(const std::string& file) { return file.substr(file.find('/') + 1); }

// What is known of one template, whether it has been built or not. Entries live on the heap and
// their `path` must not change, because the indexes of `Store` hold views of it and pointers to
// the entry.
struct Entry {
  std::string path;    // "BattleScene/Hulls/Longbow"
  std::string file;    // within the assets: "Prefabs/BattleScene/Hulls/Longbow.prefab"
  std::string member;  // name within the file, if that contains several small templates
  // Read when the program starts, because an update may change the file later; empty once the template has been built.
  std::string text;
  // Null until a build has succeeded. The object belongs to the store's template scene.
  SceneObject* root = nullptr;
  // True while a `Builder` works on this entry. Meeting such an entry again means that templates
  // extend or refer to each other in a circle.
  bool isLoading = false;
};

// Owns all entries and the scene that holds the built templates. The constructor only reads and
// indexes files; objects are made later, in `Load`.
class Store {
 public:
  explicit Store(std::string folder) : _folder(std::move(folder)), _scene("Templates", nullptr, Scene::Use::Templates) {
    for (const fs::path& path : FindFiles()) AddFile(path);
  }

  const std::vector<std::unique_ptr<Entry>>& Entries() const { return _entries; }
  Scene& TemplateScene() { return _scene; }
  // Takes the first folder of the template paths, such as "BattleScene", and throws
  // `std::out_of_range` for one without templates.
  uint32_t FingerprintOf(const std::string& folder) const { return _fingerprints.at(folder); }

  // Returns null if there is no such template or the name is ambiguous; `complaint` then gives the reason.
  Entry* Find(std::string_view name, std::string* complaint = nullptr) const {
    name = WithoutAddress(name);
    // `other` is only set together with `match`, so the message for an ambiguous name can use
    // both.
    const auto [match, other] = FindMatches(name);
    const bool isAmbiguous = other != nullptr;
    if (match && !isAmbiguous) return match;
    if (!complaint) return nullptr;
    if (isAmbiguous) {
      *complaint = "\"" + std::string(name) + "\" is ambiguous: it may mean " + match->path + " or " + other->path;
    } else {
      *complaint = "there is no template \"" + std::string(name) + "\"" + DidYouMean(BaseName(name), BaseNames());
    }
    return nullptr;
  }

  SceneObject& Load(Entry& entry);

 private:
  // Returns the template that the name means, or null, and a second one if the name is ambiguous.
  std::pair<Entry*, Entry*> FindMatches(std::string_view name) const {
    // A full path wins even if it is also the end of a longer one: with "Hulls/Longbow" and
    // "BattleScene/Hulls/Longbow" present, "Hulls/Longbow" means the first and isn't ambiguous.
    if (const auto exact = _byPath.find(name); exact != _byPath.end()) return {exact->second, nullptr};
    Entry* match = nullptr;
    // The last part of the name narrows the search to a few candidates; `IsEndOf` then compares
    // the folders before it.
    const auto [first, last] = _byBaseName.equal_range(BaseName(name));
    for (auto candidate = first; candidate != last; ++candidate) {
      Entry* const entry = candidate->second;
      if (!IsEndOf(entry->path, name)) continue;
      // A second match settles that the name is ambiguous, so further ones needn't be looked for.
      if (match) return {match, entry};
      match = entry;
    }
    return {match, nullptr};
  }

  // Returns whether the name consists of the last parts of a longer path.
  static bool IsEndOf(std::string_view path, std::string_view name) {
    // The slash keeps "Hulls/Longbow" from matching "OldHulls/Longbow". The name must be shorter
    // than the path, or the index would wrap below zero; `FindMatches` ensures that by returning
    // equal paths before it gets here.
    return path.ends_with(name) && path[path.size() - name.size() - 1] == '/';
  }

  std::vector<std::string> BaseNames() const {
    std::vector<std::string> names;
    for (const auto& entry : _entries) names.emplace_back(BaseName(entry->path));
    return names;
  }

  std::vector<fs::path> FindFiles() const {
    std::error_code ignored;
    std::vector<fs::path> files;
    // With an error code, the iterator becomes the end iterator on failure instead of throwing, so
    // a missing folder gives an empty list.
    for (fs::recursive_directory_iterator at(_folder, ignored), end; at != end; at.increment(ignored)) {
      if (at->is_regular_file()) files.push_back(at->path());
    }
    // The file system may list files in any order. The fingerprints depend on the order of the
    // texts, and of two entries with the same path `_byPath` keeps the first, so both need a fixed
    // order.
    std::sort(files.begin(), files.end());
    return files;
  }

  // Chooses by extension how a file is indexed, and ignores files with other extensions.
  // "Prefabs/BattleScene/Hulls/Longbow.prefab" gets the path "BattleScene/Hulls/Longbow", while a
  // scene keeps its extension and so can't clash with a prefab of the same name.
  void AddFile(const fs::path& path) {
    const std::string file = fs::relative(path, _folder).generic_string();
    const std::string name = WithoutFirstFolder(file);
    const std::string extension = path.extension();
    const std::string nameWithoutExtension = name.substr(0, name.size() - extension.size());
    if (extension == ".prefab") {
      Add({.path = nameWithoutExtension, .file = file, .text = TextOf(path)});
    } else if (extension == ".scene") {
      Add({.path = name, .file = file, .text = TextOf(path)});  // found as "LandingScene.scene"
    } else if (extension == ".prefabs") {
      AddMembersOf(file, nameWithoutExtension);
    }
  }

  // Returns an empty string if the file can't be read. `Load` then tries again, and its error gives the reason.
  static std::string TextOf(const fs::path& file) {
    try {
      return ReadWholeFile(file.string());
    } catch (const std::exception&) {
      return {};
    }
  }
  Node ReadFileOf(Entry& entry) const {
    // The text is stored in the entry, so that a build that fails after this point needn't read
    // the file again.
    if (entry.text.empty()) entry.text = ReadWholeFile(_folder + "/" + entry.file);  // TextOf() couldn't read it
    return ReadDocument(entry.text, WithoutFirstFolder(entry.file));
  }
  // Mixes a text into the fingerprint of its first folder, continuing from the texts before it; a
  // new folder starts at 0. Only contents count, not file names.
  void TakeFingerprint(const std::string& path, std::string_view text) {
    uint32_t& print = _fingerprints[path.substr(0, path.find('/'))];
    // The cast makes letters above 127 count the same whether `char` is signed or not. The product
    // wraps at 32 bits, as is well defined for unsigned numbers.
    for (const char letter : text) print = (print ^ static_cast<uint8_t>(letter)) * 16777619u;
  }
  void Add(Entry entry) {
    // This has to come before the entry is moved from. Members of a ".prefabs" file arrive with an
    // empty text, which changes nothing, as `AddMembersOf` has already counted the whole file.
    TakeFingerprint(entry.path, entry.text);
    _entries.push_back(std::make_unique<Entry>(std::move(entry)));
    // The index keys must view the path in its final place. A short string keeps its letters
    // inside the string object, so a view taken before the move would point to the old one.
    Entry& added = *_entries.back();
    _byPath.emplace(added.path, &added);
    _byBaseName.emplace(BaseName(added.path), &added);
  }

  // Adds each member of the file as a template of its own, as if the file were a folder.
  void AddMembersOf(const std::string& file, const std::string& folder) {
    // A file that can't be read or parsed is logged and its members aren't added, but the other
    // files are still indexed.
    try {
      const std::string text = ReadWholeFile(_folder + "/" + file);
      TakeFingerprint(folder, text);
      // The parsed document is kept, under the same key as `Entry::file`, because `Load` builds
      // the members from it later. A "Gun" in "Prefabs/BattleScene/Small.prefabs" gets the path
      // "BattleScene/Small/Gun".
      Node& node = _documents.emplace(file, ReadDocument(text, file)).first->second;
      for (const auto& [name, child] : node.members) Add({.path = folder + "/" + name, .file = file, .member = name});
    } catch (const std::exception& exception) {
      log::Exception(exception);
    }
  }

  std::string _folder;
  // Holds the built templates, which is why references returned by `Load` stay usable only as long
  // as this store exists.
  Scene _scene;
  std::vector<std::unique_ptr<Entry>> _entries;
  // The keys of this map and the next are views into `Entry::path`.
  std::unordered_map<std::string_view, Entry*> _byPath;
  std::unordered_multimap<std::string_view, Entry*> _byBaseName;
  std::map<std::string, Node> _documents;
  std::map<std::string, uint32_t> _fingerprints;  // by folder
};

// The store is made on the first call. Returning the pointer by reference lets `Reset` replace the
// store.
std::unique_ptr<Store>& TheStore() {
  static std::unique_ptr<Store> store = std::make_unique<Store>(files::Assets());
  return store;
}

// Builds the objects of one file. Collects its faults, so that all of them are reported at once.
class Builder {
 public:
  // Good for a single `Build`, since the references and faults it collects aren't cleared
  // afterwards.
  Builder(Store& store, const Entry& entry) : _store(store), _entry(entry) {}

  // Reading comes first, because a path may lead to an object that stands further down in the
  // file. `Finish` runs only without faults, as it and the components rely on resolved references.
  // If this throws, `Store::Load` doesn't set the entry's root, and a later call builds the
  // template anew.
  SceneObject& Build(const Node& node) {
    SceneObject& root = Create(node, nullptr, std::string(BaseName(_entry.path)));
    Read(root, node, "");
    root.GetScene().ClearRemoved();
    Resolve();
    // An incomplete template isn't finished here. The template that extends it walks over the
    // inherited objects too when it is finished itself.
    if (_faults.empty() && !IsIncomplete(_entry.path)) Finish(root, "");
    if (!_faults.empty()) throw std::runtime_error(_faults);
    return root;
  }

 private:
  // A reference noted while reading and set in `Resolve`. `value` is the address of the field, so
  // whatever contains the field mustn't move in between. `action` is null unless the reference is
  // the target of an operation.
  struct Reference {
    void* value;
    const Kind* kind;
    SceneObject* from;
    std::string text;
    std::string where;
    int line;
    const Action* action = nullptr;
  };

  // Adds a line and returns, so that reading goes on and finds further faults. A line reads like
  // "BattleScene/Hulls/Longbow.prefab:12: /Barrel: Mortar.range must be a whole number".
  void Fault(int line, const std::string& where, const std::string& what) {
    if (!_faults.empty()) _faults += "\n";
    _faults += WithoutFirstFolder(_entry.file) + ":" + std::to_string(line) + ": ";
    _faults += (where.empty() ? "" : where + ": ") + what;
  }
  // For faults that only show once the whole file has been read, when it is no longer known which line is to blame.
  void Fault(const std::string& where, const std::string& what) { Fault(1, where, what); }

  // Makes the object that `node` describes, before its settings are read: a copy of the template
  // it extends, or else an empty one. Without a parent it becomes the root.
  SceneObject& Create(const Node& node, SceneObject* parent, std::string name) {
    Scene& scene = _store.TemplateScene();
    if (const Node* const base = node.Find("extends")) {
      const bool isRoot = !parent;
      // `Load` may first have to build the base, with a builder of its own; if that fails, its
      // exception ends this build too. If there is no such base, the fault is noted and an empty
      // object takes its place, so that the rest of the file still gets read.
      if (Entry* const entry = FindBase(*base, isRoot))
        return CloneInto(_store.Load(*entry), scene, parent, std::move(name));
    }
    return parent ? parent->AddChild(std::move(name)) : scene.AddObject(std::move(name));
  }

  // Returns the template that an object extends, or null if there is no such template.
  Entry* FindBase(const Node& base, bool isRoot) {
    const auto fail = [&](const std::string& reason) -> Entry* {
      Fault(base.line, "", reason);
      return nullptr;
    };
    if (!base.Is(Node::Kind::Text)) return fail("\"extends\" must be the name of a template");
    std::string name = base.text;
    // In a scene file, "extends": "LandingScene" at the root thus looks for "LandingScene.scene".
    // Objects further down extend ordinary templates, and their names are used as written.
    const bool isScene = isRoot && _entry.path.ends_with(".scene");  // a scene can only extend a scene
    if (isScene && !name.ends_with(".scene")) name += ".scene";
    std::string complaint;
    Entry* const entry = _store.Find(name, &complaint);
    if (!entry) return fail(complaint);
    // If A extends B and B extends A, loading A marks it and loads B, which then finds A still
    // marked. Without this test the two would load each other without end.
    return entry->isLoading ? fail(entry->path + " extends itself") : entry;
  }

  void Read(SceneObject& object, const Node& node, const std::string& where) {
    if (!node.Is(Node::Kind::Object))
      return Fault(node.line, where, std::string("expected an object, not ") + node.KindName());
    // "+Gun" adds a child, "/Gun" changes an inherited one, "Health" is a component, and "at" a setting of the object
    // itself. ReadDocument accepts no empty names.
    for (const auto& [name, value] : node.members) {
      // Members take effect one after the other, so "/Gun" only finds a child that was inherited
      // or that an earlier member has added.
      if (name.starts_with('+')) {
        ReadNewChild(object, name.substr(1), value, where);
      } else if (name.starts_with('/')) {
        // The slash stays on the name, because it is needed for the path in messages.
        ReadInherited(object, name, value, where);
      } else if (std::isupper(static_cast<unsigned char>(name.front()))) {
        // `std::isupper` is undefined for negative values, which a plain `char` can have, hence
        // the cast.
        ReadComponent(object, name, value, where);
      } else {
        ReadOwn({object, name, value, where});
      }
    }
  }

  void ReadNewChild(SceneObject& parent, const std::string& name, const Node& node, const std::string& where) {
    // With "copies": 3, "+Gun" adds "Gun1", "Gun2" and "Gun3", each read from the same node.
    // Without it there is one child, and its name gets no number.
    const Node* const copies = node.Find("copies");
    if (!copies) return AddChild(parent, name, node, where);
    constexpr int most = 1000;
    // The number is a double, so 2.5 has to be ruled out by comparing it with its floor. An
    // invalid count adds no child at all.
    const bool isValid = copies->number >= 1 && copies->number <= most && copies->number == std::floor(copies->number);
    if (!isValid) return Fault(copies->line, where, "\"copies\" must be a whole number from 1 to 1000");
    for (int i = 1; i <= copies->number; ++i) AddChild(parent, name + std::to_string(i), node, where);
  }

  void AddChild(SceneObject& parent, const std::string& name, const Node& node, const std::string& where) {
    // Paths find children by name, so a second child with the same name is refused rather than
    // added.
    if (parent.FindChild(name)) {
      Fault(node.line, where, "\"+" + name + "\" exists already; write \"/" + name + "\" to change it");
    } else {
      // `Create` copies the base first, and `Read` then applies the child's own settings on top of
      // it.
      Read(Create(node, &parent, name), node, where + "/" + name);
    }
  }

  void ReadInherited(SceneObject& object, const std::string& path, const Node& node, const std::string& where) {
    SceneObject* const child = object.FindChild(std::string_view(path).substr(1));  // without the leading slash
    if (!child) {
      // Only gathered for the suggestion in the message, which may name a descendant at any depth.
      std::vector<std::string> names;
      CollectPaths(object, "", names);
      Fault(node.line, where, "there is no child \"" + path + "\" to change" + DidYouMean(path, names));
    } else if (node.Is(Node::Kind::Null)) {
      // Null removes the inherited child with all below it. It is cleared at once, so the members
      // that follow are read against a hierarchy without it.
      child->Remove();
      object.GetScene().ClearRemoved();
    } else {
      Read(*child, node, where + path);
    }
  }

  // Lists each object before its descendants, such as "/Hull" and then "/Hull/Gun". The leading
  // slash makes the paths comparable with what stands in the file.
  static void CollectPaths(const SceneObject& object, const std::string& above, std::vector<std::string>& names) {
    for (const SceneObject* child : object.Children()) {
      const std::string path = above + "/" + child->name;
      names.push_back(path);
      CollectPaths(*child, path, names);
    }
  }

  // A setting that is being read and belongs to an object, not to one of its components; for example, its position.
  struct Setting {
    SceneObject& object;
    const std::string& name;
    const Node& value;
    const std::string& where;
  };

  void ReadOwn(const Setting& setting) {
    using Read = void (Builder::*)(const Setting&);
    // A new setting needs a reader and a line in this table, which also supplies the names for
    // suggestions. `ReadNumber` gets the field to write as a template argument.
    static constexpr std::pair<std::string_view, Read> readers[] = {
        {"at", &Builder::ReadPosition},
        {"scale", &Builder::ReadScale},
        {"turn", &Builder::ReadNumber<&SceneObject::turn>},
        {"depth", &Builder::ReadNumber<&SceneObject::depth>},
        {"order", &Builder::ReadNumber<&SceneObject::order>},
        {"layer", &Builder::ReadNumber<&SceneObject::layer>},
        {"active", &Builder::ReadActive},
        {"mirrored", &Builder::ReadMirrored},
        {"tag", &Builder::ReadTag},
        {"extends", &Builder::Skip},  // `Create` and `ReadNewChild` have read these two
        {"copies", &Builder::Skip}};
    for (const auto& [name, read] : readers) {
      if (name == setting.name) return (this->*read)(setting);
    }

    std::vector<std::string> names;
    for (const auto& [name, read] : readers) names.emplace_back(name);
    const std::string complaint = "an object has no \"" + setting.name + "\"" + DidYouMean(setting.name, names);
    Fault(setting.value.line, setting.where, complaint);
  }

  void Skip(const Setting&) {}
  // A position is either a pair of numbers or the name of a point on a drawing. A name is only
  // stored here, because the place can't be worked out until the pictures are set; `PlaceAtPoint`
  // does that. Numbers clear an inherited name, which would otherwise override them in `Finish`.
  void ReadPosition(const Setting& setting) {
    const bool isPoint = setting.value.Is(Node::Kind::Text);
    setting.object.atPoint = isPoint ? setting.value.text : "";
    if (!isPoint) ReadVector(setting.object.at, setting.value, setting.name, setting.where);
  }
  void ReadScale(const Setting& setting) {
    ReadVector(setting.object.scale, setting.value, setting.name, setting.where);
  }
  template <auto field>
  void ReadNumber(const Setting& setting) {
    if (!setting.value.Is(Node::Kind::Number))
      return Reject(setting, std::string("a number, not ") + setting.value.KindName());
    // The value is converted to the type of the field, whatever that is; for an integer field,
    // this drops any fraction.
    auto& number = setting.object.*field;
    number = static_cast<std::remove_reference_t<decltype(number)>>(setting.value.number);
  }
  void ReadActive(const Setting& setting) {
    if (!setting.value.Is(Node::Kind::Bool)) return Reject(setting, "true or false");
    // Nodes hold true and false in `number` too, as nonzero and zero.
    setting.object.SetActive(setting.value.number != 0);
  }
  void ReadMirrored(const Setting& setting) {
    if (!setting.value.Is(Node::Kind::Bool)) return Reject(setting, "true or false");
    setting.object.mirrored = setting.value.number != 0;
  }
  void ReadTag(const Setting& setting) {
    if (!setting.value.Is(Node::Kind::Text)) return Reject(setting, "text");
    setting.object.tag = setting.value.text;
  }
  void Reject(const Setting& setting, const std::string& wanted) {
    Fault(setting.value.line, setting.where, "\"" + setting.name + "\" must be " + wanted);
  }

  // The size is tested first, so that the items exist when they are looked at.
  static bool StartsWithTwoNumbers(const Node& node) {
    return node.items.size() >= 2 && node.items[0].Is(Node::Kind::Number) && node.items[1].Is(Node::Kind::Number);
  }

  // A single number sets both parts: "scale": 2 gives (2, 2). If the value is wrong, the vector
  // keeps what it had.
  void ReadVector(Vector2& vector, const Node& value, const std::string& name, const std::string& where) {
    if (value.Is(Node::Kind::Number)) {
      vector = {static_cast<float>(value.number), static_cast<float>(value.number)};
    } else if (value.Is(Node::Kind::List) && StartsWithTwoNumbers(value)) {
      vector = {static_cast<float>(value.items[0].number), static_cast<float>(value.items[1].number)};
    } else {
      Fault(value.line, where, "\"" + name + "\" must be two numbers: [x, y]");
    }
  }

  // One notation serves three purposes: null removes a component, a name that the object already
  // has changes that component, and another name adds a new one. So a template that extends
  // another only lists the fields it changes.
  void ReadComponent(SceneObject& object, const std::string& name, const Node& value, const std::string& where) {
    Component* const component = FindComponent(object, name);
    if (value.Is(Node::Kind::Null)) {
      if (!component) return Fault(value.line, where, "there is no " + name + " to remove");
      component->Remove();
    } else if (component) {
      ReadFieldsOf(*component, value, where);
    } else if (const ComponentType* const type = FindComponentType(name)) {
      ReadFieldsOf(object.Add(*type), value, where);
    } else {
      Fault(value.line, where, "there is no component " + name + DidYouMean(name, ComponentNames()));
    }
  }

  // Sets a component's fields from `value`, which holds either named values or only that of the main field.
  void ReadFieldsOf(Component& component, const Node& value, const std::string& where) {
    const std::string& name = component.Type().name;
    // `AddFields` makes the component describe its fields, including the address of each; writing
    // through these addresses changes the component itself.
    Fields fields;
    component.AddFields(fields);
    // An object always means named fields, so "Mortar": {"range": 5} sets `range`, while "Mortar":
    // 5 sets the main field. A main field that is itself written as an object therefore has to be
    // named.
    if (value.Is(Node::Kind::Object)) {
      ReadFields(component.GameObject(), name, fields, value, where);
    } else if (fields.All().empty()) {
      // This test must come before `MainField`, which takes the first field and needs at least
      // one.
      Fault(value.line, where, name + " has no fields; write {}");
    } else {
      ReadField(component.GameObject(), name, MainField(fields), value, where);
    }
  }

  // Compares the exact name of the type, not its base classes, and skips removed components. If
  // several match, the last one is returned.
  static Component* FindComponent(const SceneObject& object, std::string_view typeName) {
    Component* found = nullptr;
    for (Component* component : object.Components()) {
      if (!component->IsRemoved() && component->Type().name == typeName) found = component;
    }
    return found;
  }

  // Returns the field marked as main, or the first one if none is marked. The list must not be
  // empty.
  static const Field& MainField(Fields& fields) {
    const Field* main = &fields.All().front();
    for (const Field& field : fields.All()) {
      if (field.isMain) main = &field;
    }
    return *main;
  }

  // Serves both components and records. For a component, `owner` is the name of its type; for a
  // record, it is the dotted name of the field that holds it, such as "Mortar.shot".
  void ReadFields(SceneObject& object, const std::string& owner, Fields& fields, const Node& node,
                  const std::string& where) {
    for (const auto& [name, value] : node.members) {
      // Declared fields come first, so a type with a field of its own called "enabled" gets that
      // one set.
      if (Field* const field = fields.Find(name)) {
        ReadField(object, owner, *field, value, where);
      } else if (name == "enabled" && FindComponentType(owner)) {  // all components have this, but records don't
        // The component exists, because `ReadComponent` has just found or added it.
        FindComponent(object, owner)->SetEnabled(value.number != 0);
      } else {
        std::vector<std::string> names;
        for (const Field& known : fields.All()) names.emplace_back(known.name);
        Fault(value.line, where, owner + " has no field \"" + name + "\"" + DidYouMean(name, names));
      }
    }
  }

  void ReadField(SceneObject& object, const std::string& owner, const Field& field, const Node& value,
                 const std::string& where) {
    const std::string name = owner + "." + std::string(field.name);
    const bool isNumber = value.Is(Node::Kind::Number);
    const bool mustBeWhole = field.kind->type == Kind::Type::Int || field.kind->type == Kind::Type::Long;
    // Both limits are allowed values. A limit that is infinite can't be exceeded, so such a side
    // is open.
    if (isNumber && (value.number < field.low || value.number > field.high)) {
      Fault(value.line, where, name + " must be " + LimitsOf(field) + ", not " + ToText(value.number));
    } else if (isNumber && mustBeWhole && value.number != std::floor(value.number)) {
      Fault(value.line, where, name + " must be a whole number");
    } else {
      ReadValue({object, name, where, *field.kind, field.value}, value);
    }
  }

  // An open side is left out: 0 and infinity give "at least 0", 0 and 1.5 give "0 to 1.5". At
  // least one side is finite here, because a number can't break two infinite limits.
  static std::string LimitsOf(const Field& field) {
    if (std::isinf(field.high)) return "at least " + ToText(field.low);
    if (std::isinf(field.low)) return "at most " + ToText(field.high);
    return ToText(field.low) + " to " + ToText(field.high);
  }

  // `std::to_string` writes six decimals. "2.500000" becomes "2.5", and "100.000000" becomes
  // "100." and then "100"; the point stops the loop before it reaches the zeros of the whole part.
  static std::string ToText(double number) {
    std::string text = std::to_string(number);
    while (text.ends_with('0')) text.pop_back();
    if (text.ends_with('.')) text.pop_back();
    return text;
  }

  // A value that is being read.
  struct Target {
    SceneObject& object;
    const std::string& name;   // "Mortar.range", for error messages
    const std::string& where;  // the path of the object
    const Kind& kind;
    void* value;
  };
  // `what` follows the name directly, so it has to begin with its own space or colon.
  void Fault(const Target& target, const Node& node, const std::string& what) {
    Fault(node.line, target.where, target.name + what);
  }

  // Writes the node's value to an untyped address. The casts are only valid because `kind`
  // describes the type that really lies there, so the two must belong together. Lists and records
  // come back here for their parts.
  void ReadValue(const Target& target, const Node& node) {
    const auto reject = [&](const std::string& wanted) {
      Fault(target, node, " must be " + wanted + ", not " + node.KindName());
    };
    const bool isNumber = node.Is(Node::Kind::Number);
    const bool isText = node.Is(Node::Kind::Text);
    switch (target.kind.type) {
      case Kind::Type::Bool:
        if (!node.Is(Node::Kind::Bool)) return reject("true or false");
        *static_cast<bool*>(target.value) = node.number != 0;
        break;
      case Kind::Type::Int:
      case Kind::Type::Long:
        if (!isNumber) return reject("a number");
        // The kind itself writes whole numbers, since the address alone doesn't tell the integer
        // type.
        target.kind.setNumber(target.value, static_cast<int64_t>(node.number));
        break;
      case Kind::Type::Float:
        if (!isNumber) return reject("a number");
        *static_cast<float*>(target.value) = static_cast<float>(node.number);
        break;
      case Kind::Type::Double:
        if (!isNumber) return reject("a number");
        *static_cast<double*>(target.value) = node.number;
        break;
      case Kind::Type::Text:
        if (!isText) return reject("text");
        *static_cast<std::string*>(target.value) = node.text;
        break;
      case Kind::Type::Enum:
        if (!isText) return reject("a name");
        ReadEnum(target, node);
        break;
      case Kind::Type::Vector: ReadVector(*static_cast<Vector2*>(target.value), node, target.name, target.where); break;
      case Kind::Type::Colour:
        if (!isText || !ParseColour(node.text, *static_cast<Colour*>(target.value)))
          Fault(target, node, " must be a colour, such as \"brass\", \"ink 60%\" or \"#7a8fc4\"");
        break;
      case Kind::Type::List:
        if (!node.Is(Node::Kind::List)) return reject("a list");
        ReadList(target, node);
        break;
      case Kind::Type::Record:
        // Text is the short form of an action. An action written as an object is read like other
        // records, field by field.
        if (isText && IsAction(target.kind)) return ReadAction(target, node);
        if (!node.Is(Node::Kind::Object)) return reject("an object");
        ReadRecord(target, node);
        break;
      case Kind::Type::Picture:
        if (!isText) return reject("the name of a picture");
        *static_cast<const Picture**>(target.value) = pictures::Find(node.text);
        break;
      case Kind::Type::Clip:
        if (!isText) return reject("the name of a sound");
        *static_cast<const AudioClip**>(target.value) = clips::Find(node.text);
        break;
      case Kind::Type::Object:
      case Kind::Type::Component:
        if (!isText) return reject("the path of an object");
        // The object may not have been created yet, so only the path is noted. `Resolve` looks it
        // up after the whole file has been read.
        _references.push_back(
            {target.value, &target.kind, &target.object, node.text, target.where + ": " + target.name, node.line});
        break;
      case Kind::Type::Template:
        if (!isText) return reject("the name of a template");
        ReadTemplate(target, node);
        break;
      case Kind::Type::Map:
      case Kind::Type::Optional:
      case Kind::Type::Shared: Fault(target, node, " cannot be set in a template"); break;
    }
  }

  // Both casts to `Action` in this class depend on this test of the class name.
  static bool IsAction(const Kind& kind) { return kind.type == Kind::Type::Record && kind.className == "Action"; }

  void ReadEnum(const Target& target, const Node& node) {
    int64_t number = 0;
    if (EnumNumber(target.kind.names, node.text, number)) {
      target.kind.setNumber(target.value, number);
    } else {
      Fault(target, node, " can't be \"" + node.text + "\", only one of: " + target.kind.names);
    }
  }

  void ReadList(const Target& target, const Node& node) {
    const Kind& kind = target.kind;
    // Emptying the list first discards inherited items, so a list in the file replaces the old one
    // instead of being mixed with it.
    kind.resize(target.value, 0);
    // The list gets its full size before any item is read. `_references` may keep addresses inside
    // the items, and growing the list later could move them.
    kind.resize(target.value, node.items.size());
    for (size_t i = 0; i < node.items.size(); ++i) {
      void* const item = kind.item(target.value, i);
      ReadValue({target.object, target.name, target.where, *kind.element, item}, node.items[i]);
    }
  }

  // Only the members named in the file are changed; the others keep their default or inherited
  // values.
  void ReadRecord(const Target& target, const Node& node) {
    Fields fields;
    target.kind.addFields(target.value, fields);
    ReadFields(target.object, target.name, fields, node, target.where);
  }

  // Reads "/Window.Hide": the path of an object and the name of an operation.
  void ReadAction(const Target& target, const Node& node) {
    // The last dot divides the two parts: "/Window.Hide" gives the path "/Window" and the
    // operation "Hide". "/.Hide" gives "/", which `Follow` takes as the root.
    const size_t dot = node.text.rfind('.');
    if (dot == std::string::npos)
      return Fault(target, node, std::string(" must be an operation, such as \"/.Hide\", not ") + node.KindName());
    Action& action = *static_cast<Action*>(target.value);
    action.operation = node.text.substr(dot + 1);
    const std::string path = dot == 0 ? "." : node.text.substr(0, dot);  // ".Hide" means this object's operation
    // The target is resolved like any other reference to an object. `Resolve` fills in
    // `action.target` through `value` and can then ask the action whether its operation exists.
    _references.push_back({.value = &action.target,
                           .kind = &KindOf<SceneObject*>(),
                           .from = &target.object,
                           .text = path,
                           .where = target.where + ": " + target.name,
                           .line = node.line,
                           .action = &action});  // so that Resolve() can check the operation
  }

  void ReadTemplate(const Target& target, const Node& node) {
    std::string complaint;
    Entry* const entry = _store.Find(node.text, &complaint);
    if (!entry) return Fault(target, node, ": " + complaint);
    // Stops templates that refer to each other in a circle, just as `FindBase` does for "extends".
    if (entry->isLoading) return Fault(target, node, ": " + entry->path + " refers to itself");

    // Unlike an object's path, a template is loaded at once, so its components can be checked
    // here. The field then points to the template itself, not to a copy.
    SceneObject& root = _store.Load(*entry);
    if (target.kind.fits(root)) {
      RootOf(target.value) = &root;
    } else {
      Fault(target, node, ": " + entry->path + " has no " + std::string(target.kind.className));
    }
  }

  // Returns the only member of a Template<T>, for any T.
  static SceneObject*& RootOf(void* value) {
    // The type T isn't known here, so the template is read as the bare pointer that it consists
    // of. The assertion stops the build if another member is ever added to `Template`.
    static_assert(sizeof(Template<Component>) == sizeof(SceneObject*));
    return *static_cast<SceneObject**>(value);
  }

  // Returns the object at a path: "Barrel/Muzzle" starts at `from`, "/Barrels/Barrel" at the root; "." is `from`.
  static SceneObject* Follow(SceneObject& from, std::string_view path) {
    if (path == ".") return &from;
    // Other paths start at `from`. For a leading slash, the loop below climbs to the object
    // without a parent, which is the root of the template being built; "/" and "/." both mean that
    // root.
    if (!path.starts_with('/')) return from.FindChild(path);
    SceneObject* top = &from;
    while (top->Parent()) top = top->Parent();
    path.remove_prefix(1);
    return path.empty() || path == "." ? top : top->FindChild(path);
  }

  // Makes a field refer to the object or to its first component of the right class. Returns false if there is none.
  static bool SetReference(const Kind& kind, void* value, SceneObject& object) {
    if (kind.type == Kind::Type::Object) {
      *static_cast<SceneObject**>(value) = &object;
      return true;
    }
    // Components are tried in order, and `tryRefer` decides whether one fits the class that the
    // field wants; the first that does is used.
    for (Component* component : object.Components()) {
      if (!component->IsRemoved() && kind.tryRefer(value, component)) return true;
    }
    return false;
  }

  void Resolve() {
    const bool mayLackOperations = IsIncomplete(_entry.path);  // the templates that extend it may add them
    // Each reference yields at most one fault: no such object, no fitting component, or no such
    // operation. The operation comes last, because it can only be looked up once `SetReference`
    // has set the target.
    for (const Reference& reference : _references) {
      SceneObject* const object = Follow(*reference.from, reference.text);
      const auto fail = [&](const std::string& what) { Fault(reference.line, reference.where, what); };
      if (!object) {
        fail("there is no object \"" + reference.text + "\"");
      } else if (!SetReference(*reference.kind, reference.value, *object)) {
        fail("\"" + reference.text + "\" has no " + std::string(reference.kind->className));
      } else if (reference.action && !mayLackOperations && !reference.action->Exists()) {
        fail(object->name + " has no operation \"" + reference.action->operation + "\"");
      }
    }
  }

  // Places objects on named points, sets empty references to their usual targets, and runs the components' own checks.
  void Finish(SceneObject& object, const std::string& where) {
    // The order matters: the object is placed and its empty references are filled before its
    // children are finished and its components are checked.
    if (!object.atPoint.empty()) PlaceAtPoint(object, where);
    for (Component* component : object.Components()) {
      if (component->IsRemoved()) continue;
      Fields fields;
      component->AddFields(fields);
      for (const Field& field : fields.All()) FinishField(object, *component, field, where);
    }
    // A copy of the list, because OnLoaded() of a child's components may add further objects.
    for (SceneObject* child : std::vector(object.Children())) Finish(*child, where + "/" + child->name);
    // This runs after the children are finished, so `OnLoaded` is called from the bottom up and a
    // component finds its descendants ready.
    CheckComponents(object, where);
  }

  void PlaceAtPoint(SceneObject& object, const std::string& where) {
    if (const std::optional<Vector2> point = FindPoint(object)) {
      object.at = *point;
    } else {
      Fault(where, "no drawing near this object has a point \"" + object.atPoint + "\"");
    }
  }

  void CheckComponents(const SceneObject& object, const std::string& where) {
    for (Component* component : std::vector(object.Components())) {  // a copy, because OnLoaded() may add components
      // The faults are those of the whole file, so after the first one no further `OnLoaded` is
      // called for any object.
      if (!_faults.empty()) return;                                  // components rely on fields without faults
      if (component->IsRemoved()) continue;
      try {
        component->OnLoaded();
      } catch (const std::exception& exception) {
        // The exception becomes a fault, so that the message names the file, the object and the
        // component.
        Fault(where, component->Type().name + ": " + exception.what());
      }
    }
  }

  // Checks a field once the whole file has been read, and gives an empty reference its default target.
  void FinishField(SceneObject& object, const Component& component, const Field& field, const std::string& where) {
    const Kind::Type type = field.kind->type;
    const bool isReference = type == Kind::Type::Object || type == Kind::Type::Component;
    // `RootOf` may only be applied to a template field, so the type has to be tested first.
    const bool isEmptyTemplate = type == Kind::Type::Template && !RootOf(field.value);
    // References that the file or a base template has set are left alone; the default is only for
    // empty ones.
    if (isReference && !RefersToAny(field)) FillReference(object, component, field, where);
    if (IsAction(*field.kind)) CheckAction(*static_cast<const Action*>(field.value), where);
    if (isEmptyTemplate && !field.isOptional)
      Fault(where, component.Type().name + " needs a template in \"" + std::string(field.name) + "\"");
  }

  // A reference to something that has been removed counts as empty. The kind does the conversion
  // for components, because the field's pointer may be of any component class.
  static bool RefersToAny(const Field& field) {
    if (field.kind->type == Kind::Type::Object) return IsThere(*static_cast<SceneObject**>(field.value));
    return IsThere(field.kind->component(field.value));
  }

  // Resolve() doesn't check the operations in incomplete templates, so inherited ones are checked here.
  void CheckAction(const Action& action, const std::string& where) {
    // An action without a target passes, so actions may be left unset. After another fault the
    // check is skipped.
    const bool isMissing = _faults.empty() && IsThere(action.target) && !action.Exists();
    if (isMissing) Fault(where, action.target->name + " has no operation \"" + action.operation + "\"");
  }

  // Sets an empty reference to its default target.
  void FillReference(SceneObject& object, const Component& component, const Field& field, const std::string& where) {
    // The default is a path in the same notation as in the files, starting at this object. If it
    // leads nowhere or to an object without the right component, an optional field stays empty and
    // any other is a fault, such as: Mortar needs Muzzle in "muzzle" or at "Barrel/Muzzle".
    const bool hasDefault = !field.child.empty();
    SceneObject* const target = hasDefault ? Follow(object, field.child) : nullptr;
    if (target && SetReference(*field.kind, field.value, *target)) return;
    if (field.isOptional) return;
    const bool wantsObject = field.kind->type == Kind::Type::Object;
    const std::string wanted = wantsObject ? "an object" : std::string(field.kind->className);
    const std::string orChild = hasDefault ? " or at \"" + std::string(field.child) + "\"" : "";
    Fault(where, component.Type().name + " needs " + wanted + " in \"" + std::string(field.name) + "\"" + orChild);
  }

  template <class Referred>
  static bool IsThere(const Referred* referred) {
    return referred && !referred->IsRemoved();
  }

  // Returns the point in the parent's frame. Searches the parent's picture, then its descendants', then further up.
  static std::optional<Vector2> FindPoint(const SceneObject& object) {
    // For example, an object sits in a turret at (6, 0) on a hull, without turning or scaling. If
    // the hull's picture has the point at (10, 4), `toAncestor` adds (6, 0) by then, and its
    // inverse gives (4, 4) in the turret's frame.
    Affine toAncestor;  // from the parent's frame to that of the ancestor being searched
    for (const SceneObject* ancestor = object.Parent(); ancestor; ancestor = ancestor->Parent()) {
      if (const std::optional<Vector2> found = FindPointBelow(*ancestor, object, {}))
        return toAncestor.Inverse().Point(*found);
      // The newest step goes on the left, because it is applied last: first into the frames below,
      // then from this ancestor into its parent.
      toAncestor = ancestor->ToParent() * toAncestor;
    }
    return {};
  }

  // Searches an object and its descendants, but not the object that is being placed: it can't be on its own picture.
  static std::optional<Vector2> FindPointBelow(const SceneObject& object, const SceneObject& placed,
                                               const Affine& frame) {
    // The object's own picture comes before those of its children, and the first point found is
    // returned. `frame` leads from this object's frame to that of the ancestor where the search
    // began.
    const IPictured* const pictured = object.Find<IPictured>();
    const Picture* const picture = pictured ? pictured->ShownPicture() : nullptr;
    const Vector2* const point = picture ? picture->FindPoint(placed.atPoint) : nullptr;
    if (point) return frame.Point(*point);

    for (const SceneObject* child : object.Children()) {
      // Leaves out the placed object together with everything below it, since those parts move
      // along with it.
      if (child == &placed) continue;
      if (const auto found = FindPointBelow(*child, placed, frame * child->ToParent())) return found;
    }
    return {};
  }

  Store& _store;
  const Entry& _entry;
  // Filled while reading, and set in this order by `Resolve`.
  std::vector<Reference> _references;
  // One line for each fault; empty as long as nothing is wrong, which several steps use as their
  // condition.
  std::string _faults;
};

// Marks an entry while it is being loaded, which may end with an exception.
struct LoadingMark {
  explicit LoadingMark(Entry& entry) : entry(entry) { entry.isLoading = true; }
  // Also runs when a build throws. Otherwise an entry that failed once would stay marked, and the
  // next use would wrongly report that it extends itself.
  ~LoadingMark() { entry.isLoading = false; }
  Entry& entry;
};

// Returns the same root on each call and builds it on the first. Callers share this object, so it
// should be copied rather than changed. If the build throws, nothing is remembered and the next
// call tries again.
SceneObject& Store::Load(Entry& entry) {
  if (entry.root) return *entry.root;
  const LoadingMark mark(entry);
  Builder builder(*this, entry);
  const bool isMember = !entry.member.empty();
  if (isMember) {
    // The member is there, because the entry was made from this same document.
    entry.root = &builder.Build(*_documents.at(entry.file).Find(entry.member));  // read by AddMembersOf()
  } else {
    entry.root = &builder.Build(ReadFileOf(entry));
    // The text is dropped only after a successful build; a failed one leaves it for the next
    // attempt.
    entry.text = {};
  }
  return *entry.root;
}

}  // namespace

// Throws `std::runtime_error` if the name is unknown or ambiguous, or if the file has faults; the
// text then lists them.
SceneObject& Templates::Load(std::string_view name) {
  std::string complaint;
  Entry* const entry = TheStore()->Find(name, &complaint);
  if (!entry) throw std::runtime_error(complaint);
  return TheStore()->Load(*entry);
}

// Only looks in the index and builds nothing, so a template with faults counts as existing. An
// ambiguous name doesn't.
bool Templates::Exists(std::string_view name) { return TheStore()->Find(name) != nullptr; }

bool Templates::SceneExists(std::string_view sceneName) { return Exists(std::string(sceneName) + ".scene"); }

// A scene file is built as one tree with a single root, but its objects belong at the top level of
// the scene. So the whole tree is copied, its children are moved out, and the empty root is
// removed.
void Templates::Fill(Scene& scene, std::string_view sceneName) {
  const SceneObject& root = Load(std::string(sceneName) + ".scene");
  SceneObject& all = CloneInto(root, scene, nullptr, root.name);
  // The loop needs a copy of the list, because each `SetParent` takes a child out of the original.
  for (SceneObject* child : std::vector(all.Children())) child->SetParent(nullptr, false);
  all.Remove();
  scene.ClearRemoved();
}

// Scenes are listed with their extension, and incomplete templates are included.
std::vector<std::string> Templates::AllNames() {
  std::vector<std::string> names;
  for (const auto& entry : TheStore()->Entries()) names.push_back(entry->path);
  return names;
}

// Loads every template and goes on after a failure. A faulty base fails again for each template
// that extends it, with the same text, which the set keeps only once.
std::vector<std::string> Templates::CheckAll() {
  std::set<std::string> faults;  // sorted, and each only once
  for (const auto& entry : TheStore()->Entries()) {
    try {
      TheStore()->Load(*entry);
    } catch (const std::exception& exception) {
      faults.insert(exception.what());
    }
  }
  return {faults.begin(), faults.end()};
}

uint32_t Templates::FingerprintOf(const std::string& folder) { return TheStore()->FingerprintOf(folder); }

void Templates::Reset(std::string folder) {
  // Destroys the old store before the new one is made; a plain assignment would have both in
  // memory for a while. Roots returned by earlier calls of `Load` go with it, so they mustn't be
  // used any more.
  TheStore().reset();
  TheStore() = std::make_unique<Store>(std::move(folder));
}

}  // namespace warfleet
