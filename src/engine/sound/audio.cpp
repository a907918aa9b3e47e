#include "engine/sound/audio.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <dlfcn.h>
#include <sndfile.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/base/log.h"
#include "engine/base/mutex.h"
#include "engine/files/files.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<AudioSource> registered;

namespace clips {

static std::string FileOf(std::string_view name) { return files::Content() + "/sounds/" + std::string(name) + ".ogg"; }

static std::string_view WithoutRoot(std::string_view name) {
  constexpr std::string_view root = "Assets/Resources_moved/Sounds/";
  if (name.starts_with(root)) name.remove_prefix(root.size());
  return name;
}

static std::map<std::string, AudioClip, std::less<>>& Known() {
  static std::map<std::string, AudioClip, std::less<>> clips;
  return clips;
}

const AudioClip* Find(std::string_view nameOrAddress) {
  const std::string_view name = WithoutRoot(nameOrAddress);
  if (const auto known = Known().find(name); known != Known().end()) return &known->second;

  AudioClip& clip = Known()[std::string(name)];
  clip.name = name;
  SF_INFO info{};
  SNDFILE* const file = sf_open(FileOf(name).c_str(), SFM_READ, &info);
  clip.isStandIn = !file;
  if (file) {
    clip.lengthInS = static_cast<float>(static_cast<double>(info.frames) / info.samplerate);
    sf_close(file);
  } else if (files::Exists(files::Content() + "/sounds")) {  // installed match servers have no sounds at all
    log::Warning("There is no sound \"" + clip.name + "\"; it stays silent.");
  }
  return &clip;
}

bool Exists(std::string_view nameOrAddress) {
  const std::string_view name = WithoutRoot(nameOrAddress);
  if (const auto known = Known().find(name); known != Known().end()) return !known->second.isStandIn;
  return files::Exists(FileOf(name));
}

void FindAll() {
  const std::filesystem::path root = files::Content() + "/sounds";
  std::error_code ignored;
  for (const auto& file : std::filesystem::recursive_directory_iterator(root, ignored)) {
    if (file.path().extension() == ".ogg")
      Find(file.path().lexically_relative(root).replace_extension().generic_string());
  }
}

}  // namespace clips

void AudioSource::AddFields(Fields& fields) {
  fields.Add("clip", clip).Main();
  fields.Add("volume", volume).Within(0, 1);
  fields.Add("kind", kind);
  fields.Add("spatialBlend", spatialBlend).Within(0, 1);
  fields.Add("looping", looping);
  fields.Add("playOnAwake", playOnAwake);
}

void AudioSource::OnSwitchedOn() {
  if (playOnAwake) Play();
}
void AudioSource::OnSwitchedOff() { Stop(); }

void AudioSource::Play() {
  Stop();
  if (!clip || clip->lengthInS <= 0 || !IsActiveAndEnabled()) return;
  _isPlaying = true;
  Wake();
  _remaining = clip->lengthInS;
  Begin();
}

void AudioSource::Begin() {
  _cardNumber = Audio::Device()._cardNumber;
  _voice = Audio::Device().Start(*clip, this, GameObject().WorldPosition(), volume * Audio::Device().Volume(kind));
}

void AudioSource::Stop() {
  if (!_isPlaying) return;
  _isPlaying = false;
  Audio::Device().Stop(std::exchange(_voice, 0));
}

// Counts down the remaining time, so that IsPlaying returns the same with and without a sound card.
void AudioSource::ShowLate(float) {
  if (!_isPlaying) return Sleep();

  // A loop or a long sound restarts on the sound card that replaces an unplugged one.
  constexpr float minRemainingInS = 5;
  const bool hasNewCard = _cardNumber != Audio::Device()._cardNumber;
  if (hasNewCard && (looping || _remaining > minRemainingInS)) Begin();

  if (looping || Audio::Device().IsPaused(kind)) return;

  _remaining -= GetScene().GetClock().UnscaledDeltaTime();
  if (_remaining <= 0) {
    _isPlaying = false;
    Audio::Device().Detach(std::exchange(_voice, 0));
  }
}

