// Templates: scene objects read once from the files under assets/Prefabs, and copied into scenes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/objects/scene_object.h"

namespace warfleet {

class Templates {
 public:
  // Returns a template by its address ("Assets/Resources_moved/Prefabs/BattleScene/Hulls/Longbow.prefab") or by any
  // unique end of its path ("Longbow", "ShipDeaths/Frigate"). Always returns the same object. Throws if the template is
  // missing or faulty.
  static SceneObject& Load(std::string_view name);
  static bool Exists(std::string_view name);

  // Copies the fields that designers can set, but no run-time state. References within the template point to the
  // copies. The copy has the template's name with "(Clone)" added, and is active if the template is.
  static SceneObject& Clone(const SceneObject& source, SceneObject& parent);
  static SceneObject& Clone(const SceneObject& source, Scene& scene);

  // Adds the objects of a scene file ("SandboxScene") to a scene.
  static void Fill(Scene& scene, std::string_view sceneName);
  static bool SceneExists(std::string_view sceneName);

  // Loads all templates and scenes, and returns the errors found in them.
  static std::vector<std::string> CheckAll();
  static std::vector<std::string> AllNames();
  // Returns a hash of all files in a folder ("BattleScene"), as they were when the program started. Shows whether two
  // devices have the same files.
  static uint32_t FingerprintOf(const std::string& folder);

  // Forgets all templates and reads those in this folder instead. For tests.
  static void Reset(std::string folder);
};

// A component that shows a picture. Other objects can be placed at the picture's named points.
class IPictured {
 public:
  virtual ~IPictured() = default;
  virtual const class Picture* ShownPicture() const = 0;
};

// Reads "brass", "ink 60%" or "#7a8fc4". Returns false if there is no such colour.
bool ParseColour(std::string_view text, Colour& colour);

}  // namespace warfleet
