// A player at a station.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/motor/PlayerCharacter.h"

void Player::OnStationEntered(InteractionStation& station) {
    _station = station;
    NOT_BUILT("players who sit: the view, the hands and the input at a station");
    const Transform* seat = station.SeatPoint();
    if (_character && seat) _character->EnterStation(seat->Position(), seat->Rotation());
}

void Player::OnStationExited(InteractionStation& station) {
    _station = nullptr;
    if (_character) _character->ExitStation(station.ExitPoint());
}
