// The player's settings, and the manager that saves them.
#pragma once

#include <string>

#include "data/content/game_kinds.h"
#include "engine/base/event.h"
#include "engine/base/maths.h"

namespace warfleet {

// Declarations are enough for these types, because the header only refers to them by reference.
class Fields;
struct Blank;

namespace data {

class DataProvider;

// Part of the saved game. Accepts any value: the settings screens enforce the limits.
struct SettingsModel {
  // Both limits are included. Narrowing a range also resets the saved levels that no longer fit
  // when they are next loaded.
  static constexpr int DEFAULT_ZOOM_SPEED_LEVEL = 7, MIN_ZOOM_SPEED_LEVEL = 2, MAX_ZOOM_SPEED_LEVEL = 9;
  static constexpr int DEFAULT_SCROLL_SPEED_LEVEL = 7, MIN_SCROLL_SPEED_LEVEL = 2, MAX_SCROLL_SPEED_LEVEL = 9;
  // Volumes are fractions. The music default is higher than the others, but is still multiplied by
  // the master volume: new players get music at 1 * 0.5 = 0.5 and effects at 0.5 * 0.5 = 0.25.
  static constexpr float DEFAULT_VOLUME = 0.5f, DEFAULT_VOLUME_MUSIC = 1, MIN_VOLUME = 0, MAX_VOLUME = 1;
  // These numbers are stored in saved games, so existing ones must keep their meaning. A further
  // version needs the next number and a case in UpgradeByOneVersion.
  struct ModelVersion {
    static constexpr int PreMusicVolume = 0, WithMusicVolume = 1, RemovedEasyDifficulty = 2;
  };

  SettingsModel();  // the settings of a new player
  // Leaves the members at the initial values below and, unlike the default constructor, doesn't
  // ask the device for its language.
  explicit SettingsModel(const Blank&) {}
  // Selects full screen, or a small window if the display is narrower than that window.
  void InitialiseGraphicsSettings();

  // Shows which upgrades have already been applied.
  int Version = ModelVersion::PreMusicVolume;
  // The upgrade replaces only the easiest difficulty, so this default passes through it unchanged.
  Difficulty AIDifficulty = Difficulty::Hard;
  int ZoomSpeedLevel = DEFAULT_ZOOM_SPEED_LEVEL;
  int ScrollSpeedLevel = DEFAULT_SCROLL_SPEED_LEVEL;
  float MasterVolume = DEFAULT_VOLUME;
  float MusicVolume = DEFAULT_VOLUME_MUSIC;
  float EffectVolume = DEFAULT_VOLUME;
  float AlertVolume = DEFAULT_VOLUME;
  float InterfaceVolume = DEFAULT_VOLUME;
  float AmbientVolume = DEFAULT_VOLUME;
  std::string Language;  // empty until the first start has stored the device's language
  bool ShowInGameHints = true;
  bool ShowToolTips = true;
  // The default constructor overwrites this, depending on the device's language.
  bool AltDroneSounds = false;
  bool ShowAds = false;
  bool TurboMode = false;
  bool RichMode = false;
  bool HecklesAllowed = true;
  bool CloudSaveDisabled = false;
  bool VSync = false;
  bool FullScreen = true;
  // Width and height stay 0 until InitialiseGraphicsSettings, SetResolution or a saved game
  // provides a size.
  int ResolutionWidth = 0;
  int ResolutionHeight = 0;
  // Saved too, so it remains known after a restart that the display settings have been chosen.
  bool InitialisedGraphics = false;

  Vector2 Resolution() const { return {static_cast<float>(ResolutionWidth), static_cast<float>(ResolutionHeight)}; }
  // Fractions are cut off, not rounded: 1279.9 becomes 1279.
  void SetResolution(Vector2 resolution) {
    ResolutionWidth = static_cast<int>(resolution.x);
    ResolutionHeight = static_cast<int>(resolution.y);
  }

  void SetVolumes() const;  // applies the volumes to the sound device

  // Independent of the C++ name and namespace, which can change without affecting this string.
  static constexpr std::string_view SavedName = "Warfleet.Data.Models.SettingsModel";
  // A new setting has to be added here as well, or it won't be listed among the saved fields.
  void AddFields(Fields& fields);
  // Must run after the fields have been read, and once per load, because each call can raise
  // Version by one.
  void OnDeserializedMethod();
  // Ignores language, display and special modes.
  bool operator==(const SettingsModel& other) const;
};

}  // namespace data

// Setters change the settings in memory. `Save` writes them and raises SettingsSaved.
class ISettingsManager {
 public:
  // Keeps a reference, so the settings must outlive the manager. Every setter writes straight into
  // that object.
  explicit ISettingsManager(data::SettingsModel& settings) : _settings(settings) {}
  virtual ~ISettingsManager() = default;

