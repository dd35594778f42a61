#include "game/scaffold/ScaffoldFooting.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/scaffold/ScaffoldManager.h"

COMPONENT_CLASS(ScaffoldFooting) { COMMAND(CmdReportScaffoldPiece); }

void ScaffoldFooting::Awake() { _character = gameObject.GetInChildren<PlayerCharacter>(true); }

void ScaffoldFooting::Update() {
    if (!IsOwner() || !_character) return;
    const Collider* ground = _character->GroundedCollider();
    const auto* piece = ground ? ground->gameObject.GetInParents<ScaffoldVisual>() : nullptr;
    int pieceId = piece ? piece->PieceId() : -1;
    if (pieceId == _pieceId) return;
    _pieceId = pieceId;
    Send<&ScaffoldFooting::CmdReportScaffoldPiece>(pieceId);
}

void ScaffoldFooting::CmdReportScaffoldPiece(int pieceId) {
    if (ScaffoldManager* scaffold = ScaffoldManager::Instance())
        scaffold->ServerSetPlayerStandingOn(NetId(), pieceId);
}

void ScaffoldFooting::OnServerStop() {
    if (ScaffoldManager* scaffold = ScaffoldManager::Instance()) scaffold->ServerClearPlayer(NetId());
}
