// Logs how well a body with physical bones follows its animation: how strong each bone's joint is, and how far the bone
// is from where it should be. Can be anywhere on the character.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>

class Animator;
class RagdollAnimator;
class RagdollBindings;
struct RagdollBone;

class RagdollRuntimeDiagnostic : public Component {
    COMPONENT(RagdollRuntimeDiagnostic, Component);

protected:
    void Start() override;
    void LateUpdate() override;

private:
    std::string BuildReport() const;
    std::string Row(const RagdollBone& bone) const;

    float logInterval = 2; // game time
    double nextLogTime = 0;
    std::string lastReport;
    Ref<RagdollAnimator> _ragdoll;
    Ref<RagdollBindings> bindings;
    Ref<Animator> _animator;
};
