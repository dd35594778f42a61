// A player's hands, pockets and hotbar, on every peer's copy of the player.
//
// On the owner's peer it aims, picks up, uses and throws. Everything is shown at once and requested from the server
// through the player's NetworkItemSync, whose answer counts. The selected slot's item is in the hands, the others are
// in their pockets. One more slot contains what was put away at a station.
//
//     PlayerItemHolder.cpp          the frame: interact, use, throw, drop
//     PlayerItemHolder_Pose.cpp     the item in front of the body, the hands on the item
//     PlayerItemHolder_Pockets.cpp  slots, including the server's version of them
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundDefinition.h"
#include "game/notices/Tips.h"
#include "game/player/Interactable.h"
#include "game/player/items/HoldContext.h"
#include "game/player/items/HoldHand.h"
#include "game/player/items/PlayerAim.h"

#include <array>
#include <optional>
#include <span>

class Animator;
class HeldItem;
class NetworkItemSync;
class Player;
class PlayerCharacter;
class PlayerHandIK;
class SatchelItem;

class PlayerItemHolder : public Component {
    COMPONENT(PlayerItemHolder, Component);

public:
    static constexpr int HotbarSlotCount = 4, StationSlot = 4, SlotCount = 5;
    using Slots = std::array<Ref<HeldItem>, SlotCount>;

    // The player's input in a frame.
    struct Input {
        bool use = false, secondaryUse = false; // held
        bool usePressed = false, secondaryUsePressed = false;
        bool interact = false; // pressed
        bool drop = false, dropHeld = false, dropReleased = false;
        float scroll = 0;
        int slot = -1; // whose key was pressed
    };

    void SetPlayer(Player& player);
    Player* GetPlayer() const { return _player.Get(); }

    // Call once a frame
    void UpdateHolder(Quaternion cameraRotation, Vector3 cameraPosition, const Input& input);
    void UpdateHolderRemote(Quaternion cameraRotation);
    void UpdateSeated(Quaternion cameraRotation, Vector3 cameraPosition, const Input& input); // at a station
    void UpdateLate(); // after the body has been posed

    HeldItem* CurrentItem() const { return _currentItem.Get(); }
    bool IsHoldingItem() const { return bool(_currentItem); }
    bool HasItems() const;                      // in the hands or in pockets
    bool IsHandUsedByItem(HoldHand hand) const; // by the item in the hands, with one grip or two
    bool HasFreeHand() const {
        return !IsHandUsedByItem(HoldHand::Right) || !IsHandUsedByItem(HoldHand::Left);
    }
    // How to empty the hands; no key if they are.
    Tips::Tip WhyNoHand() const {
        return {!_currentItem ? "" : CanTakeAnotherItem() ? "Tip_HandNeeded" : "Info_HandsFull"};
    }
    bool CanTakeAnotherItem() const;
    bool CanTake(const HeldItem& item) const;
    float InteractRange() const { return interactRange; }
    float ThrowCharge01() const;
    double VainKeyTime() const { return _vainKeyTime; } // when a key without any effect was last pressed
    std::optional<Vector3> GetSightOrigin(const HeldItem& item) const; // from where its holder sees it

    // Where the players themselves see what they are holding, and how large.
    struct InView {
        Vector3 position;
        float scale;
    };
    InView SeenFrom(Vector3 eye) const;
    static void BringIntoView(); // only while cameras draw

    const PlayerAim& Aim() const { return _aim; }
    bool TryInteract(); // from a seat: only if something can be used or taken

    // Hands
    void PickUp(HeldItem& item);
    void Drop(Vector3 velocity = {}); // and asks the server
    void PutDown(Vector3 place);      // within reach
    void DropLocal(Vector3 velocity);
    void ForceDropLocal(); // the server took the item away
    void ReleaseItemLocal(HeldItem& item); // silently: the server has taken it, and it might not fall
    void CancelCharge();
    void RequestWearSatchel(SatchelItem& satchel);
    void Reach(const Interactable& used); // visible to everybody
    void PlayInteractionHand(const Interactable& used);

