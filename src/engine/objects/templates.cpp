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

std::string_view WithoutAddress(std::string_view name) {
  for (const std::string_view prefix : {"Assets/Resources_moved/", "Prefabs/", "Scenes/"}) {
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
  }
  if (name.ends_with(".prefab")) name.remove_suffix(7);
  return name;
}

std::string_view BaseName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// Files whose names begin with an underscore only exist to be extended, so they may be incomplete.
bool IsIncomplete(std::string_view path) { return BaseName(path).starts_with('_'); }

struct Entry {
  std::string path;    // "BattleScene/Hulls/Longbow"
  std::string file;    // within the assets: "Prefabs/BattleScene/Hulls/Longbow.prefab"
  std::string member;  // name within the file, if that contains several small templates
  // The file's text when the program started: an update may change the file while the game runs. Empty once the
  // template has been built.
  std::string text;
  SceneObject* root = nullptr;
  bool isLoading = false;
};

class Store {
 public:
  explicit Store(std::string folder) : _folder(std::move(folder)), _scene("Templates", nullptr, Scene::Use::Templates) {
    std::error_code ignored;
    std::vector<fs::path> files;
    for (fs::recursive_directory_iterator at(_folder, ignored), end; at != end; at.increment(ignored)) {
      if (at->is_regular_file()) files.push_back(at->path());
    }
    std::sort(files.begin(), files.end());
    for (const fs::path& path : files) {
      const std::string file = fs::relative(path, _folder).generic_string();
      const std::string name = file.substr(file.find('/') + 1);
      if (path.extension() == ".prefab") {
        Add({name.substr(0, name.size() - 7), file, "", TextOf(path)});
      } else if (path.extension() == ".scene") {
        Add({name, file, "", TextOf(path)});
      } else if (path.extension() == ".prefabs") {
        AddMany(name.substr(0, name.size() - 8), file);
      }
    }
  }

  const std::vector<std::unique_ptr<Entry>>& Entries() const { return _entries; }
  Scene& TemplateScene() { return _scene; }
  uint32_t FingerprintOf(const std::string& folder) const { return _fingerprints.at(folder); }

  Entry* Find(std::string_view name, std::string* complaint = nullptr) {
    name = WithoutAddress(name);
    if (const auto exact = _byPath.find(name); exact != _byPath.end()) return exact->second;
    const auto [first, last] = _byBaseName.equal_range(BaseName(name));
    Entry* found = nullptr;
    for (auto at = first; at != last; ++at) {
      const std::string& path = at->second->path;
      if (!path.ends_with(name) || path[path.size() - name.size() - 1] != '/') continue;
      if (found) {
        if (complaint)
          *complaint = "\"" + std::string(name) + "\" is ambiguous: it may mean " + found->path + " or " + path;
        return nullptr;
      }
      found = at->second;
    }
    if (!found && complaint) {
      std::vector<std::string> names;
      for (const auto& entry : _entries) names.emplace_back(BaseName(entry->path));
      *complaint = "there is no template \"" + std::string(name) + "\"" + DidYouMean(BaseName(name), names);
    }
    return found;
  }

  SceneObject& Load(Entry& entry);

 private:
  // Returns an empty string if the file can't be read. `Load` then tries again, and its error gives the reason.
  static std::string TextOf(const fs::path& file) {
    try {
      return ReadWholeFile(file.string());
    } catch (const std::exception&) {
      return {};
    }
  }
  void TakeFingerprint(const std::string& path, std::string_view text) {
    uint32_t& print = _fingerprints[path.substr(0, path.find('/'))];
    for (const char letter : text) print = (print ^ static_cast<uint8_t>(letter)) * 16777619u;
  }
  void Add(Entry entry) {
    TakeFingerprint(entry.path, entry.text);
    _entries.push_back(std::make_unique<Entry>(std::move(entry)));
    Entry& added = *_entries.back();
    _byPath.emplace(added.path, &added);
    _byBaseName.emplace(BaseName(added.path), &added);
  }

  void AddMany(const std::string& folder, const std::string& file) {
    try {
      const std::string text = ReadWholeFile(_folder + "/" + file);
      TakeFingerprint(folder, text);
      Node& node = _documents.emplace(file, ReadDocument(text, file)).first->second;
      for (const auto& [name, child] : node.members) Add({folder + "/" + name, file, name});
    } catch (const std::exception& exception) {
      log::Exception(exception);
    }
  }

