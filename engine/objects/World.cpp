/*
 * Runs the lives of objects and components: waking, enabling, starting, frame hooks and
 * destruction. UpdateActivity finds the components that a change affects, and SetComponentActive
 * moves them in or out of the hook lists that RunHooks goes through. Destroy ends an object's life
 * and detaches it, but its last hooks and the freeing of memory wait for RemoveDestroyed. Hooks
 * can create, switch or destroy anything, so flags are set before a hook is called, state is
 * checked again afterwards, and loops work on copies or by index.
 */
#include "engine/objects/World.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Routine.h"

#include <algorithm>

static PeerLocal<World> s_world;

World& World::Current() { return *s_world; }

void World::Call(Component& component, const char* name, void (Component::*hook)()) {
    Peer::Current().Run(name, &component, [&] { (component.*hook)(); });
}

// Scenes

Scene& World::AddScene(std::string name) {
    scenes.push_back(std::make_unique<Scene>());
    scenes.back()->name = std::move(name);
    return *scenes.back();
}

// The scene must be one of `scenes`, which `persistent` is not.
void World::RemoveScene(Scene& scene) {
    DestroyRoots(scene);
    scene._loaded = false;
    if (activeScene == &scene) activeScene = nullptr;
    auto place =
        std::find_if(scenes.begin(), scenes.end(), [&](auto& other) { return other.get() == &scene; });
    // Destroyed objects still point to their scene, so it is kept until RemoveDestroyed has
    // deleted them.
    _removedScenes.push_back(std::move(*place));
    scenes.erase(place);
}

// Only roots are in their scene's list; all objects know their scene.
void World::PlaceInScene(GameObject& object, Scene* scene) {
    // This has to happen while _scene is still the old one. Whether the object is a root is judged
    // by its present parent, here and at the end.
    if (object._scene && !object.transform.Parent()) std::erase(object._scene->_roots, &object.transform);
    auto place = [&](auto& self, GameObject& each) -> void {
        each._scene = scene;
        if (scene)
            for (Component* component : each._components) components.Add(*component);
        for (Transform* child : each.transform.Children()) self(self, child->gameObject);
    };
    place(place, object);
    if (scene && !object.transform.Parent()) scene->_roots.push_back(&object.transform);
}

// Hooks run by order number, then by age. Within a tree, components are in order of creation.
static void SortByOrder(std::vector<Component*>& components) {
    // The sort must be stable, or components with equal order numbers would lose their order of
    // creation.
    std::stable_sort(components.begin(), components.end(),
                     [](Component* a, Component* b) { return a->GetClass().order < b->GetClass().order; });
}

// Activity

void World::UpdateActivity(const std::vector<GameObject*>& roots) {
    // Find the components whose object has changed. Children that are inactive themselves stay as they are.
    std::vector<Component*> began, ended;
    auto visit = [&](auto& self, GameObject& object, bool parentActive) -> void {
        bool active = parentActive && object._activeSelf;
        // If this object's activity is unchanged, nothing below it can have changed either, so the
        // whole branch is skipped.
        if (object._active == active) return;
        object._active = active;
        auto& changed = active ? began : ended;
        changed.insert(changed.end(), object._components.begin(), object._components.end());
        for (Transform* child : object.transform.Children()) self(self, child->gameObject, active);
    };
    // All _active flags are set before the first hook runs, so hooks see the final state of every
    // tree.
    for (GameObject* root : roots) {
        if (!root->_scene) continue; // still being created
        Transform* parent = root->transform.Parent();
        visit(visit, *root, !parent || parent->gameObject._active);
    }

    // The hooks can change anything, so each component is checked again before its turn.
    SortByOrder(ended);
    for (Component* component : ended) {
        // A hook that ran earlier in this loop may have activated the object again.
        if (component->gameObject._active) continue;
        component->StopRoutines();
        UpdateActivity(*component);
    }
    // Waking and enabling are separate passes, so that an OnEnable finds the others of this batch
    // already awake. Components that a hook has destroyed meanwhile are still in memory and are
    // skipped by the checks for life.
    SortByOrder(began);
    for (Component* component : began)
        if (component->gameObject._active) Wake(*component);
    for (Component* component : began) UpdateActivity(*component);
}

void World::Wake(Component& component) {
    if (component._awake || !component.IsAlive()) return;
    // Set before the call, so that an Awake that changes activity doesn't lead to a second Awake.
    component._awake = true;
    Call(component, "Awake", &Component::Awake);
}

// A component is active only if it is alive, awake and enabled and its object is active. One that
// isn't awake yet is left to Wake.
void World::UpdateActivity(Component& component) {
    if (!component.IsAlive() || !component._awake) return;
    SetComponentActive(component, component._enabled && component.gameObject._active);
}

