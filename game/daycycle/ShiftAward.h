// What a player is praised or mocked for after a shift. The values are bits, as a player can get several.
#pragma once

#include <cstdint>
#include <vector>

enum class ShiftAward : int32_t {
    None = 0,
    TopEarner = 1,
    BiggestSpender = 1 << 1,
    HardestWorker = 1 << 2,
    Slacker = 1 << 3,
    Rockbreaker = 1 << 4, // this and the following: the most work of one kind
    Shellcracker = 1 << 5,
    Packhorse = 1 << 6,
    Scrapper = 1 << 7,
    Scaffolder = 1 << 8,
    BoltWrangler = 1 << 9,
    Demolitionist = 1 << 10,
    GreaseMonkey = 1 << 11,
    Technician = 1 << 12,
    Puzzler = 1 << 13,
    LongHauler = 1 << 14,
    CrashTestDummy = 1 << 15,
    ArcadeAddict = 1 << 16,
    HighRoller = 1 << 17,
    Baller = 1 << 18,
    Peeler = 1 << 19
};

struct ShiftPlayerResult;

// Gives out all awards based on the rows. Of a player's awards, the one that stands out most is featured.
void AssignAwards(std::vector<ShiftPlayerResult>& players);
