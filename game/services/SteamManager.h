// Starts the players' platform when the game starts, and lets it speak once a frame: all its answers and events
// come from there. Whatever needs the platform asks here first.
#pragma once

#include "engine/objects/Component.h"

class PlayersPlatform;

class SteamManager : public Component {
    COMPONENT(SteamManager, Component);

public:
    static SteamManager& Instance(); // made when first asked for
    static bool Initialized() { return Platform() != nullptr; }
    static PlayersPlatform* Platform(); // none while it does not run

    // Tests put one here that needs no start.
    static void SetPlatform(PlayersPlatform* platform);

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;
};
