// The game inside another app: when the server's rules allow adverts, and the login to that server.
#include "publisher/mini_game.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <mutex>
#include <thread>

#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/scenes.h"
#include "publisher/game_setting.h"

namespace warfleet::publisher {
namespace {

using testing::ElementsAre;

// Counts how often it is loaded and shown; the test decides whether loading succeeds.
class FakeUnit final : public PaxAdInterface {
 public:
  // The counters are shared by reference, so the totals cover units of different kinds;
  // `loadsWell` is copied, so a test must set it before the unit is made.
  explicit FakeUnit(int& shown, int& loads, bool loadsWell) : _shown(shown), _loads(loads), _loadsWell(loadsWell) {}
  void hide() override {}
  using PaxAdInterface::OnClose;

 protected:
  void load(const std::string&) override {
    ++_loads;
    OnLoad(_loadsWell);
  }
  void show(Vector2) override { ++_shown; }

 private:
  int &_shown, &_loads;
  const bool _loadsWell;
};

class PacingTest : public testing::Test {
 protected:
  // `rules` becomes the last member of the object, right after a comma, so it must hold at least
  // one `"name": value` pair and no trailing comma. Banners, interstitials and videos are all
  // switched on here.
  void Configure(const std::string& rules) {
    control.analysisPaxControlData(
        R"({"advertSwitch": true, "adSwitch": {"bannerSwitch": true, "intersSwitch": true, "videoSwitch": true}, "ip": null,
        "advertIdMini": {"bannerAdvertId": "a;b", "intersAdvertId": "c", "incentiveVideoAdvertId": "d"}, )" +
        rules + "}");
  }
  // Calls `ask` every 0.9 s and returns the numbers of the calls that showed an advert. Whole seconds would coincide
  // with the ends of the pauses.
  std::vector<int> ShownAt(int requests, const std::function<void()>& ask) {
    std::vector<int> at;
    for (int i = 1; i <= requests; ++i) {
      const int before = shown;
      ask();
      Scenes::Current().Frame(0.9f);
      if (shown > before) at.push_back(i);
    }
    return at;
  }

