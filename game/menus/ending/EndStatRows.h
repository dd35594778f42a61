// The rows of the end screen's statistics: one value for the whole crew, or one for each player.
#pragma once

#include "engine/ui/canvas/UiText.h"

#include <string>
#include <vector>

class EndTeamStatRow : public Component {
    COMPONENT(EndTeamStatRow, Component);

public:
    Ref<UiText> title, value;
    void Set(std::string titleText, std::string valueText);
};

class EndStatSlot : public Component {
    COMPONENT(EndStatSlot, Component);

public:
    Ref<UiText> playerName, value;
    void Set(std::string name, std::string valueText);
};

class EndPlayerStatRow : public Component {
    COMPONENT(EndPlayerStatRow, Component);

public:
    Ref<UiText> title;
    Ref<GameObject> lineTemplate, slotTemplate; // the first has the second in it
    void Set(std::string titleText, const std::vector<std::string>& names,
             const std::vector<std::string>& values);
};
