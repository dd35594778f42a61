// Turns all pictures of the run into a video, on a thread of its own.
#pragma once

#include "engine/jobs/BackgroundThread.h"
#include "engine/objects/Routine.h"
#include "game/cameras/timelapse/TimelapseLibrary.h"

class TimelapseMp4Export {
public:
    struct ExportResult {
        bool ok = false;
        std::string path, error;
        int frames = 0, width = 0, height = 0;
        bool hardware = false; // the graphics card did it
        double seconds = 0;    // that it took
        int64_t bytes = 0;
        std::string ToString() const;
    };

    TimelapseMp4Export(std::string path, std::vector<TimelapseLibrary::Source> sources, int framesPerSecond,
                       int bitsPerSecond);
    static std::shared_ptr<TimelapseMp4Export> Start(std::string path, int framesPerSecond,
                                                     int bitsPerSecond);

    bool IsDone() const { return _worker.IsDone(); }
    bool Wait(double seconds) const { return _worker.Wait(seconds); }
    const ExportResult& Result() const { return *_result; } // once it is done

    // For developers: reports how it went, and how long it held up the game.
    static Routine DebugRun(std::string path, int framesPerSecond, int bitsPerSecond,
                            std::function<void(std::string)> done);

private:
    std::shared_ptr<ExportResult> _result;
    BackgroundThread _worker;
};