void World::SetComponentActive(Component& component, bool active) {
    if (component._active == active) return;
    component._active = active;
    if (active) {
        // A component that is disabled and enabled again before its Start is listed twice.
        // RunStarts skips the second entry because _started is set by then.
        if (!component._started) _toStart.push_back(&component);
        // Joining comes before OnEnable: if that hook disables the component, the nested call can
        // take it out again. The other way round, it would stay listed while inactive.
        JoinLists(component);
        Call(component, "OnEnable", &Component::OnEnable);
    } else {
        LeaveLists(component);
        Call(component, "OnDisable", &Component::OnDisable);
    }
}

// Frame hooks

World::Entry World::EntryOf(Component& component) {
    return {component.GetClass().order, component.InstanceId(), &component};
}

// Newcomers go to `added`, as RunHooks may be going through `entries` right now.
void World::JoinLists(Component& component) {
    int hooks = component.GetClass().hooks;
    if (hooks & Class::FixedUpdateHook) _fixedUpdates.added.push_back(EntryOf(component));
    if (hooks & Class::UpdateHook) _updates.added.push_back(EntryOf(component));
    if (hooks & Class::LateUpdateHook) _lateUpdates.added.push_back(EntryOf(component));
}

void World::LeaveLists(Component& component) {
    Entry entry = EntryOf(component);
    for (HookList* list : {&_fixedUpdates, &_updates, &_lateUpdates}) {
        // `entries` is sorted, so a binary search finds the component. Its slot is only cleared,
        // because erasing it would shift the others under a running RunHooks. `added` has no order
        // and isn't being run, so there it is erased.
        auto found = std::lower_bound(list->entries.begin(), list->entries.end(), entry);
        if (found != list->entries.end() && found->age == entry.age) found->component = nullptr;
        std::erase_if(list->added, [&](const Entry& added) { return added.component == &component; });
    }
}

void World::RunHooks(HookList& list, const char* name, void (Component::*hook)()) {
    // Starts come first, so that a component has had its Start before its first update.
    RunStarts();

    // New components are inserted, and those that left are removed. Any that come during the run wait for the
    // next.
    std::erase_if(list.entries, [](const Entry& entry) { return !entry.component; });
    if (!list.added.empty()) {
        std::sort(list.added.begin(), list.added.end());
        // Both parts are sorted, so merging is enough: orders 0 and 5 with a new 3 give 0, 3, 5.
        // Cleared slots went first, so a component that left and came back isn't in the list
        // twice.
        size_t middle = list.entries.size();
        list.entries.insert(list.entries.end(), list.added.begin(), list.added.end());
        std::inplace_merge(list.entries.begin(), list.entries.begin() + ptrdiff_t(middle),
                           list.entries.end());
        list.added.clear();
    }

    Peer& peer = Peer::Current();
    // Each slot is read only at its turn, since an earlier hook may have cleared it.
    for (size_t i = 0; i < list.entries.size(); ++i)
        if (Component* component = list.entries[i].component)
            peer.Run(name, component, [&] { (component->*hook)(); });
}

void World::RunStarts() {
    // A Start can enable further components. They land in the emptied _toStart and get their own
    // Start in the next round, still before any update.
    while (!_toStart.empty()) {
        std::vector<Component*> starting;
        starting.swap(_toStart);
        std::sort(starting.begin(), starting.end(),
                  [](Component* a, Component* b) { return EntryOf(*a) < EntryOf(*b); });
        for (Component* component : starting) {
            if (component->_started || !component->_active) continue; // it is listed again when it is active
            component->_started = true;
            Call(*component, "Start", &Component::Start);
        }
    }
}

// Destruction

void World::Destroy(GameObject& object) {
    if (object._ending) return;
    // Each round marks and announces what the hooks of the last one added. If A's hook adds B, the
    // second round announces B and the third finds nothing new.
    for (bool more = true; more;) { // hooks can add some
        MarkEnding(object);
        more = false;
        for (Component* component : AllBelow(object)) more |= Announce(*component);
    }
    if (!object.IsAlive()) return; // a hook has destroyed a parent

    // The object leaves the tree at once, and only keeps its parent to know its own pose.
    if (Transform* parent = object.transform._parent)
        std::erase(parent->_children, &object.transform);
    else if (object._scene)
        std::erase(object._scene->_roots, &object.transform);
    // From here on the object is dead, but its memory stays until RemoveDestroyed.
    EndLife(object);
    _dyingObjects.push_back(&object);
}

void World::Destroy(Component& component) {
    if (!Announce(component) || !component.IsAlive()) return; // a hook can have destroyed the object
    EndLife(component);
    std::erase(component.gameObject._components, &component);
    // The object no longer knows this component, so it needs a list of its own. Components that
    // end with their object are finished through that object instead.
    _dyingComponents.push_back(&component);
}

