/*
 * Builds meshes from short JSON descriptions and checks the geometry itself instead of comparing
 * with stored results. Most cases go through Make, which parses and reads a text under a temporary
 * peer, and then measure the mesh: VolumeOf and OpenEdgesOf show whether the surface is closed and
 * faces outward, while bounds, normals, physics boxes and bone weights are checked in the cases.
 * The last case goes through LoadAsset instead, with real files in a temporary folder, because
 * there it matters which peer loads what and from where.
 */
#include "engine/geometry/ShapeReader.h"

#include "engine/data/Json.h"
#include "engine/objects/Peer.h"

#include <array>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <map>

namespace {

// ReadShapes takes no peer as an argument, so one is created and made current for as long as the
// call lasts. Errors pass through to the caller, which the case about mistakes relies on.
std::shared_ptr<Mesh> Make(const char* text) {
    Peer peer({.contentFolder = "none"});
    Peer::Scope scope(peer);
    return ReadShapes(Json::Parse(text));
}

// The volume that a closed surface encloses; negative if it is inside out.
float VolumeOf(const Mesh& mesh) {
    // Each triangle spans a tetrahedron with the origin, whose signed volume is a · (b × c) / 6.
    // Parts outside the solid are counted once with each sign and cancel, so the origin may lie
    // anywhere, but only if the surface is closed. The sum is a double because many small terms of
    // both signs meet in it.
    double volume = 0;
    for (size_t i = 0; i < mesh.indices.size(); i += 3) {
        Vector3 a = mesh.positions[mesh.indices[i]], b = mesh.positions[mesh.indices[i + 1]],
                c = mesh.positions[mesh.indices[i + 2]];
        volume += Dot(a, Cross(b, c)) / 6;
    }
    return float(volume);
}

// Edges without a neighbour that runs along them the other way: gaps, or faces turned inward.
int OpenEdgesOf(const Mesh& mesh, bool footOpen = false) {
    std::map<std::array<int, 6>, int> edges;
    // Edges are told apart by place, not by vertex number, since a corner has several vertices
    // where normals or colours differ. Rounding to half a millimetre lets corners match that were
    // computed in different ways.
    auto key = [](Vector3 a, Vector3 b) {
        return std::array{RoundToInt(a.x * 2000), RoundToInt(a.y * 2000), RoundToInt(a.z * 2000),
                          RoundToInt(b.x * 2000), RoundToInt(b.y * 2000), RoundToInt(b.z * 2000)};
    };
    for (size_t i = 0; i < mesh.indices.size(); i += 3)
        for (size_t k = 0; k < 3; ++k) {
            Vector3 a = mesh.positions[mesh.indices[i + k]],
                    b = mesh.positions[mesh.indices[i + (k + 1) % 3]];
            // An edge shared by two triangles that face the same way is run along once in each
            // direction, so both of its entries return to 0. An edge without such a neighbour
            // leaves 1 for its own direction and -1 for the reverse.
            ++edges[key(a, b)], --edges[key(b, a)];
        }
    int open = 0;
    // Only positive counts matter, or each gap would be counted twice. Elements 1 and 4 are the
    // heights of the two ends; with `footOpen`, an edge with neither end above the floor is left
    // out.
    for (auto& [edge, count] : edges) open += count > 0 && (edge[1] > 0 || edge[4] > 0 || !footOpen);
    return open;
}
}

