/*
 * Chooses the settings of new players, repairs and upgrades loaded ones, and saves changes
 * together with the rest of the game. AddFields ties each stored name to a member, and
 * OnDeserializedMethod then corrects the values that were read. SettingsManager works directly on
 * the settings object inside the game model, so its Save needs no copying before it calls the
 * DataProvider.
 */
#include "data/model/settings.h"

#include "data/model/data_provider.h"
#include "engine/base/device.h"
#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/sound/audio.h"

namespace warfleet::data {

// Announcements are spoken in English, so players with another language hear drone whistles by default.
SettingsModel::SettingsModel() { AltDroneSounds = Device::Current().language != "en"; }

void SettingsModel::InitialiseGraphicsSettings() {
  VSync = false;
  FullScreen = true;
  // Sets both members to the size of the display, which remains the resolution in full screen.
  Screen::DisplaySize(ResolutionWidth, ResolutionHeight);

  constexpr int smallWindowWidth = 600, smallWindowHeight = 400;
  // Only the width decides. A display of 500 by 900 gets a window of 600 by 400, while one of 800
  // by 300 stays in full screen.
  const bool isDisplayTooNarrow = ResolutionWidth < smallWindowWidth;
  if (isDisplayTooNarrow) {
    FullScreen = false;
    ResolutionWidth = smallWindowWidth;
    ResolutionHeight = smallWindowHeight;
  }
  InitialisedGraphics = true;
}

// The master volume scales each of the others: at 0.8, a music volume of 0.5 reaches the device as
// 0.4.
void SettingsModel::SetVolumes() const {
  Audio& device = Audio::Device();
  device.SetVolume(SoundKind::Effect, MasterVolume * EffectVolume);
  device.SetVolume(SoundKind::Alert, MasterVolume * AlertVolume);
  device.SetVolume(SoundKind::Interface, MasterVolume * InterfaceVolume);
  device.SetVolume(SoundKind::Ambient, MasterVolume * AmbientVolume);
  device.SetVolume(SoundKind::Music, MasterVolume * MusicVolume);
}

// The names identify the values in existing saved games. A member can be renamed freely, but its
// string must stay as it is.
void SettingsModel::AddFields(Fields& fields) {
  fields.Add("_version", Version);
  fields.Add("_aiDifficulty", AIDifficulty);
  fields.Add("_zoomSpeedLevel", ZoomSpeedLevel);
  fields.Add("_scrollSpeedLevel", ScrollSpeedLevel);
  fields.Add("_masterVolume", MasterVolume);
  fields.Add("_musicVolume", MusicVolume);
  fields.Add("_effectVolume", EffectVolume);
  fields.Add("_alertVolume", AlertVolume);
  fields.Add("_interfaceVolume", InterfaceVolume);
  fields.Add("_ambientVolume", AmbientVolume);
  fields.Add("_language", Language);
  fields.Add("_showInGameHints", ShowInGameHints);
  fields.Add("_showToolTips", ShowToolTips);
  fields.Add("_altDroneSounds", AltDroneSounds);
  fields.Add("_showAds", ShowAds);
  fields.Add("_turboMode", TurboMode);
  fields.Add("_richMode", RichMode);
  fields.Add("_hecklesAllowed", HecklesAllowed);
  fields.Add("_cloudSaveDisabled", CloudSaveDisabled);
  fields.Add("_VSync", VSync);
  fields.Add("_fullScreen", FullScreen);
  fields.Add("_resolutionWidth", ResolutionWidth);
  fields.Add("_resolutionHeight", ResolutionHeight);
  fields.Add("_initialisedGraphics", InitialisedGraphics);
}

// Each load upgrades the settings by only one version. The settings of a new player also begin with the oldest version,
// so the easiest difficulty isn't replaced until they are loaded for the second time.
static void UpgradeByOneVersion(SettingsModel& settings) {
  using Versions = SettingsModel::ModelVersion;
  // The newest version matches no case, so the difficulty is replaced only once. A player who
  // selects the easiest one after that keeps it.
  switch (settings.Version) {
    case Versions::PreMusicVolume: settings.Version = Versions::WithMusicVolume; break;
    case Versions::WithMusicVolume:
      if (settings.AIDifficulty == Difficulty::Easy) settings.AIDifficulty = Difficulty::Normal;
      settings.Version = Versions::RemovedEasyDifficulty;
      break;
  }
}

// A level outside its range gets the default instead of the nearest limit: 12 becomes 7, not 9.
// Both limits themselves are valid. Volumes aren't checked here.
void SettingsModel::OnDeserializedMethod() {
  const auto resetUnlessWithin = [](int& level, int min, int max, int standard) {
    if (level < min || level > max) level = standard;
  };
  resetUnlessWithin(ZoomSpeedLevel, MIN_ZOOM_SPEED_LEVEL, MAX_ZOOM_SPEED_LEVEL, DEFAULT_ZOOM_SPEED_LEVEL);
  resetUnlessWithin(ScrollSpeedLevel, MIN_SCROLL_SPEED_LEVEL, MAX_SCROLL_SPEED_LEVEL, DEFAULT_SCROLL_SPEED_LEVEL);
  UpgradeByOneVersion(*this);
}

bool SettingsModel::operator==(const SettingsModel& other) const {
  // Ties references to the members, so that both sides are compared in the same order without
  // copying. A new setting counts as a difference only if it is added to this list.
  // AltDroneSounds, for example, isn't in it, so settings that differ only there are equal.
  const auto compared = [](const SettingsModel& s) {
    return std::tie(s.AIDifficulty, s.ScrollSpeedLevel, s.ZoomSpeedLevel, s.ShowInGameHints, s.MasterVolume,
                    s.MusicVolume, s.EffectVolume, s.AlertVolume, s.InterfaceVolume, s.AmbientVolume, s.ShowToolTips,
                    s.HecklesAllowed);
  };
  return compared(*this) == compared(other);
}

// Settings must exist by now, because the base class binds to the object itself. If the model got
// another settings object later, this manager would still change the old one.
SettingsManager::SettingsManager(DataProvider& dataProvider)
    : ISettingsManager(*dataProvider.GetGameModel().Settings), _dataProvider(dataProvider) {}

void SettingsManager::Save() {
  _dataProvider.SaveGame();
  // Comes last, so that listeners run after the attempt to save. An exception from SaveGame would
  // skip them.
  _settingsSaved.Raise();
}

}  // namespace warfleet::data
