// What two captains say to each other before a battle, and what the appraisal drone makes of the wreck.
#pragma once

#include <string>

#include "core/fetchers.h"
#include "data/content/captain_exo.h"
#include "engine/objects/template.h"

namespace warfleet::data {

// One template for each level and side quest. Its texts are those of the table "StoryTable" that begin with its key
// base.
class TrashTalkData final : public Prefab {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ILocTable& storyStrings);

  Template<CaptainExo> EnemyPrefab;  // the opponent's figure
  const Picture* EnemySprite() const { return EnemyPrefab.Get().captainExoImage; }
  // Where a screen would place his whole figure, in units. None does: his portrait stands beside his words.
  float EnemyScale = 1;
  Vector2 EnemyPosition{650, 450};
  bool PlayerTalksFirst = false;
  std::string StringKeyBase;

  std::string EnemyName, PlayerText, EnemyText, AppraisalDroneText;
};

using ITrashTalkData = const TrashTalkData;

class TrashTalkProvider final {
 public:
  TrashTalkProvider(IPrefabFetcher& prefabFetcher, const ILocTable& storyStrings)
      : _prefabFetcher(prefabFetcher), _storyStrings(storyStrings) {}
  Ready<ITrashTalkData*> GetTrashTalkAsync(int levelNum, bool isSideQuest);

 private:
  IPrefabFetcher& _prefabFetcher;
  const ILocTable& _storyStrings;
};

}  // namespace warfleet::data
