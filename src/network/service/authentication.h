// Identifies the player on this device: profiles, the client's GUID and signing in before a match.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"
#include "network/meeting/message_channels.h"

namespace warfleet {
class IAuthentication;
}

namespace warfleet::network {

// Preferences for matches against other players.
struct ClientPrefs {
  static std::string GetGuid();  // created on first use
  static std::string GetAvailableProfiles();
  static void SetAvailableProfiles(std::string_view profiles);
  static float GetMasterVolume();
  static void SetMasterVolume(float volume);
  static float GetMusicVolume();
  static void SetMusicVolume(float volume);
};

// Profiles separate several players on one device. The command line selects one: "-AuthProfile Ann".
class ProfileManager {
 public:
  const std::string& Profile();
  void SetProfile(std::string profile);
  static std::string GetProfile();
  const Event<>& OnProfileChanged() const { return _profileChanged; }

  const std::vector<std::string>& AvailableProfiles();
  void CreateProfile(std::string profile);
  void DeleteProfile(std::string_view profile);

 private:
  void SaveProfiles() const;
  std::optional<std::string> _profile;
  std::optional<std::vector<std::string>> _availableProfiles;
  Event<> _profileChanged;
};

// Names the copies of the game on a developer's machine. Always empty, because "-AuthProfile" already tells them apart.
struct LocalProfileTool {
  static std::string LocalProfileSuffix() { return GetCloneName(); }
  static std::string GetCloneName() { return {}; }
};

// Signs the player in, and publishes failures on the service-error channel.
class AuthenticationServiceFacade : public TaskOwner {
 public:
  AuthenticationServiceFacade(IAuthentication& authentication,
                              std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> errors)
      : _authentication(authentication), _onlineServiceErrorMessagePublisher(std::move(errors)) {}

  Task<bool> EnsurePlayerIsAuthorized();  // false: the service refused; throws if it doesn't answer
  Task<> SwitchProfileAndReSignInAsync(std::string profile);
  Task<> InitializeAndSignInAsync();
  Subscription AddActionToSignedInEvent(std::function<void()> action);

 private:
  void Publish(const std::exception& failure);
  IAuthentication& _authentication;
  const std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> _onlineServiceErrorMessagePublisher;
};

enum class AuthState { NotAuthenticated, Authenticating, Authenticated, Error, Timedout };

// Signs in, and tries again while the service doesn't answer. A refusal is final.
class AuthenticationWrapper final : public TaskOwner {
 public:
  explicit AuthenticationWrapper(IAuthentication& authentication) : _authentication(authentication) {}
  AuthState AuthorizationState() const { return _state; }
  Task<AuthState> DoAuth(int tries = 5);
  void SignOut();

 private:
  Task<> SignInAnonymouslyAsync(int maxRetries);
  IAuthentication& _authentication;
  AuthState _state = AuthState::NotAuthenticated;
};

// The last known state of this device's internet connection.
struct InternetConnectivity {
  bool IsConnected = false;
};
using INetworkState = InternetConnectivity;

// None of the game's platforms supports signing in with Google, so requests are logged and otherwise ignored.
class GoogleAuthentication {
 public:
  void InitializePlayGamesLogin() {}
  void LoginGoogle() { OnGoogleLogin(false); }
  Completion<> SignInWithGoogleAsync(std::string_view idToken) { return Refuse(); }
  Completion<> SignInWithGooglePlayGamesAsync(std::string_view authCode) { return Refuse(); }
  Completion<> LinkWithGoogleAsync(std::string_view idToken) { return Refuse(); }

 private:
  static void OnGoogleLogin(bool success);
  static Completion<> Refuse();
};
using IGoogleAuthentication = GoogleAuthentication;

}  // namespace warfleet::network
