/*
 * Rates the cameras by the work they could see, settles the day's camera and moves its pictures
 * from memory into the slot's folder. Score adds to _scores until CommitPending calls DecideDay,
 * which drops the other cameras' pictures from _pending; only then does a background job write the
 * rest. Lookups join _pending with the folder, so a picture can be found before, during and after
 * its writing. The save parts at the end restore the id first and the camera second, and the
 * second one runs LoadSaveData.
 */
#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/jobs/Job.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/cameras/timelapse/TimelapseCapture.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/save/SaveSlots.h"

#include <algorithm>

// Who saw most

// Work counts for the cameras on its side of the egg, and most for those that look at it head-on.
void TimelapseCapture::Score(Vector3 work) {
    if (!NetworkServer::IsActive() || !_eggCentre) return;
    Vector3 centre = _eggCentre->transform.Position(), side = work - centre;
    // Work at the centre itself lies on no side, and its direction couldn't be normalized.
    if (side.SqrLength() < 1e-4f) return;
    side = side.Normalized();
    for (size_t i = 0; i < _cameras.size(); ++i) {
        if (!_cameras[i] || !_cameras[i]->Sees(work)) continue;
        Vector3 view = (_cameras[i]->transform.Position() - centre).Normalized();
        // Work straight towards the camera's side adds 1, work 60 degrees off adds 0.5, and work
        // at 90 degrees or more adds nothing. _scores must have an entry for each camera.
        _scores[i] += Max(Dot(side, view), 0);
    }
}

std::string TimelapseCapture::ScoresText() const {
    std::string text;
    for (float score : _scores) text += fmt::format("{}{:.1f}", text.empty() ? "" : ", ", score);
    return text;
}

int TimelapseCapture::InRange(int camera) const {
    // Of three cameras, 5 becomes 2 and -1 becomes 0. The inner max keeps the upper bound at 0
    // when there are no cameras, because clamp needs bounds in order.
    return std::clamp(camera, 0, std::max(int(_cameras.size()) - 1, 0));
}

// The same camera is kept from day to day, unless another one has seen much more. Days that were decided before keep
// their pictures.
void TimelapseCapture::DecideDay() {
    int before = _currentCamera;
    _currentCamera = InRange(before);
    if (!_scores.empty()) {
        float& current = _scores[size_t(_currentCamera)];
        auto best = std::max_element(_scores.begin(), _scores.end());
        // With a margin of 1.5 and 4 for the current camera, another one needs more than 6. If the
        // current camera saw nothing, any work seen elsewhere is enough; if nobody saw any, 0 > 0
        // fails and the camera stays.
        if (*best > current * _switchMargin) _currentCamera = int(best - _scores.begin());
    }
    if (_cameras.size() > 1)
        LogInfo("[TimelapseCapture] Day decided: camera {} (work seen: {}, was {})", _currentCamera,
                ScoresText(), before);
    std::fill(_scores.begin(), _scores.end(), 0.0f);

    // The old limit is needed below, after the loop has raised _decidedThrough. Say day 3 was
    // decided for camera 0 but couldn't be written: when camera 2 wins day 4, camera 0 loses its
    // pictures of day 4 and keeps those of day 3.
    int decidedBefore = _decidedThrough;
    for (const Frame& frame : _pending) _decidedThrough = std::max(_decidedThrough, frame.key.day);
    std::vector<FrameKey> dropped;
    std::erase_if(_pending, [&](const Frame& frame) {
        bool goes = frame.camera != _currentCamera && frame.key.day > decidedBefore;
        if (goes) dropped.push_back(frame.key);
        return goes;
    });
    if (!dropped.empty()) Discarded.Raise(dropped);
}

// In the slot

void TimelapseCapture::CommitPending(int slot) {
    DecideDay();
    // The day is decided even where no files are kept; the pictures then simply stay in _pending.
    if (!SaveSlots::KeepsFiles() || _pending.empty()) return;
    // Pictures that the stopped routine hadn't yet taken out of _pending are still there, so the
    // new one takes them over.
    _writing.Stop();
    _writing = StartRoutine(WritePending(slot));
}

