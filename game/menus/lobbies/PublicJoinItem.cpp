/*
 * Shows a stranger's game as prepared by the public list, and joins it on request.
 */
#include "game/menus/lobbies/PublicJoinItem.h"

#include "game/hosting/SteamLobby.h"
#include "game/menus/lobbies/PublicGamesList.h"
#include "game/words/ShownName.h"

COMPONENT_CLASS(PublicJoinItem) {
    PRIVATE_FIELDS(name, details);
    OPERATION(Join);
}

void PublicJoinItem::Bind(uint64_t lobbyId, const std::string& hostName, const std::string& details) {
    _lobbyId = lobbyId;
    _name->readsTags = false;
    std::string name = ShownName(hostName);
    // A name with nothing visible in it would leave the row blank.
    _name->text = name.empty() ? "?" : name;
    _details->text = details;
}

void PublicJoinItem::Join() {
    SteamLobby* lobby = SteamLobby::Instance();
    if (!lobby || _lobbyId == 0) return;
    // Noted first, so that a failure can be matched to this lobby however soon it comes.
    PublicGamesList::NoteJoining(_lobbyId);
    lobby->JoinLobby(_lobbyId);
}
