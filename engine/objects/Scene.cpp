/*
 * Loads scenes from files into the current peer's World. Load first reads all files into sleeping
 * objects that belong to no scene, and only then removes old scenes, places the objects, runs the
 * waking hooks, wakes them and raises the events. LoadSoon just stores a request, which a frame
 * hook later passes to Load. Events, request and failure text are kept per peer, but the hook
 * lists are shared by all peers.
 */
#include "engine/objects/Scene.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Clocks.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/TreeReader.h"
#include "engine/objects/World.h"

#include <optional>
#include <set>

namespace {

struct SceneState {
    Event<Scene&, Scenes::Mode> loaded;
    Event<Scene&> activeChanged;
    std::optional<std::pair<std::string, Scenes::Mode>> waiting;
    std::string failure;
};
PeerLocal<SceneState> s_state;

// The list is made on first use, so hooks can be registered during static initialisation, whatever
// the order of the source files.
std::vector<void (*)(Scene&)>& WakingHooks() {
    static std::vector<void (*)(Scene&)> hooks;
    return hooks;
}

using ReadHook = void (*)(std::string_view scene, const std::vector<GameObject*>& roots);
std::vector<ReadHook>& ReadHooks() {
    static std::vector<ReadHook> hooks;
    return hooks;
}

// Reads all objects in a scene's files, asleep and not in any scene.
class SceneReader {
public:
    explicit SceneReader(std::string_view name) {
        std::string path = "Scenes/" + std::string(name);
        if (Assets::FindFile(path, {".json"}).empty())
            throw JsonError("there is no scene '" + std::string(name) + "' in the content folder");
        // Until the constructor succeeds, nobody else owns the objects, so a broken file or a hook
        // that rejects the scene must delete them here.
        try {
            ReadFile(path);
            // References can point into any included file, so this has to wait until all have been
            // read.
            _reader.Finish();
            for (ReadHook hook : ReadHooks()) hook(name, objects);
        } catch (const JsonError&) {
            for (GameObject* object : objects) delete object;
            throw;
        }
    }

    std::vector<GameObject*> objects;

private:
    void ReadFile(const std::string& path) {
        // Noted before the file is read, so two files that include each other don't recurse
        // forever, and one included twice adds its objects once.
        if (!_read.insert(path).second) return;
        std::string file = Assets::FindFile(path, {".json"});
        Json json = Json::Load(file);
        Assets::InFile(file, [&] {
            json.CheckKeys("scene", {"objects", "include"});
            _reader.BeginFile(file);
            for (const Json& object : json["objects"].Elements())
                _reader.Read(object, nullptr, [&](GameObject& made) { objects.push_back(&made); });
            if (const Json* included = json.Find("include"))
                for (const Json& each : included->Elements()) Include(each);
        });
    }

    void Include(const Json& included) {
        const std::string& path = included.AsText();
        if (path.ends_with("/*")) {
            for (const std::string& each : Assets::List(path.substr(0, path.size() - 2))) ReadFile(each);
        } else {
            if (Assets::FindFile(path, {".json"}).empty())
                included.Fail(fmt::format("there is no file '{}'", path));
            ReadFile(path);
        }
    }

    TreeReader _reader{false};
    std::set<std::string> _read;
};

FrameHook s_loadWaiting(FrameStep::Answers, "Scenes", [] {
    if (!s_state->waiting) return;
    // A copy, since the reset destroys the stored name. Resetting before the load means that a
    // failed one isn't tried again every frame, and that a LoadSoon called during the load is
    // kept.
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
    // This can throw, so it comes before anything in the world is changed.
    std::vector<GameObject*> objects = SceneReader(name).objects;

    if (mode == Mode::Single) {
        while (!world.scenes.empty()) world.RemoveScene(*world.scenes.back());
        // SinceScene() restarts at 0; an additive load leaves it running.
        Clocks::Current().sceneStart = Clocks::Current().scaled;
    }
    Scene& scene = world.AddScene(std::string(name));
    bool becomesActive = !world.activeScene;
    // Set before the objects wake, so code that runs then already finds this scene through
    // Active().
    if (becomesActive) world.activeScene = &scene;

    for (GameObject* object : objects) world.PlaceInScene(*object, &scene);
    for (auto hook : WakingHooks()) hook(scene);
    world.UpdateActivity(objects);

    if (becomesActive) s_state->activeChanged.Raise(scene);
    s_state->loaded.Raise(scene, mode);
    return scene;
}

// There is room for one request: a second call before the next frame replaces the first.
void LoadSoon(std::string name, Mode mode) { s_state->waiting = {std::move(name), mode}; }

// A failed load also gives 1, because the request is cleared before loading starts.
float LoadProgress() { return s_state->waiting ? 0.0f : 1.0f; }

// A later success doesn't clear this text.
const std::string& LoadFailure() { return s_state->failure; }

// There always is one: objects that code creates before any scene is loaded go into an empty scene.
Scene& Active() {
    World& world = World::Current();
    // Without an active scene, the last one in the list is taken. This raises no ActiveChanged,
    // unlike SetActive.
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

void WhenRead(ReadHook function) { ReadHooks().push_back(function); }

void BeforeWaking(void (*function)(Scene&)) { WakingHooks().push_back(function); }
}
