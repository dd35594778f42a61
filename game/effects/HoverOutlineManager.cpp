#include "game/effects/HoverOutlineManager.h"

#include "engine/base/OrderedMap.h"
#include "engine/effects/Outline.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Painter.h"
#include "engine/render/RenderPass.h"
#include "engine/render/Renderer.h"
#include "game/effects/HoverOutlineTarget.h"

#include <algorithm>

namespace {

struct OutlineGroup {
    std::string name = "Hover";
    Color color{1, 0.75f, 0.15f, 1};
    float thickness = 2; // pixels
    RECORD(OutlineGroup);
};
DESCRIBE_RECORD(OutlineGroup, name, color, thickness)

struct OutlineStyles {
    std::vector<OutlineGroup> groups{OutlineGroup()};
    RECORD(OutlineStyles);
};
DESCRIBE_RECORD(OutlineStyles, groups)

struct Outlined {
    Ref<HoverOutlineTarget> target;
    int group;
};
PeerLocal<std::vector<Outlined>> s_active;

// Draws the outlines into the cameras' pictures.
class HoverOutlineRendererFeature : public Component {
    COMPONENT(HoverOutlineRendererFeature, Component);

protected:
    void Awake() override {
        gameObject.Persist();
        _styles = Assets::Load<OutlineStyles>("Settings/HoverOutline");
        if (!_styles) _styles = std::make_shared<OutlineStyles>();
        RenderPasses::Add("HoverOutline", this,
                          [this](const Camera& camera, Painter& picture) { Draw(camera, picture); });
    }

private:
    void Draw(const Camera& camera, Painter& picture) {
        if (!HoverOutlineManager::HasAny()) return;
        for (size_t i = 0; i < _styles->groups.size(); ++i) {
            HoverOutlineManager::CollectRenderers(int(i), _renderers);
            const OutlineGroup& style = _styles->groups[i];
            if (!_renderers.empty()) DrawOutline(camera, picture, _renderers, style.color, style.thickness);
        }
    }

    std::shared_ptr<OutlineStyles> _styles;
    std::vector<Renderer*> _renderers;
};
COMPONENT_CLASS(HoverOutlineRendererFeature) {}

StartUp s_make(StartUp::HiddenObjects, "HoverOutline",
               [] { GameObject::Create("[HoverOutline]").Add<HoverOutlineRendererFeature>(); });
}

namespace HoverOutlineManager {

void Show(HoverOutlineTarget* target, int group) {
    if (!target) return;
    for (Outlined& each : *s_active)
        if (each.target == target) return void(each.group = group);
    s_active->push_back({target, group});
}

void Hide(HoverOutlineTarget* target) {
    std::erase_if(*s_active, [&](const Outlined& each) { return !each.target || each.target == target; });
}

bool HasAny() { return !s_active->empty(); }

bool HasAnyInGroup(int group) {
    return std::any_of(s_active->begin(), s_active->end(), [&](auto& each) { return each.group == group; });
}

void CollectRenderers(int group, std::vector<Renderer*>& output) {
    output.clear();
    for (const Outlined& each : *s_active) {
        if (each.group != group || !each.target) continue;
        for (const Ref<Renderer>& renderer : each.target->renderers)
            if (renderer && renderer->IsActive()) output.push_back(renderer.Get());
    }
}
}
