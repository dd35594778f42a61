// Scenes: trees of objects from content/Scenes, of which one is active and others may be loaded beside it.
//
//     {"objects": [ … ], "include": ["Rooms/Hall", "Lamps/*"]}
//
// An included file has the same form, and stands anywhere in the content folder; "/*" means all files below a
// folder. Together they are one scene: any object may name the ids of all others.
#pragma once

#include "engine/objects/Event.h"

#include <string>
#include <string_view>
#include <vector>

class GameObject;
class Transform;

class Scene {
public:
    std::string name;
    bool IsLoaded() const { return _loaded; }
    const std::vector<Transform*>& Roots() const { return _roots; }

private:
    friend class World;
    friend class Transform;
    std::vector<Transform*> _roots;
    bool _loaded = true;
};

namespace Scenes {

enum class Mode { Single, Additive }; // alone, or beside what is loaded

// Unloads the others unless Additive, makes the scene's objects, and wakes them. A broken or missing file
// throws JsonError with its name, line and reason, and leaves the present scene as it is.
Scene& Load(std::string_view name, Mode mode = Mode::Single);
// The same in the next frame, before game code runs.
void LoadSoon(std::string name, Mode mode = Mode::Single);
float LoadProgress();             // 0 while a load waits, else 1
const std::string& LoadFailure(); // what was wrong with the last one that failed; empty: none did

Scene& Active();
void SetActive(Scene& scene);

Event<Scene&, Mode>& Loaded();
Event<Scene&>& ActiveChanged();

// For engine modules. The scene's objects have been read and the present scene still stands: a JsonError
// refuses the new one.
void WhenRead(void (*function)(std::string_view scene, const std::vector<GameObject*>& roots));
// They are in their scene, and none is awake yet.
void BeforeWaking(void (*function)(Scene&));
}
