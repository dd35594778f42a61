// Pictures of an egg that nobody draws: each shows only its camera's name, and is as large as the test asks for.
#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Texture.h"
#include "engine/services/Jpeg.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/cameras/timelapse/TimelapseCapture.h"
#include "game/cameras/timelapse/TimelapseCreditsPlayer.h"
#include "game/cameras/timelapse/TimelapseLibrary.h"
#include "game/cameras/timelapse/TimelapseShareUI.h"
#include "game/cameras/timelapse/TimelapseSlideshow.h"
#include "game/cameras/timelapse/TimelapseSync.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

#include <csignal>
#include <filesystem>
#include <sys/resource.h>

namespace {

struct Hall {
    TemporaryFolder folder{"timelapse"}, guestFolder{"timelapse-guest"};
    TestContent content{{"Prefabs/Hall", R"({"id": "hall", "components": {
        "NetworkIdentity": {"loose": true}, "DayClock": {}, "SaveManager": {},
        "TimelapseCapture": {"dayClock": "#hall", "eggCentre": "#hall", "cameras": ["#east", "#north", "#west"]},
        "TimelapseSync": {"capture": "#hall", "joinQuietSeconds": 10}},
        "children": [
            {"name": "east", "id": "east", "position": [20, 0, 0], "rotation": [0, -90, 0], "components": {"Camera": {"enabled": false}, "TimelapseCamera": {}}},
            {"name": "north", "id": "north", "position": [0, 0, 20], "rotation": [0, 180, 0], "components": {"Camera": {"enabled": false}, "TimelapseCamera": {}}},
            {"name": "west", "id": "west", "position": [-20, 0, 0], "rotation": [0, 90, 0], "components": {"Camera": {"enabled": false}, "TimelapseCamera": {}}}]})"}};
    std::unique_ptr<Crew<>> crew;
    size_t pictureSize = 20000;
    std::string heard; // from the capture's events

    auto Host(auto function) { return crew->Host().Do(function); }

    Hall() {
        CrewMember::hostFolder = folder.path;
        CrewMember::clientFolder = guestFolder.path;
        crew = std::make_unique<Crew<>>(1, content.path);
        Host([&] {
            WorldSeed::Set(1, false);
            NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Hall")));
            Clock().ResetToWake();
            TimelapseCamera::StandIn() = [&](const TimelapseCamera& camera) {
                Bytes jpg(pictureSize);
                std::ranges::copy(camera.gameObject.name, jpg.begin());
                return jpg;
            };
            Capture().Discarded.AddStatic(
                this, [&](auto& keys) { heard += fmt::format("discarded {} ", keys.size()); });
            Capture().Rewound.AddStatic(this, [&](int day) { heard += fmt::format("rewound to {} ", day); });
        });
    }
    ~Hall() {
        CrewMember::hostFolder.clear();
        CrewMember::clientFolder.clear();
    }

    static TimelapseCapture& Capture() { return *TimelapseCapture::Instance(); }
    static DayClock& Clock() { return *GameObject::Find<DayClock>(); }
    void GoTo(int hour, int minute = 0) {
        Host([=] { Clock().SetTime(hour, minute); });
        crew->Run(2.2);
    }
    void Work(Vector3 at) {
        Host([=] { EggTerrainSync::ServerMined().Raise(at, 1); });
    }
    void BeginDay() {
        Host([] { Clock().Resume(); });
        crew->Run(1);
    }
    void Sleep() {
        Host([] {
            Clock().Pause();
            SaveManager::Instance()->SaveCheckpoint();
            Clock().ResetToWake();
        });
        crew->RunUntil([&] { return !Host([] { return SaveManager::Instance()->IsSaving(); }); }, 10);
        crew->Run(0.1);
    }
    // Day, hour and camera of each picture, as a peer has them.
    std::string Pictures(CrewMember& member) {
        return member.Do([] {
            std::string all;
            for (FrameKey key : TimelapseLibrary::AllKeys())
                all += fmt::format("{}-{}-{} ", key.day, key.hour,
                                   reinterpret_cast<const char*>(TimelapseLibrary::Read(key)->data()));
            return all;
        });
    }
};
}

