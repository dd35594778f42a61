// A fixed camera that takes pictures of the egg when asked. They are fetched and packed in the background.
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
    Ref<Light> flash; // for when the lamps are out; can be null

    // Whether this peer can draw. Without a window it borrows the device for each picture, if there is one; tests draw
    // only if they have opened the device themselves.
    static bool CanShoot();
    // For tests: makes this peer's pictures from now on, instead of drawing them.
    static std::function<Bytes(const TimelapseCamera&)>& StandIn();

    // `done` is called once, in a later frame, with null if something went wrong.
    void RequestCapture(std::function<void(SharedJpeg jpg)> done);
    void Prepare(); // does the slow part of the first picture in advance

    bool Sees(Vector3 worldPosition) const; // with nothing in between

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