TEST_CASE("every shape is closed, faces outward, is where it should be and has the size it should") {
    // The volumes follow from formulas. The tapered box is a frustum with areas 1 and 0.25, so (1
    // + 0.5 + 0.25) / 3 = 0.5833. The open tube is 2 + 3 long with a square section 0.2 wide, so 5
    // * 0.04 = 0.2. The last case checks the order of the keys: a box of volume 2 scaled by 2 has
    // 16, mirrored 32, three times 96; its "at" of 3 isn't scaled, so x ends at 3 + 2 = 5.
    struct {
        const char* text;
        float volume, tolerance; // round shapes have corners, and so a little less volume
        Vector3 min, max;
    } cases[] = {
        {R"({"box": [1, 2, 3]})", 6, 0.001f, {-0.5f, 0, -1.5f}, {0.5f, 2, 1.5f}},
        {R"({"box": [1, 2, 3], "round": 0.1})", 5.9f, 0.05f, {-0.5f, 0, -1.5f}, {0.5f, 2, 1.5f}},
        {R"({"box": [1, 1, 1], "round": 0.5, "steps": 16})",
         0.5236f,
         0.01f,
         {-0.5f, 0, -0.5f},
         {0.5f, 1, 0.5f}},
        {R"({"box": [1, 1, 1], "taper": 0.5})", 0.5833f, 0.001f, {-0.5f, 0, -0.5f}, {0.5f, 1, 0.5f}},
        {R"({"cylinder": [1, 2], "sides": 64})", 6.283f, 0.03f, {-1, 0, -1}, {1, 2, 1}},
        {R"({"cylinder": [1, 2], "sides": 64, "round": 0.1})", 6.22f, 0.05f, {-1, 0, -1}, {1, 2, 1}},
        {R"({"cone": [1, 0, 3], "sides": 64})", 3.1416f, 0.02f, {-1, 0, -1}, {1, 3, 1}},
        {R"({"dome": [1, 1], "sides": 64})", 2.0944f, 0.02f, {-1, 0, -1}, {1, 1, 1}},
        {R"({"ball": 1, "sides": 64})", 4.1888f, 0.03f, {-1, -1, -1}, {1, 1, 1}},
        {R"({"ring": [1, 0.2], "sides": 64})", 0.7896f, 0.04f, {-1.2f, -0.2f, -1.2f}, {1.2f, 0.2f, 1.2f}},
        {R"({"lathe": [[0, 2], [1, 2], [1, 0], [0, 0]], "sides": 64, "arc": 90})",
         1.5708f,
         0.01f,
         {0, 0, 0},
         {1, 2, 1}},
        {R"({"lathe": [[2, 0], [1, 0], [1, 1], [2, 1]], "sides": 64, "closed": true, "arc": 180})",
         4.7124f,
         0.02f,
         {0, 0, -2},
         {2, 1, 2}},
        {R"({"tube": [[0, 0, 0], [0, 2, 0], [3, 2, 0]], "radius": 0.1, "sides": 4})",
         0.2f,
         0.001f,
         {-0.1f, 0, -0.1f},
         {3, 2.1f, 0.1f}},
        {R"({"tube": [[0, 0, 0], [2, 0, 0], [2, 0, 2], [0, 0, 2]], "radius": 0.1, "sides": 4, "closed": true})",
         0.32f,
         0.001f,
         {-0.1f, -0.1f, -0.1f},
         {2.1f, 0.1f, 2.1f}},
        {R"({"extrude": [[0, 0], [0, 2], [1, 2], [1, 1], [2, 1], [2, 0]], "depth": 0.5})",
         1.5f,
         0.001f,
         {0, 0, -0.25f},
         {2, 2, 0.25f}},
        {R"({"slab": [[0, 0], [2, 0], [2, 1], [1, 1], [1, 2], [0, 2]], "height": 0.5, "round": 0.05})",
         1.48f,
         0.01f,
         {0, 0, 0},
         {2, 0.5f, 2}},
        {R"({"hull": [[0, 0, 0], [1, 0, 0], [0, 1, 0], [0, 0, 1], [0.1, 0.1, 0.1], [1, 1, 0], [1, 0, 1], [0, 1, 1], [1, 1, 1], [0.5, 1, 0.5]]})",
         1,
         0.001f,
         {0, 0, 0},
         {1, 1, 1}},
        {R"({"box": [1, 1, 2], "at": [3, 0, 0], "turn": [0, 90, 0], "scale": 2, "mirror": "x", "repeat": {"count": 3, "by": [0, 5, 0]}})",
         96,
         0.01f,
         {-5, 0, -1},
         {5, 12, 1}},
    };
    for (auto& [text, volume, tolerance, min, max] : cases) {
        INFO(text);
        auto mesh = Make(text);
        // Approx multiplies epsilon by its scale plus the larger of both values. Dividing by the
        // volume therefore allows little more than the tolerance for large shapes, 0.001 / 6 * 7 =
        // 0.0012 for the first box, and about twice the tolerance for a volume of 1.
        CHECK(VolumeOf(*mesh) ==
              doctest::Approx(volume).epsilon(0).scale(1).epsilon(tolerance / Max(volume, 1)));
        CHECK(OpenEdgesOf(*mesh) == 0);
        // Three millimetres of slack, for round shapes whose corners need not touch the exact
        // bounds.
        CHECK(Distance(mesh->GetBounds().min, min) < 0.003f);
        CHECK(Distance(mesh->GetBounds().max, max) < 0.003f);

        // No normal points into the surface that it belongs to.
        int wrong = 0;
        for (size_t i = 0; i < mesh->indices.size(); i += 3) {
            const uint32_t* t = &mesh->indices[i];
            Vector3 a = mesh->positions[t[0]];
            Vector3 face = Cross(mesh->positions[t[1]] - a, mesh->positions[t[2]] - a);
            // The cross product points outward for a triangle with the right winding. A triangle
            // without area gives 0 and counts as wrong too, as does a normal at a right angle to
            // its face.
            for (int k = 0; k < 3; ++k) wrong += Dot(face, mesh->normals[t[k]]) <= 0;
        }
        CHECK(wrong == 0);
    }
}

