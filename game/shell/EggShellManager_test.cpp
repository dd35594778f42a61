#include "game/shell/EggShellManager.h"

#include "engine/base/Hash.h"
#include "engine/geometry/Mesh.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/shell/EggSaveData.h"
#include "game/shell/testing/ShellHall.h"
#include "game/terrain/EggMeshGenerator.h"

#include <algorithm>
#include <doctest/doctest.h>
#include <map>
#include <set>

namespace {

// The chunk at a place of the shell, or -1 where it is open.
int ChunkAt(const ShellHall& hall, Vector3 direction) {
    int found = -1;
    float nearest = -1;
    for (int cell = 0; cell < hall.shell->Grid().CellCount(); ++cell) {
        if (hall.shell->Grid().HasChildren(cell)) continue;
        float near = Dot(hall.shell->Grid().Cell(cell).sphereCentroid, direction.Normalized());
        if (near <= nearest) continue;
        nearest = near, found = -1;
        for (int id : hall.ActiveIds())
            if (auto& cells = hall.shell->ActiveChunk(id)->CellIds();
                std::find(cells.begin(), cells.end(), cell) != cells.end())
                found = id;
    }
    return found;
}

}

// Saved worlds store what was done to the shell, not the result.
TEST_CASE("the same log makes the same shell forever") {
    ShellHall hall;
    hall.Settle();
    CHECK(hall.ActiveIds().size() == 30);
    CHECK(hall.shell->Grid().CellCount() == 2400);
    CHECK(ShellGrid::LatticeHash(0, 0, 0) == -1);
    CHECK(ShellGrid::LatticeHash(1, 0, 0) == 29668 / 32767.5f - 1);

    for (int i = 0; i < 150; ++i) hall.Hit();
    std::string state;
    for (int id : hall.ActiveIds()) {
        const EggShellChunk& chunk = *hall.shell->ActiveChunk(id);
        state += fmt::format("{} {} {}:", id, chunk.SplitDepth(), chunk.ApproximateArea());
        for (int cell : chunk.CellIds()) state += fmt::format(" {}", cell);
    }
    CHECK(Fnv1a32(state) == 2865074153);

    hall.shell->ResetToInitialState(); // as joiners do: no plate of their shell is smaller
    for (int id : hall.ActiveIds())
        CHECK(hall.shell->ActiveChunk(id)->transform.LocalScale() == Vector3::One());
}

TEST_CASE("chunks are closed slabs that fit together, however finely the shell is split") {
    ShellHall hall;
    hall.Settle();
    for (int i = 0; i < 40; ++i) { // without loosening any
        std::vector<int> ids = hall.ActiveIds();
        hall.shell->NetworkRequestSplit(ids[size_t(hall.random.Int(0, int(ids.size())))], 0);
        if (i % 5 == 0) hall.Settle();
    }
    hall.Settle();

    std::map<uint64_t, int> outlines;
    float turned = 0, area = 0;
    for (int id : hall.ActiveIds()) {
        const EggShellChunk& chunk = *hall.shell->ActiveChunk(id);
        const Mesh& mesh = *chunk.GetMesh();
        for (auto [a, b] : hall.shell->Grid().ComputeChunkBoundaryEdges(chunk.CellIds()))
            ++outlines[PackEdgeKey(a, b)];

        // Each edge of a triangle has a counterpart that runs the other way. Faces point outward, except for slivers
        // where an outline turns in.
        std::multiset<std::array<float, 6>> open;
        float volume = 0;
        for (size_t i = 0; i < mesh.indices.size(); i += 3) {
            Vector3 corners[3];
            for (size_t k = 0; k < 3; ++k) corners[k] = mesh.positions[mesh.indices[i + k]];
            Vector3 normal = Cross(corners[1] - corners[0], corners[2] - corners[0]);
            volume += Dot(corners[0], normal) / 6;
            if (Dot(normal, mesh.normals[mesh.indices[i]]) < 0) turned += normal.Length() / 2;
            for (size_t k = 0; k < 3; ++k) {
                Vector3 a = corners[k], b = corners[(k + 1) % 3];
                if (auto other = open.find({b.x, b.y, b.z, a.x, a.y, a.z}); other != open.end())
                    open.erase(other);
                else
                    open.insert({a.x, a.y, a.z, b.x, b.y, b.z});
            }
        }
        area += chunk.ApproximateArea();
        CHECK(open.empty());
        CHECK(volume > 0.1f * chunk.ApproximateArea());
        CHECK(volume < 0.4f * chunk.ApproximateArea());
    }
    CHECK(turned < 0.001f * area);
    CHECK(std::all_of(outlines.begin(), outlines.end(), [](auto& edge) { return edge.second == 2; }));
    CHECK(hall.shell->RemainingShellFraction() == doctest::Approx(1).epsilon(0.01));
}

