#pragma once

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/notices/TipPanel.h"
#include "game/session/testing/SessionCrew.h"
#include "game/words/LocalizedText.h"

// Whether this member is being shown the tip.
inline bool IsTold(SessionMember& member, const std::string& tip) {
    return member.Do([&] {
        const auto* panel = GameObject::Find<TipPanel>();
        return panel && panel->canvasGroup->alpha == 1 && panel->label->Id() == tip;
    });
}

// The last tip on the panel, even if it is gone.
inline std::string LastTip(SessionMember& member) {
    return member.Do([] { return GameObject::Find<TipPanel>()->label->Id(); });
}
