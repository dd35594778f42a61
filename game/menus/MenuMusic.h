// Plays while no game is running, and keeps playing while one loads.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Singleton.h"

class MusicSource;

class MenuMusic : public Component, public Singleton<MenuMusic> {
    COMPONENT(MenuMusic, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<MusicSource> _music; // set in the scene
};
