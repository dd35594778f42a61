/*
 * Finds the flesh type at a point by calculation instead of looking it up. Depth, shifted by
 * noise, picks a band; then the veins are tried in list order, and the first that matches wins
 * unless the band is sealed. Sheets, tubes and blobs come straight from noise, while clusters are
 * drawn again from their grid cell whenever they are needed. Queries for single points and lists
 * of lumps for a box share the same cluster code, so they have to follow the same rules. Waking
 * corrects the types first, then logs mistakes in their order.
 */
#include "game/terrain/TerrainTypeRegistry.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "game/terrain/SimplexNoise3D.h"

#include <algorithm>
#include <bit>

COMPONENT_CLASS(TerrainTypeRegistry) { FIELDS(types); }

namespace {
// Keeps type numbers within the 8 bits of the mask that IsDepthSafeForMask takes.
constexpr int MaxTypes = 8;
// Moves the second noise sample of a tube away from the first. Without it both tests would read
// the same value and tubes would turn into sheets.
constexpr Vector3 TubeSheetOffset{113.5f, 71.3f, 29.9f};

Vector3 VeinSeedOffset(float seed) { return Vector3{31.416f, 17.231f, 47.853f} * seed; }

// The 24 bits that are left fit a float exactly, so the result can't round up to 1 and a chance of
// 1 always succeeds.
float ClusterRand(uint32_t& state) { // 0 to below 1
    state = MixBits(state + 0x9E3779B9u);
    return float(state >> 8) * 0x1p-24f;
}

// Rounds down, not towards zero, or the cells on both sides of zero would merge: with a spacing of
// 6, x = -1 is in cell -1 and x = 1 in cell 0.
Vector3Int CellOf(Vector3 p, float spacing) {
    return {FloorToInt(p.x / spacing), FloorToInt(p.y / spacing), FloorToInt(p.z / spacing)};
}
}

void TerrainTypeRegistry::Awake() {
    for (auto& type : types)
        if (type) type->OnValidate();
    ValidateOrder();
}

// The shift goes in as its raw bits, because to_string keeps just six decimals of a float and two
// different shifts could read alike.
std::string TerrainTypeRegistry::Settings() const {
    std::string all = std::to_string(std::bit_cast<uint32_t>(_veinShift));
    for (int id = 0; id < TypeCount(); ++id)
        all += fmt::format(" {} {}", OutputTypeId(id), types[size_t(id)] ? ToJson(*types[size_t(id)]) : "");
    return all;
}

// Logs without changing anything. Order matters because BandCount stops at the first vein and
// TypeInBand skips whatever isn't a vein, so a band after a vein is found by neither.
void TerrainTypeRegistry::ValidateOrder() const {
    bool seenVein = false;
    for (size_t i = 0; i < types.size(); ++i) {
        const TerrainType* type = types[i].get();
        if (!type) continue;
        if (type->isVein && i == 0) LogError("[TerrainTypeRegistry] '{}' is a vein at index 0", type->name);
        if (!type->isVein && seenVein)
            LogError("[TerrainTypeRegistry] Band type '{}' (index {}) comes after a vein", type->name, i);
        seenVein |= type->isVein;
        if (!type->paintAs) continue;
        if (!type->isVein)
            LogError("[TerrainTypeRegistry] '{}' has Paint As set but isn't a vein", type->name);
        else if (GetTypeId(type->paintAs.get()) < 0)
            LogError("[TerrainTypeRegistry] '{}' paints as '{}', which isn't in the registry", type->name,
                     type->paintAs->name);
    }
    if (types.size() > MaxTypes) LogError("[TerrainTypeRegistry] {} types, max 8", types.size());
}

int TerrainTypeRegistry::TypeCount() const { return int(std::min<size_t>(types.size(), MaxTypes)); }

