#include "game/menus/PlayersPanel.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/menus/PlayerKickItem.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"

#include <algorithm>

COMPONENT_CLASS(PlayersPanel) { PRIVATE_FIELDS(itemTemplate, emptyText, hostOnly, closedToggle); }

void PlayersPanel::Awake() {
    _itemTemplate->gameObject.SetActive(false);
    _closedToggle->changed.Add(this, &MyNetworkManager::SetClosedToNewPlayers);
}

void PlayersPanel::OnEnable() {
    _closedToggle->SetOnSilently(MyNetworkManager::ClosedToNewPlayers());
    _hostOnly->SetActive(NetworkServer::IsActive());
    StartRoutine(RefreshAgainAndAgain());
}

Routine PlayersPanel::RefreshAgainAndAgain() {
    for (;;) {
        Refresh();
        co_await RealSeconds{0.5};
    }
}

// Rows keep their places, and newcomers are added at the end.
void PlayersPanel::Refresh() {
    std::vector<PlayerController*> others = GameManager::GetAllPlayerControllers();
    std::erase_if(others, [](PlayerController* player) { return player->IsLocalPlayer(); });
    std::erase_if(_items, [&](const Ref<PlayerKickItem>& item) {
        bool stays = std::ranges::find(others, item->Player().Get()) != others.end();
        if (!stays) Destroy(item->gameObject);
        return !stays;
    });
    for (PlayerController* player : others) {
        auto item = std::ranges::find(_items, player, [](const auto& each) { return each->Player().Get(); });
        if (item == _items.end()) {
            item = _items.insert(item, Instantiate(*_itemTemplate, _itemTemplate->transform.Parent()));
            (*item)->gameObject.SetActive(true);
        }
        (*item)->Bind(*player, NetworkServer::IsActive());
    }
    _emptyText->SetActive(others.empty());
}
