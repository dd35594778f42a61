/*
 * The held item with which players place scaffolding and take it back, on both sides of the
 * network. For its owner, ComputeHold handles scrolling and refreshes the previews, and a click
 * sends what the ghost shows to the server. CmdPlacePiece and CmdCancelPiece check the request
 * there, and change the scaffold and the number of remaining pieces. That number is also changed
 * by refills and loading, which keep it within maxPieces.
 */
#include "game/scaffold/Toolbox.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/notices/Tips.h"
#include "game/player/items/ClientHands.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/PoleSpotMarkers.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

COMPONENT_CLASS(Toolbox) {
    FIELDS(availablePieces, maxPieces, placementRange, placementLayers, overlapLayers, ghostValidMaterial,
           ghostInvalidMaterial, ghostWarningMaterial, poleSpotMaterial, poleSpotMesh, poleSpotRadius,
           fillRenderer, jingleMesh, jingleDuration, jinglePeak, jingleSound, deniedSound, issueColor,
           warningColor, validColor, idleColor, instantBuild);
    COMMAND(CmdPlacePiece);
    COMMAND(CmdCancelPiece);
}

static PeerLocal<bool> s_debugInfinite;
// Returned by reference, so that callers can switch it as well as read it. While it is on,
// CmdPlacePiece accepts an empty toolbox and uses up no pieces.
bool& Toolbox::DebugInfinite() { return *s_debugInfinite; }

void Toolbox::Awake() {
    Super::Awake();
    // Starts full; ApplyItemSaveData replaces this if a number was saved.
    _remainingPieces = maxPieces;
    if (!poleSpotMaterial || !poleSpotMesh)
        LogError("Toolbox '{}': poleSpotMaterial / poleSpotMesh is not assigned — no pole spots will show",
                 gameObject.name);
}

// The previews have game objects of their own, so they are removed along with the toolbox.
void Toolbox::OnDestroy() {
    if (_ghost) Destroy(_ghost->gameObject);
    if (_poleSpots) Destroy(_poleSpots->gameObject);
}

// A negative amount counts as 0, and anything above the limit is lost: 18 pieces plus 5 with a
// limit of 20 gives 20.
void Toolbox::Refill(int amount) {
    SERVER_ONLY();
    _remainingPieces = std::min(_remainingPieces + std::max(0, amount), maxPieces);
}

// Wraps round at both ends. The remainder of a negative number is negative in C++, hence the
// second step: from 0 by -1 with 5 pieces gives -1, then 4. An empty list is skipped, as it would
// mean dividing by zero.
void Toolbox::CycleSelection(int delta) {
    if (PieceCount() > 0)
        _selectedIndex = ((_selectedIndex + delta) % PieceCount() + PieceCount()) % PieceCount();
}

// Null if there is no manager or the grid has no definition for the type, so callers have to
// check.
const ScaffoldPieceDefinition* Toolbox::CurrentDefinition() const {
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    return manager ? manager->Grid().GetDefinition(CurrentPieceType()) : nullptr;
}

ItemPose Toolbox::ComputeHold(const HoldContext& context) {
    if (IsOwner()) {
        // Comes before UpdatePreviews, so that the previews can use the new selection in the same
        // call.
        if (context.scroll != 0) CycleSelection(context.scroll > 0 ? -1 : 1);
        UpdatePreviews(context);
    }
    ItemPose pose = Super::ComputeHold(context);
    constexpr Vector3 toHip{0, -0.55f, -0.3f}; // where others see it being carried
    // The offset is turned with the body, so the toolbox stays at the same side of it whichever
    // way the player faces.
    if (!IsOwner()) pose.position += context.bodyRotation * toHip;
    return pose;
}

// Placing

void Toolbox::OnUseStart() {
    if (IsEmpty()) return Tips::Explain("Tip_ToolboxEmpty");
    if (!_ghost) return;
    if (!_ghost->IsValid()) return ExplainIssue();
    // Just a warning: the piece is still sent.
    if (_ghost->Issue() == PlacementIssue::WillCollapse) Tips::Show("Tip_ScaffoldWillCollapse");
    // Sends the ghost's own cell and rotation, so the request matches what the player saw. The
    // jingle doesn't wait for the server's answer.
    Send<&Toolbox::CmdPlacePiece>(CurrentPieceType(), _ghost->TargetCell(), _ghost->TargetRotation());
    Jingle();
    if (!BuildsAtOnce()) Tips::Show("Tip_ScaffoldHologram");
}

// Compares the type and looks for unfinished bolts, but ignores the rotation.
static bool IsPlannedAt(const ScaffoldGrid& grid, PieceType type, Vector3Int place) {
    const ScaffoldCell* cell = grid.cells.Find(place);
    return cell && std::ranges::any_of(cell->pieceIds, [&](int id) {
               const ScaffoldPieceData& piece = *grid.GetPiece(id);
               return piece.type == type && !piece.AllBoltsPlaced();
           });
}

