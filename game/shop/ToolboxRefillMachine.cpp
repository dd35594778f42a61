/*
 * Pours paid pieces one by one into the toolboxes that touch its trigger. ServerStartRefill starts
 * Fill, which holds the count and the running flag while it lasts, and ServerPour takes from that
 * count. Closing the day pours the rest at once, and Fill then finds nothing left and ends.
 */
#include "game/shop/ToolboxRefillMachine.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "game/day/NightOrder.h"
#include "game/facility/CollisionEventForwarder.h"
#include "game/scaffold/Toolbox.h"

#include <algorithm>

COMPONENT_CLASS(ToolboxRefillMachine) {
    FIELDS(toolboxTrigger, refillParticles, fallLoopSound, fillStartDelay, secondsPerPart);
    PRIVATE_FIELDS(bulbRenderer, bulbFillProperty);
    RPC(RpcStartBulb);
}

// The toolboxes in it

void ToolboxRefillMachine::OnEnable() {
    if (!toolboxTrigger) return;
    toolboxTrigger->OnTriggerEnterEvent.Add(this, [this](Collider& other) { _inTrigger.push_back(&other); });
    toolboxTrigger->OnTriggerExitEvent.Add(this, [this](Collider& other) {
        // Also drops entries whose collider no longer exists.
        std::erase_if(_inTrigger, [&](const auto& each) { return !each || each.Get() == &other; });
    });
}

void ToolboxRefillMachine::OnDisable() {
    if (!toolboxTrigger) return;
    toolboxTrigger->OnTriggerEnterEvent.Remove(this);
    toolboxTrigger->OnTriggerExitEvent.Remove(this);
}

std::vector<Toolbox*> ToolboxRefillMachine::Toolboxes() const {
    std::vector<Toolbox*> toolboxes;
    for (const auto& collider : _inTrigger) {
        auto* toolbox = collider ? collider->gameObject.GetInParents<Toolbox>() : nullptr;
        // A toolbox with several colliders must count once, or it would get each piece several
        // times.
        if (toolbox && !std::ranges::count(toolboxes, toolbox)) toolboxes.push_back(toolbox);
    }
    return toolboxes;
}

// Filling them

// The night saves the world, including everything that was paid for.
static NightHook s_pourAll(NightStep::CloseDay, "ToolboxRefillMachine", [] {
    // ServerPour cuts this down to what is left, so an idle machine pours nothing.
    for (auto* machine : GameObject::FindAll<ToolboxRefillMachine>()) machine->ServerPour(INT32_MAX);
});

bool ToolboxRefillMachine::ServerStartRefill(int pieces) {
    SERVER_ONLY(false);
    if (pieces < 1 || _running) return false;
    // Fill runs up to its first wait right away, so a second call already finds _running set.
    StartRoutine(Fill(pieces));
    return true;
}

void ToolboxRefillMachine::ServerPour(int pieces) {
    SERVER_ONLY();
    pieces = std::min(pieces, _piecesLeft);
    _piecesLeft -= pieces;
    // Every toolbox gets the full number, not a share. The count has dropped even if none is
    // there.
    for (Toolbox* toolbox : Toolboxes()) toolbox->Refill(pieces);
}

Routine ToolboxRefillMachine::Fill(int pieces) {
    // Both values last as long as the routine, also when it is ended early.
    Meanwhile left{_piecesLeft, pieces};
    Meanwhile running{_running, true};
    co_await Seconds{double(fillStartDelay)};
    float pause = Max(secondsPerPart, 1e-4f);
    // Lasts as long as the pouring: 5 pieces at half a second take 2.5 seconds.
    Send<&ToolboxRefillMachine::RpcStartBulb>(pause * float(_piecesLeft));
    while (_piecesLeft > 0) {
        co_await Seconds{double(pause)};
        ServerPour(1);
    }
}

// Picture and sound

void ToolboxRefillMachine::OnRunningChanged() {
    if (refillParticles) _running ? refillParticles->Play() : refillParticles->Stop();
    if (_running) {
        if (!_fallLoop.IsPlaying()) _fallLoop = SoundFX::PlayLoopAttached(fallLoopSound, transform);
        return;
    }
    std::exchange(_fallLoop, {}).Stop(0.1f);
    // The refill may end before the tween does, which would otherwise go on filling the bulb.
    _bulb.Cancel();
    SetBulb(0);
}

void ToolboxRefillMachine::RpcStartBulb(float duration) {
    _bulb.Cancel();
    _bulb = StartTween(gameObject, duration, [this](float fill) { SetBulb(fill); },
                       {.done = [this] { SetBulb(0); }});
}

void ToolboxRefillMachine::SetBulb(float fill) {
    if (_bulbRenderer) _bulbRenderer->Overrides().Set(_bulbFillProperty, fill);
}
