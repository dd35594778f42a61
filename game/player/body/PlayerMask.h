// The dust mask before a player's mouth: it moves with the breath, and with what the player says.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class PlayerVoiceChat;
class SkinnedMeshRenderer;

class PlayerMask : public Component {
    COMPONENT(PlayerMask, Component);

public:
    Ref<SkinnedMeshRenderer> rend; // its first shape is the puffed-up mask
    Ref<PlayerVoiceChat> voiceChat;
    float breathSpeed = 0, breathAmount = 0; // radians a second, percent of the shape
    float voiceMultiplier = 100, voicePower = 0.5f;
    float voiceSmoothing = 12; // 1/s

protected:
    void Update() override;

private:
    float _voice = 0;
};
