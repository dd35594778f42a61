// The two games: Story, and Incremental, which lacks the objects that only the story needs. Each peer has its own copy
// of the session's mode; a joiner takes the host's before anything of the world arrives.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

enum class GameModeKind : int32_t { Story, Incremental };

namespace GameMode {
GameModeKind Current(); // Story until somebody sets another
void Set(GameModeKind mode);
inline bool IsStory() { return Current() == GameModeKind::Story; }
inline bool IsIncremental() { return Current() == GameModeKind::Incremental; }
}

// Removes a scene's story-only objects when the scene starts in Incremental mode.
class ModeSetup : public Component {
    COMPONENT(ModeSetup, Component);

    std::vector<Ref<GameObject>> storyOnly;

protected:
    void Awake() override;
};
