#include "game/hud/LayeredFade.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(LayeredFade) {
    FIELDS(layers, layerDuration, layerStagger, outDuration, outStagger, ignoreTimeScale);
}

void LayeredFade::Awake() {
    for (size_t i = 0; i < layers.size(); ++i)
        for (const Ref<CanvasGroup>& group : layers[i])
            _groups.push_back({group, i, group->interactable, group->blocksRaycasts});
}

void LayeredFade::Group::Use(bool shown) const {
    group->interactable = shown && interactable;
    group->blocksRaycasts = shown && blocksRaycasts;
}

void LayeredFade::SetPeak(const Ref<CanvasGroup>& group, float alpha) {
    for (Group& each : _groups)
        if (each.group == group) each.peak = Clamp01(alpha);
}

void LayeredFade::Snap(bool visible) {
    _shown = visible;
    for (Group& each : _groups) {
        each.fade.Cancel();
        each.group->alpha = visible ? each.peak : 0;
        each.Use(visible);
    }
}

float LayeredFade::Run(bool show, float speedScale) {
    if (layers.empty()) return 0;
    float slowness = 1 / Max(speedScale, 0.01f);
    float duration = slowness * Max(show ? layerDuration : outDuration, 0.01f);
    float stagger = slowness * Max(show ? layerStagger : outStagger, 0);
    size_t last = layers.size() - 1;
    float whole = duration + stagger * float(last);
    if (_shown == show) return whole;
    if (!_shown) Snap(!show);
    _shown = show;
    for (Group& each : _groups) {
        each.fade.Cancel();
        each.Use(show);
        each.fade = StartTween(gameObject, each.group->alpha, show ? each.peak : 0, duration,
                               [group = each.group](float alpha) { group->alpha = alpha; },
                               {.ease = show ? Ease::OutQuad : Ease::InQuad,
                                .delay = stagger * float(show ? each.layer : last - each.layer),
                                .realTime = ignoreTimeScale});
    }
    return whole;
}
