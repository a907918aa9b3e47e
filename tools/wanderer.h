// Simulates a player who clicks, drags and types at random for hours. Now and then a cruiser is sunk, so that battles
// also end. The same seed always gives the same actions. With `seeksCompany`, the player prefers screens that lead to
// matches against others, and waits there for an opponent.
#pragma once

#include <fmt/format.h>

#include "battle/hulls/cruiser.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/screen.h"
#include "engine/input/script.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scenes.h"
#include "engine/ui/pointer.h"

namespace warfleet {

// Feeds random input to the game, one short input script at a time. Each call of Run either goes
// on with the current script or, once its time is up, has Choose pick a new command from what the
// pointer can hit on the screen at that moment. Choose tries company first, then slots and cards,
// then anything at all. All chances come from one shared generator, so adding, removing or
// reordering a draw changes every later action of a given seed.
class Wanderer {
 public:
  explicit Wanderer(uint64_t seed, bool seeksCompany = false) : _random(seed), _seeksCompany(seeksCompany) {}

  // Call it repeatedly with a time that does not run backwards. Nothing is chosen before time 1,
  // the first value of `_next`.
  void Run(double now, Input& input) {
    if (now >= _next) {
      _begun = now;
      _next = now + _random.Uniform(0.15f, 1.1f);
      const std::string action = Choose();
      if (!action.empty()) log::Message(fmt::format("{:.1f} {}", now, action));
      // The script counts from `_begun`, so "0 " makes the command due at once. An empty choice
      // still replaces the old script, which ends it.
      _action.emplace(action.empty() ? "" : "0 " + action);
    }
    if (_action) _action->Run(now - _begun, input);
  }

 private:
  struct Thing {
    const SceneObject* object;
    Vector2 place;
  };

  // Returns a command for an input script, or an empty string to wait.
  std::string Choose() {
    const std::vector<Thing> things = ThingsToPress();
    if (_seeksCompany) {
      constexpr float waitingChance = 0.99f, joiningChance = 0.4f;
      // Each matching object gets its own draw, so a screen with more of them is left to chance
      // less often: with two that lead to others, neither is clicked in 0.6 * 0.6 = 36% of cases.
      for (const Thing& thing : things) {
        if (IsIn(thing, "Matchmaking") && _random.Uniform(0, 1) < waitingChance) return "";
        const bool leadsToOthers = IsIn(thing, "Hub") || IsIn(thing, "Online") || IsIn(thing, "Battle", "Arenas");
        if (leadsToOthers && _random.Uniform(0, 1) < joiningChance) return Click(thing.place);
      }
    }

    std::vector<Thing> slots, cards;
    for (const Thing& thing : things) {
      const SceneObject* const light = thing.object->FindChild("SlotImage");
      if (light && light->IsActive()) slots.push_back(thing);
      if (IsIn(thing, "Menus", "SelectorPanel")) cards.push_back(thing);
    }
    // With both slots and cards on screen, a slot gets 1/2 of the choices, a card 1/2 * 1/4 = 1/8,
    // and the remaining 3/8 go to ChooseAnything.
    if (!slots.empty() && _random.Below(2) == 0) return Click(_random.Item(slots).place);
    if (!cards.empty() && _random.Below(4) == 0) return Click(_random.Item(cards).place);
    return ChooseAnything(things);
  }

  std::string ChooseAnything(const std::vector<Thing>& things) {
    static constexpr const char* keys[] = {"Escape", "Return", "Space", "Tab", "Up", "Down", "Left", "Right",
                                           "1",      "2",      "3",     "4",   "5",  "A",    "S",    "D",
                                           "F",      "Q",      "W",     "E",   "Z",  "X"};
    const Vector2 here = Anywhere(), there = Anywhere();
    // The limits below are cumulative: 3 to 9 drags (7%), 15 to 29 clicks a random point (15%),
    // and 45 to 99 clicks a listed object (55%).
    const int chance = _random.Below(100);
    if (chance == 0) {
      if (!_seeksCompany || _random.Below(5) == 0) Sink();  // matches between two players should last
      return "wheel 0 1";
    }
    if (chance == 1) return "type \"Ahoy #7\"";
    if (chance == 2) return "wheel 0 -1";
    if (chance < 10) return fmt::format("drag {} {} {} {} 0.3", here.x, here.y, there.x, there.y);
    if (chance < 15) return fmt::format("right-click {} {}", here.x, here.y);
    if (chance < 30) return Click(here);
    if (chance < 45) return fmt::format("key {}", keys[_random.Below(static_cast<int>(std::size(keys)))]);
    return Click(things.empty() ? here : _random.Item(things).place);
  }

  static std::string Click(Vector2 place) { return fmt::format("click {} {}", place.x, place.y); }

  // The search starts at the object itself and goes up. With `parent`, the match must sit directly
  // below it; otherwise the search continues further up.
  static bool IsIn(const Thing& thing, std::string_view name, std::string_view parent = {}) {
    for (const SceneObject* object = thing.object; object; object = object->Parent()) {
      if (object->name == name && (parent.empty() || (object->Parent() && object->Parent()->name == parent)))
        return true;
    }
    return false;
  }

  Vector2 Anywhere() {
    const Screen& screen = Screen::Current();
    // Braces fix the order of the two draws, x before y, which repeatable runs rely on.
    return {static_cast<float>(_random.Below(screen.width)), static_cast<float>(_random.Below(screen.height))};
  }

  // Lists each object once, so that small buttons are pressed as often as large ones.
  static std::vector<Thing> ThingsToPress() {
    std::vector<Thing> found;
    const Screen& screen = Screen::Current();
    // Probes the middle of each 30 pixel cell: a width of 100 gives x = 15, 45 and 75. The stored
    // place is a point that really hit the object, so a click there is not caught by something
    // covering its centre.
    for (float x = 15; x < static_cast<float>(screen.width); x += 30) {
      for (float y = 15; y < static_cast<float>(screen.height); y += 30) {
        const SceneObject* const hit = ui::PointerRouter::Instance().Hit({x, y});
        if (hit && std::none_of(found.begin(), found.end(), [hit](const Thing& known) { return known.object == hit; }))
          found.push_back({hit, {x, y}});
      }
    }
    return found;
  }

  void Sink() {
    std::vector<battle::Cruiser*> cruisers;
    for (Scene* scene : Scenes::Current().All()) {
      if (!scene->Simulates()) continue;  // the other device decides who sinks there
      for (SceneObject* root : scene->Roots()) {
        for (battle::Cruiser* cruiser : root->FindAllBelow<battle::Cruiser>()) {
          if (cruiser->IsAlive() && cruiser->IsInScene()) cruisers.push_back(cruiser);
        }
      }
    }
    // Counts candidates over all simulated scenes together, and leaves a lone cruiser afloat.
    if (cruisers.size() < 2) return;
    log::Message("A cruiser sinks.");
    _random.Item(cruisers)->TakeDamage(1e6f, nullptr);
  }

  Random _random;
  const bool _seeksCompany;
  std::optional<InputScript> _action;
  double _begun = 0, _next = 1;
};

}  // namespace warfleet
