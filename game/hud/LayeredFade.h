// Shows the layers of a screen one after another, and hides them in reverse order. Both return how many seconds that
// takes.
#pragma once

#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"

#include <optional>

class LayeredFade : public Component {
    COMPONENT(LayeredFade, Component);

public:
    std::vector<std::vector<Ref<CanvasGroup>>> layers; // in the order they appear
    float layerDuration = 0.2f, layerStagger = 0.09f;
    float outDuration = 0.2f, outStagger = 0.09f;
    bool ignoreTimeScale = true;

    float FadeIn(float speedScale = 1) { return Run(true, speedScale); }
    float FadeOut(float speedScale = 1) { return Run(false, speedScale); }
    void Snap(bool visible);
    void SetPeak(const Ref<CanvasGroup>& group, float alpha); // its opacity when fully shown

protected:
    void Awake() override;

private:
    struct Group {
        Ref<CanvasGroup> group;
        size_t layer;
        bool interactable, blocksRaycasts; // when it is shown
        float peak = 1;
        Tween fade;

        void Use(bool shown) const;
    };

    float Run(bool show, float speedScale);

    std::vector<Group> _groups;
    std::optional<bool> _shown;
};
