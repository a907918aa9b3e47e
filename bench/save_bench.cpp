// The game is saved on most clicks, so writing or reading a full saved game must take less than 5 ms.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "data/model/data_provider.h"
#include "data/model/nrbf.h"
#include "engine/files/files.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

// A player who has won and bought everything.
static std::shared_ptr<GameModel> FullGame() {
  const StaticData data;
  const std::shared_ptr<GameModel> game = data.CreateInitialGameModel();
  // Levels count from 1, but side quests, heckles and variants from 0.
  for (int level = 1; level <= 31; ++level) game->AddCompletedLevel({level, Difficulty::Harder});
  for (int quest = 0; quest < 24; ++quest) {
    game->AddCompletedSideQuest({quest, Difficulty::Harder});
    const Loot loot = data.GetSideQuestLoot(quest);
    // Completing a quest here is separate from receiving its loot, so each item is unlocked
    // explicitly.
    for (const auto& item : loot.Items()) item->UnlockItem(*game);
  }
  for (int i = 0; i < 280; ++i) game->AddHeckle(i);
  for (int i = 0; i < 131; ++i) game->AddVariant(i);
  return game;
}

static void Encode(benchmark::State& state) {
  // Built outside the loop, so that only the writing is measured.
  const std::shared_ptr<GameModel> game = FullGame();
  for (auto _ : state) benchmark::DoNotOptimize(nrbf::Write(*game));
}
BENCHMARK(Encode)->Unit(benchmark::kMillisecond);

static void Decode(benchmark::State& state) {
  const std::string stream = nrbf::Write(*FullGame());
  for (auto _ : state) {
    // Each pass reads into a new blank model, so nothing from the previous pass is left in it. Its
    // construction is part of the measured time.
    GameModel game(Blank{});
    nrbf::Read(stream, game);
  }
}
BENCHMARK(Decode)->Unit(benchmark::kMillisecond);

static void SaveAndLoad(benchmark::State& state) {
  const std::string folder = files::SavedData() + "/bench";
  std::filesystem::create_directories(folder);
  const Serializer serializer(ModelFilePathProvider(folder + "/GameModel.wfms"));
  // Puts a full game into the file before the provider is built with the same serializer.
  serializer.SaveGame(*FullGame());
  // Argument 1 measures saving, 0 measures loading.
  const bool saves = state.range(0);
  {
    // The inner block ends the provider's life before its folder is deleted.
    DataProvider provider(std::make_shared<StaticData>(), serializer);
    // Saves once before the timing, so that loading reads a file that the provider has written.
    provider.SaveGame();
    for (auto _ : state) {
      if (saves) {
        provider.SaveGame();
      } else {
        benchmark::DoNotOptimize(serializer.LoadGame(*provider.GetGameModel().PlayerLoadout));
      }
    }
  }
  std::filesystem::remove_all(folder);
}
BENCHMARK(SaveAndLoad)->Arg(1)->Arg(0)->ArgName("saves")->Unit(benchmark::kMillisecond);

}  // namespace warfleet::data
