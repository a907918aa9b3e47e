// Requests to the app that hosts the game on a phone, its answers, and what the game does with them.
#include <gmock/gmock.h>

#include "battle/buildables/units/unit.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/ui/widgets.h"
#include "player.h"
#include "publisher/channels.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/phones.h"

namespace warfleet::publisher {
namespace {

using testing::ElementsAre;
using Texts = std::vector<std::string>;

// Records each request, and answers when the test says so.
class FakeHost final : public IHost {
 public:
  // Tests give the host away to an interface, so the constructor leaves a pointer to it in
  // `known`. Making another FakeHost redirects that pointer.
  explicit FakeHost(FakeHost*& known) { known = this; }
  // Requests come through ReceiveMessage as a number and a text, and are kept as "5 data". Other
  // methods return true, or throw once `isBroken` is set; recording a request goes on even then.
  Value Call(std::string_view method, const std::vector<Value>& arguments) override {
    if (method != ReceiveMessage) return isBroken ? throw std::runtime_error("the host is broken") : Value(true);
    asked.push_back(std::to_string(std::get<int64_t>(arguments.at(0))) + " " + std::get<std::string>(arguments.at(1)));
    return {};
  }
  // The message is put between the quotes unchanged, so quotes inside it must already be escaped.
  // Answers are numbered separately from requests: request 8 asks to leave, while answer 8 brings
  // resources.
  void Answer(int type, const std::string& message) {
    reply(RecieveMessageFromAndroid, R"({"type": )" + std::to_string(type) + R"(, "msg": ")" + message + "\"}");
  }

  Texts asked;
  bool isBroken = false;
};

class SDKTest : public testing::Test {
 protected:
  SDKTest() {
    Scenes::Current().GetClock().SetTimeScale(1);  // an earlier test may have left it at 0
    Sdk().Use(OrbSDKInterfaceAndroid(std::make_unique<FakeHost>(host)));
  }
  ~SDKTest() override {
    Scenes::Current().RemoveAll();
    Scenes::Current().GetClock().SetTimeScale(1);
  }
  static OrbSDKManager& Sdk() { return OrbSDKManager::Instance(); }
  static OrbSDKInterface& Interface() { return Sdk().Interface(); }

