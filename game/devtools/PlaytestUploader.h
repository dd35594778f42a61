// Keeps the playtest reports on disk, and sends them to the addresses in PlaytestConfig. Without any, they stay there.
//
//     PlaytestUploader.cpp            the running report, its end, and the program's
//     PlaytestUploader_Sending.cpp    finished reports, one after the other
//     PlaytestUploader_Recovery.cpp   what earlier runs have left behind, including crashes
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"

#include <deque>
#include <string>
#include <vector>

namespace PlaytestReport {
struct Report;
}

class PlaytestUploader : public Component, public Singleton<PlaytestUploader> {
    COMPONENT(PlaytestUploader, Component);

public:
    static void WriteSnapshot(const PlaytestReport::Report& report);
    static void KeepPrivate(const PlaytestReport::Report& report, const std::string& text); // if it crashes
    static void Enqueue(const std::string& sessionId);                                      // it has ended
    static void Discard(const std::string& sessionId);

protected:
    void Awake() override;
    void Start() override { Recover(); }
    void Update() override;

private:
    struct Destination {
        const char* name;
        std::string url; // empty: nothing is sent there
        const char* suffix;
        bool okBodyRequired; // its answer must say "ok"
        bool bestEffort;     // it never holds up a report, the program's end or the other destination
    };
    static std::vector<Destination> Destinations();

    void Pump();
    Routine UploadAll();
    Routine Upload(std::string path);
    Routine Send(std::string path, std::string json, Destination destination);
    bool IsIdle() const { return !_uploading.IsRunning() && _queue.empty(); }
    bool AgreesToQuit();
    Routine QuitWhenSent();
    void Recover();

    std::deque<std::string> _queue; // files of finished reports
    double _nextSnapshot = 0;
    RoutineHandle _uploading, _quitWhenSent;
    bool _sendingBestEffort = false, _isQuitting = false, _quitApproved = false;
    bool _toldThatTheyStay = false;
};
