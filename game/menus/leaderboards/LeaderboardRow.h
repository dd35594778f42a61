// One line of a leaderboard: who stands where, and with what.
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
    // Set in content. Names are what strangers call themselves: theirs reads no tags.
    Ref<UiText> _rank, _name, _value;
    Ref<GameObject> _youHighlight;

    uint64_t _steamId = 0;
};
