#include "game/flight/FlightSearch.h"

#include <doctest/doctest.h>

namespace {
// A hall, 20 x 8 x 20, cut in two by a wall at x = 10 with a hole.
FlightGrid Hall(Vector3Int holeMin, Vector3Int holeMax) {
    FlightGrid grid({{}, {20, 8, 20}}, 1);
    for (int y = 0; y < 8; ++y)
        for (int z = 0; z < 20; ++z) {
            bool isHole = y >= holeMin.y && y <= holeMax.y && z >= holeMin.z && z <= holeMax.z;
            grid.blocked[size_t(grid.Index({10, y, z}))] = !isHole;
        }
    grid.Derive({}, grid.size);
    grid.FindRegions();
    return grid;
}

// Where the route leads through the wall.
Vector3 Passage(const std::vector<Vector3>& path) {
    for (size_t i = 1; i < path.size(); ++i)
        if (path[i].x >= 10.5f)
            return Lerp(path[i - 1], path[i], (10.5f - path[i - 1].x) / (path[i].x - path[i - 1].x));
    return {};
}
}

TEST_CASE("drones find their way through a doorway, or as near as they can get") {
    FlightSearch search;
    FlightStyle style;
    std::vector<Vector3> path;
    Vector3 from{2.5f, 1.5f, 2.5f}, to{17.5f, 1.5f, 17.5f};

    FlightGrid open = Hall({0, 0, 0}, {0, 7, 19});
    CHECK(search.FindPath(open, style, from, to, path));
    CHECK(path == std::vector{from, to});

    FlightGrid door = Hall({0, 0, 3}, {0, 2, 5});
    CHECK(search.FindPath(door, style, from, to, path));
    CHECK(path.front() == from);
    CHECK(path.back() == to);
    CHECK(door.IsFree(door.CellAt(Passage(path))));

    // A load below the drone needs air too.
    CHECK(search.FindPath(door, style, from, to, path, 2.6f));
    CHECK(path.back() != to);
    CHECK(search.FindPath(door, style, from + Vector3{0, 2, 0}, to + Vector3{0, 2, 0}, path, 1.6f));
    CHECK(path.back() == to + Vector3{0, 2, 0});

    FlightGrid shut = Hall({0, 0, 0}, {0, -1, -1});
    CHECK(search.FindPath(shut, style, from, to, path));
    CHECK(path.back().x == 9.5f);
    CHECK_FALSE(search.FindPath(shut, style, {9.5f, 1.5f, 17.5f}, to, path));
    CHECK(path.empty());

    // A place at the wall is reached from its own side.
    CHECK(search.FindPath(shut, style, from, {10.2f, 1.5f, 12.5f}, path));
    CHECK(path.back() == Vector3{10.2f, 1.5f, 12.5f});

    // Between the wall and a crate, the drone leaves on the side that leads on.
    FlightGrid crate = Hall({0, 0, 0}, {0, -1, -1});
    for (Vector3Int cell : {Vector3Int{9, 1, 12}, {9, 0, 12}}) crate.blocked[size_t(crate.Index(cell))] = 1;
    crate.Derive({}, crate.size);
    crate.FindRegions();
    CHECK(search.FindPath(crate, style, {10.2f, 1.5f, 12.5f}, to, path));
    CHECK(path.back() == to);
    CHECK(search.FindPath(crate, style, {10.2f, 1.5f, 12.5f}, from, path));
    CHECK(path.back() == from);

    // With a load over a low shelf at the wall, the nearest open air is behind the wall.
    FlightGrid shelf = Hall({0, 0, 0}, {0, -1, -1});
    for (int x = 7; x <= 9; ++x)
        for (int z = 0; z < 20; ++z) shelf.blocked[size_t(shelf.Index({x, 0, z}))] = 1;
    shelf.Derive({}, shelf.size);
    shelf.FindRegions();
    CHECK(search.FindPath(shelf, style, {9.5f, 1.5f, 12.5f}, from + Vector3{0, 2, 0}, path, 2.6f));
    CHECK(path.back() == from + Vector3{0, 2, 0});

    // Behind the wall there is only a corridor, from which the door is found sooner than from the hall.
    for (int i = 0; i < int(door.Count()); ++i)
        if (door.Cell(i).x > 12) door.blocked[size_t(i)] = 1;
    door.Derive({}, door.size);
    door.FindRegions();
    Vector3 hall{8.5f, 6.5f, 18.5f}, corridor{12.5f, 6.5f, 18.5f};
    style.maxSearchNodes = 300;
    for (auto [start, goal] : {std::pair(hall, corridor), {corridor, hall}}) {
        CHECK(search.FindPath(door, style, start, goal, path));
        CHECK(path.front() == start);
        CHECK(path.back() == goal);
    }
}
