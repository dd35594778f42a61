/*
 * Holds each peer's mode and, in Incremental, destroys the listed objects while the scene wakes,
 * so the mode has to be set before the scene loads.
 */
#include "game/session/GameMode.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

static PeerLocal<GameModeKind> s_current;

namespace GameMode {
GameModeKind Current() { return *s_current; }
void Set(GameModeKind mode) { *s_current = mode; }
}

COMPONENT_CLASS(ModeSetup) {
    FIELDS(storyOnly);
    type.order = -1000; // before the scene's other components wake
}

void ModeSetup::Awake() {
    if (GameMode::IsStory()) return;
    for (size_t i = 0; i < storyOnly.size(); ++i) {
        if (storyOnly[i])
            DestroyNow(*storyOnly[i]);
        else
            LogError("[ModeSetup] story-only entry {} is empty", i);
    }
    // Empty entries are counted too: one object and one empty entry give 2.
    LogInfo("[ModeSetup] incremental: removed {} story-only objects", storyOnly.size());
}