namespace {

// A clip in the form that the sound card plays. It is decoded on another thread, and starts once its samples are ready.
struct Sound {
  enum class State { Unknown, Decoding, Ready, Failed };
  State state = State::Unknown;
  ALuint buffer = 0;
  size_t bytes = 0;
  unsigned lastUsed = 0;
  int loops = 0;  // number of voices that are looping it, such as the engines of a flotilla
};

struct DecodedClip {
  const AudioClip* clip;
  std::vector<short> samples;
  int channels = 0;
  int rate = 0;
};

ALenum FormatFor(int channels) { return channels == 2 ? AL_FORMAT_STEREO16 : AL_FORMAT_MONO16; }

DecodedClip Decode(const AudioClip* clip, const std::string& path) {
  DecodedClip result{clip, {}};
  SF_INFO info{};
  const std::unique_ptr<SNDFILE, int (*)(SNDFILE*)> file(sf_open(path.c_str(), SFM_READ, &info), sf_close);
  if (!file) return result;
  sf_command(file.get(), SFC_SET_CLIPPING, nullptr, SF_TRUE);
  if (info.channels <= 2 && info.frames > 0) {
    result.samples.resize(static_cast<size_t>(info.frames) * info.channels);
    const sf_count_t framesRead = sf_readf_short(file.get(), result.samples.data(), info.frames);
    result.samples.resize(framesRead * info.channels);
    result.channels = info.channels;
    result.rate = info.samplerate;
  }
  return result;
}

// Decodes long music block by block while it plays. Decoding it all first would take 20 MB and delay all other sounds.
class Stream {
 public:
  static bool Suits(const AudioClip& clip) {
    constexpr float minLengthInS = 20;
    return clip.lengthInS > minLengthInS;
  }

  explicit Stream(const std::string& path) : _file(sf_open(path.c_str(), SFM_READ, &_info)) {
    if (!_file || _info.channels > 2 || _info.frames == 0) return;
    alGenBuffers(Blocks, _free.data());
    _numOfFree = Blocks;
    _samples.resize(static_cast<size_t>(_info.samplerate / BlocksPerSecond) * _info.channels);
  }
  Stream(const Stream&) = delete;
  ~Stream() {  // the source must have released all blocks before this
    alDeleteBuffers(_numOfFree, _free.data());
    if (_file) sf_close(_file);
  }

  bool IsGood() const { return !_samples.empty(); }
  bool HasEnded() const { return _hasEnded; }

  void Fill(ALuint source, bool isLooping, int maxBlocks) {
    ReclaimBlocks(source);
    for (int i = 0; i < maxBlocks && _numOfFree > 0 && !_hasEnded; ++i) {
      const size_t count = ReadBlock(isLooping);
      if (count == 0) return;
      --_numOfFree;
      const ALuint block = _free[_numOfFree];
      const ALsizei bytes = static_cast<ALsizei>(count * sizeof(short));
      alBufferData(block, FormatFor(_info.channels), _samples.data(), bytes, _info.samplerate);
      alSourceQueueBuffers(source, 1, &block);
    }
  }
  void ReclaimBlocks(ALuint source) {
    ALint played = 0;
    alGetSourcei(source, AL_BUFFERS_PROCESSED, &played);
    if (played > 0) alSourceUnqueueBuffers(source, played, &_free[_numOfFree]);
    _numOfFree += played;
  }

 private:
  // Returns the number of samples decoded. A loop restarts within the block, so that equally long pieces stay in sync.
  size_t ReadBlock(bool isLooping) {
    size_t count = 0;
    while (count < _samples.size() && !_hasEnded) {
      size_t added = ReadSamples(count);
      if (added == 0 && isLooping && Rewind()) added = ReadSamples(count);
      if (added == 0) _hasEnded = true;  // a damaged loop may yield nothing even from its start
      count += added;
    }
    return count;
  }
  // Fills the block from this sample to its end, or until the file ends. Returns the number of samples read.
  size_t ReadSamples(size_t from) {
    const size_t framesLeft = (_samples.size() - from) / _info.channels;
    return sf_readf_short(_file, &_samples[from], framesLeft) * _info.channels;
  }
  bool Rewind() { return sf_seek(_file, 0, SEEK_SET) == 0; }

  static constexpr int Blocks = 16, BlocksPerSecond = 8;
  SF_INFO _info{};
  SNDFILE* const _file;
  std::array<ALuint, Blocks> _free{};
  int _numOfFree = 0;
  std::vector<short> _samples;
  bool _hasEnded = false;
};

// A sound that is playing or about to play.
struct Voice {
  enum class State { Free, Waiting, Playing, Fading };
  State state = State::Free;
  ALuint source = 0;
  int number = 0;
  const AudioClip* clip = nullptr;
  AudioSource* owner = nullptr;  // null if the sound has no source
  SoundKind kind = SoundKind::Effect;
  Vector2 position;
  float volume = 1;
  float spatialBlend = 1;
  bool isLooping = false;
  float loudness = 0;
  float strength = 1;       // extra gain: varies between shots, grows when equal sounds merge
  bool isDecisive = false;  // a battle-deciding sound, such as the nuke or a sinking cruiser
  unsigned startedIn = 0;   // update number
  unsigned fadedAt = 0;
  std::unique_ptr<Stream> stream;  // only for long pieces

