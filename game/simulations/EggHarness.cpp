#include "game/simulations/EggHarness.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrainSync.h"

COMPONENT_CLASS(EggHarness) { PRIVATE_FIELDS(shellSync, shell, terrainSync, egg); }

void EggHarness::Awake() {
    auto need = [this](bool isThere, const char* name) {
        if (!isThere) LogError("{}: '{}' is not assigned.", GetClass().name, name);
    };
    need(bool(_shellSync), "_shellSync");
    need(bool(_shell), "_shell");
    need(bool(_terrainSync), "_terrainSync");
    need(bool(_egg), "_egg");
}

void EggHarness::BindCommand(const char* name, void (*begin)(EggHarness& self)) {
    DebugConsole::RegisterCommand(name, [self = Ref<EggHarness>(this), begin](std::string_view) {
        if (!self) return;
        begin(*self);
        LogInfo("[{}] {}", self->GetClass().name, self->Status());
    });
}

bool EggHarness::MayBegin() {
    if (_running) return false;
    if (!NetworkServer::IsActive())
        _status = "host only";
    else if (!_shellSync || !_shell || !_terrainSync || !_egg)
        _status = "missing egg references";
    else
        return true;
    return false;
}

void EggHarness::Finish(std::string status) {
    _running = false;
    _status = std::move(status);
    LogInfo("[{}] {}", GetClass().name, _status);
}

int EggHarness::PeelLooseShell() {
    _shell->CollectPeelableChunkIds(_ids);
    NetworkIdentity* peeler = Player::Local() ? &Player::Local()->Identity() : nullptr;
    for (int id : _ids) _shellSync->RequestPeelChunk(id, peeler);
    return int(_ids.size());
}

int EggHarness::HitShell(Vector3 centre, float radius, float threshold) {
    _shell->CollectActiveChunkIds(_ids);
    int hits = 0;
    for (int id : _ids) {
        Vector3 place;
        if (!_shell->TryGetChunkWorldCenter(id, place) || Distance(place, centre) > radius) continue;
        _shellSync->RequestHitChunk(id, threshold);
        ++hits;
    }
    return hits;
}

void EggHarness::Dig(Vector3 point, float weight, float radius, Vector3 normal) {
    constexpr uint8_t AllTypes = 255;
    _terrainSync->RequestDig(point, weight, radius, normal, AllTypes);
}

Vector3 EggHarness::SurfaceIn(Vector3 direction) const {
    return _egg->transform.ToWorldPoint(_egg->GetOuterPoint(direction));
}
