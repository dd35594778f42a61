#include "game/tools/Hammer.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/DoorNail.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/ScaffoldVisual.h"
#include "game/tools/ToolStrike.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(Hammer) { FIELDS(tightenAmount, boltAimAssistRadius, boltSplashRadius); }

namespace {
template <class Part>
Part* PartAt(const RaycastHit& hit) {
    return hit.collider->gameObject.GetInParents<Part>();
}

// Players who miss at a boarded door meant a nail.
const char* TipAt(Vector3 place, const char* elsewhere) {
    constexpr float Around = 1.4f; // as far as the middle of a long board
    bool isNailedShut = std::ranges::any_of(GameObject::FindAll<DoorNail>(), [&](const DoorNail* nail) {
        return nail->CanPull() && Distance(nail->transform.Position(), place) < Around;
    });
    return isNailedShut ? "Tip_AimAtNail" : elsewhere;
}
}

int Hammer::HitsPerBolt() const {
    constexpr int most = 1000;
    return tightenAmount > 0 ? std::min(most, CeilToInt(1 / tightenAmount - 0.0001f)) : 0;
}

// Aiming

bool Hammer::IsWorkable(const ScaffoldBoltVisual& bolt) const {
    return IsAltSwing() || bolt.IsPending() || bolt.CanTighten();
}

bool Hammer::TryGetHitWithin(float range, RaycastHit& hit) const {
    bool hits = Super::TryGetHitWithin(range, hit);
    const auto* bolt = hits ? PartAt<ScaffoldBoltVisual>(hit) : nullptr;
    if ((bolt && IsWorkable(*bolt)) || (hits && PartAt<DoorNail>(hit))) return true;
    return TryGetAssistedBoltHit(range, hits ? PartAt<ScaffoldVisual>(hit) : nullptr, hit) || hits;
}

// The unhidden bolt nearest to the line of sight. Aiming at a piece means any of its bolts. Aiming right at one that
// is a step too far away doesn't mean any other, such as one right in front of the player on a ladder.
// To loosen a bolt, the crosshair must be on its head or thread. The pole beside it, which the hammer would touch first,
// doesn't matter.
bool Hammer::TryGetAssistedBoltHit(float range, const ScaffoldVisual* piece, RaycastHit& hit) const {
    const Camera* camera = Camera::Viewer();
    if (!camera || boltAimAssistRadius <= 0) return false;
    Vector3 eye = camera->transform.Position(), forward = camera->transform.Forward();
    constexpr float RightAt = 0.15f, OnIt = 0.1f;
    const float aside = IsAltSwing() ? OnIt : boltAimAssistRadius;
    std::vector<std::pair<float, const ScaffoldBoltVisual*>> candidates;
    for (const ScaffoldBoltVisual* bolt : ScaffoldBoltVisual::Active()) {
        if (!IsWorkable(*bolt)) continue;
        Vector3 way = bolt->AimPoint() - eye;
        float along = Dot(forward, way), off = Distance(way, forward * along);
        bool isNear = along > 0 && along <= range && off <= aside;
        bool isMeant = !IsAltSwing() && piece && piece->PieceId() == bolt->PieceId() && way.Length() <= range;
        bool isBeyond = along > range && along <= range + ToolStrike::AStep && off <= RightAt;
        if (isNear || isMeant || isBeyond) candidates.emplace_back(off, bolt);
    }
    std::ranges::stable_sort(candidates, {}, [](const auto& candidate) { return candidate.first; });
    RaycastHit struck;
    bool strikes = std::ranges::any_of(
        candidates, [&](const auto& candidate) { return TryStrikeBolt(eye, *candidate.second, struck); });
    if (!strikes || Dot(forward, struck.point - eye) > range) return false;
    hit = struck;
    return true;
}

// Neither scaffolds nor loose pieces hide a bolt: players can strike past a beam, and into a heap.
bool Hammer::TryStrikeBolt(Vector3 eye, const ScaffoldBoltVisual& bolt, RaycastHit& hit) const {
    Vector3 way = bolt.AimPoint() - eye;
    const Player* player = holder ? holder->GetPlayer() : nullptr;
    auto isBolt = [&](const RaycastHit& each) { return PartAt<ScaffoldBoltVisual>(each) == &bolt; };
    auto stops = [&](const RaycastHit& each) {
        return isBolt(each) ||
               (!PartAt<ScaffoldVisual>(each) && !PartAt<ResourcePickup>(each) &&
                PartAt<HeldItem>(each) != this && !(player && PartAt<Player>(each) == player));
    };
    return Physics::Raycast(eye, way, hit, way.Length(), Physics::UsualLayers, Physics::Triggers::Ignore,
                            stops) &&
           isBolt(hit);
}

bool Hammer::WouldAffect(const RaycastHit& hit) const {
    if (const auto* nail = PartAt<DoorNail>(hit)) return nail->CanPull();
    const auto* bolt = PartAt<ScaffoldBoltVisual>(hit);
    return bolt && IsWorkable(*bolt);
}

