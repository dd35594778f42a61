// Effects and sounds when a hand grabs a hold.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/References.h"

#include <optional>
#include <string>

class AudioClip;
class Transform;

struct HoldGrabEffects {
    std::string grabEffectTemplate; // its path; it removes itself at the end
    Vector3 effectOffset;           // relative to the effect
    bool alignToNormal = true;
    bool alignToPickRotation = false; // takes precedence if there is one
    float effectScale = 1;
    std::vector<std::shared_ptr<AudioClip>> grabSounds; // one of them is chosen at random
    float volumeMin = 0.8f, volumeMax = 1;
    RECORD(HoldGrabEffects);

    void PlayEffects(Vector3 position, Vector3 normal, Transform* parent,
                     std::optional<Quaternion> pickRotation) const;
};
