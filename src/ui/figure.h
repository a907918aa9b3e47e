// A captain who breathes and reacts to what the player does.
#pragma once

#include <string_view>

#include "engine/base/maths.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class Picture;
}

namespace warfleet::ui {

class Rect;

class Figure final : public Component {
 public:
  enum class Reaction { None, Select, Buy, Happy, Angry, Taunt };
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void React(Reaction reaction);  // plays a short animation, such as a nod or a leap for joy
  void Happy() { React(Reaction::Happy); }
  void Angry() { React(Reaction::Angry); }
  void Taunt() { React(Reaction::Taunt); }

 private:
  Rect* _rect = nullptr;
  Reaction _reaction = Reaction::None;
  float _time = 0, _sinceReaction = 0;  // seconds
};

// Light that flares up behind a valuable item, and fades.
class Shine final : public Component {
 public:
  void OnSwitchedOn() override;
  void ShowFrame(float deltaTime) override;
  void Flare() { _sinceFlare = 0; }

 private:
  float _sinceFlare = 100;
};

// Returns the portrait of the captain whose template has this name, or of the unknown captain if there is none.
const Picture* PortraitOf(std::string_view captain);

}  // namespace warfleet::ui