  std::string _folder;
  Scene _scene;
  std::vector<std::unique_ptr<Entry>> _entries;
  std::unordered_map<std::string_view, Entry*> _byPath;
  std::unordered_multimap<std::string_view, Entry*> _byBaseName;
  std::map<std::string, Node> _documents;
  std::map<std::string, uint32_t> _fingerprints;  // by folder
};

std::unique_ptr<Store>& TheStore() {
  static std::unique_ptr<Store> store = std::make_unique<Store>(files::Assets());
  return store;
}

// Builds the objects of one file. Collects its faults, so that all of them are reported at once.
class Builder {
 public:
  Builder(Store& store, const Entry& entry) : _store(store), _entry(entry) {}

  SceneObject& Build(const Node& node) {
    SceneObject& root = Create(node, nullptr, std::string(BaseName(_entry.path)));
    Read(root, node, "");
    root.GetScene().ClearRemoved();
    Resolve();
    if (_faults.empty() && !IsIncomplete(_entry.path)) Finish(root, "");
    if (!_faults.empty()) throw std::runtime_error(_faults);
    return root;
  }

 private:
  struct Reference {
    void* value;
    const Kind* kind;
    SceneObject* from;
    std::string text;
    std::string where;
    int line;
    const Action* action = nullptr;
  };

  void Fault(int line, const std::string& where, const std::string& what) {
    std::string file = _entry.file.substr(_entry.file.find('/') + 1);
    if (!_faults.empty()) _faults += "\n";
    _faults += file + ":" + std::to_string(line) + ": " + (where.empty() ? "" : where + ": ") + what;
  }

  SceneObject& Create(const Node& node, SceneObject* parent, std::string name) {
    Scene& scene = _store.TemplateScene();
    if (const Node* const base = node.Find("extends")) {
      std::string complaint = "\"extends\" must be the name of a template";
      Entry* const entry = !base->Is(Node::Kind::Text) ? nullptr
                           : _entry.path.ends_with(".scene") && !parent && !base->text.ends_with(".scene")
                               ? _store.Find(base->text + ".scene", &complaint)
                               : _store.Find(base->text, &complaint);
      if (entry && entry->isLoading) complaint = entry->path + " extends itself";
      if (!entry || entry->isLoading) {
        Fault(base->line, "", complaint);
      } else {
        return CloneInto(_store.Load(*entry), scene, parent, std::move(name));
      }
    }
    return parent ? parent->AddChild(std::move(name)) : scene.AddObject(std::move(name));
  }

  void Read(SceneObject& object, const Node& node, const std::string& where) {
    if (!node.Is(Node::Kind::Object)) {
      Fault(node.line, where, std::string("expected an object, not ") + node.KindName());
      return;
    }
    for (const auto& [name, value] : node.members) {
      if (name.starts_with('+')) {
        ReadNewChild(object, name.substr(1), value, where);
      } else if (name.starts_with('/')) {
        ReadInherited(object, name, value, where);
      } else if (std::isupper(static_cast<unsigned char>(name.front()))) {
        ReadComponent(object, name, value, where);
      } else {
        ReadOwn(object, name, value, where);
      }
    }
  }

  void ReadNewChild(SceneObject& parent, const std::string& name, const Node& node, const std::string& where) {
    int copies = 0;
    if (const Node* const count = node.Find("copies")) copies = static_cast<int>(count->number);
    for (int i = 1; i <= std::max(1, copies); ++i) {
      const std::string childName = copies ? name + std::to_string(i) : name;
      if (parent.FindChild(childName)) {
        Fault(node.line, where, "\"+" + childName + "\" exists already; write \"/" + childName + "\" to change it");
        return;
      }
      SceneObject& child = Create(node, &parent, childName);
      Read(child, node, where + "/" + childName);
    }
  }

  void ReadInherited(SceneObject& object, const std::string& path, const Node& node, const std::string& where) {
    SceneObject* const child = object.FindChild(std::string_view(path).substr(1));
    if (!child) {
      std::vector<std::string> names;
      CollectPaths(object, "", names);
      Fault(node.line, where, "there is no child \"" + path + "\" to change" + DidYouMean(path, names));
    } else if (node.Is(Node::Kind::Null)) {
      child->Remove();
      object.GetScene().ClearRemoved();
    } else {
      Read(*child, node, where + path);
    }
  }

