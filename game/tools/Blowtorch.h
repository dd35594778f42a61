// Lights dynamite, and nothing else.
#pragma once

#include "game/player/items/PressedItem.h"

class Dynamite;

class Blowtorch : public PressedItem {
    COMPONENT(Blowtorch, PressedItem);

public:
    bool HasActionTarget() const override { return FindTarget(); }
    HoverOutlineTarget* GetActionPreview() const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    ItemPose ComputeHold(const HoldContext& context) override;

protected:
    void OnTurned(bool on) override;

private:
    Dynamite* FindTarget() const;
    bool IsStickAStepAway() const; // a step too far away, or hidden behind something
    void CmdIgnite(Connection& sender, Ref<NetworkIdentity> target);

    // Set in content
    Ref<GameObject> flame; // visible while it burns
    Sound flameStartSound, flameLoopSound;
    float igniteRange = 1.5f, igniteRadius = 0.15f;

    SoundHandle _roar;
    Vector3 _aimOrigin, _aimDirection;
};
