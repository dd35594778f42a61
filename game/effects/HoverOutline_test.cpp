#include "engine/effects/Decal.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/MeshRenderer.h"
#include "game/effects/HoverOutlineManager.h"
#include "game/effects/HoverOutlineTarget.h"

#include <doctest/doctest.h>

TEST_CASE("what a player aims at is outlined as long as it can be seen") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    GameObject &tool = GameObject::Create("tool"), &grip = GameObject::Create("grip", &tool.transform);
    tool.Add<MeshRenderer>();
    tool.Add<Decal>(); // a mark on it
    grip.Add<MeshRenderer>();
    HoverOutlineTarget::EnsureOn(tool);
    HoverOutlineTarget::EnsureOn(tool);
    CHECK(tool.GetAllInChildren<HoverOutlineTarget>().size() == 1);
    HoverOutlineTarget* target = tool.Get<HoverOutlineTarget>();

    std::vector<Renderer*> drawn;
    auto count = [&](int group) {
        HoverOutlineManager::CollectRenderers(group, drawn);
        return drawn.size();
    };
    HoverOutlineManager::Show(nullptr);
    CHECK(!HoverOutlineManager::HasAny());
    HoverOutlineManager::Show(target);
    CHECK(count(0) == 2);
    grip.SetActive(false);
    CHECK(count(0) == 1);
    HoverOutlineManager::Show(target, 1);
    CHECK(!HoverOutlineManager::HasAnyInGroup(0));
    CHECK(count(1) == 1);
    tool.SetActive(false);
    CHECK(!HoverOutlineManager::HasAny());
}
