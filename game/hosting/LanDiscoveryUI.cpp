#include "game/hosting/LanDiscoveryUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/notices/LoadingScreen.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(LANDiscoveryUI) { FIELDS(lanDiscovery, serverItemHolder, serverItem); }

void LANDiscoveryUI::OnEnable() {
    if (!lanDiscovery) lanDiscovery = GameObject::Find<LANDiscovery>();
    if (!lanDiscovery) return;
    lanDiscovery->OnServersUpdated.Add(this, [this] { _isOld = true; });
    lanDiscovery->StartSearching();
}

void LANDiscoveryUI::OnDisable() {
    if (!lanDiscovery) return;
    lanDiscovery->OnServersUpdated.Remove(this);
    lanDiscovery->StopSearching();
}

// Joining ended the search. If the player is back here, it failed.
void LANDiscoveryUI::Update() {
    if (std::exchange(_isOld, false)) UpdateServerList(); // once, however many answers arrived in this frame
    bool joins = LoadingScreen::Current().IsVisible();
    if (std::exchange(_joins, joins) && !joins && lanDiscovery) lanDiscovery->StartSearching();
}

// Servers keep answering, and can change what they say at any time. The buttons are kept, as the player may be
// hitting one right now, which takes three hits.
void LANDiscoveryUI::UpdateServerList() {
    const std::vector<LANDiscovery::Response>& servers = lanDiscovery->DiscoveredServers;
    for (; _items.size() > servers.size(); _items.pop_back())
        if (_items.back()) Destroy(*_items.back());
    while (_items.size() < servers.size()) _items.push_back(MakeItem(_items.size()));
    for (size_t i = 0; i < servers.size(); ++i) {
        const LANDiscovery::Response& server = servers[i];
        _items[i]->GetInChildren<UiText>()->text =
            server.wasJoined       ? LocalizationManager::Get("Menu_LastJoined", {server.Address()})
            : server.HasAnswered() ? server.uri.host
                                   : server.Address();
    }
}

GameObject& LANDiscoveryUI::MakeItem(size_t place) {
    GameObject& item = Instantiate(*serverItem, &serverItemHolder->transform);
    item.SetActive(true);
    item.GetInChildren<Button>()->clicked.Add(this, [this, place] {
        LANDiscovery::Response server = lanDiscovery->DiscoveredServers.at(place);
        LoadingScreen::Current().Show("Loading_Connecting");
        lanDiscovery->JoinLAN(server);
    });
    return item;
}
