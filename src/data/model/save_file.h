// The player's saved game: one file, written whole each time.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>

namespace warfleet::data {

class GameModel;
class Loadout;

class ModelFilePathProvider {
 public:
  ModelFilePathProvider();  // in the folder of this player's data
  explicit ModelFilePathProvider(std::string path) : _path(std::move(path)) {}
  const std::string& GameModelFilePath() const { return _path; }

 private:
  static constexpr const char *GAME_MODEL_FILE_NAME = "GameModel", *GAME_MODEL_FILE_EXTENSION = "wfms";
  std::string _path;
};

// There is a file, and the disk or its rights keep us from reading it: that says nothing about what it holds.
struct UnreadableFile : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A new file takes the place of the old one only when it is complete, so that a crash or a full disk costs no more than
// the save in which it happens.
class Serializer {
 public:
  // Games with fewer are of an older kind. What is added to the shop leaves these numbers as they are: or every player
  // would lose his settings, his keys and most of his side quests.
  static constexpr int NUM_OF_CAPTAINS = 51;
  static constexpr int NUM_OF_VARIANTS = 131;

  explicit Serializer(ModelFilePathProvider modelFilePathProvider) : _path(modelFilePathProvider.GameModelFilePath()) {}

  bool DoesSavedGameExist() const;
  void SaveGame(const GameModel& game) const;  // throws, and leaves the old file, when it cannot be written
  // Throws when the file is damaged, an UnreadableFile when it cannot be read. A game from before some of today's
  // content is carried over into a new one; where even the loadout is missing, this one serves.
  std::shared_ptr<GameModel> LoadGame(const Loadout& initialLoadout) const;
  void DeleteSavedGame() const;
  const std::string& Path() const { return _path; }

 private:
  static bool IsCompatible(const GameModel& game);
  static std::shared_ptr<GameModel> MakeCompatible(const GameModel& gameData, const Loadout& initialLoadout);

  const std::string _path;
};

using ISerializer = Serializer;

}  // namespace warfleet::data
