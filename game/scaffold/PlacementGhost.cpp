#include "game/scaffold/PlacementGhost.h"

#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/MeshRenderer.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/ScaffoldBlockerCollider.h"
#include "game/scaffold/ScaffoldBoltPoint.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/services/TimelapseRender.h"

COMPONENT_CLASS(PlacementGhost) {}

PlacementGhost& PlacementGhost::Create(Materials materials) {
    GameObject& object = GameObject::Create("ScaffoldPlacementGhost");
    auto& ghost = object.Add<PlacementGhost>();
    ghost._materials = std::move(materials);
    if (!ghost._materials.warning) ghost._materials.warning = ghost._materials.invalid;
    ghost._renderer = &object.Add<MeshRenderer>();
    ghost._renderer->castShadows = false;
    ghost._markerRoot = GameObject::Create("BoltMarkers", &object.transform);
    ghost.Hide();
    return ghost;
}

// Pictures for other eyes don't show it.
void PlacementGhost::OnEnable() {
    TimelapseRender::Begun().Add(this, [this](Camera&) {
        _renderer->forcedOff = true;
        _markerRoot->SetActive(false);
    });
    TimelapseRender::Ended().Add(this, [this] {
        _renderer->forcedOff = false;
        _markerRoot->SetActive(_isShown);
    });
}
void PlacementGhost::OnDisable() {
    TimelapseRender::Begun().Remove(this);
    TimelapseRender::Ended().Remove(this);
}

// What the player is looking at. Scaffolding close to the line of sight has priority over what is behind it; if
// neither is hit, near misses count. With a pole in hand, looking at the floor means the floor. `sight` is how far the
// player sees.
static bool FindAimPoint(const PlacementGhost::Aim& aim, PieceType type, RaycastHit& hit, float& sight) {
    constexpr float nearMiss = 0.35f, wideMiss = 0.7f; // metres
    constexpr auto solid = Physics::Triggers::Ignore;
    constexpr float floorNormal = 0.7f;
    auto isScaffold = [](const RaycastHit& met) {
        return met.collider->gameObject.GetInParents<ScaffoldVisual>();
    };
    bool hits = Physics::Raycast(aim.origin, aim.direction, hit, aim.range, aim.layers, solid);
    sight = hits ? hit.distance : aim.range;
    if (hits && PlacementValidator::IsPole(type) && hit.normal.y > floorNormal && !isScaffold(hit))
        return true;
    RaycastHit near;
    if (Physics::SphereCast(aim.origin, nearMiss, aim.direction, near, aim.range, aim.layers, solid) &&
        (!hits || (near.distance < hit.distance - 2 * nearMiss && isScaffold(near)))) {
        hit = near;
        return true;
    }
    return hits || Physics::SphereCast(aim.origin + aim.direction * aim.range, wideMiss, -aim.direction, hit,
                                       aim.range, aim.layers, solid);
}

void PlacementGhost::UpdatePreview(Aim aim, PieceType type, const ScaffoldGrid& grid) {
    const ScaffoldPieceDefinition* definition = grid.GetDefinition(type);
    if (!definition) return Hide();
    if (_lastType != type) ReadTemplate(*definition);
    SmartPlacer::Search search{
        .grid = grid, .type = type, .eye = aim.origin, .placeable = [&](Vector3Int cell, uint8_t rotation) {
            return PlaceableCheck(grid, {.type = type, .gridCell = cell, .rotation = rotation},
                                  aim.overlapLayers);
        }};
    if (_lastType == type && IsValid()) search.previous = _result;
    _lastType = type;

    constexpr float farthestInTheAir = 6; // metres
    aim.direction = aim.direction.Normalized();
    RaycastHit hit;
    float sight = 0;
    _result = {};
    if (FindAimPoint(aim, type, hit, sight)) {
        Vector3 before = hit.point + hit.normal * 0.25f; // off the surface, and a little towards the eye
        search.aim = before + (aim.origin - before).Normalized() * 0.1f;
        _result = SmartPlacer::FindBest(search);
    }
    if (!PlacementValidator::IsPole(type)) {
        if (_result.valid &&
            !IsNearSight(aim, grid, {.type = type, .gridCell = _result.cell, .rotation = _result.rotation}))
            _result = {};
        SearchInTheAir(search, aim, Min(farthestInTheAir, sight));
    }

    ScaffoldPieceData piece{.type = type, .gridCell = _result.cell, .rotation = _result.rotation};
    // Over an identical existing piece it would only flicker, and there is no problem to report.
    if (!_result.valid && PlacementValidator::HasOverlappingPiece(grid, piece)) {
        _result.issue = PlacementIssue::None;
        return Hide();
    }
    if (!_result.found) {
        if (_result.issue == PlacementIssue::None) _result.issue = PlacementIssue::NothingToAttach;
        return Hide();
    }
    Show(grid, piece);
}

// Otherwise players who click twice would place another piece where they aren't looking, such as a storey higher.
bool PlacementGhost::IsNearSight(const Aim& aim, const ScaffoldGrid& grid,
                                 const ScaffoldPieceData& piece) const {
    constexpr float near = 1.3f, step = 0.25f; // metres
    constexpr float wide = 0.5f;               // for each metre ahead; anything farther aside is out of view
    if (!_renderer->mesh) return true;
    const Bounds& box = _renderer->mesh->GetBounds();
    Vector3 anchor = grid.AnchorOf(piece);
    Quaternion toPiece = piece.RotationQuaternion().Inverse();
    for (float ahead = 0; ahead < aim.range; ahead += step) {
        Vector3 at = toPiece * (aim.origin + aim.direction * ahead - anchor);
        if (Distance(at, box.ClosestPoint(at)) < Min(near, step + wide * ahead)) return true;
    }
    return false;
}