  bool IsOneShotEffect() const { return kind == SoundKind::Effect && !isLooping; }
};

// Returns an element of a sequence from -1 to 1 in which neighbours are far apart and all values equally frequent.
float QuasiRandom(int number, double step) { return static_cast<float>(2 * std::fmod(number * step, 1.0) - 1); }

// The steps of two unrelated sequences: if pitch and strength used the same one, all loud shots would be high.
constexpr double PitchStep = 0.6180339887, StrengthStep = 0.7548776662;

// Returns the pitch factor of an effect. It varies a little, so that equal shots don't all sound the same.
float PitchOf(int number) {
  constexpr float maxSemitones = 0.7f;
  return std::exp2(maxSemitones / 12 * QuasiRandom(number, PitchStep));
}

// Returns the strength of a shot. Each shot is softer than its recording by a different amount, for variety.
float StrengthOf(int number) {
  constexpr float maxDecibels = 2.5f;
  const float share = 0.5f * (1 - QuasiRandom(number, StrengthStep));  // 0 to 1
  return std::pow(10.0f, -maxDecibels / 20 * share);
}

}  // namespace

struct AudioState {
  static constexpr int MaxVoices = 160;
  static constexpr int MaxAudible = 144;  // the other voices are for sounds that are fading out
  static constexpr size_t MaxDecodedBytes = 32 << 20;
  static constexpr unsigned FadeUpdates = 4, MusicFadeUpdates = 18;

  ALCdevice* device = nullptr;
  ALCcontext* context = nullptr;
  std::vector<Voice> voices;
  std::unordered_map<const AudioClip*, Sound> sounds;
  int lastNumber = 0;
  unsigned currentUpdate = 0;
  float speechDucking = 0;    // 1 while there is a radio message or an interface sound with news
  float decisiveDucking = 0;  // 1 while a battle-deciding sound is at its loudest
  int effectsStarted = 0;
  float effectsASecond = 0;
  float battleDucking = 0;  // 1 in a large battle
  bool isRecorded = false;
  bool isLost = false;                              // the sound card was unplugged, or there never was one
  std::chrono::steady_clock::time_point nextCheck;  // when to look for another sound card
  std::optional<SoundKind> only;
  AudioTally tally;
  Vector2 listener;
  float viewHeight = 40;

  std::thread worker;
  Mutex mutex;
  std::vector<std::pair<const AudioClip*, std::string>> wanted GUARDED_BY(mutex);  // with the path of each file
  std::vector<DecodedClip> decoded GUARDED_BY(mutex);
  bool isWorking GUARDED_BY(mutex) = false;

  void RequestDecoding(const AudioClip& clip) {
    Sound& sound = sounds[&clip];
    sound.lastUsed = currentUpdate;
    if (sound.state != Sound::State::Unknown) return;
    if (Stream::Suits(clip)) {
      sound.state = Sound::State::Ready;
      return;
    }

    sound.state = Sound::State::Decoding;
    MutexLock lock(mutex);
    wanted.emplace_back(&clip, clips::FileOf(clip.name));
    const bool wasWorking = std::exchange(isWorking, true);
    lock.Unlock();  // the worker needs the mutex
    if (!wasWorking) StartWork();
  }

  void StartWork() {
    if (worker.joinable()) worker.join();  // the last thread has finished its work, but still has to be joined
    if (isRecorded) {
      Work();  // recordings must be reproducible, so nothing is decoded in parallel
    } else {
      worker = std::thread([this] { Work(); });
    }
  }

  // Decodes the wanted sounds in the order of the requests, until there are none left.
  void Work() {
    MutexLock lock(mutex);
    while (!wanted.empty()) {
      const auto [clip, path] = wanted.front();
      wanted.erase(wanted.begin());
      lock.Unlock();
      DecodedClip decodedClip = Decode(clip, path);
      lock.Lock();
      decoded.push_back(std::move(decodedClip));
    }
    isWorking = false;
  }

  void StopWork() {
    {
      const MutexLock lock(mutex);
      wanted.clear();  // so that the worker ends soon
    }
    if (worker.joinable()) worker.join();
    const MutexLock lock(mutex);  // the worker has ended, so only the compiler's check needs this
    decoded.clear();
  }

  void TakeDecoded() {
    MutexLock lock(mutex);
    const std::vector<DecodedClip> taken = std::exchange(decoded, {});
    lock.Unlock();
    for (const DecodedClip& decodedClip : taken) {
      Sound& sound = sounds[decodedClip.clip];
      if (decodedClip.samples.empty()) {
        sound.state = Sound::State::Failed;
        log::Warning("The sound \"" + decodedClip.clip->name + "\" cannot be read; it stays silent.");
        continue;
      }
      sound.bytes = decodedClip.samples.size() * sizeof(short);
      MakeRoomFor(sound.bytes);
      alGenBuffers(1, &sound.buffer);
      alBufferData(sound.buffer, FormatFor(decodedClip.channels), decodedClip.samples.data(),
                   static_cast<ALsizei>(sound.bytes), decodedClip.rate);
      sound.state = Sound::State::Ready;
      sound.lastUsed = currentUpdate;
    }
  }