int TerrainTypeRegistry::BandCount() const {
    // Stops at the first vein or empty entry, so the entries after the first are known to exist
    // and be bands. A list that isn't empty has at least one band, even if it starts with a vein.
    int count = 0, all = TypeCount();
    while (count < all && types[size_t(count)] && !types[size_t(count)]->isVein) ++count;
    return all > 0 ? std::max(count, 1) : 0;
}

int TerrainTypeRegistry::SealedBandMask() const {
    int mask = 0;
    // A sealed band 1 sets bit 1, which gives 2.
    for (int i = 0, end = BandCount(); i < end; ++i) mask |= int(IsSealedBand(i)) << i;
    return mask;
}

int TerrainTypeRegistry::HealMask() const {
    int mask = 0;
    for (int i = 0, end = TypeCount(); i < end; ++i)
        mask |= int(types[size_t(i)] && types[size_t(i)]->heals) << i;
    return mask;
}

// Returns a reference, so a bad number needs an empty pointer that outlives the call. The limit
// here is the whole list, not TypeCount.
const std::shared_ptr<TerrainType>& TerrainTypeRegistry::GetType(int typeId) const {
    static const std::shared_ptr<TerrainType> none;
    return typeId >= 0 && size_t(typeId) < types.size() ? types[size_t(typeId)] : none;
}

// Compares addresses, not contents. Null gives -1 even if the list has empty entries, and a type
// listed twice gets its first position.
int TerrainTypeRegistry::GetTypeId(const TerrainType* type) const {
    for (size_t i = 0; type && i < types.size(); ++i)
        if (types[i].get() == type) return int(i);
    return -1;
}

// Follows a single step: if the painted type has a Paint As of its own, that one isn't looked at.
// A target that isn't in the list leaves the vein its own number.
int TerrainTypeRegistry::OutputTypeId(int typeId) const {
    const TerrainType* type = GetType(typeId).get();
    int painted = type && type->isVein ? GetTypeId(type->paintAs.get()) : -1;
    return painted >= 0 ? painted : typeId;
}

bool TerrainTypeRegistry::IsSealedBand(int typeId) const {
    return typeId >= 0 && typeId < TypeCount() && types[size_t(typeId)] &&
           types[size_t(typeId)]->sealedFromVeins;
}

std::vector<std::shared_ptr<Material>> TerrainTypeRegistry::GetMaterials() const {
    std::vector<std::shared_ptr<Material>> materials;
    // Empty entries add a null, so that a material's index stays equal to its type number.
    for (int i = 0, end = TypeCount(); i < end; ++i)
        materials.push_back(GetType(i) ? GetType(OutputTypeId(i))->material : nullptr);
    return materials;
}

// Each band ends where the next one's threshold begins. With thresholds 0, 0.4 and 0.6 and no
// noise, a depth of 0.39 is band 0, 0.4 is band 1 and 1 is band 2. Thresholds have to rise with
// the index: with 0.6 before 0.4, the middle band would not appear.
int TerrainTypeRegistry::CPUBandType(float depth, Vector3 p) const {
    int last = BandCount() - 1;
    for (int band = 0; band < last; ++band) {
        const TerrainType& next = *types[size_t(band) + 1];
        float threshold = next.depthThreshold;
        if (next.boundaryNoiseAmplitude > 0 && next.boundaryNoiseFrequency > 0)
            threshold += next.boundaryNoiseAmplitude * SimplexNoise3D::Noise(p * next.boundaryNoiseFrequency);
        if (depth < threshold) return band;
    }
    return std::max(last, 0);
}

int TerrainTypeRegistry::CPUTerrainType(float depth, float height, Vector3 p,
                                        const TerrainShape& shape) const {
    if (types.empty()) return -1;
    return TypeInBand(CPUBandType(depth, p), depth, height, p,
                      [&](int vein) { return InCluster(*types[size_t(vein)], p, shape); });
}

