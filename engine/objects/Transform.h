// Where an object is: its pose relative to its parent, and the tree of objects. Every game object has one.
#pragma once

#include "engine/math/Matrix.h"

#include <cstddef>
#include <vector>

class GameObject;

class Transform {
public:
    explicit Transform(GameObject& object) : gameObject(object) {}
    ~Transform();
    Transform(const Transform&) = delete;

    GameObject& gameObject;

    // In world space.
    Vector3 Position() const;
    Quaternion Rotation() const;
    Vector3 EulerAngles() const { return Rotation().EulerAngles(); }
    Vector3 WorldScale() const; // per axis
    void SetPosition(Vector3 position);
    void SetRotation(Quaternion rotation);
    void SetPose(Vector3 position, Quaternion rotation);

    // Relative to the parent.
    Vector3 LocalPosition() const { return _localPosition; }
    Quaternion LocalRotation() const { return _localRotation; }
    Vector3 LocalScale() const { return _localScale; }
    void SetLocalPosition(Vector3 position);
    void SetLocalRotation(Quaternion rotation);
    void SetLocalScale(Vector3 scale);
    void SetLocalPose(Vector3 position, Quaternion rotation);

    Vector3 Right() const { return Rotation().Right(); }
    Vector3 Up() const { return Rotation().Up(); }
    Vector3 Forward() const { return Rotation().Forward(); }
    void LookAt(Vector3 point, Vector3 up = Vector3::Up());

    const Matrix4& LocalToWorld() const;
    Vector3 ToWorldPoint(Vector3 local) const { return LocalToWorld().Point(local); }
    Vector3 ToWorldVector(Vector3 local) const { return LocalToWorld().Direction(local); } // with scale
    Vector3 ToWorldDirection(Vector3 local) const { return Rotation() * local; }           // without
    Vector3 ToLocalPoint(Vector3 world) const;
    Vector3 ToLocalVector(Vector3 world) const;
    Vector3 ToLocalDirection(Vector3 world) const { return Rotation().Inverse() * world; }

    // The tree. With a new parent, the object keeps its pose in the world, or its local one.
    Transform* Parent() const { return _parent; }
    void SetParent(Transform* parent, bool keepWorldPose = true);
    const std::vector<Transform*>& Children() const { return _children; }
    Transform* FindChild(const char* path) const; // "Frame/Hinge"; null if there is none
    size_t SiblingIndex() const;
    void SetSiblingIndex(size_t index);
    Transform& Root();
    bool IsUnder(const Transform& ancestor) const; // true for the ancestor itself as well

    // Physics needs to know about poses that code sets: a watched transform is listed once when it or a
    // parent moves, until it is taken from the list. Whoever takes it must read its pose.
    void Watch(bool watched);
    static void TakeMoved(std::vector<Transform*>& moved);

private:
    friend class GameObject;
    friend class World;
    friend class ObjectCopier;

    void Changed();
    void Resolve() const; // updates the cached world values
    std::vector<Transform*>& Siblings();

    Transform* _parent = nullptr;
    std::vector<Transform*> _children;

    Vector3 _localPosition;
    Quaternion _localRotation;
    Vector3 _localScale{1, 1, 1};

    mutable Matrix4 _toWorld;
    mutable Quaternion _rotation;
    mutable bool _stale = true;
    bool _watched = false;
    bool _listed = false;
};