  log::Recorder log;
  FakeHost* host = nullptr;
};

TEST_F(SDKTest, RequestsHaveACodeAndAMessage) {
  Sdk().ShowBanner("top");
  Sdk().ShowReward({}, {}, {}, "data");
  Sdk().ShowFloatIcon(0.5f, 0.25f);
  Sdk().UmCustomeEvent("start");
  Sdk().UmCustomeEvent("shop", {{"coin", "3"}, {"level", "54"}});
  Interface().callSpecialFinc(CallSpecialFinc::TAPTAPSHARE);
  Sdk().SetGameArchive("1_2", "saved", {});
  Sdk().GetBlockedWords("", {});
  Interface().setVibrator(300);
  Interface().CentermutualPush(OrbSDKInterface::Select);
  // A reward's data is sent bare, while a banner's is wrapped in JSON. An archive's ID and content
  // are joined by an underscore, although this ID contains one itself, and an empty word becomes
  // "default".
  EXPECT_THAT(host->asked,
              ElementsAre(R"(4 {"postion":"top","data":""})", "5 data", R"(34 {"PosX":0.5,"PosY":0.25,"data":""})",
                          R"(20 {"eventId":"start"})", R"(20 {"eventId":"shop","data":{"coin":"3","level":"54"}})",
                          R"(33 {"funname":"TaptapShare"})", "25 1_2_saved", "30 default", "28 300", "37 2"));
  host->isBroken = true;
  // An exception from the host must turn into a neutral value and a line in the log.
  EXPECT_FALSE(Interface().getVideoFlag());
  EXPECT_EQ("", Interface().requestDeviceID());
  EXPECT_TRUE(log.Has("the host is broken"));
}

TEST_F(SDKTest, AnswersReachTheCaller) {
  Texts heard;
  const auto hear = [&](const std::string& name) {
    return [&heard, name](const std::string& message) { heard.push_back(name + message); };
  };
  // Both login handlers ask the manager for its state, which shows that it is updated before they
  // are called.
  Interface().OnLoginSuccess = [&](const std::string& player) {
    heard.push_back(player + (Sdk().IsLogin() ? " is in" : ""));
  };
  Interface().OnLoginOut = [&] { heard.push_back(Sdk().IsLogin() ? "still in" : "out"); };
  Sdk().getGameObbRes("1", hear("resources "));
  Sdk().GetGameArchive("1", hear("archive "));
  Sdk().GetBlockedWords("word", [&](bool reqSuccess, bool isContain) {
    heard.push_back(reqSuccess && !isContain ? "a fine word" : "?");
  });
  Sdk().ShowBanner("0", {.onAdShowFailed = [&] { heard.push_back("no banner"); },
                         .OnAdClosed = [&] { heard.push_back("banner closed"); }});

  host->Answer(2, "Ann");
  host->reply("", R"({"type": "9", "msg": ""})");
  host->Answer(8, "here");
  host->Answer(12, R"({\"gameArchive\": \"saved\"})");
  // The first part says that the check succeeded, the second that the word contains nothing
  // blocked. Case does not matter, and the third part is ignored.
  host->Answer(13, "True_FALSE_more");
  // Status 502 reports a failure and 507 a closing. One banner receives both, so the failure must
  // not discard its other callback. The numbers may come with or without quotes.
  host->Answer(14, R"({\"adType\": 2, \"adStatus\": \"502\"})");
  host->Answer(14, R"({\"adType\": \"2\", \"adStatus\": 507})");
  EXPECT_THAT(heard, ElementsAre("Ann is in", "out", "resources here", "archive saved", "a fine word", "no banner",
                                 "banner closed"));

  heard.clear();
  // The login handler is still attached, so a misread text would show up in `heard`. 4294967298 is
  // 2^32 + 2: cut to 32 bits, it would pass for a login. The last text breaks off after the word
  // "token", which must not get into the log with the error.
  for (const char* const nonsense :
       {"", "[]", "{}", R"({"type": 2})", R"({"type": "two", "msg": ""})", R"({"type": 2, "msg": 2})",
        R"({"type": 13, "msg": "true"})", R"({"type": 13, "msg": "yes_no"})", R"({"type": 14, "msg": "no advert"})",
        R"({"type": 14, "msg": "{\"adType\": \"big\"}"})", R"({"type": 12, "msg": "[]"})", R"({"type": 99, "msg": ""})",
        R"({"type": 4294967298, "msg": "Ann"})", R"({"type": 2, "msg": "the player's token)"}) {
    EXPECT_NO_THROW(host->reply("", nonsense));
  }
  EXPECT_TRUE(heard.empty());
  EXPECT_FALSE(log.Has("token"));
}

TEST_F(SDKTest, ApplesHostCallsTheGameByName) {
  Sdk().Use(OrbSDKInterfaceIOS(std::make_unique<FakeHost>(host)));
  Texts heard;
  Interface().OnLoginSuccess = [&](const std::string& player) { heard.push_back(player); };
  Interface().OnBannerResult = [&](const AdParams& result) { heard.push_back(result.platform + result.adSource); };
  host->reply("LogoInCallBack", "Ann");
  Sdk().ShowReward([&] { heard.push_back("reward"); }, {});
  host->reply("ShowVideoCallBack", "");
  // The source "007" is read as a number, hence "ios7". The next result lacks the code and the
  // source and is dropped, and the unknown name after it is ignored.
  host->reply("OnAdStatusResult", R"({"adCode": "", "adSource": "007", "adType": 2, "adStatus": 504})");
  host->reply("OnAdStatusResult", R"({"adType": 2, "adStatus": 504})");
  host->reply("Nothing", "");
  EXPECT_THAT(heard, ElementsAre("Ann", "reward", "ios7"));
  EXPECT_TRUE(Sdk().IsLogin());
  host->reply("LogoOutCallBack", "");
  EXPECT_FALSE(Sdk().IsLogin());
}

TEST_F(SDKTest, ARewardedVideoStopsTheGameAndLetsItGoOn) {
  struct Case {
    const char* name;
    std::function<void(FakeHost&)> answer;
    int successes, failures;
  };
  // The clock stands at 0 during a video, so the limit on waiting has to count the seconds of the
  // frames, not game time.
  const auto run = [](double seconds) {
    for (double passed = 0; passed < seconds; passed += 0.5) Scenes::Current().Frame(0.5);
  };
  // A reward is granted once even if the host confirms it twice. After 15 s without an answer the
  // video has failed, but a late confirmation still earns the reward, so the last case has one
  // failure and one success.
  const Case cases[] = {
      {"earned, and said twice", [](FakeHost& host) { host.Answer(7, "1"), host.Answer(7, "1"); }, 1, 0},
      {"not earned", [](FakeHost& host) { host.Answer(7, "0"); }, 0, 1},
      {"something else", [](FakeHost& host) { host.Answer(7, "2"); }, 0, 0},
      {"nothing at all", [&](FakeHost&) { run(15); }, 0, 1},
      {"closed without a word",
       [&](FakeHost& host) {
         // Status 504 lifts the time limit: 60 s later the game still stands. Status 507 without a
         // reward then leads to a failure within 5 s.
         host.Answer(14, R"({\"adType\": 4, \"adStatus\": 504})");
         run(60);
         EXPECT_EQ(0, Scenes::Current().GetClock().TimeScale());
         host.Answer(14, R"({\"adType\": 4, \"adStatus\": 507})");
         run(5);
       },
       0, 1},
      {"earned, but confirmed late", [&](FakeHost& host) { run(15), host.Answer(7, "1"), host.Answer(7, "1"); }, 1, 1},
  };
  Clock& clock = Scenes::Current().GetClock();
  for (const Case& video : cases) {
    SCOPED_TRACE(video.name);
    // A scale other than 1 shows that the earlier scale is restored, not just the normal one.
    clock.SetTimeScale(2);
    int successes = 0, failures = 0;
    Sdk().ShowReward([&] { ++successes; }, [&] { ++failures; });
    EXPECT_EQ(0, clock.TimeScale());
    video.answer(*host);
    EXPECT_EQ(2, clock.TimeScale());
    EXPECT_EQ(video.successes, successes);
    EXPECT_EQ(video.failures, failures);
  }
}

TEST_F(SDKTest, NothingMovesInABattleWhileAVideoIsWatched) {
  Scenes::Current().Load("Test/Dogfight");
  PlayFor(2);
  const SceneObject& fighter = Scenes::Current().FindFirst<battle::Unit>()->GameObject();
  // Compares positions 30 frames apart. The first check proves that the fighter moves at all,
  // without which standing still during the video would mean nothing.
  const auto fliesOn = [&] {
    const Vector2 before = fighter.WorldPosition();
    PlayFor(0.5);
    return (fighter.WorldPosition() - before).Length() > 0.1f;
  };
  EXPECT_TRUE(fliesOn());
  Sdk().ShowReward({}, {});
  EXPECT_FALSE(fliesOn());
  host->Answer(7, "1");
  EXPECT_TRUE(fliesOn());
}

TEST_F(SDKTest, APhonesBackKeyAsksItsHostWhetherToLeave) {
  Scenes::Current().RemoveAll();
  Scenes::Current().Make("Phone").AddObject("GameSetting").Add<GameSetting>().appChannelType = ChannelType::Android;
  // The new host's list starts empty, so the request to leave must be the one thing asked. Its
  // message is empty, hence the space after the 8.
  Sdk().Use(OrbSDKInterfaceAndroid(std::make_unique<FakeHost>(host)));
  PlayFor(0.2, InputScript("0.1 key Escape"));
  EXPECT_THAT(host->asked, ElementsAre("8 "));
}

TEST_F(SDKTest, WithoutAdvertsEveryRewardIsEarnedAtOnce) {
  Sdk().Use(std::make_unique<OrbSDKInterfaceNoAd>());
  Texts heard;
  // No frame runs in this test, so the rewards must come within the calls themselves.
  Sdk().ShowReward([&] { heard.push_back("reward"); }, [&] { heard.push_back("none"); });
  Sdk().ShowHidenVideo([&] { heard.push_back("hidden reward"); }, [&] { heard.push_back("none"); });
  EXPECT_THAT(heard, ElementsAre("reward", "hidden reward"));
  EXPECT_EQ(1, Scenes::Current().GetClock().TimeScale());
}

TEST_F(SDKTest, TheHostInTheProgramKeepsArchivesAndHasPlaceholdersForAdverts) {
  Sdk().Use(OrbSDKInterfaceAndroid(DesktopHost()));
  Texts heard;
  const auto hear = [&](const std::string& text) { heard.push_back(text); };
  // A button that is missing ends only this lambda, not the test. One that is still there 0.1 s
  // after the click means that the video has not closed.
  const auto press = [&](const char* path) {
    const SceneObject* const button = Sdk().GameObject().FindChild(path);
    ASSERT_TRUE(button && button->IsActiveInScene()) << path;
    button->Get<ui::Button>().Click();
    PlayFor(0.1);
    EXPECT_FALSE(button->IsActiveInScene()) << path;
  };
  Sdk().Login();
  Sdk().SetGameArchive("1", "saved", hear);
  PlayFor(0.1);
  // Asked before the clearing but without a frame in between, so the saved text must still arrive;
  // the clearing then answers with an empty one.
  Sdk().GetGameArchive("1", hear);
  Sdk().ClearGameArchive("1", hear);
  PlayFor(0.1);
  EXPECT_TRUE(Sdk().IsLogin());
  // "Close" earns the reward and "Skip" does not; either way the result is heard before the
  // closing.
  for (const char* const button : {"Close", "Skip"}) {
    Sdk().ShowReward([&] { hear("earned"); }, [&] { hear("not earned"); }, {.OnAdClosed = [&] { hear("closed"); }});
    press(("PlaceholderAdverts(Clone)/Video/Panel/Buttons/" + std::string(button)).c_str());
  }
  EXPECT_THAT(heard, ElementsAre("saved", "saved", "", "earned", "closed", "not earned", "closed"));
}

TEST_F(SDKTest, EveryChannelTakesEveryRequest) {
  Scenes::Current().Load("Test/Publisher");
  PlayFor(0.1);
  const SceneObject& scene = *Scenes::Current().FindObject("Panels");
  for (const SceneObject* const channel : scene.Child("Channels").Children()) {
    SCOPED_TRACE(channel->name);
    channel->Get<ui::Button>().Click();
    for (ui::Button* const request : scene.Child("Requests").FindAllBelow<ui::Button>()) {
      request->Click();
      PlayFor(0.05);
      if (const SceneObject* const skip = Scenes::Current().FindObject("Skip"))
        // The request has opened a video.
        skip->Get<ui::Button>().Click();
    }
    PlayFor(0.1);
    EXPECT_EQ(1, Scenes::Current().GetClock().TimeScale());
  }
  for (const log::Line& line : log.Lines()) EXPECT_NE(log::Level::Error, line.level) << line.text;
  // These are looked up in the log of the whole run, so it is enough if one of the channels has
  // produced each answer.
  for (const char* const answer :
       {"answers 2", "answers 7: 0", "answers 8: ", "answers 9: ", "answers 12: ", "answers 13: ", "answers 14: "}) {
    EXPECT_TRUE(log.Has(answer)) << answer;
  }
}

class FirstInTest : public SDKTest {
 protected:
  // Loads the first scene of an edition and lets its login fail.
  void Begin(ChannelType channel) {
    // Frames of 0 s let the scene work without time passing. The channel is set between them,
    // because the setting is looked up after the first and the requests must be out after the
    // second.
    Scenes::Current().Load("BootScene");
    Scenes::Current().Frame(0);
    Scenes::Current().FindFirst<GameSetting>()->appChannelType = channel;
    Scenes::Current().Frame(0);
    ASSERT_THAT(host->asked, ElementsAre("11 ", "1 "));
    host->Answer(3, "");
    Scenes::Current().Frame(0);
  }
};

TEST_F(FirstInTest, NobodyIsKeptFromPlayingOnTheDesktop) {
  Begin(ChannelType::NoAd);
  EXPECT_TRUE(Scenes::Current().IsLoaded("LandingScene"));
}

TEST_F(FirstInTest, OnAPhoneTheGameBeginsWithALogin) {
  Begin(ChannelType::Android);
  EXPECT_FALSE(Scenes::Current().IsLoaded("LandingScene"));
  PlayFor(3);
  Scenes::Current().FindObject("Login")->Child("Panel/Login").Get<ui::Button>().Click();
  EXPECT_EQ("1 ", host->asked.back()) << "the login should be requested again";
  host->Answer(2, "Ann");
  // Repeats the answer, as a host may do. The landing scene should still load, and the role's data
  // should still be the last request.
  host->Answer(2, "Ann");
  Scenes::Current().Frame(0);
  EXPECT_TRUE(Scenes::Current().IsLoaded("LandingScene"));
  EXPECT_THAT(host->asked.back(), testing::HasSubstr(R"(39 {"dataType":2,"roleID":)"));
}

}  // namespace
}  // namespace warfleet::publisher
