// The host's photographer. Each hour, and when a day begins, all cameras take a picture of the egg. At night the
// camera that saw most of the day's work is chosen; its pictures go into the slot's folder, the others are dropped.
//
//     TimelapseCapture.cpp          when pictures are taken
//     TimelapseCapture_Days.cpp     which of them are kept, and where
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/cameras/timelapse/TimelapseCamera.h"
#include "game/save/TimelapseStore.h"

#include <climits>

class DayClock;

class TimelapseCapture : public Component, public Singleton<TimelapseCapture> {
    COMPONENT(TimelapseCapture, Component);

public:
    struct Frame {
        FrameKey key;
        int camera; // its place in the list
        SharedJpeg jpg;
    };

    const std::vector<Frame>& Pending() const { return _pending; } // not on disk yet
    SharedJpeg FindPending(FrameKey key) const;                    // null if it isn't among them
    int CurrentCamera() const { return _currentCamera; }
    const std::string& TimelapseId() const { return _timelapseId; } // of this run
    std::vector<FrameKey> AllFrames() const;                        // of this run, in order
    SharedJpeg ReadFrame(FrameKey key) const;                       // null if it is gone

    void CommitPending(int slot);
    void LoadSaveData(int slot, const std::string& timelapseId, int camera, int day);
    void ServerEndOfRun();

    Event<const Frame&> FrameCaptured;
    Event<const std::vector<FrameKey>&> Discarded;
    Event<int> Rewound; // pictures from this day on are gone

    // For developers.
    void DebugCaptureToDisk();
    void DebugTogglePreview();

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    void OnHour(int hour);
    void OnClockResumed();
    Routine CaptureSoon(int hour, int day);
    void Capture(int hour, int day, int onlyCamera = -1);
    void Accept(FrameKey key, int camera, SharedJpeg jpg);

    void Score(Vector3 work);
    std::string ScoresText() const;
    void DecideDay();
    Routine WritePending(int slot);
    int InRange(int camera) const;

    // Set in the scene.
    Ref<DayClock> _dayClock;
    std::vector<Ref<TimelapseCamera>> _cameras;
    Ref<GameObject> _eggCentre;
    float _switchMargin = 1.5f; // how much more another camera must have seen than the last day's
    float _hourShotDelaySeconds = 2;

    std::vector<Frame> _pending;
    int _currentCamera = 0;
    std::string _timelapseId;
    std::vector<float> _scores; // how much of the day's work each camera has seen
    int _decidedThrough = INT_MIN;
    int _generation = 0; // pictures ordered before a load are of another world
    int _wakeShotDay = -1;
    float _deferredWakeShotAt = -1; // on the clock; -1: none is due
    RoutineHandle _writing;
    size_t _preparedCameras = 0;
};