TEST_CASE("a picture's file name identifies it") {
    for (auto [key, name] : std::initializer_list<std::pair<FrameKey, const char*>>{
             {{7, 9, 255}, "d007_h09_000000ff.jpg"},
             {{7, 9, 0}, "d007_h09.jpg"},
             {{1234, 9, 0}, "d1234_h09.jpg"},
             {{12, 25, 0xFFFFFFFF}, "d012_h25_ffffffff.jpg"}}) {
        CHECK(TimelapseStore::FileName(key) == name);
        CHECK(TimelapseStore::TryParse(name) == key);
    }
    for (const char* name :
         {"D007_h09.jpg", "d_h09.jpg", "d007_h09_xyz.jpg", "d007_h09_1_2.jpg", "d-1_h09.jpg", "d007__h09.jpg",
          "d007_h09_.jpg", "d007.jpg", "d99999999999_h09.jpg", ""})
        CHECK_MESSAGE(!TimelapseStore::TryParse(name), name);
}

TEST_CASE("pictures leave the last room on a disk to the worlds") {
    TemporaryFolder folder{"nearly-full"};
    auto write = [&] { return TimelapseStore::Write(folder / "pictures", {}, Bytes(1)); };
    uintmax_t usual = TimelapseStore::roomForWorlds.exchange(UINTMAX_MAX);
    CHECK_FALSE(write());
    TimelapseStore::roomForWorlds = usual;
    CHECK(write());
}

TEST_CASE("the night keeps the pictures of the camera that saw the day's work") {
    Hall hall;
    CrewMember& host = hall.crew->Host();
    auto pending = [&] { return hall.Host([] { return Hall::Capture().Pending().size(); }); };
    hall.BeginDay();
    CHECK(pending() == 0); // in a new world the egg isn't there at once
    hall.GoTo(6, 15);
    hall.GoTo(7);
    CHECK(pending() == 6);
    hall.Work({0, 1, 3}), hall.Work({0, 0, 4}), hall.Work({3, 0, 0});
    hall.Sleep();
    CHECK(hall.Pictures(host) == "0-6-north 0-7-north ");
    CHECK(pending() == 0);
    CHECK(std::exchange(hall.heard, "") == "discarded 4 ");

    // Pictures that can't be written wait for the next night.
    std::string pictures = hall.Host([] { return SaveSlots::TimelapseDir(0); });
    std::filesystem::rename(pictures, pictures + "-away");
    WriteFile(pictures, AsBytes("in the way"));
    hall.BeginDay();
    hall.GoTo(8);
    hall.Work({-4, 0, 4}), hall.Work({-4, 0, 3.9f}); // west sees this a bit better, which is not enough
    hall.Sleep();
    CHECK(host.Logged("Couldn't write"));
    std::filesystem::remove(pictures);
    std::filesystem::rename(pictures + "-away", pictures);
    CHECK(pending() == 2);
    hall.Sleep();
    CHECK(pending() == 0);
    CHECK(hall.Pictures(host) == "0-6-north 0-7-north 1-6-north 1-8-north ");

    // Loading removes the days that will be played again, and any pictures ordered before it.
    hall.heard.clear();
    hall.Host([] { Hall::Clock().SetTime(9, 0); });
    std::string id(32, 'a');
    hall.Host([&] { Hall::Capture().LoadSaveData(0, id, 7, 1); });
    hall.crew->Run(3);
    CHECK(hall.Pictures(host) == "0-6-north 0-7-north ");
    CHECK(hall.heard == "rewound to 1 ");
    CHECK(hall.Host([] { return Hall::Capture().CurrentCamera(); }) == 2);
    CHECK(hall.Host([] { return Hall::Capture().TimelapseId(); }) == id);
    hall.Host([&] { Hall::Capture().LoadSaveData(0, "../../elsewhere", 0, 0); });
    CHECK(hall.Host([] { return Hall::Capture().TimelapseId().size(); }) == 32);
}

