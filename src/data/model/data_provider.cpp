#include "data/model/data_provider.h"

#include <filesystem>

#include "data/model/cloud_save.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"

namespace warfleet::data {

DataProvider::DataProvider(std::shared_ptr<const StaticData> staticData, Serializer serializer)
    : _staticData(std::move(staticData)), _serializer(std::move(serializer)) {
  if (_serializer.DoesSavedGameExist()) LoadSavedGame();
  if (!_gameModel) {
    _gameModel = _staticData->CreateInitialGameModel();
    _gameModel->Settings->InitialiseGraphicsSettings();
    SaveGame();
  } else if (_gameModel->PlayerLoadout->Is_buildsNull()) {  // saved before the build menu could be customised
    _gameModel->PlayerLoadout->Create_buildsAnd_units();
    SaveGame();
  }

  _settingsManager = std::make_unique<SettingsManager>(*this);
  _lockedInfo = std::make_unique<LockedInformation>(*_gameModel, *_staticData);
  _wallet = std::make_unique<Wallet>(*this);
  if (_wallet->ForgiveDebts()) SaveGame();
  _shop = std::make_unique<Shop>(*this, *_wallet);
}

DataProvider::~DataProvider() = default;

void DataProvider::LoadSavedGame() {
  try {
    _gameModel = _serializer.LoadGame(*_staticData->InitialGameModel()->PlayerLoadout);
  } catch (const UnreadableFile& unreadable) {
    log::Exception(unreadable, "The saved game is unreadable and stays as it is, so progress will not be saved");
    _mayReplaceFile = false;
    _fileInTheWay = std::filesystem::path(_serializer.Path()).filename();
  } catch (const std::exception& exception) {
    log::Exception(exception, "The saved game is damaged");
    SetDamagedFileAside();
  }
}

void DataProvider::SetDamagedFileAside() {
  const std::string newPath = files::SetAside(_serializer.Path());
  log::Error("A new game begins. The old one is kept as " + newPath);
  const std::string fileName = std::filesystem::path(newPath).filename();
  const bool isRenamed = newPath != _serializer.Path();  // renaming fails on a read-only disk, for example
  if (isRenamed) {
    _fileSetAside = fileName;
  } else {
    _mayReplaceFile = false;
    _fileInTheWay = fileName;
  }
}

// Unlocks the loot of all completed levels again, because a new version of the game may have added some. Leaves out the
// level that was completed last, because the player may not have been shown its loot yet.
void DataProvider::UnlockLootOfCompletedLevels() {
  for (int level = 1; level < _gameModel->NumOfLevelsCompleted(); ++level) {
    const Loot loot = _staticData->GetLevelLoot(level);
    for (const std::shared_ptr<const ILootItem>& item : loot.Items()) item->UnlockItem(*_gameModel);
  }
}

// Writes the preferences first, so that coupons are spent before the saved game contains what they bought.
// Then adds any new loot, so that each saved game is up to date with this version.
bool DataProvider::SaveGame() {
  Preferences::Current().Save();
  try {
    UnlockLootOfCompletedLevels();
  } catch (const std::exception& exception) {
    log::Exception(exception);
  }
  _isSaved = WriteSavedGame();
  return _isSaved;
}

// Returns whether the file now contains the game.
bool DataProvider::WriteSavedGame() {
  if (!_mayReplaceFile) {
    log::Error("The game could not be saved: the saved game was unreadable and must not be overwritten");
    return false;
  }
  try {
    _serializer.SaveGame(*_gameModel);
    return true;
  } catch (const std::exception& exception) {
    log::Exception(exception, "The game could not be saved");
    return false;
  }
}

bool DataProvider::TakeSaveFailure() {
  const bool hasFailed = (!_isSaved && _mayReplaceFile) || !Preferences::Current().IsSaved();
  if (!hasFailed || _toldOfSaveTrouble) return false;
  _toldOfSaveTrouble = true;
  return true;
}

void DataProvider::SaveAndReport() {
  SaveGame();
  SyncCoinsToCloud();
  SyncCreditsToCloud();
  CloudSave();
}

static void CheckFitsCloud(const GameModel& game) { SaveGameModel{game}; }  // throws if the cloud can't store the game

Task<> DataProvider::CloudSave() {
  if (_settingsManager->CloudSaveDisabled()) {
    SaveGame();
    log::Message("Cloud save disabled. Saving locally instead");
    co_return;
  }
  try {
    CheckFitsCloud(*_gameModel);
    log::Message("There is no cloud service for saved games yet, so this one is only saved on this device.");
  } catch (const std::exception& exception) {
    log::Error(std::string("CloudSave Error: ") + exception.what());
  }
}

// There is no cloud service for saved games yet. The local game therefore takes precedence, and its balances are sent
// to the economy service.
Task<> DataProvider::CloudLoad() {
  log::Message("CloudSaveModel is null.");
  co_await _shop->SendBalances();
}

}  // namespace warfleet::data
