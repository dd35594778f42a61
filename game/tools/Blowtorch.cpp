/*
 * Turns a burning flame into a command to light a stick of dynamite. Computing the hold pose
 * stores the holder's aim and, while the torch is on, sends the stick found along it to the host,
 * which checks the reach again before lighting it. FindTarget works from that stored aim and also
 * serves the outline preview, so its answer is as old as the last pose.
 */
#include "game/tools/Blowtorch.h"

#include "engine/net/Connection.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/tools/Dynamite.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Blowtorch) {
    FIELDS(flame, flameStartSound, flameLoopSound, igniteRange, igniteRadius);
    COMMAND(CmdIgnite);
}

void Blowtorch::OnTurned(bool on) {
    if (flame) flame->SetActive(on);
    if (!on) return std::exchange(_roar, {}).Stop(0.1f);
    // A hint for the owner alone, when nothing is in reach but an unlit loose stick is a step
    // farther on.
    if (IsOwner() && !FindTarget() && IsStickAStepAway()) Tips::Explain("Info_OutOfReach");
    SoundFX::PlayAttached(flameStartSound, transform);
    _roar = SoundFX::PlayLoopAttached(flameLoopSound, transform);
}

ItemPose Blowtorch::ComputeHold(const HoldContext& context) {
    ItemPose pose = Super::ComputeHold(context);
    _aimOrigin = context.aimOrigin, _aimDirection = context.aimDirection;
    // Has to come after the aim is stored, as FindTarget casts along it. The command is repeated
    // with the poses until the stick burns, since a lit one is no longer a target.
    if (Dynamite* stick = IsOn() ? FindTarget() : nullptr) Send<&Blowtorch::CmdIgnite>(stick->Identity());
    return pose;
}

static Dynamite* StickAt(const RaycastHit& hit) { return hit.collider->gameObject.GetInParents<Dynamite>(); }

// The nearest stick within reach of the flame, unless it is burning already or something is in front of it. Loose
// pieces don't count, as it can be among them. It can also be stuck right in front of the player's eyes.
Dynamite* Blowtorch::FindTarget() const {
    if (!IsOwner() || !holder) return nullptr;
    auto wayTo = [this](const RaycastHit& hit) {
        // A hit at distance 0 was touching the sphere from the start, so the way leads to the
        // stick's own position instead of a point of contact.
        return (hit.distance > 0 ? hit.point : StickAt(hit)->transform.Position()) - _aimOrigin;
    };
    // StickAt comes first, as wayTo relies on there being a stick.
    auto isAhead = [&](const RaycastHit& hit) { return StickAt(hit) && Dot(wayTo(hit), _aimDirection) > 0; };
    RaycastHit hit;
    if (!Physics::SphereCast(_aimOrigin, igniteRadius, _aimDirection, hit, igniteRange, Physics::UsualLayers,
                             Physics::Triggers::Hit, isAhead, Physics::StartTouches::Report))
        return nullptr;
    Dynamite* stick = StickAt(hit);
    auto hides = [&](const RaycastHit& each) {
        const GameObject& object = each.collider->gameObject;
        return object.GetInParents<HeldItem>() != this &&
               object.GetInParents<Player>() != holder->GetPlayer() && StickAt(each) != stick;
    };
    static const uint32_t solid = Physics::UsualLayers & ~Layers::Mask({"Debris"});
    const Vector3 way = wayTo(hit);
    // Ends 0.01 short, so that a surface right at the point isn't taken for something in front of
    // it.
    bool isHidden =
        Physics::Raycast(_aimOrigin, way, way.Length() - 0.01f, solid, Physics::Triggers::Ignore, hides);
    return stick->IsLit() || isHidden ? nullptr : stick;
}

bool Blowtorch::IsStickAStepAway() const {
    auto isLoose = [](const RaycastHit& each) {
        const Dynamite* stick = StickAt(each);
        return stick && !stick->IsLit() && !stick->holder;
    };
    RaycastHit hit;
    return Physics::SphereCast(_aimOrigin, igniteRadius, _aimDirection, hit, igniteRange + ToolStrike::AStep,
                               Physics::UsualLayers, Physics::Triggers::Hit, isLoose);
}

void Blowtorch::CmdIgnite(Connection& sender, Ref<NetworkIdentity> target) {
    // The stick may be gone by the time the command arrives, and the player may have moved out of
    // reach.
    auto* stick = target ? target->gameObject.Get<Dynamite>() : nullptr;
    if (!stick || !ClientHands::Reach(sender, stick->transform.Position())) return;
    const PlayerController* player = PlayerController::Of(&sender);
    stick->Ignite(player ? uint64_t(player->steamId) : 0);
}

HoverOutlineTarget* Blowtorch::GetActionPreview() const {
    Dynamite* stick = FindTarget();
    return stick ? stick->gameObject.GetInParents<HoverOutlineTarget>() : nullptr;
}

void Blowtorch::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Ignite"));
}
