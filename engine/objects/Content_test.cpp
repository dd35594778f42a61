// Templates, scenes and records from files in a folder that the test writes.
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/LogNotices.h"
#include "engine/objects/Scene.h"
#include "engine/objects/SceneEvent.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <thread>
#include <unistd.h>

namespace {

struct Paint {
    std::string name;
    Color color;
    RECORD(Paint);
};
DESCRIBE_RECORD(Paint, name, color)

class Barrel : public Component {
    COMPONENT(Barrel, Component);

public:
    float volume = 1;
    std::shared_ptr<Paint> paint;
    Ref<GameObject> lid;
    Ref<Barrel> next;
    bool wokeUp = false;

protected:
    void Awake() override { wokeUp = true; }
};
COMPONENT_CLASS(Barrel) { FIELDS(volume, paint, lid, next); }

struct Folder {
    std::string path = std::filesystem::temp_directory_path() / fmt::format("eggshift-content-{}", getpid());
    ~Folder() { std::filesystem::remove_all(path); }
    void Write(const std::string& name, const std::string& text) {
        std::filesystem::path file = path + "/" + name + ".json";
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file) << text;
    }
};
}

TEST_CASE("a scene is built from its file, with copies of templates that it changes") {
    Folder folder;
    folder.Write("Paints/Red", R"({"color": [1, 0, 0]})");
    folder.Write("Prefabs/Barrel", R"({
        "components": {"Barrel": {"volume": 50, "paint": "Paints/Red", "lid": "#lid"}},
        "children": [{"id": "lid", "position": [0, 1, 0]}]
    })");
    folder.Write("Scenes/Cellar", R"({"objects": [
        {"id": "first", "template": "Prefabs/Barrel", "position": [1, 0, 0], // comments are fine
         "components": {"Barrel": {"volume": 60, "next": "#second"}},
         "children": [{"name": "lid", "scale": 2}]},
        {"id": "second", "template": "Prefabs/Barrel", "rotation": [0, 90, 0]}
    ]})");
    Peer peer{{.contentFolder = folder.path}};
    Peer::Scope scope(peer);

    const GameObject* original = Assets::LoadTemplate("Prefabs/Barrel");
    REQUIRE(original);
    CHECK(original->Get<Barrel>()->volume == 50); // readable without creating an object
    CHECK(!original->Get<Barrel>()->wokeUp);
    CHECK(Assets::LoadTemplate("Prefabs/Missing") == nullptr);

    Scenes::Load("Cellar");
    auto barrels = GameObject::FindAll<Barrel>();
    REQUIRE(barrels.size() == 2);
    Barrel& first = *barrels[0];
    CHECK(first.wokeUp);
    CHECK(first.volume == 60);
    CHECK(first.next == barrels[1]);
    CHECK(first.paint == barrels[1]->paint); // the same asset
    CHECK(first.paint->name == "Red");
    CHECK(first.lid->transform.Parent() == &first.transform);
    CHECK(first.lid->transform.WorldScale() == Vector3(2, 2, 2));
    CHECK(barrels[1]->lid->transform.WorldScale().x == doctest::Approx(1));
}

