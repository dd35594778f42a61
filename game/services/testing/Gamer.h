// A program at its menu, whose player others know only from the platform. `log` keeps everything it logs.
#pragma once

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/services/SharedPlatform.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hosting/SteamLobby.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/GameManager.h"

// Each visit from outside listens to the log and enters the peer's scope just for its own
// duration, so gamers can take turns within one test without mixing up their state or their logs.
class Gamer {
public:
    struct Options {
        std::string platform = {};                  // a folder; empty: the platform isn't running
        std::string content = "content", menu = {}; // the menu's scene
        std::string circle = {};
        std::vector<std::string> arguments = {};
        std::unique_ptr<PlayersPlatform> install = {}; // another platform
    };

    explicit Gamer(Options options)
        : peer({.name = "gamer", .contentFolder = options.content, .arguments = options.arguments}) {
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        if (!options.platform.empty()) {
            auto platform = std::make_unique<SharedPlatform>(options.platform);
            platform->circle = options.circle;
            // Installed before the peer starts, so that whatever asks for the current platform
            // during the start finds this one.
            PlayersPlatform::Install(std::move(platform));
        }
        if (options.install) PlayersPlatform::Install(std::move(options.install));
        peer.Start();
        if (!options.menu.empty()) Scenes::Load(options.menu);
        // Comes after the menu's scene has loaded. The same scene is then set as the one to show
        // when offline.
        Instantiate(*Assets::LoadTemplate("Prefabs/PF_NetworkManager"))
            .Get<MyNetworkManager>()
            ->offlineScene = options.menu;
    }
    ~Gamer() {
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        // Needs the peer's scope to find the manager. The peer itself is a member and is destroyed
        // only after this body.
        DestroyNow(MyNetworkManager::Instance()->gameObject);
    }

    template <class Function>
    auto Do(Function&& function) {
        LogListener listener = Listen();
        Peer::Scope scope(peer);
        return function();
    }
    void Frame() {
        LogListener listener = Listen();
        peer.Frame(0.02);
    }

    SteamLobby& Lobby() {
        return *Do([] { return SteamLobby::Instance(); });
    }
    SharedPlatform& Platform() {
        // The cast is unchecked: it holds only if the current platform is a SharedPlatform, so
        // don't call this, or Id(), after installing another kind.
        return *Do([] { return static_cast<SharedPlatform*>(&PlayersPlatform::Current()); });
    }
    uint64_t Id() { return Platform().User(); }
    int Players() { // that it sees in its game
        return Do([] { return int(GameManager::GetAllPlayerControllers().size()); });
    }
    std::string Error() {
        return Do([] { return LoadingScreen::Current().Error(); });
    }

    Peer peer;
    std::string log;

private:
    // The listener writes through `this`; callers keep it in a local variable, so it ends with
    // their call.
    LogListener Listen() {
        return LogListener([this](LogLevel, std::string_view text) { log += std::string(text) + "\n"; });
    }
};
