#include "game/tools/Chisel.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/shell/EggShellChunk.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Chisel) { FIELDS(peelStrength); }

bool Chisel::WouldAffect(const RaycastHit& hit) const {
    const auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
    return chunk && chunk->CanBePeeled() && chunk->Manager();
}

// The sound's pitch rises as the piece comes off.
SwingOutcome Chisel::OnSwingHit(const RaycastHit& hit) {
    constexpr double Aftermath = 5; // seconds: a piece has just come off, and the button is still down
    if (!_peel.Begin(hit)) {
        if (Time::Now() > _peeledAt + Aftermath) ToolStrike::ExplainVainBlow(hit, "Tip_ChiselNeedsFlashing");
        return SwingOutcome::Ineffective;
    }
    _peeledAt = Time::Now();
    Tips::Withdraw("Tip_PeelableShell");
    const auto& chunk = *hit.collider->gameObject.Get<EggShellChunk>();
    TuneHit(chunk.PeelResistance() > 0 ? chunk.PeelProgress() / chunk.PeelResistance() : 0);
    return SwingOutcome::Effective;
}

void Chisel::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Peel"));
}
