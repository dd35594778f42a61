#include "game/hud/HudCurtain.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/Canvas.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/notices/EyelidUI.h"
#include "game/session/SessionOrder.h"

#include <array>

static PeerLocal<std::array<bool, 5>> s_closed; // by owner

// Whoever left during a cutscene had nobody to open it again.
static SessionHook s_open(SessionStep::ClientStart, "HudCurtain", [] { *s_closed = {}; });

void HudCurtain::Draw(Owner owner, bool closed) {
    constexpr int SleepScreen = 100, TheMenu = 300; // canvases below the first are about the game
    std::array<bool, 5>& isClosed = *s_closed;
    isClosed[owner] = closed;
    bool hidesAll = isClosed[Menu] || isClosed[Developer] || isClosed[Credits];
    for (Canvas* canvas : GameObject::FindAll<Canvas>(true)) {
        if (canvas->kind != Canvas::OnScreen) continue;
        const GameObject& object = canvas->gameObject;
        if (auto* speech = object.Get<ObjectiveBanner>()) {
            canvas->forcedOff = hidesAll || isClosed[Sleep];
            speech->isBehindMenu = isClosed[Menu];
        } else if (canvas->order < SleepScreen && !object.Get<EyelidUI>()) {
            canvas->forcedOff = hidesAll || isClosed[Cutscene] || isClosed[Sleep];
        } else if (canvas->order > SleepScreen && canvas->order < TheMenu) {
            canvas->forcedOff = isClosed[Menu]; // dreams, results, credits
        }
    }
}
