#include "game/terrain/TerrainDigging.h"

#include "engine/base/OrderedMap.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/MeshCollider.h"
#include "game/notices/Tips.h"
#include "game/terrain/TerrainType.h"

#include <algorithm>

namespace TerrainDigging {

static constexpr float TypeSampleDepth = 0.05f;
static PeerLocal<OrderedMap<std::string, int>> s_refusalCounts; // by tip

static IDiggableTerrain* TerrainOf(const RaycastHit& hit) {
    return hit.collider ? hit.collider->gameObject.GetInParents<IDiggableTerrain>() : nullptr;
}

static TerrainType* TypeBehind(const IDiggableTerrain& terrain, const RaycastHit& hit, float depth) {
    return terrain.TypeAt(hit.point - hit.normal * depth);
}

static Result Evaluate(const RaycastHit& hit, Types breakable, bool emptyMeansAll, float radius,
                       TerrainType*& refusedType, IDiggableTerrain*& terrain) {
    refusedType = nullptr;
    terrain = nullptr;
    if (!hit.collider || !hit.collider->gameObject.Get<MeshCollider>()) return Result::NotTerrain;
    terrain = TerrainOf(hit);
    if (!terrain) return Result::NotTerrain;
    if (breakable.empty()) {
        if (emptyMeansAll) return Result::Dug;
        refusedType = TypeBehind(*terrain, hit, TypeSampleDepth);
        return Result::Refused;
    }

    // The surface runs between samples, so the type that gives way may start a little deeper.
    for (float voxels : {0.0f, 0.6f, 1.0f}) {
        float depth = Max(TypeSampleDepth, Min(voxels * terrain->VoxelSize(), radius * 2 / 3));
        TerrainType* type = TypeBehind(*terrain, hit, depth);
        if (voxels == 0) refusedType = type;
        auto isType = [&](auto& breaks) { return type && breaks.get() == type; };
        if (std::none_of(breakable.begin(), breakable.end(), isType)) continue;
        refusedType = nullptr;
        return Result::Dug;
    }
    return Result::Refused;
}

Result TryDig(const RaycastHit& hit, Types breakable, bool emptyMeansAll, float strength, float radius,
              TerrainType*& refusedType) {
    IDiggableTerrain* terrain;
    Result result = Evaluate(hit, breakable, emptyMeansAll, radius, refusedType, terrain);
    if (result == Result::Dug) terrain->RequestDig(hit.point, strength, radius, hit.normal, breakable);
    return result;
}

Result Check(const RaycastHit& hit, Types breakable, bool emptyMeansAll, float radius) {
    TerrainType* refusedType;
    IDiggableTerrain* terrain;
    return Evaluate(hit, breakable, emptyMeansAll, radius, refusedType, terrain);
}

TerrainType* StruckType(const RaycastHit& hit) {
    IDiggableTerrain* terrain = TerrainOf(hit);
    return terrain ? TypeBehind(*terrain, hit, TypeSampleDepth) : nullptr;
}

void ShowRefusedTip(const TerrainType* refused, bool pickTool) {
    constexpr int RefusalsBeforeTip = 2;
    constexpr float Cooldown = 15;
    if (!refused) return;
    std::string tip = refused->refusedTip;
    if (tip.empty()) tip = pickTool == refused->hard ? "Tip_ToolTooWeak" : "Tip_WrongTool";
    int& count = (*s_refusalCounts)[tip];
    const bool isFirst = !Tips::HasSeen(tip); // in that case, it is shown at once
    Tips::MarkSeenQuietly(tip);
    if (++count < RefusalsBeforeTip && !isFirst) return;
    count = 0;
    Tips::Explain(tip, Cooldown, 0);
}
}
