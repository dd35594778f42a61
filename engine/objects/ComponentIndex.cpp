#include "engine/objects/ComponentIndex.h"

#include "engine/objects/World.h"

#include <algorithm>

namespace {

size_t DepthOf(const Transform* place) {
    size_t depth = 0;
    while ((place = place->Parent())) ++depth;
    return depth;
}

template <class List, class Value>
bool IsFirst(const List& list, const Value& a, const Value& b) {
    return *std::find_if(list.begin(), list.end(), [&](auto& each) { return each == a || each == b; }) == a;
}

// Anything added to destroyed objects ends with them.
bool IsInScene(const GameObject& object) {
    for (const Transform* place = &object.transform; place; place = place->Parent())
        if (!place->gameObject.IsAlive()) return false;
    return object.GetScene();
}

bool IsSceneBefore(const Scene* a, const Scene* b) {
    for (const auto& scene : World::Current().scenes)
        if (scene.get() == a || scene.get() == b) return scene.get() == a;
    return false;
}

// Depth-first: parents before children, otherwise in the order of their nearest common parent.
bool IsBefore(const Component* first, const Component* second) {
    if (&first->gameObject == &second->gameObject)
        return first != second && IsFirst(first->gameObject.Components(), first, second);
    const Transform *a = &first->transform, *b = &second->transform;
    size_t depthOfA = DepthOf(a), depthOfB = DepthOf(b);
    for (size_t i = depthOfB; i < depthOfA; ++i) a = a->Parent();
    for (size_t i = depthOfA; i < depthOfB; ++i) b = b->Parent();
    if (a == b) return depthOfA < depthOfB;
    while (a->Parent() != b->Parent()) a = a->Parent(), b = b->Parent();
    if (a->Parent()) return IsFirst(a->Parent()->Children(), a, b);
    const Scene *sceneOfA = a->gameObject.GetScene(), *sceneOfB = b->gameObject.GetScene();
    return sceneOfA == sceneOfB ? IsFirst(sceneOfA->Roots(), a, b) : IsSceneBefore(sceneOfA, sceneOfB);
}

// Walks through all scenes, but only towards some of the components.
void SortByWalk(ComponentIndex::Match match, std::vector<Component*>& found) {
    std::unordered_set<const Transform*> ways;
    for (const Component* component : found)
        for (auto* place = &component->transform; place && ways.insert(place).second;)
            place = place->Parent();
    found.clear();
    auto walk = [&](auto& self, const std::vector<Transform*>& places) -> void {
        for (const Transform* place : places) {
            if (!ways.contains(place)) continue;
            for (Component* component : place->gameObject.Components())
                if (match(*component)) found.push_back(component);
            self(self, place->Children());
        }
    };
    const World& world = World::Current();
    for (const auto& scene : world.scenes) walk(walk, scene->Roots());
    walk(walk, world.persistent.Roots());
}
}

void ComponentIndex::Add(Component& component) {
    Set& all = _ofClass[&component.GetClass()];
    if (all.empty()) _matching.clear();
    all.insert(&component);
}

void ComponentIndex::Remove(Component& component) {
    if (auto all = _ofClass.find(&component.GetClass()); all != _ofClass.end()) all->second.erase(&component);
}

bool ComponentIndex::Find(Match match, bool inactive, std::vector<Component*>& found, size_t most) {
    constexpr size_t Few = 32;
    auto [known, isNew] = _matching.try_emplace(match);
    if (isNew)
        for (auto& [type, all] : _ofClass)
            if (!all.empty() && match(**all.begin())) known->second.push_back(&all);
    for (const Set* all : known->second) {
        for (Component* component : *all) {
            const GameObject& object = component->gameObject;
            if (!IsInScene(object) || !(inactive || object.IsActive())) continue;
            if (found.size() == most) return false;
            found.push_back(component);
        }
    }
    if (found.size() <= Few)
        std::sort(found.begin(), found.end(), &IsBefore);
    else
        SortByWalk(match, found);
    return true;
}
