// Opens an app on the computer beside it as soon as the server starts.
#pragma once

#include "engine/net/NetworkComponent.h"

class ComputerApp;

class ComputerStationTest : public NetworkComponent {
    COMPONENT(ComputerStationTest, NetworkComponent);

protected:
    void OnServerStart() override;

private:
    Ref<ComputerApp> launcherTemplate;
};
