// A crew member in the world, owned by the client that plays it.
//
// The owner's copy reads input, moves the body and looks through its eyes. The others receive the body's pose through
// a NetworkTransform; and through this component, 30 times a second, its view direction and stance.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/input/PlayerInputActions.h"
#include "game/player/motor/CharacterState.h"

#include <optional>
#include <vector>

class Camera;
class HeldItem;
class InteractionStation;
class PlayerItemHolder;
class PlayerCamera;
class PlayerCharacter;
class PlayerAcidTrip;
class PlayerController;
class PlayerPillEffects;
class PlayerVoiceChat;
class NetworkRagdollSync;
class RagdollCorpseClone;
class RagdollStateController;

class Player : public NetworkComponent {
    COMPONENT(Player, NetworkComponent);

public:
    float stickLookSpeed = 1800; // at full deflection, in mouse pixels per second
    float stickLookExponent = 2;
    float spawnSleepDuration = 1.5f; // how long a new character sleeps
    float wakeRecoveryDelay = 1;     // from opening the eyes to standing up
    // Players who fall for this long, faster than this speed, go limp until a while after landing.
    float fallRagdollTime = 0.5f, fallRagdollMinFallSpeed = 1, fallRagdollGroundTime = 1;

    static Player* Local();            // this machine's own; null until it exists
    static bool IsAtScreen();          // of a computer or an arcade game, which replaces the HUD
    static std::vector<Player*> All(); // on this peer, in the order they joined

    Ref<PlayerController> playerController; // null until it is known here

    void SetPlayerControllerNetId(uint32_t netId) { _playerControllerNetId = netId; }
    void ServerTeleport(Vector3 position, Quaternion rotation);
    void ServerRecoverTo(Vector3 position, Quaternion rotation); // the same, and puts it on its feet
    // Puts each player at the next of these places, as far as they go.
    static void ServerPlace(const std::vector<Player*>& players, const std::vector<Ref<GameObject>>& places);
    void Unstuck(); // back to the player's own quarters

    // Sleep, on the server: Player_Sleep.cpp. At night, only the new day wakes a player.
    void ServerSleepGas();
    void ServerSleepInBed(Vector3 sleepPoint, float autoWakeDuration, bool tweenOntoBed,
                          Quaternion sleepRotation = {}); // facing the pillow
    void ServerKnockOut(float duration, Vector3 impulse = {}, Vector3 impulseWorldPoint = {});
    void ServerWakeUp();

    // Falls, on the server: Player_Ragdoll.cpp.
    void ServerRagdoll(float duration, Vector3 impulse = {}, Vector3 impulseWorldPoint = {});
    static Event<const Connection*>& ServerFell(); // who was knocked over
    void ServerLeadToLost(const HeldItem& item);   // which something took from the player and then released

    // For the local player: goes limp now, until it gets up.
    void GoRagdollLocal(bool fromRest = false, bool keepsThings = false);
    void ApplyRecovery();
    void FallOver();                                        // head over heels, and gets up by itself
    void PlaceLocal(Vector3 position, Quaternion rotation); // even if limp or seated
    Event<> Placed;                                         // teleported

    // For the local player: what a creature does to it.
    void BeginTentacleHold(GameObject& captorTip, bool passThroughWorld);
    bool RetargetTentacleHold(GameObject& captorTip); // to another tip; false if nothing is holding it
    void TentacleBlindAfter(float delay);
    void EndTentacleHold(Vector3 velocity, float recoverDelay); // throws the player

    // For the local player: Player_Station.cpp.
    void RequestExitStation();
    bool StationClaims(const InputAction& action) const; // a key that the station itself uses

    Vector3 WorldPosition() const; // where the body is, even if it is limp
    Transform& GrabAnchor() const; // whatever grabs a player holds this
    bool IsRagdolled() const;      // limp, or not yet back on its feet
    bool IsOutOfBody() const;      // by the acid pill
    bool IsDetached() const;       // the same on the owner's peer, until it wakes up in its body
    bool IsAsleepStanding() const { return _asleepStanding; } // on the owner's peer
    PlayerCharacter* GetCharacter() const { return _character.Get(); }
    PlayerCamera* GetCamera() const { return _camera.Get(); }
    PlayerItemHolder* GetItemHolder() const { return _itemHolder.Get(); }
    PlayerPillEffects* GetPillEffects() const { return _pillEffects.Get(); }
    PlayerVoiceChat* GetVoiceChat() const { return _voiceChat.Get(); }
    Camera* ViewCamera() const;
    void SetSpectatorLook(bool on) const; // while its owner sees it from outside, as in cutscenes
    Quaternion ViewRotation() const;      // where it is looking, as known here
    InteractionStation* CurrentStation() const { return _station.Get(); } // null while on its feet
    void OnStationEntered(InteractionStation& station);                   // for the station
    void OnStationExited(InteractionStation& station);
    bool IsAsleep() const { return _isAsleepServer; }
    bool IsSleepingInBed() const { return _sleepingInBed; }
    bool ServerAwakeAfterSpawn() const {
        return (_spawnIntroStarted || spawnSleepDuration <= 0) && !_isAsleepServer && !IsRagdolled();
    }
    // The owner's input; null on other peers, and until the player has been set up.
    PlayerInputActions::GameplayActions* GameplayInput() {
        return _inputActions ? &_inputActions->Gameplay : nullptr;
    }
    bool IsInputReady() const { return _inputActions.has_value(); }

protected:
    void Awake() override;
    void OnAuthorityGained() override;
    void Update() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    // Setting up
    Routine InitWhenPlayerControllerAssigned();
    std::string MissingController() const;
    void Initialize();
    void InitStep(const char* step, const std::function<void()>& action);
    void InitializeLocal();
    void CmdBeginSpawnIntro();

