// What leaderboards need to know about a run: who can have played it, and whether it is complete. Each slot has one,
// in a sealed file next to the slot's world. Any doubt about the two files unranks the run permanently, but it can
// still be played.
#pragma once

#include "engine/data/Type.h"

#include <string>

struct RunRecord {
    std::string runId; // also in the world's file
    int maxCrew = 0;   // the most players at once
    bool ranked = true;
    std::string unrankedReason; // the first reason
    bool finished = false;      // an ending was reached
    double elapsedSeconds = 0;
    RECORD(RunRecord);

    static const RunRecord* Current(); // null while not hosting

    static void ServerBeginNew(int slot);
    static void ServerBeginUnreadable(int slot); // for a continued slot whose world couldn't be read
    static void ServerLoad(int slot, const std::string& worldRunId, bool worldSealedToHost);
    static void ServerNoteCrew(int size);
    static void ServerUnrank(const std::string& reason);
    static void ServerSetElapsed(double seconds);
    static void ServerMarkFinished();
    static void ServerEnd();
    static void Write(bool inBackground = false); // call once the slot has a world

    // For a slot that isn't being played; `reason` says why it isn't ranked.
    static bool IsSlotRanked(int slot, std::string& reason);
    static bool IsSlotFinished(int slot);
};
