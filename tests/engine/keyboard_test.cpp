/*
 * Checks how SDL's key events, and the key names in scripts, become the game's key codes. The
 * first test feeds presses and releases to Application::TakeInput and asks the current Input what
 * came of them. An SDL function defined here answers from a static flag, so that one test can act
 * out keyboards with and without Latin letters.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/app.h"
#include "engine/input/input.h"
#include "engine/input/script.h"

// Replaces the SDL function by which the game finds out whether the keyboard has Latin letters.
static bool s_isLatin = true;
extern "C" SDL_Scancode SDL_GetScancodeFromKey(SDL_Keycode) {
  return s_isLatin ? SDL_SCANCODE_A : SDL_SCANCODE_UNKNOWN;
}

namespace warfleet {
namespace {

TEST(KeyboardTest, LettersGoByTheirPositionOnKeyboardsWithoutLatinOnes) {
  // With Latin letters, what a key writes decides. Without them, the place of a letter key
  // decides, while the key in the place of the slash still goes by the full stop that it writes.
  const struct {
    bool isLatin;
    SDL_Scancode place;
    SDL_Keycode writes;
    KeyCode means;
  } cases[] = {
      {true, SDL_SCANCODE_Q, 'a', keys::A},       // French
      {true, SDL_SCANCODE_Q, '\'', keys::Quote},  // Dvorak
      {false, SDL_SCANCODE_A, 0x5e9, keys::A},    // Hebrew
      {false, SDL_SCANCODE_Q, '/', keys::Q},      // Hebrew
      {false, SDL_SCANCODE_W, '\'', keys::W},     // Hebrew
      {false, SDL_SCANCODE_SLASH, '.', keys::Period},
      {false, SDL_SCANCODE_1, '1', keys::Alpha1},
      {false, SDL_SCANCODE_UP, SDLK_UP, keys::UpArrow},
  };
  Input& input = Input::Current();
  for (const auto& [isLatin, place, writes, means] : cases) {
    s_isLatin = isLatin;
    SDL_Event event{};
    event.key.keysym = {.scancode = place, .sym = writes};
    event.type = SDL_KEYDOWN;
    Application::TakeInput(event);
    EXPECT_TRUE(input.WentDown(means)) << SDL_GetScancodeName(place);
    event.type = SDL_KEYUP;
    Application::TakeInput(event);
    EXPECT_FALSE(input.IsHeld(means)) << SDL_GetScancodeName(place);
    // Closes the frame, so that one case's press can't pass for the next one's: several cases
    // expect the same key.
    input.EndFrame();
  }
  s_isLatin = true;
}

TEST(KeyboardTest, ScriptsNameKeys) {
  // 0 means that there is no such key. It is also the answer to an F with a number out of range or
  // with no number.
  const std::pair<std::string_view, KeyCode> cases[] = {
      {"a", keys::A}, {"Up", keys::UpArrow}, {"F1", keys::F1}, {"F15", keys::F15}, {"F16", 0}, {"F0", 0}, {"Fx", 0},
      {"", 0}};
  for (const auto& [name, key] : cases) EXPECT_EQ(key, KeyNamed(name)) << name;
}

}  // namespace
}  // namespace warfleet
