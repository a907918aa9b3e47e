// Tests the publisher's SDK. Each button sends one request, and a transcript lists the requests and their replies.
#include <deque>

#include "engine/base/enums.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/widgets.h"
#include "publisher/channels.h"
#include "publisher/mini_game.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/phones.h"

namespace warfleet::sandbox {

using namespace publisher;

namespace {

using Say = std::function<void(const std::string&)>;

// Wraps a host, and reports every request and reply to the given function.
class OverheardHost final : public IHost {
 public:
  // Takes over the host and puts itself between the host and the receiver of its replies. The
  // function below keeps a pointer to this object, so the object must stay at its address; the
  // channels hold it through a unique_ptr.
  OverheardHost(std::unique_ptr<IHost> host, Say say) : _host(std::move(host)), _say(std::move(say)) {
    // The reply is written before it is passed on, so it stands above anything that its receiver
    // writes in turn.
    _host->reply = [this](std::string_view entryPoint, const std::string& text) {
      _say("   < " + text);
      reply(entryPoint, text);
    };
  }
  // Writes request and answer as one line, which is why the line waits until the host has
  // answered. A method "Foo" with the arguments true and 3 gives "> Foo true 3", and with the
  // answer false "> Foo true 3: false".
  Value Call(std::string_view method, const std::vector<Value>& arguments) override {
    std::string line = "> " + std::string(method);
    for (const Value& argument : arguments) line += " " + std::visit(TextOf{}, argument);
    const Value answer = _host->Call(method, arguments);
    const std::string text = std::visit(TextOf{}, answer);
    // A host that answers with nothing or with an empty text leaves the line without a colon.
    _say(text.empty() ? line : line + ": " + text);
    return answer;
  }

 private:
  // Turns any kind of value into text. The overloads for exact types win over the general one:
  // without the one for bool, true would be written as "1", and std::to_string doesn't take
  // strings at all.
  struct TextOf {
    std::string operator()(std::monostate) const { return {}; }
    std::string operator()(bool value) const { return value ? "true" : "false"; }
    std::string operator()(const std::string& value) const { return value; }
    std::string operator()(auto value) const { return std::to_string(value); }
  };
  const std::unique_ptr<IHost> _host;
  const Say _say;
};

// A channel button creates an SDK interface, and Use connects its callbacks and hands it to the
// SDK manager. The request buttons then talk to the manager, so they reach whichever channel was
// chosen last. Whatever comes back goes through _say to Write.
class PublisherTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("channels", channels);
    fields.Add("panels", panels);
    fields.Add("transcript", transcript);
    fields.Add("gameTime", gameTime);
    fields.Add("panel", panel);
    fields.Add("button", button);
  }

  // _say has to be set first: the channels and panels copy it while they are being added, and a
  // copy made earlier would be an empty function that throws when it is called.
  void OnStart() override {
    // The SDK outlives this scene, so replies may arrive after the transcript is gone.
    _say = [this, live = AliveFlag()](const std::string& line) {
      if (*live) Write(line);
    };
    AddChannelButtons();
    AddAccountPanel();
    AddAdvertsPanel();
    AddOtherPanel();
    // Chooses the first channel as if by hand, so that one is in use before any request can be
    // sent. This needs the buttons added above, since the list must not be empty.
    channels->Children().front()->Get<ui::Button>().Click();
  }

  // The cast drops the fraction, so 12.9 s is shown as 12.
  void ShowFrame(float) override {
    gameTime->SetText("The game has run for " + std::to_string(static_cast<int>(GetScene().GetClock().Time())) + " s");
  }

 private:
  static OrbSDKManager& Sdk() { return OrbSDKManager::Instance(); }