  virtual void Save() = 0;
  // Returns the live settings, not a snapshot. To detect changes later, copy them first and
  // compare the copy using operator==.
  const data::SettingsModel& Values() const { return _settings; }
  // Replaces every member, including Version, Language and the resolution. Start from a copy of
  // Values() and edit that; a newly constructed SettingsModel would reset whatever the screen
  // doesn't show.
  void SetValues(const data::SettingsModel& values) { _settings = values; }  // all at once, from a settings screen
  const Event<>& SettingsSaved() const { return _settingsSaved; }

  Difficulty AIDifficulty() const { return _settings.AIDifficulty; }
  void SetAIDifficulty(Difficulty difficulty) { _settings.AIDifficulty = difficulty; }
  int ZoomSpeedLevel() const { return _settings.ZoomSpeedLevel; }
  // A level beyond the limits is accepted and stays in use until the next load, which resets it to
  // the default.
  void SetZoomSpeedLevel(int level) { _settings.ZoomSpeedLevel = level; }
  int ScrollSpeedLevel() const { return _settings.ScrollSpeedLevel; }
  void SetScrollSpeedLevel(int level) { _settings.ScrollSpeedLevel = level; }
  float MasterVolume() const { return _settings.MasterVolume; }
  // Neither this nor the other volume setters reach the sound device. Call SetVolumes on Values()
  // afterwards to make the change audible.
  void SetMasterVolume(float volume) { _settings.MasterVolume = volume; }
  float MusicVolume() const { return _settings.MusicVolume; }
  void SetMusicVolume(float volume) { _settings.MusicVolume = volume; }
  float EffectVolume() const { return _settings.EffectVolume; }
  void SetEffectVolume(float volume) { _settings.EffectVolume = volume; }
  float AlertVolume() const { return _settings.AlertVolume; }
  void SetAlertVolume(float volume) { _settings.AlertVolume = volume; }
  float InterfaceVolume() const { return _settings.InterfaceVolume; }
  void SetInterfaceVolume(float volume) { _settings.InterfaceVolume = volume; }
  float AmbientVolume() const { return _settings.AmbientVolume; }
  void SetAmbientVolume(float volume) { _settings.AmbientVolume = volume; }
  bool ShowInGameHints() const { return _settings.ShowInGameHints; }
  void SetShowInGameHints(bool show) { _settings.ShowInGameHints = show; }
  bool ShowToolTips() const { return _settings.ShowToolTips; }
  void SetShowToolTips(bool show) { _settings.ShowToolTips = show; }
  bool AltDroneSounds() const { return _settings.AltDroneSounds; }
  void SetAltDroneSounds(bool use) { _settings.AltDroneSounds = use; }
  bool VSync() const { return _settings.VSync; }
  void SetVSync(bool on) { _settings.VSync = on; }
  bool FullScreen() const { return _settings.FullScreen; }
  void SetFullScreen(bool on) { _settings.FullScreen = on; }
  const std::string& Language() const { return _settings.Language; }
  // Takes the string by value and moves it, so a temporary isn't copied.
  void SetLanguage(std::string language) { _settings.Language = std::move(language); }
  Vector2 Resolution() const { return _settings.Resolution(); }
  void SetResolution(Vector2 resolution) { _settings.SetResolution(resolution); }
  bool ShowAds() const { return _settings.ShowAds; }
  void SetShowAds(bool show) { _settings.ShowAds = show; }
  bool TurboMode() const { return _settings.TurboMode; }
  void SetTurboMode(bool on) { _settings.TurboMode = on; }
  bool RichMode() const { return _settings.RichMode; }
  void SetRichMode(bool on) { _settings.RichMode = on; }
  bool HecklesAllowed() const { return _settings.HecklesAllowed; }
  void SetHecklesAllowed(bool allowed) { _settings.HecklesAllowed = allowed; }
  bool CloudSaveDisabled() const { return _settings.CloudSaveDisabled; }
  void SetCloudSaveDisabled(bool disabled) { _settings.CloudSaveDisabled = disabled; }

 protected:
  data::SettingsModel& _settings;
  // Protected, so that an implementation of Save can raise it.
  Event<> _settingsSaved;
};

namespace data {

// Adds the saving to the inherited getters and setters. It holds no settings of its own: changes
// that haven't been saved are already visible to everything that reads the same game model.
class SettingsManager final : public ISettingsManager {
 public:
  explicit SettingsManager(DataProvider& dataProvider);
  void Save() override;

 private:
  // Used again by each Save, so the provider must outlive this manager.
  DataProvider& _dataProvider;
};

}  // namespace data

}  // namespace warfleet
