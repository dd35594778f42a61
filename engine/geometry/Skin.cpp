/*
 * Ties a model's vertices to bones and turns poses of those bones into blend shapes. ReadSkeleton
 * must come first, since shapes and bone sets refer to bones by their index. Vertices carry the
 * number of a bone set, from which Weigh computes up to four weights. Finish expects those weights
 * in the mesh, next to its positions and normals, and uses them to work out how far each shape
 * moves every vertex.
 */
#include "engine/geometry/Skin.h"

#include "engine/data/Json.h"

#include <algorithm>
#include <fmt/format.h>

namespace {
int Find(const std::vector<MeshBone>& bones, std::string_view name) {
    auto found =
        std::find_if(bones.begin(), bones.end(), [&](const MeshBone& bone) { return bone.name == name; });
    return found == bones.end() ? -1 : int(found - bones.begin());
}
// Fails at the name's own line, so callers can use the result as an index unchecked.
int FindNamed(const std::vector<MeshBone>& bones, const Json& name) {
    int bone = Find(bones, name.AsText());
    if (bone < 0) name.Fail(fmt::format("the skeleton has no bone '{}'", name.AsText()));
    return bone;
}

Vector3 ReadVector(const Json& json) {
    if (!json.IsList() || json.Elements().size() != 3) json.Fail("three numbers are needed, [x, y, z]");
    const auto& numbers = json.Elements();
    return {float(numbers[0].AsReal()), float(numbers[1].AsReal()), float(numbers[2].AsReal())};
}
}

void Skin::ReadSkeleton(const Json& json) {
    for (const Json& bone : json.Elements()) {
        bone.CheckKeys("bone", {"bone", "of", "at", "turn"});
        const Json *parent = bone.Find("of"), *turn = bone.Find("turn");
        // A parent is looked up among the bones read so far, so it must be listed before its
        // children. ReadShapes relies on that order.
        bones.push_back({bone["bone"].AsText(), parent ? FindNamed(bones, *parent) : -1,
                         ReadVector(bone["at"]), turn ? Quaternion::Euler(ReadVector(*turn)) : Quaternion()});
    }
}

void Skin::ReadShapes(const Json& json) {
    for (const auto& [name, moved] : json.GetMembers()) {
        std::vector<Matrix4> own(bones.size());
        for (const auto& [boneName, change] : moved.GetMembers()) {
            Json named(boneName);
            // A key has no line of its own here, so an unknown bone is reported at the line of its
            // value.
            named.SetLine(change.Line());
            size_t bone = size_t(FindNamed(bones, named));
            Vector3 at = bones[bone].position, move, scale(1, 1, 1);
            Quaternion turn;
            for (const auto& [key, value] : change.GetMembers()) {
                if (key == "turn")
                    turn = Quaternion::Euler(ReadVector(value));
                else if (key == "move")
                    move = ReadVector(value);
                else if (key == "scale")
                    scale = value.IsList() ? ReadVector(value) : Vector3(1, 1, 1) * float(value.AsReal());
                else
                    value.Fail(fmt::format("a shape has no '{}'", key));
            }
            // Read from right to left: the joint goes to the origin, is scaled and turned there,
            // and returns to its place plus the move. A joint at (0, 2, 0) that only turns thus
            // stays where it is. The bone's own rest rotation plays no part, so turns are about
            // the mesh's axes.
            own[bone] = Matrix4::Pose(at + move, turn, scale) * Matrix4::Pose(-at, {});
        }
        // Parents have lower indices, so a parent's matrix already includes its own ancestors when
        // a child takes it over.
        for (size_t i = 0; i < bones.size(); ++i)
            if (bones[i].parent >= 0) own[i] = own[size_t(bones[i].parent)] * own[i];
        _shapes.push_back({name, own});
    }
}

int Skin::SetOf(const Json& names) {
    std::vector<int> set;
    if (names.IsText())
        set.push_back(FindNamed(bones, names));
    else
        for (const Json& name : names.Elements()) set.push_back(FindNamed(bones, name));
    return SetOf(std::move(set));
}

// Equal lists share a number, but order counts: the same bones listed differently make another
// set. Sets are only added at the end, so numbers already given out stay valid.
int Skin::SetOf(std::vector<int> set) {
    auto known = std::find(_sets.begin(), _sets.end(), set);
    if (known == _sets.end()) known = _sets.insert(known, std::move(set));
    return int(known - _sets.begin());
}

