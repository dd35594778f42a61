// Something that players use by aiming at it and pressing the interact input: levers, doors, beds, readers. It is
// used on the player's own peer; if it changes the world, it sends its own request from there.
//
//     class Lever : public Interactable {
//         void Interact(PlayerItemHolder& holder) override { _device->Request(); }
//     };
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/notices/Tips.h"
#include "game/player/items/HoldHand.h"

#include <string>

class PlayerItemHolder;

enum class HandReachStyle { Hold, Pulse }; // on the target the whole time, or for the first half of it
ENUM(HandReachStyle);

class Interactable : public Component {
    COMPONENT(Interactable, Component);

public:
    Transform* HandTarget() const; // where the hand reaches; null: no gesture
    HoldHand InteractHand() const { return hand; }
    float RangeOverride() const { return rangeOverride; } // 0: the holder's own range
    HandReachStyle HandStyle() const { return _handReachStyle; }
    bool HandCloses() const { return _handCloses; } // around a handle; otherwise its fingertips touch it
    float HandReachDuration() const { return _handReachDuration; }
    float HandRotationWeight() const { return _handRotationWeight; }
    HoldHand HandFor(const PlayerItemHolder* holder) const; // the hand that makes the gesture

    virtual bool UsesFreeHand() const { return false; }      // instead of one holding an item
    virtual std::string PromptKey() const { return prompt; } // what it does, as a text's key
    void SetPrompt(const char* key) { prompt = key; }
    virtual bool CanInteract(PlayerItemHolder&) { return true; } // false: it is ignored as a target
    // Why the player can't use it; no key if the reason is visible.
    virtual Tips::Tip WhyNot(const PlayerItemHolder&) const { return {}; }
    virtual bool TellsWhyNotAtOnce() const { return false; } // before they try: nobody would guess it
    virtual void Interact(PlayerItemHolder& holder) = 0;

protected:
    void Awake() override;

private:
    Ref<GameObject> handTarget;
    HoldHand hand = HoldHand::Right;
    float rangeOverride = 0;
    std::string prompt = "Prompt_Interact";
    HandReachStyle _handReachStyle = HandReachStyle::Hold;
    float _handReachDuration = 0.3f, _handRotationWeight = 1;
    bool _handCloses = false;
};
