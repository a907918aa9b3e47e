/*
 * Publishes errors, reconnection attempts and connection states through the services of the
 * ApplicationController, and checks which popups appear in the scene, where they lie and what they
 * say. The fixture loads the scene and runs a few frames, so that its objects are ready before a
 * test publishes anything. The last tests cover quitting and the end of networked play.
 */
#include "network/meeting/popups.h"

#include <gmock/gmock.h>

#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/objects/scenes.h"
#include "engine/ui/rect.h"

namespace warfleet::network {

namespace {

class PopupsTest : public testing::Test {
 protected:
  PopupsTest() {
    Scenes::Current().Load("Test/Meeting");
    Frames();
  }
  // Networked objects outlive a change of scene, so they are ended explicitly before everything
  // else is removed.
  ~PopupsTest() override {
    DestroyNetworkObjects();
    Scenes::Current().RemoveAll();
  }
  static void Frames() {
    for (int i = 0; i < 3; ++i) Scenes::Current().Frame(0.02);
  }
  MatchServices& Services() { return ApplicationController::Instance()->Services(); }
  // The panels below the manager include hidden ones, which are dropped here. The list is made
  // anew at each call, so positions shift when a panel is closed.
  std::vector<PopupPanel*> Shown() {
    std::vector<PopupPanel*> shown = Scenes::Current().FindObject("PopupPanelManager")->FindAllBelow<PopupPanel>();
    std::erase_if(shown, [](const PopupPanel* panel) { return !panel->IsDisplaying(); });
    return shown;
  }
  static std::string TextOf(const PopupPanel& panel, const std::string& part) {
    return panel.GameObject().Child("Window/" + part).Get<ui::Text>().GetText();
  }
  static float AsideOf(const PopupPanel& panel) {
    return panel.GameObject().Child("Window").Get<ui::Rect>().Offset().x;
  }
  log::Recorder log;
};

}  // namespace

TEST_F(PopupsTest, SayWhatTheServicesRefused) {
  const auto refuse = [&](int reason) {
    const ServiceError error(ServiceError::Kind::Refused, reason, "no");
    Services().lobbies.PublishError(error);
  };
  refuse(ServiceError::LobbyFull);
  refuse(16005);  // nothing that a player could do anything about
  ASSERT_EQ(1u, Shown().size());
  EXPECT_EQ("Failed to join Lobby", TextOf(*Shown()[0], "Title"));
  EXPECT_EQ("Lobby is full and can't accept more players.", TextOf(*Shown()[0], "Message"));

  refuse(ServiceError::LobbyNotFound);
  refuse(ServiceError::Validation);
  ASSERT_EQ(3u, Shown().size());
  // Each further panel is moved aside by 30, so the third one lies at 60.
  EXPECT_EQ(60, AsideOf(*Shown()[2]));
  Shown()[1]->GameObject().Child("Window/Buttons/Confirm").Get<ui::Button>().Click();
  EXPECT_EQ(2u, Shown().size());
  refuse(ServiceError::Unauthorized);
  // After the middle panel is closed, the others remain at 0 and 60. Going by their number, the
  // new one would also get 60 and cover the last, so it has to be placed beyond it.
  EXPECT_EQ(90, AsideOf(*Shown()[2])) << "the newest message should lie over all others";
  EXPECT_EQ("Lobby error", TextOf(*Shown()[2], "Title"));
}

TEST_F(PopupsTest, TheMessageAboutReconnectingCannotBeClosed) {
  Services().reconnects->Publish({0, 2});
  // Attempts count from 0, so {1, 2} reads as "Attempt 2/2". The panel that is already shown gets
  // the new text, and {2, 2} then takes it away, because no attempt is left.
  Services().reconnects->Publish({1, 2});
  ASSERT_EQ(1u, Shown().size());
  EXPECT_EQ("Attempting to reconnect...\nAttempt 2/2", TextOf(*Shown()[0], "Message"));
  EXPECT_FALSE(Shown()[0]->GameObject().Child("Window/Buttons/Confirm").IsActive());
  Services().reconnects->Publish({2, 2});
  EXPECT_TRUE(Shown().empty());
  Services().connectStatus->Publish(ConnectStatus::StartHostFailed);
  Services().connectStatus->Publish(ConnectStatus::Success);
  EXPECT_EQ(1u, Shown().size());
  // The title and the message are logged directly after each other, without a space.
  EXPECT_TRUE(log.Has("Connection FailedStarting host failed."));
}

TEST_F(PopupsTest, QuittingLeavesTheLobbyFirst) {
  // Runs the check that the controller has registered. It is more than a question: if there is a
  // lobby, the check leaves it and refuses to quit this time.
  const auto mayQuit = [] { return Application::QuitChecks().at(ApplicationController::Instance())(); };
  EXPECT_TRUE(mayQuit());
  Services().lobbies.SetRemoteLobby({.Id = "a lobby"});
  EXPECT_FALSE(mayQuit());
  EXPECT_EQ("", Services().localLobby->LobbyID());
  EXPECT_TRUE(mayQuit()) << "the game should be able to quit in the next frame";
}

TEST_F(PopupsTest, NetworkedPlayOutlivesItsSceneUntilItIsEnded) {
  Scenes::Current().Load("Test/Accuracy");
  Frames();
  ASSERT_TRUE(ApplicationController::Instance());
  Services().connectStatus->Publish(ConnectStatus::GenericDisconnect);
  EXPECT_EQ(1u, Shown().size());
  DestroyNetworkObjects();
  EXPECT_FALSE(ApplicationController::Instance());
  Frames();
  EXPECT_FALSE(Scenes::Current().FindObject("UpdateRunner"));
  // Without a manager the call returns null instead of failing, so late messages do no harm.
  EXPECT_EQ(nullptr, PopupManager::ShowPopupPanel("Too late", "Nobody shows it."));
}

}  // namespace warfleet::network