TEST_CASE("clients get the same pictures, little by little, and lose what the host drops") {
    Hall hall;
    hall.BeginDay();
    hall.GoTo(6, 15);
    hall.Sleep();
    REQUIRE(hall.Pictures(hall.crew->Host()) == "0-6-east ");

    // A joiner is left alone at first, but gets what is new.
    CrewMember* guest = &hall.crew->Join();
    hall.crew->RunUntil([&] { return guest->InWorld(); }, 20);
    hall.pictureSize = 40000;
    hall.BeginDay();
    hall.crew->Run(3);
    std::string all = hall.Pictures(hall.crew->Host());
    CHECK(all.size() == 4 * 9 + 1);
    CHECK("0-6-east " + hall.Pictures(*guest) == all);
    hall.crew->Run(8);
    CHECK(hall.Pictures(*guest) == all);
    hall.Sleep();
    hall.crew->Run(0.5);
    CHECK(hall.Pictures(*guest) == "0-6-east 1-6-east ");

    // A returning guest asks only for what is missing, and drops what the host no longer has.
    hall.crew->Leave(*guest);
    hall.Host([] { TimelapseStore::Delete(SaveSlots::TimelapseDir(0), TimelapseLibrary::AllKeys()[0]); });
    hall.BeginDay();
    hall.Sleep();
    size_t sent = 0;
    guest = &hall.crew->Join();
    hall.crew->RunUntil([&] { return guest->InWorld(); }, 20);
    guest->Do([&] { TimelapseSync::ClientFrameReceived().AddStatic(&sent, [&](FrameKey) { ++sent; }); });
    hall.crew->Run(12);
    CHECK(hall.Pictures(*guest) == "1-6-east 2-6-east ");
    CHECK(sent == 1);

    hall.Host([] { Hall::Capture().LoadSaveData(0, Hall::Capture().TimelapseId(), 0, 2); });
    hall.crew->Run(0.5);
    CHECK(hall.Pictures(*guest) == "1-6-east ");

    // However many worlds the host loads, the guest's disk holds the pictures of one.
    hall.BeginDay();
    for (int world = 1; world <= 5; ++world) {
        hall.Host([=] { Hall::Capture().LoadSaveData(0, fmt::format("{:032x}", world), 0, 0); });
        hall.GoTo(6 + world, 15);
        CHECK(hall.Pictures(*guest) != "");
    }
    std::filesystem::directory_iterator worlds(hall.guestFolder.path + "/timelapse_cache");
    CHECK(std::distance(begin(worlds), end(worlds)) == 1);
}

TEST_CASE("a modified host can't fill its guests' disks, or push out their pictures of other worlds") {
    Hall hall;
    std::string cache = hall.guestFolder.path + "/timelapse_cache/";
    for (int world = 1; world <= 4; ++world)
        TimelapseStore::Write(cache + fmt::format("{:032x}", world), {0, 8, 1}, Bytes(1));
    auto countOthers = [&] {
        std::filesystem::recursive_directory_iterator all(cache);
        return std::count_if(begin(all), end(all),
                             [](auto& each) { return each.path().filename() == "d000_h08_00000001.jpg"; });
    };
    CrewMember& guest = hall.crew->Join();
    hall.crew->RunUntil([&] { return guest.InWorld(); }, 20);
    hall.crew->Run(0.1);
    CHECK(countOthers() == 2); // three worlds are kept

    // Several can come in one frame, but not without limit.
    auto kept = [&](int sent) {
        guest.Do([=] {
            for (int day = 1; day <= sent; ++day)
                LyingHost::Call(*TimelapseSync::Instance(), "TargetFrameChunk", day, 8, 1u, 1, 0, Bytes(1));
        });
        hall.crew->Run(3);
        return guest.Do([] { return TimelapseLibrary::AllKeys().size(); });
    };
    CHECK(kept(9) == 9);
    CHECK(kept(1000) < 110);

    for (int world = 10; world < 20; ++world) {
        guest.Do([=] {
            auto tellOf = [](int number) {
                std::string id = fmt::format("{:032x}", number);
                LyingHost::Tell(*TimelapseSync::Instance(), 0, id);
                LyingHost::Call(*TimelapseSync::Instance(), "TargetFrameChunk", 1, 8, 1u, 1, 0, Bytes(1));
                LyingHost::Call(*TimelapseSync::Instance(), "TargetManifest", id, std::vector<int>(),
                                std::vector<int>(), std::vector<uint32_t>());
            };
            tellOf(world), tellOf(world + 100);
        });
        hall.crew->Run(0.1);
    }
    CHECK(countOthers() == 2);
}