// Clusters belong in InCluster; here they would be tested as sheets. The limits come first, as
// they cost less than noise.
bool TerrainTypeRegistry::InVein(const TerrainType& type, float depth, float height, Vector3 p) const {
    if (depth < type.veinMinDepth || depth > type.veinMaxDepth || height < type.veinMinHeight) return false;
    Vector3 q = p * type.veinFrequency + VeinSeedOffset(type.veinSeed + _veinShift);
    float noise = SimplexNoise3D::Noise(q);
    // Blobs are the peaks of the noise: a thickness of 0.15 keeps values from 0.85 up. The other
    // shapes are a thin layer around its zero crossings.
    if (type.veinShape == VeinShape::Blobs) return noise >= 1 - type.veinThickness;
    if (Abs(noise) > type.veinThickness) return false;
    // A tube runs where two sheets cross.
    return type.veinShape != VeinShape::Tubes ||
           Abs(SimplexNoise3D::Noise(q + TubeSheetOffset)) <= type.veinThickness;
}

// Space is a grid of cells, each of which can hold one cluster: lumps along a short line in any direction. All numbers
// are drawn from the cell, so that it always holds the same cluster.
TerrainTypeRegistry::Group TerrainTypeRegistry::GroupLumps(const TerrainType& type, Vector3Int cell) const {
    Group group;
    // Mixing after each axis makes the order of the coordinates count, so that cells (1, 2, 3) and
    // (3, 2, 1) start from different states.
    uint32_t state = std::bit_cast<uint32_t>(type.veinSeed + _veinShift);
    state = MixBits(state ^ uint32_t(cell.z) * 83492791u);
    state = MixBits(state ^ uint32_t(cell.y) * 19349663u);
    state = MixBits(state ^ uint32_t(cell.x) * 73856093u);
    auto draw = [&] { return ClusterRand(state); };
    auto drawPoint = [&] { // the order of draws is fixed
        float x = draw(), y = draw(), z = draw();
        return Vector3{x, y, z};
    };
    // A count of 0 means there is no cluster. Each draw moves the state on, so adding or removing
    // one here changes the clusters that follow from it.
    if (draw() >= type.clusterChance) return group;

    group.centre = (Vector3{float(cell.x), float(cell.y), float(cell.z)} + drawPoint()) * type.clusterSpacing;
    Vector3 axis = drawPoint() * 2 - Vector3::One();
    // A vector this short has no usable direction, and dividing by its length could blow up.
    axis = axis.Length() > 1e-4f ? axis / axis.Length() : Vector3::Up();

    int more = type.clusterPiecesMax - type.clusterPiecesMin;
    // With 2 to 5 pieces, more is 3: a draw of 0.5 gives floor(2.0) = 2 extra, so 4 pieces.
    int pieces = type.clusterPiecesMin + std::min(FloorToInt(draw() * float(more + 1)), more);
    group.count = Clamp(pieces, 0, int(std::size(group.lumps)));
    for (int i = 0; i < group.count; ++i) {
        // Spreads the lumps evenly from end to end: three pieces get -0.5, 0 and 0.5. A single one
        // stays in the middle, which also avoids dividing by zero.
        float along = pieces == 1 ? 0 : float(i) / float(pieces - 1) - 0.5f;
        // Up to half the smallest radius on each axis. ClusterReach counts on this limit and on
        // the half length along the axis.
        Vector3 aside = (drawPoint() * 2 - Vector3::One()) * (type.clusterRadiusMin / 2);
        float radius = type.clusterRadiusMin + draw() * (type.clusterRadiusMax - type.clusterRadiusMin);
        group.lumps[i] = {group.centre + axis * (along * type.clusterLength) + aside, radius};
    }
    return group;
}

// A cluster is either there as a whole or not at all.
bool TerrainTypeRegistry::HoldsGroup(const TerrainType& type, const Group& group,
                                     const TerrainShape& shape) const {
    // Judged at the centre alone, so lumps may stick out past the vein's depth and height limits.
    if (group.count == 0 || shape.Height(group.centre) < type.veinMinHeight) return false;
    float depth = shape.Depth(group.centre);
    return depth >= type.veinMinDepth && depth <= type.veinMaxDepth;
}

