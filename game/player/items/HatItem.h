// A hat. Players put it on by aiming at it; it then follows the wearer's head on each peer, and sways a little in the
// wearer's own view.
//
//     HatItem.cpp       on the ground, worn, and where it is
//     HatItem_Sway.cpp  how it sways
#pragma once

#include "engine/math/Ease.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"
#include "game/player/Interactable.h"
#include "game/player/items/HoldContext.h"
#include "game/player/items/IWorldInfo.h"

class Collider;

class HatItem : public Interactable, public IWorldInfo {
    COMPONENT(HatItem, Interactable);

public:
    std::string PromptKey() const override { return "Prompt_Wear"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

    bool ShowInfo() const override { return !_isWorn; }
    std::string GetInfoTitle() const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

    bool IsWorn() const { return _isWorn; }
    bool RemovedAtDayRollover() const { return _removedAtDayRollover; }
    bool RequiresBareHead() const { return _requiresBareHead; }
    bool IsLike(const HatItem& other) const { return _itemNameKey == other._itemNameKey; }
    const Sound& WearSound() const { return _wearSound; }

    // For the wearer. `firstPersonView` is the view of the wearer's own eyes, and null on other peers.
    void AttachTo(Transform& headBone, GameObject* firstPersonView, bool animate);
    void SetFirstPersonView(GameObject* view) { _firstPersonView = view; }
    void Detach();

    static void FollowAll(); // call once a frame, when heads and cameras are in place

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    ItemPose OnHead() const;
    ItemPose BeforeEyes() const;
    void LayDown();
    void Follow();
    void BeginPicture();
    void EndPicture();

    void ResetSway();
    void UpdateSway();

    std::string _itemNameKey, _worldInfoKey;
    Vector3 _headPositionOffset, _headRotationOffset;
    Vector3 _firstPersonPositionOffset, _firstPersonRotationOffset;
    float _swayMoveAmount = 0.015f, _swayLookAmount = 0.03f; // for each m/s, and each degree per second
    float _swayFrequency = 2.2f, _swayMaxOffset = 0.05f, _swayMaxTilt = 12;
    float _wearDuration = 0.35f;
    Ease _wearEase = Ease::OutCubic;
    bool _removedAtDayRollover = false, _requiresBareHead = false;
    Sound _wearSound;

    bool _isWorn = false;
    std::vector<Ref<Collider>> _colliders;
    Ref<GameObject> _headBone, _firstPersonView;
    ItemPose _wornFrom;
    float _wearBlend = 1;
    Tween _wearing;
    std::optional<ItemPose> _beforePicture;

    struct Sway {
        Vector3 offset, offsetVelocity, tilt, tiltVelocity; // tilts in degrees
        Vector3 viewVelocity, viewAngularVelocity;          // smoothed, relative to the view
        std::optional<ItemPose> lastView;
    } _sway;
};
