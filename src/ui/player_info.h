// The panel at the top of the harbour screens, which shows the player's name, rank and money.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class DestructionRanker;
class Image;
class Text;

class PlayerInfoPanelController final : public Component {
 public:
  // Returns the panel that is currently shown, or null.
  static PlayerInfoPanelController* Instance();

  static void ExplainMoney();  // tells the player what each currency is for and where it comes from

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;
  void UpdateInfo();

 private:
  void ShowBalance(size_t currency, float deltaTime);
  Image* captainImage = nullptr;
  Text *playerName = nullptr, *coins = nullptr, *credits = nullptr, *coupons = nullptr;
  DestructionRanker* ranker = nullptr;
  float _openForInS = 0;
};

}  // namespace warfleet::ui
