/*
 * Renders the egg's model into a texture through a camera that runs only while a screen is
 * registered as a viewer. Turn collects the hand's movement; once a frame LateUpdate lets Spin
 * combine it with the idle spin, the fling and the yaw given to Follow, and then poses the model.
 * Awake comes first, as it registers the display under its channel and makes the texture.
 */
#include "game/scanner/EggScanDisplay.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Texture.h"

#include <algorithm>
#include <array>

DESCRIBE_ENUM(EggScanDisplay::Channel, Danger, Resource)
COMPONENT_CLASS(EggScanDisplay) {
    FIELDS(idleSpinSpeed, channel, displayCamera, eggRoot, resolution, momentumDamping, viewFollow);
}

static PeerLocal<std::array<Ref<EggScanDisplay>, 2>> s_displays;
EggScanDisplay* EggScanDisplay::Get(Channel channel) { return (*s_displays)[size_t(channel)].Get(); }

void EggScanDisplay::Awake() {
    (*s_displays)[size_t(channel)] = this;
    _baseRotation = eggRoot->transform.Rotation();
    _picture = std::make_shared<RenderTexture>(resolution, resolution);
    displayCamera->target = _picture;
    displayCamera->SetEnabled(false);
}

void EggScanDisplay::SetViewer(const Component& viewer, bool sees) {
    auto known = std::ranges::find(_viewers, &viewer, [](auto& each) { return each.Get(); });
    if (sees == (known != _viewers.end())) return;
    if (sees)
        _viewers.emplace_back(viewer);
    else
        _viewers.erase(known);
    std::erase_if(_viewers, [](auto& each) { return !each; });
    displayCamera->SetEnabled(!_viewers.empty());
}

bool EggScanDisplay::HasViewers() const { return displayCamera->IsEnabled(); }

// Turning

void EggScanDisplay::Turn(float degrees) {
    _turned += degrees;
    _turnedInFrame = Time::FrameNumber();
}

bool EggScanDisplay::IsTurned() const { return Time::FrameNumber() - _turnedInFrame < 2; }

float EggScanDisplay::RestingYaw() const {
    // A fling that fades by a share per second still covers its speed divided by that share: 50
    // degrees a second at a damping of 2.5 go 20 degrees further. The idle spin isn't counted.
    return IsTurned() ? _yaw : _yaw + _fling / Max(momentumDamping, 0.01f);
}

void EggScanDisplay::Follow(float sharedYaw) {
    // Only the first shared yaw is taken over at once; Spin eases towards later ones when the
    // fling is over.
    if (!std::exchange(_sharedYaw, sharedYaw)) _yaw = sharedYaw;
}

void EggScanDisplay::Hold(float yaw) {
    _isHeld = true;
    _yaw = yaw;
}

void EggScanDisplay::LateUpdate() {
    // Spin divides by the time, so a frame without any must not reach it.
    if (!_isHeld && Time::Delta() > 0) Spin(Time::Delta());
    eggRoot->transform.SetRotation(Quaternion::AngleAxis(_yaw, Vector3::Up()) * _baseRotation);
}

void EggScanDisplay::Spin(float time) {
    auto within = [&](float rate) { return Approach(rate, time); };
    if (IsTurned()) {
        constexpr float HandTracking = 20;
        _yaw += _turned;
        // The fling nears the hand's speed less the idle spin, so that both together go on at that
        // speed: 2 degrees in 0.02 seconds are 100 a second, of which 92 are the fling's.
        _fling += within(HandTracking) * (_turned / time - idleSpinSpeed - _fling);
    } else {
        _yaw += (idleSpinSpeed + _fling) * time;
        _fling -= within(momentumDamping) * _fling;
        if (Abs(_fling) < 0.5f) {
            _fling = 0;
            if (_sharedYaw) _yaw += within(viewFollow) * DeltaAngle(_yaw, *_sharedYaw);
        }
    }
    _turned = 0;
    _yaw = Repeat(_yaw, 360);
}
