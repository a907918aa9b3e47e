#include "screens/post_battle_screen.h"

#include "battle/buildables/building.h"
#include "battle/hulls/cruiser.h"
#include "battle/prefab_factory.h"
#include "battle/scene/item_facts.h"
#include "battle/scene/music.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/loadout.h"
#include "engine/base/enums.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/painter.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/cruiser_pictures.h"
#include "screens/loot.h"
#include "ui/panels.h"

namespace warfleet::screens {

static const RegisterComponents<PostBattleScreenController> registered;

using Behaviour = PostBattleScreenBehaviour;
constexpr int LastLevel = data::StaticData::NUM_OF_STANDARD_LEVELS;

void PostBattleScreenController::AddFields(Fields& fields) {
  fields.Add("title", title).Child("TitlePlate/Title");
  fields.Add("titlePlate", titlePlate).Child("TitlePlate");
  fields.Add("levelName", levelName).Child("TitlePlate/LevelName");
  fields.Add("background", background).Child("Background");
  fields.Add("triumph", triumph).Child("Triumph");
  fields.Add("fireworks", fireworks).Child("Triumph/Fireworks");
  fields.Add("ownCruiser", ownCruiser).Child("Triumph/Ships/Cruiser/Art");
  fields.Add("beaten", beaten).Child("Triumph/Ships/Beaten");
  fields.Add("finale", finale);
  fields.Add("downfall", downfall).Child("Downfall");
  fields.Add("victor", victor).Child("Downfall/Ships/Victor/Art");
  fields.Add("ownWreck", ownWreck).Child("Downfall/Ships/Wreck");
  fields.Add("victoryBackground", victoryBackground);
  fields.Add("defeatBackground", defeatBackground);
  fields.Add("victoryBanner", victoryBanner);
  fields.Add("defeatBanner", defeatBanner);
  fields.Add("completedDifficultySymbol", completedDifficultySymbol).Child("TitlePlate/Difficulty");
  fields.Add("foot", foot).Child("Foot");
  fields.Add("appraisalSection", appraisalSection).Child("Foot/Appraisal");
  fields.Add("appraisalDroneText", appraisalDroneText).Child("Foot/Appraisal/Text");
  fields.Add("lootButton", lootButton).Child("Foot/Loot");
  fields.Add("crate", crate).Child("Triumph/Crate");
  fields.Add("opening", opening).Child(".");
  fields.Add("unlockedItems", unlockedItems).Child("UnlockedItems");
  fields.Add("itemDetails", itemDetails);
  fields.Add("prizes", prizes);
  fields.Add("buttons", buttons).Child("Foot/Buttons");
  fields.Add("homeButton", homeButton).Child("Foot/Buttons/Home");
  fields.Add("loadoutButton", loadoutButton).Child("Foot/Buttons/Loadout");
  fields.Add("retryButton", retryButton).Child("Foot/Buttons/Retry");
  fields.Add("nextButton", nextButton).Child("Foot/Buttons/Next");
  fields.Add("onwardButton", onwardButton).Child("Foot/Buttons/Onward");
  fields.Add("returnButton", returnButton).Child("Foot/Buttons/Return");
  fields.Add("clockedGameButton", clockedGameButton).Child("Foot/Buttons/Finale");
  fields.Add("desiredBehaviour", desiredBehaviour);
  fields.Add("levelNum", levelNum).Within(0, 40);
  fields.Operation("GoToHomeScreen", [this] { GoToHomeScreen(); });
  fields.Operation("GoToLoadoutScreen", [this] { GoToLoadoutScreen(); });
  fields.Operation("Retry", [this] { Retry(); });
  fields.Operation("GoToNext", [this] { GoToNext(); });
  fields.Operation("PlayFinale", [this] { God().LoadCutsceneScene(); });
  fields.Operation("OpenCrate", [this] { OpenCrate(); });
  fields.Operation("NameLoot", [this] { NameLoot(); });
  fields.Operation("FinishOpening", [this] { FinishOpening(); });
}

void PostBattleScreenController::OnInitialise() {
  if (desiredBehaviour != Behaviour::Default) PreparePreview();
}

struct Preview {
  GameMode mode;
  bool isVictory;
};
static Preview PreviewOf(Behaviour behaviour) {
  switch (behaviour) {
    case Behaviour::TutorialCompleted: return {.mode = GameMode::Tutorial, .isVictory = true};
    case Behaviour::Victory_Skirmish: return {.mode = GameMode::Skirmish, .isVictory = true};
    case Behaviour::Defeat_Skirmish: return {.mode = GameMode::Skirmish, .isVictory = false};
    case Behaviour::Victory_SideQuest_LootUnlocked:
    case Behaviour::Victory_SideQuest_NoNewLoot: return {.mode = GameMode::SideQuest, .isVictory = true};
    case Behaviour::Defeat_SideQuest: return {.mode = GameMode::SideQuest, .isVictory = false};
    case Behaviour::Defeat: return {.mode = GameMode::Campaign, .isVictory = false};
    default: return {.mode = GameMode::Campaign, .isVictory = true};
  }
}

static data::FittedOutCruiser SampleCruiser() {
  return {.Hull = "Trident",
          .Look = "player",
          .Buildings = {{"NavalFactory", {10.7f, 2.76f}},
                        {"Artillery", {-0.55f, 6.62f}},
                        {"Artillery", {8.8f, 7.9f}},
                        {"AntiAirTurret", {3.3f, 1.76f}},
                        {"EngineeringBay", {-11.2f, 1.92f}}}};
}

// Makes up the battle whose result a preview shows.
void PostBattleScreenController::PreparePreview() {
  data::ApplicationModel& application = Services().application;
  data::GameModel& game = Services().data.GetGameModel();
  const auto [mode, isVictory] = PreviewOf(desiredBehaviour);
  application.ShowPostBattleScreen = true;
  application.LastCruiser = SampleCruiser();
  application.Mode = mode;
  if (mode == GameMode::Skirmish) {
    using Hulls = data::StaticPrefabKeys::Hulls;
    game.Skirmish = data::SkirmishModel{.Difficulty = Difficulty::Harder,
                                        .PlayerCruiser = Hulls::Trident,
                                        .AICruiser = Hulls::Eagle,
                                        .AIStrategy = data::StrategyType::Boom,
                                        .BackgroundLevelNum = 1};
    application.UserWonSkirmish = isVictory;
  } else if (mode != GameMode::Tutorial) {
    const int level = desiredBehaviour == Behaviour::Victory_GameCompleted ? LastLevel : levelNum;
    game.LastBattleResult = data::BattleResult{level, isVictory};
  }
}

// ---------------------------------------------------------------- the result

void PostBattleScreenController::OnPresenting() {
  data::ApplicationModel& application = Services().application;
  _gameMode = application.Mode;
  for (SceneObject* object :
       {completedDifficultySymbol, lootButton, &crate->GameObject(), clockedGameButton, unlockedItems})
    object->SetActive(false);
  levelName->SetText("");

  if (_gameMode == GameMode::Tutorial) {
    ShowTutorialCompleted();
  } else if (_gameMode == GameMode::Skirmish || _gameMode == GameMode::CoinBattle) {
    ShowSkirmish();
  } else if (Services().data.GetGameModel().LastBattleResult.value_or(data::BattleResult()).WasVictory) {
    ShowVictory();
  } else {
    ShowDefeat();
  }
  HighlightNextStep();
  MarkShipyard(*loadoutButton);
  // Resets the mode for the menus, which change it if the player chooses another kind of battle.
  application.Mode = GameMode::Campaign;
  application.UserWonSkirmish = false;
}

// The buttons that lead to a battle are highlighted already. If there is none, highlights the shipyard after new loot,
// and otherwise the way home.
void PostBattleScreenController::HighlightNextStep() {
  const auto isShown = [](const SceneObject* button) { return button->IsActive(); };
  const bool canContinue =
      std::ranges::any_of(std::array{nextButton, retryButton, returnButton, clockedGameButton}, isShown);
  if (canContinue) return;
  SceneObject& best = _unlockedLoot ? *loadoutButton : *homeButton;
  best.Get<ui::ButtonLook>().LookLike(nextButton->Get<ui::ButtonLook>());
  best.MoveToFront();  // the highlighted button is always the last one
  ui::Rect::Of(best).SetWidth(ui::Rect::Of(*nextButton).width);
}

void PostBattleScreenController::ShowResult(const char* titleKey, bool isVictory) {
  title->SetText(Services().screensStrings.GetString(std::string("UI/PostBattleScreen/Title/") + titleKey));
  StyleTitle(isVictory);
  background->SetSprite(isVictory ? victoryBackground : defeatBackground);
  ShowCruisers(isVictory);
}

// Writes dark words on a golden banner after a victory, and pale ones on a dark banner after a defeat. The opponent's
// name, if there is one, gets a line below the title.
void PostBattleScreenController::StyleTitle(bool isVictory) {
  constexpr float heightOfTitle = 156, aboveEdge = 18;
  constexpr float bannerEnds = 20;  // these hang down, so the words have to sit higher
  const float heightOfName = levelName->GetText().empty() ? 0 : 50;
  titlePlate->SetSprite(isVictory ? victoryBanner : defeatBanner);
  ui::Rect& plate = ui::Rect::Of(titlePlate->GameObject());
  plate.height = heightOfTitle + heightOfName;
  plate.Changed();

  ui::Rect& lettering = ui::Rect::Of(title->GameObject());
  lettering.bottom = lettering.top + heightOfName + bannerEnds;
  lettering.Changed();
  ui::Rect& name = ui::Rect::Of(levelName->GameObject());
  name.bottom = aboveEdge + bannerEnds;
  name.Changed();
  for (ui::Text* const line : {title, levelName}) {
    line->SetColour(isVictory ? Colour::Bytes(0x43, 0x1f, 0x0a) : Colour{1, 1, 1, 1});
    line->shadow = isVictory ? Colour::Bytes(0xff, 0xf2, 0xc4) : Colour{0, 0, 0, 0.6f};
  }
}

static bool IsGun(const std::string& buildingName) {
  if (!Templates::Exists(buildingName)) return false;
  const auto* const building = Templates::Load(buildingName).FindBelow<battle::Building>();
  return building && building->Category() != BuildingCategory::Factory &&
         building->Category() != BuildingCategory::Tactical;
}

// Returns the free slot for a gun that is closest to the bow.
static std::optional<Vector2> FindForemostSlot(const data::FittedOutCruiser& cruiser) {
  const auto isTaken = [&cruiser](Vector2 slot) {
    constexpr float tolerance = 1;  // metres
    return std::ranges::any_of(cruiser.Buildings,
                               [slot](const auto& building) { return Distance(building.second, slot) < tolerance; });
  };
  const auto& hull = Templates::Load("BattleScene/Hulls/" + cruiser.Hull).Get<battle::Cruiser>();
  std::optional<Vector2> foremost;
  for (const auto& [name, slot] : hull.Sprite()->points) {
    const bool isForGuns = name.starts_with("slot-Deck-") && name.ends_with("-AntiShip");
    if (!isForGuns || isTaken(slot)) continue;
    if (!foremost || slot.x > foremost->x) foremost = slot;
  }
  return foremost;
}

// Adds a gun if the victor has none left: losing to an unarmed ship looks wrong.
static void ArmVictor(data::FittedOutCruiser& victor) {
  const bool isArmed =
      std::ranges::any_of(victor.Buildings, [](const auto& building) { return IsGun(building.first); });
  if (isArmed) return;
  if (const auto slot = FindForemostSlot(victor)) victor.Buildings.emplace_back("AntiShipTurret", *slot);
}

// Returns the opponent's cruiser as she is before a battle. A preview follows no battle, so it shows her like this.
data::FittedOutCruiser PostBattleScreenController::NewOpponent() const {
  const data::DataProvider& data = Services().data;
  const data::GameModel& game = data.GetGameModel();
  const int number = game.LastBattleResult.value_or(data::BattleResult{1, false}).LevelNum;
  data::HullKey hull = data.GetLevel(1).Hull;  // for the tutorial
  if (_gameMode == GameMode::Campaign) hull = data.GetLevel(number).Hull;
  if (_gameMode == GameMode::SideQuest) hull = data.GetSideQuest(number).Hull;
  if (_gameMode == GameMode::Skirmish && game.Skirmish) hull = game.Skirmish->AICruiser;
  return {.Hull = hull.PrefabName(), .Look = "opponent", .Fleet = "opponent"};
}

// Shows both cruisers as they were at the end of the battle.
void PostBattleScreenController::ShowCruisers(bool isVictory) {
  const data::ApplicationModel& application = Services().application;
  const data::FittedOutCruiser mine = OwnCruiser(application);
  data::FittedOutCruiser theirs = application.LastOpponent ? *application.LastOpponent : NewOpponent();

  if (isVictory) {
    ownCruiser->Show(mine);
    beaten->Show(theirs);
  } else {
    ArmVictor(theirs);
    victor->Show(theirs);
    ownWreck->Show(mine);
  }
  triumph->SetActive(isVictory);
  downfall->SetActive(!isVictory);
}

// Moves the cruiser aside for the crate, or for her escorts after the last victory. A turret behind the crate's lid
// would seem to hover in the light from the crate.
void PostBattleScreenController::MakeRoomBesideCruiser() {
  ui::Rect& berth = ui::Rect::Of(*ownCruiser->GameObject().Parent());
  berth.left = 14;
  berth.width = 730;
  berth.bottom = 206;
  berth.Changed();
}

void PostBattleScreenController::Appraise(const std::string& text) { appraisalDroneText->SetText(text); }

void PostBattleScreenController::ShowTutorialCompleted() {
  // A skipped tutorial gets no praise, no fireworks and no wreck.
  const bool wasSkipped = Services().application.LastDownfall.kind == data::Downfall::Fled;
  ShowResult(wasSkipped ? "TutorialSkipped" : "Tutorial", /*isVictory=*/true);
  fireworks->SetActive(!wasSkipped);
  beaten->GameObject().SetActive(!wasSkipped);
  if (wasSkipped) {
    Appraise(Services().screensStrings.GetString("UI/PostBattleScreen/TutorialSkippedText"));
    Services().music.PlayScreensSceneMusic();
  } else {
    Appraise(Services().screensStrings.GetString("UI/PostBattleScreen/TutorialDroneText"));
    Services().music.PlayVictoryMusic();
  }
  ShowWaysAfterTutorial();
}

// After the tutorial, a button leads to the first level, even if the player has already won that level.
void PostBattleScreenController::ShowWaysAfterTutorial() {
  const data::GameModel& game = Services().data.GetGameModel();
  const bool hasWonLevel = game.NumOfLevelsCompleted() > 0;
  const bool canGoHome = !game.FirstNonTutorialBattle();  // new players have to fight their first real battle now
  loadoutButton->SetActive(false);
  retryButton->SetActive(false);
  homeButton->SetActive(!hasWonLevel && canGoHome);
  nextButton->SetActive(!hasWonLevel);

  // Players who have won the first level can play it again, or return to the harbour, where their next battle is
  // waiting.
  returnButton->SetActive(hasWonLevel);
  onwardButton->SetActive(hasWonLevel);
  onwardButton->Child("Label").Get<ui::Text>().SetText(
      Services().screensStrings.GetString("UI/PostBattleScreen/FirstAgain"));
}

void PostBattleScreenController::ShowSkirmish() {
  const bool won = Services().application.UserWonSkirmish;
  ShowResult(won ? "VictoryNoLoot" : "Defeat", won);
  if (won) {
    Appraise(Services().screensStrings.GetString("UI/PostBattleScreen/VictoryMessage"));
    Services().music.PlayVictoryMusic();
    if (const auto& skirmish = Services().data.GetGameModel().Skirmish) ShowDifficulty(skirmish->Difficulty);
  } else {
    Appraise(DefeatExplanation());
    Services().music.PlayDefeatMusic();
  }
  retryButton->SetActive(!won);
  nextButton->SetActive(false);
}

const data::TrashTalkData& PostBattleScreenController::ShowOpponent() {
  const int level = Services().data.GetGameModel().LastBattleResult.value_or(data::BattleResult{1, false}).LevelNum;
  const bool isSideQuest = _gameMode == GameMode::SideQuest;
  const data::TrashTalkData& trashTalk = FindTrashTalk(level, isSideQuest);
  if (!isSideQuest) levelName->SetText(texts::Fill("#{0} {1}", {std::to_string(level), trashTalk.EnemyName}));
  return trashTalk;
}

void PostBattleScreenController::ShowDefeat() {
  constexpr int firstBattles = 3;
  ShowOpponent();
  ShowResult("Defeat", /*isVictory=*/false);

  // The default difficulty is hard, so beginners who lose are told that they can lower it. Those who have won this
  // level before know how to, and the button for the next level takes the room.
  const bool isBeginner = Services().data.GetGameModel().NumOfLevelsCompleted() < firstBattles;
  const bool isHard = Services().data.GetSettingsManager().AIDifficulty() > Difficulty::Normal;
  std::string words = DefeatExplanation();
  if (isBeginner && isHard && !CanGoToNextLevel())
    words += " " + Services().screensStrings.GetString("UI/PostBattleScreen/CalmerSea");
  Appraise(words);

  Services().music.PlayDefeatMusic();
  nextButton->SetActive(false);
  onwardButton->SetActive(CanGoToNextLevel());  // only if this level was already won before
}

void PostBattleScreenController::ShowVictory() {
  const int levelWon = Services().data.GetGameModel().LastBattleResult->LevelNum;
  const data::TrashTalkData& opponent = ShowOpponent();
  Appraise(opponent.AppraisalDroneText);
  ShowDifficulty(Services().data.GetSettingsManager().AIDifficulty());

  if (HasLoot(levelWon)) {
    ShowResult("VictoryLoot", /*isVictory=*/true);
    OfferLoot(levelWon);
  } else {
    ShowResult("VictoryNoLoot", /*isVictory=*/true);
  }

  retryButton->SetActive(false);
  nextButton->SetActive(CanGoToNextLevel());
  clockedGameButton->SetActive(WasLastLevel());
  homeButton->SetActive(!WasLastLevel());
  loadoutButton->SetActive(!WasLastLevel());
  for (SceneObject* const object : finale) object->SetActive(WasLastLevel());
  if (WasLastLevel()) MakeRoomBesideCruiser();
}

bool PostBattleScreenController::HasLoot(int levelWon) const {
  const bool isPreview = desiredBehaviour != Behaviour::Default;  // for developers
  if (isPreview)
    return desiredBehaviour == Behaviour::Victory_LootUnlocked ||
           desiredBehaviour == Behaviour::Victory_SideQuest_LootUnlocked;

  const LootManager manager(Services().data, Services().application.WasFirstVictory);
  return _gameMode == GameMode::SideQuest ? manager.ShouldShowSideQuestLoot(levelWon)
                                          : manager.ShouldShowLevelLoot(levelWon);
}

// Gives the loot to the player, and shows the crate that contains it.
void PostBattleScreenController::OfferLoot(int levelWon) {
  LootManager manager(Services().data);
  _unlockedLoot =
      _gameMode == GameMode::SideQuest ? manager.UnlockSideQuestLoot(levelWon) : manager.UnlockLevelLoot(levelWon);
  lootButton->SetActive(true);
  crate->GameObject().SetActive(true);
  opening->Play("Waits");
  MakeRoomBesideCruiser();
  buttons->SetActive(false);
}

void PostBattleScreenController::ShowDifficulty(Difficulty difficulty) {
  completedDifficultySymbol->SetActive(true);
  const auto stars = static_cast<size_t>(StarsOf(difficulty));
  const auto& sockets = completedDifficultySymbol->Children();
  for (size_t i = 0; i < sockets.size(); ++i) sockets[i]->Child("Star").SetActive(i < stars);
}

// ---------------------------------------------------------------- loot

// Starts the animations of the screen and the crate together. The screen's animation calls NameLoot and FinishOpening.
void PostBattleScreenController::OpenCrate() {
  if (!_unlockedLoot) return;
  ShowLoot();
  lootButton->SetActive(false);
  levelName->SetText("");  // makes the banner lower, so that it doesn't cover what rises out of the crate
  StyleTitle(/*isVictory=*/true);
  opening->Play("Opens");
  crate->Play("Bursts");
}

void PostBattleScreenController::NameLoot() {
  title->SetText(Services().screensStrings.GetString("UI/PostBattleScreen/Unlocked"));
}

// Takes the drone's comment off the plate at the lower edge, which then is only as wide as the buttons.
void PostBattleScreenController::ShowOnlyButtons() {
  appraisalSection->SetActive(false);
  buttons->SetActive(true);
  ui::Rect& plate = ui::Rect::Of(*foot);
  plate.left = plate.right = ui::None;
  plate.Changed();
}

void PostBattleScreenController::FinishOpening() {
  if (buttons->IsActive()) return;
  NameLoot();
  constexpr float skipSpeed = 10;
  for (Animator* part : {opening, crate}) part->SetSpeed(skipSpeed);
  ShowOnlyButtons();
  ui::keys::SetFocusStart(nextButton->IsActive() ? *nextButton : *loadoutButton);
}

namespace {

// Visits an item of loot to show its details.
class LootPresenter final : public data::IItemDetails {
 public:
  LootPresenter(battle::PrefabFactory& prefabs, battle::ItemDetails& view) : _prefabs(prefabs), _view(view) {}
  void ShowItemDetails(const data::HullKey& hull) override { _view.ShowItemDetails(_prefabs.GetCruiserPrefab(hull)); }
  void ShowItemDetails(const data::UnitKey& unit) override {
    _view.ShowItemDetails(_prefabs.GetUnitWrapperPrefab(unit).Buildable());
  }
  void ShowItemDetails(const data::BuildingKey& building) override {
    _view.ShowItemDetails(_prefabs.GetBuildingWrapperPrefab(building).Buildable());
  }

