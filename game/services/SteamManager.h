// Starts the players' platform when the game starts, and lets it run its callbacks once a frame. Whatever needs the
// platform asks here first.
#pragma once

#include "engine/objects/Component.h"

class PlayersPlatform;

class SteamManager : public Component {
    COMPONENT(SteamManager, Component);

public:
    static SteamManager& Instance(); // created on first use
    static bool Initialized() { return Platform() != nullptr; }
    static PlayersPlatform* Platform(); // null while it isn't running

    // For tests: a platform that needs no start.
    static void SetPlatform(PlayersPlatform* platform);

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;
};
