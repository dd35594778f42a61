/*
 * Builds the visible and solid form of one piece and takes it from plan to solid. Initialize
 * collects its colliders, renderers and markers and makes a bolt for each slot. While a bolt is
 * missing, the colliders are off and the renderers wear the pending material. PlaceBolt calls
 * Activate once no bolt is pending, which makes the piece solid at once or, if something is
 * inside, leaves that to WaitUntilClear. All these paths end in SetSolid, which gives back the
 * collected materials.
 */
#include "game/scaffold/ScaffoldVisual.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/Renderer.h"
#include "game/flight/FlightVolume.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/scaffold/ScaffoldBlockerCollider.h"
#include "game/scaffold/ScaffoldBoltPoint.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldPieceData.h"
#include "game/scaffold/ScaffoldPieceDefinition.h"
#include "game/scaffold/ScaffoldStructuralPoint.h"

COMPONENT_CLASS(ScaffoldVisual) {
    FIELDS(groundVisuals, impactEffect, visualMesh, unsupportBounds, creakBurstSound);
}

// Players would get stuck in a piece that turns solid around them, and so would carts.
static uint32_t LayersThatBlock() { return Layers::Mask({"Player", "Ragdoll", "Vehicle"}); }

void ScaffoldVisual::Awake() {
    if (unsupportBounds) unsupportBounds->SetEnabled(false);
}

Transform* ScaffoldVisual::VisualMesh() const { return visualMesh ? &visualMesh->transform : nullptr; }

ScaffoldBoltVisual* ScaffoldVisual::Bolt(int boltIndex) const {
    return boltIndex >= 0 && boltIndex < int(_bolts.size()) ? _bolts[size_t(boltIndex)] : nullptr;
}

void ScaffoldVisual::Initialize(const ScaffoldPieceData& piece, const ScaffoldPieceDefinition& definition,
                                const ScaffoldLooks& looks) {
    _pieceId = piece.pieceId;
    _blockedPieceMaterial = looks.blockedPieceMaterial;
    // Shaking moves the mesh around this position and returns it there, so it has to be read
    // before the first shake.
    if (visualMesh) _shakeBaseLocalPos = visualMesh->transform.LocalPosition();
    for (const Ref<GameObject>& part : groundVisuals)
        if (part) part->SetActive(piece.IsGrounded());
    // SetSolid, Wear and CreateBolts work on the lists filled here, so this comes before them.
    CollectParts();
    _isPiecePending = !piece.AllBoltsPlaced();
    if (_isPiecePending) {
        SetSolid(false);
        Wear(looks.pendingPieceMaterial);
    }
    // The bolts come after CollectParts, so their own renderers and colliders are not in its
    // lists, and neither Wear nor SetSolid changes them.
    CreateBolts(piece, definition, looks);
}

void ScaffoldVisual::CollectParts() {
    static constexpr const char* blockerLayer = "ScaffoldBlocker";
    // The max keeps the layer at 0 if the name has no valid number and Number gives a negative
    // one.
    for (auto* blocker : gameObject.GetAllInChildren<ScaffoldBlockerCollider>(true))
        blocker->gameObject.SetLayer(std::max(0, Layers::Number(blockerLayer)));
    // The body leaves out unsupportBounds, which Awake switched off, and the blockers. SetSolid
    // would otherwise switch them together with the rest.
    for (auto* collider : gameObject.GetAllInChildren<Collider>(true))
        if (collider != unsupportBounds.Get() && !collider->gameObject.Get<ScaffoldBlockerCollider>())
            _bodyColliders.push_back(*collider);
    // The materials are copied before Wear can replace them. SetSolid puts back these copies.
    for (auto* renderer : gameObject.GetAllInChildren<Renderer>(true))
        _looks.push_back({*renderer, renderer->materials});
    _structuralPoints = gameObject.GetAllInChildren<ScaffoldStructuralPoint>(true);
    _boltPoints = gameObject.GetAllInChildren<ScaffoldBoltPoint>(true);
}

// Each replaces its marker and is attached to the mesh, so that it shakes along.
void ScaffoldVisual::CreateBolts(const ScaffoldPieceData& piece, const ScaffoldPieceDefinition& definition,
                                 const ScaffoldLooks& looks) {
    for (int i = 0; i < definition.BoltedSlotCount(); ++i) {
        // Marker i belongs to slot i, so the template needs at least as many markers as the
        // definition has slots.
        ScaffoldBoltPoint& marker = *_boltPoints[size_t(i)];
        GameObject& object = looks.boltPrefab ? Instantiate(*looks.boltPrefab, &transform)
                                              : GameObject::Create("Bolt_" + std::to_string(i), &transform);
        // The marker's pose is relative to the piece, so it is set while the piece is still the
        // parent.
        object.transform.SetLocalPose(marker.BoltVisualLocalPosition(), marker.BoltVisualLocalRotation());
        if (visualMesh) object.transform.SetParent(&visualMesh->transform);
        // The details move to the bolt before the marker is switched off, as they would disappear
        // with it if they were still its children.
        for (GameObject* detail : {marker.sameCellVisual.Get(), marker.otherCellVisual.Get()})
            if (detail) detail->transform.SetParent(&object.transform);
        marker.gameObject.SetActive(false);

        auto* bolt = object.Get<ScaffoldBoltVisual>();
        if (!bolt) bolt = &object.Add<ScaffoldBoltVisual>();
        bolt->Initialize(i, _pieceId, looks.pendingBoltMaterial);
        // A slot beyond the end of boltPlaced counts as not placed.
        bool isPlaced = i < int(piece.boltPlaced.size()) && piece.boltPlaced[size_t(i)];
        bolt->SetPending(!isPlaced);
        if (isPlaced) bolt->SetTightness(piece.Tightness(i));
        _bolts.push_back(bolt);
    }
}

