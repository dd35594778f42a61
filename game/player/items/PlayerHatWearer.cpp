#include "game/player/items/PlayerHatWearer.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "game/day/NightOrder.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/items/HatItem.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/save/SaveManager.h"
#include "game/session/SessionOrder.h"

COMPONENT_CLASS(PlayerHatWearer) {
    PRIVATE_FIELDS(player, maxWearDistance);
    COMMAND(CmdWear);
    RPC(RpcPlayWearSound);
}

namespace {
struct Server {
    std::vector<Ref<PlayerHatWearer>> wearers;
    OrderedMap<uint64_t, Ref<HatItem>> pending; // loaded, and not yet fetched by their wearers
};
PeerLocal<Server> s_server;
NightHook s_rollover(NightStep::CloseDay, "PlayerHatWearer", &PlayerHatWearer::ServerClearTemporaryHats);
SessionHook s_forgetHats(SessionStep::ServerStop, "PlayerHatWearer", [] { s_server->pending.Clear(); });

HatItem* HatOf(const NetworkIdentity* identity) {
    return identity ? identity->gameObject.Get<HatItem>() : nullptr;
}

const PlayerCharacterModel* ModelOf(const Ref<Player>& player) {
    const PlayerCharacter* character = player ? player->GetCharacter() : nullptr;
    return character ? character->GetModel() : nullptr;
}

Transform* HeadOf(const Ref<Player>& player) {
    const PlayerCharacterModel* model = ModelOf(player);
    return model ? &model->GetHeadBone() : nullptr;
}
}

std::vector<Ref<PlayerHatWearer>> PlayerHatWearer::ServerWearers() {
    std::erase_if(s_server->wearers, [](const auto& each) { return !each; });
    return s_server->wearers;
}

void PlayerHatWearer::Awake() {
    if (!_player) LogError("[PlayerHatWearer] '{}' has no Player", gameObject.name);
}

void PlayerHatWearer::OnServerStart() { s_server->wearers.emplace_back(this); }
void PlayerHatWearer::OnServerStop() { std::erase(s_server->wearers, this); }
void PlayerHatWearer::OnDestroy() { TakeOff(); }

Vector3 PlayerHatWearer::WearerPosition() const {
    return _player ? _player->WorldPosition() : transform.Position();
}

uint64_t PlayerHatWearer::SteamId() const {
    return _player && _player->playerController ? _player->playerController->steamId.Get() : 0;
}

GameObject* PlayerHatWearer::FirstPersonView() const {
    const PlayerCharacterModel* model = IsOwner() ? ModelOf(_player) : nullptr;
    const Camera* camera = model && !model->HasSpectatorLook() ? _player->ViewCamera() : nullptr;
    return camera ? &camera->gameObject : nullptr;
}

// Putting it on

// A second one of the same kind would be wasted.
bool PlayerHatWearer::HasRoomFor(const HatItem& hat) const {
    return !IsWearingHat() || (!hat.RequiresBareHead() && _wornHat && !_wornHat->IsLike(hat));
}

void PlayerHatWearer::RequestWear(HatItem& hat) {
    if (IsOwner()) Send<&PlayerHatWearer::CmdWear>(hat.gameObject.Get<NetworkIdentity>());
}

void PlayerHatWearer::CmdWear(Ref<NetworkIdentity> identity) {
    HatItem* hat = HatOf(identity.Get());
    if (hat && Distance(hat->transform.Position(), WearerPosition()) <= _maxWearDistance)
        ServerWear(*hat, true);
}

PlayerHatWearer* PlayerHatWearer::ServerWearerOf(const HatItem& hat) {
    for (const auto& wearer : ServerWearers())
        if (wearer->ServerWornHat() == &hat) return wearer.Get();
    return nullptr;
}

