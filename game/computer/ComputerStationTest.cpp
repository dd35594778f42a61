#include "game/computer/ComputerStationTest.h"

#include "game/computer/ComputerStation.h"

COMPONENT_CLASS(ComputerStationTest) { FIELDS(launcherTemplate); }

void ComputerStationTest::OnServerStart() {
    if (auto* station = gameObject.Get<ComputerStation>()) station->SpawnApp(launcherTemplate.Get(), 1);
}
