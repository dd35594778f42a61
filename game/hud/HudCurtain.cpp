#include "game/hud/HudCurtain.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/Canvas.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/notices/EyelidUI.h"
#include "game/session/SessionOrder.h"

#include <array>

static PeerLocal<std::array<bool, 3>> s_closed; // by owner

// Who left in the midst of a cutscene had nobody to draw it open.
static SessionHook s_open(SessionStep::ClientStart, "HudCurtain", [] { *s_closed = {}; });

void HudCurtain::Draw(Owner owner, bool closed) {
    constexpr int FirstScreen = 100; // lower canvases tell of the game
    std::array<bool, 3>& isClosed = *s_closed;
    isClosed[owner] = closed;
    bool hidesAll = isClosed[Menu] || isClosed[Developer];
    for (Canvas* canvas : GameObject::FindAll<Canvas>(true)) {
        if (canvas->kind != Canvas::OnScreen) continue;
        const GameObject& object = canvas->gameObject;
        if (object.Get<ObjectiveBanner>())
            canvas->forcedOff = hidesAll;
        else if (canvas->order < FirstScreen && !object.Get<EyelidUI>())
            canvas->forcedOff = hidesAll || isClosed[Cutscene];
    }
}
