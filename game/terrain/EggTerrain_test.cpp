// One peer's terrain: saving and loading, queries, digging
#include "game/terrain/EggTerrain.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrainChunk.h"
#include "game/terrain/TerrainDeltaCodec.h"
#include "game/terrain/TerrainKernels.h"
#include "game/terrain/TerrainMesher.h"
#include "game/terrain/TerrainScatter.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/terrain/testing/EggContent.h"

#include <array>
#include <doctest/doctest.h>
#include <set>

namespace {

// A complete game with one terrain, which starts when the terrain is initialized. The order of the
// members matters: the peer reads the folder that content made, and the listener writes to errors,
// so each must come after what it uses.
struct World {
    TestContent content = OnlyTheEgg();
    Peer peer{{.contentFolder = content.path}};
    Peer::Scope scope{peer};
    EggTerrain* terrain;
    std::string errors;
    // Collects errors only. The warning about another baseline doesn't show up here.
    LogListener listener{[this](LogLevel level, std::string_view line) {
        if (level == LogLevel::Error) errors += std::string(line) + "\n";
    }};

    explicit World(int seed = 5) {
        WorldSeed::Set(seed, false);
        Scenes::Load("Facility");
        terrain = GameObject::Find<EggTerrain>();
        while (!terrain->IsInitialized()) peer.Frame(0.02);
    }
    // Routines advance with the peer's frames, so this runs frames until the routine has ended.
    void Run(Routine routine) {
        RoutineHandle running = terrain->StartRoutine(std::move(routine));
        while (running.IsRunning()) peer.Frame(0.02);
    }
    bool Restore(const EggTerrainSnapshot& snapshot) {
        bool restored = false;
        float progress = 0;
        Run(terrain->RestoreSnapshotAsync(
            snapshot, [&](float p) { progress = p; }, &restored));
        // Also holds for a refused snapshot: whoever shows the progress must see it end.
        CHECK(progress == 1);
        return restored;
    }
    void Dig(Random& random, int times) {
        for (int i = 0; i < times; ++i) {
            Vector3 place = random.OnSphere() * Vector3{4, 6, 4} * random.Float(0.3f, 1.1f);
            terrain->ApplyTerraform(place, random.Float(0.2f, 1), random.Float(0.2f, 1));
        }
    }
    // Hashes the raw bytes, so that even a difference in the last bit of one sample shows.
    uint32_t Hash() const {
        auto& density = terrain->Field().density;
        return Fnv1a32({reinterpret_cast<const char*>(density.data()), density.size() * sizeof(float)});
    }
};
}

TEST_CASE("saved, loaded, healed and dug in any order, the egg stays what it should be") {
    World world, other;
    Random random(2);
    std::vector<float> saved;
    EggTerrainSaveData file;
    // Rounds 2, 6 and 10 save, and the round after each restores that save over 20 more digs.
    // Rounds 1, 4, 7 and 10 heal, with settle in 1 and 7.
    for (int round = 0; round < 12; ++round) {
        // Both worlds are alive at once, so each round has to make the first one's peer the
        // current one again.
        Peer::Scope scope(world.peer);
        world.Dig(random, 20);
        if (round % 3 == 1) world.Run(world.terrain->HealAsync(0.4f, round % 2, {}));
        if (round % 4 == 2) {
            saved = world.terrain->Field().density;
            file = world.terrain->GetSaveData();
        }
        if (round % 4 != 3) continue;

        // The file restores the same egg over anything, here and in another program.
        CHECK(world.Restore(file.snapshot));
        CHECK(world.terrain->Field().density == saved);
        // Saving a restored egg must give the same text, so nothing is lost or added however often
        // it is saved and loaded.
        CHECK(world.terrain->CaptureSnapshot().deltas == file.snapshot.deltas);
        Peer::Scope elsewhere(other.peer);
        // Goes through JSON as a real file would, and into a world that has its own peer.
        CHECK(other.Restore(FromJson<EggTerrainSaveData>(ToJson(file)).snapshot));
        CHECK(other.terrain->Field().density == saved);
        int mismatches;
        CHECK(other.terrain->AuditChunkMeshes(mismatches) == "");
    }

    Peer::Scope scope(world.peer);
    // Makes sure that the digs reached a good part of the egg, as the checks above would prove
    // little on one that is barely touched.
    CHECK(world.terrain->CaptureSnapshot().chunkIndices.size() > 30);
    CHECK(world.terrain->VerifyVirginDelta().differing > 1000);
    // A snapshot without content is valid and reverts the egg to its virgin state.
    CHECK(world.Restore({}));
    CHECK(world.terrain->VerifyVirginDelta().differing == 0);
    CHECK(world.terrain->DebugCompareTypes(3).find(" 0 disagree.") != std::string::npos);
    CHECK(world.terrain->Field().density == world.terrain->Field().virgin);
    CHECK(!world.terrain->CaptureSnapshot().HasContent());
    CHECK(world.errors == "");
}

