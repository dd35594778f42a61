// Films a small model of the egg for the screens of one channel, while somebody can see one of them.
//
// The model turns slowly. A turn by hand flings it; once it has slowed down again, it rejoins what the others see.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <memory>
#include <optional>
#include <vector>

class Camera;
class RenderTexture;

class EggScanDisplay : public Component {
    COMPONENT(EggScanDisplay, Component);

public:
    enum Channel : int32_t { Danger, Resource };
    static EggScanDisplay* Get(Channel channel); // null in scenes without one

    void SetViewer(const Component& viewer, bool sees); // screens call it when that changes, or in each frame
    bool HasViewers() const;
    const std::shared_ptr<RenderTexture>& Texture() const { return _picture; }
    GameObject& EggRoot() const { return *eggRoot; }

    float idleSpinSpeed = 8; // degrees a second

    void Turn(float degrees);     // by hand
    bool IsTurned() const;        // by hand, just now
    float RestingYaw() const;     // where the current fling ends
    void Follow(float sharedYaw); // in each frame
    void Hold(float yaw);         // it stops turning

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void Spin(float time);

    // Set in the scene.
    Channel channel = Danger;
    Ref<Camera> displayCamera;
    Ref<GameObject> eggRoot;
    int resolution = 512;
    float momentumDamping = 2.5f, viewFollow = 3; // shares per second

    std::shared_ptr<RenderTexture> _picture;
    std::vector<Ref<const Component>> _viewers;

    float _yaw = 0, _fling = 0, _turned = 0; // the last one since the previous frame
    int64_t _turnedInFrame = -10;
    std::optional<float> _sharedYaw;
    bool _isHeld = false;
    Quaternion _baseRotation;
};
ENUM(EggScanDisplay::Channel);
