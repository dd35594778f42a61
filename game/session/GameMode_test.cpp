/*
 * Loads the same small scene in both modes, each with a fresh peer, and counts the root objects
 * that are left.
 */
#include "game/session/GameMode.h"

#include "engine/net/testing/TestContent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <doctest/doctest.h>

TEST_CASE("a scene loses its story-only objects in Incremental mode, before anything in it wakes") {
    TestContent content{{"Scenes/Facility", R"({"objects": [
        {"id": "plot", "name": "plot"}, {"name": "egg"},
        {"components": {"ModeSetup": {"storyOnly": ["#plot", ""]}}}]})"}};
    for (GameModeKind mode : {GameModeKind::Story, GameModeKind::Incremental}) {
        Peer peer({.contentFolder = content.path});
        Peer::Scope scope(peer);
        CHECK(GameMode::IsStory());
        GameMode::Set(mode);
        Scenes::Load("Facility");
        // The scene has three roots. Only the plot is listed, and the empty entry removes nothing,
        // so Incremental leaves 3 - 1 = 2.
        CHECK(Scenes::Active().Roots().size() == (mode == GameModeKind::Story ? 3 : 2));
    }
}
