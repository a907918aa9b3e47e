// Prints a saved game as text: save show [FILE]
#include <cstdio>
#include <cstring>

#include "data/model/game_model.h"
#include "data/model/save_file.h"
#include "engine/document.h"
#include "engine/fields.h"
#include "engine/nrbf.h"

int main(int count, char** arguments) {
  using namespace warfleet;
  if (count < 2 || count > 3 || std::strcmp(arguments[1], "show") != 0) {
    std::fprintf(stderr, "save show [FILE]: prints a saved game; without a file, that of this player\n");
    return 2;
  }
  try {
    const std::string file = count == 3 ? arguments[2] : data::ModelFilePathProvider().GameModelFilePath();
    data::GameModel game(Blank{});
    nrbf::Read(ReadWholeFile(file), game);
    std::puts(nrbf::Describe(&game, KindOf<data::GameModel>()).c_str());
  } catch (const std::exception& exception) {
    std::fprintf(stderr, "%s\n", exception.what());
    return 1;
  }
  return 0;
}