void PlayerHatWearer::ServerWear(HatItem& hat, bool animate) {
    SERVER_ONLY();
    auto* identity = hat.gameObject.Get<NetworkIdentity>();
    if (!identity || ServerWearerOf(hat) || !HasRoomFor(hat)) return;
    s_server->pending.Erase(ServerAwaitedBy(hat));
    ServerDestroyWornHat();
    ApplyWorn(hat, animate);
    _wornHatNetId = identity->NetId();
    if (animate) Send<&PlayerHatWearer::RpcPlayWearSound>(identity);
}

void PlayerHatWearer::RpcPlayWearSound(Ref<NetworkIdentity> identity) {
    const HatItem* hat = HatOf(identity.Get());
    const Transform* head = HeadOf(_player);
    if (hat) SoundFX::PlayAt(hat->WearSound(), head ? head->Position() : WearerPosition());
}

HatItem* PlayerHatWearer::ServerWornHat() const { return HatOf(NetworkServer::Find(_wornHatNetId)); }

void PlayerHatWearer::ServerDestroyWornHat() {
    SERVER_ONLY();
    HatItem* hat = ServerWornHat();
    _wornHatNetId = 0;
    if (hat) Destroy(hat->gameObject);
}

// On every peer

void PlayerHatWearer::OnWornHatChanged(uint32_t, uint32_t) {
    if (IsServer()) return; // the player is already wearing it
    TakeOff();
    _animateOnResolve = _clientStarted && !SaveManager::LoadInProgress();
    TryResolveWornHat();
}

void PlayerHatWearer::OnClientStart() {
    TryResolveWornHat();
    _clientStarted = true;
}

void PlayerHatWearer::TryResolveWornHat() {
    if (_wornHatNetId == 0u) return TakeOff();
    NetworkIdentity* identity = NetworkClient::Find(_wornHatNetId);
    if (!identity) identity = NetworkServer::Find(_wornHatNetId);
    if (HatItem* hat = HatOf(identity)) ApplyWorn(*hat, _animateOnResolve);
}

void PlayerHatWearer::ApplyWorn(HatItem& hat, bool animate) {
    Transform* head = HeadOf(_player);
    if (_wornHat == &hat || !head) return;
    TakeOff();
    _wornHat = hat;
    hat.AttachTo(*head, FirstPersonView(), animate);
}

void PlayerHatWearer::TakeOff() {
    if (Ref<HatItem> hat = std::exchange(_wornHat, nullptr)) hat->Detach();
}

void PlayerHatWearer::Update() {
    if (IsWearingHat() && !_wornHat) TryResolveWornHat();
    if (_wornHat) _wornHat->SetFirstPersonView(FirstPersonView());
    if (!IsServer()) return;
    if (IsWearingHat() && !NetworkServer::Find(_wornHatNetId)) _wornHatNetId = 0;
    if (!IsWearingHat()) TryClaimRestoredHat();
}

// Nights and saved worlds

void PlayerHatWearer::ServerClearTemporaryHats() {
    for (HatItem* hat : GameObject::FindAll<HatItem>()) {
        if (!hat->RemovedAtDayRollover()) continue;
        PlayerHatWearer* wearer = ServerWearerOf(*hat);
        wearer ? wearer->ServerDestroyWornHat() : Destroy(hat->gameObject);
    }
}

void PlayerHatWearer::ServerClearAllHatSlots() {
    s_server->pending.Clear();
    for (const auto& wearer : ServerWearers()) {
        wearer->TakeOff();
        wearer->_wornHatNetId = 0;
    }
}

void PlayerHatWearer::ServerRestoreWornHat(uint64_t steamId, HatItem* hat) {
    if (steamId != 0 && hat) s_server->pending[steamId] = hat;
}

uint64_t PlayerHatWearer::ServerAwaitedBy(const HatItem& hat) {
    for (auto& [steamId, pending] : s_server->pending)
        if (pending == &hat) return steamId;
    return 0;
}

void PlayerHatWearer::TryClaimRestoredHat() {
    uint64_t id = SteamId();
    Ref<HatItem>* pending = id != 0 ? s_server->pending.Find(id) : nullptr;
    if (!pending) return;
    Ref<HatItem> hat = *pending;
    s_server->pending.Erase(id);
    if (hat) ServerWear(*hat, false);
}
