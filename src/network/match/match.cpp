#include "network/match/match.h"

#include <fmt/format.h>

#include "battle/buildables/units/unit_factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/pool_filler.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "network/meeting/connection_status.h"

namespace warfleet::network {

using battle::Faction;

static const RegisterComponents<Match> registered;

namespace {

// Checks a guest's orders and responds to them immediately, but leaves it to the host to carry them out.
class GuestCommands final : public battle::PlayerCommands {
 public:
  GuestCommands(battle::ICruiser& cruiser, battle::IUserChosenTargetHelper& userChosenTargetHelper,
                std::function<void(const battle::Order&)> send)
      : PlayerCommands(cruiser, userChosenTargetHelper), _send(std::move(send)) {}

 protected:
  void CarryOut(const battle::Order& order, const std::function<void()>& act) override {
    using Kind = battle::Order::Kind;
    _send(order);
    if (order.kind == Kind::ChooseTarget) act();  // marks the target on this device at once
    if (order.kind == Kind::Construct) ShowOutline(*order.slot, *order.prefab);
    if (order.kind == Kind::StartUnit) ShowChosenUnit(*order.target, *order.prefab);
  }

 private:
  // Shows the choice at once, so that a second press already refers to this unit.
  static void ShowChosenUnit(battle::ITarget& factory, const SceneObject& prefab) {
    const auto& unit = prefab.Get<battle::IBuildableWrapper<battle::IUnit>>();
    dynamic_cast<battle::IFactory&>(factory).ApplyChosenUnit(&unit);
  }

  void ShowOutline(battle::ISlot& slot, const SceneObject& prefab) {
    if (IsLastFreeSlot(slot)) dynamic_cast<battle::Cruiser&>(_cruiser).UiManager().HideCurrentlyShownMenu();
    slot.ShowOutline(prefab.Get<battle::IBuildableWrapper<battle::IBuilding>>());
    slot.SetPlacementFeedbackActive(true);
  }

