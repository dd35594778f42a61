#include "engine/services/PlatformNames.h"

#include "engine/data/Files.h"
#include "engine/objects/Assets.h"

DESCRIBE_RECORD(PlatformNames, achievements, stats, floatStats, boards, boardsOfTimes, displays)

PlatformNames PlatformNames::Load() {
    return FromJson<PlatformNames>(ReadTextFile(Assets::FindFile("Data/platform", {".json"})),
                                   "platform.json");
}
