#include "engine/objects/Transform.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/World.h"

#include <algorithm>
#include <cstring>

Transform::~Transform() {
    if (_listed) std::erase(World::Current().moved, this);
}

// Poses

// World values are computed when someone reads them. A change marks all children as stale; those of a stale
// transform already are.
void Transform::Changed() {
    if (_stale) return;
    _stale = true;
    if (_watched && !_listed) {
        _listed = true;
        World::Current().moved.push_back(this);
    }
    for (Transform* child : _children) child->Changed();
}

void Transform::Resolve() const {
    if (!_stale) return;
    _toWorld = Matrix4::Pose(_localPosition, _localRotation, _localScale);
    _rotation = _localRotation;
    if (_parent) {
        _toWorld = _parent->LocalToWorld() * _toWorld;
        _rotation = _parent->_rotation * _localRotation;
    }
    _stale = false;
}

const Matrix4& Transform::LocalToWorld() const {
    Resolve();
    return _toWorld;
}

Vector3 Transform::Position() const { return LocalToWorld().columns[3].Xyz(); }

Quaternion Transform::Rotation() const {
    Resolve();
    return _rotation;
}

Vector3 Transform::WorldScale() const {
    const Matrix4& toWorld = LocalToWorld();
    return {Dot(toWorld.columns[0].Xyz(), _rotation.Right()), Dot(toWorld.columns[1].Xyz(), _rotation.Up()),
            Dot(toWorld.columns[2].Xyz(), _rotation.Forward())};
}

void Transform::SetPosition(Vector3 position) {
    SetLocalPosition(_parent ? _parent->ToLocalPoint(position) : position);
}

void Transform::SetRotation(Quaternion rotation) {
    SetLocalRotation(_parent ? _parent->Rotation().Inverse() * rotation : rotation);
}

void Transform::SetPose(Vector3 position, Quaternion rotation) {
    if (!_parent) return SetLocalPose(position, rotation);
    SetLocalPose(_parent->ToLocalPoint(position), _parent->Rotation().Inverse() * rotation);
}

// Positions can come from a damaged file or a lying host. An object that is nowhere, or so far away that
// numbers are too coarse to tell one place from the next, could never be brought back, and would hold up all
// physics.
static bool IsBounded(Vector3 position) {
    constexpr float Reach = 1e7f;
    return Abs(position.x) < Reach && Abs(position.y) < Reach && Abs(position.z) < Reach;
}

void Transform::SetLocalPosition(Vector3 position) {
    if (position == _localPosition || !IsBounded(position)) return;
    _localPosition = position;
    Changed();
}

void Transform::SetLocalRotation(Quaternion rotation) { SetLocalPose(_localPosition, rotation); }

// A scale that is infinite or not a number damages the tree in which physics finds things.
void Transform::SetLocalScale(Vector3 scale) {
    if (scale == _localScale || !IsBounded(scale)) return;
    _localScale = scale;
    Changed();
}

void Transform::SetLocalPose(Vector3 position, Quaternion rotation) {
    if (position == _localPosition && rotation == _localRotation) return;
    if (IsBounded(position)) _localPosition = position;
    _localRotation = rotation.Normalized();
    Changed();
}

void Transform::LookAt(Vector3 point, Vector3 up) {
    SetRotation(Quaternion::LookRotation(point - Position(), up));
}

Vector3 Transform::ToLocalPoint(Vector3 world) const { return LocalToWorld().Inverse().Point(world); }

Vector3 Transform::ToLocalVector(Vector3 world) const { return LocalToWorld().Inverse().Direction(world); }

// The tree

std::vector<Transform*>& Transform::Siblings() {
    return _parent ? _parent->_children : gameObject.GetScene()->_roots;
}

void Transform::SetParent(Transform* parent, bool keepWorldPose) {
    if (parent == _parent || (parent && parent->IsUnder(*this)) || gameObject.IsEnding()) return;
    Vector3 position = Position(), scale = WorldScale();
    Quaternion rotation = Rotation();
    ++World::Current().treeChanges;

    // Roots are listed in their scene.
    World& world = World::Current();
    Scene* scene = gameObject.GetScene();
    if (_parent)
        std::erase(_parent->_children, this);
    else if (scene)
        world.PlaceInScene(gameObject, nullptr);
    _parent = parent;
    if (parent) parent->_children.push_back(this);
    if (!gameObject.IsTemplate())
        world.PlaceInScene(gameObject, parent ? parent->gameObject.GetScene() : scene);

    // The position of all children has changed, even if their own numbers stay the same.
    _stale = false;
    Changed();
    if (keepWorldPose) {
        SetPose(position, rotation);
        Vector3 now = WorldScale();
        auto rescale = [](float local, float wanted, float is) {
            return is == 0 ? local : local * (wanted / is);
        };
        SetLocalScale({rescale(_localScale.x, scale.x, now.x), rescale(_localScale.y, scale.y, now.y),
                       rescale(_localScale.z, scale.z, now.z)});
    }
    if (!gameObject.IsTemplate()) world.UpdateActivity({&gameObject});
}

Transform* Transform::FindChild(const char* path) const {
    const char* end = std::strchr(path, '/');
    size_t length = end ? size_t(end - path) : std::strlen(path);
    for (Transform* child : _children)
        if (child->gameObject.name.compare(0, std::string::npos, path, length) == 0)
            return end ? child->FindChild(end + 1) : child;
    return nullptr;
}

size_t Transform::SiblingIndex() const {
    auto& siblings = const_cast<Transform*>(this)->Siblings();
    return size_t(std::find(siblings.begin(), siblings.end(), this) - siblings.begin());
}

void Transform::SetSiblingIndex(size_t index) {
    if (!gameObject.IsAlive()) return;
    auto& siblings = Siblings();
    ++World::Current().treeChanges;
    std::erase(siblings, this);
    siblings.insert(siblings.begin() + ptrdiff_t(std::min(index, siblings.size())), this);
}

Transform& Transform::Root() {
    Transform* root = this;
    while (root->_parent) root = root->_parent;
    return *root;
}

bool Transform::IsUnder(const Transform& ancestor) const {
    for (const Transform* t = this; t; t = t->_parent)
        if (t == &ancestor) return true;
    return false;
}

void Transform::Watch(bool watched) {
    _watched = watched;
    Resolve(); // only transforms that aren't stale are listed when they change
}

void Transform::TakeMoved(std::vector<Transform*>& moved) {
    moved.clear();
    moved.swap(World::Current().moved);
    for (Transform* transform : moved) {
        transform->_listed = false;
        transform->Resolve();
    }
}
