// A thing in the world, or a template for one: a name, a pose, components, children.
//
// Templates are the same kind of tree, but never come to life: their fields, scale and children can be read,
// and Instantiate copies them. A copy gets the described fields, and references into the tree then point into
// the copy.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Transform.h"

#include <concepts>
#include <memory>
#include <string>
#include <vector>

class Scene;

class GameObject : public Object {
public:
    // A new, empty, active object at the top of the active scene.
    static GameObject& Create(std::string name, Transform* parent = nullptr);

    std::string name;
    std::string tag;
    std::string id; // from its scene's files, where it is unique; empty for others and for copies
    Transform transform;

    int Layer() const { return _layer; }
    void SetLayer(int layer); // physics and cameras sort objects by layer

    bool IsActiveSelf() const { return _activeSelf; }
    bool IsActive() const { return _active; } // itself and all parents
    void SetActive(bool active);

    bool IsEnding() const { return _ending; } // is being destroyed, or has been
    bool IsTemplate() const { return _template; }
    // What this is a copy of, or a copy's copy; or null.
    const GameObject* Template() const { return _origin; }
    Scene* GetScene() const; // null for templates

    // Adds whatever the component requires, then the component. On an active object, Awake runs at once.
    Component& Add(const Class& type);
    template <class T>
    T& Add() {
        return static_cast<T&>(Add(T::StaticClass()));
    }

    // Search by class, base class or interface. Children come depth-first in hierarchy order, the object
    // itself first. Inactive objects are only included on request, except for the object itself.
    template <class T>
    T* Get() const {
        return Cast<T>(First(Own, Matcher<T>()));
    }
    template <class T>
    T* GetInParents(bool inactive = false) const { // the nearest, on this object or its parents
        return Cast<T>(First(inactive ? ParentsAndInactive : Parents, Matcher<T>()));
    }
    template <class T>
    T* GetInChildren(bool inactive = false) const {
        return Cast<T>(First(inactive ? ChildrenAndInactive : Children, Matcher<T>()));
    }
    template <class T>
    std::vector<T*> GetAll() const {
        return CastAll<T>(All(Own, Matcher<T>()));
    }
    template <class T>
    std::vector<T*> GetAllInChildren(bool inactive = false) const {
        return CastAll<T>(All(inactive ? ChildrenAndInactive : Children, Matcher<T>()));
    }
    const std::vector<Component*>& Components() const { return _components; }

    // The same across all loaded scenes, in a stable order: roots by age, then depth-first.
    template <class T>
    static T* Find(bool inactive = false) {
        return Cast<T>(FirstInScenes(inactive, Matcher<T>()));
    }
    template <class T>
    static std::vector<T*> FindAll(bool inactive = false) {
        return CastAll<T>(AllInScenes(inactive, Matcher<T>()));
    }
    static std::vector<GameObject*> FindAllByTag(std::string_view tag, bool inactive = false);
    static GameObject* FindByName(std::string_view name);
    static GameObject* FindById(std::string_view id);

    // Keeps the object's tree when its scene is unloaded.
    void Persist();

    ~GameObject() override;

private:
    friend class World;
    friend class Component;
    friend class Transform;
    friend class ObjectCopier;

    using Match = bool (*)(const Component&);
    enum Where { Own, Parents, ParentsAndInactive, Children, ChildrenAndInactive };

    template <class T>
    static Match Matcher() {
        if constexpr (std::derived_from<T, Component>)
            return [](const Component& component) { return component.GetClass().Is(T::StaticClass()); };
        else
            return [](const Component& component) { return dynamic_cast<const T*>(&component) != nullptr; };
    }
    template <class T>
    static T* Cast(Component* component) {
        if constexpr (std::derived_from<T, Component>)
            return static_cast<T*>(component);
        else
            return dynamic_cast<T*>(component);
    }
    template <class T>
    static std::vector<T*> CastAll(const std::vector<Component*>& components) {
        std::vector<T*> cast;
        cast.reserve(components.size());
        for (Component* component : components) cast.push_back(Cast<T>(component));
        return cast;
    }
    Component* First(Where where, Match match) const;
    std::vector<Component*> All(Where where, Match match) const;
    static Component* FirstInScenes(bool inactive, Match match);
    static std::vector<Component*> AllInScenes(bool inactive, Match match);

    explicit GameObject(std::string name);

    std::vector<Component*> _components;
    Scene* _scene = nullptr;
    const GameObject* _origin = nullptr;
    int _layer = 0;
    bool _activeSelf = true;
    bool _active = false;
    bool _template = false;
    bool _ending = false;
};

// Copies a template or a living object with everything below it. Awake and OnEnable run before this returns;
// the caller can set fields after that.
GameObject& Instantiate(const GameObject& original, Transform* parent = nullptr);
GameObject& Instantiate(const GameObject& original, Vector3 position, Quaternion rotation,
                        Transform* parent = nullptr);
template <std::derived_from<Component> T>
T& Instantiate(const T& original, Transform* parent = nullptr) {
    return *Instantiate(original.gameObject, parent).template Get<T>();
}

// All handles become null at once, and no hook, call or routine step reaches it any more. OnDisable and
// OnDestroy follow at the end of the frame, after LateUpdate.
void Destroy(GameObject& object);
void Destroy(Component& component);
void DestroyNow(GameObject& object);
inline void Destroy(GameObject* object) {
    if (object) Destroy(*object);
}
inline void Destroy(Component* component) {
    if (component) Destroy(*component);
}