TEST_CASE("snapshots that do not fit change nothing, and that is logged") {
    World world;
    Random random(3);
    world.Dig(random, 10);
    EggTerrainSnapshot good = world.terrain->CaptureSnapshot();
    // These digs make the present egg differ from the good snapshot, so that even a partly applied
    // one would change the hash.
    world.Dig(random, 10);
    uint32_t before = world.Hash();
    auto with = [&](auto&& change) {
        EggTerrainSnapshot changed = good;
        change(changed);
        return changed;
    };

    struct Case {
        EggTerrainSnapshot snapshot;
        const char* error;
    };
    // Each case breaks one thing. Dropping a chunk leaves more deltas than the list accounts for.
    // The 3,000,000 entries are filled up with chunk 0, which exists, so they pass the check of
    // the indices and fail on their number, for which no message is expected.
    for (const Case& bad : {Case{with([](auto& s) { s.pointsPerChunk = 5; }), "points per axis"},
                            Case{with([](auto& s) { s.numChunks.y = 7; }), "points per axis"},
                            Case{with([](auto& s) { s.chunkIndices[0] = 96; }), "missing chunk 96"},
                            Case{with([](auto& s) { s.chunkIndices.pop_back(); }), "expected"},
                            Case{with([](auto& s) { s.chunkIndices.resize(3'000'000); }), nullptr},
                            Case{with([](auto& s) { s.deltas = "?"; }), "bad Base64"},
                            Case{with([](auto& s) { s.deltas = "AAAA"; }), "decompress failed"}}) {
        world.errors.clear();
        CHECK(!world.Restore(bad.snapshot));
        CHECK(world.Hash() == before);
        if (bad.error) CHECK_MESSAGE(world.errors.find(bad.error) != std::string::npos, world.errors);
    }

    // A chunk that is listed twice doesn't shift those after it.
    CHECK(world.Restore(good));
    uint32_t restored = world.Hash();
    // 1728 is 12 * 12 * 12, the samples of one chunk.
    auto deltas = *TerrainDeltaCodec::Unpack(good.deltas, int(good.chunkIndices.size()) * 1728);
    std::vector<uint32_t> doubled(deltas.begin(), deltas.begin() + 1728);
    // A second block for the first chunk, with values that would show if they were used. The list
    // becomes c0, c0, c1 and so on, and the blocks c0, the 77s, c1 and so on.
    doubled.insert(doubled.end(), 1728, 77);
    doubled.insert(doubled.end(), deltas.begin() + 1728, deltas.end());
    good.chunkIndices.insert(good.chunkIndices.begin(), good.chunkIndices[0]);
    good.deltas = TerrainDeltaCodec::Pack(doubled);
    CHECK(world.Restore(good));
    // The first block counts and the 77s are skipped, so the egg is the same as without the
    // duplicate.
    CHECK(world.Hash() == restored);
}

// Peers with other builds and processors must get the same values. Changing the flesh's rules changes them.
TEST_CASE("the same digs give the same bits in every build") {
    World world(12345);
    // Checks the generated egg by itself first, so that a failure tells whether generating or
    // digging has changed.
    CHECK(fmt::format("{:08x}", world.Hash()) == "1d21073f");
    Random random(4);
    world.Dig(random, 200);
    // Closes 30 % everywhere except around a protected sphere of radius 2 at the height of 8.
    world.Run(world.terrain->HealAsync(0.3f, true, {{0, 8, 0, 2}}));
    // With an amount of 0 this heal works by its growth of 0.3 alone, which covers the other
    // branch of what counts as a change.
    world.Run(world.terrain->HealAt({0, 6.5f, 3}, 3, 0, false, {}, {}, 0.3f));
    CHECK(fmt::format("{:08x}", world.Hash()) == "485188af");
    // If this hash changes, saves that carry the present one will log a baseline mismatch.
    CHECK(world.terrain->BaselineHash() == "88a7453e");
}

