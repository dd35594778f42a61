// What can be won from the egg and around it. Saves and messages use the numbers.
#pragma once

#include "engine/data/Type.h"

enum class ResourceType : int32_t {
    EggShell,
    EggTissue,
    EggCalcifiedNodule,
    EggMembrane,
    EggPrimeTissue,
    EggChalaziteCrystal,
    EggContainmentSac,
    EggParasite,
    Unknown,
    EggBone,
    EggArterySack,
    EggBlight,
    EggHatchite,
    EggCalcite,
    EggContainmentPlating,
    EggGold,
    Dirt,
    Gravel,
    Stone
};
ENUM(ResourceType);
