#include "game/session/testing/SessionCrew.h"

#include "engine/data/Crypto.h"
#include "engine/data/Preferences.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/session/JoinSync.h"

#include <algorithm>

void SessionMember::MakeManager() {
    GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/PF_NetworkManager"));
    auto& manager = *object.Get<MyNetworkManager>();
    manager.kcpTransport = &transport;
    manager.onlineScene = scene;
    manager.offlineScene.clear();
}

void SessionMember::BeKnownAs(uint64_t id) {
    std::string number = std::to_string(id);
    peer.GetPreferences().Set("LocalPlayerId", number);
    peer.GetPreferences().Set("LocalPlayerKey", ToBase64(Sha256(AsBytes(number))));
}

MyNetworkManager& SessionMember::Manager() {
    return Do([] { return std::ref(*MyNetworkManager::Instance()); });
}

PlayerController* SessionMember::Player() {
    return Do([]() -> PlayerController* {
        NetworkIdentity* identity = NetworkClient::LocalPlayer();
        return identity ? identity->gameObject.Get<PlayerController>() : nullptr;
    });
}

std::string SessionMember::Error() {
    return Do([] { return LoadingScreen::Current().Error(); });
}

bool SessionMember::HasWorld() {
    return Do([] {
        std::vector<GeneratedPart*> parts = GameObject::FindAll<GeneratedPart>();
        return !SaveManager::LoadInProgress() && std::ranges::all_of(parts, &GeneratedPart::IsInitialized);
    });
}
