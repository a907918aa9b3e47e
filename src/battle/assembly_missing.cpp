// Families that are not built yet: whoever asks for them gets nothing. A real one takes the place of its stand-in here
// by itself; the file goes with the last of them.
#include "battle/assembly.h"

#define MISSING [[gnu::weak]]

namespace warfleet::battle {

MISSING ISoundPlayerFactory* MakeSoundPlayerFactory(Scene&, ISoundFetcher&) { return nullptr; }
MISSING ITurretFactoryProvider* MakeTurretFactoryProvider(BattleContext&) { return nullptr; }
MISSING ISpriteChooserFactory* MakeSpriteChooserFactory(Scene&) { return nullptr; }
MISSING IAircraftProvider* MakeAircraftProvider(BattleContext&, Vector2, Vector2) { return nullptr; }

}  // namespace warfleet::battle