  void AddChannelButtons() {
    const Say say = _say;  // a copy, because the channels outlive this scene
    AddChannel("Android",
               [say] { return OrbSDKInterfaceAndroid(std::make_unique<OverheardHost>(DesktopHost(), say)); });
    AddChannel("Apple", [say] { return OrbSDKInterfaceIOS(std::make_unique<OverheardHost>(IOSSDKManager(), say)); });
    AddChannel("Mini-game", [] { return std::make_unique<MiniGameManager>(); });
    AddChannel("Development", [] { return std::make_unique<OrbSDKInterfaceDefault>(); });
    AddChannel("Without adverts", [] { return std::make_unique<OrbSDKInterfaceNoAd>(); });
  }
  // The channel is made when its button is clicked, not when the button is added. A second click
  // on the same button therefore starts again with a fresh one.
  void AddChannel(const char* name, const std::function<std::unique_ptr<OrbSDKInterface>()>& make) {
    AddButton(*channels, name, [this, name, make] { Use(name, make()); });
  }

  // The functions in these panels ask for Sdk() and its interface at the moment of the click. A
  // stored reference to the interface would still point to the old channel after a change.
  void AddAccountPanel() {
    AddPanel("Account",
             {
                 {"Login", [] { Sdk().Login(); }},
                 {"Logout", [] { Sdk().LogOut(); }},
                 {"SwitchAccount", [] { Sdk().SwitchAccount(); }},
                 {"ShowAchievementUI", [] { Sdk().Interface().ShowAchievementUI(); }},
                 {"SetAchievementProgress", [] { Sdk().Interface().SetAchievementProgress("achievementId", 1); }},
             });
  }

  void AddAdvertsPanel() {
    // Both kinds of video share these outcomes. Their buttons capture them by value, because these
    // variables are gone when this method returns, long before a click.
    const auto earned = CallbackSaying("The reward is earned."), missed = CallbackSaying("There is no reward.");
    AddPanel("Adverts",
             {
                 {"ShowSplash", [this] { Sdk().ShowSplash(Told("splash")); }},
                 {"ShowInters", [this] { Sdk().ShowInters(Told("interstitial")); }},
                 {"ShowBanner", [this] { Sdk().ShowBanner(/*position=*/"0", Told("banner")); }},
                 {"HiddenBanner", [] { Sdk().Interface().HideBanner(); }},
                 {"ShowBigNative", [this] { Sdk().ShowBigNative(Told("large picture")); }},
                 {"HiddenBigNative", [] { Sdk().Interface().hideBigNative(); }},
                 {"ShowRewardVideo", [=, this] { Sdk().ShowReward(earned, missed, Told("video")); }},
                 {"ShowHiddenRewardVideo", [=, this] { Sdk().ShowHidenVideo(earned, missed, Told("hidden video")); }},
                 {"ShowIcon", [this] { Sdk().ShowFloatIcon(0.7f, 0.3f, Told("icon")); }},
                 {"HiddenIcon", [] { Sdk().Interface().HideFloatIcon(); }},
             });
  }

  void AddOtherPanel() {
    // Saving, loading and clearing name the same archive, so that loading asks for what saving has
    // stored.
    constexpr const char *chineseInsult = "sb", *archive = "1";
    // Contains Chinese as well as Latin letters, so the transcript also shows whether such text
    // comes back intact.
    constexpr const char* savedGame = "存档的游戏数据/Game data to be archived";
    // The quotation marks make an empty reply visible: it appears as two marks with nothing
    // between them.
    const auto tellGame = [say = _say](const std::string& data) { say("The saved game: \"" + data + "\""); };
    AddPanel("Other", {
                          {"GetObbDownloadUrl", [this] { Sdk().getGameObbRes("1.0.1", TextAfter("Resources: ")); }},
                          {"BlockdWords", [this] { Sdk().GetBlockedWords(chineseInsult, WhetherBlocked()); }},
                          {"SaveGame", [tellGame] { Sdk().SetGameArchive(archive, savedGame, tellGame); }},
                          {"LoadGame", [tellGame] { Sdk().GetGameArchive(archive, tellGame); }},
                          {"ClearGameData", [tellGame] { Sdk().ClearGameArchive(archive, tellGame); }},
                          {"UmcustomEvent", [] { Sdk().UmCustomeEvent("eventname"); }},
                          {"UmcustomEvents", [] { Sdk().UmCustomeEvent("shop", {{"coin", "3"}, {"level", "54"}}); }},
                          {"GetChannelvalue", [this] { TellChannel(Sdk().Interface().requestChannelValue()); }},
                          {"SelectmutualPush", [] { Sdk().Interface().CentermutualPush(OrbSDKInterface::Select); }},
                          {"CentermutualPush", [] { Sdk().Interface().CentermutualPush(OrbSDKInterface::Centre); }},
                          {"HiddenMutualPush", [] { Sdk().Interface().CentermutualPush(OrbSDKInterface::Hide); }},
                      });
  }