// In the background, while the crew dreams. Pictures that can't be written wait for the next night.
Routine TimelapseCapture::WritePending(int slot) {
    std::string folder = SaveSlots::TimelapseDir(slot);
    std::vector<FrameKey> written;
    // The job gets its own list of frames, since _pending can change while it runs; the JPEGs
    // themselves are shared. It fills written by reference, which is declared before the job and
    // so is destroyed after it.
    Job writing([&written, folder, frames = _pending] {
        for (const Frame& frame : frames)
            if (TimelapseStore::Write(folder, frame.key, *frame.jpg)) written.push_back(frame.key);
    });
    co_await Until{[&] { return writing.IsDone(); }};
    // Only what was written leaves _pending. Clearing it would lose pictures that failed, and
    // those taken in the meantime.
    std::erase_if(_pending,
                  [&](const Frame& frame) { return std::ranges::find(written, frame.key) != written.end(); });
    if (!written.empty())
        LogInfo("[TimelapseCapture] Committed {} picture(s) to slot {}.", written.size(), slot);
}

void TimelapseCapture::LoadSaveData(int slot, const std::string& timelapseId, int camera, int day) {
    // An id that doesn't pass IsRandomId is replaced by a new one, so the run has an id in any
    // case.
    _timelapseId = IsRandomId(timelapseId) ? timelapseId : RandomId();
    _currentCamera = InRange(camera);
    _pending.clear();
    std::fill(_scores.begin(), _scores.end(), 0.0f);
    _decidedThrough = INT_MIN;
    ++_generation;
    _wakeShotDay = -1;
    _deferredWakeShotAt = -1;
    // Must come before the files are deleted, or the job could put a picture back into a day that
    // was just cleared.
    _writing.Stop(); // after finishing the picture it is writing
    // These days will be played again.
    if (SaveSlots::KeepsFiles()) TimelapseStore::DeleteFromDay(SaveSlots::TimelapseDir(slot), day);
    Rewound.Raise(day);
}

std::vector<FrameKey> TimelapseCapture::AllFrames() const {
    std::vector<FrameKey> keys;
    if (SaveSlots::KeepsFiles())
        keys = TimelapseStore::List(SaveSlots::TimelapseDir(SaveSlots::Current().selectedSlot));
    for (const Frame& frame : _pending) keys.push_back(frame.key);
    // unique only finds doubles that are neighbours, so the keys are sorted first. TimelapseSync
    // also searches this list by halves and needs the order.
    std::sort(keys.begin(), keys.end());
    auto doubles = std::ranges::unique(keys); // pictures that are being written
    keys.erase(doubles.begin(), doubles.end());
    return keys;
}

SharedJpeg TimelapseCapture::FindPending(FrameKey key) const {
    auto found = std::ranges::find(_pending, key, &Frame::key);
    return found == _pending.end() ? nullptr : found->jpg;
}

SharedJpeg TimelapseCapture::ReadFrame(FrameKey key) const {
    // Memory comes first, as a pending picture may not have a file yet. The caller shares the
    // JPEG, so it stays valid when the frame leaves _pending.
    if (SharedJpeg pending = FindPending(key)) return pending;
    if (!SaveSlots::KeepsFiles()) return nullptr;
    auto jpg = TimelapseStore::Read(SaveSlots::TimelapseDir(SaveSlots::Current().selectedSlot), key);
    return jpg ? std::make_shared<const Bytes>(std::move(*jpg)) : nullptr;
}

namespace {

std::optional<std::string> CaptureId() {
    if (const TimelapseCapture* capture = TimelapseCapture::Instance()) return capture->TimelapseId();
    return {};
}
std::optional<int> CaptureCamera() {
    const TimelapseCapture* capture = TimelapseCapture::Instance();
    return capture ? capture->CurrentCamera() : 0;
}

// The id is restored first, and waits for the rest.
PeerLocal<std::string> s_loadedId;
void RestoreId(const std::string* id) { *s_loadedId = id ? *id : ""; }
// Does the load for both parts, so s_loadedId must already be that of this save. A missing camera
// becomes 0; pictures from Today on are deleted.
void Restore(const int* camera) {
    if (TimelapseCapture* capture = TimelapseCapture::Instance())
        capture->LoadSaveData(SaveSlots::Current().selectedSlot, *s_loadedId, camera ? *camera : 0,
                              SaveManager::Today());
}
SavePart s_id(SaveMember::timelapseId, &CaptureId, &RestoreId);
SavePart s_camera(SaveMember::timelapseCamera, &CaptureCamera, &Restore);
}