TEST_CASE("smoothing seams bit by bit gives the same result as smoothing them all") {
    Random random(5);
    ShellGrid grid;
    grid.BuildGrid(20);
    ShellSeams seams(grid);
    std::vector<int> cells(size_t(grid.CellCount()));
    for (size_t i = 0; i < cells.size(); ++i) cells[i] = int(i);
    int chunk = 0;
    for (auto& part : grid.AssignCellsToSeeds(ShellGrid::FibonacciSphere(30), cells))
        seams.RegisterChunkVertices(chunk++, part, false);
    CHECK(seams.RecomputeGlobalSmoothing().size() > 100);
    CHECK(seams.RecomputeGlobalSmoothing().empty());
    for (int i = 0; i < 60; ++i) {
        // Two new small pieces somewhere, or very many.
        int places = i == 30 ? 300 : 1;
        for (int k = 0; k < places; ++k) {
            int whole;
            do whole = random.Int(0, grid.BaseCellCount());
            while (grid.HasChildren(whole));
            auto cells = grid.EnsureSubdivided(whole);
            seams.RegisterChunkVertices(chunk++, std::span(cells).first(2), false);
            seams.RegisterChunkVertices(chunk++, std::span(cells).last(2), false);
        }
        size_t changed = seams.RecomputeGlobalSmoothing().size();
        CHECK(changed > 0);
        CHECK((changed < 200) == (places == 1));
    }
    CHECK(seams.VerifyIncrementalSmoothing().find("verify OK") != std::string::npos);
}

TEST_CASE("a hole grows back overnight as a scar that no tool can break until it has softened") {
    ShellHall hall;
    hall.Settle();
    EggShellManager& shell = *hall.shell;
    constexpr Vector3 Place{1, 0, 0};
    int id = ChunkAt(hall, Place);
    float area = shell.ActiveChunk(id)->ApproximateArea();
    shell.NetworkRequestSplit(id, area);
    CHECK(!shell.HasChunk(id));
    hall.Settle();
    REQUIRE(shell.HasPeelableChunk(id));
    CHECK(ChunkAt(hall, Place) == -1);
    CHECK(shell.PeelableChunk(id)->PeelResistance() == area * 10);

    // Progress stops at the resistance; then the piece can be peeled off.
    CHECK(!shell.AddPeelProgress(id, area * 6));
    CHECK(shell.AddPeelProgress(id, area * 6));
    GameObject* piece = shell.PeelChunk(id).object;
    REQUIRE(piece);
    CHECK(!shell.PeelChunk(id).object);
    auto log = shell.GetSaveData().operations;
    REQUIRE(log.size() == 2); // without the progress
    CHECK(log[1].isPeel);

    // The piece can be rebuilt from its cells, and the grid stays as it is.
    EggShellChunk& peeled = *piece->Get<EggShellChunk>();
    int cells = shell.Grid().CellCount(), vertices = shell.Grid().VertexCount();
    GameObject* copy =
        shell.BuildDetachedChunk(id, peeled.DetachedCellKeys(), peeled.DetachedCellPaths(), 0, 0);
    REQUIRE(copy);
    CHECK(copy->Get<EggShellChunk>()->ApproximateArea() == area);
    CHECK(Distance(copy->transform.Position(), piece->transform.Position()) < 0.15f);
    CHECK(!shell.BuildDetachedChunk(id, {2400}, {0}, 0, 0));
    CHECK(!shell.BuildDetachedChunk(id, {1, 2}, {0}, 0, 0));
    CHECK(shell.BuildDetachedChunk(id, {2 << 18 | 7}, {6}, 0, 0)); // from cells that don't exist yet

    // The same cell many times, with thousands of corners where it meets the finest possible ones.
    std::vector<int> keys(300, 0), paths(300, 0);
    for (int way = 0; way < 500; ++way) {
        int path = 0; // along the side that both share
        for (int step = 0; step < 16; ++step) path |= (way >> step & 1) << 2 * step;
        keys.push_back(16 << 18 | 20), paths.push_back(path);
    }
    CHECK(!shell.BuildDetachedChunk(id, keys, paths, 0, 0));
    CHECK(shell.Grid().CellCount() == cells);
    CHECK(shell.Grid().VertexCount() == vertices);

    hall.Wait(shell.HealAsync({}, 0, {}, 4));
    id = ChunkAt(hall, Place);
    REQUIRE(id >= 0);
    CHECK(hall.ActiveIds().size() == 30);
    CHECK(shell.OperationCount() == 0);
    CHECK(shell.IsChunkUnbreakable(id));
    auto surface = [&] { return shell.ActiveChunk(id)->gameObject.Get<HitSurfaceTag>()->surface; };
    CHECK(surface() == SurfaceType::ShellSealed);
    shell.SoftenScars();
    CHECK(shell.IsChunkUnbreakable(id));
    shell.SoftenScars();
    CHECK(!shell.IsChunkUnbreakable(id)); // 0.714
    CHECK(surface() == SurfaceType::Shell);
    CHECK(shell.ServerAbsorbHit(id)); // it now takes two hits
    CHECK(!shell.ServerAbsorbHit(id));
    CHECK(shell.ServerAbsorbHit(id));
    for (int night = 0; night < 5; ++night) shell.SoftenScars();
    CHECK(!shell.ServerAbsorbHit(id));
    CHECK(shell.GetSaveData().scarCells.empty());
}

