// Things that players mistake for a device: a door for the badge reader next to it, a sign for the button below.
// Pressing there uses the device, or the one that is meant of several. Without a device, it says how it opens, or what
// it is for.
#pragma once

#include "game/player/Interactable.h"

#include <vector>

class DeviceStandIn : public Interactable {
    COMPONENT(DeviceStandIn, Interactable);

public:
    std::string PromptKey() const override { return Meant().PromptKey(); }
    bool CanInteract(PlayerItemHolder& holder) override {
        return !devices.empty() && Meant().CanInteract(holder);
    }
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override {
        return devices.empty() ? Tips::Tip{tip} : Meant().WhyNot(holder);
    }
    void Interact(PlayerItemHolder& holder) override;

private:
    Interactable& Meant() const;

    // Set in content.
    std::vector<Ref<Interactable>> devices;
    std::string tip;
};