  log::Recorder log;
  int shown = 0, loads = 0;
  bool loadsWell = true;
  std::vector<std::string> rewards;
  std::vector<AdParams> results;
  std::map<PaxAdType, FakeUnit*> units;
  // The factory hands each unit over to the control, and `units` keeps plain pointers for raising
  // events. The control is declared last and so destroyed first, while the fields its callbacks
  // use still exist.
  PaxControl control{[this](PaxAdType type) {
                       auto unit = std::make_unique<FakeUnit>(shown, loads, loadsWell);
                       units[type] = unit.get();
                       return unit;
                     },
                     [this](const AdParams& result) { results.push_back(result); },
                     [this](const std::string& code) { rewards.push_back(code); }};
};

TEST_F(PacingTest, InterstitialsComeByNumberAndTime) {
  const auto ask = [this] { control.showInterst(""); };
  Configure(R"("adIntersControl": {"startNum": 3, "intervalNum": 2})");
  // The first 3 requests are passed over, then every second one shows an advert: 3 + 2 = 5, then 7
  // and 9.
  EXPECT_THAT(ShownAt(9, ask), ElementsAre(5, 7, 9));
  Configure(R"("adIntersControl": {"intervalTime": 3})");
  // Request n comes 0.9 * n s after that advert: the third, at 2.7 s, is too early for a pause of
  // 3 s, and the fourth, at 3.6 s, is not. Four more requests take another 3.6 s, hence 8.
  EXPECT_THAT(ShownAt(9, ask), ElementsAre(4, 8));  // the last advert of the first part was shown 0.9 s ago
}

TEST_F(PacingTest, KindsOfInterstitialsFollowTheirRatios) {
  // Counts ordinary interstitials: no other kind is switched on, so no other is ever loaded.
  const auto countInterstitials = [this](const std::string& ratios) {
    Configure(R"("adCombineControl": {"enableSwitch": true, )" + ratios + "}");
    int count = 0;
    for (int i = 0; i < 1000; ++i) count += control.getIntersFlag();
    return count;
  };
  // 30 out of 30 + 70 makes about 300 of 1000 draws. The standard deviation is about 14, so a
  // margin of 100 practically rules out failures by chance.
  EXPECT_NEAR(300, countInterstitials(R"("intersRatio": 30, "intersVideoRatio": 70)"), 100);
  EXPECT_EQ(0, countInterstitials(R"("intersRatio": 0, "nativeIntersRatio": 30, "intersVideoRatio": 70)"));
}

TEST_F(PacingTest, HiddenVideosHaveALimitAndSayWhenThereIsNone) {
  Configure(R"("adIncentiveVideoControl": {"enableSwitch": true, "startNum": 1, "intervalTime": 1, "limitNum": 2})");
  // Request 1 is used up by `startNum`. Request 2 shows a video, 3 comes only 0.9 s later, within
  // the pause of 1 s, and 4 comes after 1.8 s. That reaches the limit of 2, so the 7 requests
  // without a video yield "0".
  EXPECT_THAT(ShownAt(9, [this] { control.showHiddenVideo(""); }), ElementsAre(2, 4));
  EXPECT_EQ(std::vector<std::string>(7, "0"), rewards);
}

TEST_F(PacingTest, BannersStopWhenEnoughHaveBeenClosed) {
  Configure(R"("adBannerControl": {"maxCloseNum": 2})");
  EXPECT_THAT(ShownAt(4,
                      [this] {
                        control.showBnner("");
                        units[PaxAdType::Banner]->OnClose();
                      }),
              ElementsAre(1, 2));
  EXPECT_EQ(AdParams::AD_TYPE_BANNER, results.back().adType);
}

TEST_F(PacingTest, WhatDoesNotLoadIsTriedTenTimes) {
  loadsWell = false;
  Configure(R"("adBannerControl": {})");
  for (int i = 0; i < 100; ++i) Scenes::Current().Frame(1);
  // Three kinds of advert with ten attempts each. The 100 frames leave room for more, so the total
  // also shows that the attempts end.
  EXPECT_EQ(30, loads);
  EXPECT_FALSE(control.getIntersFlag());
}

TEST_F(PacingTest, AFaultyConfigurationChangesNothing) {
  Configure(R"("adIntersControl": {"startNum": 7})");
  // The fourth text is wrong only in its `startNum`, and the last is well-formed but has nothing
  // besides the switch; the 7 must survive these too.
  for (const char* const faulty :
       {"", "[]", R"({"advertSwitch": 3})", R"({"advertSwitch": true, "adIntersControl": {"startNum": "x"}})",
        R"({"advertSwitch": false})"}) {
    control.analysisPaxControlData(faulty);
    EXPECT_EQ(7, control.Params().adIntersControl.startNum) << faulty;
  }
}

// Answers each path with a fixed text, and records the requests.
class WebServer {
 public:
  explicit WebServer(std::map<std::string, std::string> answers)
      : _answers(std::move(answers)), _socket(::socket(AF_INET, SOCK_STREAM, 0)) {
    // The port stays 0, so the system picks a free one, which `getsockname` reads back below.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof(address);
    if (::bind(_socket, reinterpret_cast<sockaddr*>(&address), length) || ::listen(_socket, 8))
      throw std::runtime_error("no server");
    ::getsockname(_socket, reinterpret_cast<sockaddr*>(&address), &length);
    _address = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    _thread = std::thread([this] { Serve(); });
  }
  // On Linux, shutting down the listening socket makes the blocked `accept` fail, which ends the
  // loop in Serve. The descriptor is closed only after the join, because its number could
  // otherwise be reused while the thread still accepts on it.
  ~WebServer() {
    ::shutdown(_socket, SHUT_RDWR);
    _thread.join();
    ::close(_socket);
  }
  const std::string& Address() const { return _address; }
  std::vector<std::string> Requests() {
    const std::lock_guard lock(_mutex);
    return _requests;
  }

