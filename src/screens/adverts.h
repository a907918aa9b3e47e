// The harbour's own advertisers: a ribbon of news that nobody needs, and the posters behind it.
#pragma once

#include <array>
#include <vector>

#include "engine/base/random.h"
#include "screens/screen_controller.h"

namespace warfleet::ui {
class Rect;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

// Which line comes next: seldom one that was read lately.
class AdvertLines {
 public:
  explicit AdvertLines(Random& random) : _random(random) {}
  int Next();  // 1 to 15

 private:
  Random& _random;
  std::array<int, 16> _randomiserArray{};
  int _numberOfRandomAttempts = 0;
};

// One line after the other wanders through.
class AdvertisingBannerScrollingText final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void setupText();

 private:
  ui::Text* TextBox = nullptr;
  float speed = 120;  // units a second
  AdvertLines _lines{Random::Shared()};
  float _at = 0;
};

// Beside it, somebody to be trusted: another one each time that the harbour opens.
class FakeAdBanner final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 private:
  std::vector<const Picture*> fakeAds;
};

// One of its posters, over everything else, with music of its own.
class FullScreenAdverts final : public Component {
 public:
  static FullScreenAdverts* Current();
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void OpenAdvert();
  void CloseAdvert();

 private:
  SceneObject* panel = nullptr;
  std::vector<SceneObject*> fakeAds;
};

}  // namespace warfleet::screens
