#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "game/player/Player.h"

void Player::ServerSleepGas() {
    SERVER_ONLY();
    NOT_BUILT("bodies that fall asleep");
    _isAsleepServer = true;
}

void Player::ServerSleepInBed(Vector3 /*sleepPoint*/, float /*autoWakeDuration*/, bool /*tweenOntoBed*/) {
    SERVER_ONLY();
    NOT_BUILT("bodies that lie down in a bed");
    _sleepingInBed = true;
    _isAsleepServer = true;
}

void Player::ServerWakeUp() {
    SERVER_ONLY();
    _sleepingInBed = false;
    _isAsleepServer = false;
}
