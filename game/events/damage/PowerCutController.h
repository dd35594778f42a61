// The facility's lamps. They are dark for as long as there is any reason, and dim in turn when the egg shakes. Each
// peer does this for itself, so reasons must be set on every peer. Nights count as a reason automatically.
//
//     PowerCutController::SetReason(PowerCutReason::Event, true);
#pragma once

#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"

class Light;
class Material;
class Renderer;

enum class PowerCutReason : uint32_t { None = 0, Event = 1, Sleep = 2, Debug = 4 };

class PowerCutController : public Component, public Singleton<PowerCutController> {
    COMPONENT(PowerCutController, Component);

public:
    struct EmissiveOverride {
        std::shared_ptr<Material> material; // for lamps, signs and windows
        Color blackoutEmission{0, 0, 0, 1}; // its glow in the dark
        RECORD(EmissiveOverride);
    };

    static bool IsPowerCut(); // always false where there is no controller
    static void SetReason(PowerCutReason reason, bool on);

protected:
    void Awake() override;
    void Start() override;
    void Update() override;

private:
    void FindLamps();
    void Apply(bool dark);
    void SwitchLights(bool dark);

    // Set in the scene
    std::vector<Ref<GameObject>> mainLights, emergencyLights; // rooms, or single lamps: all lights in them
    std::vector<EmissiveOverride> emissiveOverrides;
    std::string powerOffTag = "EnableWhenPowerOff"; // for objects that are only there in the dark
    Sound powerDownSound, powerUpSound;
    float cueFadeOut = 0.15f;

    struct Lamp {
        Ref<Light> light;
        float intensity = 0;
    };
    struct Glow {
        Ref<Renderer> renderer;
        size_t slot = 0;
        Color blackoutEmission;
    };
    std::vector<Lamp> _lamps, _emergencyLamps;
    std::vector<Glow> _glows;
    uint32_t _reasons = 0;
    bool _flickering = false;
    SoundHandle _cue;
};
