#include "data/model/data_provider.h"

#include <filesystem>

#include "data/model/cloud_save.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"

namespace warfleet::data {

DataProvider::DataProvider(std::shared_ptr<const StaticData> staticData, Serializer serializer)
    : _staticData(std::move(staticData)), _serializer(std::move(serializer)) {
  if (_serializer.DoesSavedGameExist()) {
    try {
      _gameModel = _serializer.LoadGame(*_staticData->InitialGameModel()->PlayerLoadout);
    } catch (const UnreadableFile& unreadable) {
      log::Exception(unreadable, "The saved game stays as it is, and this one is not kept");
      _mayReplaceFile = false;
      _keptFile = std::filesystem::path(_serializer.Path()).filename();
    } catch (const std::exception& exception) {
      log::Exception(exception, "The saved game is damaged");
      const std::string kept = files::SetAside(_serializer.Path());
      _mayReplaceFile = !_serializer.DoesSavedGameExist();  // where nothing can be written, it stays where it is
      log::Error("A new game begins. The old one is kept as " + kept);
      (_mayReplaceFile ? _damagedFile : _keptFile) = std::filesystem::path(kept).filename();
    }
  }
  if (!_gameModel) {
    _gameModel = _staticData->CreateInitialGameModel();
    _gameModel->Settings->InitialiseGraphicsSettings();
    SaveGame();
  } else if (_gameModel->PlayerLoadout->Is_buildsNull()) {
    _gameModel->PlayerLoadout->Create_buildsAnd_units();
    SaveGame();
  }
  _settingsManager = std::make_unique<SettingsManager>(*this);
  _lockedInfo = std::make_unique<LockedInformation>(*_gameModel, *_staticData);
  _wallet = std::make_unique<Wallet>(*this);
  if (_wallet->LiftDebts()) SaveGame();
  _shop = std::make_unique<Shop>(*this, *_wallet);
}

DataProvider::~DataProvider() = default;

// What levels bring can change with the game's versions: every save gives again what was won so far, but for the last
// level, whose loot the player is yet to be shown.
void DataProvider::ReplayLoot() {
  for (int level = 1; level < _gameModel->NumOfLevelsCompleted(); ++level) {
    const Loot loot = _staticData->GetLevelLoot(level);
    for (const std::shared_ptr<const ILootItem>& item : loot.Items()) item->UnlockItem(*_gameModel);
  }
}

// Coupons are paid before what they buy is handed over.
bool DataProvider::SaveGame() {
  Preferences::Current().Save();
  try {
    ReplayLoot();
  } catch (const std::exception& exception) {
    log::Exception(exception);
  }
  try {
    if (!_mayReplaceFile) throw std::runtime_error("there is an older one that could not be read");
    _serializer.SaveGame(*_gameModel);
    _isSavingFailing = false;
  } catch (const std::exception& exception) {
    log::Exception(exception, "The game is not saved");
    _isSavingFailing = true;
  }
  return !_isSavingFailing;
}

bool DataProvider::TakeSaveTrouble() {
  const bool isAny = (_isSavingFailing && _mayReplaceFile) || !Preferences::Current().IsSaved();
  return isAny && !std::exchange(_toldOfSaveTrouble, true);
}

void DataProvider::SaveAndReport() {
  SaveGame();
  SyncCoinsToCloud();
  SyncCreditsToCloud();
  CloudSave();
}

Task<> DataProvider::CloudSave() {
  if (_settingsManager->CloudSaveDisabled()) {
    SaveGame();
    log::Message("Cloud save disabled. Saving locally instead");
    co_return;
  }
  try {
    const SaveGameModel record(*_gameModel);
    log::Message("No service keeps saved games yet: this one stays here.");
  } catch (const std::exception& exception) {
    log::Error(std::string("CloudSave Error: ") + exception.what());
  }
}

// No service has a game of this player, so the one here holds, and with it the balances that it has.
Task<> DataProvider::CloudLoad() {
  log::Message("CloudSaveModel is null.");
  _shop->Settled(Currency::Coupons);
  co_await _wallet->PushUntold(Currency::Coins);
  co_await _wallet->PushUntold(Currency::Credits);
}

}  // namespace warfleet::data
