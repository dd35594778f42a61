// Shows a key's text on its object, in the player's language, and keeps it current.
#pragma once

#include "engine/data/Format.h"
#include "engine/objects/Component.h"

#include <string>
#include <vector>

class LocalizedText : public Component {
    COMPONENT(LocalizedText, Component);

public:
    const std::string& Id() const { return id; }
    void SetKey(std::string key, std::vector<FormatArgument> arguments = {});
    void SetArgs(std::vector<FormatArgument> arguments);
    void UpdateText();
    std::string GetText() const; // without arguments, as the table has it

protected:
    void OnEnable() override { UpdateText(); }
    void Start() override { UpdateText(); }

private:
    std::string id;
    bool autoSetText = true; // otherwise the text stays as the scene has it
    std::vector<FormatArgument> _formatArgs;
};
