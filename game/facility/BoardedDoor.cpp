#include "game/facility/BoardedDoor.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/devtools/PlaytestReport.h"
#include "game/facility/DoorBoard.h"
#include "game/facility/DoorNail.h"
#include "game/facility/SwingDoor.h"
#include "game/player/items/ClientHands.h"
#include "game/services/Achievements.h"

#include <algorithm>

COMPONENT_CLASS(BoardedDoor) {
    FIELDS(coverOnly, door, boards, hitsPerNail, nailPullDistance, nailPopSpeed, nailPopSound, boardFallSound,
           nailPopEffect, boardFallEffect, debrisLifetime, debrisLayerName, boardPopVelocity,
           openedAnnouncementId, openedMusic, saveId);
    COMMAND(CmdHitNail, AnyClient);
    COMMAND(CmdToggle, AnyClient);
    RPC(RpcPlayOpenedMusic);
}

void BoardedDoor::Awake() {
    CheckSetup();
    BindNails();
}

void BoardedDoor::CheckSetup() const {
    auto complain = [&](bool wrong, const char* what) {
        if (wrong) LogError("[BoardedDoor] '{}' {}", gameObject.name, what);
    };
    complain(!coverOnly && !door, "has no 'door' and Cover Only is off");
    complain(coverOnly && door, "is Cover Only but has a door assigned");
    complain(saveId.empty(), "has no 'saveId'");
    complain(!nailPopEffect || !boardFallEffect, "is missing Nail Pop or Board Fall Effect");
    complain(boards.empty(), "has no boards");
    if (Layers::Number(debrisLayerName) < 0)
        LogError("[BoardedDoor] '{}': layer '{}' doesn't exist", gameObject.name, debrisLayerName);
}

void BoardedDoor::BindNails() {
    for (size_t i = 0; i < boards.size(); ++i) {
        if (!boards[i]) {
            LogError("[BoardedDoor] '{}' has an empty slot at boards[{}].", gameObject.name, i);
            continue;
        }
        const std::string& name = boards[i]->gameObject.name;
        if (boards[i]->Nails().empty()) LogError("[BoardedDoor] Board '{}' has no nails", name);
        for (const auto& nail : boards[i]->Nails()) {
            if (!nail) {
                LogError("[BoardedDoor] Board '{}' has an empty nail slot.", name);
                continue;
            }
            nail->Bind(*this, int(_nails.size()));
            _nails.push_back(nail);
            _nailBoard.push_back(int(i));
        }
    }
}

// Progress

int BoardedDoor::Hits(int nail) const {
    return nail >= 0 && size_t(nail) < _nailHits.Size() ? _nailHits[size_t(nail)] : 0;
}

bool BoardedDoor::IsBoardOff(int board) const {
    bool hasNails = false;
    for (size_t i = 0; i < _nails.size(); ++i) {
        if (_nailBoard[i] != board) continue;
        if (!IsNailOut(int(i))) return false;
        hasNails = true;
    }
    return hasNails;
}

bool BoardedDoor::IsCleared() const {
    for (size_t i = 0; i < boards.size(); ++i)
        if (boards[i] && !IsBoardOff(int(i))) return false;
    return true;
}

void BoardedDoor::RequestToggle() {
    if (door) Send<&BoardedDoor::CmdToggle>(door->IsOpen());
}

// On the server

void BoardedDoor::ServerFitList() {
    while (_nailHits.Size() < _nails.size()) _nailHits.Add(0);
    while (_nailHits.Size() > _nails.size()) _nailHits.RemoveAt(_nailHits.Size() - 1);
}

void BoardedDoor::CmdHitNail(Connection& sender, int32_t nail) {
    if (nail < 0 || size_t(nail) >= _nails.size() || IsNailOut(nail)) return;
    if (!ClientHands::Strike(sender, {SwingToolKind::Hammer}, transform.Position())) return;
    _nailHits.Set(size_t(nail), uint8_t(Hits(nail) + 1));
    if (!coverOnly || !IsCleared()) return;
    ServerNoteOpening();
    Achievements::ServerGrantCrew("COLD_CASE");
}

void BoardedDoor::CmdToggle(Connection& sender, bool seenOpen) {
    if (coverOnly || !door || !IsCleared() || !ClientHands::Reach(sender, transform.Position())) return;
    if (seenOpen != door->IsOpen()) return; // somebody else was faster
    door->ServerToggle(false);
    if (seenOpen || !door->IsOpen()) return;
    ServerNoteOpening();
    Achievements::ServerGrantCrew("STAFF_ONLY");
}

// The first opening in a world's life is announced.
void BoardedDoor::ServerNoteOpening() {
    bool isFirst =
        !_openedThisRun && (openedAnnouncementId.empty() || PAHistory::TimesSaid(openedAnnouncementId) == 0);
    _openedThisRun = true;
    if (isFirst) {
        PlaytestReport::Milestone("opened_" + saveId);
        if (openedMusic != MusicMoment::None) Send<&BoardedDoor::RpcPlayOpenedMusic>();
    }
    PADirector::ServerAnnounceOnce(openedAnnouncementId);
}

void BoardedDoor::RpcPlayOpenedMusic() { MusicDirector::PlayMoment(openedMusic); }
