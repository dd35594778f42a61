#include "game/session/JoinSync.h"

#include "engine/objects/GameObject.h"

#include <algorithm>

std::vector<JoinSync*> JoinSync::All() {
    std::vector<JoinSync*> parts = GameObject::FindAll<JoinSync>();
    std::stable_sort(parts.begin(), parts.end(),
                     [](JoinSync* a, JoinSync* b) { return a->JoinStep() < b->JoinStep(); });
    return parts;
}

// The client is told what to expect before any of it arrives.
void JoinSync::SendWorldTo(Connection& client) {
    std::vector<JoinSync*> parts = All();
    for (JoinSync* part : parts) part->ServerExpectReplay(client);
    for (JoinSync* part : parts) part->SyncToClient(client);
}
