/*
 * Reads the connection, clock, day and player list into one snapshot with finished texts. Capture
 * has three outcomes: the menu when not connected, an unready snapshot while the clock or the
 * GameManager is missing, and otherwise the day, time and crew. NamesOfOthers supplies the crew,
 * without the local player and those with a blank name.
 */
#include "game/hosting/presence/GamePresence.h"

#include "engine/data/Unicode.h"
#include "engine/net/NetworkClient.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

static std::vector<std::string> NamesOfOthers() {
    std::vector<std::string> names;
    for (const PlayerController* player : GameManager::GetAllPlayerControllers())
        if (std::string name(Trim(player->steamName.Get())); !player->IsLocalPlayer() && !name.empty())
            names.push_back(name);
    return names;
}

GamePresence::Snapshot GamePresence::Capture(int clockStepMinutes) {
    if (!NetworkClient::IsConnected())
        return {.ready = true, .details = LocalizationManager::Get("Presence_MainMenu")};
    const DayClock* clock = BreakManager::Clock();
    if (!clock || !GameManager::Instance()) return {};

    Snapshot now{.ready = true, .inGame = true, .players = GameManager::PlayerCount()};
    // Keeps a step of 0 from dividing by zero below.
    int step = std::max(clockStepMinutes, 1);
    // Rounds down: with a step of 15, 458 minutes become 30 * 15 = 450.
    now.time = DayClock::FormatTime(float(int(clock->InGameMinutes()) / step * step));
    const ShiftSummaryManager* summary = ShiftSummaryManager::Instance();
    now.day = summary ? summary->HudDay() : 0;
    now.details = now.day < 1 ? now.time : LocalizationManager::Get("Presence_DayTime", {now.day, now.time});

    std::vector<std::string> names = NamesOfOthers();
    now.crewForm = std::min(int(names.size()), 3);
    for (size_t i = 0; i < names.size(); ++i) {
        bool isLast = i == names.size() - 1; // has its own placeholder; those in the middle share one
        // With names A, B, C and D the places hold "A", "B, C" and "D". With two names the second
        // goes in the middle place and the last stays empty.
        std::string& place = now.crew[i == 0 ? 0 : isLast && i > 1 ? 2 : 1];
        place += (place.empty() ? "" : ", ") + names[i];
    }
    now.state = now.crewForm == 0
                    ? LocalizationManager::Get("Presence_CrackingAlone")
                    : LocalizationManager::Get(fmt::format("Presence_CrackingWith{}", now.crewForm),
                                               {now.crew[0], now.crew[1], now.crew[2]});
    return now;
}
