/*
 * Holds the sign-in logic between the game and IAuthentication, along with locally stored
 * preferences and the list of profiles. There are two ways to sign in: the facade makes one
 * attempt and publishes a failure on the error channel, while the wrapper repeats its attempts and
 * reports the outcome as an AuthState. Both classes use IsRefusal to tell a service that said no
 * from one that stayed silent. The profile list is read from the preferences once, changed in
 * memory and written back as a whole.
 */
#include "network/service/authentication.h"

#include <fstream>
#include <sstream>

#include "core/services.h"
#include "engine/base/device.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/scenes.h"
#include "network/service/online_service.h"

namespace warfleet::network {

std::string ClientPrefs::GetGuid() {
  Preferences& preferences = Preferences::Current();
  std::string guid = preferences.Text("client_guid");
  if (guid.empty()) {
    // If the file can't be read, `guid` stays empty. An empty text counts as missing, so the next
    // call tries again.
    std::ifstream("/proc/sys/kernel/random/uuid") >> guid;
    preferences.Set("client_guid", guid);
  }
  return guid;
}

std::string ClientPrefs::GetAvailableProfiles() { return Preferences::Current().Text("AvailableProfiles"); }
void ClientPrefs::SetAvailableProfiles(std::string_view profiles) {
  Preferences::Current().Set("AvailableProfiles", profiles);
}
float ClientPrefs::GetMasterVolume() { return Preferences::Current().Float("MasterVolume", 0.5f); }
void ClientPrefs::SetMasterVolume(float volume) { Preferences::Current().Set("MasterVolume", volume); }
float ClientPrefs::GetMusicVolume() { return Preferences::Current().Float("MusicVolume", 0.8f); }
void ClientPrefs::SetMusicVolume(float volume) { Preferences::Current().Set("MusicVolume", volume); }

// The command line counts only if SetProfile hasn't been called before. An empty name is a valid
// result and isn't looked up again.
const std::string& ProfileManager::Profile() {
  if (!_profile) _profile = GetProfile();
  return *_profile;
}

void ProfileManager::SetProfile(std::string profile) {
  _profile = std::move(profile);
  _profileChanged.Raise();
}

std::string ProfileManager::GetProfile() { return Device::Argument("-AuthProfile").value_or(""); }

const std::vector<std::string>& ProfileManager::AvailableProfiles() {
  if (!_availableProfiles) {
    _availableProfiles.emplace();
    std::istringstream stored(ClientPrefs::GetAvailableProfiles());
    for (std::string profile; std::getline(stored, profile, ',');) {
      if (!profile.empty()) _availableProfiles->push_back(profile);
    }
  }
  return *_availableProfiles;
}

void ProfileManager::CreateProfile(std::string profile) {
  // Loads the stored list first, because the optional may still be empty and saving must not lose
  // the earlier profiles.
  AvailableProfiles();
  _availableProfiles->push_back(std::move(profile));
  SaveProfiles();
}

void ProfileManager::DeleteProfile(std::string_view profile) {
  AvailableProfiles();
  const auto found = std::find(_availableProfiles->begin(), _availableProfiles->end(), profile);
  if (found != _availableProfiles->end()) _availableProfiles->erase(found);
  SaveProfiles();
}

void ProfileManager::SaveProfiles() const {
  std::string stored;
  // Each name ends with a comma, so "Ann" and "Bob" are stored as "Ann,Bob,". AvailableProfiles
  // splits at the commas, so a name must not contain one.
  for (const std::string& profile : *_availableProfiles) stored += profile + ",";
  ClientPrefs::SetAvailableProfiles(stored);
}

Subscription AuthenticationServiceFacade::AddActionToSignedInEvent(std::function<void()> action) {
  return _authentication.SignedIn().Subscribe(std::move(action));
}

// Call this only inside a catch block, because std::current_exception returns null elsewhere.
void AuthenticationServiceFacade::Publish(const std::exception& failure) {
  _onlineServiceErrorMessagePublisher->Publish(
      {"Authentication Error", failure.what(), Service::Authentication, std::current_exception()});
}

// Returns whether the service refused, as opposed to not answering.
static bool IsRefusal(const std::exception& failure) {
  // Exceptions of other types aren't refusals, so the wrapper tries again after them and
  // EnsurePlayerIsAuthorized passes them on.
  const auto* const error = dynamic_cast<const ServiceError*>(&failure);
  return error && error->kind != ServiceError::Kind::Unreachable && error->kind != ServiceError::Kind::TimedOut;
}

Task<bool> AuthenticationServiceFacade::EnsurePlayerIsAuthorized() {
  if (_authentication.IsSignedIn()) co_return true;
  try {
    co_await _authentication.SignInAnonymously();
  } catch (const std::exception& failure) {
    log::Message(std::string("Reason ---> ") + failure.what());
    Publish(failure);
    if (!IsRefusal(failure)) throw;
    co_return false;
  }
  co_return true;
}

Task<> AuthenticationServiceFacade::SwitchProfileAndReSignInAsync(std::string profile) {
  // Signs out before switching. The online service's SwitchProfile clears the player ID without
  // raising SignedOut, and a later SignOut would find nobody signed in and stay silent too.
  if (_authentication.IsSignedIn()) _authentication.SignOut();
  _authentication.SwitchProfile(profile);
  co_await InitializeAndSignInAsync();
}

Task<> AuthenticationServiceFacade::InitializeAndSignInAsync() {
  if (_authentication.IsSignedIn()) co_return;
  try {
    co_await _authentication.SignInAnonymously();
  } catch (const std::exception& failure) {
    Publish(failure);
    throw;
  }
}

Task<AuthState> AuthenticationWrapper::DoAuth(int tries) {
  // The remembered state isn't enough: the service may have dropped the player since, and then the
  // sign-in has to run again.
  if (_state == AuthState::Authenticated && _authentication.IsSignedIn()) co_return _state;
  if (_state == AuthState::Authenticating) {
    log::Warning("Cant Authenticate if we are authenticating or authenticated");
    while (_state == AuthState::Authenticating) co_await Scenes::Current().NextFrame();  // waits for the first call
    co_return _state;
  }
  co_await SignInAnonymouslyAsync(tries);
  log::Message("Auth attempts Finished : " + NameOf(_state));
  co_return _state;
}

Task<> AuthenticationWrapper::SignInAnonymouslyAsync(int maxRetries) {
  _state = AuthState::Authenticating;
  int tries = 0;
  // With 5 tries and no answer, this makes five attempts with a pause after each. A refusal ends
  // the loop at once, and with 0 tries nothing is sent; both end as Timedout.
  while (tries < maxRetries) {
    ++tries;
    try {
      if (!_authentication.IsSignedIn()) co_await _authentication.SignInAnonymously();
      _state = AuthState::Authenticated;
      co_return;
    } catch (const std::exception& failure) {
      log::Message(std::string("Cannot sign in: ") + failure.what());
      if (IsRefusal(failure)) break;
    }
    co_await Pause(*this, 1);  // also after the last try, because the search soon calls this again
  }
  log::Warning("Player was not signed in successfully after " + std::to_string(tries) + " attempts");
  _state = AuthState::Timedout;  // also after a refusal: callers only need to know that it has failed
}

void AuthenticationWrapper::SignOut() {
  _authentication.SignOut();
  _state = AuthState::NotAuthenticated;
}

void GoogleAuthentication::OnGoogleLogin(bool success) {
  if (!success) log::Message("Unsuccessful login");
}

// Returns a completion that is already done, so a task that waits for it continues normally
// instead of waiting forever.
Completion<> GoogleAuthentication::Refuse() {
  log::Error("Google accounts are not supported on this device.");
  Completion<> done;
  done.Set();
  return done;
}

}  // namespace warfleet::network
