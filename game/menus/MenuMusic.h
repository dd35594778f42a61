// Plays while no game is running, and keeps playing while one loads.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class MusicSource;

class MenuMusic : public Component {
    COMPONENT(MenuMusic, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<MusicSource> _music; // set in the scene
};