 private:
  void Serve() {
    for (int client; (client = ::accept(_socket, nullptr, nullptr)) >= 0; ::close(client)) {
      std::string request;
      char buffer[4096];
      // A request is whole once the blank line has come and, if a length is given, that many bytes
      // follow it. With the blank line at 100 and a length of 5, that takes 100 + 4 + 5 = 109
      // bytes. The 16 skips "Content-Length: ".
      const auto isWhole = [&] {
        const size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
        return head != std::string::npos &&
               (length == std::string::npos || request.size() >= head + 4 + std::stoul(request.substr(length + 16)));
      };
      for (ssize_t count; !isWhole() && (count = ::recv(client, buffer, sizeof(buffer), 0)) > 0;)
        request.append(buffer, count);
      const size_t from = request.find('/'), to = request.find_first_of(" ?", from);
      const auto answer = _answers.find(request.substr(from, to - from));
      // An unknown path still gets HTTP status 200; the failure is only in the JSON text.
      const std::string text = answer == _answers.end() ? R"({"status": 500})" : answer->second;
      const std::string reply =
          "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(text.size()) + "\r\n\r\n" + text;
      // The request is recorded before the reply goes out, so a client that has its reply will
      // find its request in the list.
      const std::lock_guard lock(_mutex);
      _requests.push_back(request);
      ::send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
    }
  }
  const std::map<std::string, std::string> _answers;
  const int _socket;
  std::string _address;
  // Guards `_requests`, which both threads use; the answers and the address are settled before the
  // thread starts.
  std::mutex _mutex;
  std::vector<std::string> _requests;
  std::thread _thread;
};

class MiniGameTest : public testing::Test {
 protected:
  MiniGameTest() { Scenes::Current().Make("MiniGame").AddObject("GameSetting").Add<GameSetting>(); }
  ~MiniGameTest() override {
    Scenes::Current().RemoveAll();
    // A login leaves its advert configuration under this key, and the next test's logins would
    // otherwise find adverts there.
    Preferences::Current().Remove("AdConfigData");
  }
  // Returns the outcome of a login, after waiting for the advert configuration that follows it.
  std::string LogIn(const std::string& address) {
    Scenes::Current().FindFirst<GameSetting>()->serverAddress = address;
    MiniGameManager channel;
    std::string outcome;
    channel.OnLoginSuccess = [&](const std::string&) { outcome = "in"; };
    channel.OnLoginFail = [&] { outcome = "failed"; };
    channel.Login();
    // The wait is at most 400 rounds: 4 s of game time and at least 2 s of real time, in which the
    // server's thread can answer. A login that succeeds without adverts uses all of it, since only
    // a failure or a ready video ends it early.
    const auto isDone = [&] { return outcome == "failed" || channel.getVideoFlag(); };
    for (int i = 0; i < 400 && !isDone(); ++i) {
      Scenes::Current().Frame(0.01);
      ::usleep(5000);
    }
    return outcome + (channel.getVideoFlag() ? ", with adverts" : "");
  }
  log::Recorder log;
};

TEST_F(MiniGameTest, TheServerLogsInAndSaysWhichAdvertsThereAre) {
  const std::string login = "/api/velmora-orbsdk-server/mobile/login/getMiniToken",
                    adverts = "/api/velmora-orbsdk-advert/mobile/advert/downAdConfigure";
  const std::string player = R"({"status": 200, "data": {"token": "secret", "userId": "7"}})";
  {
    WebServer server(
        {{login, player},
         {adverts,
          R"({"status": 200, "data": {"advertSwitch": true, "adSwitch": {"videoSwitch": true}, "advertIdMini": {"incentiveVideoAdvertId": "x"}}})"}});
    EXPECT_EQ("in, with adverts", LogIn(server.Address()));
    const std::vector<std::string> requests = server.Requests();
    // The login has to come first, because the second request carries the token that it returned.
    ASSERT_EQ(2u, requests.size());
    EXPECT_THAT(requests[0], testing::HasSubstr(std::string("\r\n\r\nchannelId=0&extension=&gameVersion=") +
                                                Device::applicationVersion + "&sdkVersionCode=0"));
    EXPECT_THAT(requests[1], testing::HasSubstr("Authorization: secret"));
    EXPECT_FALSE(log.Has("secret"));
  }
  {
    WebServer withoutAdverts({std::pair(login, player)});
    EXPECT_EQ("in, with adverts", LogIn(withoutAdverts.Address()));  // from the configuration saved at the last login
  }
  WebServer broken({});
  EXPECT_EQ("failed", LogIn(broken.Address()));
  // 200,000 nested brackets would exhaust the stack of a parser that recurses without a limit; the
  // login should simply fail.
  WebServer endless({std::pair(login, R"({"status": )" + std::string(200'000, '[') + std::string(200'000, ']') + "}")});
  EXPECT_EQ("failed", LogIn(endless.Address()));
  EXPECT_EQ("failed", LogIn(""));
  EXPECT_EQ("failed", LogIn("http://example.org"));  // plain HTTP is allowed only to this machine
}

}  // namespace
}  // namespace warfleet::publisher
