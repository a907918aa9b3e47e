// Lucky cards: they bring the coupons that paint and variants cost.
#pragma once

#include <chrono>
#include <vector>

#include "engine/base/event.h"
#include "engine/files/preferences.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"
#include "ui/buttons.h"

namespace warfleet::ui {
class Image;
class Shine;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

enum class CardType { None, Coupon6, Coupon30, Coupon198, Coupon648, FreeAdFragment };

// Which cards are drawn, when, and what they are worth. Drawn cards lie on the table until they are collected, also
// when the game ends meanwhile: each step is one write.
class CardDrawingSystem {
 public:
  using Time = std::chrono::sys_seconds;
  static Time Now() { return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()); }

  static CardType CardAt(float roll);  // 0 to 1
  static int CouponsOf(CardType card);
  static int FragmentsOf(CardType card) { return card == CardType::FreeAdFragment ? 1 : 0; }

  static std::vector<CardType> Table();
  static void DrawOne(Time now);  // free, every two hours
  static void DrawTen(Time now);  // begins a time of eight hours, unless one is running
  static void Collect(int times);

  static std::chrono::seconds UntilOne(Time now) { return Until("LumoOneGachaNextTime", BetweenOnes, now); }
  static std::chrono::seconds UntilTen(Time now) { return Until("LumoTenGachaNextTime", BetweenTens, now); }

 private:
  static constexpr std::chrono::hours BetweenOnes{2}, BetweenTens{8};
  static std::chrono::seconds Until(const char* name, std::chrono::hours longest, Time now);
  static void Draw(int number, Preferences::Values others);
};

// A card that is turned over by a press.
class LumoGachaCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void SetCard(CardType type);
  Task<> Flip();
  bool IsFront() const { return _isFront; }
  CardType Type() const { return _cardType; }

 private:
  SceneObject *back = nullptr, *front = nullptr, *rare = nullptr, *rays = nullptr;
  ui::Image* picture = nullptr;
  ui::Text* number = nullptr;
  CardType _cardType = CardType::None;
  bool _isFront = false;
};

// The table where cards are drawn and turned over. It opens over whatever the player looks at.
class LumoGachaStoreManager final : public Component {
 public:
  static void OpenLumoShop(int64_t missingCoupons = 0);  // and say how many
  static bool HasCards();                                // to draw now, or to be collected

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;
  void Open(int64_t missingCoupons = 0);
  void Close();
  void FreeOneGacha();
  void AdsTenGacha();
  void Collect();  // the first press turns over what still lies face down
  void AdsDouble();

 private:
  void ShowTable();
  void ShowWaitTime();
  void ShowNextStep();
  Task<> FlipAllCard();
  void TakeCards(int times);
  bool IsAnyFaceDown() const;

  SceneObject *panel = nullptr, *store = nullptr, *table = nullptr, *cards = nullptr, *doubleButton = nullptr,
              *sum = nullptr;
  Template<LumoGachaCard> card;
  ui::CanvasGroupButton *oneGachaBtn = nullptr, *tenGachaBtn = nullptr;
  SceneObject *oneWait = nullptr, *tenWait = nullptr;
  ui::Text *title = nullptr, *tenText = nullptr;
  ui::Text *oneTimeText = nullptr, *tenTimeText = nullptr, *collectText = nullptr;
  ui::Text *currentCouponNumber = nullptr, *getCouponNumber = nullptr, *playerGachaCount = nullptr,
           *fragmentCount = nullptr;
  SceneObject* advertMark = nullptr;
  ui::Shine* shine = nullptr;
  std::vector<LumoGachaCard*> _cards;
  float _untilNextLook = 0;
  bool _wasAnyFaceDown = false;
  int _times = 1;              // as many of each card are the player's
  double _shownCoupons = 0;    // counts up to what there is
  int64_t _neededCoupons = 0;  // to pay for what he came from
  bool _isFlipping = false;
};

// Leads to the table, and has a mark, if it has one at all, while a free card waits.
class LuckyCardsButton final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;

 protected:
  void OnClicked() override;

 private:
  SceneObject* mark = nullptr;
  float _untilNextLook = 0;
};

}  // namespace warfleet::screens
