#include "game/menus/lobbies/FriendJoinItem.h"

#include "engine/services/PlayersPlatform.h"
#include "game/menus/lobbies/LobbyFacts.h"
#include "game/services/SteamAvatarLoader.h"
#include "game/services/SteamLobby.h"
#include "game/services/SteamManager.h"

COMPONENT_CLASS(FriendJoinItem) {
    PRIVATE_FIELDS(avatar, name);
    OPERATION(Join);
}

void FriendJoinItem::Init(uint64_t friendId, uint64_t lobbyId) {
    _lobbyId = lobbyId;
    _name->readsTags = false;
    _name->text = LobbyFacts::ShownName(SteamManager::Platform()->NameOf(friendId));
    if (std::exchange(_friendId, friendId) == friendId) return;
    _avatar->texture = nullptr;
    SteamAvatarLoader::Request(friendId,
                               [item = Ref(this), friendId](const std::shared_ptr<Texture>& picture) {
                                   if (item && picture && item->_friendId == friendId)
                                       item->_avatar->texture = picture;
                               });
}

void FriendJoinItem::Join() {
    if (SteamLobby* lobby = SteamLobby::Instance(); lobby && _lobbyId != 0) lobby->JoinLobby(_lobbyId);
}
