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
    if (IsOwner() && !FindTarget() && IsStickAStepAway()) Tips::Explain("Info_OutOfReach");
    SoundFX::PlayAttached(flameStartSound, transform);
    _roar = SoundFX::PlayLoopAttached(flameLoopSound, transform);
}

ItemPose Blowtorch::ComputeHold(const HoldContext& context) {
    ItemPose pose = Super::ComputeHold(context);
    _aimOrigin = context.aimOrigin, _aimDirection = context.aimDirection;
    if (Dynamite* stick = IsOn() ? FindTarget() : nullptr) Send<&Blowtorch::CmdIgnite>(stick->Identity());
    return pose;
}

// The nearest stick in reach of the flame, unless it burns already or something stands before it. Loose pieces don't
// count: it may lie among them. It may also stick right before one's eyes.
Dynamite* Blowtorch::FindTarget() const {
    if (!IsOwner() || !holder) return nullptr;
    auto isOurs = [&](const RaycastHit& hit) {
        const GameObject& object = hit.collider->gameObject;
        return object.GetInParents<HeldItem>() == this ||
               object.GetInParents<Player>() == holder->GetPlayer();
    };
    RaycastHit hits[64];
    size_t count =
        Physics::SphereCastAll(_aimOrigin, igniteRadius, _aimDirection, hits, igniteRange,
                               Physics::UsualLayers, Physics::Triggers::Hit, Physics::StartTouches::Report);
    Physics::SortByDistance({hits, count});
    for (const RaycastHit& hit : std::span(hits, count)) {
        auto* stick = hit.collider->gameObject.GetInParents<Dynamite>();
        if (!stick) continue;
        const Vector3 way = (hit.distance > 0 ? hit.point : stick->transform.Position()) - _aimOrigin;
        if (Dot(way, _aimDirection) <= 0) continue; // it hangs behind one's head
        if (stick->IsLit()) return nullptr;
        static const uint32_t solid = Physics::UsualLayers & ~Layers::Mask({"Debris"});
        RaycastHit between[32];
        size_t things = Physics::RaycastAll(_aimOrigin, way.Normalized(), between, way.Length() - 0.01f,
                                            solid, Physics::Triggers::Ignore);
        bool isHidden = std::ranges::any_of(std::span(between, things), [&](const RaycastHit& thing) {
            return !isOurs(thing) && thing.collider->gameObject.GetInParents<Dynamite>() != stick;
        });
        return isHidden ? nullptr : stick;
    }
    return nullptr;
}

bool Blowtorch::IsStickAStepAway() const {
    RaycastHit hits[64];
    size_t count = Physics::SphereCastAll(_aimOrigin, igniteRadius, _aimDirection, hits,
                                          igniteRange + ToolStrike::AStep);
    return std::ranges::any_of(std::span(hits, count), [](const RaycastHit& hit) {
        const auto* stick = hit.collider->gameObject.GetInParents<Dynamite>();
        return stick && !stick->IsLit() && !stick->holder;
    });
}

void Blowtorch::CmdIgnite(Connection& sender, Ref<NetworkIdentity> target) {
    auto* stick = target ? target->gameObject.Get<Dynamite>() : nullptr;
    if (!stick || !ClientHands::Reach(sender, stick->transform.Position())) return;
    const auto* player = sender.Player() ? sender.Player()->gameObject.Get<PlayerController>() : nullptr;
    stick->Ignite(player ? uint64_t(player->steamId) : 0);
}

HoverOutlineTarget* Blowtorch::GetActionPreview() const {
    Dynamite* stick = FindTarget();
    return stick ? stick->gameObject.GetInParents<HoverOutlineTarget>() : nullptr;
}

void Blowtorch::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Ignite"));
}