TEST_CASE("a cut edge is shaded as a rounding, a sharp one as an edge") {
    auto flattest = [](const char* text) { // how much the normals at the top's rim point up, at least
        auto mesh = Make(text);
        float least = 1;
        // With "round": 0.02 the cut runs from a height of 0.98 to 1, so the limit of 0.999 picks
        // just the vertices at its upper end and on the top. A sharp box has vertices of its side
        // faces there as well, and their normals are level.
        for (size_t i = 0; i < mesh->positions.size(); ++i)
            if (mesh->positions[i].y > 0.999f) least = Min(least, mesh->normals[i].y);
        return least;
    };
    CHECK(flattest(R"({"box": [1, 1, 1]})") == 0); // the sides end there
    CHECK(flattest(R"({"box": [1, 1, 1], "round": 0.02})") > 0.98f);
}

TEST_CASE("walls leave their openings free, both to see through and for physics") {
    // An L-shaped room. The door's "at" lies 0.1 beside the wall's line and must still find that
    // wall; it covers x from 1.4 to 2.6. The window covers z from 1 to 3 and heights from 1 to 2.
    auto mesh = Make(R"({"walls": [[0, 0], [6, 0], [6, 4], [3, 4], [3, 2], [0, 2]], "height": 3, "thick": 0.2,
        "bands": [[1, "#ff0000"], [3, "#ffffff"]],
        "openings": [{"at": [2, 0.1], "width": 1.2, "height": 2}, {"at": [6, 2], "width": 2, "height": 1, "sill": 1}]})");
    CHECK(OpenEdgesOf(*mesh, true) == 0); // they stand on a floor
    // The thickness is added outside the plan, so 0 to 6 becomes -0.2 to 6.2.
    CHECK(mesh->GetBounds() == Bounds{{-0.2f, 0, -0.2f}, {6.2f, 3, 4.2f}});

    auto solid = [&](Vector3 p) {
        for (const MeshBox& box : mesh->boxes) {
            // Undoing the box's rotation about its centre turns the test into one against a box
            // along the axes.
            Vector3 local = box.rotation.Inverse() * (p - box.center);
            if (Bounds::Around({}, box.size).Contains(local)) return true;
        }
        return false;
    };
    CHECK(solid({1, 1, -0.1f}));
    CHECK(!solid({2, 1, -0.1f}));   // the door
    CHECK(solid({2, 2.5f, -0.1f})); // above it
    CHECK(solid({6.1f, 0.5f, 2}));  // below the window
    CHECK(!solid({6.1f, 1.5f, 2}));
    // This wall stands beside the notch of the L, so its outside is towards smaller x, from 3 to
    // 2.8.
    CHECK(solid({2.9f, 1, 3}));
    CHECK(!solid({3.5f, 1, 3})); // inside the room
}

