#include "game/player/body/PlayerMask.h"

#include "engine/objects/Time.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/player/voice/PlayerVoiceChat.h"

COMPONENT_CLASS(PlayerMask) {
    FIELDS(rend, voiceChat, breathSpeed, breathAmount, voiceMultiplier, voicePower, voiceSmoothing);
}

void PlayerMask::Update() {
    float breath = breathAmount * (0.5f * Sin(float(Time::Now()) * breathSpeed) + 0.5f);
    float loudness = Clamp01(voiceChat->VoiceAmplitude());
    float spoken = Min(voiceMultiplier * Pow(loudness, voicePower), 100);
    _voice += (spoken - _voice) * Clamp01(Time::Delta() * voiceSmoothing);
    rend->SetShape(0, Max(_voice, breath));
}
