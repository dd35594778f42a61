#include "game/player/motor/GroundLayers.h"

#include "engine/objects/Layers.h"
#include "engine/physics/Physics.h"

uint32_t GroundLayers() {
    static const uint32_t bodies =
        Layers::Mask({"Player", "IgnorePlayer", "Ragdoll", "RagdollCollision", "Soul"});
    return Physics::UsualLayers & ~bodies;
}

uint32_t FirmLayers() {
    static const uint32_t debris = Layers::Mask({"Debris"});
    return GroundLayers() & ~debris;
}
