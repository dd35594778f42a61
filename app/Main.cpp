// The program: one peer, with a window or without.
#include "app/Fingerprint.h"
#include "app/Options.h"

#include "engine/base/CrashNote.h"
#include "engine/base/Lifeline.h"
#include "engine/base/Log.h"
#include "engine/base/Memory.h"
#include "engine/base/Print.h"
#include "engine/data/Preferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Screen.h"
#include "engine/services/SharedPlatform.h"
#include "engine/transport/UdpTransport.h"
#include "engine/window/Window.h"
#include "game/hosting/LanDiscovery.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/LoadingScreen.h"
#include "game/save/SaveSlots.h"
#include "game/services/LocalPlayerIdentity.h"
#include "game/services/SteamManager.h"
#include "game/session/JoinSync.h"
#include "game/session/Version.h"
#include "game/session/WorldSeed.h"
#include "game/settings/Settings.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <fmt/core.h>
#include <optional>
#include <pwd.h>
#include <random>
#include <thread>
#include <unistd.h>

namespace {

double WallSeconds() {
    using namespace std::chrono;
    return duration<double>(steady_clock::now().time_since_epoch()).count();
}

// Goes on while the computer sleeps, so that whoever opens the lid again learns at once that the session is over.
double SecondsWithSleep() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

// Ctrl+C, or closing the terminal, quits the game as a player would: the others are told, and a night that is being
// saved is finished. Only a player who presses Ctrl+C again, more than a second later, ends the program at once. Others
// say it twice as a matter of course: terminals that close, and computers that shut down.
std::atomic<double> s_interruptedAt = 0; // 0: not yet

void Interrupt(int signal) {
    double now = WallSeconds(), first = 0;
    if (s_interruptedAt.compare_exchange_strong(first, now) || signal != SIGINT || now < first + 1) return;
    std::signal(signal, SIG_DFL);
    raise(signal);
}

void HearInterrupts() {
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, &Interrupt);
    if (std::signal(SIGHUP, &Interrupt) == SIG_IGN)
        std::signal(SIGHUP, SIG_IGN); // under nohup, it keeps running
    std::signal(SIGPIPE, [](int) {}); // whoever reads our output may end
}

// Runs the game in real time. With a window, each frame covers the time since the last one. Without a window, each is
// at least one physics step, or ten while a host with a loaded world waits for players, and the program ends with its
// session.
void Play(Peer& peer, bool headless, double seconds) {
    constexpr double step = 0.02, longStep = 10 * step;
    double start = WallSeconds(), played = 0;
    int64_t frames = 0;
    bool askedToQuit = false;
    auto hasFailed = [&] { return headless && !LoadingScreen::Current().Error().empty(); };
    while (!peer.IsQuitting() && !hasFailed() && Scenes::LoadFailure().empty()) {
        bool timeIsUp = seconds > 0 && played > seconds - step / 2;
        if ((timeIsUp || s_interruptedAt > 0) && !std::exchange(askedToQuit, true)) peer.RequestQuit();
        bool waitsForPlayers =
            NetworkServer::IsActive() && !NetworkServer::HasGuests() && !LoadingScreen::Current().IsVisible();
        double frame = WallSeconds() - start - played;
        if (headless) frame = std::max(frame, waitsForPlayers ? longStep : step);
        peer.Frame(frame);
        played += frame;
        ++frames;
        double ahead = start + played - WallSeconds();
        if (ahead > 0) std::this_thread::sleep_for(std::chrono::duration<double>(ahead));
    }
    if (headless || seconds > 0)
        Print(stdout, "{} frames, {:.2f} simulated seconds, {:.2f} wall seconds, {:.0f} MB resident\n",
              frames, Time::Now(), WallSeconds() - start, double(ResidentBytes()) / 1e6);
}

// If the program was started without one of these, whatever it opens first would take the stream's place, and get the
// messages meant for it. The connection to the display doesn't survive that.
void OpenStandardStreams() {
    for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (fcntl(stream, F_GETFD) < 0) open("/dev/null", O_RDWR);
}

// Services and some containers start programs without HOME. The system knows the user's folder.
void FindHome() {
    const char* home = std::getenv("HOME");
    if (home && *home) return;
    if (const passwd* user = getpwuid(geteuid())) setenv("HOME", user->pw_dir, 1);
}

// The folder for saves, settings and preferences: $XDG_DATA_HOME/eggshift, by default in the user's home
std::string DataFolder() {
    const char* data = std::getenv("XDG_DATA_HOME");
    const char* home = std::getenv("HOME");
    if (data && *data) return std::string(data) + "/eggshift";
    return std::string(home ? home : ".") + "/.local/share/eggshift";
}

// Without a graphics card, a world's first picture can take half a minute, and nobody likes a black window.
void ShowLoading(Peer& peer) {
    LoadingScreen::Current().Show("Loading_World");
    peer.Frame(0.02);
    LoadingScreen::Current().Hide();
}

