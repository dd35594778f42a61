/*
 * Turns flat polygons into shaded, indexed triangles and reshapes them until they become a mesh.
 * The constructor merges equal corners into vertices; Append, Move, Mirror and Deform then work on
 * these in place, each keeping normals and windings in step with the positions. Finish leaves the
 * model as it is and writes a new mesh with its triangles grouped by material.
 */
#include "engine/geometry/Model.h"

#include "engine/geometry/Facets.h"

#include <cmath>
#include <cstring>
#include <unordered_map>

namespace {

// Points closer than a tenth of a millimetre count as one.
uint64_t PlaceOf(Vector3 p) {
    // Each axis gets 21 bits, so 0.5 m becomes 5000 and negative values wrap round to the upper
    // end. Places repeat after 2097152 steps, about 209 m along an axis.
    auto part = [](float x) { return uint64_t(int64_t(std::lround(x * 10000.0f))) & 0x1FFFFF; };
    return part(p.x) | part(p.y) << 21 | part(p.z) << 42;
}

// Serves as the vertex's identity, rounded to a thousandth for normal and uv. Colour and bones are
// left out because all vertices made by one constructor call share them.
uint64_t HashOf(const Model::Vertex& vertex) {
    uint64_t hash = PlaceOf(vertex.position);
    for (float x : {vertex.normal.x, vertex.normal.y, vertex.normal.z, vertex.uv.x, vertex.uv.y})
        hash = (hash ^ uint64_t(int64_t(std::lround(x * 1000.0f)))) * 0x9E3779B97F4A7C15ull;
    return hash;
}
}

Model::Model(const Facets& facets, float crease, Color color, int material) {
    // Which polygons meet at each place.
    std::vector<Vector3> normals; // with lengths proportional to their polygons' areas
    std::unordered_map<uint64_t, std::vector<uint32_t>> meeting;
    meeting.reserve(facets.corners.size());
    for (uint32_t i = 0; i < facets.polygons.size(); ++i) {
        auto [first, count] = facets.polygons[i];
        const Facets::Corner* corners = &facets.corners[first];
        Vector3 normal;
        // A fan of triangles from the first corner. The sum is twice the polygon's area long: a
        // square of 1 mm gives just 2e-6.
        for (uint32_t k = 2; k < count; ++k)
            normal += Cross(corners[k - 1].position - corners[0].position,
                            corners[k].position - corners[0].position);
        normals.push_back(normal);
        for (uint32_t k = 0; k < count; ++k) meeting[PlaceOf(corners[k].position)].push_back(i);
    }

    // Each corner gets the mean normal of the polygons there that aren't beyond the crease. Large ones count
    // more, so flat sides stay flat, and a narrow cut between them looks rounded.
    float limit = Cos(crease * DegToRad);
    std::unordered_map<uint64_t, uint32_t> known;
    for (uint32_t i = 0; i < facets.polygons.size(); ++i) {
        auto [first, count] = facets.polygons[i];
        float size = normals[i].Length();
        std::vector<uint32_t> polygon;
        for (uint32_t k = first; k < first + count; ++k) {
            const Facets::Corner& corner = facets.corners[k];
            Vector3 normal;
            // Comparing with both lengths multiplied in spares normalizing. With a crease of 56
            // degrees the limit is 0.559, so faces at 90 degrees stay apart and those at 45 blend.
            // The polygon itself always counts, even if it has no area or the crease is 0.
            for (uint32_t other : meeting[PlaceOf(corner.position)])
                if (other == i || Dot(normals[other], normals[i]) > limit * size * normals[other].Length())
                    normal += normals[other];
            float length = normal.Length(); // can be far below 1e-5
            Vertex vertex{
                corner.position, length > 0 ? normal / length : Vector3::Up(), corner.uv, color, 0, {}};
            auto [place, isNew] = known.try_emplace(HashOf(vertex), uint32_t(vertices.size()));
            if (isNew) vertices.push_back(vertex);
            polygon.push_back(place->second);
        }
        for (size_t k = 2; k < polygon.size(); ++k)
            triangles.push_back({{polygon[0], polygon[k - 1], polygon[k]}, material});
    }
}

// Material numbers and bone sets are copied unchanged, so both models must use the same lists. The
// other model must not be this one, since its arrays are read while these grow.
void Model::Append(const Model& other) {
    uint32_t first = uint32_t(vertices.size());
    vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
    for (Triangle triangle : other.triangles) {
        for (uint32_t& corner : triangle.corners) corner += first;
        triangles.push_back(triangle);
    }
    boxes.insert(boxes.end(), other.boxes.begin(), other.boxes.end());
}