// Needs a ghost, which OnUseStart has checked. The first reason that applies is given, and being
// too far away comes before anything about the piece itself. An issue without a tip, such as
// CantPlace for a joined piece, gives just the sound.
void Toolbox::ExplainIssue() const {
    PlacementIssue issue = _ghost->Issue();
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    if (issue == PlacementIssue::None) { // the same piece is already there
        if (manager && IsPlannedAt(manager->Grid(), CurrentPieceType(), _ghost->TargetCell()))
            Tips::Explain("Tip_ScaffoldHologram");
        return;
    }
    SoundFX::Play(deniedSound);
    if (manager && manager->IsFarAway(_lastAimOrigin)) return Tips::Explain("Tip_ScaffoldAtEgg");
    bool isPole = CurrentPieceType() == PieceType::Pole || CurrentPieceType() == PieceType::HalfPole;
    if (issue == PlacementIssue::NothingToAttach && !isPole && manager) {
        // A planned piece anywhere in the grid is mentioned first. After that comes a grid with no
        // pieces at all, where a joined piece has nothing to hold on to and a pole must come
        // first.
        if (manager->Grid().FindPlanned()) return Tips::Explain("Tip_ScaffoldHologram");
        if (manager->Grid().pieces.Empty()) return Tips::Explain("Tip_ScaffoldStartWithPole");
    }
    if (issue == PlacementIssue::Blocked)
        Tips::Explain("Scaffold_Issue_Blocked");
    else if (isPole)
        Tips::Explain("Tip_ScaffoldRings");
    else if (issue == PlacementIssue::NothingToAttach || issue == PlacementIssue::NeedsConnections)
        Tips::Explain(HoldsLadder() ? "Tip_ScaffoldLadder" : "Tip_ScaffoldNeedsConnections");
}

// Runs on the server with values from the client, which are tested before they are used: the type
// has to be in availablePieces, the rotation from 0 to 3, and the cell inside the grid and within
// the sender's reach. Each type in availablePieces needs a definition, because the size of the
// cell is read from it.
void Toolbox::CmdPlacePiece(Connection& sender, PieceType type, Vector3Int cell, uint8_t rotation) {
    auto* scaffold = GameObject::Find<ScaffoldSync>();
    bool isOffered = std::ranges::find(availablePieces, type) != availablePieces.end();
    if (!scaffold || !isOffered || rotation > 3 || (IsEmpty() && !DebugInfinite())) return;
    const ScaffoldGrid& grid = ScaffoldManager::Instance()->Grid();
    if (!grid.IsInside(type, cell)) return;
    Vector3 place = grid.CellToWorld(cell, grid.GetDefinition(type)->halfCellXZ);
    if (!ClientHands::Reach(sender, place, placementRange)) return;
    bool stands = BuildsAtOnce() ? scaffold->ServerPlacePreBuilt(type, cell, rotation, &sender)
                                 : scaffold->ServerPlace(type, cell, rotation);
    if (!stands) return;
    // Counted down only once the piece stands, so a refused request costs nothing.
    if (!DebugInfinite()) _remainingPieces = _remainingPieces - 1;
    ShiftSummaryManager::ServerReportWork(&sender, WorkCategory::Scaffold, 1);
}

// Taking back

void Toolbox::OnSecondaryUseStart() {
    constexpr float NearMiss = 0.25f; // poles are thin
    Tips::Tip why;
    // The thin cast goes first, so that a piece aimed at directly is preferred. The wide one
    // follows even if the first hit something that can't be taken back, and may find a planned
    // piece beside it.
    for (float radius : {0.01f, NearMiss}) {
        RaycastHit hit;
        bool hits = Physics::SphereCast(_lastAimOrigin, radius, _lastAimDirection, hit, placementRange,
                                        Layers::Mask(placementLayers), Physics::Triggers::Ignore);
        const auto* piece = hits ? hit.collider->gameObject.GetInParents<ScaffoldVisual>() : nullptr;
        // A single bolt that is no longer pending is enough to keep the piece from being taken
        // back.
        if (piece && std::ranges::all_of(piece->Bolts(), &ScaffoldBoltVisual::IsPending))
            return Send<&Toolbox::CmdCancelPiece>(piece->PieceId());
        // Keeps the reason from the first piece that was hit, so the wide cast doesn't replace
        // what the thin one found.
        if (piece && !why) why = {piece->IsPending() ? "Tip_ScaffoldBegun" : "Tip_ScaffoldBolted"};
    }
    SoundFX::Play(deniedSound);
    if (why) Tips::Explain(why);
}

void Toolbox::CmdCancelPiece(Connection& sender, int pieceId) {
    auto* scaffold = GameObject::Find<ScaffoldSync>();
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    if (!scaffold || !manager) return;
    if (!ClientHands::Reach(sender, manager->GetPieceConnectionCenter(pieceId), placementRange)) return;
    // The toolbox gets a piece back only if one was really removed, so a request that fails gives
    // nothing.
    if (scaffold->ServerRemovePendingPiece(pieceId)) Refill(1);
}

// Saving

HeldItem::SaveData Toolbox::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    // The key has to match the one in ApplyItemSaveData.
    data["remainingPieces"] = std::to_string(_remainingPieces);
    return data;
}

void Toolbox::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    // Without a saved number the count stays as it is. A saved 30 becomes 20 if maxPieces is 20,
    // so a save made under a higher limit still fits.
    if (auto saved = SavedNumber(data, "remainingPieces")) _remainingPieces = Clamp(*saved, 0, maxPieces);
}
