// What a player uses by aiming at it and pressing the interact input: levers, doors, beds, readers. It is used on
// the peer of the player who does it; what changes the world sends its own request from there.
//
//     class Lever : public Interactable {
//         void Interact(PlayerItemHolder& holder) override { _device->Request(); }
//     };
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/player/items/HoldHand.h"

#include <string>

class PlayerItemHolder;

enum class HandReachStyle { Hold, Pulse }; // on the target all the time, or for the first half of it
ENUM(HandReachStyle);

class Interactable : public Component {
    COMPONENT(Interactable, Component);

public:
    Transform* HandTarget() const; // where the hand reaches; none: no gesture
    HoldHand InteractHand() const { return hand; }
    float RangeOverride() const { return rangeOverride; } // 0: the holder's own range
    HandReachStyle HandStyle() const { return _handReachStyle; }
    bool HandCloses() const { return _handCloses; } // around a handle; else its fingertips touch the target
    float HandReachDuration() const { return _handReachDuration; }
    float HandRotationWeight() const { return _handRotationWeight; }
    HoldHand HandFor(const PlayerItemHolder* holder) const; // that makes the gesture

    virtual bool UsesFreeHand() const { return false; }      // rather than one with an item in it
    virtual std::string PromptKey() const { return prompt; } // what it does, as the key of a text
    void SetPrompt(const char* key) { prompt = key; }
    virtual bool CanInteract(PlayerItemHolder&) { return true; } // else it is no target
    // What keeps the player from it, as the key of a tip; none where one sees it.
    virtual const char* WhyNot(const PlayerItemHolder&) const { return ""; }
    virtual bool TellsWhyNotAtOnce() const { return false; } // before the player tries: nobody would guess it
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
