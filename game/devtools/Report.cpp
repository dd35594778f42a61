#include "game/devtools/Report.h"

namespace PlaytestReport {

DESCRIBE_RECORD(Tech, gpu, cpu, os, graphicsApi, gpuMemMB, cores, ramMB, screenW, screenH)
DESCRIBE_RECORD(SettingsSnapshot, language, fullscreenMode, resolutionW, resolutionH, vSync, antiAliasing,
                ambientOcclusion, shadows, volumetrics, pushToTalk, showTips, mouseSensitivity)
DESCRIBE_RECORD(ErrorLine, message, count)
DESCRIBE_RECORD(Report, schema, key, sessionId, installId, saveId, build, demo, editor, role, startedUtc,
                minutes, endedCleanly, crashed, endReason, weight, full, crashLog, newGame, legacySave,
                dayStart, dayEnd, saveHoursStart, saveHoursEnd, rollbacks, resets, stepStart, stepEnd,
                trackLength, trackComplete, curStepKey, curStepProgress, curStepTarget, curStepMinutes,
                crewMax, crewAvg, joins, connectFailures, fpsAvg, fps1Low, hitches, errorCount, netDrops,
                tech, settings, errors)
}
