#include "engine/objects/Scene.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Clocks.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/TreeReader.h"
#include "engine/objects/World.h"

#include <optional>

namespace {

struct SceneState {
    Event<Scene&, Scenes::Mode> loaded;
    Event<Scene&> activeChanged;
    std::optional<std::pair<std::string, Scenes::Mode>> waiting;
    std::string failure;
};
PeerLocal<SceneState> s_state;

std::vector<void (*)(Scene&)>& WakingHooks() {
    static std::vector<void (*)(Scene&)> hooks;
    return hooks;
}

// All objects of the file, asleep and in no scene.
std::vector<GameObject*> ReadObjects(std::string_view name) {
    std::string file = Assets::FindFile("Scenes/" + std::string(name), {".json"});
    if (file.empty()) throw JsonError("there is no scene '" + std::string(name) + "' in the content folder");
    Json json = Json::Load(file);
    TreeReader reader(false);
    std::vector<GameObject*> objects;
    try {
        for (const Json& object : json["objects"].Elements())
            reader.Read(object, nullptr, [&](GameObject& made) { objects.push_back(&made); });
        reader.Finish();
    } catch (const JsonError& error) {
        for (GameObject* object : objects) delete object;
        std::string reason = error.what();
        throw JsonError(reason.starts_with("line ") ? file + ":" + reason.substr(5) : reason);
    }
    return objects;
}

FrameHook s_loadWaiting(FrameStep::Answers, "Scenes", [] {
    if (!s_state->waiting) return;
    auto [name, mode] = *s_state->waiting;
    s_state->waiting.reset();
    try {
        Scenes::Load(name, mode);
    } catch (const JsonError& error) {
        s_state->failure = error.what();
        LogError("[Scenes] {}", error.what());
    }
});
}

namespace Scenes {

Scene& Load(std::string_view name, Mode mode) {
    World& world = World::Current();
    std::vector<GameObject*> objects = ReadObjects(name);

    if (mode == Mode::Single) {
        while (!world.scenes.empty()) world.RemoveScene(*world.scenes.back());
        Clocks::Current().sceneStart = Clocks::Current().scaled;
    }
    Scene& scene = world.AddScene(std::string(name));
    bool becomesActive = !world.activeScene;
    if (becomesActive) world.activeScene = &scene;

    for (GameObject* object : objects) world.PlaceInScene(*object, &scene);
    for (auto hook : WakingHooks()) hook(scene);
    world.UpdateActivity(objects);

    if (becomesActive) s_state->activeChanged.Raise(scene);
    s_state->loaded.Raise(scene, mode);
    return scene;
}

void LoadSoon(std::string name, Mode mode) { s_state->waiting = {std::move(name), mode}; }

float LoadProgress() { return s_state->waiting ? 0.0f : 1.0f; }

const std::string& LoadFailure() { return s_state->failure; }

void Unload(Scene& scene) { World::Current().RemoveScene(scene); }

// There is always one: objects that code makes before any scene is loaded stand in an empty scene.
Scene& Active() {
    World& world = World::Current();
    if (!world.activeScene)
        world.activeScene = world.scenes.empty() ? &world.AddScene("Empty") : world.scenes.back().get();
    return *world.activeScene;
}

void SetActive(Scene& scene) {
    if (World::Current().activeScene == &scene) return;
    World::Current().activeScene = &scene;
    s_state->activeChanged.Raise(scene);
}

Event<Scene&, Mode>& Loaded() { return s_state->loaded; }

Event<Scene&>& ActiveChanged() { return s_state->activeChanged; }

void BeforeWaking(void (*function)(Scene&)) { WakingHooks().push_back(function); }
}
