#include "game/tools/Maddock.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Maddock) {
    FIELDS(peelStrength, visualMesh, peelFlipSpeed, peelFlipBackSpeed, peelFlipBackDelay);
}

bool Maddock::WouldAffect(const RaycastHit& hit) const {
    return ToolStrike::PredictPickWork(hit, breakableTypes, true, digRadius) == SwingOutcome::Effective;
}

SwingOutcome Maddock::OnAltSwingHit(const RaycastHit& hit) {
    if (ToolStrike::RequestDislodge(hit) || _peel.Begin(hit)) return SwingOutcome::Effective;
    if (!HasJustWorked()) Tips::Explain("Tip_PeelNeedsLoose"); // the button is still down as a piece falls
    return SwingOutcome::Ineffective;
}

void Maddock::OnSwingStart(bool alt) {
    Super::OnSwingStart(alt);
    if (!alt) return;
    _flipTarget = 1;
    _flipBackLeft = 0;
}

void Maddock::OnSwingEnd(bool) {
    if (_flipTarget > 0) _flipBackLeft = peelFlipBackDelay;
}

void Maddock::Update() {
    Super::Update();
    if (visualMesh && !Approximately(_flip, _flipTarget)) {
        float speed = _flipTarget > 0 ? peelFlipSpeed : peelFlipBackSpeed;
        _flip += (_flipTarget - _flip) * Clamp01(speed * Time::Delta());
        visualMesh->transform.SetLocalRotation(Quaternion::Euler(_flip * 180, 0, 0));
    }
    if (_flipBackLeft > 0 && (_flipBackLeft -= Time::Delta()) <= 0) _flipTarget = 0;
}

void Maddock::GetActionPrompts(std::vector<std::string>& prompts) const {
    Super::GetActionPrompts(prompts);
    prompts.push_back(ControlGlyphs::Prompt("secondary", "Prompt_Peel"));
}
