#include "game/apps/terminal/CrewHistory.h"

#include "engine/base/Hash.h"
#include "game/apps/terminal/LabLore.h"

namespace {

constexpr uint32_t LeastGap = 40, GreatestGap = 56; // between the numbers of two crews

std::vector<OlderCrew> Remember() {
    std::vector<OlderCrew> crews;
    int team = LabLore::PreviousTeam;
    for (uint32_t n = 0;; ++n) {
        team -= int(LeastGap + MixBits(2 * n + 1) % (GreatestGap - LeastGap + 1));
        if (team < 1) break;
        uint32_t roll = MixBits(2 * n + 2) % 100;
        crews.push_back({team, roll < 70 ? 4 : roll < 85 ? 3 : roll < 95 ? 2 : 1});
    }
    crews[3].remembered.note = "Rec_Crew_Quarters";
    crews[41].remembered.note = "Rec_Crew_Interior";
    crews[117].remembered.note = "Rec_Crew_Early";
    crews[2230].remembered.note = "Rec_Crew_Commended";
    auto first = crews.rbegin(); // the very first crews weren't people
    const char* const notes[] = {"Rec_Crew_First", "Rec_Crew_Magnetic", "Rec_Crew_Magnetic"};
    for (const char* note : notes)
        *first = {first->team,
                  4,
                  {"Rec_Status_Destroyed", "Rec_Person_Cutter", "Rec_Person_Destroyed", note}},
        ++first;
    first->size = 4, first->remembered.note = "Rec_Crew_Trial";
    return crews;
}
}

const std::vector<OlderCrew>& OlderCrew::All() {
    static const std::vector<OlderCrew> all = Remember();
    return all;
}
