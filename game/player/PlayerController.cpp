#include "game/player/PlayerController.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/transport/Transport.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/Tips.h"
#include "game/notices/TipsHistory.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/body/CoatColors.h"
#include "game/save/RunRecord.h"
#include "game/save/UnsavedDay.h"
#include "game/services/LocalPlayerIdentity.h"
#include "game/words/ShownName.h"
#include "game/words/WorkerName.h"

COMPONENT_CLASS(PlayerController) {
    COMMAND(CmdSetPlayerName);
    COMMAND(CmdSetSteamId);
    COMMAND(CmdMarkTipSeen);
    COMMAND(CmdResetSeenTips);
    TARGET(TargetShowTip);
}

PlayerController* PlayerController::Of(const Connection* client) {
    const NetworkIdentity* object = client ? client->Player() : nullptr;
    return object ? object->gameObject.Get<PlayerController>() : nullptr;
}

// Life cycle

void PlayerController::OnServerStart() {
    GameManager* manager = GameManager::Instance();
    if (!manager) return LogError("[PlayerController] the scene has no GameManager");
    index = manager->GetAvailablePlayerIndex();
    manager->AddPlayer(*this);
    SpawnPlayer();
}

void PlayerController::Start() {
    gameObject.Persist();
    StartRoutine(Register());
}

Routine PlayerController::Register() {
    co_await Until{[&] { return index != -1 && GameManager::Instance(); }};
    GameManager::Instance()->AddPlayer(*this);
}

void PlayerController::OnDestroy() {
    if (NetworkServer::IsActive() && player) Destroy(player->gameObject);
    if (GameManager* manager = GameManager::Instance()) manager->RemovePlayer(*this);
}

// The character

void PlayerController::SpawnPlayer() {
    SERVER_ONLY();
    auto [position, rotation] = GameManager::Instance()->GetSpawnPoint(index);
    SpawnPlayer(position, rotation);
}

void PlayerController::SpawnPlayer(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    if (player) return LogWarning("Player already has a character.");
    const GameObject* original = Assets::LoadTemplate("Prefabs/PF_Player");
    if (!original) return LogError("[PlayerController] there is no template 'Prefabs/PF_Player'");
    GameObject& character = Instantiate(*original, position, Quaternion());
    player = character.Get<Player>();
    player->SetPlayerControllerNetId(NetId());
    NetworkServer::Spawn(character, Owner());
    player->ServerTeleport(position, rotation);
}

// Identity

void PlayerController::OnLocalPlayerStart() {
    std::string name = LocalPlayerIdentity::GetName();
    uint64_t id = LocalPlayerIdentity::GetId();
    Send<&PlayerController::CmdSetPlayerName>(name);
    std::optional<Digest> line;
    if (!IsServer()) line = MyNetworkManager::Instance()->transport->ClientLine();
    Send<&PlayerController::CmdSetSteamId>(id, LocalPlayerIdentity::Prove(line));
    if (IsServer()) return;
    // The owner shows its own name at once; the server's values replace it when they arrive.
    steamName = name;
    steamId = id;
    SteamNameChanged.Raise();
    SteamIdChanged.Raise();
}

void PlayerController::CmdSetPlayerName(std::string name) {
    _chosenName = ShownName(name);
    if (!_naming.IsRunning()) _naming = StartRoutine(ServerTakeNames());
}

// The first name counts at once. After that only every few seconds, as every peer has to draw its letters.
Routine PlayerController::ServerTakeNames() {
    constexpr double Wait = 5;
    while (_chosenName) {
        steamName = *std::exchange(_chosenName, {});
        co_await RealSeconds{Wait};
    }
}

// The name is shown in many places, and a host that sends a whole book mustn't slow down its guests.
void PlayerController::OnNameChanged(const std::string&, const std::string& now) {
    if (!IsServer()) steamName = ShownName(now);
    SteamNameChanged.Raise();
}

static bool HasLeft(const PlayerController* player) { return player->Owner() && player->Owner()->IsEnding(); }

void PlayerController::CmdSetSteamId(uint64_t id, PlayerProof proof) {
    // An id represents an account. A client that could change it could spend other people's money.
    if (_identified)
        return LogWarning("[PlayerController] a second id from player {} was refused", index.Get());
    _identified = true;
    if (!ServerAccepts(proof)) {
        LogWarning("[PlayerController] player {} can't prove their identity, and has to go", index.Get());
        return Owner()->Disconnect();
    }
    _key = proof.key;
    if (MyNetworkManager::Instance()->ProvesIdentity() && !Owner()->IsLocal())
        id = Parse<uint64_t>(Owner()->address).value_or(0);
    const bool isRefused = !ServerMayHave(id);
    if (isRefused) {
        LogWarning("[PlayerController] player {} claims an id without its key, and gets another one",
                   index.Get());
        id = LocalPlayerIdentity::FallbackIdOf(_key);
    }
    for (PlayerController* other : GameManager::GetAllPlayerControllers())
        if (id != 0 && other != this && other->steamId == id && other->Owner() &&
            MyNetworkManager::IsDead(*other->Owner())) {
            other->index = index.Get(); // a player who lost the connection returns to their room
            other->Owner()->Disconnect();
        }
    steamId = ServerDisambiguate(id);
    ServerReturnToRoom();
    RunRecord::ServerNoteCrew(
        int(std::ranges::count_if(GameManager::GetAllPlayerControllers(), std::not_fn(&HasLeft))));
    ServerOpenAccount();
    ServerPushSeenTips();
    if (isRefused) ServerShowTip("Tip_OtherKey", true);
    if (UnsavedDay::ServerMustTell(steamId)) ServerShowTip("Tip_DayLost", true);
    CoatColors::DressNewcomers();
}

