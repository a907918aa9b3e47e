#include "screens/adverts.h"

#include "battle/scene/music.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"

namespace warfleet::screens {

static const RegisterComponents<AdvertisingBannerScrollingText, FakeAdBanner, FullScreenAdverts> registered;

// Chooses a line at random. If it was shown recently, tries some of the favourites instead, which are the first lines.
// If these were shown recently, too, repeats the last one that it tried.
int AdvertLines::Next() {
  constexpr int numOfLines = 15, numOfFavourites = 7;
  constexpr int maxRetries = 14;
  constexpr size_t maxRecentLines = 14;
  const auto wasShown = [this](int line) { return std::ranges::find(_recentLines, line) != _recentLines.end(); };

  int line = _random.Int(1, numOfLines);
  for (int i = 0; i < maxRetries && wasShown(line); ++i) line = _random.Int(1, numOfFavourites);
  _recentLines.push_back(line);
  if (_recentLines.size() == maxRecentLines) _recentLines.clear();  // from now on, any line may follow
  return line;
}

void AdvertisingBannerScrollingText::AddFields(Fields& fields) {
  fields.Add("TextBox", TextBox).Child("Text");
  fields.Operation("OpenAdvert", [] {
    if (FullScreenAdverts* const adverts = FullScreenAdverts::Current()) adverts->OpenAdvert();
  });
}

constexpr float SlideTimeInS = 0.6f, RestTimeInS = 7;

void AdvertisingBannerScrollingText::OnCreated() {
  setupText();
  _shownForInS = SlideTimeInS;  // so that the first line is visible right away
}

void AdvertisingBannerScrollingText::setupText() {
  TextBox->SetText(texts::Find("Advertising/ScrollingAd/" + std::to_string(_lines.Next())));
  _shownForInS = 0;
}

// Each line slides in, rests until it has been read, and slides out. Right-to-left languages slide to the right.
void AdvertisingBannerScrollingText::ShowFrame(float deltaTime) {
  _shownForInS += deltaTime;
  if (_shownForInS > SlideTimeInS + RestTimeInS + SlideTimeInS) setupText();

  const float toCome = std::max(0.0f, 1 - _shownForInS / SlideTimeInS);
  const float gone = std::max(0.0f, (_shownForInS - SlideTimeInS - RestTimeInS) / SlideTimeInS);
  const float offset = (toCome * toCome - gone * gone) * ui::Rect::Of(GameObject()).Size().x;
  TextBox->GetRect().SetOffset({texts::IsRightToLeft() ? -offset : offset, 0});
}

void FakeAdBanner::AddFields(Fields& fields) { fields.Add("fakeAds", fakeAds); }

void FakeAdBanner::OnCreated() {
  if (!fakeAds.empty()) GameObject().Get<ui::Image>().SetSprite(Random::Shared().Item(fakeAds));
}

static FullScreenAdverts* s_current = nullptr;
FullScreenAdverts* FullScreenAdverts::Current() { return s_current; }
void FullScreenAdverts::OnSwitchedOn() { s_current = this; }
void FullScreenAdverts::OnSwitchedOff() {
  if (s_current == this) s_current = nullptr;
}

void FullScreenAdverts::AddFields(Fields& fields) {
  fields.Add("panel", panel).Child("Panel");
  fields.Add("fakeAds", fakeAds);
  fields.Operation("OpenAdvert", [this] { OpenAdvert(); });
  fields.Operation("CloseAdvert", [this] { CloseAdvert(); });
}

void FullScreenAdverts::OpenAdvert() {
  panel->SetActive(true);
  const SceneObject* const shown = fakeAds.empty() ? nullptr : Random::Shared().Item(fakeAds);
  for (SceneObject* const poster : fakeAds) poster->SetActive(poster == shown);
  battle::MusicPlayer::Current().PlayAdsMusic();
}

void FullScreenAdverts::CloseAdvert() {
  panel->SetActive(false);
  battle::MusicPlayer::Current().PlayScreensSceneMusic();
}

}  // namespace warfleet::screens