 private:
  battle::PrefabFactory& _prefabs;
  battle::ItemDetails& _view;
};

}  // namespace

// Shows an item's details on a card, and the picture from the card also above the crate.
void PostBattleScreenController::ShowPrize(const data::ILootItem& item, battle::ItemDetails& card,
                                           ui::ObjectView& aboveCrate) {
  battle::PrefabFactory prefabs(GetScene(), Services().prefabs, Services().commonStrings);
  LootPresenter presenter(prefabs, card);
  item.ShowItemDetails(presenter);
  const auto& onCard = card.GameObject().Child("Window/Item").Get<ui::ObjectView>();
  aboveCrate.shows = onCard.shows;
  aboveCrate.look = onCard.look;
}

void PostBattleScreenController::ShowLoot() {
  const auto& items = _unlockedLoot->Items();
  for (size_t i = 0; i < itemDetails.size(); ++i) {
    const bool isUsed = i < items.size();
    itemDetails[i]->GameObject().SetActive(isUsed);
    prizes[i]->GameObject().Parent()->SetActive(isUsed);
    if (!isUsed) continue;
    ShowPrize(*items[i], *itemDetails[i], *prizes[i]);
    PlaceLoot(i, items.size());
  }
}

// Makes an item's picture above the crate as large as the number of items allows, and places its details.
void PostBattleScreenController::PlaceLoot(size_t index, size_t count) {
  constexpr float height = 340;
  constexpr float widths[] = {640, 375, 245};  // of one, two or three pictures; no battle unlocks more
  ui::Rect::Of(*prizes[index]->GameObject().Parent()).SetSize({widths[count - 1], height});
  PlaceDetails(index, count);
}

// Fits the height of a card with details to its text.
static void FitHeight(ui::Rect& card) {
  ui::Rect& words = ui::Rect::Of(card.GameObject().Child("Description"));
  words.SetSize({words.width, ui::None});
  card.height = ui::None;
  card.Changed();
}

// The middle card covers the crate, where there is only room for the most important details.
static void PutOnCrate(ui::Rect& card) {
  constexpr float onCrate = -160;
  card.bottom = onCrate;
  card.top = ui::None;
  card.GameObject().Child("Facts").SetActive(false);
}

// Places an item's details on the side of its picture. The details of a single item are on the right, over the wreck.
void PostBattleScreenController::PlaceDetails(size_t index, size_t count) {
  ui::Rect& card = ui::Rect::Of(itemDetails[index]->GameObject());
  const bool isOnRight = index + 1 == count;
  const bool isInMiddle = index > 0 && !isOnRight;
  card.left = card.right = ui::None;
  if (isInMiddle) {
    PutOnCrate(card);
  } else {
    // Unlike the pictures, the cards are mirrored in right-to-left languages.
    const bool isOnRightUnmirrored = isOnRight != texts::IsRightToLeft();
    float& margin = isOnRightUnmirrored ? card.right : card.left;
    if (count > 1) {
      margin = card.top = 0;
    } else {
      margin = 60;  // close to the picture, and centred vertically
    }
  }
  FitHeight(card);
}

// ---------------------------------------------------------------- where to go next

bool PostBattleScreenController::WasLastLevel() const {
  const auto& result = Services().data.GetGameModel().LastBattleResult;
  return _gameMode == GameMode::Campaign && result && result->WasVictory && result->LevelNum == LastLevel;
}

bool PostBattleScreenController::CanGoToNextLevel() const {
  const auto& result = Services().data.GetGameModel().LastBattleResult;
  return _gameMode == GameMode::Campaign && result && result->LevelNum != LastLevel &&
         Services().data.LockedInfo().NumOfLevelsUnlocked() >= result->LevelNum + 1;
}

// Opens the crate instead of leaving, so that players don't miss their loot.
void PostBattleScreenController::Cancel() {
  if (buttons->IsActive()) return GoToHomeScreen();
  if (lootButton->IsActive()) return OpenCrate();
  FinishOpening();
}

void PostBattleScreenController::GoToHomeScreen() { God().GotoHubScreen(); }
void PostBattleScreenController::GoToLoadoutScreen() { God().GoToLoadoutScreen(); }

void PostBattleScreenController::GoToNext() {
  if (_gameMode != GameMode::Tutorial)
    return God().GoToTrashScreen(Services().data.GetGameModel().LastBattleResult->LevelNum + 1);
  if (Services().data.GetGameModel().FirstNonTutorialBattle()) return God().GoToChooseDifficultyScreen();
  God().GoToTrashScreen(1);
}

void PostBattleScreenController::Retry() {
  Services().application.Mode = _gameMode;
  if (_gameMode == GameMode::Skirmish || _gameMode == GameMode::CoinBattle) return God().LoadBattleScene();
  const int level = Services().data.GetGameModel().LastBattleResult->LevelNum;
  if (_gameMode == GameMode::SideQuest) return God().GoToSideQuestTrashScreen(level, IScreensSceneGod::SameStage);
  God().GoStraightToTrashScreen(level);
}

}  // namespace warfleet::screens
