#include "game/hud/ComputerInView.h"

#include "game/player/InteractionStation.h"
#include "game/player/Player.h"

bool ComputerInView() {
    const Player* player = Player::Local();
    return player && player->CurrentStation() && player->CurrentStation()->LookDrivesCursor();
}
