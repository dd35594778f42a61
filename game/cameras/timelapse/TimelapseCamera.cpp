#include "game/cameras/timelapse/TimelapseCamera.h"

#include "engine/base/Log.h"
#include "engine/jobs/Job.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/Screen.h"
#include "engine/render/Texture.h"
#include "engine/services/Jpeg.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/events/damage/PowerCutController.h"
#include "game/services/TimelapseRender.h"

COMPONENT_CLASS(TimelapseCamera) {
    FIELDS(resolution, jpgQuality, flash);
    type.Requires<Camera>();
}

namespace {

// A peer's cameras take turns.
struct Turns {
    int64_t lastFrame = -1;
    double lastTime = -1e9;
    bool hasNoDevice = false;
    std::function<Bytes(const TimelapseCamera&)> standIn;
};
PeerLocal<Turns> s_turns;

// One a frame. Where the processor draws, pictures are slow, and the game needs a pause in between.
bool IsTimeForNext() {
    constexpr double Pause = 1;
    if (s_turns->lastFrame == Time::FrameNumber()) return false;
    return !Graphics::GetDevice().isSoftware || Time::Unscaled() >= s_turns->lastTime + Pause;
}
}

std::function<Bytes(const TimelapseCamera&)>& TimelapseCamera::StandIn() { return s_turns->standIn; }

bool TimelapseCamera::CanShoot() {
    if (Graphics::IsOpen() || StandIn()) return true;
    if (!Peer::Current().options.realTime || s_turns->hasNoDevice) return false;
    try {
        Graphics::Loan device;
        return true;
    } catch (const GraphicsError& error) {
        s_turns->hasNoDevice = true;
        LogWarning("[TimelapseCamera] There will be no pictures of the egg. {}", error.what());
        return false;
    }
}

void TimelapseCamera::Awake() {
    _camera = gameObject.Get<Camera>();
    if (gameObject.tag == "MainCamera")
        LogError("[TimelapseCamera] '{}' is tagged MainCamera.", gameObject.name);
    if (_camera->IsEnabled()) {
        LogWarning("[TimelapseCamera] '{}' has its Camera enabled, disabling it.", gameObject.name);
        _camera->SetEnabled(false);
    }
    _target = std::make_shared<RenderTexture>(resolution, resolution);
    _target->name = "Timelapse Capture";
    _camera->target = _target;
}

void TimelapseCamera::OnDestroy() {
    if (_camera) _camera->target = nullptr;
    if (_previewCanvas) Destroy(*_previewCanvas);
}

void TimelapseCamera::RequestCapture(std::function<void(SharedJpeg)> done) {
    if (done) _requested.push_back(std::move(done));
}

void TimelapseCamera::Prepare() {
    if (StandIn()) return;
    Graphics::Loan device;
    TimelapseRender::Render(_camera.Get(), _target.get());
}

void TimelapseCamera::LateUpdate() {
    if (!_requested.empty() && StandIn()) {
        auto jpg = std::make_shared<const Bytes>(StandIn()(*this));
        for (const auto& done : std::exchange(_requested, {})) done(jpg);
    }
    if (!_requested.empty() && CanShoot()) {
        Graphics::Loan device;
        if (IsTimeForNext()) return Capture();
    }
    if (_preview && Graphics::IsOpen()) TimelapseRender::Render(_camera.Get(), _target.get());
}

void TimelapseCamera::Capture() {
    bool isDark = flash && PowerCutController::IsPowerCut();
    if (isDark) flash->SetEnabled(true);
    TimelapseRender::Render(_camera.Get(), _target.get());
    if (isDark) flash->SetEnabled(false);
    s_turns->lastFrame = Time::FrameNumber();
    auto finish = [requests = std::exchange(_requested, {})](SharedJpeg jpg) {
        for (const auto& done : requests) done(jpg);
    };
    _target->ReadLater(this, [this, finish](const Image& picture) {
        s_turns->lastTime = Time::Unscaled(); // the time that drawing took doesn't count as a pause
        if (picture.IsEmpty()) {
            LogError("[TimelapseCamera] GPU readback failed.");
            return finish(nullptr);
        }
        // A plain [picture] would be const, and copied each time the work is passed on.
        auto pack = [picture = picture, quality = jpgQuality] {
            return EncodeJpeg(picture.pixels, picture.width, picture.height, quality);
        };
        RunInBackground(*this, std::move(pack), [finish](Bytes* jpg) {
            finish(jpg ? std::make_shared<const Bytes>(std::move(*jpg)) : nullptr);
        });
    });
}

bool TimelapseCamera::Sees(Vector3 worldPosition) const {
    if (!_camera) return false;
    Vector3 seen = _camera->WorldToViewport(worldPosition);
    return seen.z > _camera->nearPlane && seen.z < _camera->farPlane && seen.x >= 0 && seen.x <= 1 &&
           seen.y >= 0 && seen.y <= 1;
}

void TimelapseCamera::SetPreview(bool on, int slot) {
    _preview = on;
    if (_previewCanvas) Destroy(*_previewCanvas);
    _previewCanvas = nullptr;
    if (!on) return;
    constexpr float Gap = 16, Share = 0.4f;
    float side = Share * Screen::Size().y;
    _previewCanvas = GameObject::Create("Timelapse Preview");
    auto& canvas = _previewCanvas->Add<Canvas>();
    canvas.referenceSize = {};
    canvas.order = 1000;
    auto& image = GameObject::Create("Picture", &canvas.transform).Add<RawImage>();
    auto& place = *image.gameObject.Get<RectTransform>();
    place.anchorMin = place.anchorMax = place.pivot = Vector2(0, 1);
    place.size = Vector2(side, side);
    place.SetAnchoredPosition({Gap + float(slot) * (side + Gap), -Gap});
    image.texture = _target;
}
