// What leaderboards must know of a run: who can have played it, and whether it is whole. One belongs to each slot,
// in a sealed file beside the slot's world. Whatever casts doubt on the two files unranks the run for good; it can
// be played on all the same.
#pragma once

#include "engine/data/Type.h"

#include <string>

struct RunRecord {
    std::string runId; // also in the world's file
    int maxCrew = 0;   // most players at once
    bool ranked = true;
    std::string unrankedReason; // the first one
    bool finished = false;      // an ending was reached
    double elapsedSeconds = 0;
    RECORD(RunRecord);

    static const RunRecord* Current(); // none while nothing is hosted

    static void ServerBeginNew(int slot);
    static void ServerBeginUnreadable(int slot); // continued, but the world could not be read
    static void ServerLoad(int slot, const std::string& worldRunId, bool worldSealedToHost);
    static void ServerNoteCrew(int size);
    static void ServerUnrank(const std::string& reason);
    static void ServerSetElapsed(double seconds);
    static void ServerMarkFinished();
    static void ServerEnd();
    static void Write(bool inBackground = false); // once the slot has a world

    // Of a slot that is not played; the reason tells why it is not ranked.
    static bool IsSlotRanked(int slot, std::string& reason);
    static bool IsSlotFinished(int slot);
};
