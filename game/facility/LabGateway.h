// The lab's gate. It opens once per session, for everyone and with a lot of noise: an alarm, the gate, music. Joiners
// see it open by itself.
#pragma once

#include "engine/animation/AnimationName.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

class Animator;
class LabAlarm;

class LabGateway : public NetworkComponent {
    COMPONENT(LabGateway, NetworkComponent);

public:
    static std::vector<LabGateway*> All(); // on this peer
    bool HasOpened() const { return _hasOpened; }

    // On the server: false if there was nothing left to open.
    bool ServerOpen();
    static bool ServerOpenAll();

    // Only on this peer; for the server it stays open.
    void CloseImmediate();
    static void CloseAllImmediate();

protected:
    void Awake() override;
    void OnServerReload() override { _hasOpened = false; }

private:
    void ShowOpened();
    Routine OpenSequence();
    Routine PlayMusicWhenOpen(AnimationName closed);
    void RpcPlayOpenedMusic() { _musicArmed = true; }
    void RpcClearWaypoints();

    // Set in the scene.
    Ref<LabAlarm> labAlarm;
    Ref<Animator> animator;
    Sound openSound;
    Ref<GameObject> soundOrigin;
    float openDelay = 3;      // how long the alarm sounds before the gate moves
    float alarmStopDelay = 5; // after that

    Sync<bool> _hasOpened{this, &LabGateway::ShowOpened};
    RoutineHandle _sequence;
    bool _musicArmed = false;
};
