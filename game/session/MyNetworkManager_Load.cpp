// The loading screen's bar: a first share for the scene, then the egg's generation, then the save or the
// replays.
#include "game/session/MyNetworkManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "game/save/SaveManager.h"
#include "game/session/JoinSync.h"
#include "game/ui/LoadingScreen.h"

namespace {

constexpr float SceneShare = 0.35f, GenerationShare = 0.65f;
constexpr float StallWarning = 45, DownloadTimeout = 60; // seconds

// What the client waits for, as one frame finds it.
struct WorldProgress {
    bool initialized = true;
    float generation = 1;
    bool synced = true;
    float sync = 1; // of what is least far
    bool downloading = false;
    float downloadSum = 0;

    WorldProgress() {
        for (GeneratedPart* part : GameObject::FindAll<GeneratedPart>(true)) {
            initialized &= part->IsInitialized();
            generation = Min(generation, part->GenerationProgress());
        }
        if (SaveManager::LoadInProgress()) synced = false, sync = SaveManager::LoadProgress();
        for (JoinSync* part : GameObject::FindAll<JoinSync>(true)) {
            if (part->ClientReplayDone()) continue;
            float progress = part->ClientReplayProgress();
            synced = false;
            sync = Min(sync, progress);
            downloading |= progress > 0 && progress < 0.5f;
            downloadSum += progress;
        }
    }
};

// Objects that were made here without the state that the server sent with them: a fault to look into.
void ReportUnappliedSpawns() {
    std::string lines;
    int count = 0;
    for (auto& [netId, identity] : NetworkClient::Spawned()) {
        if (identity->NetId() == netId || ++count > 12) continue;
        lines += fmt::format("\n  {}: '{}' (netId {})", netId, identity->gameObject.name, identity->NetId());
    }
    if (count > 0)
        LogError("[NetDiag] objects spawned here without their spawn data\n  {} of {}{}{}", count,
                 NetworkClient::Spawned().size(), lines, count > 12 ? "\n  …" : "");
}
}

void MyNetworkManager::ShowLoading() {
    LoadingScreen& screen = LoadingScreen::Current();
    if (!screen.IsVisible()) screen.Show("Loading_Connecting");
    _loadRoutine.Stop();
    _loadRoutine = StartRoutine(ConnectLoadRoutine());
}

Routine MyNetworkManager::ConnectLoadRoutine() {
    LoadingScreen& screen = LoadingScreen::Current();
    const char* shown = "";
    auto announce = [&](const char* status) {
        if (shown == status) return;
        screen.SetStatus(status);
        shown = status;
    };
    float idle = 0, bestSync = -1; // seconds without progress
    float downloadIdle = 0, lastDownload = -1;
    bool warned = false;

    for (; NetworkClient::IsActive(); co_await NextFrame{}) {
        float delta = Time::UnscaledDelta();
        idle += delta;
        bool sceneLoaded = !NetworkClient::IsLoadingScene();
        if (!sceneLoaded) {
            announce("Loading_World");
            screen.SetProgress(SceneShare * Scenes::LoadProgress());
        }
        WorldProgress world;
        if (sceneLoaded) {
            announce(world.synced ? "Loading_Entering" : "Loading_SyncingWorld");
            screen.SetProgress(world.synced ? SceneShare + SceneShare * GenerationShare * world.generation
                                            : (world.sync * 0.65f + 0.35f) * 0.65f + 0.35f);
        }
        if (!world.synced && world.sync > bestSync) bestSync = world.sync, idle = 0, warned = false;

        // A download that stands still has failed. The host's own client has nothing to download.
        if (!world.downloading || world.downloadSum != lastDownload)
            downloadIdle = 0;
        else
            downloadIdle += delta;
        lastDownload = world.downloadSum;
        if (downloadIdle >= DownloadTimeout && !NetworkServer::IsActive()) {
            LogError("[MyNetworkManager] egg download stalled for {}s (progress {:.2f}), disconnecting",
                     DownloadTimeout, world.downloadSum);
            SetDisconnectReason("Error_SyncFailed");
            StopClient();
            co_return;
        }

        bool playerIsHere = NetworkClient::LocalPlayer() || (NetworkServer::IsActive() && !hostPlays);
        if (sceneLoaded && NetworkClient::IsConnected() && playerIsHere && world.synced &&
            world.initialized) {
            screen.SetProgress(1);
            for (float hold = 0.5f; hold > 0 && screen.IsVisible(); hold -= Time::UnscaledDelta())
                co_await NextFrame{};
            break;
        }
        if (idle >= StallWarning && !warned) {
            warned = true;
            WarnOfStall(StallWarning);
        }
    }
    screen.Hide();
    if (!NetworkServer::IsActive()) ReportUnappliedSpawns();
}

void MyNetworkManager::WarnOfStall(float seconds) const {
    std::string parts;
    for (JoinSync* part : GameObject::FindAll<JoinSync>(true))
        parts +=
            fmt::format("  {}: done={} progress={:.2f}\n", dynamic_cast<Component*>(part)->GetClass().name,
                        part->ClientReplayDone(), part->ClientReplayProgress());
    for (GeneratedPart* part : GameObject::FindAll<GeneratedPart>(true))
        parts += fmt::format("  {}: initialized={}\n", dynamic_cast<Component*>(part)->GetClass().name,
                             part->IsInitialized());
    LogWarning(
        "[MyNetworkManager] client load made no progress for {}s\n  scene loaded: {}\n  active scene: {}\n"
        "  local player: {}\n  SaveManager:     isLoading={} progress={:.2f}\n{}"
        "  NetworkClient.spawned: {} object(s), ready={}, isConnected={}",
        seconds, !NetworkClient::IsLoadingScene(), Scenes::Active().name,
        NetworkClient::LocalPlayer() != nullptr, SaveManager::LoadInProgress(), SaveManager::LoadProgress(),
        parts, NetworkClient::Spawned().size(), NetworkClient::IsReady(), NetworkClient::IsConnected());
}