void ScaffoldVisual::PlaceBolt(int boltIndex, float initialTightness) {
    ScaffoldBoltVisual* bolt = Bolt(boltIndex);
    if (!bolt) return;
    bolt->SetPending(false);
    bolt->SetTightness(initialTightness);
    // This bolt has stopped being pending above, so the last one finds none left. Of two bolts,
    // the first leaves the piece a plan and the second activates it. A solid piece is not
    // activated again.
    if (_isPiecePending && std::ranges::none_of(_bolts, &ScaffoldBoltVisual::IsPending)) Activate();
}

void ScaffoldVisual::UpdateBolt(int boltIndex, float tightness) {
    if (ScaffoldBoltVisual* bolt = Bolt(boltIndex)) bolt->SetTightness(tightness);
}

void ScaffoldVisual::Activate() {
    // This ends even if the piece has to wait, so IsPending() can be false while the piece is not
    // solid yet.
    _isPiecePending = false;
    if (IsBlocked())
        _waiting = StartRoutine(WaitUntilClear());
    else
        SetSolid(true);
}

Routine ScaffoldVisual::WaitUntilClear() {
    constexpr float Near = 2.5f, Again = 60;
    Wear(_blockedPieceMaterial);
    const Player* player = Player::Local();
    // Needs a player, which the condition below checks first. The distance goes to the nearest
    // point of the part's bounds, so a long beam is also near at its ends.
    auto isNear = [&](const Ref<Collider>& part) {
        Vector3 place = player->WorldPosition();
        return part && Distance(part->GetBounds().ClosestPoint(place), place) < Near;
    };
    if (player && std::ranges::any_of(_bodyColliders, isNear))
        Tips::Explain("Tip_ScaffoldOccupied", Again, 3);
    // There is no time limit: players can pass through the piece for as long as something is
    // inside.
    co_await Until{[this] { return !IsBlocked(); }};
    SetSolid(true);
}

void ScaffoldVisual::LetFall() {
    // Stopping the routine also cancels its SetSolid, so a waiting piece is made solid here. One
    // that still lacks bolts is not waiting and stays as it is.
    if (_waiting.IsRunning()) SetSolid(true);
    _waiting.Stop();
    // This follows SetSolid, which would switch on again any triggers among the body colliders.
    for (auto* collider : gameObject.GetAllInChildren<Collider>())
        if (collider->IsTrigger() || collider->gameObject.Get<ScaffoldBlockerCollider>())
            collider->SetEnabled(false);
}

// Solid pieces also look solid.
void ScaffoldVisual::SetSolid(bool solid) {
    for (const Ref<Collider>& collider : _bodyColliders)
        if (collider) collider->SetEnabled(solid);
    // Taking solidity away changes only the colliders. What the piece wears then is up to the
    // caller.
    if (!solid) return;
    for (const Look& look : _looks)
        if (look.renderer) look.renderer->materials = look.materials;
    if (FlightVolume* air = FlightVolume::Instance()) // drones fly through plans, but around what stands
        air->Rebuild(Bounds::Around(transform.Position(), {6, 6, 6}));
}

// Without a material the piece keeps its looks. Otherwise the one material takes the place of a
// renderer's whole list.
void ScaffoldVisual::Wear(const std::shared_ptr<Material>& material) {
    if (!material) return;
    for (const Look& look : _looks)
        if (look.renderer) look.renderer->materials = {material};
}

bool ScaffoldVisual::IsBlocked() const {
    constexpr auto triggers = Physics::Triggers::Ignore;
    return std::ranges::any_of(_bodyColliders, [&](const Ref<Collider>& collider) {
        if (!collider) return false;
        const Transform& at = collider->transform;
        Vector3 scale = at.WorldScale();
        // A box is tested as it is turned, with half its size times the world scale: a side of 2
        // at scale 1.5 reaches 1.5 from the centre.
        if (auto* box = dynamic_cast<const BoxCollider*>(collider.Get()))
            return Physics::CheckBox(at.ToWorldPoint(box->Center()), box->Size() * 0.5f * scale,
                                     at.Rotation(), LayersThatBlock(), triggers);
        // Other shapes are tested by their bounds, which are roomier than a slanted capsule, so a
        // piece may wait although nothing touches it.
        Bounds bounds = collider->GetBounds();
        return Physics::CheckBox(bounds.Center(), bounds.Extents(), {}, LayersThatBlock(), triggers);
    });
}

void ScaffoldVisual::SetDebugColor(Color color) {
    for (const Look& look : _looks)
        if (look.renderer) {
            // The colour is an override on the renderer, because the materials can be shared with
            // other pieces.
            look.renderer->Overrides().Set("_Color", color);
            look.renderer->Overrides().Set("_BaseColor", color);
        }
}

void ScaffoldVisual::ClearDebugColor() {
    for (const Look& look : _looks)
        if (look.renderer) look.renderer->Overrides().Clear();
}
