// What one session of this peer was like: one file, sent as it is.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

namespace PlaytestReport {

struct Tech {
    std::string gpu, cpu, os, graphicsApi;
    int32_t gpuMemMB = 0, cores = 0, ramMB = 0, screenW = 0, screenH = 0;
    RECORD(Tech);
};

struct SettingsSnapshot {
    std::string language;
    int32_t fullscreenMode = 0, resolutionW = 0, resolutionH = 0, vSync = 0, antiAliasing = 0,
            ambientOcclusion = 0, shadows = 0, volumetrics = 0, pushToTalk = 0, showTips = 0;
    float mouseSensitivity = 0;
    RECORD(SettingsSnapshot);
};

struct ErrorLine {
    std::string message;
    int32_t count = 0;
    RECORD(ErrorLine);
};

struct Report {
    int32_t schema = 2;
    std::string key = "tolvo-playtest"; // identifies the game to the receiver
    std::string sessionId, installId, saveId;
    std::string build;
    bool demo = false, editor = false; // this game has neither
    std::string role;                  // "host" or "client"
    std::string startedUtc;
    float minutes = 0;

    bool endedCleanly = false, crashed = false;
    std::string endReason; // "quit", "menu", "host_left", "disconnect", "restarted" or "crash"
    int32_t weight = 1;    // how many sessions it represents
    bool full = true;      // something went wrong, or it represents others without problems
    std::string crashLog;

    // Of the host's world
    bool newGame = false, legacySave = false;
    int32_t dayStart = 0, dayEnd = 0; // as players count them
    float saveHoursStart = 0, saveHoursEnd = 0;
    int32_t rollbacks = 0, resets = 0;
    int32_t stepStart = -1, stepEnd = -1, trackLength = 0; // work orders
    bool trackComplete = false;
    std::string curStepKey;
    int32_t curStepProgress = 0, curStepTarget = 0;
    float curStepMinutes = 0;

    int32_t crewMax = 0;
    float crewAvg = 0;
    int32_t joins = 0;
    int32_t connectFailures = 0; // since the previous report

    float fpsAvg = 0, fps1Low = 0;
    int32_t hitches = 0;
    int32_t errorCount = 0, netDrops = 0;
    Tech tech;
    SettingsSnapshot settings;
    std::vector<ErrorLine> errors;
    RECORD(Report);
};
}
