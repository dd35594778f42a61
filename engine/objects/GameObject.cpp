#include "engine/objects/GameObject.h"

#include "engine/objects/Peer.h"
#include "engine/objects/World.h"

#include <algorithm>
#include <unordered_map>

GameObject::GameObject(std::string name) : name(std::move(name)), transform(*this) {}

GameObject::~GameObject() {
    // Children go with their parent, and components in reverse order.
    while (!transform._children.empty()) {
        Transform* child = transform._children.back();
        transform._children.pop_back();
        delete &child->gameObject;
    }
    while (!_components.empty()) {
        Component* component = _components.back();
        _components.pop_back();
        delete component;
    }
}

GameObject& GameObject::Create(std::string name, Transform* parent) {
    World& world = World::Current();
    GameObject& object = World::CreateAsleep(parent, false);
    object.name = std::move(name);
    world.PlaceInScene(object, parent ? parent->gameObject._scene : &Scenes::Active());
    world.UpdateActivity({&object});
    return object;
}

Scene* GameObject::GetScene() const { return _scene; }

void GameObject::SetLayer(int layer) {
    if (std::exchange(_layer, layer) != layer) transform.Changed();
}

void GameObject::SetActive(bool active) {
    if (_activeSelf == active) return;
    _activeSelf = active;
    if (!_template && IsAlive()) World::Current().UpdateActivity({this});
}

Component& GameObject::Add(const Class& type) {
    for (auto required : type.required) {
        const Class& wanted = required();
        bool present = std::any_of(_components.begin(), _components.end(),
                                   [&](Component* component) { return component->GetClass().Is(wanted); });
        if (!present) Add(wanted);
    }
    Component* component = type.create(*this);
    _components.push_back(component);
    if (_scene) World::Current().components.Add(*component);
    if (!_template && _active) {
        component->_awake = true;
        World::Call(*component, "Awake", &Component::Awake);
        World::Current().UpdateActivity(*component);
    }
    return *component;
}

void GameObject::Persist() {
    transform.SetParent(nullptr);
    if (!_ending) World::Current().PlaceInScene(*this, &World::Current().persistent);
}

// Search. All forms walk in the same way and stop when the visitor has seen enough.

namespace {

bool CountsAsActive(const GameObject& object) {
    return object.IsActive() || (object.IsTemplate() && object.IsActiveSelf());
}

template <class Visit> // true ends the walk
bool WalkDown(const GameObject& object, bool inactive, Visit&& visit) {
    for (Component* component : object.Components())
        if (visit(*component)) return true;
    for (Transform* child : object.transform.Children())
        if ((inactive || CountsAsActive(child->gameObject)) && WalkDown(child->gameObject, inactive, visit))
            return true;
    return false;
}

template <class Visit>
bool WalkScenes(bool inactive, Visit&& visit) {
    World& world = World::Current();
    auto walk = [&](const Scene& scene) {
        for (Transform* root : scene.Roots())
            if ((inactive || root->gameObject.IsActive()) && WalkDown(root->gameObject, inactive, visit))
                return true;
        return false;
    };
    for (const auto& scene : world.scenes)
        if (walk(*scene)) return true;
    return walk(world.persistent);
}
}

Component* GameObject::First(Where where, Match match) const {
    if (where == Children || where == ChildrenAndInactive) {
        Component* found = nullptr;
        WalkDown(*this, where == ChildrenAndInactive, [&](Component& component) {
            if (match(component)) found = &component;
            return found != nullptr;
        });
        return found;
    }
    for (const GameObject* object = this; object;) {
        if (object == this || CountsAsActive(*object) || where == ParentsAndInactive)
            for (Component* component : object->_components)
                if (match(*component)) return component;
        Transform* parent = where == Own ? nullptr : object->transform.Parent();
        object = parent ? &parent->gameObject : nullptr;
    }
    return nullptr;
}

std::vector<Component*> GameObject::All(Where where, Match match) const {
    std::vector<Component*> all;
    auto take = [&](Component& component) {
        if (match(component)) all.push_back(&component);
        return false;
    };
    if (where == Own)
        for (Component* component : _components) take(*component);
    else
        WalkDown(*this, where == ChildrenAndInactive, take);
    return all;
}

Component* GameObject::FirstInScenes(bool inactive, Match match) {
    constexpr size_t Few = 32; // if there are more, a walk soon meets the first
    std::vector<Component*> few;
    if (World::Current().components.Find(match, inactive, few, Few)) return few.empty() ? nullptr : few[0];
    Component* found = nullptr;
    WalkScenes(inactive, [&](Component& component) {
        if (match(component)) found = &component;
        return found != nullptr;
    });
    return found;
}

std::vector<Component*> GameObject::AllInScenes(bool inactive, Match match) {
    std::vector<Component*> all;
    World::Current().components.Find(match, inactive, all);
    return all;
}

