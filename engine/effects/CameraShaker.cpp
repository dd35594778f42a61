#include "engine/effects/CameraShaker.h"

#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Transform.h"

COMPONENT_CLASS(CameraShaker) {
    FIELDS(shift, tilt);
    type.order = -99; // after the player has aimed the camera, before anything that uses its position
}

namespace {
struct Shaker {
    Ref<CameraShaker> current;
    bool isOn = true;
};
PeerLocal<Shaker> s_shaker;
}

CameraShaker* CameraShaker::Current() { return s_shaker->current.Get(); }
void CameraShaker::SetCurrent(CameraShaker* shaker) { s_shaker->current = shaker; }
void CameraShaker::SwitchAll(bool on) { s_shaker->isOn = on; }

void CameraShake::FadeOut(float seconds) {
    _ends = true;
    _fadeOut = seconds;
}

void CameraShaker::Shake(float magnitude, float roughness, float fadeIn, float fadeOut) {
    StartShake(magnitude, roughness, fadeIn)->FadeOut(fadeOut);
}

std::shared_ptr<CameraShake> CameraShaker::StartShake(float magnitude, float roughness, float fadeIn) {
    if (_shakes.empty()) _restPosition = transform.LocalPosition(), _restRotation = transform.LocalRotation();
    auto shake = _shakes.emplace_back(std::make_shared<CameraShake>());
    shake->magnitude = magnitude, shake->roughness = roughness;
    shake->_fadeIn = fadeIn, shake->_level = fadeIn > 0 ? 0 : 1;
    shake->_row = Dice().Float(0, 1000);
    return shake;
}

void CameraShaker::LateUpdate() {
    if (_shakes.empty()) return;
    float step = Time::Delta();
    Vector3 move, turn;
    for (auto& shake : _shakes) {
        // It first rises to its full strength, even if it has already been told to end.
        if (shake->_fadeIn > 0) {
            shake->_level += step / shake->_fadeIn;
            if (shake->_level >= 1) shake->_fadeIn = 0;
        } else if (shake->_ends) {
            shake->_level -= shake->_fadeOut > 0 ? step / shake->_fadeOut : 1;
        }
        shake->_level = Clamp01(shake->_level);
        shake->_time += step * shake->roughness;
        float reach = s_shaker->isOn ? shake->magnitude * shake->strength * shake->_level : 0;
        auto noise = [&](float row) {
            return (GradientNoise(shake->_time, shake->_row + row) * 2 - 1) * reach;
        };
        move += Vector3(noise(0.5f), noise(7.5f), noise(14.5f)) * shake->shift;
        turn += Vector3(noise(21.5f), noise(28.5f), noise(35.5f));
    }
    std::erase_if(_shakes, [](auto& shake) { return shake->_ends && shake->_level <= 0; });
    constexpr float Farthest = 0.1f; // from the player's head, or they would see through walls
    transform.SetLocalPose(_restPosition + _restRotation * ClampLength(move * shift, Farthest),
                           _restRotation * Quaternion::Euler(turn * tilt));
}

void CameraShaker::OnDisable() {
    if (!_shakes.empty()) transform.SetLocalPose(_restPosition, _restRotation);
    _shakes.clear();
}
