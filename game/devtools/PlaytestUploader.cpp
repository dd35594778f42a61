#include "game/devtools/PlaytestUploader.h"

#include "engine/objects/Event.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/devtools/PlaytestReport.h"
#include "game/devtools/ReportFiles.h"

COMPONENT_CLASS(PlaytestUploader) {}

static StartUp s_make(StartUp::HiddenObjects, "PlaytestUploader", [] {
    GameObject& object = GameObject::Create("PlaytestUploader");
    object.Persist();
    object.Add<PlaytestUploader>();
});

void PlaytestUploader::Awake() {
    *s_instance = this;
    Peer::QuitAsked().Add(this, [this](bool& agreed) { agreed &= AgreesToQuit(); });
    Peer::Quits().Add(this, [] { PlaytestReport::End("quit"); });
}

void PlaytestUploader::Update() {
    constexpr double snapshotInterval = 60;
    PlaytestReport::Tick();
    if (Time::Unscaled() < _nextSnapshot) return;
    if (const PlaytestReport::Report* report = PlaytestReport::Snapshot()) {
        _nextSnapshot = Time::Unscaled() + snapshotInterval;
        WriteSnapshot(*report);
    }
}

// Reports and their files

void PlaytestUploader::WriteSnapshot(const PlaytestReport::Report& report) {
    ReportFiles& files = ReportFiles::Current();
    if (files.Folder().empty()) return;
    std::string path = files.PathOf(report.sessionId);
    if (!files.Has(path) && files.Take(path)) files.KeepLog(path);
    files.Write(path, report);
}

void PlaytestUploader::KeepPrivate(const PlaytestReport::Report& report, const std::string& text) {
    ReportFiles::Current().KeepPrivate(ReportFiles::Current().PathOf(report.sessionId), text);
}

void PlaytestUploader::Enqueue(const std::string& sessionId) {
    std::string path = ReportFiles::Current().PathOf(sessionId);
    if (!ReportFiles::Current().Has(path) || !*s_instance) return;
    ReportFiles::Current().ForgetLog(path);
    (*s_instance)->_queue.push_back(path);
    (*s_instance)->Pump();
}

void PlaytestUploader::Discard(const std::string& sessionId) {
    std::string path = ReportFiles::Current().PathOf(sessionId);
    if (ReportFiles::Current().Has(path)) ReportFiles::Current().Delete(path);
}

// The program's end waits a little for reports that have to arrive.

bool PlaytestUploader::AgreesToQuit() {
    _isQuitting = true; // first, so that no report goes where nobody would wait for an answer
    PlaytestReport::End("quit");
    if (_quitApproved || IsIdle()) return true;
    if (!_quitWhenSent.IsRunning()) _quitWhenSent = StartRoutine(QuitWhenSent());
    return false;
}

Routine PlaytestUploader::QuitWhenSent() {
    constexpr double patience = 5;
    double giveUp = Time::Unscaled() + patience;
    do {
        co_await NextFrame{};
    } while (!IsIdle() && !_sendingBestEffort && Time::Unscaled() < giveUp);
    _quitApproved = true;
    Peer::Current().RequestQuit();
}
