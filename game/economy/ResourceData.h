// What a resource is worth and how it is shown. There is one asset for each type in content/Resources.
#pragma once

#include "engine/objects/References.h"
#include "engine/ui/canvas/Sprite.h"
#include "game/audio/SoundFX.h"
#include "game/words/ResourceType.h"

struct ResourceData {
    ResourceType resourceType = ResourceType::Unknown;
    int centsPerUnit = 10;
    std::shared_ptr<Sprite> icon;
    Sound collectSound; // when it falls into a bucket

    static const ResourceData* Find(ResourceType type); // null for types without a price
    RECORD(ResourceData);
};
