// Battles and menus read every template of the catalogue before they begin, and one that is missing stops them all.
// This writes a plain one for each that nobody has made yet, and lists them. Whatever was made by hand is left alone: a
// stand-in is known by its first line, so remove that line, or write the file anew, and it is yours.
//
//     tools/stand-ins          writes and lists
//     tools/stand-ins --list   only lists
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "data/content/static_prefab_keys.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"

namespace fs = std::filesystem;
using namespace warfleet;

static constexpr std::string_view Mark = "// Stand-in: nobody has made this yet.";

static bool IsStandIn(const std::string& file) {
  std::ifstream stream(file);
  std::string first;
  return std::getline(stream, first) && first.starts_with(Mark);
}

// The drawing, where there is one; of a turret its base.
static std::string PictureOf(std::string_view path, const std::string& name) {
  static constexpr std::pair<std::string_view, const char*> prefixes[] = {
      {"/Buildings/", "bld-"}, {"/ShipDeaths/", "ship-"},  {"/Naval/", "ship-"},      {"/Aircraft/", "air-"},
      {"/Hulls/", "hull-"},    {"/Projectiles/", "shot-"}, {"/CaptainExos/", "cap-"}, {"/Effects/", "fx-"},
  };
  for (const auto& [folder, prefix] : prefixes) {
    if (path.find(folder) == std::string_view::npos) continue;
    for (const char* part : {"", ".base"}) {
      if (pictures::Exists(prefix + name + part)) return prefix + name + part;
    }
  }
  return "";
}

static std::string Body(const std::string& path, const std::string& name) {
  const std::string picture = PictureOf(path, name);
  return "{ StandIn: {}, " +
         (picture.empty() ? "WorldText: \"" + name + ": not drawn yet\"" : "SpriteRenderer: \"" + picture + "\"") +
         " }";
}

int main(int count, char** arguments) {
  const bool onlyList = count > 1 && std::string_view(arguments[1]) == "--list";
  std::map<std::string, std::vector<std::string>> folders;  // "Prefabs/BattleScene/Hulls", with the names in it
  for (const auto& key : data::StaticPrefabKeys::AllBattleKeys()) {
    const std::string path = key->PrefabPath();
    folders[path.substr(0, path.rfind('/'))].push_back(key->PrefabName());
  }
  size_t standIns = 0, all = 0;
  for (const auto& [folder, names] : folders) {
    const std::string place = files::Assets() + "/" + folder;
    const std::string shared = place + ".prefabs";  // many small ones in one file
    const bool isShared = fs::exists(shared) && !IsStandIn(shared);
    const Node made = isShared ? ReadDocument(ReadWholeFile(shared), shared) : Node{};
    std::string missing, together;
    for (const std::string& name : names) {
      ++all;
      const std::string file = place + "/" + name + ".prefab";
      const bool isMade = made.Find(name) != nullptr;
      if (fs::exists(file) && !IsStandIn(file)) continue;
      if (!onlyList) fs::remove(file);
      if (isMade) continue;
      ++standIns;
      missing += " " + name;
      if (onlyList) continue;
      const std::string body = Body(folder + "/" + name, name);
      if (names.size() > 40 && !isShared) {
        together += "  " + name + ": " + body + ",\n";
      } else {
        fs::create_directories(place);
        files::WriteWhole(file, std::string(Mark) + "\n" + body + "\n");
      }
    }
    if (!onlyList && !isShared) {
      fs::remove(shared);
      if (!together.empty()) {
        fs::create_directories(fs::path(shared).parent_path());
        files::WriteWhole(shared, std::string(Mark) + "\n{\n" + together + "}\n");
      }
    }
    if (!missing.empty()) std::printf("%s:%s\n", folder.c_str(), missing.c_str());
  }
  std::printf("%zu of %zu templates are still stand-ins.\n", standIns, all);
}
