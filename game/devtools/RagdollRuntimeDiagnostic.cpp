#include "game/devtools/RagdollRuntimeDiagnostic.h"

#include "engine/animation/ragdoll/RagdollAnimator.h"
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(RagdollRuntimeDiagnostic) { FIELDS(logInterval); }

void RagdollRuntimeDiagnostic::Start() {
    const GameObject& root = transform.Root().gameObject;
    _ragdoll = root.GetInChildren<RagdollAnimator>(true);
    bindings = root.GetInChildren<RagdollBindings>(true);
    _animator = root.GetInChildren<Animator>(true);
}

void RagdollRuntimeDiagnostic::LateUpdate() {
    if (Time::Now() < nextLogTime) return;
    nextLogTime = Time::Now() + double(logInterval);
    lastReport = BuildReport();
    LogInfo("{}", lastReport);
}

std::string RagdollRuntimeDiagnostic::BuildReport() const {
    std::string report = "=== RAGDOLL RUNTIME DIAGNOSTIC v2 ===\n";
    if (!_ragdoll || !bindings || !_animator) {
        auto presence = [](const char* label, bool isThere) {
            return fmt::format("{}: {}\n", label, isThere ? "OK" : "MISSING");
        };
        return report + presence("RagdollAnimator", bool(_ragdoll)) + presence("Bindings", bool(bindings)) +
               presence("Animator", bool(_animator));
    }
    report += fmt::format("Animator: playing={:.1f} speed={} length={:.3f}\nFixedDeltaTime: {}\n",
                          _animator->NormalizedTime(), _animator->StateSpeed(), _animator->StateLength(),
                          Time::FixedDelta);
    const std::vector<RagdollBone>& bones = _ragdoll->Bones();
    if (bones.empty()) return report + "[FAIL] Bones: EMPTY\n";
    report += fmt::format("Bones: {}\n\n", bones.size());
    report +=
        "Bone                     | Power    | SlerpSpring | SlerpDamp | SlerpMaxF  | RotErr° | PosErr  | "
        "targetRot(local)\n"
        "-------------------------|----------|-------------|-----------|------------|---------|---------|"
        "------------------\n";
    for (const RagdollBone& bone : bones)
        if (bone.animated && bone.body) report += Row(bone);
    return report + "\n=== END ===";
}

std::string RagdollRuntimeDiagnostic::Row(const RagdollBone& bone) const {
    JointDrive drive{-1, -1, -1};
    Vector3 target;
    std::string power = "none"; // the share of its full strength that the joint has
    if (bone.joint) {
        drive = bone.joint->drive;
        target = bone.joint->targetRotation.EulerAngles();
        for (const RagdollBindings::Bone& each : bindings->Bones())
            if (each.bone == bone.bone && each.power.spring > 0)
                power = FormatValue(drive.spring / each.power.spring, "P0");
    }
    Quaternion wanted = bone.target.rotation, is = bone.body->Rotation();
    float alike = Min(Abs(wanted.x * is.x + wanted.y * is.y + wanted.z * is.z + wanted.w * is.w), 1);
    float turn = alike > 0.999999f ? 0 : 2 * Acos(alike) * RadToDeg;
    return fmt::format("{:<24} | {:<8} | {:11.1f} | {:9.1f} | {:>10} | {:5.1f}°  | {:5.3f}m | "
                       "({:.1f}, {:.1f}, {:.1f})\n",
                       bone.animated->name, power, drive.spring, drive.damper,
                       drive.maxForce < 1e9f ? fmt::format("{:.1f}", drive.maxForce) : "unlimited", turn,
                       Distance(bone.target.position, bone.body->Position()), target.x, target.y, target.z);
}