TEST_CASE("the slideshow shows the last picture before any time of its day") {
    Hall hall;
    hall.Host([] {
        auto& slides = GameObject::Create("Slides").Add<TimelapseSlideshow>();
        slides.image = &slides.gameObject.Add<RawImage>();
        // The later the hour, the darker the picture.
        TimelapseCamera::StandIn() = [](const TimelapseCamera&) {
            auto hour = uint8_t(Hall::Clock().InGameMinutes() / 60);
            return EncodeJpeg(std::vector<uint8_t>(8 * 8 * 4, uint8_t(250 - hour * 10)), 8, 8, 100);
        };
    });
    hall.BeginDay();
    for (int hour : {7, 10, 11}) hall.GoTo(hour);
    hall.Sleep();
    hall.Host([] {
        auto& slides = *GameObject::Find<TimelapseSlideshow>();
        slides.Prepare(1, 0, 1440);
        CHECK(!slides.image->IsEnabled());
        slides.Prepare(0, 360, 720);
        CHECK(slides.image->IsEnabled());
        CHECK(slides.image->color.a == 0);
        auto hour = [&] { return RoundToInt(float(250 - slides.image->texture->image.At(4, 4)[0]) / 10); };
        for (auto [position, shown] : std::initializer_list<std::pair<float, int>>{
                 {0, 7}, {0.5f, 7}, {2 / 3.0f, 10}, {0.8f, 10}, {1, 11}, {7, 11}, {-1, 7}}) {
            slides.SetPosition(position);
            CHECK(hour() == shown);
        }
    });
}

TEST_CASE("a damaged picture costs the video only itself") {
    TemporaryFolder folder("video");
    auto good = std::make_shared<const Bytes>(EncodeJpeg(std::vector<uint8_t>(64 * 64 * 4, 99), 64, 64, 90));
    auto empty = std::make_shared<const Bytes>(), damaged = std::make_shared<const Bytes>(500, uint8_t(7));
    std::vector<TimelapseLibrary::Source> sources;
    for (const SharedJpeg& jpg : {empty, good, damaged, good}) sources.push_back([jpg] { return jpg; });
    TimelapseMp4Export video(folder / "run.mp4", sources, 4, 100000);
    REQUIRE(video.Wait(60));
    CHECK(video.Result().error == "");
    CHECK(video.Result().frames == 2);
}