TEST_CASE("a heal closes what it reaches, keeps the rest, and leaves protected places open") {
    ShellHall hall;
    hall.Settle();
    EggShellManager& shell = *hall.shell;
    auto openAt = [&](Vector3 direction) {
        shell.NetworkRequestSplit(ChunkAt(hall, direction), 0);
        shell.NetworkRequestSplit(ChunkAt(hall, direction), 0);
        shell.NetworkRequestSplit(ChunkAt(hall, direction), 1e9f);
    };
    auto isOpen = [&](Vector3 direction) { return ChunkAt(hall, direction) < 0; };
    auto sphere = [&](Vector3 direction, float radius) {
        return Vector4(shell.transform.ToWorldPoint(shell.Egg()->GetOuterPoint(direction)), radius);
    };
    // The first hits are gone when the others are replayed, so those find different cells.
    for (Vector3 direction : {Vector3{1, 0, 0}, Vector3{0, 0, 1}, Vector3{-1, 0, 0}, Vector3{0, 0, -1}})
        openAt(direction);
    hall.Wait(shell.HealAsync(EggShellManager::Spheres{sphere({1, 0, 0}, 2)}, 0, {}, 4));
    CHECK(!isOpen({1, 0, 0}));
    for (Vector3 direction : {Vector3{0, 0, 1}, Vector3{-1, 0, 0}, Vector3{0, 0, -1}})
        CHECK(isOpen(direction));

    hall.Wait(shell.HealAsync({}, 1, {sphere({0, 0, 1}, 0.7f)}, 4));
    CHECK(isOpen({0, 0, 1}));
    CHECK(!isOpen({-1, 0, 0}));
    CHECK(!isOpen({0, 0, -1}));
    std::vector<Vector3> openings;
    shell.CollectOpeningDirections(openings);
    CHECK(std::any_of(openings.begin(), openings.end(), [](Vector3 at) { return at.z > 0.95f; }));
}

TEST_CASE("the egg's saved record reads back unchanged") {
    std::optional<EggShellSaveData> shell = EggShellSaveData{
        {{4, 7, 0.1f, false, 0, 12}, {9, 8, 0, false, 2.3f, 0}, {9, 8, 0, true, 0, 0}}, {5}, {800}};
    EggSaveData saved = EggSaveData::CreateSave({}, shell);
    CHECK(shell->operations[2].seq == 2);
    std::vector<uint8_t> bytes = saved.ToBytes();
    CHECK(std::string(bytes.begin(), bytes.end()) ==
          R"({"shell":{"operations":[)"
          R"({"seq":0,"chunkId":7,"threshold":0.1,"isPeel":false,"peelStrength":0,"anchorCellPlusOne":12},)"
          R"({"seq":1,"chunkId":8,"threshold":0,"isPeel":false,"peelStrength":2.3,"anchorCellPlusOne":0},)"
          R"({"seq":2,"chunkId":8,"threshold":0,"isPeel":true,"peelStrength":0,"anchorCellPlusOne":0}],)"
          R"("scarCells":[5],"scarLevels":[800]}})");
    CHECK(EggSaveData::FromBytes(bytes).ToBytes() == bytes);
}