  // Connects all callbacks before the manager receives the channel, since the channel may report
  // something as soon as it is in use, and because the pointer is empty after the move. The
  // heading is written first, so that whatever the channel reports stands below its name.
  void Use(const std::string& name, std::unique_ptr<OrbSDKInterface> channel) {
    _say("--- " + name);
    channel->OnLoginSuccess = TextAfter("Logged in: ");
    channel->OnLoginFail = CallbackSaying("The login failed.");
    channel->OnLoginOut = CallbackSaying("Logged out.");
    channel->OnSwitchAccount = TextAfter("Now playing: ");
    channel->OnInitSDKSuccessful = CallbackSaying("The SDK is ready.");
    Sdk().Use(std::move(channel));
  }

  void TellChannel(int channel) const { _say("The channel is " + std::to_string(channel)); }

  // These return callbacks that write to the transcript: a line, a text that they receive, or an outcome.
  std::function<void()> CallbackSaying(const std::string& line) const {
    // Copies _say and the line instead of capturing this, as the SDK may call back after this
    // object is gone. The copy of _say carries the flag that then keeps it from writing.
    return [say = _say, line] { say(line); };
  }
  OrbSDKManager::TextCallback TextAfter(const std::string& intro) const {
    return [say = _say, intro](const std::string& text) { say(intro + text); };
  }
  // The first flag decides whether the second means anything: if the text wasn't checked,
  // hasBlockedWord is ignored.
  std::function<void(bool, bool)> WhetherBlocked() const {
    return [say = _say](bool wasChecked, bool hasBlockedWord) {
      if (!wasChecked) return say("The text was not checked.");
      say(hasBlockedWord ? "The text contains a blocked word." : "The text contains no blocked word.");
    };
  }
  // Makes the four outcomes of one advert. Told("banner") yields "The banner is shown." and so on.
  // They are matched by position, so their order has to follow the members of AdCallbacks.
  AdCallbacks Told(const std::string& advert) const {
    // May capture by reference, because it is called just within this method; the callbacks that
    // it returns own their text.
    const auto tell = [&](const char* outcome) { return CallbackSaying("The " + advert + outcome); };
    return {tell(" is shown."), tell(" can't be shown."), tell(" was clicked."), tell(" is closed.")};
  }

  // The panel's template needs a child "Title", and the button's template a child "Label", both
  // with a text.
  void AddPanel(const char* title, const std::vector<std::pair<const char*, std::function<void()>>>& requests) {
    SceneObject& added = Templates::Clone(*panel.root, *panels);
    added.Child("Title").Get<ui::Text>().SetText(title);
    for (const auto& [name, ask] : requests) AddButton(added, name, ask);
  }
  void AddButton(SceneObject& parent, const char* name, std::function<void()> ask) {
    SceneObject& added = Templates::Clone(*button.root, parent);
    added.name = name;
    added.Child("Label").Get<ui::Text>().SetText(name);
    Listen(added.Get<ui::Button>().Clicked(), std::move(ask));
  }

  // Keeps the latest 26 entries: the 27th pushes out the first. The text is then put together
  // again from all that remain. An entry counts once even if it contains line breaks, so the
  // transcript can be taller than 26 rows.
  void Write(const std::string& line) {
    constexpr size_t maxLines = 26;
    _lines.push_back(line);
    if (_lines.size() > maxLines) _lines.pop_front();
    std::string text;
    for (const std::string& told : _lines) text += told + "\n";
    transcript->SetText(text);
  }

  SceneObject *channels = nullptr, *panels = nullptr;
  ui::Text *transcript = nullptr, *gameTime = nullptr;
  Template<ui::Text> panel;
  Template<ui::Button> button;
  // The one way into the transcript. Copies of it may outlive this object.
  Say _say;
  std::deque<std::string> _lines;
};

const RegisterComponents<PublisherTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
