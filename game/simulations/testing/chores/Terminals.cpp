#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

// The badge stays in until everything is paid for.
Routine Unlock(Worker& me, std::string id, bool& isOpen) {
    isOpen = false;
    for (Ref<GarageTerminal> terminal : GameObject::FindAll<GarageTerminal>()) {
        if (terminal->TerminalId() != id) continue;
        if ((isOpen = terminal->IsUnlocked())) co_return;
        me.Note("pays at '" + id + "'");
        Ref<BadgeReader> reader = terminal->gameObject.GetInChildren<BadgeReader>();
        co_await me.WalkTo(reader->transform.Position() + reader->transform.Forward() * 0.9f);
        bool isIn = false;
        co_await me.Use(reader, isIn);
        for (double end = Time::Now() + 4; isIn && Time::Now() < end && !terminal->IsUnlocked();)
            co_await Seconds{0.2};
        co_await me.TakeBadge();
        isOpen = terminal->IsUnlocked();
        co_return;
    }
}
