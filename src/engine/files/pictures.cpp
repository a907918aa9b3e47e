#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"

namespace warfleet::pictures {

namespace {

struct Catalogue {
  std::unordered_map<std::string, std::unique_ptr<Picture>> pictures;
  std::unordered_map<std::string, std::string> addresses;
  std::vector<const Picture*> inOrder;

  Catalogue() {
    const std::string file = files::Content() + "/pictures.txt";
    if (!files::Exists(file)) {
      log::Warning("There is no " + file + ", so no pictures are shown. Build or install the game again.");
      return;
    }
    ReadPictures(file);
    const std::string addressFile = files::Content() + "/addresses.txt";
    if (files::Exists(addressFile)) ReadAddresses(addressFile);
  }

  void ReadPictures(const std::string& file) {
    const Node list = ReadDocument(ReadWholeFile(file), "pictures.txt");
    for (const auto& [name, entry] : list.members) {
      auto picture = std::make_unique<Picture>(Read(entry));
      picture->name = name;
      picture->number = static_cast<int>(inOrder.size());
      // Take the pointer before the move below empties `picture`. The Picture itself stays in
      // place on the heap, so the pointer outlives the growth of the map.
      inOrder.push_back(picture.get());
      pictures.emplace(name, std::move(picture));
    }
  }

  void ReadAddresses(const std::string& file) {
    const Node list = ReadDocument(ReadWholeFile(file), "addresses.txt");
    for (const auto& [address, name] : list.members) addresses.emplace(address, name.text);
  }

  static Picture Read(const Node& entry) {
    Picture picture;
    // The last two items are a size, not a corner: [-1, -0.5, 2, 2] becomes the corners (-1, -0.5)
    // and (1, 1.5). Without exactly four items, the default box remains.
    if (const Node* const box = entry.Find("box"); box && box->items.size() == 4) {
      const Vector2 corner = PointOf(*box);
      picture.box = {corner, corner + Vector2{NumberOf(box->items[2]), NumberOf(box->items[3])}};
    }
    if (const Node* const points = entry.Find("points")) {
      for (const auto& [point, place] : points->members) {
        if (place.items.size() >= 2) picture.points.emplace_back(point, PointOf(place));
      }
    }
    if (const Node* const looks = entry.Find("looks")) {
      for (const Node& look : looks->items) picture.looks.push_back(look.text);
    }
    if (const Node* const scales = entry.Find("scales")) {
      for (const Node& scale : scales->items) picture.scales.push_back(NumberOf(scale));
    }
    if (const Node* const edge = entry.Find("edge")) picture.edge = NumberOf(*edge);
    return picture;
  }
  static float NumberOf(const Node& node) { return static_cast<float>(node.number); }
  static Vector2 PointOf(const Node& node) { return {NumberOf(node.items[0]), NumberOf(node.items[1])}; }
};

Catalogue& TheCatalogue() {
  static Catalogue catalogue;
  return catalogue;
}

// Strips the root folder, then looks for an address. Text that isn't a known address is taken as
// the name itself, so callers may pass either.
std::string NameOf(std::string_view nameOrAddress) {
  constexpr std::string_view root = "Assets/Resources_moved/";
  if (nameOrAddress.starts_with(root)) nameOrAddress.remove_prefix(root.size());
  const auto found = TheCatalogue().addresses.find(std::string(nameOrAddress));
  return found == TheCatalogue().addresses.end() ? std::string(nameOrAddress) : found->second;
}

const Picture* AddStandIn(const std::string& name) {
  log::Warning("There is no picture \"" + name + "\"; a stand-in is shown.");
  auto picture = std::make_unique<Picture>();
  picture->name = name;
  picture->number = static_cast<int>(TheCatalogue().pictures.size());
  picture->box = {{-1, -0.5f}, {1, 1.5f}};  // metres; large enough to be noticed
  picture->isStandIn = true;
  return TheCatalogue().pictures.emplace(name, std::move(picture)).first->second.get();
}

}  // namespace

const Picture* Find(std::string_view nameOrAddress) {
  const std::string name = NameOf(nameOrAddress);
  const auto found = TheCatalogue().pictures.find(name);
  return found == TheCatalogue().pictures.end() ? AddStandIn(name) : found->second.get();
}

bool Exists(std::string_view nameOrAddress) {
  const auto found = TheCatalogue().pictures.find(NameOf(nameOrAddress));
  return found != TheCatalogue().pictures.end() && found->second && !found->second->isStandIn;
}

// The slices of a sheet are called "air-Fighter.sheet#0" and so on.
std::vector<const Picture*> Sheet(std::string_view nameOrAddress) {
  const std::string sheet = NameOf(nameOrAddress);
  std::vector<const Picture*> slices;
  for (int number = 0;; ++number) {
    const std::string slice = sheet + "#" + std::to_string(number);
    if (!Exists(slice)) return slices;
    slices.push_back(Find(slice));
  }
}

std::vector<const Picture*> All() { return TheCatalogue().inOrder; }

}  // namespace warfleet::pictures
