// Arms come out of the pockets that the crew has dug into the egg. They seize anyone who comes near, pull them under,
// and spit them out of another hole. After a while they go back in.
//
// The server decides where the arms are and whom they get. Every peer has its own arms, which follow the server's
// messages; a seized player is moved by their own client.
//
//     TentacleEvent.cpp         from the eruption to the end
//     TentacleEvent_Hunt.cpp    what each arm does
//     TentacleEvent_Holes.cpp   where arms can be, and how they move there
//     TentacleEvent_Arms.cpp    the arms that players see
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/objects/Routine.h"
#include "game/events/WorldEvent.h"
#include "game/terrain/queries/EggRecessCache.h"

class CreatureVoice;
class Player;
class Tentacle;

class TentacleEvent : public WorldEvent {
    COMPONENT(TentacleEvent, WorldEvent);

public:
    enum class Msg : uint8_t { Erupt, Aim, Seize, Throw, Emerge, Retract, Relocate };

    struct Arm {
        Vector3 anchor, outward; // its root, below the pocket
        float scale = 1, emergeDelay = 0, roll = 0, retractDelay = 0;
        RECORD(Arm);

        // On the server: the player it reaches for, or holds
        Ref<Player> victim;
        uint32_t victimId = 0; // 0: nobody
        bool isSeizing = false, isUnderEgg = false;
        double movesAt = 0;
    };

    bool ServerCanRun() const override; // there must be somewhere for an arm to come out

    // On this peer, with the numbers that the messages use
    const std::vector<Ref<Tentacle>>& Arms() const { return _local; }

protected:
    void Awake() override;
    void Update() override;
    std::string BeginAnnouncementId() const override { return "Tentacle"; }
    void OnServerBegin() override;
    void OnServerEnd() override;
    void ServerReplayTo(Connection& client) override;
    void OnEventStopped() override;
    void OnEventMessage(WireReader& reader) override;

private:
    using Pockets = std::vector<EggRecessSpot>;

    // The run
    Routine EruptWhenScanned();
    void Erupt();
    void WriteArms(WireWriter& writer) const;
    Routine LiveOut();
    int CountSeized() const;
    void LetGoAtEnd(size_t index);
    void Tell(Msg message, size_t arm);
    void TellOf(Msg message, size_t arm, uint32_t netId);

    // The hunt
    Routine Hunt(size_t index);
    Player* FindVictim(const Arm& arm) const;
    Routine Grab(size_t index, Ref<Player> victim);
    Until Holding(Ref<Player> victim, float seconds) const;
    void Throw(size_t index, Vector3 velocity);
    void Release(Arm& arm);

    // The holes
    void FindUsablePockets();
    bool IsTooCentral(const EggRecessSpot& pocket) const;
    bool HasClearShot(const EggRecessSpot& pocket) const;
    Vector3 EruptionDirection(const EggRecessSpot& pocket) const;
    void KeepNearPlayers(Pockets& pockets, int wanted) const;
    void Place(Arm& arm, const EggRecessSpot& pocket) const;
    float ScaleWithin(float scale) const; // limited to the sizes allowed for arms
    Pockets FreePockets(size_t index) const;
    bool MoveArm(size_t index, bool towardPlayers, bool underground);
    Routine Relocate(size_t index, bool towardPlayers);
    static double MomentIn(Vector2 seconds); // a random one from now

    // The arms that players see
    Tentacle* LocalArm(size_t index) const;
    Tentacle& SpawnArm(const Arm& arm, bool emerges);
    void ReadErupt(WireReader& reader);
    void ReadThrow(size_t index, WireReader& reader);
    void ReadRelocate(size_t index, WireReader& reader);
    void AimAt(Tentacle& arm, uint32_t netId);
    void Seize(size_t index, uint32_t netId);
    void PullUnder(size_t index);
    void MoveUnderground(size_t index, const Arm& to);
    Routine MoveAbove(size_t index, Arm to, int generation);

    // Set in the scene
    Ref<Tentacle> tentaclePrefab;
    Ref<EggTerrain> terrain;
    EggRecessCache recesses;
    float minShellFraction = 0.2f; // pockets nearer the egg's middle than this share of its size are unsuitable
    float clearShotDistance = 3;   // free space needed in front of a pocket
    std::vector<std::string> clearShotMask; // layers that block it
    float alignToPocketNormal = 0;          // 0: straight away from the egg's middle
    Vector2Int countRange{2, 5};            // depending on how hot the egg is
    float pocketFill = 0.8f;                // how much of it the arm's root fills
    Vector2 scaleClamp{0.5f, 2};
    float burialRadii = 0.6f; // how deep the root is
    Vector2 emergeDelayRange{0, 1.4f}, retractDelayRange{0, 1.4f};
    float scanWaitTimeout = 1.5f;
    bool grabEnabled = true;
    float grabRange = 6; // for an arm of the usual size
    float searchInterval = 0.3f, reachTime = 0.4f, displayDuration = 1, swallowDuration = 1;
    float blinkAt = 0.66f, ejectAt = 0.45f; // as shares of the time to go in, and to come out
    float regrabCooldown = 0.8f;            // of the arm
    float regrabImmunity = 10;              // of the player
    float playerThrowSpeed = 9, throwUpBias = 0.85f, playerRecoverDelay = 2.5f;
    float emergencyReleaseDistance = 2.5f; // from the hole, for those who are inside at the end
    float playerProximityBias = 0.75f;     // how much arms prefer holes near players
    Vector2 relocateIntervalRange{7, 14};
    bool relocateAfterGrab = true, ejectFromNewHole = true;
    float minArmSeparation = 4, occupiedRadius = 1.5f;
    float lifetimeSeconds = 20, windDownTimeout = 12;
    Ref<CreatureVoice> voice;

    // On the server
    std::vector<Arm> _arms;
    OrderedMap<uint32_t, double> _grabbableAt; // by player, after a release; outlives the event
    Pockets _usable;
    int _tooCentral = 0, _noClearShot = 0; // among the pockets that were found
    bool _grabbing = false, _warnedNoRelocation = false;

    // On every peer
    std::vector<Ref<Tentacle>> _local, _leaving; // those of the last event, until they are gone
    std::vector<float> _localRetractDelays;
    std::vector<RoutineHandle> _localMoves;
    Ref<Player> _localVictim; // this client's own player
    size_t _victimArm = 0;
    int _generation = 0; // of arms; anything begun for an older one does nothing
};
