// The current peer's objects: which are awake, which hooks they wait for, and which are about to be removed.
// Only the engine's object code uses it.
#pragma once

#include "engine/objects/ComponentIndex.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"

#include <memory>
#include <vector>

class World {
public:
    static World& Current();

    std::vector<std::unique_ptr<Scene>> scenes;
    Scene* activeScene = nullptr;
    Scene persistent; // objects that outlive scenes
    ComponentIndex components;
    std::vector<Transform*> moved;
    uint32_t treeChanges = 0; // counts changes of parents and of siblings' order

    // Objects that aren't in a scene yet, so no hook runs; PlaceInScene and UpdateActivity wake them.
    static GameObject& CreateAsleep(Transform* parent, bool makesTemplate);
    static GameObject& CopyAsleep(const GameObject& original, Transform* parent, bool makesTemplate);

    Scene& AddScene(std::string name);
    void RemoveScene(Scene& scene);
    void PlaceInScene(GameObject& object, Scene* scene);

    // Runs the hooks that follow from a change of activity in these trees: Awake, then OnEnable; or
    // OnDisable.
    void UpdateActivity(const std::vector<GameObject*>& roots);
    void UpdateActivity(Component& component);
    static void Wake(Component& component); // once, even while its object is inactive
    static void Call(Component& component, const char* name, void (Component::*hook)());

    void RunFixedUpdates() { RunHooks(_fixedUpdates, "FixedUpdate", &Component::FixedUpdate); }
    void RunUpdates() { RunHooks(_updates, "Update", &Component::Update); }
    void RunLateUpdates() { RunHooks(_lateUpdates, "LateUpdate", &Component::LateUpdate); }
    void RunStarts(); // for all components that are active and haven't started

    void Destroy(GameObject& object);
    void Destroy(Component& component);
    void DestroyNow(GameObject& object);
    void RemoveDestroyed(); // OnDisable and OnDestroy; then their memory is freed
    void DestroyAll();

private:
    // Components that get one of the frame hooks, by order number and age.
    struct Entry {
        int order;
        int32_t age;
        Component* component; // null if it left while the list was running
        bool operator<(const Entry& other) const {
            return order != other.order ? order < other.order : age < other.age;
        }
    };
    struct HookList {
        std::vector<Entry> entries, added;
    };

    static std::vector<Component*> AllBelow(const GameObject& object);
    static Entry EntryOf(Component& component);
    void RunHooks(HookList& list, const char* name, void (Component::*hook)());
    void JoinLists(Component& component);
    void LeaveLists(Component& component);
    void SetComponentActive(Component& component, bool active);
    void DestroyRoots(Scene& scene);
    static bool Announce(Component& component); // false if that has already been done
    static void MarkEnding(GameObject& object);
    void EndLife(Component& component);
    void EndLife(GameObject& object);
    void Finish(const GameObject& object);
    void Finish(Component& component);
    bool DestroyLatecomers();

    HookList _fixedUpdates, _updates, _lateUpdates;
    std::vector<Component*> _toStart;

    // Destroyed and waiting for OnDisable and OnDestroy; then for their memory to be freed.
    std::vector<GameObject*> _dyingObjects;
    std::vector<Component*> _dyingComponents;
    std::vector<std::unique_ptr<Scene>> _removedScenes; // their objects can still ask for them
};
