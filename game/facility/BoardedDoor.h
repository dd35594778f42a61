// A way that is nailed shut: boards before a door, or over a hole without one. The crew knocks out the nails with
// a hammer; a board without nails falls, and behind the last one the way is free. How far each nail is out, the
// world keeps.
//
//     BoardedDoor.cpp          nails, hits and opening
//     BoardedDoor_Pieces.cpp   what each peer sees fly and fall
//     BoardedDoorSave.cpp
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
    SwingDoor* Door() const { return door.Get(); } // none behind a cover
    int Hits(int nail) const;
    bool IsNailOut(int nail) const { return Hits(nail) >= hitsPerNail; }
    float NailProgress(int nail) const { return Clamp01(float(Hits(nail)) / float(hitsPerNail)); }
    bool IsCleared() const; // all boards are off

    // On any peer; the server decides.
    void RequestHitNail(int nail) { Send<&BoardedDoor::CmdHitNail>(nail); }
    void RequestToggle() { Send<&BoardedDoor::CmdToggle>(); }

    // On the server. What a save doesn't know is nailed shut again.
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
    void CmdToggle(Connection& sender);
    void ServerNoteOpening();
    void ServerRestore(const std::vector<int32_t>* hits);
    void RpcPlayOpenedMusic();

    void OnHitsChanged(SyncChange change, int nail, const uint8_t& before, const uint8_t& now);
    void Refresh();
    void PopNail(const DoorNail& nail);
    void DropBoard(const DoorBoard& board);
    Rigidbody& MakeDebris(const GameObject& source, float mass);

    // Set in the scene.
    bool coverOnly = false; // boards over a hole
    Ref<SwingDoor> door;
    std::vector<Ref<DoorBoard>> boards;
    int hitsPerNail = 3;
    float nailPullDistance = 0.03f; // how far one sticks out before it flies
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
    std::vector<int> _nailBoard;       // which board each is in
    std::deque<Ref<GameObject>> _debris;
    bool _openedThisRun = false;
};
