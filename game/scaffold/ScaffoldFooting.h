// Tells the server which piece of scaffolding its player is standing on.
#pragma once

#include "engine/net/NetworkComponent.h"

class PlayerCharacter;

class ScaffoldFooting : public NetworkComponent {
    COMPONENT(ScaffoldFooting, NetworkComponent);

protected:
    void Awake() override;
    void Update() override;
    void OnServerStop() override;

private:
    void CmdReportScaffoldPiece(int pieceId);

    Ref<PlayerCharacter> _character;
    int _pieceId = -1; // -1: none
};
