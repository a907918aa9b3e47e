// Reads and writes the player's saved game: a single file, which is completely rewritten each time.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>

namespace warfleet::data {

class GameModel;
class Loadout;

class ModelFilePathProvider {
 public:
  ModelFilePathProvider();  // uses the folder with the player's data
  explicit ModelFilePathProvider(std::string path) : _path(std::move(path)) {}
  const std::string& GameModelFilePath() const { return _path; }

 private:
  static constexpr const char *GAME_MODEL_FILE_NAME = "GameModel", *GAME_MODEL_FILE_EXTENSION = "wfms";
  std::string _path;
};

// Thrown if the saved game exists but can't be read because of a disk error or missing permissions. The file's content
// may still be intact.
struct UnreadableFile : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Replaces the old file only once the new one is complete. After a crash or with a full disk, the previous saved game
// is therefore still there.
class Serializer {
 public:
  // A saved game with fewer captains or variants than this is converted from an older format. Don't raise these numbers
  // when the shop gets new items: the conversion loses the player's settings, hotkeys and most of the completed side
  // quests.
  static constexpr int NUM_OF_CAPTAINS = 51;
  static constexpr int NUM_OF_VARIANTS = 131;

  explicit Serializer(ModelFilePathProvider modelFilePathProvider) : _path(modelFilePathProvider.GameModelFilePath()) {}

  bool DoesSavedGameExist() const;
  void SaveGame(const GameModel& game) const;  // throws if the file can't be written; the old file is kept
  // Throws an UnreadableFile if the file can't be read, and another exception if it is damaged. Converts an older,
  // incompatible game to a new one, with the initial loadout if the old game has none.
  std::shared_ptr<GameModel> LoadGame(const Loadout& initialLoadout) const;
  void DeleteSavedGame() const;
  const std::string& Path() const { return _path; }

 private:
  static bool IsCompatible(const GameModel& game);
  static std::shared_ptr<GameModel> MakeCompatible(const GameModel& oldGame, const Loadout& initialLoadout);

  const std::string _path;
};

using ISerializer = Serializer;

}  // namespace warfleet::data
