#include "game/player/Player.h"

#include "engine/base/Log.h"
#include "engine/effects/CameraShaker.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/audio/FallbackAudioListener.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/player/PlayerKeys.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerLadderLimbs.h"
#include "game/player/body/PlayerNameplate.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/pills/PlayerAcidTrip.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"
#include "game/player/ragdoll/RagdollCorpseClone.h"
#include "game/player/ragdoll/RagdollStateController.h"
#include "game/player/voice/PlayerVoiceChat.h"

#include <algorithm>
#include <typeinfo>

COMPONENT_CLASS(Player) {
    type.order = -100; // others see where the camera ended up
    FIELDS(stickLookSpeed, stickLookExponent, spawnSleepDuration, wakeRecoveryDelay, fallRagdollTime,
           fallRagdollMinFallSpeed, fallRagdollGroundTime);
    COMMAND(CmdBeginSpawnIntro);
    COMMAND(CmdSendCameraState, Unreliable);
    RPC(RpcReceiveCameraState, ExcludeOwner | Unreliable);
    COMMAND(CmdUnstuck);
    TARGET(TargetTeleport);
    TARGET(TargetRecoverTo);
    TARGET(TargetRagdoll);
    TARGET(TargetLeadToLost);
    TARGET(TargetSleep);
    TARGET(TargetSleepInBed);
    TARGET(TargetKnockOut);
    TARGET(TargetWakeUp);
    COMMAND(CmdReportGasFall);
}

namespace {
constexpr double InitWaitWarnSeconds = 10; // in real time
PeerLocal<std::vector<Ref<Player>>> s_all;
}

// Finding players

std::vector<Player*> Player::All() {
    std::vector<Player*> all;
    for (const auto& player : *s_all)
        if (player) all.push_back(player.Get());
    return all;
}

Player* Player::Local() {
    NetworkIdentity* identity = NetworkClient::LocalPlayer();
    auto* controller = identity ? identity->gameObject.Get<PlayerController>() : nullptr;
    return controller ? controller->player.Get() : nullptr;
}

Vector3 Player::WorldPosition() const { return GrabAnchor().Position(); }
Transform& Player::GrabAnchor() const {
    Transform* left = _corpse ? _corpse->CorpseHips() : nullptr;
    Transform* hips = left ? left : _ragdoll ? _ragdoll->Hips() : nullptr;
    return hips ? *hips : transform;
}
bool Player::IsOutOfBody() const { return _pillEffects->IsActive(PillEffect::Acid); }
bool Player::IsDetached() const { return _acidTrip->IsDetached(); }
Camera* Player::ViewCamera() const { return _camera ? _camera->GetCamera() : nullptr; }

void Player::SetSpectatorLook(bool on) const {
    if (PlayerCharacterModel* model = _character ? _character->GetModel() : nullptr)
        model->SetSpectatorLook(on);
}

// Setting up

void Player::Awake() {
    s_all->emplace_back(this);
    _character = gameObject.Get<PlayerCharacter>();
    _camera = gameObject.GetInChildren<PlayerCamera>(true);
    _itemHolder = gameObject.Get<PlayerItemHolder>();
    _pillEffects = gameObject.Get<PlayerPillEffects>();
    _voiceChat = gameObject.Get<PlayerVoiceChat>();
    _acidTrip = gameObject.Get<PlayerAcidTrip>();
    _corpse = gameObject.Get<RagdollCorpseClone>();
    _ragdoll = gameObject.Get<RagdollStateController>();
    _ragdollSync = gameObject.Get<NetworkRagdollSync>();
    StartRoutine(InitWhenPlayerControllerAssigned());
}

void Player::OnAuthorityGained() {
    if (!_camera) return;
    _camera->gameObject.SetActive(true);
    FallbackAudioListener::Yield();
    auto* shaker = _camera->gameObject.GetInChildren<CameraShaker>(true);
    if (!shaker) LogError("[Player] no CameraShaker under camera rig");
    CameraShaker::SetCurrent(shaker);
}

