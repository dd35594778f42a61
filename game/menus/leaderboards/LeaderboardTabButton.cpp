/*
 * Shows a choice's label and whether it is selected; LeaderboardPanel handles the clicks and
 * decides on the selection.
 */
#include "game/menus/leaderboards/LeaderboardTabButton.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(LeaderboardTabButton) {
    PRIVATE_FIELDS(label, selectedMarker, selectedColor, idleColor, button);
}

void LeaderboardTabButton::Awake() {
    if (!_label) LogError("[LeaderboardTabButton] '{}' has no Label.", gameObject.name);
}

Button* LeaderboardTabButton::Button() {
    // Looked up on first use and then kept, so it doesn't depend on Awake having run.
    if (!_button) _button = gameObject.Get<::Button>();
    return _button.Get();
}

void LeaderboardTabButton::Set(const std::string& text, bool selected) const {
    if (_label) _label->text = text, _label->color = selected ? _selectedColor : _idleColor;
    if (_selectedMarker) _selectedMarker->SetActive(selected);
}
