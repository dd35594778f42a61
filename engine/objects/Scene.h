// Scenes: trees of objects from content/Scenes. One is active, and others can be loaded alongside it.
//
//     {"objects": [ … ], "include": ["Rooms/Hall", "Lamps/*"]}
//
// An included file has the same form, and can be anywhere in the content folder; "/*" means all files below a
// folder. Together they form one scene: any object can refer to the ids of all others.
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

enum class Mode { Single, Additive }; // alone, or alongside what is loaded

// Unloads the others unless Additive, creates the scene's objects, and wakes them. If a file is broken or
// missing, it throws JsonError with name, line and reason, and leaves the current scene as it is.
Scene& Load(std::string_view name, Mode mode = Mode::Single);
// The same in the next frame, before game code runs.
void LoadSoon(std::string name, Mode mode = Mode::Single);
float LoadProgress();             // 0 while a load is waiting, otherwise 1
const std::string& LoadFailure(); // what was wrong with the last one that failed; empty: none has

Scene& Active();
void SetActive(Scene& scene);

Event<Scene&, Mode>& Loaded();
Event<Scene&>& ActiveChanged();

// For engine modules. The scene's objects have been read, and the current scene still exists: a JsonError
// rejects the new one.
void WhenRead(void (*function)(std::string_view scene, const std::vector<GameObject*>& roots));
// They are in their scene, and none are awake yet.
void BeforeWaking(void (*function)(Scene&));
}
