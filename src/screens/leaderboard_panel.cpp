/*
 * Loads the online scores and shows them as one highlighted top player above a list of rows.
 * Refresh guards against overlapping requests and handles the spinner, ShowScores asks the
 * service, and Show replaces the rows. If the service can't be reached, scores that are already
 * visible stay, and otherwise ShowUnreachable gives a reason. RefreshWhenOnline tries again for as
 * long as the message about missing data is visible, so that message also serves as the state that
 * drives the retries.
 */
#include "screens/leaderboard_panel.h"

#include "data/model/application_model.h"
#include "data/model/game_model.h"
#include "data/model/online_start.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "online/agreed.h"
#include "ui/figure.h"

namespace warfleet::screens {

static const RegisterComponents<LeaderboradPanel, LeaderboardPanelScreenController> registered;

void LeaderboradPanel::AddFields(Fields& fields) {
  fields.Add("PlayerName", PlayerName).Child("Name");
  fields.Add("EOL", EOL).Child("Score");
  fields.Add("PlaceNumber", PlaceNumber).Child("Place");
  fields.Add("Captain", Captain).Child("Captain/Image");
}

// Returns the captain in an account name such as "Ann#CaptainExo007#1234", or the default captain if there is none.
static std::string CaptainOf(const std::string& accountName) {
  constexpr size_t numOfDigits = 3;
  constexpr const char* defaultCaptain = "CaptainExo000";
  const size_t mark = accountName.find('#');
  if (mark == std::string::npos) return defaultCaptain;

  const size_t begin = mark + 1;
  // In the example, the marks are at 3 and 17, so this takes the 13 characters from 4. Without a
  // second mark, substr stops at the end of the name.
  const std::string captainName = accountName.substr(begin, accountName.find('#', begin) - begin);
  std::string digits;  // only these are used, because the name comes from another device
  for (const char character : captainName) {
    if (character >= '0' && character <= '9') digits += character;
  }
  // A name such as "Ann#1234" has four digits and no captain, so it gets the default. Shorter
  // numbers are padded below: "7" becomes "CaptainExo007".
  if (digits.empty() || digits.size() > numOfDigits) return defaultCaptain;
  return "CaptainExo" + std::string(numOfDigits - digits.size(), '0') + digits;
}

void LeaderboradPanel::Show(const ILeaderboards::Score& score) {
  // Keeps the part before the first mark, or the whole name if there is no mark.
  const std::string name = score.PlayerName.substr(0, score.PlayerName.find('#'));
  PlayerName->SetText(data::DisplayName(texts::Sanitised(name)));
  EOL->SetText(texts::GroupDigits(static_cast<int64_t>(std::floor(score.Value))));
  // Ranks count from 0, so the best player gets place 1.
  PlaceNumber->SetText(std::to_string(score.Rank + 1));
  Captain->SetSprite(ui::PortraitOf(CaptainOf(score.PlayerName)));
}

void LeaderboardPanelScreenController::AddFields(Fields& fields) {
  fields.Add("TopPlayer", TopPlayer).Child("Top");
  fields.Add("leaderboardPanelPrefab", leaderboardPanelPrefab);
  fields.Add("leaderboardPanelParent", leaderboardPanelParent).Child("List/Content");
  fields.Add("board", board).Child("Board");
  fields.Add("noData", noData).Child("NoData");
  fields.Add("noDataText", noDataText).Child("NoData/Text");
  fields.Add("spinner", spinner).Child("Spinner");
}

// Returns whether the service has sent the scores.
Task<bool> LeaderboardPanelScreenController::ShowScores() {
  constexpr int timeoutMs = 10000;
  const warfleet::Services& services = warfleet::Services::Current();
  try {
    const bool isConnected = co_await services.internet->IsReachable(timeoutMs);
    // If the request throws, Show isn't reached and the old rows survive. An empty list still
    // counts as an answer, and Show then displays the message about missing data.
    if (isConnected) Show(co_await services.leaderboards->GetScores(online::Leaderboard));
    co_return isConnected;
  } catch (const std::exception& exception) {
    log::Message(std::string("No leaderboard: ") + exception.what());
  }
  co_return false;
}

Task<> LeaderboardPanelScreenController::Refresh() {
  // RefreshWhenOnline doesn't wait for Refresh to finish. Its interval of 10 s equals the timeout
  // for reaching the service, so an earlier request may still be running.
  if (_isAsking) co_return;
  _isAsking = true;
  // Noted before the wait, because ShowScores may replace what is visible. The top player has to
  // be checked as well, since a single score of rank 0 leaves the list without rows.
  const bool showsScores = !leaderboardPanelParent->Children().empty() || TopPlayer->GameObject().IsActive();
  // The spinner appears only on a blank panel, so retries behind the message about missing data
  // don't make it flash.
  const bool isEmpty = !showsScores && !noData->IsActive();
  spinner->SetActive(isEmpty);
  const bool isAnswered = co_await ShowScores();
  spinner->SetActive(false);
  if (!isAnswered && !showsScores) ShowUnreachable();
  _isAsking = false;
}

void LeaderboardPanelScreenController::ShowUnreachable() {
  const char* const reason = data::OnlineStart::IsAccountWanted()
                                 ? "ScreensScene/UI/LeaderboardScreen/Offline"
                                 : "ScreensScene/UI/SettingsScreen/DeleteCloudDataQuestion";
  noData->SetActive(true);
  noDataText->SetText(texts::Find(reason));
}

// While the panel is open without data, keeps trying to load the leaderboard.
Task<> LeaderboardPanelScreenController::RefreshWhenOnline() {
  constexpr float checkIntervalInS = 10;
  while (true) {
    co_await GetScene().RealSeconds(*this, checkIntervalInS);
    if (!noData->IsActive()) continue;
    // Signing in isn't awaited, so the refresh below may come too early; the next round then tries
    // again.
    if (!warfleet::Services::Current().authentication->IsSignedIn()) Services().application.Online().Begin();
    Refresh();
  }
}

void LeaderboardPanelScreenController::Show(const std::vector<ILeaderboards::Score>& scores) {
  constexpr size_t maxRows = 20;
  TopPlayer->GameObject().SetActive(false);
  // Goes through a copy, because removing a row can change the parent's list of children during
  // the loop.
  for (SceneObject* const row : std::vector(leaderboardPanelParent->Children())) row->Remove();

  const auto addRow = [this]() -> LeaderboradPanel& {
    return Templates::Clone(*leaderboardPanelPrefab.root, *leaderboardPanelParent).Get<LeaderboradPanel>();
  };
  for (size_t i = 0; i < std::min(scores.size(), maxRows); ++i) {
    // The rank decides, not the position in the list: without a score of rank 0, the top player
    // stays hidden and each score gets a row. The limit of 20 includes the top player, which
    // leaves 19 rows below.
    const bool isFirst = scores[i].Rank == 0;
    LeaderboradPanel& row = isFirst ? *TopPlayer : addRow();
    row.GameObject().SetActive(true);
    row.Show(scores[i]);
  }

  board->SetActive(!scores.empty());
  noData->SetActive(scores.empty());
  // Set even when hidden, because ShowUnreachable may have left another reason in this text.
  noDataText->SetText(texts::Find("ScreensScene/UI/LeaderboardScreen/NoData"));
}

}  // namespace warfleet::screens
