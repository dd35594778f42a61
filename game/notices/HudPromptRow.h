// A line that says what a key does now: "[E]  Pick up".
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <span>
#include <string>
#include <vector>

class UiText;

class HudPromptRow : public Component {
    COMPONENT(HudPromptRow, Component);

public:
    Ref<UiText> text;
    void Set(const std::string& value);

    // Shows these lines one below the other, in rows that are created once and reused.
    static void ShowAll(std::vector<Ref<HudPromptRow>>& rows, std::span<const std::string> lines,
                        const GameObject* original, GameObject* content);
};
