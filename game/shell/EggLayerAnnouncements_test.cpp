/*
 * Reports mined layers on a lone host and reads from the history and the director's queue which
 * announcements follow. Each step builds on the history left by the ones before, so their order
 * matters.
 */
#include "game/shell/EggLayerAnnouncements.h"

#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

TEST_CASE("layers are announced from the outside in, whichever a blast opens first") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto said = [&](const char* id) { return host.Do([&] { return PAHistory::TimesSaid(id); }); };
    auto mine = [&](int layer) { host.Do([&] { EggTerrainSync::ServerMinedLayer().Raise(layer, {}); }); };
    // Layer 1 is reported before layer 0, yet the EggTissue line has to come first and the deeper
    // one must wait for it.
    mine(1);
    mine(0);
    crew.RunUntil([&] { return said("EggTissue") == 1; }, 30);
    CHECK(said("EggPrimeTissue") == 0);
    crew.RunUntil([&] { return said("EggPrimeTissue") == 1; }, 30);

    host.Do([] { PAHistory::Record("EggContainmentSac", false); });
    mine(2); // overtaken
    crew.Run(1);
    CHECK(host.Do([] { return PADirector::Instance()->ServerPendingCount(); }) == 0);
    CHECK(said("EggContainmentPlating") == 0);

    host.Do([] { PAHistory::Record("BreakYolk", false); });
    mine(6); // a vein, first dug on the way back from the yolk
    crew.RunUntil([&] { return said("EggGold") == 1; }, 30);

    // After this, even layers not reported before, such as 3, must leave the queue empty.
    host.Do([] { BreakManager::Instance()->ServerBeginEndGame(); }); // now layers no longer matter
    for (int layer = 0; layer < 8; ++layer) mine(layer);
    CHECK(host.Do([] { return PADirector::Instance()->ServerPendingCount(); }) == 0);
}