// Scales first, then turns, then shifts. Normals are divided by the scale to stay perpendicular to
// stretched surfaces, so no axis may be 0. Windings aren't touched, which is why mirroring has a
// method of its own.
void Model::Move(Vector3 position, Quaternion rotation, Vector3 scale) {
    Vector3 inverse(1 / scale.x, 1 / scale.y, 1 / scale.z);
    for (Vertex& vertex : vertices) {
        vertex.position = position + rotation * (vertex.position * scale);
        vertex.normal = rotation * (vertex.normal * inverse).Normalized();
    }
    for (MeshBox& box : boxes)
        box = {position + rotation * (box.center * scale), box.size * scale, rotation * box.rotation};
}

void Model::Mirror(int axis) {
    for (Vertex& vertex : vertices) {
        vertex.position[axis] = -vertex.position[axis];
        vertex.normal[axis] = -vertex.normal[axis];
    }
    // The mirrored corners run the other way round; swapping two of them makes the triangles face
    // outwards again.
    for (Triangle& triangle : triangles) std::swap(triangle.corners[1], triangle.corners[2]);
    for (MeshBox& box : boxes) {
        box.center[axis] = -box.center[axis];
        Quaternion& q = box.rotation; // a mirror reverses the other two axes' share
        q = {axis == 0 ? q.x : -q.x, axis == 1 ? q.y : -q.y, axis == 2 ? q.z : -q.z, q.w};
    }
}

void Model::Deform(const std::function<Vector3(Vector3)>& function) {
    constexpr float step = 1e-3f;
    for (Vertex& vertex : vertices) {
        Vector3 p = vertex.position;
        // How the surroundings are stretched there: the normal is perpendicular to two stretched tangents.
        Vector3 tangent =
            Cross(vertex.normal, Abs(vertex.normal.y) < 0.9f ? Vector3::Up() : Vector3::Right()).Normalized();
        Vector3 other = Cross(vertex.normal, tangent);
        // The function is also called 1 mm to each side of the vertex, so it must work slightly
        // outside the model as well.
        Vector3 a = function(p + tangent * step) - function(p - tangent * step);
        Vector3 b = function(p + other * step) - function(p - other * step);
        // Both differences are about 2e-3 long, their product about 4e-6. The division brings it
        // back to about 4 before it is normalized.
        vertex.normal = (Cross(a, b) / (step * step)).Normalized();
        vertex.position = function(p);
    }
}

Bounds Model::GetBounds() const {
    if (vertices.empty()) return {};
    Bounds bounds{vertices[0].position, vertices[0].position};
    for (const Vertex& vertex : vertices) bounds.Encapsulate(vertex.position);
    return bounds;
}

std::shared_ptr<Mesh> Model::Finish(const std::vector<std::string>& materials) const {
    auto mesh = std::make_shared<Mesh>();
    bool colored = false;
    for (const Vertex& vertex : vertices) {
        mesh->positions.push_back(vertex.position);
        mesh->normals.push_back(vertex.normal);
        mesh->uv[0].push_back({vertex.uv.x, vertex.uv.y, 0, 0});
        mesh->colors.push_back(vertex.color);
        mesh->boneWeights.push_back(vertex.bones);
        colored |= vertex.color != Color();
    }
    // White space is saved where it can be: colours stay only if at least one vertex differs from
    // the default.
    if (!colored) mesh->colors.clear();

    mesh->indices.reserve(triangles.size() * 3);
    for (int material = 0; material < int(materials.size()); ++material) {
        uint32_t first = uint32_t(mesh->indices.size());
        // One pass for each material keeps its indices together. Triangles whose number isn't in
        // the list are left out, and unused materials get no part.
        for (const Triangle& triangle : triangles)
            if (triangle.material == material)
                mesh->indices.insert(mesh->indices.end(), triangle.corners, triangle.corners + 3);
        uint32_t count = uint32_t(mesh->indices.size()) - first;
        if (count) mesh->subMeshes.push_back({first, count, SubMesh::Triangles, materials[size_t(material)]});
    }
    for (MeshBox box : boxes) {
        // A box rotated by quarter turns is an upright box of other proportions.
        Vector3 x = box.rotation * Vector3(box.size.x, 0, 0), y = box.rotation * Vector3(0, box.size.y, 0),
                z = box.rotation * Vector3(0, 0, box.size.z);
        auto along = [](float a, float b, float c) { return Max(Abs(a), Max(Abs(b), Abs(c))); };
        // True if one axis holds nearly the whole length, within about 0.8 degrees. A box of (1,
        // 2, 3) turned by 90 degrees about y thus becomes (3, 2, 1) without rotation; a side of
        // length 0 fails the test and the box stays as it is.
        auto isUpright = [&](Vector3 side) { return along(side.x, side.y, side.z) > 0.9999f * side.Length(); };
        if (isUpright(x) && isUpright(y) && isUpright(z))
            box = {box.center,
                   {along(x.x, y.x, z.x), along(x.y, y.y, z.y), along(x.z, y.z, z.z)},
                   {}};
        mesh->boxes.push_back(box);
    }
    // Has to follow the positions, as it measures the bounding box from them.
    mesh->Changed();
    return mesh;
}