  static void CollectPaths(const SceneObject& object, const std::string& above, std::vector<std::string>& names) {
    for (const SceneObject* child : object.Children()) {
      const std::string path = above + "/" + child->name;
      names.push_back(path);
      CollectPaths(*child, path, names);
    }
  }

  void ReadOwn(SceneObject& object, const std::string& name, const Node& value, const std::string& where) {
    const auto number = [&](auto& target) {
      if (value.Is(Node::Kind::Number)) {
        target = static_cast<std::remove_reference_t<decltype(target)>>(value.number);
      } else {
        Fault(value.line, where, "\"" + name + "\" must be a number, not " + value.KindName());
      }
    };
    const auto flag = [&] {
      if (!value.Is(Node::Kind::Bool)) Fault(value.line, where, "\"" + name + "\" must be true or false");
      return value.number != 0;
    };
    if (name == "extends" || name == "copies") return;
    if (name == "at" && value.Is(Node::Kind::Text)) {
      object.atPoint = value.text;
    } else if (name == "at") {
      object.atPoint.clear();
      ReadVector(object.at, value, name, where);
    } else if (name == "scale") {
      ReadVector(object.scale, value, name, where);
    } else if (name == "turn") {
      number(object.turn);
    } else if (name == "depth") {
      number(object.depth);
    } else if (name == "order") {
      number(object.order);
    } else if (name == "layer") {
      number(object.layer);
    } else if (name == "active") {
      object.SetActive(flag());
    } else if (name == "mirrored") {
      object.mirrored = flag();
    } else if (name == "tag" && value.Is(Node::Kind::Text)) {
      object.tag = value.text;
    } else {
      static const std::vector<std::string> known = {"at",     "scale",    "turn", "depth",   "order", "layer",
                                                     "active", "mirrored", "tag",  "extends", "copies"};
      Fault(value.line, where, "an object has no \"" + name + "\"" + DidYouMean(name, known));
    }
  }

  void ReadVector(Vector2& vector, const Node& value, const std::string& name, const std::string& where) {
    if (value.Is(Node::Kind::Number)) {
      vector = {static_cast<float>(value.number), static_cast<float>(value.number)};
    } else if (value.Is(Node::Kind::List) && value.items.size() >= 2 && value.items[0].Is(Node::Kind::Number) &&
               value.items[1].Is(Node::Kind::Number)) {
      vector = {static_cast<float>(value.items[0].number), static_cast<float>(value.items[1].number)};
    } else {
      Fault(value.line, where, "\"" + name + "\" must be two numbers: [x, y]");
    }
  }

  void ReadComponent(SceneObject& object, const std::string& name, const Node& value, const std::string& where) {
    Component* component = nullptr;
    for (Component* other : object.Components()) {
      if (!other->IsRemoved() && other->Type().name == name) component = other;
    }
    if (value.Is(Node::Kind::Null)) {
      if (component) {
        component->Remove();
      } else {
        Fault(value.line, where, "there is no " + name + " to remove");
      }
      return;
    }
    if (!component) {
      const ComponentType* const type = FindComponentType(name);
      if (!type) {
        Fault(value.line, where, "there is no component " + name + DidYouMean(name, ComponentNames()));
        return;
      }
      component = &object.Add(*type);
    }
    Fields fields;
    component->AddFields(fields);
    if (value.Is(Node::Kind::Object)) {
      ReadFields(object, name, fields, value, where);
      return;
    }
    if (fields.All().empty()) {
      Fault(value.line, where, name + " has no fields; write {}");
      return;
    }
    Field* main = &fields.All().front();
    for (Field& field : fields.All()) {
      if (field.isMain) main = &field;
    }
    ReadField(object, name, *main, value, where);
  }