  bool IsUsed(const AudioClip* clip) const {
    return std::any_of(voices.begin(), voices.end(),
                       [&](const Voice& voice) { return voice.state != Voice::State::Free && voice.clip == clip; });
  }

  static void Forget(Sound& sound) {
    alDeleteBuffers(1, &sound.buffer);
    sound = {};
  }

  // Frees the least recently used sounds until there is enough room.
  void MakeRoomFor(size_t bytes) {
    for (;;) {
      size_t total = bytes;
      Sound* oldest = nullptr;
      for (auto& [clip, sound] : sounds) {
        if (!sound.buffer) continue;
        total += sound.bytes;
        if (!IsUsed(clip) && (!oldest || sound.lastUsed < oldest->lastUsed)) oldest = &sound;
      }
      if (total <= MaxDecodedBytes || !oldest) return;
      Forget(*oldest);
    }
  }

  // Adds `MaxVoices` voices, or fewer if the sound card can't mix so many.
  void AddVoices() {
    for (int i = 0; i < MaxVoices; ++i) {
      Voice voice;
      alGenSources(1, &voice.source);
      if (alGetError() != AL_NO_ERROR) return;
      alSourcei(voice.source, AL_SOURCE_RELATIVE, AL_TRUE);
      voices.push_back(std::move(voice));
    }
  }

  Voice* Find(int number) {
    if (number == 0) return nullptr;
    const auto found = std::find_if(voices.begin(), voices.end(), [&](const Voice& voice) {
      return voice.number == number && voice.state != Voice::State::Free;
    });
    return found == voices.end() ? nullptr : &*found;
  }

  // Returns a voice that has just started the same sound nearby, or null if there is none.
  Voice* FindEqual(const AudioClip& clip, Vector2 position) {
    constexpr unsigned maxUpdatesApart = 2;
    constexpr float maxShareOfView = 0.25f;
    const float near = maxShareOfView * viewHeight;
    for (Voice& voice : voices) {
      if (voice.clip != &clip || voice.isLooping) continue;
      if (voice.state != Voice::State::Waiting && voice.state != Voice::State::Playing) continue;
      const bool isNew = currentUpdate - voice.startedIn <= maxUpdatesApart;
      const bool isNear = (voice.position - position).SquaredLength() < near * near;
      if (isNew && isNear) return &voice;
    }
    return nullptr;
  }

  // Merges an effect with an equal one that has just started nearby. Returns false if there is none. So a salvo becomes
  // a single, stronger sound: many copies of it would each take a voice, and add up to a sharp peak.
  bool Join(const AudioClip& clip, Vector2 position) {
    Voice* const equal = FindEqual(clip, position);
    if (!equal) return false;
    constexpr float strongest = 1.5f, addedPower = 0.5f;  // the power of a sound is the square of its strength
    equal->strength = std::min(std::sqrt(equal->strength * equal->strength + addedPower), strongest);
    ++tally.Joined;
    return true;
  }

  // The voices that a new sound might take.
  struct Choice {
    Voice *free = nullptr, *fading = nullptr;
    Voice* faintest = nullptr;  // of those that don't loop and are quieter than the new sound
    int heard = 0;
  };
  Choice ChoiceFor(float loudness) {
    Choice choice;
    for (Voice& voice : voices) {
      if (voice.state == Voice::State::Free) {
        choice.free = &voice;
      } else if (voice.state == Voice::State::Fading) {
        choice.fading = &voice;
      } else {
        ++choice.heard;
        const bool mayStop = !voice.isLooping && voice.loudness < loudness;
        if (mayStop && (!choice.faintest || voice.loudness < choice.faintest->loudness)) choice.faintest = &voice;
      }
    }
    return choice;
  }

  // Returns a free voice, or null if the maximum number of sounds is playing and none of them may be stopped.
  Voice* FindVoiceFor(float loudness) {
    const auto [free, fading, faintest, heard] = ChoiceFor(loudness);
    const bool isFull = heard >= std::min<int>(MaxAudible, static_cast<int>(voices.size()));
    if (isFull) {
      if (!faintest) return nullptr;
      ++tally.CutOff;
      FadeOut(*faintest);
    }
    if (free) return free;

    // Cut a fading sound short. If none is fading, every voice was audible, so the faintest one has just been stopped.
    Voice* const cutShort = fading ? fading : faintest;
    Release(*cutShort);
    return cutShort;
  }

  // Fades a voice out. If it were stopped at once, a sound would click, and music would break off in mid-phrase.
  void FadeOut(Voice& voice) {
    if (voice.state == Voice::State::Waiting) return Release(voice);
    voice.owner = nullptr;
    voice.state = Voice::State::Fading;
    const bool isMusic = voice.kind == SoundKind::Music;
    voice.fadedAt = currentUpdate + (isMusic ? MusicFadeUpdates : FadeUpdates);
    if (!isMusic) alSourcef(voice.source, AL_GAIN, 0);  // OpenAL fades quickly; Fade() takes longer over music
  }