int Skin::MirroredSet(int number) {
    // A copy, because SetOf may add to `_sets`. Bones without a twin on the other side remain as
    // they are.
    std::vector<int> set = _sets[size_t(number)];
    for (int& bone : set) {
        const std::string& name = bones[size_t(bone)].name;
        int twin = name.starts_with("Left")    ? Find(bones, "Right" + name.substr(4))
                   : name.starts_with("Right") ? Find(bones, "Left" + name.substr(5))
                                               : bone;
        if (twin >= 0) bone = twin;
    }
    return SetOf(std::move(set));
}

// From a bone's joint to its children's; a last bone continues the way its parent did.
float Skin::SquaredDistance(Vector3 point, int number) const {
    const MeshBone& bone = bones[size_t(number)];
    auto toLine = [&](Vector3 end) {
        Vector3 line = end - bone.position;
        // The lower limit prevents a division by zero if a child's joint lies on its parent's.
        float along = Clamp01(Dot(point - bone.position, line) / Max(line.SqrLength(), 1e-8f));
        return (point - bone.position - line * along).SqrLength();
    };
    float nearest = 1e9f;
    for (const MeshBone& child : bones)
        if (child.parent == number) nearest = Min(nearest, toLine(child.position));
    // A root without children has no line and stays at 1e9. Beside other bones it then pulls next
    // to nothing; alone in a set it still gets the full weight.
    if (nearest < 1e9f || bone.parent < 0) return nearest;
    // With the joint at height 1 and its parent's at 2, the line ends at 0.
    return toLine(bone.position * 2 - bones[size_t(bone.parent)].position);
}

void Skin::Weigh(Model& model) const {
    for (Model::Vertex& vertex : model.vertices) {
        std::vector<std::pair<float, int>> pulls;
        for (int bone : _sets[size_t(vertex.boneSet)]) {
            float distance = SquaredDistance(vertex.position, bone) + 1e-6f;
            // The cube of a squared distance is its sixth power, so a bone twice as far away pulls
            // 64 times less and bends stay short. The small addition above keeps this finite for a
            // point on the bone itself.
            pulls.push_back({1 / (distance * distance * distance), bone});
        }
        std::sort(pulls.rbegin(), pulls.rend());
        // A vertex has room for four bones. The sum is taken after dropping the weaker ones, so
        // the weights still add up to 1.
        if (pulls.size() > 4) pulls.resize(4);
        float sum = 0;
        for (auto [pull, bone] : pulls) sum += pull;
        for (size_t i = 0; i < pulls.size(); ++i)
            vertex.bones.bones[i] = uint16_t(pulls[i].second), vertex.bones.weights[i] = pulls[i].first / sum;
    }
}

void Skin::Finish(Mesh& mesh) const {
    if (bones.empty()) return mesh.boneWeights.clear();
    mesh.bones = bones;
    for (const MeshBone& bone : bones)
        mesh.bindPoses.push_back(Matrix4::Pose(bone.position, bone.rotation).Inverse());

    for (const Shape& shape : _shapes) {
        BlendShape made{shape.name, {}, {}};
        for (size_t vertex = 0; vertex < mesh.positions.size(); ++vertex) {
            const BoneWeights& pull = mesh.boneWeights[vertex];
            Vector3 position, normal;
            for (int i = 0; i < 4; ++i) {
                // Weights must add up to 1, or the vertex would be drawn towards the origin.
                // Unused slots count for nothing as long as their weight is 0.
                position += shape.bones[pull.bones[i]].Point(mesh.positions[vertex]) * pull.weights[i];
                normal += shape.bones[pull.bones[i]].Direction(mesh.normals[vertex]) * pull.weights[i];
            }
            // Differences are stored, not places, so that a renderer can add a share of them.
            made.positions.push_back(position - mesh.positions[vertex]);
            made.normals.push_back(normal.Normalized() - mesh.normals[vertex]);
        }
        // Shapes of a body's first parts cost least: nothing is stored for the vertices after those.
        auto stays = [&] {
            return (made.positions.back().SqrLength() + made.normals.back().SqrLength()) < 1e-10f;
        };
        while (!made.positions.empty() && stays()) made.positions.pop_back(), made.normals.pop_back();
        // A shape that moves nothing is added as well, with empty lists, which keeps the numbering
        // that of `_shapes`.
        mesh.blendShapes.push_back(std::move(made));
    }
}