  void ReadFields(SceneObject& object, const std::string& owner, Fields& fields, const Node& node,
                  const std::string& where) {
    for (const auto& [name, value] : node.members) {
      if (Field* const field = fields.Find(name)) {
        ReadField(object, owner, *field, value, where);
      } else if (name == "enabled" && FindComponentType(owner)) {
        for (Component* component : object.Components()) {
          if (component->Type().name == owner) component->SetEnabled(value.number != 0);
        }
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
    const bool isWhole = field.kind->type == Kind::Type::Int || field.kind->type == Kind::Type::Long;
    if (value.Is(Node::Kind::Number) && (value.number < field.low || value.number > field.high)) {
      const auto shown = [](double number) {
        std::string text = std::to_string(number);
        while (text.ends_with('0')) text.pop_back();
        if (text.ends_with('.')) text.pop_back();
        return text;
      };
      const std::string limits = std::isinf(field.high)  ? "at least " + shown(field.low)
                                 : std::isinf(field.low) ? "at most " + shown(field.high)
                                                         : shown(field.low) + " to " + shown(field.high);
      Fault(value.line, where, name + " must be " + limits + ", not " + shown(value.number));
    } else if (isWhole && value.Is(Node::Kind::Number) && value.number != std::floor(value.number)) {
      Fault(value.line, where, name + " must be a whole number");
    } else {
      ReadValue(object, name, *field.kind, field.value, value, where);
    }
  }

  void ReadValue(SceneObject& object, const std::string& name, const Kind& kind, void* target, const Node& value,
                 const std::string& where) {
    const auto wrong = [&](const char* wanted) {
      Fault(value.line, where, name + " must be " + wanted + ", not " + value.KindName());
    };
    const bool isNumber = value.Is(Node::Kind::Number), isText = value.Is(Node::Kind::Text);
    switch (kind.type) {
      case Kind::Type::Bool:
        if (!value.Is(Node::Kind::Bool)) return wrong("true or false");
        *static_cast<bool*>(target) = value.number != 0;
        break;
      case Kind::Type::Int:
      case Kind::Type::Long:
        if (!isNumber) return wrong("a number");
        kind.setNumber(target, static_cast<int64_t>(value.number));
        break;
      case Kind::Type::Float:
        if (!isNumber) return wrong("a number");
        *static_cast<float*>(target) = static_cast<float>(value.number);
        break;
      case Kind::Type::Double:
        if (!isNumber) return wrong("a number");
        *static_cast<double*>(target) = value.number;
        break;
      case Kind::Type::Text:
        if (!isText) return wrong("text");
        *static_cast<std::string*>(target) = value.text;
        break;
      case Kind::Type::Enum: {
        if (!isText) return wrong("a name");
        int64_t number = 0;
        if (!EnumNumber(kind.names, value.text, number)) {
          return Fault(value.line, where, name + " can't be \"" + value.text + "\", only one of: " + kind.names);
        }
        kind.setNumber(target, number);
        break;
      }
      case Kind::Type::Vector: ReadVector(*static_cast<Vector2*>(target), value, name, where); break;
      case Kind::Type::Colour:
        if (!isText || !ParseColour(value.text, *static_cast<Colour*>(target))) {
          Fault(value.line, where, name + " must be a colour, such as \"brass\", \"ink 60%\" or \"#7a8fc4\"");
        }
        break;
      case Kind::Type::List:
        if (!value.Is(Node::Kind::List)) return wrong("a list");
        kind.resize(target, 0);
        kind.resize(target, value.items.size());
        for (size_t i = 0; i < value.items.size(); ++i) {
          ReadValue(object, name, *kind.element, kind.item(target, i), value.items[i], where);
        }
        break;
      case Kind::Type::Record: {
        if (isText && kind.className == "Action") {  // "/Window.Hide"
          Action& action = *static_cast<Action*>(target);
          const size_t dot = value.text.rfind('.');
          if (dot == std::string::npos) return wrong("an operation, such as \"/.Hide\"");
          action.operation = value.text.substr(dot + 1);
          const std::string path = dot == 0 ? "." : value.text.substr(0, dot);
          _references.push_back(
              {&action.target, &KindOf<SceneObject*>(), &object, path, where + ": " + name, value.line, &action});
          return;
        }
        if (!value.Is(Node::Kind::Object)) return wrong("an object");
        Fields fields;
        kind.addFields(target, fields);
        ReadFields(object, name, fields, value, where);
        break;
      }
      case Kind::Type::Picture:
        if (!isText) return wrong("the name of a picture");
        *static_cast<const Picture**>(target) = pictures::Find(value.text);
        break;
      case Kind::Type::Clip:
        if (!isText) return wrong("the name of a sound");
        *static_cast<const AudioClip**>(target) = clips::Find(value.text);
        break;
      case Kind::Type::Object:
      case Kind::Type::Component:
        if (!isText) return wrong("the path of an object");
        _references.push_back({target, &kind, &object, value.text, where + ": " + name, value.line});
        break;
      case Kind::Type::Template: {
        if (!isText) return wrong("the name of a template");
        std::string complaint;
        Entry* const entry = _store.Find(value.text, &complaint);
        if (!entry) return Fault(value.line, where, name + ": " + complaint);
        if (entry->isLoading) return Fault(value.line, where, name + ": " + entry->path + " refers to itself");
        SceneObject& root = _store.Load(*entry);
        if (!kind.fits(root)) {
          return Fault(value.line, where, name + ": " + entry->path + " has no " + std::string(kind.className));
        }
        *static_cast<SceneObject**>(target) = &root;  // Template<T> has no other member
        break;
      }
      case Kind::Type::Map:
      case Kind::Type::Optional:
      case Kind::Type::Shared: return Fault(value.line, where, name + " cannot be set in a template");
    }
  }

  // Returns the object at a path: "Barrel/Muzzle" starts at `from`, "/Barrels/Barrel" at the root; "." is `from`.
  static SceneObject* Follow(SceneObject& from, std::string_view path) {
    if (path == ".") return &from;
    if (!path.starts_with('/')) return from.FindChild(path);
    SceneObject* top = &from;
    while (top->Parent()) top = top->Parent();
    path.remove_prefix(1);
    return path.empty() || path == "." ? top : top->FindChild(path);
  }

  static bool SetReference(const Kind& kind, void* value, SceneObject* object) {
    if (!object) return false;
    if (kind.type == Kind::Type::Object) {
      *static_cast<SceneObject**>(value) = object;
      return true;
    }
    for (Component* component : object->Components()) {
      if (!component->IsRemoved() && kind.refer(value, component)) return true;
    }
    return false;
  }

  void Resolve() {
    for (const Reference& reference : _references) {
      SceneObject* const object = Follow(*reference.from, reference.text);
      if (SetReference(*reference.kind, reference.value, object)) {
        if (reference.action && !IsIncomplete(_entry.path) && !reference.action->Exists()) {
          Fault(reference.line, reference.where,
                object->name + " has no operation \"" + reference.action->operation + "\"");
        }
        continue;
      }
      Fault(reference.line, reference.where,
            object ? "\"" + reference.text + "\" has no " + std::string(reference.kind->className)
                   : "there is no object \"" + reference.text + "\"");
    }
  }

  // Places objects on named points, sets empty references to their usual targets, and runs the components' own checks.
  void Finish(SceneObject& object, const std::string& where) {
    if (!object.atPoint.empty()) {
      if (const std::optional<Vector2> point = FindPoint(object)) {
        object.at = *point;
      } else {
        Fault(1, where, "no drawing near this object has a point \"" + object.atPoint + "\"");
      }
    }
    for (Component* component : std::vector(object.Components())) {
      if (component->IsRemoved()) continue;
      Fields fields;
      component->AddFields(fields);
      for (const Field& field : fields.All()) FinishField(object, *component, field, where);
    }
    for (SceneObject* child : std::vector(object.Children())) Finish(*child, where + "/" + child->name);
    for (Component* component : std::vector(object.Components())) {
      if (component->IsRemoved() || !_faults.empty()) continue;
      try {
        component->OnLoaded();
      } catch (const std::exception& exception) {
        Fault(1, where, component->Type().name + ": " + exception.what());
      }
    }
  }

  void FinishField(SceneObject& object, const Component& component, const Field& field, const std::string& where) {
    const Kind::Type type = field.kind->type;
    if (type == Kind::Type::Template) {
      if (!field.isOptional && !*static_cast<SceneObject**>(field.value)) {
        Fault(1, where, component.Type().name + " needs a template in \"" + std::string(field.name) + "\"");
      }
      return;
    }
    if (type == Kind::Type::Record && field.kind->className == "Action") {
      // An action inherited from an incomplete template could not be checked before.
      const Action& action = *static_cast<const Action*>(field.value);
      if (_faults.empty() && IsThere(action.target) && !action.Exists())
        Fault(1, where, action.target->name + " has no operation \"" + action.operation + "\"");
      return;
    }
    if (type != Kind::Type::Object && type != Kind::Type::Component) return;
    const bool isEmpty = type == Kind::Type::Object ? !IsThere(*static_cast<SceneObject**>(field.value))
                                                    : !IsThere(field.kind->component(field.value));
    if (!isEmpty) return;
    if (!field.child.empty() && SetReference(*field.kind, field.value, Follow(object, field.child))) return;
    if (field.isOptional) return;
    const std::string wanted = type == Kind::Type::Object ? "an object" : std::string(field.kind->className);
    Fault(1, where,
          component.Type().name + " needs " + wanted + " in \"" + std::string(field.name) + "\"" +
              (field.child.empty() ? "" : " or at \"" + std::string(field.child) + "\""));
  }

  template <class Referred>
  static bool IsThere(const Referred* referred) {
    return referred && !referred->IsRemoved();
  }

  // Searches the parent's own picture, then the pictures below the parent, then further up. Returns the point in the
  // parent's frame.
  static std::optional<Vector2> FindPoint(const SceneObject& object) {
    Affine toAncestor;  // from the parent's frame to that of the ancestor being searched
    for (const SceneObject* ancestor = object.Parent(); ancestor; ancestor = ancestor->Parent()) {
      if (const std::optional<Vector2> found = FindPointBelow(*ancestor, object, {}))
        return toAncestor.Inverse().Point(*found);
      toAncestor = ancestor->ToParent() * toAncestor;
    }
    return {};
  }

  static std::optional<Vector2> FindPointBelow(const SceneObject& from, const SceneObject& searcher,
                                               const Affine& frame) {
    if (const IPictured* const pictured = from.Find<IPictured>(); pictured && pictured->ShownPicture()) {
      if (const Vector2* const point = pictured->ShownPicture()->FindPoint(searcher.atPoint))
        return frame.Point(*point);
    }
    for (const SceneObject* child : from.Children()) {
      if (child == &searcher) continue;
      if (const auto found = FindPointBelow(*child, searcher, frame * child->ToParent())) return found;
    }
    return {};
  }

  Store& _store;
  const Entry& _entry;
  std::vector<Reference> _references;
  std::string _faults;
};

SceneObject& Store::Load(Entry& entry) {
  if (entry.root) return *entry.root;
  entry.isLoading = true;
  const struct Done {
    Entry& entry;
    ~Done() { entry.isLoading = false; }
  } done{entry};
  if (entry.member.empty()) {
    const std::string shown = entry.file.substr(entry.file.find('/') + 1);
    if (entry.text.empty()) entry.text = ReadWholeFile(_folder + "/" + entry.file);
    entry.root = &Builder(*this, entry).Build(ReadDocument(entry.text, shown));
    entry.text = {};
  } else {
    entry.root = &Builder(*this, entry).Build(*_documents.at(entry.file).Find(entry.member));
  }
  return *entry.root;
}

}  // namespace

SceneObject& Templates::Load(std::string_view name) {
  std::string complaint;
  Entry* const entry = TheStore()->Find(name, &complaint);
  if (!entry) throw std::runtime_error(complaint);
  return TheStore()->Load(*entry);
}

bool Templates::Exists(std::string_view name) { return TheStore()->Find(name) != nullptr; }

bool Templates::SceneExists(std::string_view sceneName) { return Exists(std::string(sceneName) + ".scene"); }

void Templates::Fill(Scene& scene, std::string_view sceneName) {
  const SceneObject& root = Load(std::string(sceneName) + ".scene");
  SceneObject& all = CloneInto(root, scene, nullptr, root.name);
  for (SceneObject* child : std::vector(all.Children())) child->SetParent(nullptr, false);
  all.Remove();
  scene.ClearRemoved();
}

std::vector<std::string> Templates::AllNames() {
  std::vector<std::string> names;
  for (const auto& entry : TheStore()->Entries()) names.push_back(entry->path);
  return names;
}

std::vector<std::string> Templates::CheckAll() {
  std::vector<std::string> faults;
  for (const auto& entry : TheStore()->Entries()) {
    try {
      TheStore()->Load(*entry);
    } catch (const std::exception& exception) {
      faults.emplace_back(exception.what());
    }
  }
  std::sort(faults.begin(), faults.end());
  faults.erase(std::unique(faults.begin(), faults.end()), faults.end());
  return faults;
}

uint32_t Templates::FingerprintOf(const std::string& folder) { return TheStore()->FingerprintOf(folder); }

void Templates::Reset(std::string folder) {
  TheStore().reset();
  TheStore() = std::make_unique<Store>(std::move(folder));
}

}  // namespace warfleet