Tips::Tip Hammer::WhyMissed() const {
    Tips::Tip why = Super::WhyMissed();
    const Camera* eye = Camera::Viewer();
    if (why || !eye || HasJustWorked()) return why;
    const char* tip = IsAltSwing() ? "Tip_LoosenBolts" : "";
    for (float ahead : {1.0f, 2.0f}) // a blow can pass between the boards
        tip = TipAt(eye->transform.ToWorldPoint({0, 0, ahead}), tip);
    return {tip};
}

HoverOutlineTarget* Hammer::GetActionPreview() const {
    RaycastHit hit;
    return IsOwner() && TryGetSwingHit(hit) && WouldAffect(hit) ? PartAt<HoverOutlineTarget>(hit) : nullptr;
}

// Working

SwingOutcome Hammer::OnSwingHit(const RaycastHit& hit) {
    if (const auto* nail = PartAt<DoorNail>(hit)) return HitNail(*nail);
    const auto* bolt = PartAt<ScaffoldBoltVisual>(hit);
    if (!bolt) {
        if (HasJustWorked()) return SwingOutcome::Ineffective;
        const auto& bolts = ScaffoldBoltVisual::Active();
        auto near = std::ranges::find_if(bolts, [&](const ScaffoldBoltVisual* each) {
            return Distance(each->AimPoint(), hit.point) < boltSplashRadius;
        });
        const char* tip = near == bolts.end()  ? TipAt(hit.point, "Tip_HammerBolts")
                          : (*near)->HasHold() ? "Tip_BoltTight"
                                               : "Tip_BoltWithoutHold";
        IsAStepShort() ? Tips::Explain("Info_OutOfReach") : ToolStrike::ExplainVainBlow(hit, tip);
        return SwingOutcome::Ineffective;
    }
    if (!bolt->HasHold()) ToolStrike::ExplainVainBlow(hit, "Tip_BoltWithoutHold");
    float tightness = bolt->Tightness(); // before the blow
    int worked = SplashBolts(*bolt) + WorkBolt(*bolt);
    if (worked == 0) return SwingOutcome::Ineffective;
    TuneHit(tightness);
    return SwingOutcome::Effective;
}

SwingOutcome Hammer::OnAltSwingHit(const RaycastHit& hit) {
    if (const auto* nail = PartAt<DoorNail>(hit)) return HitNail(*nail);
    const auto* bolt = PartAt<ScaffoldBoltVisual>(hit);
    auto* scaffold = GameObject::Find<ScaffoldSync>();
    if (!bolt && !HasJustWorked())
        IsAStepShort() ? Tips::Explain("Info_OutOfReach")
                       : ToolStrike::ExplainVainBlow(hit, TipAt(hit.point, "Tip_LoosenBolts"));
    if (!bolt || !scaffold) return SwingOutcome::Ineffective;
    if (bolt->IsPending() && ScaffoldManager::Instance()->Grid().CountTightBolts(bolt->PieceId()) > 0) {
        ToolStrike::ExplainVainBlow(hit, "Tip_ScaffoldBegun");
        return SwingOutcome::Ineffective;
    }
    TuneHit(bolt->Tightness());
    if (bolt->IsPending())
        scaffold->RequestRemovePendingPiece(bolt->PieceId());
    else
        scaffold->RequestLoosenBolt(bolt->PieceId(), bolt->BoltIndex(), tightenAmount);
    return SwingOutcome::Effective;
}

SwingOutcome Hammer::HitNail(const DoorNail& nail) {
    if (!nail.CanPull()) return SwingOutcome::Ineffective;
    nail.Door()->RequestHitNail(nail.Index());
    TuneHit(nail.Progress());
    return SwingOutcome::Effective;
}

bool Hammer::WorkBolt(const ScaffoldBoltVisual& bolt) const {
    auto* scaffold = GameObject::Find<ScaffoldSync>();
    if (!scaffold || !IsWorkable(bolt)) return false;
    if (bolt.IsPending())
        scaffold->RequestPlaceBolt(bolt.PieceId(), bolt.BoltIndex(), tightenAmount);
    else
        scaffold->RequestTightenBolt(bolt.PieceId(), bolt.BoltIndex(), tightenAmount);
    return true;
}

// The bolts are collected first, as working on them can bring a piece down.
int Hammer::SplashBolts(const ScaffoldBoltVisual& struck) const {
    std::vector<Ref<const ScaffoldBoltVisual>> near;
    if (boltSplashRadius > 0)
        for (const ScaffoldBoltVisual* bolt : ScaffoldBoltVisual::Active())
            if (bolt != &struck && IsWorkable(*bolt) &&
                Distance(bolt->AimPoint(), struck.AimPoint()) <= boltSplashRadius)
                near.emplace_back(*bolt);
    return int(std::ranges::count_if(near, [&](const auto& bolt) { return bolt && WorkBolt(*bolt); }));
}

// Descriptions and prompts

void Hammer::GetActionPrompts(std::vector<std::string>& prompts) const {
    const HoverOutlineTarget* target = GetActionPreview();
    if (target && target->gameObject.Get<DoorNail>())
        return prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_PullNail"));
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_TightenBolts"));
    if (HasAltSwing()) prompts.push_back(ControlGlyphs::Prompt("secondary", "Prompt_Loosen"));
}

void Hammer::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    lines.push_back(LocalizationManager::Get("Item_Stat_HitsPerBolt", {HitsPerBolt()}));
}
