// One line of a leaderboard: rank, name and result.
#pragma once

#include "engine/ui/canvas/UiText.h"

class LeaderboardRow : public Component {
    COMPONENT(LeaderboardRow, Component);

public:
    uint64_t SteamId() const { return _steamId; }
    void Set(uint64_t steamId, const std::string& rank, const std::string& name, const std::string& value,
             bool you);
    void SetName(const std::string& name) const;

protected:
    void Awake() override;

private:
    // Set in content. Strangers choose their own names, so `_name` doesn't interpret tags.
    Ref<UiText> _rank, _name, _value;
    Ref<GameObject> _youHighlight;

    uint64_t _steamId = 0;
};
