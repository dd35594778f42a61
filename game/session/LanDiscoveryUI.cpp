#include "game/session/LanDiscoveryUI.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/hud/LoadingScreen.h"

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

// Joining ended the search. Who is back here did not get in.
void LANDiscoveryUI::Update() {
    if (std::exchange(_isOld, false)) UpdateServerList(); // once, however many answers came in this frame
    bool joins = LoadingScreen::Current().IsVisible();
    if (std::exchange(_joins, joins) && !joins && lanDiscovery) lanDiscovery->StartSearching();
}

// Servers answer again and again. Only news may replace the buttons, as one of them may be pressed right now.
void LANDiscoveryUI::UpdateServerList() {
    if (_shown == lanDiscovery->DiscoveredServers) return;
    _shown = lanDiscovery->DiscoveredServers;
    for (Transform* item : std::vector(serverItemHolder->transform.Children()))
        if (item->gameObject.IsActiveSelf()) Destroy(item->gameObject);
    for (const LANDiscovery::Response& server : _shown) {
        GameObject& item = Instantiate(*serverItem, &serverItemHolder->transform);
        item.SetActive(true);
        item.GetInChildren<Button>()->clicked.Add(this, [this, server] {
            LoadingScreen::Current().Show("Loading_Connecting");
            lanDiscovery->JoinLAN(server);
        });
        item.GetInChildren<UiText>()->text = server.uri.host;
    }
}
