// What gets an outline while a player aims at the object. Anything that can be picked up or used adds one to itself:
//
//     HoverOutlineTarget::EnsureOn(gameObject);
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class Renderer;

class HoverOutlineTarget : public Component {
    COMPONENT(HoverOutlineTarget, Component);

public:
    std::vector<Ref<Renderer>> renderers; // empty: all on the object and its children

    static void EnsureOn(GameObject& root); // unless it or a child has one
    void RefreshRenderers();                // after the object's shape has changed

protected:
    void Awake() override;
    void OnDisable() override;
};
