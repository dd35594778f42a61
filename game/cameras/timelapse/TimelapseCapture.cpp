#include "game/cameras/timelapse/TimelapseCapture.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/Files.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/Day.h"
#include "game/day/GamePause.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/GameEndController.h"
#include "game/notices/LoadingScreen.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"

#include <algorithm>

COMPONENT_CLASS(TimelapseCapture) {
    PRIVATE_FIELDS(dayClock, cameras, eggCentre, switchMargin, hourShotDelaySeconds);
}

static bool IsEggThere() { return GameTime::Now() >= Day::EggTouchdownTime(); } // before, it is on its way

void TimelapseCapture::Awake() {
    *s_instance = this;
    _timelapseId = RandomId();
    _scores.resize(_cameras.size());
    if (!_dayClock) LogError("[TimelapseCapture] No DayClock assigned.");
    if (!_eggCentre) LogError("[TimelapseCapture] No Egg Centre assigned.");
    if (_cameras.empty()) LogError("[TimelapseCapture] No TimelapseCameras assigned.");
    for (size_t i = 0; i < _cameras.size(); ++i)
        if (!_cameras[i]) LogError("[TimelapseCapture] Camera slot {} is empty.", i);
}

void TimelapseCapture::OnEnable() {
    if (_dayClock) {
        _dayClock->OnHour.Add(this, [this](int hour) { OnHour(hour); });
        _dayClock->OnResumed.Add(this, [this] { OnClockResumed(); });
    }
    EggTerrainSync::ServerMined().Add(this, [this](Vector3 at, float) { Score(at); });
    EggShellSync::ServerShellMined().Add(this, [this](Vector3 at) { Score(at); });
    EggShellSync::ServerShellPeeled().Add(this, [this](Vector3 at) { Score(at); });
    ScaffoldSync::ServerBoltWorked().Add(this, [this](Vector3 at) { Score(at); });
    GameEndController::ServerOnGameOver().Add(this, [this](bool) { ServerEndOfRun(); });
    SaveManager::CheckpointBegins().Add(this, [this](int slot) { CommitPending(slot); });
}

void TimelapseCapture::OnDisable() {
    if (_dayClock) _dayClock->OnHour.Remove(this), _dayClock->OnResumed.Remove(this);
    EggTerrainSync::ServerMined().Remove(this);
    EggShellSync::ServerShellMined().Remove(this);
    EggShellSync::ServerShellPeeled().Remove(this);
    ScaffoldSync::ServerBoltWorked().Remove(this);
    GameEndController::ServerOnGameOver().Remove(this);
    SaveManager::CheckpointBegins().Remove(this);
}

// When

void TimelapseCapture::OnHour(int hour) {
    if (NetworkServer::IsActive() && SaveManager::Instance())
        StartRoutine(CaptureSoon(hour, SaveManager::Today()));
}

Routine TimelapseCapture::CaptureSoon(int hour, int day) {
    int generation = _generation;
    if (_hourShotDelaySeconds > 0) co_await RealSeconds{_hourShotDelaySeconds};
    co_await Until{&IsEggThere};
    if (generation == _generation) Capture(hour, day);
}

// A day begins with a picture of the egg as the night left it. In a new world the egg is still being delivered.
void TimelapseCapture::OnClockResumed() {
    constexpr float FirstShiftShotDelayMinutes = 15;
    const SaveManager* save = SaveManager::Instance();
    if (!NetworkServer::IsActive() || !save) return;
    float wake = float(_dayClock->WakeHour() * 60);
    int day = save->CurrentDay();
    if (_dayClock->InGameMinutes() != wake || std::exchange(_wakeShotDay, day) == day) return;
    if (day == 0 && !save->HasBaseline())
        _deferredWakeShotAt = wake + FirstShiftShotDelayMinutes;
    else
        Capture(_dayClock->WakeHour(), day);
}

