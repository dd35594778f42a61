#include "game/events/damage/BurstPipe.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/events/damage/LabFlood.h"
#include "game/events/damage/PipeLeak.h"
#include "game/events/damage/SteamPlume.h"
#include "game/facility/Door.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/tools/Bucket.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <bit>

DESCRIBE_RECORD(BurstPipeSaveData, pipeId, everBurst, patchedMask, leaking)

COMPONENT_CLASS(BurstPipe) {
    FIELDS(saveId, intactMesh, brokenMesh, leaks, leakLoop, leakVolumeByOpenFraction, leakLoopFadeOut,
           patchSound, steam, requiredResource, repairCost, infoAnchor, waypoint, door);
    COMMAND(CmdPatch, AnyClient);
}

namespace {
PeerLocal<std::vector<BurstPipe*>> s_pipes;
PeerLocal<Event<BurstPipe&>> s_fullyPatched;
}

std::vector<BurstPipe*> BurstPipe::All() { return *s_pipes; }
Event<BurstPipe&>& BurstPipe::FullyPatched() { return *s_fullyPatched; }
bool BurstPipe::AnyLeaking() { return std::ranges::any_of(*s_pipes, &BurstPipe::IsLeaking); }

void BurstPipe::Awake() {
    s_pipes->push_back(this);
    if (!intactMesh || !brokenMesh)
        LogError("[BurstPipe] '{}' is missing 'intactMesh' or 'brokenMesh'", gameObject.name);
    if (leaks.empty()) LogError("[BurstPipe] '{}' has no leaks", gameObject.name);
    if (leaks.size() > 31)
        LogError("[BurstPipe] '{}' has more than 31 leaks (patched mask is 32 bits)", gameObject.name);
    if (door) door->OnOpened.Add(this, [this] { _doorEverOpened = true; });
}

void BurstPipe::Start() { Apply(); }

void BurstPipe::OnDestroy() {
    std::erase(*s_pipes, this);
    _loop.Stop();
    if (waypoint) HudWaypoints::Clear(waypoint->Key());
    if (NetworkServer::IsActive()) LabFlood::ServerFollowPipes();
}

int BurstPipe::PatchedCount() const {
    return std::popcount(uint32_t(_patchedMask) & ((1u << std::min(LeakCount(), 31)) - 1));
}

bool BurstPipe::CanBurst() const { return !door || _doorEverOpened || door->IsOpen(); }

void BurstPipe::ServerBurst() {
    SERVER_ONLY();
    _patchedMask = 0;
    _burst = true;
    _everBurst = true;
}

void BurstPipe::ServerResetIntact() {
    SERVER_ONLY();
    _burst = false;
}

int BurstPipe::IndexOf(const PipeLeak& leak) const {
    auto found = std::ranges::find(leaks, &leak, &Ref<PipeLeak>::Get);
    return found == leaks.end() ? -1 : int(found - leaks.begin());
}

bool BurstPipe::IsLeakOpen(const PipeLeak& leak) const {
    int index = IndexOf(leak);
    return _burst && index >= 0 && !IsPatched(index);
}

bool BurstPipe::Accepts(const HeldItem* item) const {
    auto* bucket = dynamic_cast<const Bucket*>(item);
    return bucket && bucket->LockedType() == requiredResource && bucket->CurrentUnits() >= repairCost;
}

void BurstPipe::RequestPatch(const PipeLeak& leak) {
    const Player* player = Player::Local();
    auto* bucket = player ? dynamic_cast<Bucket*>(player->GetItemHolder()->CurrentItem()) : nullptr;
    if (bucket && IndexOf(leak) >= 0) Send<&BurstPipe::CmdPatch>(IndexOf(leak), bucket);
}

// Nobody can pay with somebody else's bucket.
void BurstPipe::CmdPatch(Connection& sender, int index, Ref<Bucket> bucket) {
    const Player* holder = bucket && bucket->holder ? bucket->holder->GetPlayer() : nullptr;
    if (!holder || holder->Owner() != &sender || !Accepts(bucket.Get())) return;
    if (!_burst || index < 0 || index >= LeakCount() || IsPatched(index)) return;
    if (!ClientHands::Reach(sender, leaks[size_t(index)]->transform.Position())) return;
    bucket->ServerSpendUnits(repairCost);
    _patchedMask = _patchedMask | 1 << index;
    if (AllPatched()) FullyPatched().Raise(*this);
}

void BurstPipe::OnPatched(const int& old, const int& now) {
    if (_burst && std::popcount(uint32_t(now)) > std::popcount(uint32_t(old)))
        SoundFX::PlayAttached(patchSound, transform);
    Apply();
}

void BurstPipe::Apply() {
    if (intactMesh) intactMesh->SetActive(!_everBurst);
    if (brokenMesh) brokenMesh->SetActive(_everBurst);
    for (int i = 0; i < LeakCount(); ++i)
        if (leaks[size_t(i)]) leaks[size_t(i)]->SetState(_burst && !IsPatched(i), IsPatched(i));
    if (steam) IsLeaking() ? steam->Play() : steam->Stop();
    if (NetworkServer::IsActive()) LabFlood::ServerFollowPipes();
    ShowWaypoint();
}

void BurstPipe::ShowWaypoint() {
    if (!waypoint || !NetworkClient::IsActive()) return;
    const std::string& key = waypoint->Key();
    if (IsLeaking()) {
        HudWaypoints::ClearDone(key);
        HudWaypoints::Show(*waypoint);
    } else if (waypoint->stickyUntilDone) {
        HudWaypoints::MarkDone(key);
    } else {
        HudWaypoints::Clear(key);
    }
}

void BurstPipe::Update() {
    if (!IsLeaking() || !leakLoop) return std::exchange(_loop, {}).Stop(leakLoopFadeOut);
    if (!_loop.IsPlaying()) _loop = SoundFX::PlayLoopAttached(leakLoop, transform);
    float open = float(LeakCount() - PatchedCount()) / float(LeakCount());
    _loop.SetVolume(leakLoop->volume * leakVolumeByOpenFraction.Evaluate(open));
}

BurstPipeSaveData BurstPipe::GetSaveData() const {
    int known = int((1u << std::min(LeakCount(), 31)) - 1);
    return {saveId, _everBurst, _patchedMask & known, IsLeaking()};
}

void BurstPipe::LoadSaveData(const BurstPipeSaveData& data) {
    _everBurst = data.everBurst || data.leaking;
    _patchedMask = data.patchedMask & int((1u << std::min(LeakCount(), 31)) - 1);
    _burst = data.leaking && !AllPatched();
    if (!_burst && steam) steam->StopImmediate();
}

Transform* BurstPipe::InfoAnchor() { return infoAnchor ? &infoAnchor->transform : nullptr; }
std::string BurstPipe::GetInfoTitle() const { return LocalizationManager::Get("Info_BurstPipe"); }

void BurstPipe::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    attributes.push_back(ItemAttribute::Meter("Attr_PipeRepair", PatchedCount(), LeakCount()));
    if (!AllPatched())
        attributes.push_back(
            ItemAttribute::Plain(LocalizationManager::Get("Info_BurstPipe_Needs", {repairCost})));
}
