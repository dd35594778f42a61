// Shows the player's settings as rows of controls. Each change applies at once.
#pragma once

#include "engine/ui/layout/RectTransform.h"
#include "game/settings/Settings.h"

#include <functional>

class SettingsPanel : public Component {
    COMPONENT(SettingsPanel, Component);

public:
    Ref<RectTransform> list;
    Ref<GameObject> heading, slider, toggle, dropdown, button; // templates for the rows

protected:
    void Awake() override;
    void OnEnable() override;

private:
    using Words = std::vector<std::string>;

    GameObject& AddRow(const Ref<GameObject>& original, const char* key);
    // Players see the value times `unit`.
    void AddSlider(const char* key, float Settings::*value, Vector2 range = {0, 1}, float unit = 100);
    void AddSwitch(const char* key, int Settings::*value);
    // `choices` returns the current texts, and `chosen` an index. `choose` also gets the text as the player saw it:
    // by then, there may be other choices.
    void AddChoice(const char* key, std::function<Words()> choices,
                   std::function<int(const Settings&)> chosen,
                   std::function<void(Settings&, int, const std::string&)> choose);
    void AddChoice(const char* key, int Settings::*value, std::vector<const char*> choices);
    void AddLanguages();
    void AddResolutions();
    void AddMicrophones();

    void Refresh() const;

    std::vector<std::function<void(const Settings&)>> _refresh; // each updates a control
};