// Where a beam is missing, there is nothing to look at but the place itself. So everything that fits along the line
// of sight is compared, and the piece closest to that line wins, preferring pieces held at all corners to those that
// stick out.
void PlacementGhost::SearchInTheAir(SmartPlacer::Search& search, const Aim& aim, float distance) {
    constexpr float step = 1, closeToSight = 0.8f, stays = 0.3f, forEachBolt = 0.4f; // metres
    const int needed = search.grid.GetDefinition(search.type)->minBoltsToPlace;
    auto offset = [&](const SmartPlacer::Result& result) {
        ScaffoldPieceData piece{.type = search.type, .gridCell = result.cell, .rotation = result.rotation};
        Vector3 way = SmartPlacer::MiddleOf(search.grid, piece) - aim.origin;
        bool isShown = search.previous && search.previous->cell == result.cell &&
                       search.previous->rotation == result.rotation;
        return Distance(way, aim.direction * Dot(way, aim.direction)) - (isShown ? stays : 0) -
               forEachBolt * float(result.score - needed);
    };
    float best = _result.valid ? offset(_result) : closeToSight;
    for (float ahead = step; ahead < distance; ahead += step) {
        search.aim = aim.origin + aim.direction * ahead;
        SmartPlacer::Result result = SmartPlacer::FindBest(search);
        if (!result.valid || offset(result) >= best) continue;
        best = offset(result);
        _result = result;
    }
}

void PlacementGhost::ReadTemplate(const ScaffoldPieceDefinition& definition) {
    _overlapBoxes.clear();
    _boltPoses.clear();
    const GameObject* piece = definition.visualPrefab.Get();
    if (!piece) return;
    const Transform& root = piece->transform;
    for (const auto* blocker : piece->GetAllInChildren<ScaffoldBlockerCollider>(true)) {
        const auto& box = *blocker->gameObject.Get<BoxCollider>();
        const Transform& at = box.transform;
        _overlapBoxes.push_back({.center = root.ToLocalPoint(at.ToWorldPoint(box.Center())),
                                 .halfExtents = box.Size() * 0.5f * at.WorldScale(),
                                 .rotation = root.Rotation().Inverse() * at.Rotation()});
    }
    for (const auto* bolt : piece->GetAllInChildren<ScaffoldBoltPoint>(true))
        _boltPoses.push_back({bolt->BoltVisualLocalPosition(), bolt->BoltVisualLocalRotation()});

    const auto* visual = piece->Get<ScaffoldVisual>();
    const Transform* mesh = visual && visual->VisualMesh() ? visual->VisualMesh() : &root;
    if (const auto* source = mesh->gameObject.Get<MeshRenderer>()) _renderer->mesh = source->mesh;
}

PlacementIssue PlacementGhost::PlaceableCheck(const ScaffoldGrid& grid, const ScaffoldPieceData& piece,
                                              uint32_t overlapLayers) const {
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    if (manager && !manager->IsWithinPlacementRadius(piece)) return PlacementIssue::CantPlace;
    Vector3 anchor = grid.AnchorOf(piece);
    Quaternion rotation = piece.RotationQuaternion();
    bool isBlocked = std::ranges::any_of(_overlapBoxes, [&](const OverlapBox& box) {
        return Physics::CheckBox(anchor + rotation * box.center, box.halfExtents, rotation * box.rotation,
                                 overlapLayers);
    });
    // The foot of a pole could be inside a low step, but then its bolt would be out of the hammer's reach.
    isBlocked |= piece.IsGrounded() && PlacementValidator::IsPole(piece.type) &&
                 std::ranges::any_of(_boltPoses, [&](const BoltPose& bolt) {
                     return Physics::CheckSphere(anchor + rotation * bolt.position, 0.03f, overlapLayers);
                 });
    return isBlocked ? PlacementIssue::Blocked : PlacementIssue::None;
}

void PlacementGhost::Show(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    using enum SmartPlacer::PlacementState;
    _isShown = true;
    transform.SetPose(grid.AnchorOf(piece), piece.RotationQuaternion());
    _renderer->SetEnabled(true);
    _renderer->materials = {_result.state == Valid     ? _materials.valid
                            : _result.state == Warning ? _materials.warning
                                                       : _materials.invalid};
    _markerRoot->SetActive(true);
    UpdateBoltMarkers(grid, piece);
}

void PlacementGhost::UpdateBoltMarkers(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    const auto* bolt =
        manager && manager->BoltPrefab() ? manager->BoltPrefab()->Get<MeshRenderer>() : nullptr;
    if (!bolt) return;
    const ScaffoldPieceDefinition& definition = grid.DefinitionOf(piece);
    std::vector<ConnectionPointId> points = piece.GetBoltedPoints(definition);
    _markers.Show(std::min(points.size(), _boltPoses.size()), "GhostBolt", _markerRoot->transform,
                  bolt->mesh);
    for (size_t i = 0; i < _markers.Count(); ++i) {
        _markers[i].transform.SetLocalPose(_boltPoses[i].position, _boltPoses[i].rotation);
        bool holds = piece.IsGrounded() ||
                     PlacementValidator::IsBoltConnected(grid, definition.BoltedSlots()[i], points[i]);
        _markers[i].materials = {holds ? manager->PendingBoltMaterial() : _materials.invalid};
    }
}

void PlacementGhost::Hide() {
    _isShown = false;
    _renderer->SetEnabled(false);
    _markerRoot->SetActive(false);
}
