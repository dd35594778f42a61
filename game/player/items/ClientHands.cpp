#include "game/player/items/ClientHands.h"

#include "engine/net/Connection.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/settings/DebugConsole.h"

#include <algorithm>

namespace ClientHands {

static bool IsFree(const Connection& client) { return client.IsLocal() || DebugConsole::CheatsUnlocked(); }

static const NetworkItemSync* HandsOf(const Connection& client) {
    auto all = NetworkItemSync::ServerSyncs();
    auto hands =
        std::ranges::find_if(all, [&](const auto& each) { return each && each->Owner() == &client; });
    return hands == all.end() ? nullptr : hands->Get();
}

// The server sees players where they were a moment ago, and over a bad connection it is told about their work after
// they have moved on. Either way they are no farther away than they have moved recently. What they reach for can
// move, too.
bool Reach(const Connection& client, Vector3 place, float range) {
    constexpr float ForOthers = 4;
    if (IsFree(client)) return true;
    const NetworkItemSync* hands = HandsOf(client);
    return hands && Distance(hands->OwnerFeet() + Vector3::Up(), place) <=
                        range + ForOthers + hands->ServerCameLately();
}

bool Strike(const Connection& client, std::initializer_list<SwingToolKind> tools, Vector3 place) {
    return IsFree(client) || (FindTool(client, tools) && Reach(client, place));
}

// A tool can be back in its pocket by the time its last blow arrives.
const HeldItem* FindTool(const Connection& client, std::initializer_list<SwingToolKind> tools) {
    const NetworkItemSync* hands = HandsOf(client);
    auto strikes = [&](const HeldItem* item) {
        return item && std::ranges::any_of(tools, [&](SwingToolKind tool) { return item->StrikesAs(tool); });
    };
    const HeldItem* item = hands ? hands->ServerHeldItem() : nullptr;
    for (int slot = 0; hands && !strikes(item) && slot < PlayerItemHolder::SlotCount; ++slot)
        item = hands->ServerPocketItem(slot);
    return strikes(item) ? item : nullptr;
}
}
