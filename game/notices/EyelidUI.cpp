#include "game/notices/EyelidUI.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/audio/WorldAudioDucker.h"

COMPONENT_CLASS(EyelidUI) {
    PRIVATE_FIELDS(topEyelid, bottomEyelid, closeDuration, openDuration, closedWorldVolume, closedMuffle);
}

void EyelidUI::Awake() {
    *s_instance = this;
    Show(0);
}

void EyelidUI::OnDestroy() {
    if (*s_instance == this) *s_instance = nullptr;
    if (WorldAudioDucker* ducker = WorldAudioDucker::Instance()) ducker->Release(*this, 0);
}

void EyelidUI::Show(float closed) {
    _closed = closed;
    for (const auto& lid : {_topEyelid, _bottomEyelid}) {
        if (!lid) continue;
        lid->SetActive(closed > 0);
        lid->transform.SetLocalScale({1, closed, 1});
    }
}

void EyelidUI::Move(float closed, float seconds) {
    _move.Cancel();
    if (seconds <= 0) return Show(closed);
    _move = StartTween(gameObject, _closed, closed, seconds, [this](float now) { Show(now); },
                       {.ease = Ease::InOutQuad});
}

void EyelidUI::OpenImmediate() {
    _unseenClosed = false;
    _unseen = 0;
    Move(0, 0);
}

void EyelidUI::Update() {
    float seconds = _unseenClosed ? _closeDuration : _openDuration;
    _unseen = MoveTowards(_unseen, _unseenClosed ? 1 : 0, seconds > 0 ? Time::UnscaledDelta() / seconds : 1);
    WorldAudioDucker* ducker = WorldAudioDucker::Instance();
    float closed = Max(_closed, _unseen);
    bool wasDucking = std::exchange(_ducking, closed > 0.001f);
    if (!ducker || (!_ducking && !wasDucking)) return;
    if (_ducking)
        ducker->Duck(*this, Lerp(1, _closedWorldVolume, closed), closed * _closedMuffle, 0);
    else
        ducker->Release(*this, 0);
}
