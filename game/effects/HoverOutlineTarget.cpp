#include "game/effects/HoverOutlineTarget.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/effects/HoverOutlineManager.h"

COMPONENT_CLASS(HoverOutlineTarget) { FIELDS(renderers); }

// Marks, mist and screens aren't part of it.
static bool HasShape(const Renderer& renderer) {
    return renderer.GetClass().Is(MeshRenderer::StaticClass()) ||
           renderer.GetClass().Is(SkinnedMeshRenderer::StaticClass());
}

void HoverOutlineTarget::EnsureOn(GameObject& root) {
    if (!root.GetInChildren<HoverOutlineTarget>(true)) root.Add<HoverOutlineTarget>();
}

void HoverOutlineTarget::RefreshRenderers() {
    renderers.clear();
    for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>(true))
        if (HasShape(*renderer)) renderers.push_back(renderer);
}

void HoverOutlineTarget::Awake() {
    if (renderers.empty()) RefreshRenderers();
}

void HoverOutlineTarget::OnDisable() { HoverOutlineManager::Hide(this); }
