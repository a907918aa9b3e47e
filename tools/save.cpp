// Prints or changes a saved game, so that developers can get to later parts of the game quickly:
//
//     save show [FILE]        prints the saved game as text
//     save reach LEVEL        wins every level before this one, and unlocks everything that they give
//     save earn NUMBER        adds this number to the coins, credits, coupons and lifetime damage (in millions of $)
//     save set FIELD VALUE    sets a number or string; "show" prints the names of the fields
#include <cstdio>
#include <string_view>

#include "data/content/static_data.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/nrbf.h"
#include "data/model/save_file.h"
#include "engine/files/document.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"

using namespace warfleet;

static void Show(const std::string& file) {
  data::GameModel game(Blank{});
  nrbf::Read(ReadWholeFile(file), game);
  std::puts(nrbf::Describe(&game, KindOf<data::GameModel>()).c_str());
}

static void MarkAllAsSeen(data::GameModel& game) {
  const auto empty = [](auto& marked) {
    for (const auto& item : std::vector(marked.Items().Items())) marked.RemoveItem(item);
  };
  empty(game.NewHulls);
  empty(game.NewBuildings);
  empty(game.NewUnits);
}

static void Reach(int level) {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  data::GameModel& game = data.GetGameModel();
  const data::StaticData& content = data.GetStaticData();
  for (int won = 1; won < level && won <= static_cast<int>(content.Levels().size()); ++won) {
    game.AddCompletedLevel({won, Difficulty::Normal});
    if (won + 1 == level) MarkAllAsSeen(game);  // only the last level's loot is still new
    for (const auto& item : content.GetLevelLoot(won).Items()) item->UnlockItem(game);
  }
  game.HasAttemptedTutorial = true;
  if (level > 1) game.LastBattleResult = data::BattleResult{.LevelNum = level - 1, .WasVictory = true};
  data.SaveGame();
  // Prevents the activity panel from opening by itself, which would disturb input scripts.
  Preferences::Current().Set("LumoShowActivityPanel", "");
}

static void Earn(int number) {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  for (const data::Currency currency : {data::Currency::Coins, data::Currency::Credits, data::Currency::Coupons})
    data.GetWallet().Add(currency, number);
  data.GetGameModel().LifetimeDestructionScore += number;
  data.SaveGame();
}

static void Set(const std::string& name, const std::string& value) {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  Fields fields;
  data.GetGameModel().AddFields(fields);
  const Field* const field = fields.Find(name);
  if (!field) throw std::invalid_argument("There is no field " + name);
  switch (field->kind->type) {
    case Kind::Type::Text: *static_cast<std::string*>(field->value) = value; break;
    case Kind::Type::Float: *static_cast<float*>(field->value) = std::stof(value); break;
    default:
      if (!field->kind->setNumber) throw std::invalid_argument(name + " is not a number");
      field->kind->setNumber(field->value, std::stoll(value));
  }
  data.SaveGame();
}

int main(int count, char** arguments) {
  const std::string_view what = count > 1 ? arguments[1] : "";
  try {
    if (what == "show" && count <= 3) {
      Show(count == 3 ? arguments[2] : data::ModelFilePathProvider().GameModelFilePath());
      return 0;
    }
    if (what == "reach" && count == 3) {
      Reach(std::atoi(arguments[2]));
      return 0;
    }
    if (what == "set" && count == 4) {
      Set(arguments[2], arguments[3]);
      return 0;
    }
    if (what == "earn" && count == 3) {
      Earn(std::atoi(arguments[2]));
      return 0;
    }
  } catch (const std::exception& exception) {
    std::fprintf(stderr, "%s\n", exception.what());
    return 1;
  }
  std::fprintf(stderr, "Usage: save show [FILE] | save reach LEVEL | save earn NUMBER | save set FIELD VALUE\n");
  return 2;
}