// Where the player left their things, unless somebody else has moved in. A friend who is joining at the same moment
// might have been put there, and changes places.
void PlayerController::ServerReturnToRoom() {
    if (steamId == 0u || index < 0) return;
    GameManager& manager = *GameManager::Instance();
    if (const FinanceManager* finance = FinanceManager::Instance())
        for (const PlayerAccount& account : finance->GetSaveData().accounts)
            if (account.room) manager.ServerNoteResident(account.steamId, *account.room);
    const int before = index, room = manager.ServerFindRoom(steamId, before);
    if (room == before) return;
    PlayerController* other = manager.GetPlayerControllerFromIndex(room);
    ServerMoveTo(room);
    if (other) other->ServerMoveTo(before);
}

void PlayerController::ServerMoveTo(int room) {
    index = room;
    auto [position, rotation] = GameManager::Instance()->GetSpawnPoint(room);
    if (player) player->ServerTeleport(position, rotation);
}

// The platform knows its users. The host's own player needs no proof, as their program keeps the accounts.
bool PlayerController::ServerIsVouchedFor() const {
    return Owner() && (Owner()->IsLocal() || MyNetworkManager::Instance()->ProvesIdentity());
}

bool PlayerController::ServerAccepts(const PlayerProof& proof) const {
    if (ServerIsVouchedFor()) return proof.Holds(std::nullopt);
    std::optional<Digest> line = MyNetworkManager::Instance()->transport->ServerLine(Owner()->id);
    return line && proof.Holds(line);
}

// An account belongs to the first key that claims it.
bool PlayerController::ServerMayHave(uint64_t id) const {
    const PlayerAccount* account = FinanceManager::GetAccount(id);
    return !account || !account->key || account->key == _key || ServerIsVouchedFor();
}

// Copies of the game on one machine share their id and key, so each gets the next free id.
uint64_t PlayerController::ServerDisambiguate(uint64_t id) const {
    if (id == 0) return id;
    auto isTaken = [&](uint64_t candidate) {
        for (PlayerController* other : GameManager::GetAllPlayerControllers())
            if (other != this && other->steamId == candidate && !HasLeft(other)) return true;
        return false;
    };
    uint64_t result = id;
    while (isTaken(result) || !ServerMayHave(result)) ++result;
    if (result != id)
        LogWarning("[PlayerController] steamId {} is already taken by another player, using {}", id, result);
    return result;
}

// Money

std::string PlayerController::DisplayName() const { return WorkerName::Localize(SyncedName()); }
std::string PlayerController::SyncedName() const {
    return steamName->empty() ? WorkerName::Numbered(int64_t(index) + 1) : steamName.Get();
}

void PlayerController::ServerOpenAccount() {
    SERVER_ONLY();
    if (!ServerMayHave(steamId)) steamId = ServerDisambiguate(LocalPlayerIdentity::FallbackIdOf(_key));
    PlayerAccount* account = FinanceManager::GetOrCreateAccount(steamId, steamName);
    if (!account) return;
    account->key = _key;
    FinanceManager::Instance()->ServerNoteRoom(steamId, index);
    ServerSetBalance(account->balance);
}

void PlayerController::ServerSetBalance(int cents) {
    SERVER_ONLY();
    balanceCents = cents;
    balanceKnown = true;
}

void PlayerController::ServerClearBalance() {
    SERVER_ONLY();
    balanceKnown = false;
}

// Tips

void PlayerController::ServerPushSeenTips() {
    SERVER_ONLY();
    if (!TipsHistory::Ready() || steamId == 0u) return;
    seenTips.Clear();
    for (std::string& key : TipsHistory::SeenBy(steamId)) seenTips.Add(std::move(key));
    tipsReady = true;
}

void PlayerController::ServerClearSeenTips() {
    SERVER_ONLY();
    seenTips.Clear();
    tipsReady = false;
}

void PlayerController::ServerShowTipToAll(const std::string& key, bool eachTime) {
    for (PlayerController* player : GameManager::GetAllPlayerControllers())
        player->ServerShowTip(key, eachTime);
}

void PlayerController::ServerShowTip(std::string key, bool eachTime) {
    SERVER_ONLY();
    if (!key.empty() && Owner()) Send<&PlayerController::TargetShowTip>(*Owner(), std::move(key), eachTime);
}

void PlayerController::TargetShowTip(Connection&, std::string key, bool eachTime) {
    if (eachTime) return Tips::ShowUnremembered(key);
    Tips::Show(key);
}

void PlayerController::CmdMarkTipSeen(std::string key) {
    if (TipsHistory::MarkSeen(steamId, key)) seenTips.Add(std::move(key));
}

void PlayerController::CmdResetSeenTips() {
    TipsHistory::Clear(steamId);
    seenTips.Clear();
}
