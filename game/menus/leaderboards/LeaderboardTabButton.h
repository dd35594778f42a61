// One of a row of buttons, of which one is selected.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"

class LeaderboardTabButton : public Component {
    COMPONENT(LeaderboardTabButton, Component);

public:
    void Set(const std::string& text, bool selected) const;
    ::Button* Button();

protected:
    void Awake() override;

private:
    // Set in content.
    Ref<UiText> _label;
    Ref<GameObject> _selectedMarker;
    Color _selectedColor{1, 1, 1, 1}, _idleColor{1, 1, 1, 0.45f};
    Ref<::Button> _button; // null: the one on the same object
};
