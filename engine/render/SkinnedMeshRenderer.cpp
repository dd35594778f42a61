#include "engine/render/SkinnedMeshRenderer.h"

#include "engine/geometry/MeshRay.h"
#include "engine/objects/GameObject.h"
#include "engine/render/RenderWorld.h"

#include <algorithm>

COMPONENT_CLASS(SkinnedMeshRenderer) { FIELDS(mesh, skeleton, shapes); }

namespace {
Transform* FindBelow(Transform& parent, std::string_view name) {
    if (parent.gameObject.name == name) return &parent;
    for (Transform* child : parent.Children())
        if (Transform* found = FindBelow(*child, name)) return found;
    return nullptr;
}
}

// Bones

void SkinnedMeshRenderer::Bind() const {
    if (_boundMesh == mesh && _boundSkeleton == skeleton) return;
    _boundMesh = mesh, _boundSkeleton = skeleton;
    _bones.clear(), _boneBoxes.clear();
    if (!mesh || mesh->boneWeights.empty()) return;

    Transform& root = skeleton ? skeleton->transform : transform;
    for (const MeshBone& bone : mesh->bones) {
        Transform* found = FindBelow(root, bone.name);
        _bones.push_back(found ? &found->gameObject : nullptr);
    }
    std::vector<bool> moves(_bones.size());
    _boneBoxes.resize(_bones.size());
    for (size_t vertex = 0; vertex < mesh->positions.size(); ++vertex)
        for (int i = 0; i < 4; ++i) {
            const BoneWeights& weights = mesh->boneWeights[vertex];
            if (weights.weights[i] <= 0) continue;
            size_t bone = weights.bones[i];
            Vector3 position = mesh->positions[vertex];
            if (!moves[bone]) _boneBoxes[bone] = {position, position}, moves[bone] = true;
            _boneBoxes[bone].Encapsulate(position);
            for (const BlendShape& shape : mesh->blendShapes)
                if (vertex < shape.positions.size())
                    _boneBoxes[bone].Encapsulate(position + shape.positions[vertex]);
        }
    for (size_t bone = 0; bone < moves.size(); ++bone) // an impossible box for those that move nothing
        if (!moves[bone]) _boneBoxes[bone] = {{1, 1, 1}, {-1, -1, -1}};
}

std::vector<Transform*> SkinnedMeshRenderer::Bones() const {
    Bind();
    std::vector<Transform*> bones;
    for (const Ref<GameObject>& bone : _bones) bones.push_back(bone ? &bone->transform : nullptr);
    return bones;
}

void SkinnedMeshRenderer::FindBones(std::vector<Matrix4>& poses) const {
    Bind();
    poses.clear();
    for (size_t i = 0; i < _bones.size(); ++i)
        poses.push_back(_bones[i] ? _bones[i]->transform.LocalToWorld() * mesh->bindPoses[i]
                                  : transform.LocalToWorld());
}

Bounds SkinnedMeshRenderer::WorldBounds() const {
    std::vector<Matrix4> poses;
    FindBones(poses);
    if (poses.empty()) {
        bool isShaped = mesh && _shapedFrom == mesh && _shapedBy == shapes;
        return isShaped ? Turn(_shaped->GetBounds(), transform.LocalToWorld()) : Renderer::WorldBounds();
    }
    Bounds all;
    bool isFirst = true;
    for (size_t i = 0; i < poses.size(); ++i) {
        if (_boneBoxes[i].max.x < _boneBoxes[i].min.x) continue;
        Bounds box = Turn(_boneBoxes[i], poses[i]);
        if (isFirst)
            all = box, isFirst = false;
        else
            all.Encapsulate(box);
    }
    return all;
}

// Shapes

int SkinnedMeshRenderer::FindShape(std::string_view name) const {
    if (mesh)
        for (size_t i = 0; i < mesh->blendShapes.size(); ++i)
            if (mesh->blendShapes[i].name == name) return int(i);
    return -1;
}