  static void Release(Voice& voice) {
    alSourceStop(voice.source);
    if (voice.stream) voice.stream->ReclaimBlocks(voice.source);
    alSourcei(voice.source, AL_BUFFER, 0);
    voice.stream.reset();
    voice.state = Voice::State::Free;
    voice.owner = nullptr;
  }

  // The listener hovers above the centre of the view, and higher when the view is zoomed out.
  float LoudnessAt(Vector2 position) const {
    constexpr float loudWithin = 22;  // metres
    const Vector2 away = position - listener;
    const float distance = std::sqrt(away.SquaredLength() + viewHeight * viewHeight * 0.25f);
    return std::min(1.0f, loudWithin / std::max(distance, 1.0f));
  }

  // Returns whether a voice is a radio message, or an interface sound that announces news, such as a promotion.
  static bool IsMessage(const Voice& voice) {
    constexpr float maxClickLengthInS = 0.85f;  // length of a button's click; news takes longer
    const bool isNews = voice.kind == SoundKind::Interface && voice.clip->lengthInS > maxClickLengthInS;
    return isNews || voice.kind == SoundKind::Alert;
  }

  // Returns whether a battle-deciding sound is in its first seconds, when it drowns out all others.
  bool IsDecisiveAndLoud(const Voice& voice) const {
    constexpr unsigned decisiveUpdates = 240;
    return voice.isDecisive && voice.state != Voice::State::Free && currentUpdate - voice.startedIn < decisiveUpdates;
  }

  void UpdateSource(Voice& voice) {
    if (voice.owner) {
      voice.position = voice.owner->GameObject().WorldPosition();
      voice.volume = voice.owner->volume * Audio::Device().Volume(voice.owner->kind);
      voice.spatialBlend = voice.owner->spatialBlend;
      voice.isLooping = voice.owner->looping;
    }
    voice.loudness = voice.volume * Lerp(1, LoudnessAt(voice.position), voice.spatialBlend);

    const float side = SideOf(voice);
    const float ahead = std::sqrt(1 - side * side);  // at a distance of 1 from the listener, wherever the sound is
    alSource3f(voice.source, AL_POSITION, side, 0, -ahead);  // the listener looks along -z
    alSourcef(voice.source, AL_GAIN, GainOf(voice));
    alSourcei(voice.source, AL_LOOPING, voice.isLooping && !Stream::Suits(*voice.clip));  // streams loop by themselves
  }

  // Returns the panning from left to right, -0.5 to 0.5. At the edge of the view, a sound comes from a single
  // loudspeaker; beyond it, the panning hardly increases.
  float SideOf(const Voice& voice) const {
    const float side = (voice.position.x - listener.x) / std::max(2 * viewHeight, 1.0f);
    return Clamp(side, -0.5f, 0.5f) * voice.spatialBlend;
  }

  float GainOf(const Voice& voice) {
    if (only && voice.kind != *only) return 0;
    float gain = std::max(voice.loudness, 0.0f) * voice.strength;

    if (voice.isLooping) {
      // The engines of many equal ships should sound like a flotilla, not like a wall of noise. An exponent of -0.5
      // would keep their total power the same; this one lets it grow a little.
      constexpr float exponent = -0.375f;
      const int loops = std::max(sounds[voice.clip].loops, 1);
      gain *= std::pow(static_cast<float>(loops), exponent);
    }
    return gain * GainBesideSpeech(voice) * GainInBattle(voice);
  }

  // Returns the factor by which a sound's gain is reduced during speech or a battle-deciding sound.
  float GainBesideSpeech(const Voice& voice) const {
    if (voice.kind == SoundKind::Alert || voice.kind == SoundKind::Interface) return 1;
    constexpr float duckedGain = 0.4f;
    const float ducking = voice.isDecisive ? speechDucking : std::max(speechDucking, decisiveDucking);
    return Lerp(1, duckedGain, ducking);
  }

  // In a large battle, music as loud as the guns would tire the listener, and many shots must leave room for the next.
  float GainInBattle(const Voice& voice) const {
    constexpr float musicGain = 0.7f, effectGain = 0.8f;
    if (voice.kind == SoundKind::Music) return Lerp(1, musicGain, battleDucking);
    if (voice.kind == SoundKind::Effect && !voice.isDecisive) return Lerp(1, effectGain, battleDucking);
    return 1;
  }

