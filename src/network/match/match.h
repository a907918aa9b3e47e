// A match: a battle between two players, each on a device of his own.
#pragma once

#include "battle/battle.h"
#include "network/match/mirror.h"

namespace warfleet::network {

struct MatchEnd {
  enum class Cause {
    OpponentLeft,
    OpponentSilent,  // nothing has come from his device for too long, or his battle has stood still
    ConnectionLost,  // this device's own
    Slept,           // this device has; a host at once or in pieces
    Misunderstood,   // his device said what cannot be: another version, or worse
    Left,            // by this player
  };
  Cause cause;
  std::string reason;  // for the log
};

// The host's device plays the battle, the guest's shows it and orders for its side. The host is on the left. A server
// plays it for two guests, who then are on either side.
class Match final : public Component {
 public:
  enum class Role { Host, Guest, LeftGuest, Server };
  ~Match() override;

  // Makes the battle of this device. Both devices need the same rules, with two persons. What shows the battle is set
  // up as for any other; local side and commands are the match's to say. Nothing happens in it until both devices
  // stand. `leftGuests` is for servers only.
  void Begin(std::unique_ptr<Link> link, Role role, battle::BattleSetup setup,
             std::unique_ptr<Link> leftGuests = nullptr);

  battle::Battle& GetBattle() const { return *_battle; }
  bool HasBegun() const { return _mirror && _mirror->IsGreeted(); }
  // Of a server: whether this side's player stands. It begins when both do.
  bool HasCome(battle::Faction side) const { return _mirror->IsGreetedBy(side == battle::Faction::Reds ? 0 : 1); }
  const Event<>& Begun() const { return _begun; }
  // Once, whatever ended it. The battle's own end, a sunk cruiser, is told by the battle; then both devices leave.
  const Event<MatchEnd>& Ended() const { return _ended; }
  // The way between the devices is broken, and the battle stands still while it is looked for: the attempt, from 1; 0
  // when it goes on.
  const Event<int>& Searching() const { return _searching; }
  // Nothing has come from the other device for a moment, though nobody knows of a broken way: it may end soon.
  const Event<>& OpponentSilent() const { return _opponentSilent; }
  // Of a server: this side's player has gone, the other one is still there.
  const Event<battle::Faction>& GuestLeft() const { return _guestLeft; }
  float SecondsPlayed() const;  // since both devices stand, in real time
  // Something more that the two devices tell each other; both add the same, right after the beginning.
  template <class T, class... Args>
  T& Add(Args&&... args) {
    return GameObject().Get<NetworkObject>().Make<T>(std::forward<Args>(args)...);
  }
  void Leave() { End(MatchEnd::Cause::Left, "the player left"); }

  void ShowFrame(float deltaTime) override;
  void ShowLate(float deltaTime) override;
  void OnRemoved() override;

  const Stream& GetStream() const { return *_stream; }
  void Lie(const Lies& lies) { _stream->lies = &lies; }  // from now on

 private:
  struct Opposite {
    std::unique_ptr<Link> link;
    double lastReceived;
    bool hasGone = false, isSilent = false;
  };
  bool IsServer() const { return _opposites.size() > 1; }
  // When this device's battle stood still.
  struct Pauses {
    void Look(double secondsPassed, double secondsPlayed);
    double Present() const;
    double InAll() const { return earlier + Present(); }
    double earlier = 0;
    double passed = 0, played = 0;  // since it went on
  };
  bool WasAsleep();
  bool HasHostStoodStill();
  bool IsDecided() const;
  void Search(int attempt);
  void Receive(size_t number);
  void Lose(size_t number, MatchEnd::Cause cause, const std::string& reason);
  void End(MatchEnd::Cause cause, const std::string& reason);

  std::vector<Opposite> _opposites;  // the other device, or a server's guests
  std::unique_ptr<Stream> _stream;
  std::unique_ptr<battle::Battle> _battle;
  Mirror* _mirror = nullptr;
  double _begunAt = -1;
  double _lastSent = 0;
  Pauses _pauses;
  double _passed = 0;       // real seconds of the battle, with a way to the other device ...
  double _searched = 0;     // ... and without one, more than a bad line costs
  double _leastBehind = 0;  // that the host's battle was
  int _attempt = 0;
  bool _hasEnded = false;
  Event<> _begun;
  Event<int> _searching;
  Event<> _opponentSilent;
  Event<MatchEnd> _ended;
  Event<battle::Faction> _guestLeft;
};

}  // namespace warfleet::network
