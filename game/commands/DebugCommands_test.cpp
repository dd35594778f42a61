/*
 * Types developer commands into the console, as the host or as a guest of a crew of two, then
 * checks both what they log and what changed in the game. Console::Type carries every line: it
 * empties the buffer, runs the command as the chosen member and returns what was logged meanwhile.
 * The first case goes through time, places, robots and doors and ends with what a guest may do;
 * the second digs in the egg and starts events. Steps within a case share one crew, so the state
 * left by one step is the start of the next, and their order matters.
 */
#include "game/commands/DebugCommands.h"

#include "engine/objects/GameObject.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/deposits/FreedDeposit.h"
#include "game/events/EventDirector.h"
#include "game/facility/Door.h"
#include "game/facility/LabGateway.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/Toolbox.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

namespace {
struct Console {
    // Must stay first: the references below are bound to members inside the crew, and fields are
    // initialised in the order of their declaration.
    PlayerCrew crew{2};
    PlayingMember &host = crew.Host(), &guest = crew[1];
    std::string said; // by the commands, since the last one began

    Console() { crew.BeginShift(); }
    // Returns what the command says at once.
    const std::string& Type(PlayingMember& member, const std::string& line) {
        // Type returns a reference to this buffer, so a result lasts only until the next line is
        // typed.
        said.clear();
        member.Do([&] {
            // Listens only while the command runs; what a routine logs later has to be looked up
            // with Logged.
            LogListener listener(
                [this](LogLevel, std::string_view text) { said += std::string(text) + "\n"; });
            // The newline after each message is why the exact comparisons below end in \n.
            DebugConsole::RunCommand(line);
        });
        return said;
    }
};
bool Has(const std::string& text, std::string_view part) { return text.find(part) != text.npos; }
}

TEST_CASE("developers change time, places and the facility from the console") {
    Console console;
    // Binds by position, so a field added to Console or moved within it breaks this line in both
    // cases.
    auto& [crew, host, guest, said] = console;
    auto type = [&](const std::string& line) { return console.Type(host, line); };

    // The rows run in order and lean on each other. Hour 25 wraps to 01:00, and the two rows after
    // it expect that same 01:00, because an unreadable or absent hour leaves the clock alone.
    // Unreadable minutes count as 0, so 8:soon is 08:00.
    struct {
        const char *line, *time;
    } times[] = {{"time 7", "07:00"},   {"time 7:30", "07:30"}, {"time 8:soon", "08:00"},
                 {"time 25", "01:00"},  {"time noon", "01:00"}, {"time", "01:00"},
                 {"time 9:15", "09:15"}};
    // A running clock could move on between the command and the reading of it.
    host.Do([] { BreakManager::Clock()->Pause(); });
    for (auto [line, time] : times) {
        type(line);
        CHECK_MESSAGE(DayClock::FormatTime(host.Do([] { return BreakManager::Clock()->InGameMinutes(); })) ==
                          time,
                      line);
    }
    CHECK(Has(type("time noon"), "Can't parse hour from 'noon'"));

    // Two spaces and capitals on purpose: the target must still be found.
    type("tp  LAB");
    CHECK(Distance(host.Body()->WorldPosition(), {0, 0, 21}) < 0.3f);
    CHECK(Has(type("tp moon"), "Teleport targets: egg, office, garage, quarters, lab"));
    for (const char* place : {"egg", "office", "garage", "quarters"}) { // places to stand
        type(std::string("tp ") + place);
        // Compared with the place a second later, so a spot where the player falls or gets pushed
        // away fails.
        Vector3 there = host.Body()->WorldPosition();
        crew.Run(1);
        CHECK_MESSAGE(Distance(host.Body()->WorldPosition(), there) < 0.2f, place);
    }

    // The index counts from 0 and the message from 1: at index 0 it says that step 1 is completed
    // and step 2 is next.
    int order = host.Do([] { return DailyTaskManager::Instance()->StepIndex(); });
    CHECK(Has(type("workorder"),
              fmt::format("Completed work order step {}, now on step {}", order + 1, order + 2)));
    auto looseDeposits = [&] {
        return host.Do([] {
            // The search also returns dormant deposits, which don't count as dropped.
            return std::ranges::count_if(GameObject::FindAll<FreedDeposit>(),
                                         [](FreedDeposit* each) { return !each->IsDormant(); });
        });
    };
    // Deposits may lie about already, so only the difference of 3 is checked.
    auto before = looseDeposits();
    CHECK(Has(type("deposits"), "Dropped 3x EggChalaziteCrystal"));
    CHECK(looseDeposits() == before + 3);

    type("garage");
    CHECK(host.Do([] {
        // Doors without an id are exempt; all others must be open.
        return std::ranges::all_of(GameObject::FindAll<Door>(),
                                   [](Door* door) { return door->DoorId().empty() || door->IsOpen(); });
    }));
    CHECK(!Has(type("levelbots"), "up 0 robot"));
    type("breakdrones");
    CHECK(host.Do([] {
        return std::ranges::all_of(BotBreakdown::All(), [](BotBreakdown* bot) {
            // Comparing the two sides checks both directions: each drone is broken, and no other
            // robot is.
            return bot->IsBroken() == bool(bot->gameObject.Get<DeliveryDrone>());
        });
    }));
    type("gateway");
    // The gateway takes its time: still shut after 4 s, open by 4 + 1.5 = 5.5 s.
    crew.Run(4);
    CHECK(!host.Do([] { return LabGateway::All()[0]->HasOpened(); }));
    crew.Run(1.5);
    CHECK(host.Do([] { return LabGateway::All()[0]->HasOpened(); }));
    CHECK(Has(type("gateway"), "already open"));
    type("toolbox");
    CHECK(host.Do([] { return Toolbox::DebugInfinite(); }));
    // The same command switches the cheat on and, typed again, off.
    CHECK(type("toolbox") == "[DebugCommands] Toolbox cheat OFF\n");

    CHECK(type("fly off") == "Command 'fly' doesn't support the given argument(s)\n");
    // The refused argument must not have switched flying on as a side effect.
    CHECK(!host.Do([] { return Player::Local()->GetCharacter()->FlyMode(); }));

    // A guest can look, but not touch.
    CHECK(Has(console.Type(guest, "deposits"), "GiveDeposits is host only"));
    CHECK(Has(console.Type(guest, "shift"), "SimulateShiftCompleteMode is host only"));
    CHECK(Has(console.Type(guest, "danger"), "[DebugCommands] Danger "));
    for (const char* harmless : {"hud", "fly", "cinematic", "nameplates"}) {
        console.Type(guest, harmless);
        // Typed a second time, each must still have something to say to a guest.
        CHECK(console.Type(guest, harmless) != "");
    }

    type("layer 5");
    // With the shell gone, the picture shows the chosen flesh inside.
    host.Do([] { GameObject::Find<EggShellManager>()->gameObject.SetActive(false); });
    TakePicture(crew, host, "layer", {0, 8, -13}, {0, 6.5f, 0});

    // Back in the menu there is nothing left to command.
    host.Do([] { Destroy(GameObject::Find<DebugCommands>()->gameObject); });
    // Gives the destruction a frame to go through before the name is looked up again.
    crew.Frame();
    CHECK(type("tp egg") == "Unknown command: tp\n");
}

