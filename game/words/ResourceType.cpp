#include "game/words/ResourceType.h"

DESCRIBE_ENUM(ResourceType, EggShell, EggTissue, EggCalcifiedNodule, EggMembrane, EggPrimeTissue,
              EggChalaziteCrystal, EggContainmentSac, EggParasite, Unknown, EggBone, EggArterySack, EggBlight,
              EggHatchite, EggCalcite, EggContainmentPlating, EggGold, Dirt, Gravel, Stone)
