// The rest of the crew. The host can also close the game to newcomers here.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/controls/Toggle.h"

class PlayerKickItem;

class PlayersPanel : public Component {
    COMPONENT(PlayersPanel, Component);

protected:
    void Awake() override;
    void OnEnable() override;

private:
    Routine RefreshAgainAndAgain();
    void Refresh();

    // Set in content.
    Ref<PlayerKickItem> _itemTemplate; // the rows are its siblings
    Ref<GameObject> _emptyText, _hostOnly;
    Ref<Toggle> _closedToggle;

    std::vector<Ref<PlayerKickItem>> _items;
};
