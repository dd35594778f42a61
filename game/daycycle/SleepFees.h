// Players who don't find their bed are helped to sleep, and pay for it. They are told in the morning.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"

#include <string>
#include <vector>

class SleepFees : public Component, public Singleton<SleepFees> {
    COMPONENT(SleepFees, Component);

public:
    // A night's steps, on the server
    void NoteWhoPays(); // while everyone is still where the night found them
    void Charge();      // players who can't pay sleep for free
    void Notify() { StartRoutine(NotifyLater()); }

protected:
    void Awake() override;

private:
    struct Fee {
        uint64_t steamId;
        std::string name;
    };
    Routine NotifyLater();

    // Set in the scene
    int _forceSleepFee = 500; // cents
    std::string _forceSleepFeeReasonKey = "Reason_Break_SleepAid";
    float _sleepFeeNoticeDelay = 1;

    std::vector<Fee> _fees; // tonight's
};