TEST_CASE("the credits play the run in a loop, and its video can be kept") {
    Hall hall;
    setenv("HOME", hall.folder.path.c_str(), 1);
    for (const char* other : {"XDG_CONFIG_HOME", "DISPLAY", "WAYLAND_DISPLAY"}) unsetenv(other);
    std::filesystem::create_directory(hall.folder / "Videos");
    hall.Host([] {
        auto& player = GameObject::Create("Player").Add<TimelapseCreditsPlayer>();
        player.image = &player.gameObject.Add<RawImage>();
        auto& share = player.gameObject.Add<TimelapseShareUI>();
        share.player = &player;
        share.status = &GameObject::Create("Status").Add<UiText>();
        CHECK(!player.Begin());
        TimelapseCamera::StandIn() = [](const TimelapseCamera&) {
            auto hour = uint8_t(Hall::Clock().InGameMinutes() / 60);
            return EncodeJpeg(std::vector<uint8_t>(64 * 64 * 4, uint8_t(250 - hour * 10)), 64, 64, 100);
        };
    });
    hall.BeginDay();
    for (int hour : {7, 10, 11}) hall.GoTo(hour);
    hall.Sleep();

    auto& player = *hall.Host([] { return GameObject::Find<TimelapseCreditsPlayer>(); });
    auto& share = *hall.Host([] { return GameObject::Find<TimelapseShareUI>(); });
    auto& otherGame = *hall.Host([] { return &GameObject::Create("Other").Add<TimelapseCreditsPlayer>(); });
    auto files = [&](const char* folder) {
        auto entries = std::filesystem::recursive_directory_iterator(hall.folder / folder);
        return std::ranges::count_if(entries, [](auto& entry) { return entry.is_regular_file(); });
    };
    hall.Host([&] {
        CHECK(player.Begin());
        CHECK(otherGame.Begin());
        share.Save(); // too early, or just in time
        Hall::Capture().DebugCaptureToDisk();
        player.StartRoutine(player.Loop());
    });
    std::string hours; // of each new picture
    Texture* seen = nullptr;
    for (int frame = 0; frame < 130; ++frame) {
        hall.crew->Frame();
        const auto& texture = player.image->texture;
        if (texture && texture.get() != std::exchange(seen, texture.get()))
            hours += fmt::format("{} ", RoundToInt(float(250 - texture->image.At(4, 4)[0]) / 10));
    }
    CHECK(hours == "7 7 10 11 7 "); // each quarter of a second, and the last one for longer

    CHECK(files("timelapse_debug") == 3);

    REQUIRE(player.Video()->Wait(60));
    const auto& result = player.Video()->Result();
    CHECK(result.ToString().find("4 frames 64x64, 0.0 MB in ") == 0);
    REQUIRE(otherGame.Video()->Wait(60)); // which ended at the same moment, on the same machine
    CHECK(otherGame.Video()->Result().ok);
    CHECK(files("timelapse_video") == 4); // each with its lock
    hall.crew->Run(0.1);
    hall.Host([&] {
        rlimit usual;
        getrlimit(RLIMIT_FSIZE, &usual);
        rlimit small{.rlim_cur = 100, .rlim_max = usual.rlim_max}; // as on a disk that is nearly full
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        share.Save();
        CHECK(std::string(share.status->text) == LocalizationManager::Get("Timelapse_SaveFailed"));
        CHECK(files("Videos") == 0);
        player.MakeVideo();
        REQUIRE(player.Video()->Wait(60));
        CHECK(!player.Video()->Result().ok);
        setrlimit(RLIMIT_FSIZE, &usual);

        share.Save(); // makes it again
        REQUIRE(player.Video()->Wait(60));

        share.Save();
        CHECK(files("Videos") == 1);
        CHECK(std::string(share.status->text) ==
              LocalizationManager::Get("Timelapse_Saved", {hall.folder / "Videos/Eggshift"}));
        share.Copy();
        CHECK(files("Videos") == 1);
        std::filesystem::remove_all(hall.folder / "Videos"); // and there is no Desktop
        share.Save();
        CHECK(files("Eggshift") == 1);
    });
}

TEST_CASE("the run's first pictures wait for the egg, however late the clock says it is") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.frameSeconds = 0.05;
    std::vector<float> heights; // of the egg
    host.Do([&] {
        TimelapseCamera::StandIn() = [&](const TimelapseCamera&) {
            heights.push_back(GameObject::Find<EggTerrain>()->transform.Position().y);
            return Bytes(1);
        };
        BreakManager::ServerReportLobbyDoor(true);
    });
    crew.Run(5);
    host.Do([] { BreakManager::Clock()->SetTime(9, 30); });
    crew.Run(25);
    REQUIRE(!heights.empty());
    CHECK(std::ranges::max(heights) < 10);
}
