// What is drawn round while a player aims at the object. Whatever can be picked up or used puts one on itself:
//
//     HoverOutlineTarget::EnsureOn(gameObject);
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class Renderer;

class HoverOutlineTarget : public Component {
    COMPONENT(HoverOutlineTarget, Component);

public:
    std::vector<Ref<Renderer>> renderers; // empty: all on the object and below it

    static void EnsureOn(GameObject& root); // unless it or a child has one
    void RefreshRenderers();                // after the object has got another shape

protected:
    void Awake() override;
    void OnDisable() override;
};
