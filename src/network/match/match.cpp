#include "network/match/match.h"

#include <fmt/format.h>

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/drones.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/pool_filler.h"
#include "core/i_sound_players.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "network/meeting/connection_status.h"

namespace warfleet::network {

using battle::Faction;

static const RegisterComponents<Match> registered;

namespace {

// What a guest orders is carried out by the host. Here it is only looked whether it can be, and answered at once.
class GuestCommands final : public battle::PlayerCommands {
 public:
  GuestCommands(battle::ICruiser& cruiser, battle::IUserChosenTargetHelper& userChosenTargetHelper,
                std::function<void(const battle::Order&)> send)
      : PlayerCommands(cruiser, userChosenTargetHelper), _send(std::move(send)) {}

 protected:
  void CarryOut(const battle::Order& order, const std::function<void()>& act) override {
    using Kind = battle::Order::Kind;
    _send(order);
    if (order.kind == Kind::ChooseTarget) act();  // its mark is seen here
    if (order.kind == Kind::Construct) {
      if (IsLastPlace(*order.slot)) dynamic_cast<battle::Cruiser&>(_cruiser).UiManager().HideCurrentlyShownMenu();
      order.slot->ShowOutline(order.prefab->Get<battle::IBuildableWrapper<battle::IBuilding>>());
      order.slot->ControlBuildingPlacementFeedback(true);
    }
    if (order.kind == Kind::StartUnit) {  // so that a second press already means this unit
      dynamic_cast<battle::IFactory&>(*order.target)
          .ApplyChosenUnit(&order.prefab->Get<battle::IBuildableWrapper<battle::IUnit>>());
    }
  }

