#include "game/menus/MenuMusic.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/music/MusicSource.h"
#include "game/menus/MainMenuController.h"
#include "game/notices/LoadingScreen.h"

COMPONENT_CLASS(MenuMusic) { PRIVATE_FIELDS(music); }

void MenuMusic::Awake() {
    if (*s_instance) return Destroy(gameObject); // from the last time in the menu
    *s_instance = this;
    gameObject.Persist();
}

void MenuMusic::Update() {
    if (!MainMenuController::HasRevealed()) return;
    bool inGame = NetworkClient::IsActive() || NetworkServer::IsActive();
    _music->SetPlaying(!inGame || LoadingScreen::Current().IsVisible());
}
