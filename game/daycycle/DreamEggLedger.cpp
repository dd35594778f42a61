#include "game/daycycle/DreamEggLedger.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SavePart.h"
#include "game/services/Achievements.h"

DESCRIBE_RECORD(DreamEggEntry, steamId, eggsCracked)
DESCRIBE_RECORD(DreamSaveData, entries)
COMPONENT_CLASS(DreamEggLedger) { COMMAND(CmdCrackedEgg, AnyClient); }

namespace {
uint64_t LocalId() {
    const Player* player = Player::Local();
    return player && player->playerController ? player->playerController->steamId.Get() : 0;
}
bool IsDreamTime() { return BreakManager::IsSleepPhase() && !BreakManager::GasTriggered(); }

// The real seconds in which the fastest of players crack so many.
float LeastSecondsFor(int eggs) {
    constexpr float HitSeconds = 0.08f;
    float seconds = 0;
    for (int i = 0; i < eggs; ++i)
        seconds += DreamEggLedger::EggRespawnDelay + float(DreamEggLedger::ExtraHits(i)) * HitSeconds;
    return seconds;
}

SavePart s_dreams(SaveMember::dreams, &DreamEggLedger::Instance);
}

void DreamEggLedger::Awake() {
    if (const DreamEggLedger* active = Instance()) {
        LogError("[DreamEggLedger] duplicate ledger, '{}' already active, disabling '{}'",
                 active->gameObject.name, gameObject.name);
        return SetEnabled(false);
    }
    *s_instance = this;
}

void DreamEggLedger::OnServerStart() {
    BreakManager::ServerOnBedtime().Add(this, [this] { _bedtime = Time::Unscaled(); });
}

void DreamEggLedger::Update() { _nightActive &= IsDreamTime(); }

// The local dream

void DreamEggLedger::BeginDream() {
    if (_nightActive) return;
    _nightActive = true;
    _dreamEggs = 0;
    _lifetimeBase = SyncedLifetime(LocalId());
}

void DreamEggLedger::ReportCrackedEgg() {
    ++_dreamEggs;
    Send<&DreamEggLedger::CmdCrackedEgg>();
}

int DreamEggLedger::SyncedLifetime(uint64_t player) const {
    const int* eggs = _lifetime.Find(player);
    constexpr int Most = 1'000'000'000; // a host can send any number, and more are added
    return eggs ? std::min(*eggs, Most) : 0;
}

int DreamEggLedger::LifetimeFor(uint64_t player) const {
    bool isOwnDream = player != 0 && _nightActive && player == LocalId();
    return isOwnDream ? _lifetimeBase + _dreamEggs : SyncedLifetime(player);
}

// The server's count

// Each egg is worth money, so players can't crack them while awake, or faster than they appear and break.
void DreamEggLedger::CmdCrackedEgg(Connection& sender) {
    const PlayerController* player = PlayerController::Of(&sender);
    uint64_t id = player ? uint64_t(player->steamId) : 0;
    bool dreams = id != 0 && player->player && player->player->IsSleepingInBed();
    if (!dreams || !IsDreamTime() || BreakManager::IsChill()) return;
    int& tonight = _tonight[id];
    if (Time::Unscaled() - _bedtime < double(LeastSecondsFor(tonight))) return;
    ++tonight;
    _lifetime.Set(id, SyncedLifetime(id) + 1);
    Achievements::ServerAddStatBatched(&sender, "DREAM_EGGS", 1);
}

int DreamEggLedger::TonightCount(uint64_t player) const {
    const int* eggs = _tonight.Find(player);
    return eggs ? *eggs : 0;
}

DreamSaveData DreamEggLedger::GetSaveData() const {
    DreamSaveData data;
    for (const auto& [player, eggs] : _lifetime) data.entries.push_back({player, eggs});
    return data;
}

void DreamEggLedger::LoadSaveData(const DreamSaveData& data) {
    _lifetime.Clear();
    _tonight.Clear();
    for (const DreamEggEntry& entry : data.entries)
        if (entry.steamId != 0) _lifetime.Set(entry.steamId, entry.eggsCracked);
    _dreamEggs = 0;
    _lifetimeBase = SyncedLifetime(LocalId());
}