TEST_CASE("parts inherit their group's looks, and each material becomes a part of the mesh") {
    auto mesh = Make(R"([
        {"group": [{"box": [1, 1, 1]}, {"box": [1, 1, 1], "color": "#000000", "at": [2, 0, 0]}], "color": "#ffffff", "material": "Materials/A"},
        {"box": [1, 1, 1], "solid": true, "at": [0, 2, 0]},
        {"box": [1, 1, 1], "material": "Materials/A", "at": [0, 4, 0]}])");
    // Both boxes of the group and the last one share a material and are merged, though another box
    // stands between them in the list: 3 boxes of 12 triangles. The part without a material comes
    // first, although it isn't first in the text.
    REQUIRE(mesh->subMeshes.size() == 2);
    CHECK(mesh->subMeshes[0].material == "");
    CHECK(mesh->subMeshes[1].material == "Materials/A");
    CHECK(mesh->subMeshes[1].indexCount == 3 * 36);
    REQUIRE(mesh->boxes.size() == 1);
    // The box stands on its "at" of 2, so its middle is half a metre higher.
    CHECK(mesh->boxes[0].center == Vector3(0, 2.5f, 0));
    // After a quarter turn the block lies along the axes again, so swapped sizes replace the
    // rotation.
    CHECK(Make(R"({"block": [1, 2, 3], "turn": [0, 90, 0]})")->boxes[0].rotation == Quaternion()); // 3, 2, 1
    CHECK(Make(R"({"block": [1, 2, 3], "turn": [0, 45, 0]})")->boxes[0].rotation != Quaternion());
    // Equal width and height don't make the turn superfluous: it goes round y, where the width of
    // 2 and the depth of 1 differ.
    CHECK(Make(R"({"block": [2, 2, 1], "turn": [0, 45, 0]})")->boxes[0].rotation != Quaternion());
}

TEST_CASE("a body's corners follow the nearest of the bones that its part names") {
    // Only the right leg is described and only right bones are named; the mirror image at negative
    // x must find the left ones.
    auto mesh = Make(R"({"skeleton": [
        {"bone": "Hips", "at": [0, 2, 0]},
        {"bone": "LeftUpperLeg", "of": "Hips", "at": [-1, 2, 0]}, {"bone": "RightUpperLeg", "of": "Hips", "at": [1, 2, 0]},
        {"bone": "LeftLowerLeg", "of": "LeftUpperLeg", "at": [-1, 1, 0]}, {"bone": "RightLowerLeg", "of": "RightUpperLeg", "at": [1, 1, 0]}],
      "group": [{"tube": [[1, 0, 0], [1, 1, 0], [1, 2, 0]], "radius": 0.1, "mirror": "x", "bones": ["RightUpperLeg", "RightLowerLeg"]}]})");
    CHECK(mesh->bindPoses.size() == 5);
    for (size_t i = 0; i < mesh->positions.size(); ++i) {
        Vector3 p = mesh->positions[i];
        const BoneWeights& pull = mesh->boneWeights[i];
        CHECK(pull.weights[0] + pull.weights[1] == doctest::Approx(1));
        CHECK(mesh->bones[pull.bones[0]].name.starts_with(p.x < 0 ? "Left" : "Right"));
        CHECK(mesh->bones[pull.bones[1]].name.starts_with(p.x < 0 ? "Left" : "Right"));
        // Comparing exactly works because the tube has vertices just at the heights of its three
        // points. At the knee the lines of both bones are equally near; at the hip and foot the
        // other bone is a metre away and pulls hardly at all.
        if (p.y == 1)
            CHECK(pull.weights[0] == doctest::Approx(0.5)); // the knee
        else
            CHECK(pull.weights[0] > 0.99f);
        if (p.y == 2) CHECK(mesh->bones[pull.bones[0]].name.ends_with("UpperLeg"));
    }
}