 private:
  // Of those that are lit: then the menu closes, and not when the host answers and he looks at something else.
  bool IsLastPlace(const battle::ISlot& slot) const {
    const std::vector<battle::ISlot*> free = _cruiser.SlotAccessor().GetFreeSlots(slot.Type());
    return _cruiser.SlotHighlighter().AreHighlighted(slot.Type()) &&
           std::ranges::all_of(free, [&](const auto* other) { return other == &slot || other->HasOutline(); });
  }
  const std::function<void(const battle::Order&)> _send;
};

}  // namespace

// Whoever is not heard of for longer has left the battle. So has the host whose battle has stood still for longer in
// all, or one who is losing would keep his opponent waiting without end.
constexpr double LongestSilenceInS = 10, LongestPausesInS = 60;
constexpr const char* StoodStill = "the battle has stood still for a minute in all";
constexpr double LeastPace = 0.95;  // on a bad line the host's way has to be mended now and then

Match::~Match() = default;

void Match::Begin(std::unique_ptr<Link> link, Role role, battle::BattleSetup setup, std::unique_ptr<Link> leftGuests) {
  const bool isHost = role == Role::Host || role == Role::Server;
  Scene& scene = GetScene();
  if (isHost) {
    scene.GetClock().SetTimeScale(0);  // until all are there
  } else {
    scene.SetSimulates(false);
  }
  const double now = scene.GetClock().UnscaledTime();
  _stream = std::make_unique<Stream>(*link, isHost);
  _opposites.push_back({std::move(link), now});
  if (leftGuests) {
    _stream->AddGuest(*leftGuests);
    _opposites.push_back({std::move(leftGuests), now});
  }
  setup.localSide = role == Role::Guest ? Faction::Reds : Faction::Blues;
  if (!isHost) {
    setup.makeCommands = [this](battle::ICruiser& mine,
                                battle::IUserChosenTargetHelper& helper) -> battle::IPlayerCommands& {
      return GetScene().Make<GuestCommands>(mine, helper, [this](const battle::Order& order) {
        if (!_hasEnded) _mirror->SendOrder(order);
      });
    };
  }
  _battle = std::make_unique<battle::Battle>(scene, setup);
  _mirror = &_stream->Register(GameObject()).Make<Mirror>(*_battle);
  if (!IsServer()) _mirror->SendGreeting();
  GameObject().Add<battle::PoolFiller>().Begin(_battle->Factories());
  for (Opposite& opposite : _opposites) opposite.lastReceived = scene.GetClock().UnscaledTime();
}

void Match::ShowFrame(float) {
  if (!_stream || _hasEnded) return;
  const bool hadBegun = HasBegun();
  if (WasAsleep() && hadBegun) return End(MatchEnd::Cause::Slept, "this device was asleep");
  for (size_t i = 0; i < _opposites.size() && !_hasEnded; ++i) Receive(i);
  if (_hasEnded) return;
  if (!hadBegun && HasBegun()) {
    if (IsServer()) _mirror->SendGreeting();  // neither of its guests begins before the other one is there
    GetScene().GetClock().SetTimeScale(1);
    _begunAt = GetScene().GetClock().UnscaledTime();
    _begun.Raise();
  }
  int attempt = 0;
  for (const Opposite& opposite : _opposites) attempt = std::max(attempt, opposite.link->Attempt());
  Search(HasBegun() && !IsDecided() ? attempt : 0);
  if (_stream->IsHost() || _attempt > 0) return;
  try {
    _stream->Advance(GetScene().GetClock().UnscaledDeltaTime());
  } catch (const std::exception& exception) {  // some nonsense only shows when one goes on with it
    Lose(0, MatchEnd::Cause::Misunderstood, exception.what());
  }
}

void Match::Search(int attempt) {
  if (_attempt > 0) _begunAt += GetScene().GetClock().UnscaledDeltaTime();  // nobody has played meanwhile
  if (attempt == _attempt) return;
  log::Message(attempt == 0 ? "The opponent is there again."
                            : fmt::format("The way to the opponent is broken. Attempt {}/{} to mend it", attempt,
                                          Link::MostAttempts));
  _attempt = attempt;
  GetScene().GetClock().SetTimeScale(attempt == 0 ? 1 : 0);
  _searching.Raise(attempt);
}

bool Match::IsDecided() const { return _battle->IsDecided(); }

float Match::SecondsPlayed() const {
  return _begunAt < 0 ? 0 : static_cast<float>(GetScene().GetClock().UnscaledTime() - _begunAt);
}

void Match::Pauses::Look(double secondsPassed, double secondsPlayed) {
  constexpr double slowest = 0.25;  // a slow device plays on, but a moment between two pauses ends none
  passed += secondsPassed;
  played += secondsPlayed;
  if (played < slowest * passed) return;
  earlier += Present();
  passed = played = 0;
}

double Match::Pauses::Present() const {
  constexpr double shortest = 2;
  return passed - played > shortest ? passed - played : 0;
}

// A host at once or in pieces. For a guest's pauses nobody waits.
bool Match::WasAsleep() {
  const Clock& clock = GetScene().GetClock();
  const double passed = clock.UnscaledDeltaTime() + clock.MissedTime();
  if (HasBegun() && !IsDecided()) {
    (_attempt > 0 ? _searched : _passed) += passed;
    _searched = std::max(0.0, _searched - (1 - LeastPace) * passed);
    if (_attempt == 0) _pauses.Look(passed, clock.DeltaTime());
  }
  return passed > LongestSilenceInS || (_stream->IsHost() && _pauses.InAll() > LongestPausesInS);
}

// A host counts his own pauses, but he may have altered his clock, or cut his way again and again. Then he falls behind
// this device's. What only comes late does not: his battle has gone on meanwhile.
bool Match::HasHostStoodStill() {
  const double behind = LeastPace * _passed - _mirror->Time();
  _leastBehind = std::min(_leastBehind, behind);  // nobody gets ahead, to stand still later
  const bool hasReadAll = _pauses.Present() == 0;
  return hasReadAll && behind - _leastBehind > LongestPausesInS;
}

void Match::Receive(size_t number) {
  constexpr double longestLoadingInS = 30;
  Opposite& opposite = _opposites[number];
  if (opposite.hasGone) return;
  const double now = GetScene().GetClock().UnscaledTime();
  const Link::State state = opposite.link->GetState();  // asked first: whatever was said before the end is then heard
  try {
    if (_stream->Receive(number)) {
      if (!_mirror->IsGreetedBy(number)) throw Malformed("no greeting");  // or others would wait for him without end
      opposite.lastReceived = now;
    }
  } catch (const std::exception& exception) {
    return Lose(number, MatchEnd::Cause::Misunderstood, exception.what());
  }
  if (!_stream->IsHost() && opposite.lastReceived == now && HasHostStoodStill())
    return Lose(number, MatchEnd::Cause::OpponentSilent, StoodStill);
  const Link& link = *opposite.link;
  if (link.Attempt() > 0) opposite.lastReceived = now;
  if (opposite.lastReceived == now) opposite.isSilent = false;
  // Whoever leaves, or whose program ends, is heard of until then: every device speaks many times a second.
  constexpr double longestPauseInS = 2;
  const double silence = now - opposite.lastReceived;
  switch (state) {
    case Link::State::Open:
      if (silence > (HasBegun() ? LongestSilenceInS : longestLoadingInS))
        return Lose(number, MatchEnd::Cause::OpponentSilent, "silence");
      if (silence > longestPauseInS && !std::exchange(opposite.isSilent, true) && HasBegun() && !IsDecided())
        _opponentSilent.Raise();
      break;
    case Link::State::Left:
      // He may only say so to be spared a defeat: this device has counted as well.
      if (link.Reason() == StoodStill && _pauses.InAll() + _searched > 0.75 * LongestPausesInS)
        return End(MatchEnd::Cause::Slept, StoodStill);
      Lose(number,
           HasBegun() && silence > longestPauseInS ? MatchEnd::Cause::OpponentSilent : MatchEnd::Cause::OpponentLeft,
           link.Reason());
      break;
    case Link::State::Lost: Lose(number, MatchEnd::Cause::ConnectionLost, link.Reason()); break;
    case Link::State::Closed: Lose(number, MatchEnd::Cause::Left, link.Reason()); break;
  }
}

// A server goes on for the other guest, once there is a battle.
void Match::Lose(size_t number, MatchEnd::Cause cause, const std::string& reason) {
  _opposites[number].hasGone = true;
  const bool isAnybodyThere =
      std::any_of(_opposites.begin(), _opposites.end(), [](const Opposite& opposite) { return !opposite.hasGone; });
  if (!isAnybodyThere || !HasBegun()) {
    // A server's other guest must know whose fault it is.
    return End(cause, IsServer() && !HasBegun() ? NameOf(ConnectStatus::UserRequestedDisconnect) : reason);
  }
  _opposites[number].link->Close(reason);
  _guestLeft.Raise(number == 0 ? Faction::Reds : Faction::Blues);
}

void Match::ShowLate(float) {
  constexpr double interval = 1.0 / 25;
  const double now = GetScene().GetClock().UnscaledTime();
  if (!_stream || _hasEnded || _attempt > 0 || now - _lastSent < interval || (IsServer() && !HasBegun())) return;
  _lastSent = now;
  if (_stream->IsHost()) _mirror->SetTime(static_cast<uint32_t>(_passed - _pauses.InAll()));
  _stream->Flush();
}

void Match::End(MatchEnd::Cause cause, const std::string& reason) {
  if (std::exchange(_hasEnded, true)) return;
  if (std::exchange(_attempt, 0) > 0) _searching.Raise(0);
  log::Message("The match has ended: " + reason);
  for (const Opposite& opposite : _opposites) opposite.link->Close(reason);
  // What a guest sees would otherwise fly on without end.
  if (!_stream->IsHost() && !IsDecided()) GetScene().GetClock().SetTimeScale(0);
  _ended.Raise({cause, reason});
}

void Match::OnRemoved() {
  for (const Opposite& opposite : _opposites) opposite.link->Close("the battle was left");
}

}  // namespace warfleet::network
