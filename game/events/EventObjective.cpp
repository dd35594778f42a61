#include "game/events/EventObjective.h"

#include <algorithm>

static PeerLocal<std::vector<IEventObjective*>> s_all;
static PeerLocal<Event<>> s_changed;

namespace EventObjectives {

std::vector<IEventObjective*> All() { return *s_all; }

void Register(IEventObjective& objective) {
    if (std::find(s_all->begin(), s_all->end(), &objective) == s_all->end()) s_all->push_back(&objective);
}

void Unregister(IEventObjective& objective) { std::erase(*s_all, &objective); }

Event<>& Changed() { return *s_changed; }
void RaiseChanged() { Changed().Raise(); }
}
