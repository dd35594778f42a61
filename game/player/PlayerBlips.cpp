#include "game/player/PlayerBlips.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "game/player/Player.h"

#include <algorithm>

COMPONENT_CLASS(PlayerBlips) {
    FIELDS(egg, blipTemplate, showDistance, headOffset, playerColors, refreshInterval);
}

void PlayerBlips::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = refreshInterval;
    Rebuild();
}

// A player keeps the same colour, near or far.
void PlayerBlips::Rebuild() {
    std::vector<Player*> players = Player::All();
    std::ranges::sort(players, {}, &Player::NetId);
    size_t shown = 0;
    for (size_t i = 0; i < players.size(); ++i) {
        Vector3 head = players[i]->WorldPosition() + Vector3(0, headOffset, 0);
        if (head.Flat().Length() > showDistance) continue;
        if (shown == _pool.size()) _pool.emplace_back(Instantiate(*blipTemplate, &transform));
        GameObject& blip = *_pool[shown++];
        blip.transform.SetLocalPosition(egg->transform.ToLocalPoint(head));
        blip.GetInChildren<Renderer>(true)->Overrides().Set("_EmissionColor",
                                                            playerColors[i % playerColors.size()]);
        blip.SetActive(true);
    }
    for (; shown < _pool.size(); ++shown) _pool[shown]->SetActive(false);
}
