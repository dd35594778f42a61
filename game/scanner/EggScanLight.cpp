/*
 * Fades the scanner's lights with the use of the stations and points them at the patch that the
 * arm aims at. LateUpdate keeps the fade in _on and brightens everything by the rig's flash; while
 * _on is above 0, Aim samples the rim of the scan cone on the egg and has Cover fit both lights
 * round it. The egg answers in its own space, and the lights need world space, so each point
 * passes through EggToWorld.
 */
#include "game/scanner/EggScanLight.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "game/scanner/ResourceScannerApp.h"
#include "game/scanner/ScanCone.h"
#include "game/scanner/ScannerArm.h"
#include "game/scanner/ScannerRig.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(EggScanLight) {
    FIELDS(spot, lensBeam, lensGlow, arm, lensGlowStrength, lensGlowIdle, standoff, hiddenTolerance,
           ringSamples, innerAngleShare, intensity, lensIntensity, flashBoost, fadeTime);
    type.order = 1; // after the arm
}

void EggScanLight::LateUpdate() {
    const ScannerRig* rig = ScannerRig::Instance();
    if (!rig || !arm->IsReady()) return;
    _on =
        MoveTowards(_on, ResourceScannerApp::AnyStationInUse() ? 1 : 0, Time::Delta() / Max(fadeTime, 0.01f));
    float boost = LerpUnclamped(1, flashBoost, rig->Flash01());
    // The glow has no off state: at the default values it is 0.3 when nobody is there, 3 in use,
    // and 12 at a full flash.
    lensGlow->Overrides().Set("_EmissionStrength", lensGlowStrength * boost * Lerp(lensGlowIdle, 1, _on));
    spot->SetEnabled(_on > 0);
    lensBeam->SetEnabled(_on > 0);
    if (_on > 0) Aim(*rig, _on * boost);
}

void EggScanLight::Aim(const ScannerRig& rig, float brightness) {
    const EggMeshGenerator& egg = arm->Egg();
    Vector3 surface = egg.GetOuterPoint(arm->AimDir());
    std::vector<Vector3> rim = ScanRim(egg, arm->AimDir(), rig.ConeRadiusDeg(), std::max(ringSamples, 8));
    for (Vector3& point : rim) point = arm->EggToWorld().Point(point);

    Vector3 normal = arm->EggToWorld().Direction(egg.GetSurfaceNormal(arm->AimDir())).Normalized();
    Cover(*spot, SpotPlace(surface, normal), rim, -normal);
    Vector3 deepest = arm->EggToWorld().Point(surface * (1 - rig.ScanDepthFrac()));
    // Cover has just set the range to reach the rim only. This must follow it, so that the light
    // also gets to the bottom of the scan: at a depth of 0.25, that is the surface point moved a
    // quarter of the way to the egg's middle.
    spot->range = Max(spot->range, Distance(spot->transform.Position(), deepest));
    spot->intensity = brightness * intensity;

    Cover(*lensBeam, arm->Beam().origin, rim, arm->Beam().direction);
    lensBeam->intensity = brightness * lensIntensity;
}

// On the lens's side of the surface, or right above the surface where the egg hides it from the lens.
Vector3 EggScanLight::SpotPlace(Vector3 surface, Vector3 normal) const {
    const EggMeshGenerator& egg = arm->Egg();
    Vector3 lens = arm->Beam().origin, lensInEgg = arm->EggToWorld().Inverse().Point(lens), hit;
    // The ray leads from the lens to the aimed point. If it meets the shell further from that
    // point than the tolerance, another part of the egg is in the way.
    bool isHidden =
        egg.RaycastOuter(lensInEgg, surface - lensInEgg, lensInEgg.Length() + 2 * egg.Height(), hit) &&
        Distance(hit, surface) > hiddenTolerance;
    Vector3 place = arm->EggToWorld().Point(surface);
    return place + (isHidden ? normal : (lens - place).Normalized()) * standoff;
}

// Turns a spot light so that its cone holds the whole rim.
void EggScanLight::Cover(Light& light, Vector3 from, std::span<const Vector3> rim, Vector3 otherwise) const {
    Vector3 axis;
    // Unit vectors give each rim point the same weight, however near it is. If they cancel out,
    // there is no axis, and the caller's direction is used.
    for (Vector3 point : rim) axis += (point - from).Normalized();
    axis = axis.SqrLength() > 1e-8f ? axis.Normalized() : otherwise;
    float angle = 0, range = 0;
    for (Vector3 point : rim) {
        angle = Max(angle, Angle(axis, point - from));
        range = Max(range, Distance(point, from));
    }
    // LookRotation needs an up that isn't parallel to the axis, so a nearly upright beam takes
    // another one.
    Vector3 up = Abs(axis.y) > 0.99f ? Vector3::Forward() : Vector3::Up();
    light.transform.SetPose(from, Quaternion::LookRotation(axis, up));
    // The widest angle is measured from the axis, and a light's angle is the whole cone: 20
    // degrees give 40, of which 34 are fully lit.
    light.angle = Clamp(2 * angle, 1.0f, 179.0f);
    light.innerAngle = light.angle * innerAngleShare;
    light.range = range * 1.05f;
}
