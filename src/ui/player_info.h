// Who the player is and what he owns, above every panel of the harbour.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class DestructionRanker;
class Image;
class Text;

class PlayerInfoPanelController final : public Component {
 public:
  // The one on show; none elsewhere.
  static PlayerInfoPanelController* Instance();

  static void ExplainMoney();  // what each kind is for, and where it comes from

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;
  void UpdateInfo();

 private:
  Image* captainImage = nullptr;
  Text *playerName = nullptr, *coins = nullptr, *credits = nullptr, *coupons = nullptr;
  DestructionRanker* ranker = nullptr;
  float _shownFor = 0;
};

}  // namespace warfleet::ui