TEST_CASE("what is where, and a ray that hits it") {
    World world;
    EggTerrain& terrain = *world.terrain;
    Vector3 centre = terrain.transform.Position();
    RaycastHit hit;
    // Comes from outside along x, so it meets the egg's side, where the normal points back along
    // x.
    REQUIRE(Physics::Raycast(centre + Vector3{9, 0, 0}, {-1, 0, 0}, hit));
    CHECK(hit.point.x == doctest::Approx(4.7f).epsilon(0.01));
    CHECK(hit.normal.x > 0.95f);

    std::vector<Vector2> dug;
    // Listens to the event as other systems would, to check that one dig reports itself once, with
    // its place and radius.
    EggTerrain::Dug().Add(&terrain, [&](Vector3 point, float radius) { dug.push_back({point.x, radius}); });
    float removed = 0;
    int type = -1;
    terrain.ApplyTerraform({4.7f, 0, 0}, 1, 0.8f, 255, [&](float voxels, int dominant) {
        removed = voxels * terrain.VoxelVolume(), type = dominant;
    });
    CHECK(removed == 0); // the answer comes later
    while (terrain.MeshesSettling()) world.peer.Frame(0.02);
    // One more frame after the meshes are done, so that the answer and the new collider have
    // arrived.
    world.peer.Frame(0.02);
    // A ball with radius 0.8 has the volume 4/3 * Pi * 0.512, about 2.14. Its centre lies on the
    // surface, so about 1.07 was flesh. The tolerance covers the curved surface and the coarse
    // samples.
    CHECK(removed == doctest::Approx(4.0f / 3 * Pi * 0.512f / 2).epsilon(0.2)); // half of the ball was air
    CHECK(type == 0);
    CHECK(dug == std::vector{Vector2{4.7f, 0.8f}});
    REQUIRE(Physics::Raycast(centre + Vector3{9, 0, 0}, {-1, 0, 0}, hit));
    // The surface was at 4.7 and the ball has a radius of 0.8, so the ray now gets to 3.9.
    CHECK(hit.point.x == doctest::Approx(3.9f).epsilon(0.02));

    CHECK(terrain.GetTerrainTypeAt(centre + Vector3{0, 2.5f, 0}) == 2);
    CHECK(terrain.GetTerrainTypeAt(centre + Vector3{0, 1.9f, 0}) == 3);
    CHECK(terrain.ComputeNormalizedDepth({}) == 1 - 1.0f / 2048);
    std::vector<int> counts;
    // Looks straight down from 9 above the centre. The cone reaches 6.5, so it ends at the height
    // of 2.5, which is still type 2. Type 3, found at 1.9 above, must therefore not be counted.
    terrain.RequestTypeCounts(centre + Vector3{0, 9, 0}, {0, -1, 0}, 6.5f, 20,
                              [&](std::vector<int>* found) { counts = *found; });
    world.peer.Frame(0.02);
    // One entry for each type, even for those that were not found.
    REQUIRE(counts.size() == 7);
    CHECK(counts[0] > 100); // down through both tissues to the plating
    CHECK(counts[1] > 100);
    CHECK(counts[2] > 5);
    CHECK(counts[3] == 0);
    world.peer.Frame(0.02);
}

// Compares three views of the same spot: the submesh that a ray hits, the type that VisibleTypeAt
// gives, and the type that a brush is allowed to remove.
TEST_CASE("players strike the type of flesh that they see, and it gives way") {
    World world;
    EggTerrain& terrain = *world.terrain;
    Random random(6);
    world.Dig(random, 150);
    while (terrain.MeshesSettling()) world.peer.Frame(0.02);
    world.peer.Frame(0.02);

    const TerrainField& field = terrain.Field();
    int strikes = 0, perType[8] = {};
    while (strikes < 600) {
        size_t start = size_t(random.Int(0, int(field.SampleCount())));
        Vector3 from = field.VoxelToLocal(field.VoxelOf(start)), way = random.OnSphere();
        RaycastHit hit;
        // A strike has to start in the air, as a player does. Starts inside the flesh and rays
        // that hit nothing are drawn again and don't count.
        if (field.IsSolid(start) || !Physics::Raycast(terrain.transform.ToWorldPoint(from), way, hit))
            continue;
        for (auto& chunk : terrain.Chunks()) {
            // The collider doesn't say which chunk it belongs to, so the chunk is found by the
            // name of its object.
            if (hit.collider->gameObject.name !=
                fmt::format("EggChunk ({},{},{})", chunk->id.x, chunk->id.y, chunk->id.z))
                continue;
            int part = 0;
            // The submeshes follow each other in the index list, so the first one that ends after
            // the triangle's first index contains it. With 30 and 12 indices, triangle 10 starts
            // at index 30 and belongs to the second.
            while (uint32_t(hit.triangle) * 3 >= chunk->GetMesh().subMeshes[size_t(part)].firstIndex +
                                                     chunk->GetMesh().subMeshes[size_t(part)].indexCount)
                ++part;
            int type = chunk->SubmeshType(part);
            ++strikes, ++perType[type];
            // Steps 0.05 against the normal, so that the point lies in the flesh and not on the
            // border to the air.
            REQUIRE(terrain.VisibleTypeAt(hit.point - hit.normal * 0.05f) == type);

            // Strikes a copy, so that the meshes and the field of the world still match for the
            // next ray.
            TerrainField dug = field;
            std::vector<uint8_t> changed(size_t(dug.ChunkCount()));
            ApplyBrush(dug,
                       {.point = terrain.transform.ToLocalPoint(hit.point),
                        .radius = 0.35f,
                        .allowedTypeMask = uint8_t(1 << type),
                        .carveGradient = terrain.CarveGradient()},
                       changed);
            // With only the seen type allowed, the brush must still remove something. Otherwise a
            // player would strike visible flesh without effect.
            REQUIRE(dug.density != field.density);
        }
    }
    CHECK(perType[2] > 10); // plating, below everything that was dug
}

