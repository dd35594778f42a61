#include "game/player/motor/HoldGrabEffects.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/audio/SoundFX.h"

DESCRIBE_RECORD(HoldGrabEffects, grabEffectTemplate, effectOffset, alignToNormal, alignToPickRotation,
                effectScale, grabSounds, volumeMin, volumeMax)

void HoldGrabEffects::PlayEffects(Vector3 position, Vector3 normal, Transform* parent,
                                  std::optional<Quaternion> pickRotation) const {
    const GameObject* effect =
        grabEffectTemplate.empty() ? nullptr : Assets::LoadTemplate(grabEffectTemplate);
    if (effect) {
        Quaternion rotation = alignToPickRotation && pickRotation ? *pickRotation
                              : alignToNormal                     ? Quaternion::LookRotation(normal)
                                                                  : Quaternion();
        GameObject& copy = Instantiate(*effect, position + rotation * effectOffset, rotation);
        copy.transform.SetLocalScale(Vector3::One() * effectScale);
        if (parent) copy.transform.SetParent(parent);
    }
    if (grabSounds.empty()) return;
    auto sound = std::make_shared<SoundDefinition>();
    sound->clips = grabSounds;
    sound->volumeRandom = {volumeMin, volumeMax};
    SoundFX::PlayAt(sound, position);
}
