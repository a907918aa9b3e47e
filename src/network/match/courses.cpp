#include "network/match/courses.h"

#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::network {

// Values that keep changing are sent again after this time, in case the guest's device or connection has stalled.
constexpr float ResendAfterInS = 3;

uint8_t TurnStepOf(float angle) { return static_cast<uint8_t>(std::lround(WrapAngle(angle) * TurnStepsPerDegree)); }

void NetCourse::Sample(float value, float tolerance, double now) {
  const float interval = static_cast<float>(now - _lastTime);
  if (interval <= 0) return;

  const float change = value - _lastValue;
  const float perSecond = UpdateGrowth(change, interval);
  _lastValue = value;
  _lastTime = now;
  if (change == 0) return SetExactly(value);

  const bool mustRepeat = _course.perSecond != 0 && now - _since >= ResendAfterInS;
  if (!mustRepeat && IsGuestCorrect(value, tolerance, now)) return;
  _course = {value, perSecond};
  _since = now;
  QueueForSending();
}

// Returns whether the guest's device, which extrapolates from the last course sent, still shows roughly this value.
bool NetCourse::IsGuestCorrect(float value, float tolerance, double now) const {
  const float shownOnGuest = _course.value + _course.perSecond * static_cast<float>(now - _since);
  return std::abs(value - shownOnGuest) <= tolerance;
}

// Returns the growth per second, or 0 if it isn't steady.
float NetCourse::UpdateGrowth(float change, float interval) {
  constexpr float toleratedShare = 0.1f;
  const float growth = change / interval;
  const float average = (growth * interval + _lastGrowth * _lastInterval) / (interval + _lastInterval);
  // Values change only in physics steps, and an interval may contain one step more than the interval before it.
  const float shareOfOneStep = Object().GetScene().GetClock().StepLength() / interval;
  const float tolerance = (toleratedShare + shareOfOneStep) * std::abs(average);
  const bool isSteady = std::abs(growth - _lastGrowth) <= tolerance;
  _lastGrowth = growth;
  _lastInterval = interval;
  return isSteady ? average : 0;
}

void NetCourse::SetExactly(float value) {
  if (_course == Course{value, 0}) return;
  _course = {value, 0};
  QueueForSending();
}

void NetCourse::WriteValue(Writer& writer) { Put(writer, _course); }

void NetCourse::Receive(Reader& reader) {
  Take(reader, _course);
  _apply(_course.value);
}

void NetCourse::Advance(float deltaTime, float lowest, float highest) {
  if (_course.perSecond == 0) return;
  _course.value = Clamp(_course.value + _course.perSecond * deltaTime, lowest, highest);
  _apply(_course.value);
}

// Flags in the byte that says which way an object faces.
constexpr uint32_t MirroredFlag = 1;
constexpr uint32_t TurnFlag = 2;  // set if a byte with the object's angle follows; level objects leave it out

// Returns the time of the last physics step, when bodies had their current positions. Uses real time, because the other
// device keeps running when this one stalls for a moment.
double NetPlace::Now() const {
  const Scene& scene = _object->GetScene();
  return scene.GetClock().UnscaledTime() - scene.ShareOfNextStep() * scene.GetClock().StepLength();
}

NetPlace::Flight NetPlace::Present(Vector2 velocity) const {
  return {_object->WorldPosition(), velocity, _object->turn, _object->mirrored};
}

void NetPlace::Begin(Vector2 velocity) {
  SetKnown(Present(velocity));
  _isNew = true;
  _toCatchUp = {};
}

// Returns where the object is on the guest's device, `time` seconds after the last message about it.
Vector2 NetPlace::GuestPosition(float time) const {
  const float fall = _body->kind == Rigidbody::Kind::Dynamic ? Gravity * _body->gravityScale * time : 0;
  return _known.at + _known.velocity * time - Vector2{0, fall * time / 2};
}

bool NetPlace::IsFacingKnown(const Flight& present) const {
  constexpr float toleranceInDegrees = 6;
  if (_turnsItself) return true;
  const float difference = std::remainder(present.turn - _known.turn, 360.0f);
  return std::abs(difference) <= toleranceInDegrees && present.isMirrored == _known.isMirrored;
}

constexpr float ToleranceInM = 0.08f;
constexpr float FarthestInM = 320;  // out of sight, and close to the largest coordinate that can be sent

