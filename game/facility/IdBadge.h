// A player's badge on its cord. It rests in a pocket, flies into a badge reader, stays there while the cord unrolls
// behind the player, and flies back. After a few metres, the cord holds the player back; if they keep pulling, or
// fall, the badge comes out by itself.
//
// The owner's peer moves it at once; the others are told through the PlayerDeviceSync.
//
//     IdBadge.cpp       the badge and its movements
//     IdBadge_Cord.cpp  what the cord does to its owner
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

class BadgeReader;
class Player;
class PlayerItemHolder;
class TetherRope;
class UiText;

class IdBadge : public Component {
    COMPONENT(IdBadge, Component);

public:
    enum class State : int32_t { Pocketed, Inserting, InReader, Returning };

    static IdBadge* Of(const PlayerItemHolder& holder); // the badge of the player with these hands

    State CurrentState() const { return _currentState; }
    bool IsPocketed() const { return _currentState == State::Pocketed; }
    bool IsReturning() const { return _currentState == State::Returning; }
    bool IsInReader() const { return _currentState == State::InReader; }
    Player* OwnerPlayer() const { return _ownerPlayer.Get(); }
    BadgeReader* CurrentReader() const { return _currentReader.Get(); }
    bool Reaches(const BadgeReader& reader) const; // with some tolerance for slow connections
    float ReturnSlideDuration() const { return returnDelay + slideDuration; } // until it has left the slot

    void InsertIntoReader(BadgeReader& reader);
    void ReturnFromReader();
    void SnapToReader(BadgeReader& reader);
    void SnapToPocket();

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    struct Pose {
        Vector3 position;
        Quaternion rotation;
    };

    Routine Init();
    void RefreshName();
    void Show(bool shown);
    bool IsPocketVisible() const;
    Pose PocketPose() const;
    Pose CurrentPose() const;
    void Place(Pose pose);
    void Begin(State state);
    void BeginPhase(int phase, Pose from);
    bool Fly(float seconds, Pose target); // returns true when it arrives
    void UpdateInserting();
    void UpdateReturning();

    bool IsOwn() const;
    void HoldOwner(bool holds);
    bool IsReaderInSight() const;
    void CheckTautCord();
    void CheckAutoEject();
    void TakeAlong();

    // Set by the player's template.
    float approachDuration = 0.25f; // between the pocket and the slot
    float slideDuration = 0.2f;     // inside the slot
    float returnDelay = 0.15f;
    Ref<UiText> nameText;
    Ref<GameObject> stowTarget,
        stowBoneB; // the pocket, relative to one of the two bones that move it, and the other bone
    Ref<TetherRope> tetherRope;
    Ref<GameObject> tetherOrigin;           // the part of the player that the cord holds
    float tetherRadius = 5;                 // how far the player can move freely
    float autoEjectLengthMultiplier = 1.5f; // times that radius; 0: never
    Sound tetherTautSound;
    float tetherTautResoundDelay = 0.6f, tetherTipCooldown = 120;

    State _currentState = State::Pocketed;
    bool _isShown = true;
    Ref<Player> _ownerPlayer;
    Ref<BadgeReader> _currentReader;
    int _tweenPhase = 0;
    float _tweenElapsed = 0;
    Pose _tweenStart;
    Pose _pocketOnBoneB; // relative to that bone, in the template's pose
    bool _tetherWasTaut = false;
    double _nextTetherTautSoundAt = 0;
};
