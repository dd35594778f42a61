// The people who made the game: sections with a heading and names.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>
#include <vector>

class EndCredits : public Component {
    COMPONENT(EndCredits, Component);

public:
    struct Section {
        std::string headingKey, names; // texts' keys; the second can also be a name
        RECORD(Section);
    };
    Ref<GameObject> headingTemplate, namesTemplate;
    std::vector<Section> sections;

    void Build(); // call once

private:
    void AddLine(const GameObject& original, std::string text);
    bool _built = false;
};
