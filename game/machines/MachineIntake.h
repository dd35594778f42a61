// Lets players put what a machine buys onto its belt by using the machine. Tools go into a shredder only by throwing
// them, so that nobody loses one by a key, unless an event wants them shredded.
#pragma once

#include "engine/objects/Event.h"
#include "game/player/Interactable.h"

class BadgeReader;
class HeldItem;

class MachineIntake : public Interactable {
    COMPONENT(MachineIntake, Interactable);

public:
    // Asked on any peer whether an event wants this item shredded now: whoever knows sets the answer.
    static Event<const HeldItem&, bool&>& IsToBeShredded();

    std::string PromptKey() const override;
    bool CanInteract(PlayerItemHolder& holder) override;
    const char* WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Update() override;

private:
    bool WantsBadgeOf(const PlayerItemHolder& holder) const;
    bool Buys(const HeldItem* item) const;
    bool IsNear(const PlayerItemHolder& holder) const;
    bool IsExitMeant(const PlayerItemHolder& holder) const;
    bool LiesAt(const Ref<GameObject>& place, bool isGoods) const;

    // Set in content.
    Ref<GameObject> belt, exit; // some give nothing back
    Ref<BadgeReader> reader;
    bool shreds = false; // deposits; else it buys what buckets hold
    std::string noBadgeTip, wantsTip;

    float _timer = 0;
    Ref<HeldItem> _lastHeld; // by the local player, until told about it
};
