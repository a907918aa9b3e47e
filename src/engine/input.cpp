/*
 * Keeps pressed, released and held keys in three lists: Press and Release fill them, and EndFrame
 * empties the first two, so a key stays held until its release.
 */
#include "engine/input.h"

namespace warfleet {

static bool Holds(const std::vector<KeyCode>& keys, KeyCode key) {
  return key != 0 && std::find(keys.begin(), keys.end(), key) != keys.end();
}

bool Input::WentDown(KeyCode key) const { return Holds(_down, key); }
bool Input::WasReleased(KeyCode key) const { return Holds(_released, key); }
bool Input::IsHeld(KeyCode key) const { return Holds(_held, key); }

void Input::Press(KeyCode key) {
  if (IsHeld(key)) return;  // the window repeats a held key
  _down.push_back(key);
  _held.push_back(key);
}

void Input::Release(KeyCode key) {
  // Releasing a key that isn't held has no effect.
  if (std::erase(_held, key) > 0) _released.push_back(key);
}

void Input::EndFrame() {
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
