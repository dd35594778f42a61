// Shakes its object, and with it the camera, a child. Code that aims the camera moves a parent.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <memory>
#include <vector>

struct CameraShake {
    float magnitude, roughness; // how far; roughly how many times a second it changes direction
    float strength = 1;         // can change while it lasts
    float shift = 1;            // how much it moves the camera, apart from tilting it
    void FadeOut(float seconds);

private:
    friend class CameraShaker;
    float _fadeIn = 0, _fadeOut = 0;
    float _level = 0; // 0..1
    bool _ends = false;
    float _time = 0, _row = 0; // the position in the noise
};

class CameraShaker : public Component {
    COMPONENT(CameraShaker, Component);

public:
    Vector3 shift{0.15f, 0.15f, 0.15f}; // metres at magnitude 1
    Vector3 tilt{1, 1, 1};              // degrees

    // A single jolt.
    void Shake(float magnitude, float roughness, float fadeIn, float fadeOut);

    // A shake that lasts until it is told to fade out.
    std::shared_ptr<CameraShake> StartShake(float magnitude, float roughness, float fadeIn = 0);

    // The shaker of the camera that this peer's player looks through, as set by the player. Can be null.
    static CameraShaker* Current();
    static void SetCurrent(CameraShaker* shaker);

    // For players who can't stand shaking: when off, none of this peer's cameras shake.
    static void SwitchAll(bool on);

protected:
    void LateUpdate() override;
    void OnDisable() override;

private:
    std::vector<std::shared_ptr<CameraShake>> _shakes;
    Vector3 _restPosition;
    Quaternion _restRotation;
};
