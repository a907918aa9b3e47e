// Templates: scene objects read once from files under assets/Prefabs, shared by all, and copied into scenes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/objects/scene_object.h"

namespace warfleet {

class Templates {
 public:
  // By address ("Assets/Resources_moved/Prefabs/BattleScene/Hulls/Longbow.prefab") or by as much of the end of its path
  // as makes it unique ("Longbow", "ShipDeaths/Frigate"). The same object each time; throws when it is missing or
  // faulty.
  static SceneObject& Load(std::string_view name);
  static bool Exists(std::string_view name);

  // A copy with the designer's fields, not the run-time state. References within the template lead into the copy. The
  // copy is called after the template, with "(Clone)" behind it, and is switched on when the template is.
  static SceneObject& Clone(const SceneObject& source, SceneObject& parent);
  static SceneObject& Clone(const SceneObject& source, Scene& scene);

  // Puts the objects of a scene file ("SandboxScene") into a scene.
  static void Fill(Scene& scene, std::string_view sceneName);
  static bool SceneExists(std::string_view sceneName);

  // Loads everything there is and tells every fault, a line each.
  static std::vector<std::string> CheckAll();
  static std::vector<std::string> AllNames();
  // Of all that stood in a folder ("BattleScene") when the program began: with other numbers it is another one.
  static uint32_t FingerprintOf(const std::string& folder);

  // Forgets what has been read, and reads from this folder: for tests.
  static void Reset(std::string folder);
};

// Something that shows a picture, so that named points can be taken from it.
class IPictured {
 public:
  virtual ~IPictured() = default;
  virtual const class Picture* ShownPicture() const = 0;
};

// "brass", "ink 60%", "#7a8fc4"; false when there is no such colour.
bool ParseColour(std::string_view text, Colour& colour);

}  // namespace warfleet
