/*
 * Prepares the dialogue for a battle in two steps: the template supplies a key prefix and the
 * opponent's looks, then the prefix selects four texts from the story table. GetTrashTalkAsync
 * does both before it returns the data.
 */
#include "data/content/trash_talk.h"

#include "data/content/prefab_keys.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

static const RegisterComponents<TrashTalkData> registered;

void TrashTalkData::AddFields(Fields& fields) {
  fields.Add("stringKeyBase", StringKeyBase);
  fields.Add("enemyPrefab", EnemyPrefab);
  fields.Add("enemyScale", EnemyScale);
  fields.Add("enemyPosition", EnemyPosition);
  fields.Add("playerTalksFirst", PlayerTalksFirst);
}

// StringKeyBase must be set before this call: with "a" as the base, the name comes from "a/name".
void TrashTalkData::Initialise(const ILocTable& storyStrings) {
  EnemyName = storyStrings.GetString(StringKeyBase + "/name");
  PlayerText = storyStrings.GetString(StringKeyBase + "/PlayerText");
  EnemyText = storyStrings.GetString(StringKeyBase + "/EnemyText");
  AppraisalDroneText = storyStrings.GetString(StringKeyBase + "/DroneText");
}

Ready<ITrashTalkData*> TrashTalkProvider::GetTrashTalkAsync(int levelNum, bool isSideQuest) {
  TrashTalkData* const data = _prefabFetcher.GetPrefabAsync<TrashTalkData>(LevelTrashTalkKey(levelNum, isSideQuest));
  // Repeated for every request, which overwrites the texts of an earlier one.
  data->Initialise(_storyStrings);
  return data;
}

}  // namespace warfleet::data
