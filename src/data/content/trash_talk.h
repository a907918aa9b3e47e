// What two captains say to each other before a battle, and what the appraisal drone says about the wreck.
#pragma once

#include <string>

#include "core/fetchers.h"
#include "data/content/captain_exo.h"
#include "engine/objects/template.h"

namespace warfleet::data {

// There is one template for each level and side quest. Its texts are in the table "StoryTable", under keys that begin
// with StringKeyBase.
class TrashTalkData final : public Prefab {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ILocTable& storyStrings);

  Template<CaptainExo> EnemyPrefab;  // the opponent's captain
  const Picture* EnemySprite() const { return EnemyPrefab.Get().captainExoImage; }
  // Scale and position of the opponent's full-length picture, in units. Not used, because the screen only shows a
  // portrait.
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
