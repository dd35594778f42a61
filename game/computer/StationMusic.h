// Music that an app plays for as long as a badge is in its desk.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class ComputerApp;
class MusicSource;

class StationMusic : public Component {
    COMPONENT(StationMusic, Component);

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override;

private:
    Ref<ComputerApp> app;
    Ref<MusicSource> music;
};