void SkinnedMeshRenderer::SetShape(int index, float weight) {
    if (!mesh || size_t(index) >= mesh->blendShapes.size()) return;
    if (shapes.size() <= size_t(index)) shapes.resize(size_t(index) + 1);
    shapes[size_t(index)] = weight;
}

void SkinnedMeshRenderer::AddShapes(Mesh& to) const {
    for (size_t i = 0; i < std::min(shapes.size(), mesh->blendShapes.size()); ++i) {
        if (shapes[i] == 0) continue;
        const BlendShape& shape = mesh->blendShapes[i];
        float weight = shapes[i] / 100;
        for (size_t v = 0; v < shape.positions.size(); ++v) to.positions[v] += shape.positions[v] * weight;
        for (size_t v = 0; v < shape.normals.size(); ++v) to.normals[v] += shape.normals[v] * weight;
    }
}

const std::shared_ptr<Mesh>& SkinnedMeshRenderer::DrawnMesh() {
    if (!mesh || std::all_of(shapes.begin(), shapes.end(), [](float weight) { return weight == 0; }))
        return mesh;
    if (_shapedFrom == mesh && _shapedBy == shapes) return _shaped;
    if (_shapedFrom != mesh) {
        _shaped = std::make_shared<Mesh>(*mesh);
        _shapedFrom = mesh;
    } else {
        _shaped->positions = mesh->positions, _shaped->normals = mesh->normals;
    }
    _shapedBy = shapes;
    AddShapes(*_shaped);
    _shaped->Changed();
    return _shaped;
}

// The current pose

void SkinnedMeshRenderer::Bake(Mesh& into) const {
    into = mesh ? *mesh : Mesh();
    if (!mesh) return;
    AddShapes(into);
    std::vector<Matrix4> poses;
    FindBones(poses);
    Matrix4 toLocal = transform.LocalToWorld().Inverse();
    for (Matrix4& pose : poses) pose = toLocal * pose;
    for (size_t vertex = 0; vertex < into.boneWeights.size(); ++vertex) {
        const BoneWeights& weights = into.boneWeights[vertex];
        Vector3 position, normal;
        for (int i = 0; i < 4; ++i) {
            if (weights.weights[i] <= 0) continue;
            const Matrix4& pose = poses[weights.bones[i]];
            position += pose.Point(into.positions[vertex]) * weights.weights[i];
            if (!into.normals.empty()) normal += pose.Direction(into.normals[vertex]) * weights.weights[i];
        }
        into.positions[vertex] = position;
        if (!into.normals.empty()) into.normals[vertex] = normal.Normalized();
    }
    into.boneWeights.clear(), into.bones.clear(), into.bindPoses.clear(), into.blendShapes.clear();
    into.Changed();
}

bool SkinnedMeshRenderer::Raycast(Vector3 origin, Vector3 direction, Hit& hit, float maxDistance) const {
    if (!mesh || direction.SqrLength() < 1e-8f) return false;
    direction = direction.Normalized();
    Mesh now;
    Bake(now);
    for (Vector3& position : now.positions) position = transform.ToWorldPoint(position);

    MeshHit met{maxDistance};
    if (!RayHits(now, origin, direction, met)) return false;
    const uint32_t* nearest = met.corners;
    hit.distance = met.distance;

    const auto& p = now.positions;
    hit.point = origin + direction * hit.distance;
    hit.normal = Cross(p[nearest[1]] - p[nearest[0]], p[nearest[2]] - p[nearest[0]]).Normalized();
    if (Dot(hit.normal, direction) > 0) hit.normal = -hit.normal;

    hit.bone = nullptr;
    float most = 0;
    for (int corner = 0; corner < 3 && !mesh->boneWeights.empty(); ++corner) {
        const BoneWeights& weights = mesh->boneWeights[nearest[corner]];
        for (int i = 0; i < 4; ++i) {
            if (weights.weights[i] <= most) continue;
            most = weights.weights[i];
            const Ref<GameObject>& bone = _bones[weights.bones[i]];
            hit.bone = bone ? &bone->transform : nullptr;
        }
    }
    return true;
}
