#include "game/tools/Megaphone.h"

#include "game/audio/VoiceEffectProfile.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/voice/PlayerVoiceChat.h"

COMPONENT_CLASS(Megaphone) { FIELDS(megaphoneEffect, megaphoneMaxDistance); }

void Megaphone::OnTurned(bool on) {
    const Player* speaker = holder ? holder->GetPlayer() : nullptr;
    auto* voice = speaker ? speaker->GetVoiceChat() : nullptr;
    if (!voice) return;
    if (on)
        voice->SetVoiceOverride(megaphoneEffect, true, megaphoneMaxDistance);
    else
        voice->ClearVoiceOverride();
}

void Megaphone::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Speak"));
}