  // Updates what depends on all voices together: how many loop the same sound, and how far some sounds duck the others.
  void UpdateMix() {
    for (auto& [clip, sound] : sounds) sound.loops = 0;
    bool isMessageHeard = false, isDecisiveHeard = false;
    for (const Voice& voice : voices) {
      if (voice.state == Voice::State::Free || voice.state == Voice::State::Fading) continue;
      if (voice.isLooping) ++sounds[voice.clip].loops;
      if (Audio::Device().IsPaused(voice.kind)) continue;  // paused sounds don't duck the pause menu's music
      isMessageHeard |= IsMessage(voice) && voice.loudness > 0;
      isDecisiveHeard |= IsDecisiveAndLoud(voice);
    }
    constexpr float releaseAfterSpeech = 0.04f, releaseAfterDecisive = 0.01f;  // per update
    UpdateDucking(speechDucking, isMessageHeard, releaseAfterSpeech);
    UpdateDucking(decisiveDucking, isDecisiveHeard, releaseAfterDecisive);
    UpdateBattleDucking();
  }

  // Moves the value towards 1 while there is a reason to duck other sounds, and back to 0 by `release` per update.
  static void UpdateDucking(float& ducking, bool hasReason, float release) {
    constexpr float attack = 0.15f;
    ducking = hasReason ? std::min(ducking + attack, 1.0f) : std::max(ducking - release, 0.0f);
  }

  void UpdateBattleDucking() {
    // A running mean: each update adds its own effects and forgets a sixtieth of the earlier ones.
    constexpr float updatesASecond = 60;
    effectsASecond += static_cast<float>(effectsStarted) - effectsASecond / updatesASecond;
    effectsStarted = 0;

    constexpr float few = 6, many = 14;                 // effects per second
    constexpr float release = 0.003f, attack = 0.006f;  // per update
    const float target = (effectsASecond - few) / (many - few);
    battleDucking += Clamp(target - battleDucking, -release, attack);
    battleDucking = Clamp(battleDucking, 0, 1);
  }

  // Returns whether a voice may begin. A loop waits until all loops that were started with it are decoded.
  bool MayBegin(const Voice& voice) {
    if (sounds[voice.clip].state != Sound::State::Ready) return false;
    if (!voice.isLooping) return true;
    return std::none_of(voices.begin(), voices.end(), [&](const Voice& other) {
      const bool startsTogether =
          other.state == Voice::State::Waiting && other.isLooping && other.startedIn == voice.startedIn;
      return startsTogether && sounds[other.clip].state == Sound::State::Decoding;
    });
  }

  // Gives a voice its samples. Returns false if they haven't been decoded yet or can't be read.
  bool Prepare(Voice& voice) {
    if (!MayBegin(voice)) return false;
    Sound& sound = sounds[voice.clip];
    if (!Stream::Suits(*voice.clip)) {
      alSourcei(voice.source, AL_BUFFER, static_cast<ALint>(sound.buffer));
      return true;
    }

    voice.stream = std::make_unique<Stream>(clips::FileOf(voice.clip->name));
    if (!voice.stream->IsGood()) {
      log::Warning("The sound \"" + voice.clip->name + "\" cannot be read; it stays silent.");
      sound.state = Sound::State::Failed;
      Release(voice);
      return false;
    }
    constexpr int blocksAtStart = 4;
    voice.stream->Fill(voice.source, voice.isLooping, blocksAtStart);
    return true;
  }

  // Sets the strength of an effect that is about to start.
  void SetStrength(Voice& voice) {
    constexpr float maxShotLengthInS = 5;  // only battle-deciding sounds are longer than this
    if (voice.clip->lengthInS <= maxShotLengthInS) {
      voice.strength = StrengthOf(voice.number);
      return;
    }
    // If other battle-deciding sounds are at their loudest, the new one is softer, so that they don't add up.
    constexpr float decisiveStrength = 1.35f;
    const auto others = std::ranges::count_if(voices, [&](const Voice& other) { return IsDecisiveAndLoud(other); });
    voice.strength = decisiveStrength / static_cast<float>(1 + others);
    voice.isDecisive = true;
  }

  // Updates a voice. Returns whether it must be started now.
  bool Update(Voice& voice) {
    if (voice.state == Voice::State::Free) return false;
    if (voice.state == Voice::State::Fading) {
      Fade(voice);
      return false;
    }

    UpdateSource(voice);
    if (voice.state == Voice::State::Playing) return RefillOrRelease(voice);
    if (sounds[voice.clip].state == Sound::State::Failed) {
      Release(voice);
      return false;
    }
    if (Audio::Device().IsPaused(voice.kind)) return false;
    return Prepare(voice);
  }

  // Refills a stream, and frees a voice that has ended. Returns whether it must be restarted, because its stream ran
  // empty while the game was frozen for a few seconds.
  static bool RefillOrRelease(Voice& voice) {
    constexpr int maxBlocksPerUpdate = 2;
    if (voice.stream) voice.stream->Fill(voice.source, voice.isLooping, maxBlocksPerUpdate);

    ALint state = AL_STOPPED;
    alGetSourcei(voice.source, AL_SOURCE_STATE, &state);
    if (state != AL_STOPPED) return false;
    const bool ranEmpty = voice.stream && !voice.stream->HasEnded();
    if (!ranEmpty) Release(voice);
    return ranEmpty;
  }