  // Returns whether this is the last highlighted slot that is still free. If so, the menu closes without waiting for
  // the host's answer, because by then the player may have opened another menu.
  bool IsLastFreeSlot(const battle::ISlot& slot) const {
    const std::vector<battle::ISlot*> free = _cruiser.SlotAccessor().GetFreeSlots(slot.Type());
    return _cruiser.SlotHighlighter().AreHighlighted(slot.Type()) &&
           std::ranges::all_of(free, [&](const auto* other) { return other == &slot || other->HasOutline(); });
  }
  const std::function<void(const battle::Order&)> _send;
};

}  // namespace

// A player who is silent for LongestSilenceInS counts as having left. So does a host whose battle was frozen for
// MaxTotalPauseInS in total, because a losing host could otherwise keep the opponent waiting forever.
constexpr double LongestSilenceInS = 10, MaxTotalPauseInS = 60;
constexpr const char* StoodStill = "the battle has stood still for a minute in all";  // the host recognises this text
constexpr double MinPace = 0.95;  // fraction of the time in which a host's battle must run, even on a bad connection

Match::~Match() = default;

void Match::Begin(std::unique_ptr<Link> link, Role role, battle::BattleSetup setup,
                  std::unique_ptr<Link> leftGuestLink) {
  const bool isHost = role == Role::Host || role == Role::Server;
  Connect(std::move(link), std::move(leftGuestLink), isHost);
  if (isHost) {
    GetScene().GetClock().SetTimeScale(0);  // until all players are ready
  } else {
    GetScene().SetSimulates(false);
    RedirectOrdersToHost(setup);
  }

  setup.localSide = role == Role::Guest ? Faction::Reds : Faction::Blues;  // servers have no local player
  CreateBattle(setup);
}

void Match::CreateBattle(const battle::BattleSetup& setup) {
  _battle = std::make_unique<battle::Battle>(GetScene(), setup);
  _mirror = &_stream->Register(GameObject()).Make<Mirror>(*_battle);
  if (MaySend()) _mirror->SendGreeting();
  GameObject().Add<battle::PoolFiller>().Begin(_battle->Factories());
}

// `leftGuestLink` is null except on a server, where `link` leads to the guest on the right.
void Match::Connect(std::unique_ptr<Link> link, std::unique_ptr<Link> leftGuestLink, bool isHost) {
  const double now = GetScene().GetClock().UnscaledTime();
  _stream = std::make_unique<Stream>(*link, isHost);
  _otherDevices.push_back({std::move(link), now});
  if (!leftGuestLink) return;
  _stream->AddGuest(*leftGuestLink);
  _otherDevices.push_back({std::move(leftGuestLink), now});
}

void Match::RedirectOrdersToHost(battle::BattleSetup& setup) {
  const auto send = [this](const battle::Order& order) {
    if (!_hasEnded) _mirror->SendOrder(order);
  };
  setup.makeCommands = [this, send](battle::ICruiser& mine,
                                    battle::IUserChosenTargetHelper& helper) -> battle::IPlayerCommands& {
    return GetScene().Make<GuestCommands>(mine, helper, send);
  };
}

void Match::ShowFrame(float) {
  if (!_stream || _hasEnded) return;
  const Clock& clock = GetScene().GetClock();
  const double secondsPassed = clock.UnscaledDeltaTime() + clock.MissedTime();
  CountTime(secondsPassed);
  if (HasBegun() && WasAsleep(secondsPassed)) return End(MatchEnd::Cause::Slept, "a device was asleep");

  for (size_t i = 0; i < _otherDevices.size(); ++i) ReceiveFrom(i);
  if (_hasEnded) return;

  BeginBattleOnceReady();
  UpdateReconnecting();
  if (!_stream->IsHost()) Extrapolate();
}

// Moves the guest's copy of the battle on between two messages.
void Match::Extrapolate() {
  if (IsReconnecting()) return;
  try {
    _stream->Advance(GetScene().GetClock().UnscaledDeltaTime());
  } catch (const std::exception& exception) {  // some invalid values only fail once they are extrapolated
    LoseDevice(0, MatchEnd::Cause::Misunderstood, exception.what());
  }
}

void Match::BeginBattleOnceReady() {
  const bool isBattleRunning = _begunAt >= 0;
  if (isBattleRunning || !HasBegun()) return;
  if (IsServer()) _mirror->SendGreeting();  // only now, so that neither guest begins before the other one is ready
  GetScene().GetClock().SetTimeScale(1);
  _begunAt = GetScene().GetClock().UnscaledTime();
  _begun.Raise();
}

// Returns the number of the current attempt to reconnect, or 0 if all devices are connected or the battle is decided.
int Match::LatestReconnectAttempt() const {
  if (!HasBegun() || IsDecided()) return 0;
  int latest = 0;
  for (const OtherDevice& other : _otherDevices) latest = std::max(latest, other.link->Attempt());
  return latest;
}

// Pauses the battle while the devices try to reconnect.
void Match::UpdateReconnecting() {
  if (IsReconnecting()) _begunAt += GetScene().GetClock().UnscaledDeltaTime();  // excluded from SecondsPlayed()
  const int attempt = LatestReconnectAttempt();
  if (attempt == _reconnectAttempt) return;

  if (attempt == 0) {
    log::Message("The opponent is connected again.");
  } else {
    log::Message(
        fmt::format("Lost the connection to the opponent. Reconnecting, attempt {}/{}", attempt, Link::MaxAttempts));
  }
  _reconnectAttempt = attempt;
  GetScene().GetClock().SetTimeScale(attempt == 0 ? 1 : 0);
  _reconnecting.Raise(attempt);
}

float Match::SecondsPlayed() const {
  return _begunAt < 0 ? 0 : static_cast<float>(GetScene().GetClock().UnscaledTime() - _begunAt);
}

// Adds a frame to the current pause. The pause only ends once the battle has run fast enough on average since the pause
// began, so a few running frames don't split it in two.
void Match::Pauses::Add(double secondsPassed, double secondsPlayed) {
  constexpr double slowestPace = 0.25;  // even slow devices run the battle faster
  passedInS += secondsPassed;
  playedInS += secondsPlayed;
  const bool isPaused = playedInS < slowestPace * passedInS;
  if (isPaused) return;

  endedPausesInS += CurrentInS();  // adds 0 if the battle was already running
  passedInS = playedInS = 0;
}

// Returns 0 if the battle isn't paused, or not long enough to count.
double Match::Pauses::CurrentInS() const {
  constexpr double shortestPauseInS = 2;
  const double lostInS = passedInS - playedInS;
  return lostInS > shortestPauseInS ? lostInS : 0;
}

void Match::CountTime(double secondsPassed) {
  if (!HasBegun() || IsDecided()) return;
  if (IsReconnecting()) {
    _reconnectingInS += secondsPassed;
  } else {
    _connectedInS += secondsPassed;
    _pauses.Add(secondsPassed, GetScene().GetClock().DeltaTime());
  }
  constexpr double forgivenShare = 1 - MinPace;  // fraction of the time that a bad connection may cost
  _reconnectingInS = std::max(0.0, _reconnectingInS - forgivenShare * secondsPassed);
}

// Returns whether this device was asleep. On a host, shorter pauses add up as well, because the guest has to wait
// during them. Nobody waits for a guest.
bool Match::WasAsleep(double secondsPassed) const {
  return secondsPassed > LongestSilenceInS || (_stream->IsHost() && _pauses.TotalInS() > MaxTotalPauseInS);
}

// Ends the match if the host's battle has fallen too far behind this device's clock. A host also counts its own pauses,
// but a dishonest player can change the device's clock or keep cutting the connection. Late messages do no harm,
// because the battle continues in the meantime.
void Match::CheckPaceOfHost() {
  const double behind = MinPace * _connectedInS - _mirror->Time();
  _leastBehind = std::min(_leastBehind, behind);       // so that a host can't get ahead first, and pause later
  const bool hasCaughtUp = _pauses.CurrentInS() == 0;  // after a pause, this device must first read what it has missed
  const bool hasStoodStill = hasCaughtUp && behind - _leastBehind > MaxTotalPauseInS;
  if (hasStoodStill) LoseDevice(0, MatchEnd::Cause::OpponentSilent, StoodStill);
}

// Returns whether any messages have arrived. Drops a device that sends an invalid one.
bool Match::ApplyMessagesFrom(size_t device) {
  try {
    const bool hasReceived = _stream->Receive(device);
    // A device that never sends its greeting could keep the others waiting forever.
    if (hasReceived && !_mirror->IsGreetedBy(device)) throw Malformed("data before the greeting");
    return hasReceived;
  } catch (const std::exception& exception) {
    LoseDevice(device, MatchEnd::Cause::Misunderstood, exception.what());
    return false;
  }
}

// Returns how long nothing has arrived from a device. Time without a connection doesn't count.
double Match::MeasureSilence(OtherDevice& other, bool hasReceived) const {
  const double now = GetScene().GetClock().UnscaledTime();
  const bool isReconnecting = other.link->Attempt() > 0;
  if (hasReceived || isReconnecting) {
    other.lastReceived = now;
    other.isSilent = false;
  }
  return now - other.lastReceived;
}

void Match::ReceiveFrom(size_t device) {
  OtherDevice& other = _otherDevices[device];
  if (_hasEnded || other.hasGone) return;

  const Link::State state = other.link->GetState();  // read first, so that nothing sent before the end is lost
  const bool hasReceived = ApplyMessagesFrom(device);
  if (hasReceived && !_stream->IsHost()) CheckPaceOfHost();
  if (other.hasGone) return;  // ApplyMessagesFrom() has dropped the device

  const double silenceInS = MeasureSilence(other, hasReceived);
  if (state == Link::State::Open) {
    CheckSilence(device, silenceInS);
  } else {
    OnLinkEnded(device, state, silenceInS);
  }
}

// Devices send many times a second, so when a player leaves or closes the game, the last message has only just arrived.
// If it is older than this, the connection must have failed first.
constexpr double SuspiciousSilenceInS = 2;

void Match::CheckSilence(size_t device, double silenceInS) {
  constexpr double longestLoadingInS = 30;
  const double limitInS = HasBegun() ? LongestSilenceInS : longestLoadingInS;
  if (silenceInS > limitInS) return LoseDevice(device, MatchEnd::Cause::OpponentSilent, "a device has stopped sending");

  OtherDevice& other = _otherDevices[device];
  if (silenceInS <= SuspiciousSilenceInS || other.isSilent) return;
  other.isSilent = true;
  if (HasBegun() && !IsDecided()) _opponentSilent.Raise();
}

void Match::OnLinkEnded(size_t device, Link::State state, double silenceInS) {
  using Cause = MatchEnd::Cause;
  const std::string& reason = _otherDevices[device].link->Reason();
  if (state == Link::State::Lost) return LoseDevice(device, Cause::ConnectionLost, reason);
  if (state == Link::State::Closed) return LoseDevice(device, Cause::Left, reason);

  // The other device has disappeared or closed the link. Guests do that if the host's battle stands still too long.
  if (reason == StoodStill && HasPausedTooLong()) return End(Cause::Slept, StoodStill);
  const bool wasSilent = HasBegun() && silenceInS > SuspiciousSilenceInS;
  LoseDevice(device, wasSilent ? Cause::OpponentSilent : Cause::OpponentLeft, reason);
}

// Returns whether this device's own count confirms long pauses, including those for reconnecting. The opponent may
// claim them falsely, to avoid a defeat.
bool Match::HasPausedTooLong() const {
  constexpr double leastCredibleInS = 0.75 * MaxTotalPauseInS;
  return _pauses.TotalInS() + _reconnectingInS > leastCredibleInS;
}

// Ends the match, unless this is a server and the other guest can go on.
void Match::LoseDevice(size_t device, MatchEnd::Cause cause, const std::string& reason) {
  _otherDevices[device].hasGone = true;
  if (!HasBegun()) {
    // On a server, the other guest's game gets this reason, so that it blames the opponent instead of the server.
    const std::string opponentLeft = NameOf(ConnectStatus::UserRequestedDisconnect);
    return End(cause, IsServer() ? opponentLeft : reason);
  }

  const bool isAnybodyThere = std::ranges::any_of(_otherDevices, [](const auto& other) { return !other.hasGone; });
  if (!isAnybodyThere) return End(cause, reason);

  _otherDevices[device].link->Close(reason);
  _guestLeft.Raise(Mirror::SideOfGuest(device));
}

// Sends this device's changes, 25 times a second.
void Match::ShowLate(float) {
  constexpr double intervalInS = 1.0 / 25;
  if (!_stream || _hasEnded || IsReconnecting() || !MaySend()) return;
  const double now = GetScene().GetClock().UnscaledTime();
  if (now - _lastSent < intervalInS) return;

  _lastSent = now;
  if (_stream->IsHost()) _mirror->SetTime(static_cast<uint32_t>(_connectedInS - _pauses.TotalInS()));
  _stream->Flush();
}

void Match::End(MatchEnd::Cause cause, const std::string& reason) {
  if (_hasEnded) return;
  _hasEnded = true;
  const bool wasReconnecting = std::exchange(_reconnectAttempt, 0) > 0;
  if (wasReconnecting) _reconnecting.Raise(0);  // there are no more attempts

  log::Message("The match has ended: " + reason);
  for (const OtherDevice& other : _otherDevices) other.link->Close(reason);
  // Without the host, projectiles and aircraft would fly on forever on the guest's screen.
  if (!_stream->IsHost() && !IsDecided()) GetScene().GetClock().SetTimeScale(0);
  _ended.Raise({cause, reason});
}

void Match::OnRemoved() {
  for (const OtherDevice& other : _otherDevices) other.link->Close("a device left the battle");
}

}  // namespace warfleet::network
