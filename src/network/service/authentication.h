// Who plays on this device: the profile, the client's own number, and signing in before a match.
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

// What the preferences remember of networked play.
struct ClientPrefs {
  static std::string GetGuid();  // made at the first time
  static std::string GetAvailableProfiles();
  static void SetAvailableProfiles(std::string_view profiles);
  static float GetMasterVolume();
  static void SetMasterVolume(float volume);
  static float GetMusicVolume();
  static void SetMusicVolume(float volume);
};

// A profile tells several players on one device apart. It comes from the command line: "-AuthProfile Ann".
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

// Tells copies of a developer's game on one device apart. This one is never copied: "-AuthProfile" does it.
struct LocalProfileTool {
  static std::string LocalProfileSuffix() { return GetCloneName(); }
  static std::string GetCloneName() { return {}; }
};

// Signs the player in, and says on the service-error channel when that fails.
class AuthenticationServiceFacade : public TaskOwner {
 public:
  AuthenticationServiceFacade(IAuthentication& authentication,
                              std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> errors)
      : _authentication(authentication), _onlineServiceErrorMessagePublisher(std::move(errors)) {}

  Task<bool> EnsurePlayerIsAuthorized();  // false: refused, and published
  Task<> SwitchProfileAndReSignInAsync(std::string profile);
  Task<> InitializeAndSignInAsync();
  Subscription AddActionToSignedInEvent(std::function<void()> action);

 private:
  void Publish(const std::exception& failure);
  IAuthentication& _authentication;
  const std::shared_ptr<IPublisher<OnlineServiceErrorMessage>> _onlineServiceErrorMessagePublisher;
};

enum class AuthState { NotAuthenticated, Authenticating, Authenticated, Error, Timedout };
inline const char* NamesOf(AuthState) { return "NotAuthenticated Authenticating Authenticated Error Timedout"; }

// Signs in with patience: a service that does not answer is asked again, one that refuses is not.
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

// What was last found out about this device's way to the net.
struct InternetConnectivity {
  bool IsConnected = false;
};
using INetworkState = InternetConnectivity;

// Google's sign-in exists on no device that this game is built for: each request is refused, which the log tells and
// nothing else suffers from.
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