TEST_CASE("a mistake in a description is reported with its line") {
    // Gives an empty text if nothing is thrown, so that a mistake that goes unnoticed fails the
    // comparison.
    auto message = [](const char* text) -> std::string {
        try {
            Make(text);
        } catch (const JsonError& error) {
            return error.what();
        }
        return "";
    };
    CHECK(message("[\n{\"box\": [1, 1]}]") == "line 2: expected a list of 3 numbers");
    // The line is that of the unknown key, not the one on which its part begins.
    CHECK(message("{\"box\": [1, 1, 1],\n \"rond\": 1}") == "line 2: a box has no 'rond'");
    CHECK(message("[\n\n{\"at\": [1, 1, 1]}]") ==
          "line 3: this part has no known shape, such as \"box\": [1, 1, 1]");
    CHECK(message("{\"ball\": 1, \"color\": \"bleu\"}") ==
          "line 1: 'bleu' is neither a colour like \"#ff8000\" nor one of Settings/Colors.json");
    CHECK(message("{\"ball\": 1, \"scale\": 0}") == "line 1: a scale must be greater than 0; see \"mirror\"");
}

TEST_CASE("equal sources give the same mesh to all peers") {
    // The leg's file is named by the table's, and the table's by the broken one, so references
    // between files are covered too.
    std::string folder = std::filesystem::temp_directory_path() / "shape-test";
    std::filesystem::create_directories(folder + "/Meshes");
    std::ofstream(folder + "/Meshes/Leg.json") << R"({"box": [0.1, 1, 0.1]})";
    // "repeat" applies after "at", so the copies turn round the origin and the leg at (1, 0, 1)
    // reaches all four corners.
    std::ofstream(folder + "/Meshes/Table.json")
        << R"([{"mesh": "Meshes/Leg", "repeat": {"count": 4, "turn": [0, 90, 0]}, "at": [1, 0, 1]}])";
    std::ofstream(folder + "/Meshes/Broken.json") << "[\n{\"mesh\": \"Meshes/Table\"},\n{\"bux\": 1}]";
    std::ofstream(folder + "/Meshes/Endless.json") << R"({"mesh": "Meshes/Endless"})";

    Peer a({.contentFolder = folder}), b({.contentFolder = folder});
    auto load = [](Peer& peer, const char* source) {
        Peer::Scope scope(peer);
        // The null pointer carries only a type, which selects the loader for meshes.
        return LoadAsset(Json::Parse(source), static_cast<const Mesh*>(nullptr));
    };
    auto table = load(a, "\"Meshes/Table\"");
    // Pointers are compared: both peers must get the very same object, not just equal ones.
    CHECK(table == load(b, "\"Meshes/Table\""));
    CHECK(table->name == "Table");
    // A box has 4 vertices for each of its 6 faces, as its edges are sharp.
    CHECK(table->positions.size() == 4 * 24);
    // Spaces in the source make no difference.
    CHECK(load(a, R"({"ball": 1})") == load(b, R"({ "ball" : 1 })"));
    // A missing file gives null, whereas a mistake in an existing one throws.
    CHECK(!load(a, "\"Meshes/Missing\""));
    // The error names the file that holds the mistake and the line in it, not the place that asked
    // for the mesh.
    CHECK_THROWS_WITH_AS(load(a, "\"Meshes/Broken\""), doctest::Contains("Meshes/Broken.json:3: "),
                         JsonError);
    CHECK_THROWS_WITH_AS(load(a, "\"Meshes/Endless\""), doctest::Contains("contains itself"), JsonError);
    std::filesystem::remove_all(folder);
}
