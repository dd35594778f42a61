// The dust mask over a player's mouth, which moves with their breath and speech.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class PlayerVoiceChat;
class SkinnedMeshRenderer;

class PlayerMask : public Component {
    COMPONENT(PlayerMask, Component);

public:
    Ref<SkinnedMeshRenderer> rend; // its first blend shape is the puffed-up mask
    Ref<PlayerVoiceChat> voiceChat;
    float breathSpeed = 0, breathAmount = 0; // radians per second, percent of the shape
    float voiceMultiplier = 100, voicePower = 0.5f;
    float voiceSmoothing = 12; // 1/s

protected:
    void Update() override;

private:
    float _voice = 0;
};
