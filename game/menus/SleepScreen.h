// Covers the world while the crew sleeps. Several screens can request it at once; it goes away when the last one
// releases it.
//
//     float seconds = SleepScreen::Request(this); // until it covers everything; 0 if it already did
//     SleepScreen::Release(this);
//
// Anything shown in front of it must not be under its root.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"

#include <vector>

class LayeredFade;
class MusicSource;

class SleepScreen : public Component, public Singleton<SleepScreen> {
    COMPONENT(SleepScreen, Component);

public:
    static bool IsCovering();

    static float Request(const Component* owner);
    // With `linger` the cover stays for a while, for the next screen that requests it.
    static void Release(const Component* owner, bool linger = false);

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override { SnapDown(); }

private:
    float GoUp();
    void SnapDown();
    Routine GoDown(float grace);

    // Set in the scene.
    Ref<GameObject> _root;
    Ref<LayeredFade> _fade; // of everything under it
    Ref<MusicSource> _music;
    float _lingerSeconds = 8;
    float _chillAlpha = 0.5f; // of all its layers, on nights without gas

    std::vector<const Component*> _claims;
    bool _up = false;
    RoutineHandle _goingDown;
};