// Starts the session that the options ask for, or shows the menu.
void StartSession(const Options& options, Transport& udp) {
    LocalPlayerIdentity::GetId(); // so that a second window, opened later, uses the same one
    GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/PF_NetworkManager"));
    MyNetworkManager& manager = *object.Get<MyNetworkManager>();
    manager.kcpTransport = &udp;
    if (!options.headless) manager.offlineScene = "MainMenu";
    const SettingsManager* settings = SettingsManager::Instance();
    if (!options.headless && settings && settings->LostSome())
        LoadingScreen::Current().ShowError("Error_SettingsLost");
    // Hosts identify players by a key in the preferences. The program tries to write them once more when it ends.
    bool isForgotten = !options.headless && Peer::Current().GetPreferences().IsBehind();
    if (isForgotten) LoadingScreen::Current().ShowError("Error_DiskFull");
    // An invitation takes precedence over the options a player always starts with. SteamLobby follows it.
    bool isInvited = !options.switches.empty();
    if (isInvited && !SteamManager::Initialized()) LoadingScreen::Current().ShowError("Error_SteamOffline");
    if (options.isBack) LoadingScreen::Current().ShowError("Error_BroughtDown");
    if (!options.headless && (isInvited || isForgotten || (!options.host && options.join.empty())))
        return manager.LoadOfflineScene();
    if (isInvited || options.isBack) return;
    LoadingScreen::Current().Show(options.join.empty() ? "Loading_World" : "Loading_Connecting");
    if (options.headless) manager.hostPlays = false; // nobody is sitting in front of it
    if (options.join == "lan") {
        Print(stdout, "Looking for a game on the local network; to host one: ./play --host\n");
        return object.Get<LANDiscovery>()->JoinFirst();
    }
    if (!options.join.empty()) return object.Get<LANDiscovery>()->JoinAddress(options.join);

    SaveSlots& slots = SaveSlots::Current();
    if (std::string problem = slots.Choose(slots.selectedSlot); !problem.empty()) {
        LoadingScreen::Current().ShowError(problem);
        return manager.LoadOfflineScene();
    }
    if (!options.host) return manager.StartOfflineHost();
    if (PlayersPlatform* steam = SteamManager::Platform()) {
        steam->lobbyCreated.AddStatic(&manager, [](PlatformResult, uint64_t lobby) {
            Print(stdout, "Friends can join with: +connect_lobby {}\n", lobby);
        });
        return manager.Host();
    }
    object.Get<LANDiscovery>()->HostLAN();
    Print(stdout, "Others on the local network can join with: ./play --join lan\n");
}

// Lets programs on this machine that share a folder play together as if the players' platform were running.
void InstallPlatform(const Options& options) {
    if (options.platform.empty()) return;
    auto platform = std::make_unique<SharedPlatform>(options.platform);
    platform->name = options.user;
    platform->circle = options.circle;
    platform->names = PlatformNames::Load();
    PlayersPlatform::Install(std::move(platform));
}

// Content that is only loaded later mustn't turn out to be broken in the middle of a game.
void CheckContent() {
    std::vector<std::string> all = Assets::List("");
    if (all.empty()) throw std::runtime_error("The folder 'content' isn't here. Start the game with ./play");
    for (const std::string& path : all) Json::Load(Assets::FindFile(path, {".json"}));
}

int WritePicture(Peer& peer, const std::string& file, const std::string& view) {
    WorldSeed::Set(0, true); // the same egg in every picture
    Graphics::Open();        // for everything that is rendered beforehand, such as texts
    Scenes::Load("Facility");
    auto isMade = [](const GeneratedPart* part) { return part->IsInitialized(); };
    do {
        Screen::Hide();
        peer.Frame(0.02);
    } while (!std::ranges::all_of(GameObject::FindAll<GeneratedPart>(), isMade));

    const Viewpoint* viewpoint = FindViewpoint(view);
    if (viewpoint) return SavePng(RenderPicture(*viewpoint, 1280, 720), file) ? 0 : 1;
    std::string names;
    for (const Viewpoint* known : GameObject::FindAll<Viewpoint>()) names += " " + known->gameObject.name;
    Print(stderr, "There is no view '{}'. Choose one of:{}\n", view, names);
    return 2;
}

int Fail(std::string_view why) {
    Print(stderr, "{}\n", why);
    return 1;
}

int Run(const Options& options) {
    SetLogFile(DataFolder() + "/eggshift.log");
    LeaveCrashNote(DataFolder() + "/eggshift-crash.txt");
    Lifeline::Prepare(options.ToComeBack());
    static std::optional<UdpTransport> udp;
    udp.emplace(SecondsWithSleep);
    bool hasWindow = !options.headless && options.picture.empty();
    Peer peer({.dataFolder = DataFolder(),
               .seed = std::random_device()(),
               .headless = !hasWindow,
               .arguments = options.switches,
               .realTime = true});
    Peer::Scope scope(peer);
    HearInterrupts();
    std::setvbuf(stdout, nullptr, _IOLBF, 0); // keeps output and warnings in order, even in files
    try {
        CheckContent();
        SetApplicationVersion(ApplicationVersion() + "-" +
                              Fingerprint(SourceSum(), peer.options.contentFolder));
        InstallPlatform(options);
        if (hasWindow) Window::Open("Eggshift");
        peer.Start();
        if (!options.picture.empty()) return WritePicture(peer, options.picture, options.view);
        if (hasWindow) ShowLoading(peer);
        StartSession(options, *udp);
    } catch (const std::exception& problem) {
        return Fail(problem.what());
    }
    // X11 ends programs itself when the desktop ends. The others mustn't wait for this one then.
    std::atexit([] { udp.reset(); });
    Play(peer, !hasWindow, options.seconds); // anything thrown from here on is a crash

    if (!Scenes::LoadFailure().empty()) return Fail(Scenes::LoadFailure());
    std::string error = LoadingScreen::Current().Error();
    if (error.empty() || hasWindow) return 0;
    return Fail(fmt::format("The game ended: {} ({})", LocalizationManager::Get(error), error));
}
}

int main(int count, char** values) {
    KeepFreedMemory();
    OpenStandardStreams();
    FindHome();
    std::string error;
    std::optional<Options> options = ParseOptions({values + 1, values + count}, error);
    if (!options) {
        Print(stderr, "{}\n\n{}", error, Options::Usage());
        return 2;
    }
    if (options->help) {
        Print(stdout, "{}", Options::Usage());
        return 0;
    }
    return Run(*options);
}
