/*
 * Fills a friend's row and joins the lobby stored in it; the list initialises the same row again
 * on every refresh.
 */
#include "game/menus/lobbies/FriendJoinItem.h"

#include "engine/services/PlayersPlatform.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/SteamAvatar.h"
#include "game/services/SteamManager.h"
#include "game/words/ShownName.h"

COMPONENT_CLASS(FriendJoinItem) {
    PRIVATE_FIELDS(avatar, name);
    OPERATION(Join);
}

void FriendJoinItem::Init(uint64_t friendId, uint64_t lobbyId) {
    _friendId = friendId;
    _lobbyId = lobbyId;
    // Markup in a friend's name then shows as plain characters.
    _name->readsTags = false;
    _name->text = ShownName(SteamManager::Platform()->NameOf(friendId));
    _avatar->Show(friendId);
}

void FriendJoinItem::Join() {
    // Lobby 0 means that none is known.
    if (SteamLobby* lobby = SteamLobby::Instance(); lobby && _lobbyId != 0) lobby->JoinLobby(_lobbyId);
}