TEST_CASE("a scene includes other files, and says which of them is wrong") {
    Folder folder;
    folder.Write("Prefabs/Rack", R"({"children": [{"name": "Barrel", "components": {"Barrel": {}}}]})");
    folder.Write("Scenes/House",
                 R"({"objects": [{"id": "first", "components": {"Barrel": {"next": "#last"}}}],
                                     "include": ["Rooms/*", "Rooms/Attic", "Shed"]})");
    folder.Write("Rooms/Attic",
                 R"({"objects": [{"id": "last", "components": {"Barrel": {"next": "#first"}}}]})");
    folder.Write("Rooms/Cellar", R"({"objects": [{"id": "rack", "template": "Prefabs/Rack", "children": [
        {"name": "Barrel", "components": {"Barrel": {"volume": 2}}},
        {"name": "Barrel", "components": {"Barrel": {"volume": 3}}}]}]})");
    folder.Write("Shed", R"({"objects": []})");
    Peer peer{{.contentFolder = folder.path}};
    Peer::Scope scope(peer);

    Scenes::Load("House");
    auto barrels = GameObject::FindAll<Barrel>();
    REQUIRE(barrels.size() == 4);
    CHECK(barrels[0]->next == barrels[1]);
    CHECK(barrels[1]->next == barrels[0]);
    CHECK(barrels[2]->volume == 2); // the template's own, and another of the same name
    CHECK(barrels[3]->volume == 3);

    folder.Write("Shed", "{\"objects\": [\n{\"id\": \"first\"}]}");
    CHECK_THROWS_WITH(Scenes::Load("House"),
                      (folder.path + "/Shed.json:2: the id 'first' is used twice").c_str());
    folder.Write("Shed", "{\"objects\": [\n{\"components\": {\"Barrel\": {\"next\": \"#gone\"}}}]}");
    CHECK_THROWS_WITH(Scenes::Load("House"),
                      (folder.path + "/Shed.json:2: no object here has the id 'gone'").c_str());
}

TEST_CASE("a broken content file is reported with its name, line and reason, and the current scene stays") {
    Folder folder;
    struct {
        const char *text, *error;
    } cases[] = {
        {"{\"objects\": [\n{\"positon\": [0, 0, 0]}]}", "2: an object has no 'positon'"},
        {"{\"objects\": [{\"components\":\n {\"Barel\": {}}}]}", "2: there is no component 'Barel'"},
        {"{\"objects\": [{\"components\": {\n\"Barrel\": {\n\"size\": 1}}}]}",
         "3: Barrel has no field 'size'"},
        {"{\"objects\": [{\"components\": {\"Barrel\": {\"next\": \"#gone\"}}}]}",
         "1: no object here has the id 'gone'"},
        {"{\"objects\": [{\"components\": {\"Barrel\": {\"paint\": \"Paints/Blue\"}}}]}",
         "1: there is no asset 'Paints/Blue'"},
        {"{\"objects\": [{\"template\": \"Prefabs/None\"}]}", "1: there is no template 'Prefabs/None'"},
        {"{\"objects\": [],\n\"includes\": []}", "2: a scene has no 'includes'"},
        {"{\"objects\": [{\"components\": {\"Barrel\": {\"paint\": {\"color\": {\"r\": 1,\n\"G\": 1}}}}}]}",
         "2: Color has no field 'G'"},
        {"{\"objects\": [{]}", "1: syntax error"},
    };
    Peer peer{{.contentFolder = folder.path}};
    Peer::Scope scope(peer);
    GameObject& present = GameObject::Create("present");
    for (auto& [text, error] : cases) {
        folder.Write("Scenes/Bad", text);
        try {
            Scenes::Load("Bad");
            FAIL("loaded: ", text);
        } catch (const JsonError& thrown) {
            CHECK(std::string(thrown.what()).starts_with(folder.path + "/Scenes/Bad.json:" + error));
        }
    }
    folder.Write("Prefabs/Bad", R"({"components": {"Barrel": {"size": 1}}})");
    folder.Write("Paints/Bad", R"({"colour": [1, 0, 0]})");
    for (int i = 0; i < 2; ++i) { // again later
        CHECK_THROWS_AS(Assets::LoadTemplate("Prefabs/Bad"), JsonError);
        CHECK_THROWS_AS(Assets::Load<Paint>("Paints/Bad"), JsonError);
    }
    CHECK(present.IsAlive());
    CHECK(GameObject::FindAll<Barrel>(true).empty());
}

