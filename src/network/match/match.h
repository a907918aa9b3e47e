// A match: a battle between two players on separate devices.
#pragma once

#include "battle/battle.h"
#include "network/match/mirror.h"

namespace warfleet::network {

struct MatchEnd {
  enum class Cause {
    OpponentLeft,
    OpponentSilent,  // nothing has arrived for too long, or the host's battle was frozen for too long in total
    ConnectionLost,  // this device has lost its own connection
    Slept,           // this device was asleep, or it is the host and was paused for too long in total
    Misunderstood,   // the other device has sent invalid data, because it has another version or cheats
    Left,            // this player has left
  };
  Cause cause;
  std::string reason;  // for the log
};

// The host's device simulates the battle. The guest's device shows it, and sends the guest's orders. The host is on the
// left. A server simulates the battle for two guests, one on each side.
class Match final : public Component {
 public:
  enum class Role { Host, Guest, LeftGuest, Server };
  ~Match() override;

  // Creates this device's battle, which starts when both devices are ready. Both need the same rules, with two human
  // players. The match itself sets the setup's local side and commands, while the caller sets up the view as for any
  // battle. Only servers pass `leftGuestLink`.
  void Begin(std::unique_ptr<Link> link, Role role, battle::BattleSetup setup,
             std::unique_ptr<Link> leftGuestLink = nullptr);

  battle::Battle& GetBattle() const { return *_battle; }
  bool HasBegun() const { return _mirror && _mirror->IsGreeted(); }
  // Servers only: returns whether this side's player is ready. The battle begins when both are.
  bool IsPlayerReady(battle::Faction side) const { return _mirror->IsGreetedBy(side == battle::Faction::Reds ? 0 : 1); }
  const Event<>& Begun() const { return _begun; }
  // Raised once, whatever the cause. A sunk cruiser doesn't end the match: the battle reports it, and then both players
  // leave.
  const Event<MatchEnd>& Ended() const { return _ended; }
  // Raised with the number of each attempt to reconnect, from 1, and with 0 when the match goes on or ends. The battle
  // is paused in between.
  const Event<int>& Reconnecting() const { return _reconnecting; }
  // Raised when nothing has arrived for a moment although the connection seems to be intact. The match may end soon.
  const Event<>& OpponentSilent() const { return _opponentSilent; }
  // Servers only: raised with the side of a player who has left while the opponent is still there.
  const Event<battle::Faction>& GuestLeft() const { return _guestLeft; }
  float SecondsPlayed() const;  // real time since both devices were ready, without interruptions
  // Adds a NetworkBehaviour for further messages between the devices. Both devices must add the same ones in the same
  // order, right after Begin().
  template <class T, class... Args>
  T& Add(Args&&... args) {
    return GameObject().Get<NetworkObject>().Make<T>(std::forward<Args>(args)...);
  }
  void Leave() { End(MatchEnd::Cause::Left, "a device left the match"); }

  void ShowFrame(float deltaTime) override;
  void ShowLate(float deltaTime) override;
  void OnRemoved() override;

  const Stream& GetStream() const { return *_stream; }
  void Lie(const Lies& lies) { _stream->lies = &lies; }  // for tests: from now on, sends false values

 private:
  struct OtherDevice {
    std::unique_ptr<Link> link;
    double lastReceived;
    bool hasGone = false, isSilent = false;
  };
  bool IsServer() const { return _otherDevices.size() > 1; }
  bool MaySend() const { return !IsServer() || HasBegun(); }  // a server first waits for both guests
  bool IsReconnecting() const { return _reconnectAttempt > 0; }
  // Adds up how long this device's battle was paused or frozen.
  struct Pauses {
    void Add(double secondsPassed, double secondsPlayed);
    double CurrentInS() const;
    double TotalInS() const { return endedPausesInS + CurrentInS(); }
    double endedPausesInS = 0;
    double passedInS = 0, playedInS = 0;  // real time and game time of the current pause; 0: none
  };
  void Connect(std::unique_ptr<Link> link, std::unique_ptr<Link> leftGuestLink, bool isHost);
  void CreateBattle(const battle::BattleSetup& setup);
  void BeginBattleOnceReady();
  void Extrapolate();
  void CountTime(double secondsPassed);
  bool WasAsleep(double secondsPassed) const;
  void CheckPaceOfHost();
  bool IsDecided() const { return _battle->IsDecided(); }
  void UpdateReconnecting();
  int LatestReconnectAttempt() const;
  void RedirectOrdersToHost(battle::BattleSetup& setup);
  // `device` is an index in _otherDevices.
  void ReceiveFrom(size_t device);
  bool ApplyMessagesFrom(size_t device);
  double MeasureSilence(OtherDevice& other, bool hasReceived) const;
  void CheckSilence(size_t device, double silenceInS);
  void OnLinkEnded(size_t device, Link::State state, double silenceInS);
  bool HasPausedTooLong() const;
  void LoseDevice(size_t device, MatchEnd::Cause cause, const std::string& reason);
  void End(MatchEnd::Cause cause, const std::string& reason);

  std::vector<OtherDevice> _otherDevices;  // one, but a server has two guests
  std::unique_ptr<Stream> _stream;
  std::unique_ptr<battle::Battle> _battle;
  Mirror* _mirror = nullptr;
  double _begunAt = -1, _lastSent = 0;
  Pauses _pauses;
  // Real time since the battle began: while connected, and while reconnecting. The latter is slowly reduced again, so
  // that short interruptions of a bad connection don't add up.
  double _connectedInS = 0;
  double _reconnectingInS = 0;
  double _leastBehind = 0;    // the smallest lag so far of the host's battle behind this device's clock, in seconds
  int _reconnectAttempt = 0;  // the current attempt to reconnect; 0 while the devices are connected
  bool _hasEnded = false;
  Event<> _begun;
  Event<int> _reconnecting;
  Event<> _opponentSilent;
  Event<MatchEnd> _ended;
  Event<battle::Faction> _guestLeft;
};

}  // namespace warfleet::network