TEST_CASE("developers try the egg and its events") {
    Console console;
    auto& [crew, host, guest, said] = console;
    auto type = [&](const std::string& line) { return console.Type(host, line); };
    // Has to come before the dig, while the terrain is still untouched.
    CHECK(Has(type("checkterrain"), "voxels match virgin"));
    host.Do([] { GameObject::Find<EggTerrainSync>()->RequestDig({0, 6.5f, -4}, 1, 0.5f, {0, 0, -1}, 255); });
    crew.Run(1);
    CHECK(Has(type("checkterrain"), "voxels differ from virgin"));
    CHECK(Has(type("checksnapshot"), "modified chunk(s)"));
    crew.Run(1);
    // A failed round trip would show up in the log rather than in the reply, so it is looked for a
    // second later.
    CHECK(!host.Logged("round trip failed"));
    CHECK(Has(type("checkmeshes"), "all chunks match"));
    CHECK(Has(type("layer"), "0: EggTissue"));
    CHECK(Has(type("layer 1"), "Layer 1 (EggPrimeTissue)"));
    // Without a number the whole terrain is shown again, which undoes "layer 1".
    type("layer");
    type("tp egg");
    CHECK(Has(type("heat"), "Added 40 activity"));
    CHECK(host.Do(&AgitationManager::Agitation01) > 0);
    // A count that isn't a number falls back to 3.
    CHECK(Has(type("heatspots many"), "using 3"));

    CHECK(Has(type("triggerevent"), "usage: triggerevent <index>\n  0: PowerCutEvent"));
    CHECK(Has(type("triggerevent 99"), "No event at index 99."));
    type("triggerevent 1");
    crew.Run(5);
    CHECK(Has(type("triggerevent 0"), "0: PowerCutEvent runs in 10s")); // replaces the first
    // Now 5 + 6 = 11 s after the first request and 6 s after the second: a ten-second countdown
    // for the first would have run out, while the second has 4 s left.
    crew.Run(6);
    auto runs = [&](const char* event) {
        return host.Do([&] { return EventDirector::Instance()->FindEvent(event)->IsRunning(); });
    };
    crew.RunUntil([&] { return runs("PowerCutEvent"); }, 30); // the egg shakes first
    CHECK(!runs("PipeBurstEvent"));
}