  // Gives a new sound a voice. Returns the voice's number, or 0 if there is none for it.
  int Begin(Voice sound) {
    constexpr float louderThanAll = 2;  // so that a loop always gets a voice: music may be silent until its cue
    Voice* const voice = FindVoiceFor(sound.isLooping ? louderThanAll : sound.loudness);
    if (!voice) {
      ++tally.WithoutVoice;
      return 0;
    }
    sound.source = voice->source;
    sound.number = ++lastNumber;
    *voice = std::move(sound);
    if (voice->IsOneShotEffect()) SetStrength(*voice);
    alSourcef(voice->source, AL_PITCH, voice->IsOneShotEffect() ? PitchOf(voice->number) : 1);
    RequestDecoding(*voice->clip);
    return voice->number;
  }

  void Fade(Voice& voice) const {
    if (currentUpdate >= voice.fadedAt) return Release(voice);
    if (voice.kind != SoundKind::Music) return;
    constexpr float quieter = 0.8f;
    float gain = 0;
    alGetSourcef(voice.source, AL_GAIN, &gain);
    alSourcef(voice.source, AL_GAIN, quieter * gain);
  }
};

Audio::Audio() : _state(std::make_unique<AudioState>()) {}

Audio& Audio::Device() {
  static Audio& audio = *new Audio;  // never destroyed: scenes that end with the program may still stop their sounds
  return audio;
}

// Without a sound card, the libraries print a page of errors to the console each time the game looks for one.
static void IgnoreError(const char*, int, const char*, int, const char*, ...) {}
static void SilenceLibraries() {
  ::setenv("ALSOFT_LOGLEVEL", "0", 0);
  static void* const library = ::dlopen("libasound.so.2", RTLD_LAZY);
  void* const setHandler = library ? ::dlsym(library, "snd_lib_error_set_handler") : nullptr;
  if (setHandler) reinterpret_cast<int (*)(decltype(&IgnoreError))>(setHandler)(IgnoreError);
}

void Audio::Open() { Open(false); }
void Audio::OpenForRecording() { Open(true); }

// Returns null if there is no sound card.
static ALCcontext* CreateContext(ALCdevice* device, bool isRecorded) {
  if (!device) return nullptr;
  const int rate = isRecorded ? Audio::RecordingRate : 48000;
  // Without the limiter, a large battle would clip.
  std::vector<ALCint> attributes{ALC_FREQUENCY, rate, ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, ALC_MAX_AUXILIARY_SENDS, 0};
  if (isRecorded) {
    attributes.insert(attributes.end(),
                      {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT});
  }
  attributes.push_back(0);  // ends the list
  return alcCreateContext(device, attributes.data());
}

void Audio::Open(bool isRecorded) {
  AudioState& state = *_state;
  if (state.device) return;
  SilenceLibraries();

  state.isRecorded = isRecorded;
  state.tally = {};
  state.device = isRecorded ? alcLoopbackOpenDeviceSOFT(nullptr) : alcOpenDevice(nullptr);
  state.context = CreateContext(state.device, isRecorded);
  if (!state.context || !alcMakeContextCurrent(state.context)) {
    if (!state.isLost) log::Message("There is no sound card; the game is silent.");  // once, not at every attempt
    state.isLost = true;
    Close();
    return;
  }

  constexpr float masterGain = 3.0f;  // makes up for the default volumes, which are low to leave room on the sliders
  alListenerf(AL_GAIN, masterGain);
  alDistanceModel(AL_NONE);
  state.AddVoices();
  ++_cardNumber;                                                // tells sources to restart on this card
  if (_cardNumber == 1) std::atexit([] { Device().Close(); });  // once, with the first card
}

// Switches to the next sound card when the current one is unplugged. While there is none, each call looks for one.
void Audio::ReconnectDevice() {
  AudioState& state = *_state;
  ALCint isConnected = ALC_TRUE;  // stays true without a device; `isLost` covers that case
  if (state.device && alcIsExtensionPresent(state.device, "ALC_EXT_disconnect"))
    alcGetIntegerv(state.device, ALC_CONNECTED, 1, &isConnected);
  if (isConnected == ALC_TRUE && !state.isLost) return;

  if (!state.isLost) log::Message("The sound card was disconnected.");
  state.isLost = true;
  Close();
  Open();
  if (!state.device) return;
  state.isLost = false;
  log::Message("Connected to a sound card.");
}

void Audio::Close() {
  AudioState& state = *_state;
  state.StopWork();
  for (Voice& voice : state.voices) {
    AudioState::Release(voice);
    alDeleteSources(1, &voice.source);
  }
  state.voices.clear();
  for (auto& [clip, sound] : state.sounds) {
    if (sound.buffer) alDeleteBuffers(1, &sound.buffer);
  }
  state.sounds.clear();

  state.only.reset();
  state.speechDucking = state.decisiveDucking = state.battleDucking = state.effectsASecond = 0;

  alcMakeContextCurrent(nullptr);
  if (state.context) alcDestroyContext(std::exchange(state.context, nullptr));
  if (state.device) alcCloseDevice(std::exchange(state.device, nullptr));
}