bool TerrainTypeRegistry::InCluster(const TerrainType& type, Vector3 p, const TerrainShape& shape) const {
    if (type.clusterChance <= 0) return false;
    Vector3Int base = CellOf(p, type.clusterSpacing);
    // One cell each way is enough because OnValidate keeps the spacing at least as large as a
    // cluster's reach.
    for (int z = -1; z <= 1; ++z) {
        for (int y = -1; y <= 1; ++y) {
            for (int x = -1; x <= 1; ++x) {
                Group group = GroupLumps(type, base + Vector3Int{x, y, z});
                bool inside = std::any_of(group.lumps, group.lumps + group.count, [&](Vector4 lump) {
                    return (p - lump.Xyz()).SqrLength() < lump.w * lump.w;
                });
                // The shape is asked last, just for clusters that have a lump around the point.
                if (inside && HoldsGroup(type, group, shape)) return true;
            }
        }
    }
    return false;
}

// Has to match InCluster, both in the strict radius test and in the limit of one cell, or a field
// filled from lumps would differ from single queries.
bool TerrainTypeRegistry::ClusterLump::Contains(Vector3 p, float spacing) const {
    if ((p - centre).SqrLength() >= radius * radius) return false;
    Vector3Int away = CellOf(p, spacing) - groupCell;
    return std::abs(away.x) <= 1 && std::abs(away.y) <= 1 && std::abs(away.z) <= 1;
}

std::vector<TerrainTypeRegistry::ClusterLump>
TerrainTypeRegistry::BuildClusterLumps(int veinTypeId, Vector3 min, Vector3 max,
                                       const TerrainShape& shape) const {
    std::vector<ClusterLump> lumps;
    const TerrainType* type = GetType(veinTypeId).get();
    if (!type || !type->isVein || type->veinShape != VeinShape::Clusters || type->clusterChance <= 0)
        return lumps;

    uint32_t paints = uint32_t(OutputTypeId(veinTypeId));
    // The box is widened by one cell on each side, since clusters centred there can reach in. With
    // a spacing of 6, a box from 1 to 13 covers cells 0 to 2, and the loop runs from -1 to 3.
    Vector3Int first = CellOf(min, type->clusterSpacing), last = CellOf(max, type->clusterSpacing);
    for (int z = first.z - 1; z <= last.z + 1; ++z) {
        for (int y = first.y - 1; y <= last.y + 1; ++y) {
            for (int x = first.x - 1; x <= last.x + 1; ++x) {
                Group group = GroupLumps(*type, {x, y, z});
                if (!HoldsGroup(*type, group, shape)) continue;
                for (int i = 0; i < group.count; ++i)
                    lumps.push_back({group.lumps[i].Xyz(), group.lumps[i].w, {x, y, z}, paints});
            }
        }
    }
    return lumps;
}

// Boundary i lies between bands i and i + 1, and the deeper one holds its settings. The full
// amplitude is added instead of sampling the noise, so the answer doesn't depend on the position.
bool TerrainTypeRegistry::IsBoundaryNear(int boundary, float depth, float margin) const {
    const TerrainType& next = *types[size_t(boundary) + 1];
    return Abs(depth - next.depthThreshold) < next.boundaryNoiseAmplitude + margin;
}

bool TerrainTypeRegistry::IsDepthSafeFromBoundaries(float depth, float margin) const {
    for (int i = 0, end = BoundaryCount(); i < end; ++i)
        if (IsBoundaryNear(i, depth, margin)) return false;
    return true;
}

bool TerrainTypeRegistry::IsDepthSafeForMask(float depth, float margin, uint8_t allowedMask) const {
    for (int i = 0, end = BoundaryCount(); i < end; ++i) {
        // A boundary counts if its two bands have different bits: 0b011 leaves just the one
        // between bands 1 and 2 in a list of three.
        bool differ = (allowedMask >> i & 1) != (allowedMask >> (i + 1) & 1);
        if (differ && IsBoundaryNear(i, depth, margin)) return false;
    }
    return true;
}