namespace {
class Bell : public Component {
    COMPONENT(Bell, Component);

public:
    int rings = 0;
    void Ring() { ++rings; }
};
COMPONENT_CLASS(Bell) { OPERATION(Ring); }

class Button : public Component {
    COMPONENT(Button, Component);

public:
    SceneEvent onPressed;
};
COMPONENT_CLASS(Button) { FIELDS(onPressed); }
}

TEST_CASE("content binds an event to a component's operations, and skips names it doesn't have") {
    Folder folder;
    folder.Write("Scenes/Door", R"({"objects": [
        {"components": {"Button": {"onPressed": [{"target": "#bell", "operation": "Ring"},
                                                 {"target": "#bell", "operation": "Explode"}]}}},
        {"id": "bell", "components": {"Bell": {}}}]})");
    Peer peer{{.contentFolder = folder.path}};
    Peer::Scope scope(peer);
    Scenes::Load("Door");
    GameObject::Find<Button>()->onPressed.Raise();
    CHECK(GameObject::Find<Bell>()->rings == 1);
}

namespace {
class Leaver : public Component {
    COMPONENT(Leaver, Component);

public:
    static std::string log;
    const char* opens = nullptr; // a scene to open when it is about to be destroyed

protected:
    void OnDestroying() override {
        if (opens) Scenes::Load(opens);
    }
    void OnDestroy() override { log += gameObject.GetScene()->IsLoaded() ? "destroyed " : "unloaded "; }
};
std::string Leaver::log;
COMPONENT_CLASS(Leaver) { FIELDS(); } // it can be empty
}

TEST_CASE("a scene's objects go with it, except for those that outlive it") {
    Folder folder;
    for (const char* name : {"One", "Two"})
        folder.Write(std::string("Scenes/") + name,
                     R"({"objects": [{"components": {"Leaver": {}}}, {"components": {"Leaver": {}}}]})");
    Peer peer{{.contentFolder = folder.path}};
    Peer::Scope scope(peer);
    Leaver::log.clear();
    Scenes::ActiveChanged().AddStatic(&peer,
                                      [](Scene& scene) { Leaver::log += "active " + scene.name + " "; });
    Scenes::Loaded().AddStatic(
        &peer, [](Scene& scene, Scenes::Mode) { Leaver::log += "loaded " + scene.name + " "; });

    Scenes::Load("One");
    auto leavers = GameObject::FindAll<Leaver>();
    Destroy(leavers[0]->gameObject);
    peer.Frame(0.02);
    leavers[1]->gameObject.Persist();
    Scenes::Load("Two", Scenes::Mode::Additive);
    CHECK(Leaver::log == "active One loaded One destroyed loaded Two ");
    Leaver::log.clear();

    Scenes::Load("One"); // alone
    peer.Frame(0.02);
    CHECK(Leaver::log == "active One loaded One unloaded unloaded ");
    CHECK(leavers[1]->IsAlive());
    CHECK(GameObject::FindAll<Leaver>().size() == 3);

    GameObject::Find<Leaver>()->opens = "Two";
    Destroy(GameObject::Find<Leaver>());
    CHECK(Scenes::Active().name == "Two");
    CHECK(GameObject::FindAll<Leaver>().size() == 3);
}

TEST_CASE("log lines reach their listeners in the next frame, including those from workers") {
    Peer peer{{}}, other{{}};
    Peer::Scope scope(peer);
    std::string heard;
    LogNotices().AddStatic(
        &heard, [&](const LogNotice& notice) { heard += notice.message + "|" + notice.trace + " "; });
    LogListener quiet([](LogLevel, std::string_view) {});
    LogInfo("first");
    std::thread([] {
        LogListener quiet([](LogLevel, std::string_view) {});
        LogError("worker");
    }).join();
    peer.Run("Open", nullptr, [] { throw std::runtime_error("stuck"); });
    {
        Peer::Scope elsewhere(other);
        LogInfo("of another peer");
    }
    CHECK(heard == "");
    peer.Frame(0.02);
    CHECK(heard == "first| worker| [game] Open failed: stuck|Open ");
}
