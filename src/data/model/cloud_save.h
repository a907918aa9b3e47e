// A format for storing the player's progress in the cloud: plain names and numbers, which any version can read.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/task.h"

namespace warfleet::data {

class GameModel;

struct SaveGameModel {
  SaveGameModel() = default;
  explicit SaveGameModel(const GameModel& game);  // throws if the game model lists an item twice
  void AssignSaveToGameModel(GameModel& game) const;

  using Names = std::map<std::string, std::string>;  // maps a template's name to its category

  int _saveVersion = 0;
  int64_t _lifetimeDestructionScore = 0;
  float _battleWinScore = 0;
  std::string _playerName;
  std::string _currentHullKey;
  Names _currentBuildings, _currentUnits;
  std::optional<std::vector<int>> _currentHeckles;
  std::string _currentCaptain;
  std::map<std::string, Names> _buildLimits, _unitLimits;
  int _currentBodykit = -1;
  std::vector<int> _selectedVariants;
  std::map<int, int> _levelsCompleted, _sideQuestsCompleted;  // maps a level's number to the hardest difficulty won
  std::vector<std::string> _unlockedHulls;
  Names _unlockedBuildings, _unlockedUnits;
  std::optional<std::vector<int>> _purchasedExos, _purchasedHeckles, _purchasedBodykits, _purchasedVariants;
  bool _hasAttemptedTutorial = false;
  bool _isDoneMigration = false;
};

std::string SerializeGameModel(const SaveGameModel& gameModel);
SaveGameModel DeserializeGameModel(std::string_view gameModelJSON);

// Placeholder for a cloud service that stores strings by name: saving does nothing, and loading finds nothing.
class CloudSaveWrapper {
 public:
  static bool DoesSavedGameExist() { return false; }
  static Completion<> Save(const std::map<std::string, std::string>&) { return Done(); }
  static Completion<std::optional<std::string>> Load(std::string_view) { return Done<std::optional<std::string>>(); }
  static Completion<> Delete(std::string_view) { return Done(); }
  static Completion<> DeleteAll() { return Done(); }

 private:
  template <class T = NoArgs>
  static Completion<T> Done() {
    const Completion<T> done;
    done.Set();
    return done;
  }
};

}  // namespace warfleet::data
