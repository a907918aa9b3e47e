// A captain who stands there, breathes, and reacts to what the player does.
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
  void React(Reaction reaction);  // a nod, a leap for joy ...
  void Happy() { React(Reaction::Happy); }
  void Angry() { React(Reaction::Angry); }
  void Taunt() { React(Reaction::Taunt); }

 private:
  Rect* _rect = nullptr;
  Reaction _reaction = Reaction::None;
  float _time = 0, _since = 0;  // seconds
};

// Light that flares up behind something precious, and fades.
class Shine final : public Component {
 public:
  void OnSwitchedOn() override;
  void ShowFrame(float deltaTime) override;
  void Flare() { _since = 0; }

 private:
  float _since = 100;
};

// The portrait of a captain by the name of his template; of nobody's, that of the unknown one.
const Picture* PortraitOf(std::string_view captain);

}  // namespace warfleet::ui
