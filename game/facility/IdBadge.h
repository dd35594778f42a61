// A player's badge on its cord. It rests in a pocket, flies into a badge reader, stays there while the cord pays
// out behind the player, and flies back. Beyond some metres the cord holds the player; pulled further, or when
// the player falls, the badge comes out by itself.
//
// The owner's peer moves it at once; the others hear of it through the PlayerDeviceSync.
//
//     IdBadge.cpp        the badge and its ways
//     IdBadge_Cord.cpp   what the cord does to its owner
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

    static IdBadge* Of(const PlayerItemHolder& holder); // of the player with these hands

    State CurrentState() const { return _currentState; }
    bool IsPocketed() const { return _currentState == State::Pocketed; }
    bool IsInReader() const { return _currentState == State::InReader; }
    Player* OwnerPlayer() const { return _ownerPlayer.Get(); }
    BadgeReader* CurrentReader() const { return _currentReader.Get(); }
    bool Reaches(const BadgeReader& reader) const; // with some room for a slow line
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
    Pose PocketPose() const;
    Pose CurrentPose() const;
    void Place(Pose pose);
    void Begin(State state);
    void BeginPhase(int phase, Pose from);
    bool Fly(float seconds, Pose target); // true at its end
    void UpdateInserting();
    void UpdateReturning();

    bool IsOwn() const;
    void HoldOwner(bool holds);
    bool IsReaderInSight() const;
    void CheckTautCord();
    void CheckAutoEject();
    void TakeAlong();

    // Set by the player's template.
    float approachDuration = 0.25f; // between pocket and slot
    float slideDuration = 0.2f;     // in the slot
    float returnDelay = 0.15f;
    Ref<UiText> nameText;
    Ref<GameObject> stowTarget,
        stowBoneB; // the pocket, on one of the two bones that move it, and the other one
    Ref<TetherRope> tetherRope;
    Ref<GameObject> tetherOrigin;           // what of the player the cord holds
    float tetherRadius = 5;                 // how far it is free
    float autoEjectLengthMultiplier = 1.5f; // of that radius; 0: never
    Sound tetherTautSound;
    float tetherTautResoundDelay = 0.6f, tetherTipCooldown = 120;

    State _currentState = State::Pocketed;
    Ref<Player> _ownerPlayer;
    Ref<BadgeReader> _currentReader;
    int _tweenPhase = 0;
    float _tweenElapsed = 0;
    Pose _tweenStart;
    Pose _pocketOnBoneB; // seen from that bone, in the pose of the template
    bool _tetherWasTaut = false;
    double _nextTetherTautSoundAt = 0;
};
