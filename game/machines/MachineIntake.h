// Lets players put things that a machine buys onto its belt by using the machine. Tools can only be thrown into a
// shredder, so that nobody loses one by pressing a key, unless an event needs them shredded.
#pragma once

#include "engine/objects/Event.h"
#include "game/player/Interactable.h"

class BadgeReader;
class HeldItem;

class MachineIntake : public Interactable {
    COMPONENT(MachineIntake, Interactable);

public:
    // Asks, on any peer, whether an event needs this item shredded now; listeners set the answer.
    static Event<const HeldItem&, bool&>& IsToBeShredded();

    std::string PromptKey() const override;
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Update() override;

private:
    bool WantsBadgeOf(const PlayerItemHolder& holder) const;
    bool Buys(const HeldItem* item) const;
    bool IsNear(const PlayerItemHolder& holder) const;
    bool IsExitMeant(const PlayerItemHolder& holder) const;
    bool LiesAt(const Ref<GameObject>& place, bool isGoods) const;
    Vector3 PlaceFor(const HeldItem& item) const;

    // Set in content.
    Ref<GameObject> belt, exit; // some don't return anything
    Ref<BadgeReader> reader;
    bool shreds = false; // buys deposits; otherwise whatever buckets contain
    std::string noBadgeTip, wantsTip;

    float _timer = 0;
    Ref<HeldItem> _lastHeld; // by the local player, until they have been told about it
};
