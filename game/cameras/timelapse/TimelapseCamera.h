// A fixed camera that takes pictures of the egg when asked. The picture is fetched and packed beside the game.
#pragma once

#include "engine/data/Bytes.h"
#include "engine/objects/Component.h"
#include "engine/render/Camera.h"

#include <functional>
#include <memory>

class Light;

using SharedJpeg = std::shared_ptr<const Bytes>;

class TimelapseCamera : public Component {
    COMPONENT(TimelapseCamera, Component);

public:
    int resolution = 1024, jpgQuality = 85;
    Ref<Light> flash; // for when the lamps are out; may be none

    // Whether this peer can draw. One without a window gets the device for each picture, where there is one; tests
    // draw only what they have opened it for.
    static bool CanShoot();
    // For tests: this peer's pictures from now on, without drawing any.
    static std::function<Bytes(const TimelapseCamera&)>& StandIn();

    // `done` is called once, in a later frame; with none when something went wrong.
    void RequestCapture(std::function<void(SharedJpeg jpg)> done);
    void Prepare(); // what the first picture takes long for

    bool Sees(Vector3 worldPosition) const; // if nothing stands between

    void SetPreview(bool on, int slot); // for developers: what it sees, live in a corner of the screen
    bool PreviewOn() const { return _preview; }

protected:
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    void Capture();

    Ref<Camera> _camera;
    std::shared_ptr<RenderTexture> _target;
    std::vector<std::function<void(SharedJpeg)>> _requested;
    bool _preview = false;
    Ref<GameObject> _previewCanvas;
};