// Hooks can create more. Objects that are already being destroyed end anyway.
void World::DestroyRoots(Scene& scene) {
    auto isEnding = [](Transform* root) { return root->gameObject._ending; };
    while (true) {
        // The search starts afresh each time because hooks change the list. Roots that are ending
        // must be skipped: Destroy returns at once for them, and the loop would never end.
        auto last = std::find_if_not(scene._roots.rbegin(), scene._roots.rend(), isEnding);
        if (last == scene._roots.rend()) return;
        Destroy((*last)->gameObject);
    }
}

bool World::Announce(Component& component) {
    if (std::exchange(component._ending, true)) return false;
    Call(component, "OnDestroying", &Component::OnDestroying);
    return true;
}

// The whole tree is marked before its hooks run, so a hook that destroys an object in it has no
// effect.
void World::MarkEnding(GameObject& object) {
    object._ending = true;
    for (Transform* child : object.transform.Children()) MarkEnding(child->gameObject);
}

std::vector<Component*> World::AllBelow(const GameObject& object) {
    return object.All(GameObject::ChildrenAndInactive, [](const Component&) { return true; });
}

void World::EndLife(GameObject& object) {
    object._ending = true;
    object.Object::EndLife();
    for (Component* component : object._components) EndLife(*component);
    for (Transform* child : object.transform.Children()) EndLife(child->gameObject);
}

void World::EndLife(Component& component) {
    component.StopRoutines();
    components.Remove(component);
    LeaveLists(component);
    // _active and _awake are left alone, since Finish decides by them which last hooks are due.
    component._started = component._ending = true; // Start is no longer called
    component.Object::EndLife();
}

void World::Finish(Component& component) {
    if (component.IsAlive()) return; // a latecomer
    // OnDisable only follows an OnEnable, and OnDestroy an Awake. The flags are cleared, so
    // finishing a component again does nothing.
    if (component._active) {
        component._active = false;
        Call(component, "OnDisable", &Component::OnDisable);
    }
    if (component._awake) {
        component._awake = false;
        Call(component, "OnDestroy", &Component::OnDestroy);
    }
}

void World::Finish(const GameObject& object) {
    std::vector<Component*> components = AllBelow(object);
    SortByOrder(components);
    for (Component* component : components) Finish(*component);
}

// Only the last hooks run now. The object stays in the list, and RemoveDestroyed finishes it a
// second time without effect before deleting it.
void World::DestroyNow(GameObject& object) {
    Destroy(object);
    Finish(object);
}

// Code that is still running in a destroyed object can add to it. Such additions end with it.
bool World::DestroyLatecomers() {
    std::vector<Component*> components;
    std::vector<GameObject*> objects;
    // Latecomers are collected first, as Destroy changes the lists searched here. The search stops
    // at a living child because Destroy takes everything below it.
    auto search = [&](auto& self, const GameObject& dead) -> void {
        for (Component* component : dead._components)
            if (component->IsAlive()) components.push_back(component);
        for (Transform* child : dead.transform.Children())
            if (child->gameObject.IsAlive())
                objects.push_back(&child->gameObject);
            else
                self(self, child->gameObject);
    };
    for (GameObject* object : _dyingObjects) search(search, *object);
    for (Component* component : components) Destroy(*component);
    for (GameObject* object : objects) Destroy(*object);
    return !components.empty() || !objects.empty();
}

void World::RemoveDestroyed() {
    if (_dyingObjects.empty() && _dyingComponents.empty()) return;
    // The hooks can destroy more, which then joins the lists.
    size_t object = 0, component = 0;
    // Hooks and latecomers append to both lists, so these are indices and not iterators. They keep
    // their values between rounds, so each entry is taken once.
    do {
        while (object < _dyingObjects.size() || component < _dyingComponents.size())
            if (object < _dyingObjects.size())
                Finish(*_dyingObjects[object++]);
            else
                Finish(*_dyingComponents[component++]);
    } while (DestroyLatecomers());

    // Pointers to dead components must leave this list before their memory is freed.
    std::erase_if(_toStart, [](Component* component) { return !component->IsAlive(); });
    std::vector<GameObject*> objects;
    std::vector<Component*> components;
    objects.swap(_dyingObjects);
    components.swap(_dyingComponents);
    // Components go before objects, so that the object a component belongs to still exists when it
    // is deleted. Scenes go last, as objects point to them.
    for (Component* component : components) delete component;
    for (GameObject* object : objects) delete object;
    _removedScenes.clear();
}

void World::DestroyAll() {
    // The last hooks can create new objects. Those that do so for ever aren't waited for.
    for (int round = 0; round < 100; ++round) {
        // The list is made anew in each round, because hooks can also add scenes.
        std::vector<Scene*> all{&persistent};
        for (auto& scene : scenes) all.push_back(scene.get());
        for (Scene* scene : all) DestroyRoots(*scene);
        // A round that destroyed nothing means that all scenes are empty.
        if (_dyingObjects.empty() && _dyingComponents.empty()) return;
        RemoveDestroyed();
    }
}