static bool IsTooFarAway(Vector2 at) { return std::max(std::abs(at.x), std::abs(at.y)) > FarthestInM; }
static bool IsWithin(float metres, Vector2 error) { return error.SquaredLength() <= metres * metres; }

// A new object starts moving on both devices, but not at exactly the same moment. Returns whether that explains the
// error.
static bool IsDueToStart(Vector2 error, Vector2 velocity) {
  constexpr float lengthOfFrameInS = 0.03f;
  return velocity != Vector2{} && IsWithin(ToleranceInM + lengthOfFrameInS * velocity.Length(), error);
}

// Sends the object's position, velocity and facing if the guest's device shows it wrongly.
void NetPlace::Sample(Vector2 velocity) {
  const Flight present = Present(velocity);
  if (IsTooFarAway(present.at)) return;

  const float time = static_cast<float>(Now() - _since);
  const Vector2 error = present.at - GuestPosition(time);
  const bool isFirstSample = std::exchange(_isNew, false);
  if (isFirstSample && IsDueToStart(error, velocity)) return SetKnown(present);  // needs no correction

  const bool mustRepeat = velocity != Vector2{} && time >= ResendAfterInS;
  const bool isGuestCorrect = _isKnown && IsWithin(ToleranceInM, error) && IsFacingKnown(present);
  if (isGuestCorrect && !mustRepeat) return;
  SetKnown(present);
  QueueForSending();
}

void NetPlace::SetKnown(const Flight& flight) {
  _isKnown = true;
  _known = flight;
  _known.at = AsSent(flight.at);
  _known.velocity = AsSent(flight.velocity);
  _since = Now();
}

void NetPlace::WriteValue(Writer& writer) {
  Put(writer, _known.at);
  Put(writer, _known.velocity);
  if (_turnsItself) return;
  const uint8_t turn = TurnStepOf(_known.turn);
  writer.Byte(static_cast<uint8_t>((_known.isMirrored ? MirroredFlag : 0) + (turn != 0 ? TurnFlag : 0)));
  if (turn != 0) writer.Byte(turn);
}

// Leaves a small error to Advance(), which corrects it gradually. A new or distant object is moved at once.
void NetPlace::Receive(Reader& reader) {
  constexpr float furthestInM = 2;
  Take(reader, _known.at);
  Take(reader, _known.velocity);
  _body->velocity = _known.velocity;
  if (!_turnsItself) ReceiveFacing(reader);

  const Vector2 error = _known.at - _object->WorldPosition();
  const bool canCatchUp = _isKnown && error.SquaredLength() < furthestInM * furthestInM;
  if (canCatchUp) {
    _toCatchUp = error;
  } else {
    _isKnown = true;
    _toCatchUp = {};
    _object->SetWorldPosition(_known.at);
    if (!_turnsItself) _object->turn = _known.turn;
  }
}

void NetPlace::ReceiveFacing(Reader& reader) {
  const uint32_t flags = reader.NumberBelow((MirroredFlag | TurnFlag) + 1);
  _known.isMirrored = (flags & MirroredFlag) != 0;
  _known.turn = (flags & TurnFlag) != 0 ? reader.Byte() / TurnStepsPerDegree : 0;
  if (_known.isMirrored != _object->mirrored) _face(_known.isMirrored);
}

void NetPlace::Advance(float deltaTime) {
  constexpr float timeConstantInS = 0.1f;  // after this time, about a third of the error is left
  const float share = std::min(1.0f, deltaTime / timeConstantInS);
  if (_toCatchUp != Vector2{}) MoveCloser(share);
  if (!_turnsItself && _object->turn != _known.turn) TurnCloser(share);
}

void NetPlace::MoveCloser(float share) {
  constexpr float negligible = 1e-6f;  // in square metres, so 1 mm
  const Vector2 step = _toCatchUp * share;
  _object->SetWorldPosition(_object->WorldPosition() + step);
  _toCatchUp -= step;
  if (_toCatchUp.SquaredLength() < negligible) _toCatchUp = {};
}

void NetPlace::TurnCloser(float share) {
  constexpr float negligibleInDegrees = 0.1f;
  const float degreesLeft = std::remainder(_known.turn - _object->turn, 360.0f);
  const bool hasArrived = std::abs(degreesLeft) < negligibleInDegrees;
  _object->turn = hasArrived ? _known.turn : WrapAngle(_object->turn + degreesLeft * share);
}

}  // namespace warfleet::network
