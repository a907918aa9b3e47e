/*
 * Finds sound clips by name and declares which fields of a source can be set. Each name gets one
 * lasting record, even when its sound file is absent, so callers receive a usable pointer instead
 * of null.
 */
#include "engine/audio.h"

#include "engine/fields.h"
#include "engine/files.h"

namespace warfleet {

static const RegisterComponents<AudioSource> registered;

namespace clips {

const AudioClip* Find(std::string_view name) {
  constexpr std::string_view root = "Assets/Resources_moved/Sounds/";
  // Names with and without this folder share one record: "Assets/Resources_moved/Sounds/ui/click"
  // becomes "ui/click".
  if (name.starts_with(root)) name.remove_prefix(root.size());
  // Entries of a std::map don't move when others are added, so the returned pointers stay valid.
  // std::less<> allows a search without first building a string.
  static std::map<std::string, AudioClip, std::less<>> clips;
  if (const auto known = clips.find(name); known != clips.end()) return &known->second;
  AudioClip& clip = clips[std::string(name)];
  clip.name = name;
  // Checked only on the first request for a name; a file that appears later doesn't change the
  // record.
  clip.isStandIn = !Exists(name);
  return &clip;
}

bool Exists(std::string_view name) {
  constexpr std::string_view root = "Assets/Resources_moved/Sounds/";
  if (name.starts_with(root)) name.remove_prefix(root.size());
  return files::Exists(files::Content() + "/sounds/" + std::string(name) + ".ogg");
}

}  // namespace clips

void AudioSource::AddFields(Fields& fields) {
  fields.Add("clip", clip).Main();
  fields.Add("volume", volume).Within(0, 1);
  fields.Add("spatialBlend", spatialBlend).Within(0, 1);
  fields.Add("looping", looping);
  fields.Add("playOnAwake", playOnAwake);
}

AudioSource::~AudioSource() = default;
void AudioSource::OnSwitchedOn() {
  if (playOnAwake) Play();
}
void AudioSource::OnSwitchedOff() { Stop(); }
void AudioSource::ShowLate(float) {}
void AudioSource::Play() {}
void AudioSource::Stop() {}
// Negative means that no voice is in use.
bool AudioSource::IsPlaying() const { return _voice >= 0; }

Audio& Audio::Device() {
  static Audio audio;
  return audio;
}
void Audio::PlayAt(const AudioClip&, Vector2, float) {}
void Audio::PlayTogether(AudioSource& first, AudioSource& second) {
  first.Play();
  second.Play();
}
void Audio::SetPaused(bool) {}
bool Audio::IsPaused() const { return false; }
void Audio::SetListener(Vector2, float) {}
void Audio::Update() {}

}  // namespace warfleet
