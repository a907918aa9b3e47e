/*
 * Presents the two captains, their cruisers and the place of the coming battle, and lets the
 * player change the difficulty, start the battle or go back. OnPresenting picks the level or side
 * quest from the application's state, finds its talk and calls the Show methods, which write into
 * the widgets bound in AddFields. OnInitialise has to run before the first presentation, since it
 * collects the sea's images that ShowLight tints. Nothing about the battle is stored here: each
 * presentation reads it from the services again.
 */
#include "screens/trash_screen.h"

#include "battle/hulls/cruiser.h"
#include "battle/scene/music.h"
#include "battle/scene/sky.h"
#include "core/fetchers.h"
#include "core/i_loc_table.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "engine/base/enums.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/cruiser_pictures.h"

namespace warfleet::screens {

static const RegisterComponents<TrashScreenController> registered;

// The paths name children below this screen's object, so renaming one there means changing it
// here. Both portraits lie inside the bubbles, which are bound as well.
void TrashScreenController::AddFields(Fields& fields) {
  fields.Add("sky", sky).Child("Sky");
  fields.Add("coast", coast).Child("Coast");
  fields.Add("sea", sea).Child("Sea");
  fields.Add("playerCruiser", playerCruiser).Child("PlayerCruiser");
  fields.Add("enemyCruiser", enemyCruiser).Child("EnemyCruiser");
  fields.Add("playerCaptain", playerCaptain).Child("PlayerBubble/Captain/Portrait");
  fields.Add("enemyCaptain", enemyCaptain).Child("EnemyBubble/Captain/Portrait");
  fields.Add("advice", advice).Child("Advice/Text");
  fields.Add("adviceIcon", adviceIcon).Child("Advice/Icon");
  fields.Add("playerBubble", playerBubble).Child("PlayerBubble");
  fields.Add("difficulty", difficulty).Child("Difficulty");
  fields.Add("enemyBubble", enemyBubble).Child("EnemyBubble");
  fields.Operation("LoadBattle", [this] { LoadBattle(); });
  fields.Operation("ChangeDifficulty", [this] { ChangeDifficulty(); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

// Remembers the colours before ShowLight overwrites them. ShowLight multiplies these originals, so
// another battle's light replaces the old tint instead of darkening the water further.
void TrashScreenController::OnInitialise() {
  for (ui::Image* const image : sea->FindAllBelow<ui::Image>()) _water.emplace_back(image, image->colour);
}

// Shows where the coming battle takes place.
void TrashScreenController::ShowPlace(int number, bool isSideQuest) {
  // The material's name in the level or side quest leads to the SkyStats. The same stats then
  // serve the sky, the water, the cruisers and the coast, so that they match.
  const data::DataProvider& data = Services().data;
  const auto& skies = Templates::Load("Sky").Get<battle::CloudInitialiser>();
  const battle::SkyStats& light =
      skies.FindSky(isSideQuest ? data.GetSideQuest(number).SkyMaterial : data.GetLevel(number).SkyMaterialName);
  ShowLight(light);

  const SceneObject& place = isSideQuest ? PrefabFetcher().GetPrefab(data::SideQuestBackgroundImageStatsKey(number))
                                         : PrefabFetcher().GetPrefab(data::LevelBackgroundImageStatsKey(number));
  ShowCoast(place.Get<battle::BackgroundImageStats>(), light);
}

// Gives the sky, the sea and the cruisers the lighting of the coming battle.
void TrashScreenController::ShowLight(const battle::SkyStats& light) {
  // The tint is the ratio of the two colours in each channel, capped at 1. Battle water of 34,
  // 122, 200 in bytes gives red 34 / 68 = 0.5, green 1, and blue 1 instead of 200 / 134, so the
  // blue stays as it is in the menus.
  const Colour menuWater = Colour::Bytes(68, 122, 134);
  const Colour battleWater = light.seaColour;
  // Turns the water of the menus into that of the battle, as far as possible: a tint can only darken.
  const Colour tint{std::min(1.0f, battleWater.r / menuWater.r), std::min(1.0f, battleWater.g / menuWater.g),
                    std::min(1.0f, battleWater.b / menuWater.b)};
  for (const auto& [image, colour] : _water) image->colour = colour * tint;
  playerCruiser->colour = enemyCruiser->colour = light.tint;
  sky->SetSprite(MaterialFetcher().GetMaterialAsync(light.skyMaterial));
}

// Shows the landmark between the cruisers.
void TrashScreenController::ShowCoast(const battle::BackgroundImageStats& stats, const battle::SkyStats& light) {
  constexpr float placeOfLandmarks = 3300, scale = 0.1f;  // of positions and sizes in a battle
  // Sets the state in both cases, because the screen may be presented again for another place: a
  // landmark hidden for one battle has to come back for the next.
  coast->GameObject().SetActive(stats.sprite != nullptr);
  if (!stats.sprite) return;

  coast->SetSprite(stats.sprite);
  coast->colour = stats.colour * light.coastColour * light.tint;
  // Mirrors through the scale, so the size and the offset below are the same for a flipped
  // landmark.
  coast->GameObject().scale.x = stats.flipX ? -1 : 1;
  coast->GetRect().SetSize(stats.sprite->box.Size() * (stats.size * scale));
  // A landmark at x = 3300 in the battle gets offset 0, and one at 3500 gets (3500 - 3300) * 0.1 =
  // 20. Its height in the battle is ignored.
  coast->GetRect().SetOffset({(stats.positionAt4to3.x - placeOfLandmarks) * scale, 0});
}

void TrashScreenController::OnPresenting() {
  // The number is either a side quest's ID or a level, so it has to be passed on together with
  // isSideQuest. Every mode other than SideQuest goes by BattleLevel.
  const data::ApplicationModel& application = Services().application;
  const bool isSideQuest = application.Mode == GameMode::SideQuest;
  const int number = isSideQuest ? application.SelectedSideQuestID() : application.BattleLevel();
  const data::TrashTalkData& talk = FindTrashTalk(number, isSideQuest);
  ShowBubbles(talk);
  ShowDifficulty();

  enemyCaptain->SetSprite(talk.EnemySprite());
  playerCaptain->SetSprite(PlayersCaptain());
  ShowPlace(number, isSideQuest);
  ShowCruisers();

  ShowAdvice();
  Services().music.PlayTrashMusic();
}

// Shows a hint. A coin battle says what it is instead, because it also begins when the player has pressed the arenas
// while there are none.
void TrashScreenController::ShowAdvice() {
  const bool isCoinBattle = Services().application.Mode == GameMode::CoinBattle;
  std::string words;
  if (isCoinBattle) {
    words = texts::Find("ScreensScene/UI/HubScreen/CoinBattleTitle") + "\n" +
            texts::Find("ScreensScene/UI/HubScreen/CoinBattle");
  } else {
    words = God().Advice();
  }
  // The parent holds the icon as well as the text, so an empty hint hides both.
  advice->GameObject().Parent()->SetActive(!words.empty());
  advice->SetText(words);
  adviceIcon->SetSprite(pictures::Find(isCoinBattle ? "i-Coin" : "i-Info"));
}

// Makes a bubble as narrow as it can be without another line of text.
static void FitWidth(ui::Rect& bubble, float widest) {
  constexpr float narrowest = 300;
  constexpr float spare = 35;  // letters are a little wider in small windows
  // In the upper bubble, text that fits into 400 gets 435, 200 is raised to 300, and 840 is cut to
  // 850. `widest` must not be below 300, because std::clamp needs ordered limits.
  bubble.SetWidth(std::clamp(bubble.FindNarrowestWidth(widest) + spare, narrowest, widest));
}

// The words are set before the width is fitted, because FitWidth measures the text that the bubble
// holds at that moment.
static void ShowBubble(SceneObject& bubble, const std::string& name, const std::string& text, bool isUpper) {
  bubble.FindChild("Name")->Get<ui::Text>().SetText(name);
  bubble.FindChild("Words")->Get<ui::Text>().SetText(text);
  auto& rect = bubble.Get<ui::Rect>();
  constexpr float upper = 30, lower = 280;
  rect.top = isUpper ? upper : lower;                    // the captain who speaks first is at the top
  constexpr float widestUpper = 850, widestLower = 460;  // the lower one has to stay clear of the sun
  FitWidth(rect, isUpper ? widestUpper : widestLower);
}

// One bubble gets PlayerTalksFirst and the other its negation, so exactly one of them is the upper
// one.
void TrashScreenController::ShowBubbles(const data::TrashTalkData& talk) {
  std::string playerText = talk.PlayerText;
  // The opponent may be a captain that the player has already bought in the market.
  const bool isDouble = PlayersCaptain() == talk.EnemySprite();
  // Changes a copy of the player's words; the talk data stays as it is.
  if (isDouble) playerText = texts::Find("ScreensScene/UI/TrashScreen/Double") + " " + playerText;
  const std::string playerName = data::DisplayName(Services().data.GetGameModel().PlayerName);
  ShowBubble(*playerBubble, playerName, playerText, talk.PlayerTalksFirst);
  ShowBubble(*enemyBubble, talk.EnemyName, talk.EnemyText, !talk.PlayerTalksFirst);
}

void ShowCruiser(ui::ObjectView& view, const std::string& hull, int bodykit, bool isOnRight) {
  const SceneObject& cruiser = Templates::Load("BattleScene/Hulls/" + hull);
  view.shows = &cruiser;
  const Vector2 place = cruiser.Get<battle::Cruiser>().TrashTalkScreenPosition();
  view.GetRect().SetOffset({isOnRight ? -place.x : place.x, place.y});
  view.look = LookOfHull(bodykit, isOnRight ? "opponent" : "player");
}

void TrashScreenController::ShowCruisers() {
  const data::DataProvider& data = Services().data;
  const data::ApplicationModel& application = Services().application;
  // Tests the mode in the same way as OnPresenting, so that the enemy's hull belongs to the same
  // battle as the talk and the sky. The two tests have to change together.
  const data::HullKey& enemyHull = application.Mode == GameMode::SideQuest
                                       ? data.GetSideQuest(application.SelectedSideQuestID()).Hull
                                       : data.GetLevel(application.BattleLevel()).Hull;
  const data::GameModel& game = data.GetGameModel();
  const data::Loadout& loadout = *game.PlayerLoadout;
  constexpr bool onLeft = false, onRight = true;
  ShowCruiser(*playerCruiser, loadout.Hull.PrefabName(), loadout.SelectedBodykit, onLeft);
  ShowCruiser(*enemyCruiser, enemyHull.PrefabName(), game.ID_Bodykit_AIbot, onRight);
}

// Reads the difficulty from the settings, so ChangeDifficulty can call it again after storing a
// new value. The tooltip is set in every mode; otherwise the text from a campaign battle would
// remain in a later battle of another mode.
void TrashScreenController::ShowDifficulty() {
  const Difficulty chosen = Services().data.GetSettingsManager().AIDifficulty();
  difficulty->Child("Label").Get<ui::Text>().SetText(texts::Find("Common/Enums/Difficulty/" + NameOf(chosen)));
  ShowStars(difficulty->Child("Stars"), StarsOf(chosen));
  const bool earnsStars = Services().application.Mode == GameMode::Campaign;
  difficulty->Get<ui::Tooltip>().SetText(earnsStars ? texts::Find("ScreensScene/UI/LevelsScreen/Stars") : "");
}

// Steps from Normal to Hard to Harder and back to Normal. Easy joins the cycle at Normal and can't
// be reached from here. There is no default, so a new difficulty needs its own case, or pressing
// the button would leave it unchanged.
void TrashScreenController::ChangeDifficulty() {
  ISettingsManager& settings = Services().data.GetSettingsManager();
  switch (settings.AIDifficulty()) {
    case Difficulty::Easy:  // isn't offered anywhere
    case Difficulty::Harder: settings.SetAIDifficulty(Difficulty::Normal); break;
    case Difficulty::Normal: settings.SetAIDifficulty(Difficulty::Hard); break;
    case Difficulty::Hard: settings.SetAIDifficulty(Difficulty::Harder); break;
  }
  settings.Save();
  ShowDifficulty();
}

// Passes the loading on as a callback, which leaves it to Leave when the scene is loaded.
void TrashScreenController::LoadBattle() {
  Leave([this] { God().LoadBattleScene(); });
}

// Resets the number of the coin battle whichever way the player goes back, while LoadBattle leaves
// it alone. The first battle and coin battles lead to the hub, others to the previous screen.
void TrashScreenController::Cancel() {
  Services().application.CoinBattleLevelNum = -1;
  const bool isFirstBattle = Services().data.GetGameModel().FirstNonTutorialBattle();
  if (isFirstBattle || Services().application.Mode == GameMode::CoinBattle) return God().GotoHubScreen();
  God().GoBack();
}

}  // namespace warfleet::screens
