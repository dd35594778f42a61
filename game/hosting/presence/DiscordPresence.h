// Tells the Discord client on this machine what the player is doing. The game needs an application id from Discord.
#pragma once

#include "engine/data/Json.h"
#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

#include <memory>
#include <string>

class DiscordIpcClient;
namespace GamePresence {
struct Snapshot;
}

class DiscordPresence : public Component, public Singleton<DiscordPresence> {
    COMPONENT(DiscordPresence, Component);

public:
    static std::string Field(std::string_view text); // as long as Discord accepts: 2 to 128 characters

protected:
    void Awake() override;
    void Start() override;
    void Update() override;
    void OnDestroy() override { _client.reset(); }

private:
    Json Build(const GamePresence::Snapshot& now) const;

    // Set in content.
    std::string _applicationId;
    std::string _largeImageKey = "logo"; // among the application's pictures there
    std::string _storeUrl;               // empty: there is no button
    int _clockStepMinutes = 15;
    float _refreshSeconds = 2;

    std::shared_ptr<DiscordIpcClient> _client;
    std::string _lastJson;
    double _nextRefresh = 0;
    bool _wasInGame = false;
    int64_t _startedAt = 0; // when the menu or game began, in seconds since 1970
};
