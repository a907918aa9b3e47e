// Joke adverts in the harbour: a scrolling banner, and the full-screen posters that it opens.
#pragma once

#include <vector>

#include "engine/base/random.h"
#include "screens/screen_controller.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::screens {

// Picks advertising lines at random, avoiding recent ones if possible.
class AdvertLines {
 public:
  explicit AdvertLines(Random& random) : _random(random) {}
  int Next();  // returns a number from 1 to 15

 private:
  Random& _random;
  std::vector<int> _recentLines;
};

// Scrolls one line after another through the banner.
class AdvertisingBannerScrollingText final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void setupText();

 private:
  ui::Text* TextBox = nullptr;
  AdvertLines _lines{Random::Shared()};
  float _shownForInS = 0;
};

// Shows an advertiser's portrait beside the banner: a random one each time the menus load.
class FakeAdBanner final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 private:
  std::vector<const Picture*> fakeAds;
};

// Shows a random poster over everything else, with its own music.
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
