// Tells Steam what the player is doing. Steam shows it to friends in their own languages.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

#include <map>
#include <string>

class SteamPresence : public Component, public Singleton<SteamPresence> {
    COMPONENT(SteamPresence, Component);

public:
    static std::string GroupId(uint64_t lobby); // the same for everybody in the lobby

protected:
    void Awake() override;
    void Update() override;

private:
    void Set(const std::string& key, const std::string& value);
    void SetGroup(const std::string& group, int players);

    float _refreshSeconds = 2;

    std::map<std::string, std::string> _sent;
    double _nextRefresh = 0;
};
