// The scanner's light: a beam from the arm's lens, and a spot on the part of the egg that a scan covers. It is on while
// somebody is sitting at the scanner, and flares up with each scan.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

#include <span>

class Light;
class Renderer;
class ScannerArm;
class ScannerRig;

class EggScanLight : public Component {
    COMPONENT(EggScanLight, Component);

protected:
    void LateUpdate() override;

private:
    void Aim(const ScannerRig& rig, float brightness);
    Vector3 SpotPlace(Vector3 surface, Vector3 normal) const;
    void Cover(Light& light, Vector3 from, std::span<const Vector3> rim, Vector3 otherwise) const;

    // Set in the scene.
    Ref<Light> spot, lensBeam;
    Ref<Renderer> lensGlow;
    Ref<ScannerArm> arm;
    float lensGlowStrength = 3,
          lensGlowIdle = 0.1f;     // as a share of the strength, while nobody is there
    float standoff = 6;            // how far the spot's light is from the surface
    float hiddenTolerance = 0.5f;  // by which the egg can hide the aim from the lens
    int ringSamples = 24;          // of the cone's rim
    float innerAngleShare = 0.85f; // the fully lit share of each cone
    float intensity = 20, lensIntensity = 20;
    float flashBoost = 4, fadeTime = 0.4f;

    float _on = 0; // 0 to 1
};