void TimelapseCapture::Update() {
    if (!NetworkServer::IsActive() || !_dayClock) return;
    if (_deferredWakeShotAt >= 0 && _dayClock->InGameMinutes() >= _deferredWakeShotAt && IsEggThere()) {
        _deferredWakeShotAt = -1;
        Capture(_dayClock->WakeHour(), SaveManager::Today());
    }
    // The last moment in which nobody minds long frames. Drawing takes a lot of memory: a host without a window needs
    // none until somebody joins, and they are still loading then.
    const LoadingScreen& loading = LoadingScreen::Current();
    bool isLoaded = !loading.IsVisible() || loading.Progress() >= 1;
    bool isNeeded = isLoaded && (NetworkClient::LocalPlayer() || NetworkServer::HasGuests());
    if (!isNeeded || _preparedCameras == _cameras.size()) return;
    const Ref<TimelapseCamera>& camera = _cameras[_preparedCameras++]; // one a frame
    if (camera && TimelapseCamera::CanShoot()) camera->Prepare();
}

void TimelapseCapture::ServerEndOfRun() {
    if (!NetworkServer::IsActive() || !_dayClock) return;
    DecideDay();
    Capture(int(_dayClock->InGameMinutes() / 60) % 24, SaveManager::Today(), _currentCamera);
}

// Taking them

void TimelapseCapture::Capture(int hour, int day, int onlyCamera) {
    if (!NetworkServer::IsActive() || _cameras.empty() || !TimelapseCamera::CanShoot()) return;
    if (!SaveManager::Instance()) return LogError("[TimelapseCapture] No SaveManager.");
    for (int i = 0; i < int(_cameras.size()); ++i) {
        const Ref<TimelapseCamera>& camera = _cameras[size_t(i)];
        if (!camera || (onlyCamera >= 0 && onlyCamera != i)) continue;
        camera->RequestCapture([=, self = Ref(this), generation = _generation](SharedJpeg jpg) {
            if (jpg && self && self->_generation == generation) self->Accept({day, hour}, i, std::move(jpg));
        });
    }
}

void TimelapseCapture::Accept(FrameKey key, int camera, SharedJpeg jpg) {
    if (key.day <= _decidedThrough && camera != _currentCamera) return;
    key.uid = TimelapseStore::NewUid();
    LogInfo("[TimelapseCapture] Camera {} {} captured ({} KB).", camera, key.Text(), jpg->size() / 1024);
    _pending.push_back({key, camera, std::move(jpg)});
    FrameCaptured.Raise(Frame(_pending.back()));
}

// For developers

void TimelapseCapture::DebugCaptureToDisk() {
    if (_cameras.empty()) return LogError("[TimelapseCapture] No TimelapseCameras assigned.");
    LogInfo("[TimelapseCapture] Egg work today per camera: {} (current {})", ScoresText(), _currentCamera);
    if (!SaveSlots::KeepsFiles()) return;
    std::string folder = Peer::Current().options.dataFolder + "/timelapse_debug";
    std::string time = FormatText("{0:yyyyMMdd_HHmmss}", {LocalTime()});
    for (size_t i = 0; i < _cameras.size(); ++i) {
        if (!_cameras[i] || !TimelapseCamera::CanShoot()) continue;
        _cameras[i]->RequestCapture(
            [path = fmt::format("{}/capture_{}_cam{}.jpg", folder, time, i)](const SharedJpeg& jpg) {
                if (!jpg) return;
                ReplaceFile(path, *jpg);
                LogInfo("[TimelapseCapture] Debug capture written to {} ({} KB).", path, jpg->size() / 1024);
            });
    }
}

void TimelapseCapture::DebugTogglePreview() {
    bool isOn = std::any_of(_cameras.begin(), _cameras.end(),
                            [](const auto& camera) { return camera && camera->PreviewOn(); });
    for (size_t i = 0; i < _cameras.size(); ++i)
        if (_cameras[i]) _cameras[i]->SetPreview(!isOn, int(i));
    LogInfo("[TimelapseCapture] Preview {}.", isOn ? "off" : "on");
}