// The controller can reach this peer later than its character. Nobody can play before both have arrived.
Routine Player::InitWhenPlayerControllerAssigned() {
    double start = Time::Unscaled();
    bool warned = false;
    auto warnOnce = [&](const std::string& reason) {
        if (warned || Time::Unscaled() - start <= InitWaitWarnSeconds) return;
        warned = true;
        LogError("[PlayerDiag] {} player not initialised after {:.0f}s: {}", IsOwner() ? "local" : "remote",
                 InitWaitWarnSeconds, reason);
    };
    while (!GameManager::Instance()) {
        warnOnce(fmt::format("no GameManager\n  '{}' netId {}", gameObject.name, NetId()));
        co_await NextFrame{};
    }
    while (!playerController) {
        playerController = GameManager::Instance()->GetPlayerControllerFromNetId(_playerControllerNetId);
        co_await NextFrame{};
        if (!playerController && (NetworkServer::IsActive() || NetworkClient::IsActive()))
            warnOnce(MissingController());
    }
    if (warned)
        LogError("[PlayerDiag] player initialised late, after {:.0f}s\n  '{}' netId {}",
                 Time::Unscaled() - start, gameObject.name, NetId());

    playerController->player = this;
    Initialize();
    co_await Seconds{0.1};
    if (!IsOwner() || spawnSleepDuration <= 0) co_return;
    _spawnIntroPassOutPending = true;
    Send<&Player::CmdBeginSpawnIntro>();
}

std::string Player::MissingController() const {
    const char* reason = _playerControllerNetId == 0u ? "controller id is 0"
                         : GameManager::GetIdentityFromNetId(_playerControllerNetId)
                             ? "its controller object has no PlayerController"
                             : "its controller isn't spawned on this peer";
    size_t spawned = IsServer() ? NetworkServer::Spawned().size() : NetworkClient::Spawned().size();
    return fmt::format("{}\n  '{}' netId {}, controller netId {}, {} objects spawned here, server {}", reason,
                       gameObject.name, NetId(), _playerControllerNetId.Get(), spawned, IsServer());
}

// If a step fails, only what it would have set up is missing.
void Player::InitStep(const char* step, const std::function<void()>& action) {
    try {
        action();
    } catch (const std::exception& error) {
        LogError("[PlayerDiag] setup step '{}' failed ({}: {}), carrying on\n  {} '{}' netId {}, server {}",
                 step, typeid(error).name(), error.what(), IsOwner() ? "local" : "remote", gameObject.name,
                 NetId(), IsServer());
    }
}

void Player::Initialize() {
    if (_character) InitStep("character", [&] { _character->Init(IsOwner()); });
    if (_itemHolder) InitStep("items", [&] { _itemHolder->SetPlayer(*this); });
    if (PlayerCharacterModel* model = _character ? _character->GetModel() : nullptr) {
        InitStep("name texture", [&] { model->InitNameTexture(*playerController); });
        InitStep("coat", [&] { model->InitCoat(*playerController); });
        if (IsOwner()) model->LadderLimbs().SetLadder(_character->GetLadder());
        model->LadderLimbs().SetItemHolder(_itemHolder.Get());
    }
    if (auto* plate = gameObject.GetInChildren<PlayerNameplate>(true))
        InitStep("nameplate", [&] { plate->Init(*this); });
    if (IsOwner()) InitStep("local", [&] { InitializeLocal(); });
    _initialized = true;
}

void Player::InitializeLocal() {
    _inputActions.emplace();
    PlayerKeys::Refresh();

    if (!_camera || !_character) return;
    PlayerCharacterModel* model = _character->GetModel();
    _camera->Init(_character->GetCameraTarget(), &model->GetHeadBone(), &model->transform);
    Camera::SetPlayerView(_camera->GetCamera());
}

void Player::OnDestroy() {
    std::erase_if(*s_all, [&](const auto& each) { return !each || each == this; });
    if (!_inputActions) return;
    _inputActions.reset();
    PlayerKeys::Refresh();
}

// Teleporting

void Player::Unstuck() {
    if (!IsOwner()) return;
    RequestExitStation();
    Send<&Player::CmdUnstuck>();
}

void Player::CmdUnstuck() {
    GameManager* manager = GameManager::Instance();
    if (!manager) return;
    auto [position, rotation] = manager->GetSpawnPoint(playerController ? playerController->index.Get() : 0);
    ServerTeleport(position, rotation);
}