    // Pockets
    int UnlockedSlots() const;
    int SelectedSlot() const { return _selectedSlot; }
    int HighlightedSlot() const { return _scrollSlot >= 0 ? _scrollSlot : _selectedSlot; }
    int FirstFreeSlot() const; // -1 if there is none
    HeldItem* SlotItem(int slot) const;
    int PocketSlotOf(const HeldItem* item) const;
    void RequestSelectSlot(int slot);
    bool EmptyHands(); // into a free pocket; false if that isn't possible
    bool PutAwayForStation();
    void TakeOutAfterStation();
    void DropStationItem();
    bool HasStationItem() const { return bool(_pocketItems[StationSlot]); }
    void ForgetItem(const HeldItem& item);
    // Applies the server's version of the slots. With `takeMissing`, also items that weren't here before.
    void ApplySlotsLocal(HeldItem* hand, const Slots& slots, int selected, bool takeMissing);

protected:
    void OnDestroy() override;

private:
    // Input
    void UpdateHotbarInput(Input& input);
    void UpdateThrowCharge(const Input& input);
    void TakeUses(const Input& input);
    void Perform(const AimTarget& target);
    void DispatchItemUse();
    void StopUses();
    void ReleaseThrow();
    void LetFall(Vector3 velocity);
    Vector3 GetDropVelocity() const;
    std::optional<Vector3> GetVelocityOntoAim() const;
    Vector3 GetThrowVelocity() const;
    void PlayDropSound(float speed, Vector3 position) const;

    // Pose
    void DriveHeldItem();
    void ShowEffort() const;
    HoldContext BuildHoldContext(const HeldItem& item);
    float CrouchBlend();
    Vector3 ClampToArmReach(const HeldItem& item, ItemPose pose) const;
    Vector3 KeepFromEyes(const HeldItem& item, ItemPose pose) const;
    void SetHandIK(const HeldItem& item, ItemPose pose);
    void UpdateInteractionHand();

    // Slots
    void TakeIntoHands(HeldItem& item);
    void LetGoWithHands();
    void SelectSlotLocal(int slot);
    void SwapHand(int nextFrom, int previousTo);
    void SwapStationSlot();
    void LetGoIfStray(HeldItem* item);
    void ReleasePocketLocal(int slot);
    void KeepPocketItemsWithBody();

    // Set in content
    Ref<PlayerHandIK> handIK;
    Ref<GameObject> motorTransform, modelTransform;
    Ref<NetworkItemSync> networkSync;
    Ref<PlayerCharacter> playerCharacter;
    float holdHeight = 1.2f, holdForward = 0.3f, wallCheckOriginHeight = 1.5f;
    Vector3 crouchOffset{0, -0.5f, 0};
    float crouchBlendTime = 0.2f;
    float interactRange = 2.5f;
    float dropTossSpeed = 3, upwardBias = 0.5f;
    float throwChargeTime = 0.6f, throwMaxSpeed = 12, tapMaxDuration = 0.15f, throwUpwardArc = 0.25f;
    std::shared_ptr<SoundDefinition> dropSound;
    Vector2 dropPitchRange{0.9f, 1.4f}, dropVolumeRange{0.6f, 1};
    float scrollSettleSeconds = 0.12f, pickupBlendSpeed = 8, reachFraction = 0.95f;

    Ref<Player> _player;
    Ref<HeldItem> _currentItem;
    Slots _pocketItems; // the selected one's entry is empty
    int _selectedSlot = 0, _scrollSlot = -1;
    double _scrollCommitTime = 0;
    Ref<HeldItem> _stationDropSent;

    PlayerAim _aim{*this};
    double _vainKeyTime = -1e9;
    bool _use = false, _secondaryUse = false, _wasUsing = false, _wasSecondaryUsing = false;
    float _scroll = 0;
    bool _chargingThrow = false;
    float _throwChargeTimer = 0;

    float _pickupBlend = 1;
    ItemPose _grabbedAt;
    Vector3 _posedAtMotor, _sightOrigin;
    Vector3 _pushedBack; // by walls, from where the player sees the item
    int64_t _sightFrame = -10;
    float _crouchBlend = 0;

    struct Gesture { // a hand's, to a button or a lever
        HoldHand hand = HoldHand::Right;
        bool closes = false;
        Ref<GameObject> target; // can move during the gesture
        float rotationWeight = 1, secondsLeft = 0;
    } _gesture;
};