namespace {
template <class Test>
GameObject* FindObject(Test&& test) {
    auto search = [&](auto& self, const std::vector<Transform*>& objects) -> GameObject* {
        for (Transform* each : objects) {
            if (!each->gameObject.IsActive()) continue;
            if (test(each->gameObject)) return &each->gameObject;
            if (GameObject* found = self(self, each->Children())) return found;
        }
        return nullptr;
    };
    World& world = World::Current();
    for (const auto& scene : world.scenes)
        if (GameObject* found = search(search, scene->Roots())) return found;
    return search(search, world.persistent.Roots());
}
}

std::vector<GameObject*> GameObject::FindAllByTag(std::string_view tag, bool inactive) {
    std::vector<GameObject*> all;
    auto search = [&](auto& self, const std::vector<Transform*>& objects) -> void {
        for (Transform* each : objects) {
            if (!inactive && !each->gameObject.IsActive()) continue;
            if (each->gameObject.tag == tag) all.push_back(&each->gameObject);
            self(self, each->Children());
        }
    };
    World& world = World::Current();
    for (const auto& scene : world.scenes) search(search, scene->Roots());
    search(search, world.persistent.Roots());
    return all;
}

GameObject* GameObject::FindByName(std::string_view name) {
    return FindObject([&](GameObject& object) { return object.name == name; });
}

GameObject* GameObject::FindById(std::string_view id) {
    return FindObject([&](GameObject& object) { return object.id == id; });
}

// Copies

class ObjectCopier {
public:
    explicit ObjectCopier(bool makesTemplate) : _template(makesTemplate) {}

    GameObject& Copy(const GameObject& original, Transform* parent) {
        GameObject& copy = CopyTree(original);
        Attach(copy, parent); // last, since the parent may be part of the original
        for (auto& [from, to] : _components) CopyFields(*from, *to);
        return copy;
    }

private:
    static void Attach(GameObject& object, Transform* parent) {
        object.transform._parent = parent;
        if (parent) parent->_children.push_back(&object.transform);
    }

    GameObject& CopyTree(const GameObject& from) {
        auto& to = *new GameObject(from.name);
        _copies[&from] = &to;
        to.tag = from.tag;
        to._template = _template;
        to._origin = from._template ? &from : from._origin;
        to._layer = from._layer;
        to._activeSelf = from._activeSelf;
        to.transform._localPosition = from.transform._localPosition;
        to.transform._localRotation = from.transform._localRotation;
        to.transform._localScale = from.transform._localScale;
        for (Component* component : from._components) {
            Component* copy = component->GetClass().create(to);
            copy->_enabled = component->_enabled;
            to._components.push_back(copy);
            _copies[component] = copy;
            _components.emplace_back(component, copy);
        }
        for (Transform* child : from.transform.Children()) Attach(CopyTree(child->gameObject), &to.transform);
        return to;
    }

    void CopyFields(const Component& from, Component& to) {
        for (const Type::Field& field : from.GetClass().Fields()) {
            const Type& type = field.type();
            void* value = reinterpret_cast<char*>(&to) + field.offset;
            type.Copy(value, reinterpret_cast<const char*>(&from) + field.offset);
            if (type.HoldsReferences())
                type.VisitReferences(value, [&](Object*& reference) {
                    auto copy = _copies.find(reference);
                    if (copy != _copies.end()) reference = copy->second;
                });
        }
    }

    bool _template;
    std::unordered_map<const Object*, Object*> _copies;
    std::vector<std::pair<const Component*, Component*>> _components;
};

GameObject& World::CopyAsleep(const GameObject& original, Transform* parent, bool makesTemplate) {
    return ObjectCopier(makesTemplate).Copy(original, parent);
}

GameObject& World::CreateAsleep(Transform* parent, bool makesTemplate) {
    auto& object = *new GameObject("");
    object._template = makesTemplate;
    object.transform._parent = parent;
    if (parent) parent->_children.push_back(&object.transform);
    return object;
}

GameObject& Instantiate(const GameObject& original, Transform* parent) {
    World& world = World::Current();
    GameObject& copy = World::CopyAsleep(original, parent, false);
    world.PlaceInScene(copy, parent ? parent->gameObject.GetScene() : &Scenes::Active());
    world.UpdateActivity({&copy});
    return copy;
}

GameObject& Instantiate(const GameObject& original, Vector3 position, Quaternion rotation,
                        Transform* parent) {
    World& world = World::Current();
    GameObject& copy = World::CopyAsleep(original, parent, false);
    world.PlaceInScene(copy, parent ? parent->gameObject.GetScene() : &Scenes::Active());
    copy.transform.SetPose(position, rotation);
    world.UpdateActivity({&copy});
    return copy;
}

void Destroy(GameObject& object) { World::Current().Destroy(object); }

void Destroy(Component& component) { World::Current().Destroy(component); }

void DestroyNow(GameObject& object) { World::Current().DestroyNow(object); }