TEST_CASE("what grows on dug walls depends only on the walls") {
    // Digs two overlapping holes on the negative side and, if asked, one far away on the positive
    // side. Returns where the two kinds grew on the negative side, as sets, so the order of the
    // chunks and poses doesn't matter.
    auto grown = [](int seed, bool digsOn) {
        World world;
        auto& scatter = world.terrain->gameObject.Add<TerrainScatter>();
        ScatterKind kind{.mesh = std::make_shared<Mesh>(), .material = std::make_shared<Material>()};
        scatter.kinds = {kind, kind};
        // The second kind is limited to type 1, so it should find fewer places than the first.
        scatter.kinds[1].onlyOn = {world.terrain->TypeRegistry()->GetType(1)};
        scatter.seed = seed;
        std::set<std::array<float, 3>> places[2];
        for (float x : {-3.8f, -3.0f, 3.8f})
            if (x < 0 || digsOn) world.terrain->ApplyTerraform({x, 0, 0}, 1, 0.9f);
        while (world.terrain->MeshesSettling()) world.peer.Frame(0.02);
        for (auto& chunk : world.terrain->Chunks()) {
            // Leaves out the far side, so that the third hole can only show up if it influences
            // the walls here.
            if (!chunk->modified || chunk->centre.x > 0) continue;
            auto poses = scatter.Scatter(*chunk);
            for (size_t i = 0; i < 2; ++i)
                for (const Matrix4& pose : poses[i]) {
                    Vector3 place = pose.columns[3].Xyz();
                    places[i].insert({place.x, place.y, place.z});
                    if (i == 1) CHECK(VisibleType(world.terrain->Field(), place) == 1);
                }
        }
        return std::pair(places[0], places[1]);
    };
    auto [all, some] = grown(1, false);
    CHECK(all.size() > 15);
    CHECK(some.size() > 3);
    CHECK(some.size() < all.size());
    // The extra hole must not move anything on the walls that both worlds share.
    CHECK(grown(1, true).first == all);
    // The same walls with another seed must look different, or the seed would have no effect.
    CHECK(grown(2, false).first != all);
}

TEST_CASE("a gradual heal closes evenly") {
    World world;
    // Covers both limits: an amount above 1 is clamped, and no duration means one step.
    auto [one, none] = world.terrain->BuildHealSteps(1.7f, 0);
    CHECK(one == std::vector{1.0f});
    auto [steps, seconds] = world.terrain->BuildHealSteps(0.6f, 1);
    REQUIRE(steps.size() == 10);
    CHECK(seconds == doctest::Approx(0.1));
    // After one step 0.06 is closed and after two it should be 0.12. The second step therefore
    // closes 0.06 of the remaining 0.94, about 0.064.
    CHECK(steps[1] == doctest::Approx((0.12f - 0.06f) / 0.94f));
    float open = 1;
    // Each step leaves 1 - step of what was open, and the product of all ten must be 1 - 0.6 =
    // 0.4.
    for (float step : steps) open *= 1 - step;
    CHECK(open == doctest::Approx(0.4));
    // Must be exactly 1, because anything less would leave a little open at the end of a full
    // heal.
    CHECK(world.terrain->BuildHealSteps(1, 3).amounts.back() == 1);
}