void Audio::Record(std::vector<float>& samples, int count) {
  const size_t before = samples.size();
  samples.resize(before + 2 * static_cast<size_t>(count));
  if (_state->isRecorded && _state->device) alcRenderSamplesSOFT(_state->device, samples.data() + before, count);
}

void Audio::HearOnly(SoundKind kind) { _state->only = kind; }
AudioTally& Audio::Tally() { return _state->tally; }

// Returns the number of the sound's voice, or 0 if it doesn't get one of its own.
int Audio::Start(const AudioClip& clip, AudioSource* source, Vector2 position, float volume) {
  if (dropsNewSounds) return 0;
  if (onStart) onStart(clip);
  AudioState& state = *_state;
  Voice sound{.state = Voice::State::Waiting,
              .clip = &clip,
              .owner = source,
              .kind = source ? source->kind : SoundKind::Effect,
              .position = position,
              .volume = volume,
              .isLooping = source && source->looping,
              .startedIn = state.currentUpdate};
  const bool hasDevice = !state.voices.empty();
  const bool isDropped = IsPaused(sound.kind) && !sound.isLooping;
  if (!hasDevice || isDropped) return 0;

  ++state.tally.Played;
  if (sound.IsOneShotEffect()) {
    ++state.effectsStarted;
    if (state.Join(clip, position)) return 0;
  }
  const float shareHeard = state.LoudnessAt(position);
  sound.loudness = volume * (source ? Lerp(1, shareHeard, source->spatialBlend) : shareHeard);
  return state.Begin(std::move(sound));
}

void Audio::Stop(int number) {
  if (Voice* const voice = _state->Find(number)) _state->FadeOut(*voice);
}

void Audio::Detach(int number) {
  if (Voice* const voice = _state->Find(number)) voice->owner = nullptr;
}

void Audio::PlayAt(const AudioClip& clip, Vector2 position, float volume) {
  if (clip.lengthInS > 0) Start(clip, nullptr, position, volume * Volume(SoundKind::Effect));
}

void Audio::Load(const AudioClip& clip) {
  if (_state->device) _state->RequestDecoding(clip);
}

void Audio::Release(const AudioClip& clip) {
  const auto found = _state->sounds.find(&clip);
  if (found != _state->sounds.end() && found->second.buffer && !_state->IsUsed(&clip))
    AudioState::Forget(found->second);
}

size_t Audio::BytesDecoded() const {
  size_t bytes = 0;
  for (const auto& [clip, sound] : _state->sounds) bytes += sound.bytes;
  return bytes;
}

void Audio::SetPaused(bool paused) {
  if (paused == _isPaused) return;
  _isPaused = paused;
  for (const Voice& voice : _state->voices) {
    if (voice.state != Voice::State::Playing || !IsInWorld(voice.kind)) continue;
    if (paused) {
      alSourcePause(voice.source);
    } else {
      alSourcePlay(voice.source);
    }
  }
}

void Audio::SetListener(Vector2 position, float viewHeight) {
  if (!position.IsFinite() || !std::isfinite(viewHeight)) return;
  _state->listener = position;
  _state->viewHeight = viewHeight;
}

// Looks for a new sound card now and then. The interval is in seconds, not in frames, so that a slow game also notices
// one soon.
void Audio::CheckDevice() {
  AudioState& state = *_state;
  const auto start = std::chrono::steady_clock::now();
  if (state.isRecorded || start < state.nextCheck) return;

  ReconnectDevice();
  const auto end = std::chrono::steady_clock::now();
  constexpr std::chrono::nanoseconds shortestPause = std::chrono::milliseconds(300);
  constexpr int pausePerCheck = 50;  // a check may block the game, so checks take at most 2 % of the time
  state.nextCheck = end + std::max<std::chrono::nanoseconds>(shortestPause, pausePerCheck * (end - start));
}

void Audio::Update() {
  CheckDevice();
  AudioState& state = *_state;
  if (state.voices.empty()) return;

  ++state.currentUpdate;
  state.TakeDecoded();
  state.UpdateMix();

  std::array<Voice*, AudioState::MaxVoices> starting;
  std::array<ALuint, AudioState::MaxVoices> sources;
  ALsizei count = 0;
  for (Voice& voice : state.voices) {
    const bool mustStart = state.Update(voice);
    if (!mustStart) continue;
    starting[count] = &voice;
    sources[count] = voice.source;
    ++count;
  }
  if (count == 0) return;

  alSourcePlayv(count, sources.data());  // all at the same sample
  for (ALsizei i = 0; i < count; ++i) starting[i]->state = Voice::State::Playing;
}

}  // namespace warfleet
