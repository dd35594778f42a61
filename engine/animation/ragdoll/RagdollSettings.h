// The strength of a ragdoll's muscles.
#pragma once

#include "engine/animation/ragdoll/RagdollBindings.h"
#include "engine/animation/ragdoll/RagdollProfiles.h"

class RagdollSettings : public Component {
    COMPONENT(RagdollSettings, Component);

public:
    std::shared_ptr<PowerProfile> powerProfile;

    void Apply(); // gives the profile's power to the joints

protected:
    void Awake() override { Apply(); }
};
