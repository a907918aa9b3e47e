// Lucky cards, from which players get the coupons for paint and variants.
#pragma once

#include <chrono>
#include <vector>

#include "engine/base/event.h"
#include "engine/files/preferences.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"
#include "ui/buttons.h"

namespace warfleet::ui {
class Shine;
}

namespace warfleet::screens {

enum class CardType { None, Coupon6, Coupon30, Coupon198, Coupon648, FreeAdFragment };

// Draws random cards, with a waiting time between free draws. Drawn cards stay on the table until the player collects
// them, even if the game is closed in between: each step is a single write to the preferences.
class CardDrawingSystem {
 public:
  using Time = std::chrono::sys_seconds;
  static Time Now() { return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()); }

  static CardType CardAt(float roll);  // roll: from 0 to 1
  static int CouponsOf(CardType type);
  static int FragmentsOf(CardType card) { return card == CardType::FreeAdFragment ? 1 : 0; }

  static std::vector<CardType> UncollectedCards();
  static void DrawOne(Time now);  // free once every two hours
  static void DrawTen(Time now);  // starts the eight-hour wait, unless one is already running
  static void Collect(int multiplier);

  static std::chrono::seconds TimeUntilOne(Time now) { return Until("LumoOneGachaNextTime", OneDrawInterval, now); }
  static std::chrono::seconds TimeUntilTen(Time now) { return Until("LumoTenGachaNextTime", TenDrawInterval, now); }

 private:
  static constexpr std::chrono::hours OneDrawInterval{2}, TenDrawInterval{8};
  static std::chrono::seconds Until(const char* name, std::chrono::hours longest, Time now);
  static void Draw(int number, Preferences::Values others);
};

// A card that turns over when pressed.
class LumoGachaCard final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void SetCard(CardType type);
  Task<> Flip();
  bool IsFront() const { return _isFront; }
  CardType Type() const { return _cardType; }

 private:
  SceneObject *back = nullptr, *front = nullptr, *rare = nullptr, *glow = nullptr;
  ui::Image* picture = nullptr;
  ui::Text* number = nullptr;
  CardType _cardType = CardType::None;
  bool _isFront = false;
};

// The table where cards are drawn and turned over. It opens on top of any screen.
class LumoGachaStoreManager final : public Component {
 public:
  static void OpenLumoShop(int64_t missingCoupons = 0);  // shows how many coupons are missing
  static bool HasCards();                                // returns whether cards can be drawn or collected now

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;
  void Open(int64_t missingCoupons = 0);
  void Close();
  void FreeOneGacha();
  void AdsTenGacha();
  // Collects the cards. If any card is face down, turns all cards over instead.
  void Collect();
  void DoubleCardsForAdvert();

 private:
  void ShowTable();
  void ShowTitle();
  void Deal(const std::vector<CardType>& drawn);
  void ShowWaitTimes();
  void ShowRecord();
  void ShowNextStep();
  void ShowSum(const char* kind, int (*worthOf)(CardType));
  void CountCoupons(float deltaTime);
  Task<> FlipAllCard();
  void TakeCards(int multiplier);
  bool IsAnyFaceDown() const;

  SceneObject *panel = nullptr, *store = nullptr, *table = nullptr, *cardGrid = nullptr, *doubleButton = nullptr,
              *sum = nullptr;
  Template<LumoGachaCard> card;
  ui::CanvasGroupButton *oneGachaBtn = nullptr, *tenGachaBtn = nullptr;
  SceneObject *oneWait = nullptr, *tenWait = nullptr;
  ui::Text *title = nullptr, *tenText = nullptr, *oneTimeText = nullptr, *tenTimeText = nullptr, *collectText = nullptr;
  ui::Text *currentCouponNumber = nullptr, *getCouponNumber = nullptr, *playerGachaCount = nullptr,
           *fragmentCount = nullptr;
  SceneObject* advertMark = nullptr;
  ui::Shine* shine = nullptr;
  std::vector<LumoGachaCard*> _cards;
  float _untilRefresh = 0;
  bool _wasAnyFaceDown = false;
  int _valueMultiplier = 1;    // of the cards; 2 once an advert has doubled them
  double _shownCoupons = 0;    // as displayed; counts up to the balance
  int64_t _neededCoupons = 0;  // price of the item that the player couldn't afford
  bool _isFlipping = false;
};

// Button that opens the table. Its optional mark is visible while a free card or uncollected cards are waiting.
class LuckyCardsButton final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;

 protected:
  void OnClicked() override;

 private:
  SceneObject* mark = nullptr;
  float _untilRefresh = 0;
};

}  // namespace warfleet::screens
