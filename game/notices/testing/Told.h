#pragma once

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/notices/TipPanel.h"
#include "game/session/testing/SessionCrew.h"
#include "game/words/LocalizedText.h"

// Whether a member reads this tip at the moment.
inline bool IsTold(SessionMember& member, const std::string& tip) {
    return member.Do([&] {
        const auto* panel = GameObject::Find<TipPanel>();
        return panel && panel->canvasGroup->alpha == 1 && panel->label->Id() == tip;
    });
}

// What the panel told last, also when it is gone.
inline std::string LastTip(SessionMember& member) {
    return member.Do([] { return GameObject::Find<TipPanel>()->label->Id(); });
}
