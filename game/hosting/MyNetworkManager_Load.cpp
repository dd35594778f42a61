// The loading screen's progress bar: first the scene, then the egg's generation, then the save or the replays.
#include "game/hosting/MyNetworkManager.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "game/notices/LoadingScreen.h"
#include "game/save/SaveManager.h"
#include "game/session/JoinSync.h"

namespace {

constexpr float SceneShare = 0.35f, GenerationShare = 0.65f;
constexpr float StallWarning = 45, DownloadTimeout = 60; // seconds

// What the client is waiting for, as of this frame.
struct WorldProgress {
    bool initialized = true;
    float generation = 1;
    bool synced = true;
    float sync = 1; // of the slowest part
    bool downloading = false;
    float shell = 0, terrain = 0;

    WorldProgress() {
        // A joiner's scene sleeps until the server has sent the world. Anything still asleep after that isn't part of
        // it.
        bool sleeps = !NetworkClient::IsReady();
        for (GeneratedPart* part : GameObject::FindAll<GeneratedPart>(sleeps)) {
            initialized &= part->IsInitialized();
            generation = Min(generation, part->GenerationProgress());
        }
        if (SaveManager::LoadInProgress()) synced = false, sync = SaveManager::LoadProgress();
        for (JoinSync* part : GameObject::FindAll<JoinSync>(sleeps)) {
            float progress = part->ClientReplayProgress();
            if (part->JoinStep() == JoinSync::Shell) shell = progress;
            if (part->JoinStep() == JoinSync::Terrain) terrain = progress;
            if (part->ClientReplayDone()) continue;
            synced = false;
            sync = Min(sync, progress);
            downloading |= progress > 0 && progress < 0.5f;
        }
    }
};

// How long there has been no progress.
struct Stalls {
    float sync = 0, bestSync = -1;
    float download = 0, lastDownload = -1;
    bool warned = false;

    void Look(const WorldProgress& world, float delta) {
        sync += delta;
        if (!world.synced && world.sync > bestSync) bestSync = world.sync, sync = 0, warned = false;
        float sum = world.shell + world.terrain;
        download = world.downloading && sum == lastDownload ? download + delta : 0;
        lastDownload = sum;
    }
};

// Objects that were created here without the state that the server sent with them, which is a bug.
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
    // The reason why the last session ended no longer matters.
    if (!screen.IsVisible() || !screen.Error().empty()) screen.Show("Loading_Connecting");
    _loadRoutine.Stop();
    _loadRoutine = StartRoutine(ConnectLoadRoutine());
}

Routine MyNetworkManager::ConnectLoadRoutine() {
    LoadingScreen& screen = LoadingScreen::Current();
    bool isHost = NetworkServer::IsActive(), replaced = false;
    Stalls stalls;

    // Stages only advance, unless the server changes the scene. The host's own client starts in World.
    enum Stage { Connecting, World, Entering, Syncing } stage = isHost ? World : Connecting;
    auto enter = [&](Stage next, const char* status) {
        if (next <= stage) return;
        stage = next;
        screen.SetStatus(status);
    };

    for (;; co_await NextFrame{}) { // at the latest until the client disconnects
        // A host could keep the connection open and never send its world. Players must be able to leave without
        // quitting.
        if (!isHost && LoadingScreen::AsksToLeave()) {
            ReturnToMenu();
            co_return;
        }
        WorldProgress world;
        stalls.Look(world, Time::UnscaledDelta());
        if (NetworkClient::IsLoadingScene()) {
            if (stage > World) {
                if (!replaced)
                    LogWarning("[MyNetworkManager] watched world objects destroyed, scene replaced mid-load");
                replaced = true;
                stage = Connecting;
                stalls = {};
            }
            enter(World, "Loading_World");
            screen.SetProgress(SceneShare * Scenes::LoadProgress());
        } else if (stage >= World) {
            enter(Entering, "Loading_Entering");
            if (!world.synced) enter(Syncing, "Loading_SyncingWorld");
            screen.SetProgress(world.synced ? SceneShare + SceneShare * GenerationShare * world.generation
                                            : (world.sync * 0.65f + 0.35f) * 0.65f + 0.35f);
            bool playerIsHere = NetworkClient::LocalPlayer() || (isHost && !hostPlays);
            if (playerIsHere && world.synced && world.initialized) break;
        }

        // A stalled download has failed. The host's own client has nothing to download.
        if (stalls.download >= DownloadTimeout && !isHost) {
            LogError("[MyNetworkManager] egg download stalled for {}s (shell progress {:.2f}, terrain "
                     "progress {:.2f}), disconnecting",
                     DownloadTimeout, world.shell, world.terrain);
            SetDisconnectReason("Error_SyncFailed");
            StopClient();
            co_return;
        }
        if (stalls.sync >= StallWarning && !std::exchange(stalls.warned, true)) WarnOfStall(replaced);
    }

    screen.SetProgress(1);
    for (float hold = 0.5f; hold > 0 && screen.IsVisible(); hold -= Time::UnscaledDelta())
        co_await NextFrame{};
    screen.Hide();
    if (!isHost) ReportUnappliedSpawns();
}

// The state of a part of the world, found by its class, which doesn't have to exist.
template <class Part>
static std::string StateOf(const char* name, std::string (*describe)(const Part&)) {
    std::string state = "NOT FOUND";
    for (Part* part : GameObject::FindAll<Part>(true))
        if (dynamic_cast<Component*>(part)->GetClass().name == name) state = describe(*part);
    return fmt::format("\n  {:<17}{}", std::string(name) + ":", state);
}

void MyNetworkManager::WarnOfStall(bool sceneReplaced) const {
    auto generated = [](const GeneratedPart& part) {
        return FormatText("initialized={0}", {part.IsInitialized()});
    };
    auto synced = [](const JoinSync& part) {
        return FormatText("done={0} progress={1:0.00}",
                          {part.ClientReplayDone(), part.ClientReplayProgress()});
    };
    std::string parts = StateOf<GeneratedPart>("EggShellManager", generated) +
                        StateOf<GeneratedPart>("EggTerrain", generated) +
                        StateOf<JoinSync>("EggShellSync", synced) +
                        StateOf<JoinSync>("EggTerrainSync", synced);
    LogWarning("{}", FormatText("[MyNetworkManager] client load made no progress for {0}s\n"
                                "  scene loaded: {1}\n  active scene: {2}\n  scene replaced mid-load: {3}\n"
                                "  local player: {4}\n"
                                "  SaveManager:     isLoading={5} progress={6:0.00}{7}\n"
                                "  NetworkClient.spawned: {8} object(s), ready={9}, isConnected={10}",
                                {StallWarning, !NetworkClient::IsLoadingScene(), Scenes::Active().name,
                                 sceneReplaced, NetworkClient::LocalPlayer() != nullptr,
                                 SaveManager::LoadInProgress(), SaveManager::LoadProgress(), parts,
                                 NetworkClient::Spawned().size(), NetworkClient::IsReady(),
                                 NetworkClient::IsConnected()}));
}
