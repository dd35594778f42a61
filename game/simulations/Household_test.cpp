// Friends behind one router: to the host, they all have the same address
#include "engine/audio/AudioClip.h"
#include "engine/audio/Microphone.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/voice/PlayerVoiceChat.h"
#include "game/settings/DebugConsole.h"
#include "game/settings/Settings.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

TEST_CASE("four friends in one household join together, dig hard and talk without holding each other up") {
    struct Member : PlayingMember {
        using PlayingMember::PlayingMember;
        void MakeManager() override {
            PlayingMember::MakeManager();
            Do([] { MyNetworkManager::Instance()->hostPlays = false; });
        }
        bool InWorld() override { return SessionMember::InWorld(); }
    };
    Crew<Member> crew;
    std::string home = crew.Join().transport.Host();
    for (int i = 1; i < 4; ++i) crew.Join({}, home);
    for (size_t i = 1; i <= 4; ++i)
        crew[i].Do([] {
            Microphone::StandIn(LoadAsset(Json::Parse(R"({"length": 100, "loudness": -20, "layers": [
                {"tone": [150, 300], "wave": "saw", "hold": 0.2, "decay": 0.1, "times": 500, "every": 0.2}]})"),
                                          static_cast<const AudioClip*>(nullptr)));
        });
    crew.AwaitWorlds();
    crew.Host().BeginShift();
    crew.Host().Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to walk to the egg
    for (size_t i = 1; i <= 4; ++i)
        crew[i].Do([] { SettingsManager::Instance()->GetSettings().pushToTalk = 1; });
    crew.Run(0.5);
    for (size_t i = 1; i <= 4; ++i) crew[i].Hold(Key::V);

    constexpr int Digs = 60;
    for (int dig = 0; dig < Digs; ++dig, crew.Run(0.3))
        for (size_t i = 1; i <= 4; ++i)
            crew[i].Do([] {
                auto& egg = *GameObject::Find<EggTerrainSync>();
                egg.RequestDig(egg.transform.ToWorldPoint({}), 1, 0.1f, Vector3::Up(), 255);
            });
    for (size_t i = 1; i <= 4; ++i) {
        uint64_t id = crew[i].Player()->steamId;
        CHECK(crew.Host().Do([&] { return ShiftSummaryManager::Instance()->GetStatistics(id).hits; }) ==
              Digs);
        for (int other = 0; other < 4; ++other)
            CHECK(crew[i].Do([&] { return crew[i].Body(other)->GetVoiceChat()->VoiceAmplitude(); }) > 0.05f);
    }
    CHECK(!crew.Host().Logged("more than a player can"));
}
