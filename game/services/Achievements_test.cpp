/*
 * Plays sessions of a host and one client to check what each of them hears from the server's
 * calls, and whose playtest record moves on. In the first test, the messages become text that is
 * compared as "client / host". Its checks depend on their order, because grants and carried
 * fractions are remembered from one to the next.
 */
#include "game/services/Achievements.h"

#include "engine/data/Json.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/PlayerController.h"
#include "game/session/SessionMessages.h"
#include "game/session/testing/EmptyFacility.h"
#include "game/session/testing/SessionCrew.h"

#include <doctest/doctest.h>

namespace {

// Writes down what this member's player is told.
void Hear(SessionMember& member, std::string& heard) {
    member.Do([&] {
        NetworkClient::OnMessage<AchievementMessage>(
            [&](const AchievementMessage& message) { heard += message.id + " "; });
        NetworkClient::OnMessage<StatMessage>([&](const StatMessage& message) {
            heard += fmt::format("{}+{}{} ", message.stat, message.amount, message.batched ? " batched" : "");
        });
        NetworkClient::OnMessage<FloatStatMessage>([&](const FloatStatMessage& message) {
            heard += fmt::format("{}+{} ", message.stat, message.amount);
        });
        NetworkClient::OnMessage<StatBitsMessage>([&](const StatBitsMessage& message) {
            heard += fmt::format("{}|{} {} ", message.maskStat, message.bits, message.countStat);
        });
    });
}
}

TEST_CASE("the server tells each player's own machine what was achieved") {
    using namespace Achievements;
    TestContent content = EmptyFacility();
    SessionCrew crew(2, content.path);
    std::string atHost, atClient;
    crew.Run(1); // the server makes their ids unique
    Hear(crew.Host(), atHost);
    Hear(crew[1], atClient);
    // Runs the calls on the host and returns what both members heard because of them. "/ " means
    // that neither heard anything.
    auto heard = [&](const std::function<void(uint64_t client, uint64_t host)>& happens) {
        atHost.clear(), atClient.clear();
        uint64_t client = crew[1].Player()->steamId, host = crew.Host().Player()->steamId;
        crew.Host().Do([&] { happens(client, host); });
        // The messages need a moment to arrive before the texts are read.
        crew.Run(0.2);
        return atClient + "/ " + atHost;
    };

    CHECK(heard([](uint64_t client, uint64_t) { ServerGrant(client, "JACKPOT"); }) == "JACKPOT / ");
    // The client was given this one by the check before, so only the host is still told.
    CHECK(heard([](uint64_t, uint64_t) { ServerGrantCrew("JACKPOT"); }) == "/ JACKPOT ");
    CHECK(heard([](uint64_t, uint64_t) { ServerAddStatCrew("SHIFTS", 1); }) == "SHIFTS+1 / SHIFTS+1 ");
    // Of these five calls only two send something: amounts of 0 and -5 are dropped, and the id 0
    // belongs to nobody.
    CHECK(heard([](uint64_t client, uint64_t host) {
              ServerAddFloatStat(client, "VOLUME", 0.25f);
              ServerAddFloatStat(client, "VOLUME", 0);
              ServerAddStat(host, "DOLLARS", -5);
              ServerSetStatBits(host, "PILLS_MASK", "PILLS_TRIED", 4);
              ServerAddStat(uint64_t(0), "DOLLARS", 5);
          }) == "VOLUME+0.25 / PILLS_MASK|4 PILLS_TRIED ");

    // Fractions add up until they make a whole.
    auto peel = [](uint64_t client, uint64_t) { ServerAddStatBatched(client, "PEELED", 0.4f); };
    CHECK(heard(peel) == "/ ");
    CHECK(heard(peel) == "/ ");
    // The sums are 0.4, 0.8 and 1.2, so the third call is the first to send.
    CHECK(heard(peel) == "PEELED+1 batched / ");

    // A player who has no identity yet can still achieve it later.
    uint64_t id = crew[1].Player()->steamId;
    // Goes by the connection, because a search by id can't find a player whose id is 0.
    auto grant = [](uint64_t, uint64_t) { ServerGrant(NetworkServer::Connections().back(), "BREACH"); };
    auto controller = [] {
        return NetworkServer::Connections().back()->Player()->gameObject.Get<PlayerController>();
    };
    // Takes the id away in the server's copy of the player only.
    crew.Host().Do([&] { controller()->steamId = 0; });
    CHECK(heard(grant) == "/ ");
    CHECK(crew.Host().Logged("'BREACH' not sent to connection 1: steamId not known yet"));
    crew.Host().Do([&] { controller()->steamId = id; });
    // The refused grant wasn't noted as sent, so it arrives now, and the repetition after it
    // doesn't.
    CHECK(heard(grant) == "BREACH / ");
    CHECK(heard(grant) == "/ ");
}

TEST_CASE("a finished step of the work begins the next one in the host's record") {
    TestContent content = EmptyFacility();
    SessionCrew crew(2, content.path);
    auto finish = [](SessionMember& member) {
        return member.Do([] {
            // The record starts with 100 seconds played, in step 4 for 60 seconds.
            PlaytestReport::ServerLoadSaveData(PlaytestSaveData{"world", 100, 4, 60});
            PlaytestReport::StepFinished(4, "Order_Dig", "Dig", 10, "completed");
            return *PlaytestReport::ServerCollectSaveData();
        });
    };
    PlaytestSaveData host = finish(crew.Host()), client = finish(crew[1]);
    // The host goes on to step 5 with its seconds at 0, while the time played stays.
    CHECK((host.stepIndex == 5 && host.stepSeconds == 0 && host.playSeconds == 100));
    // The same calls change nothing on the client, which isn't the server.
    CHECK((client.stepIndex == 4 && client.stepSeconds == 60));
}
