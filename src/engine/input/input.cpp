#include "engine/input/input.h"

#include "engine/base/device.h"

namespace warfleet {

static bool Holds(const std::vector<KeyCode>& keys, KeyCode key) {
  return key != 0 && std::find(keys.begin(), keys.end(), key) != keys.end();
}

// On a handheld device, or a desktop that acts as one, the mouse counts as a finger.
static InputDevice DeviceOf(int pointer) {
  const bool isMouse = pointer == PointerChange::Mouse && !Device::Current().isHandheld;
  return isMouse ? InputDevice::Mouse : InputDevice::Fingers;
}

Input::Input() : _lastInputDevice(DeviceOf(PointerChange::Mouse)) {}

bool Input::WentDown(KeyCode key) const { return Holds(_down, key); }
bool Input::WasReleased(KeyCode key) const { return Holds(_released, key); }
bool Input::IsHeld(KeyCode key) const { return Holds(_held, key); }

void Input::Press(KeyCode key) {
  const bool isRepeated = IsHeld(key);
  if (isRepeated && !isTextFieldActive) return;  // the window repeats held keys, which only text fields want
  _lastInputDevice = InputDevice::Keys;
  if (key == keys::Backspace) typedText += '\b';
  _down.push_back(key);
  if (!isRepeated) _held.push_back(key);
}

void Input::Release(KeyCode key) {
  if (std::erase(_held, key) > 0) _released.push_back(key);
}

void Input::Consume(KeyCode key) {
  std::erase(_down, key);
  std::erase(_released, key);
}

// Adds, moves or removes the finger that has changed.
static void UpdateTouches(std::vector<Input::Touch>& touches, const PointerChange& change, bool isLifted) {
  const auto touch = std::ranges::find(touches, change.pointer, &Input::Touch::id);
  if (touch == touches.end()) {
    if (!isLifted) touches.push_back({change.pointer, change.position});
  } else if (isLifted) {
    touches.erase(touch);
  } else {
    touch->position = change.position;
  }
}

void Input::Change(const PointerChange& change) {
  using Kind = PointerChange::Kind;
  changes.push_back(change);
  _lastInputDevice = DeviceOf(change.pointer);
  if (change.kind == Kind::Wheel) {
    wheel += change.wheel;
    return;
  }

  const bool isReleased = change.kind == Kind::Up || change.kind == Kind::Cancel;
  if (change.pointer == PointerChange::Mouse) {
    const bool isLeftButton = change.kind != Kind::Move && change.button == PointerChange::LeftButton;
    if (isLeftButton) isPointerDown = !isReleased;
    pointerPosition = change.position;
    return;
  }

  UpdateTouches(touches, change, isReleased);
  // The first finger acts as the mouse. Without fingers, the pointer is outside the window and can't scroll the view.
  isPointerDown = !touches.empty();
  pointerPosition = touches.empty() ? OutsideWindow : touches.front().position;
}

void Input::EndFrame() {
  changes.clear();
  _down.clear();
  _released.clear();
  wheel = {};
  typedText.clear();
}

Input& Input::Current() {
  static Input input;
  return input;
}

}  // namespace warfleet
