// The player's eyelids, over the whole screen. With closed eyes, the world is quiet and muffled.
//
// It can also sound like that with open eyes, for players asleep on their feet.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Singleton.h"
#include "engine/objects/Tween.h"

#include <optional>

class EyelidUI : public Component, public Singleton<EyelidUI> {
    COMPONENT(EyelidUI, Component);

public:
    void Close(std::optional<float> seconds = {}) { Move(1, seconds.value_or(_closeDuration)); }
    void Open(std::optional<float> seconds = {}) { Move(0, seconds.value_or(_openDuration)); }
    void CloseImmediate() { Move(1, 0); }
    void OpenImmediate();
    void CloseUnseen() { _unseenClosed = true; }
    void OpenUnseen() { _unseenClosed = false; }
    bool IsClosed() const { return _closed >= 0.999f; }

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    void Move(float closed, float seconds);
    void Show(float closed);

    // Set in content. The lids are hinged at the top and bottom edge, and cover half the screen each.
    Ref<GameObject> _topEyelid, _bottomEyelid;
    float _closeDuration = 0.5f, _openDuration = 0.5f;
    float _closedWorldVolume = 0.45f, _closedMuffle = 1;

    float _closed = 0; // 0 open, 1 closed
    Tween _move;
    bool _unseenClosed = false, _ducking = false;
    float _unseen = 0;
};
