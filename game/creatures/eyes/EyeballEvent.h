// Eyes open in the pockets that the crew has dug into the egg, and stare. A blow with a tool drives one off; once all
// are gone, the event is over. If eyes stay open to the end, their pockets heal.
//
// The server keeps the sockets. Every peer has its own eyes, with the sockets' numbers.
#pragma once

#include "engine/objects/Routine.h"
#include "game/events/WorldEvent.h"
#include "game/terrain/queries/EggRecessCache.h"

#include <deque>
#include <optional>

class CreatureVoice;
class EggTerrainSync;
class Eyeball;

class EyeballEvent : public WorldEvent {
    COMPONENT(EyeballEvent, WorldEvent);

public:
    enum class Msg : uint8_t { Open, Close = 2, Struck, Healed, Replay };

    bool ServerCanRun() const override { return eyeballPrefab && !FindSockets(1).empty(); }

    const std::vector<Ref<Eyeball>>& Eyes() const { return _local; } // on this peer; some are null

protected:
    void Awake() override;
    void Update() override;
    void OnServerBegin() override;
    void OnServerEnd() override;
    void ServerReplayTo(Connection& client) override;
    void OnClientMessage(Connection& sender, WireReader& reader) override;
    void OnEventStopped() override;
    void OnEventMessage(WireReader& reader) override;

private:
    struct Socket {
        Vector3 centre, outward;
        float radius = 0;
        float distance = 1e9f; // to the nearest player at the time it was found
        bool isSeen = false;   // at that time
        bool isClosed = false; // its eye was driven off
    };
    struct Healing {
        Socket socket;
        size_t index;
        int run; // the one in which it was open
    };

    Routine OpenWhenScanned();
    bool CanBeSeen(const Socket& socket, Vector3 hole) const;
    std::optional<Socket> FitEye(const EggRecessSpot& pocket, const std::vector<Vector3>& heads,
                                 const std::vector<Vector3>& holes) const;
    std::vector<Socket> FindSockets(size_t most = SIZE_MAX) const;
    void PickSockets();
    void OpenEyes();
    Routine LiveOut();
    Routine HealSockets();
    Routine HealSocket(Healing healing);
    float ScaleOf(const Socket& socket) const;
    void Tell(Msg message, size_t index);

    Eyeball* ReadEye(WireReader& reader, uint32_t index, bool isReplay);

    // Set in the scene
    Ref<Eyeball> eyeballPrefab;
    Ref<EggTerrain> terrain;
    EggRecessCache recesses;
    Vector2Int countRange{4, 9}; // depending on how hot the egg is
    float pocketFill = 0.8f;     // how much of it the eye fills
    Vector2 emergeDelayRange{0, 1.2f};
    float scanWaitTimeout = 1.5f;
    Ref<EggTerrainSync> terrainSync;
    float socketHealAmount = 0.35f, healRadiusScale = 1;
    float socketCoolFraction = 0.6f; // of the egg's warmth there
    float healDelay = 0.5f;
    float lifetimeSeconds = 20;
    Ref<CreatureVoice> voice;

    // On the server.
    std::vector<Socket> _sockets;
    int _run = 0;
    std::deque<Healing> _toHeal; // continues after the end
    RoutineHandle _healer, _opening, _living;

    std::vector<Ref<Eyeball>> _local; // on every peer
};