    // Asleep
    void CheckKnockout();
    void SleepFrame();
    void GoUnconsciousLocal(bool standing, bool keepsThings);
    void PutThingsAway();
    void LetGo(bool keepsThings); // of seats, and of what it is holding
    Routine LeadToLost(Ref<HeldItem> item, float seconds);
    void TargetLeadToLost(Connection&, uint32_t itemNetId);
    Routine WakeLocal();
    void TargetSleep(Connection&, bool standing, bool trackFall);
    void TargetSleepInBed(Connection&, Vector3 sleepPoint, Quaternion sleepRotation, bool tweenOntoBed,
                          bool standing);
    void TargetKnockOut(Connection&, Vector3 impulse, Vector3 impulseWorldPoint);
    void TargetWakeUp(Connection&);
    void TrackGasFall();
    void CmdReportGasFall(float drop);

    // Limp
    void FinishRecovery();
    void CheckFall();
    Routine LieAfterFall();
    Routine RecoverAfterDelay(float delay);
    Routine Blind(float delay);
    void TargetRagdoll(Connection&, float duration, Vector3 impulse, Vector3 impulseWorldPoint);
    void TargetRecoverTo(Connection&, Vector3 position, Quaternion rotation);

    // At a station
    void StationFrame();
    void FollowSeat();
    void PinToSeat();
    void PlaceStationHands();
    Vector2 ReadStationMove() const;
    int ReadStationMovePresses() const;

    // Input
    Vector2 ReadLook();
    bool ReadSprint(Vector2 move);
    bool ReadCrouch();
    float ReadScroll(const InputAction& action);
    CharacterInput ReadCharacterInput();
    void UpdateItems(); // and the hands that use them

    // On other peers
    void UpdateRemote();
    void RelayCameraState();
    void CmdSendCameraState(Quaternion rotation, uint8_t stance, bool sprinting);
    void RpcReceiveCameraState(Quaternion rotation, uint8_t stance, bool sprinting);

    void CmdUnstuck();
    void TargetTeleport(Connection&, Vector3 position, Quaternion rotation);

    Sync<uint32_t> _playerControllerNetId{this};
    Sync<bool> _sleepingInBed{this};
    Sync<bool> _isAsleepServer{this}; // or knocked out

    // On the server.
    double _knockoutWakeTime = -1; // in GameTime; negative: none
    bool _gasFallArmed = false;    // a fall in the sleep gas can still be reported

    // On the owner's peer.
    bool _asleepStanding = false;
    bool _spawnIntroPassOutPending = false;           // the next time it passes out is on entering the world
    bool _waitingForRecovery = false;                 // the view still follows the limp body
    RoutineHandle _wake, _fall, _recovery, _blinding; // one of each at most
    float _fallingTimer = 0;
    double _fallSuppressedUntil = 0;
    struct GasFall {
        float top, lastHeight;
    };
    std::optional<GasFall> _gasFall;

    Ref<RagdollStateController> _ragdoll;
    Ref<NetworkRagdollSync> _ragdollSync;
    Ref<InteractionStation> _station;
    Ref<PlayerItemHolder> _itemHolder;
    Ref<PlayerCharacter> _character;
    Ref<PlayerPillEffects> _pillEffects;
    Ref<PlayerVoiceChat> _voiceChat;
    Ref<PlayerAcidTrip> _acidTrip;
    Ref<RagdollCorpseClone> _corpse;
    Ref<PlayerCamera> _camera;
    std::optional<PlayerInputActions> _inputActions;
    bool _initialized = false; // until then, frames do nothing
    bool _spawnIntroStarted = false;

    // Buttons that toggle instead of being held. They switch off if nobody reads them for a frame.
    bool _sprintLatched = false, _crouchLatched = false;
    int64_t _sprintReadFrame = -1, _crouchReadFrame = -1;
    bool _crouchHeldThroughExit = false; // when leaving a station; ignored until released
    float _notches = 0;                  // the part of one by which a wheel has been turned

    double _cameraStateSendTimer = 0;

    // The owner's latest message.
    Quaternion _remoteCameraRotation, _remoteCameraTarget;
    Stance _remoteStance = Stance::Stand;
    bool _remoteSprinting = false;
};
