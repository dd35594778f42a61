// A way that is nailed shut: boards in front of a door, or over a hole without one. The crew knocks out the nails
// with a hammer. A board without nails falls, and behind the last one the way is free. The world remembers how far
// each nail is out.
//
//     BoardedDoor.cpp         nails, hits and opening
//     BoardedDoor_Pieces.cpp  the flying and falling pieces on each peer
//     BoardedDoorSave.cpp     saving
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/audio/SoundFX.h"
#include "game/broadcast/music/MusicMoments.h"
#include "game/effects/HitEffectProfile.h"

#include <deque>

class DoorBoard;
class DoorNail;
class Rigidbody;
class SwingDoor;

struct BoardedDoorSaveData {
    std::string doorId;
    std::vector<int32_t> nailHits;
    RECORD(BoardedDoorSaveData);
};

struct AllBoardedDoorsSaveData {
    std::vector<BoardedDoorSaveData> doors;
    RECORD(AllBoardedDoorsSaveData);
};

class BoardedDoor : public NetworkComponent {
    COMPONENT(BoardedDoor, NetworkComponent);

public:
    const std::string& SaveId() const { return saveId; }
    SwingDoor* Door() const { return door.Get(); } // null for boards over a hole
    int Hits(int nail) const;
    bool IsNailOut(int nail) const { return Hits(nail) >= hitsPerNail; }
    float NailProgress(int nail) const { return Clamp01(float(Hits(nail)) / float(hitsPerNail)); }
    bool IsCleared() const; // all boards are off

    // Can be called on any peer; the server decides.
    void RequestHitNail(int nail) { Send<&BoardedDoor::CmdHitNail>(nail); }
    void RequestToggle();

    // On the server. Doors missing in a save are nailed shut again.
    static AllBoardedDoorsSaveData CollectSaveData();
    static void ApplySaveData(const AllBoardedDoorsSaveData* data);

protected:
    void Awake() override;
    void OnServerStart() override { ServerFitList(); }
    void OnClientStart() override { Refresh(); }

private:
    void CheckSetup() const;
    void BindNails();
    bool IsBoardOff(int board) const;

    void ServerFitList();
    void CmdHitNail(Connection& sender, int32_t nail);
    void CmdToggle(Connection& sender, bool seenOpen);
    void ServerNoteOpening();
    void ServerRestore(const std::vector<int32_t>* hits);
    void RpcPlayOpenedMusic();

    void OnHitsChanged(SyncChange change, int nail, const uint8_t& before, const uint8_t& now);
    void Refresh();
    void PopNail(const DoorNail& nail);
    void DropBoard(const DoorBoard& board);
    Rigidbody& MakeDebris(const GameObject& source, float mass);

    // Set in the scene.
    bool coverOnly = false; // boards over a hole, without a door
    Ref<SwingDoor> door;
    std::vector<Ref<DoorBoard>> boards;
    int hitsPerNail = 3;
    float nailPullDistance = 0.03f; // how far a nail sticks out before it flies off
    float nailPopSpeed = 2;
    Sound nailPopSound, boardFallSound;
    std::shared_ptr<HitEffectProfile> nailPopEffect, boardFallEffect;
    float debrisLifetime = 20;
    std::string debrisLayerName = "Debris";
    Vector3 boardPopVelocity; // in the door's space
    std::string openedAnnouncementId = "SecretDoorOpened";
    MusicMoment openedMusic = MusicMoment::None;
    std::string saveId;

    SyncList<uint8_t> _nailHits{this, &BoardedDoor::OnHitsChanged};
    std::vector<Ref<DoorNail>> _nails; // board by board
    std::vector<int> _nailBoard;       // the board that each is in
    std::deque<Ref<GameObject>> _debris;
    bool _openedThisRun = false;
};
