// How many blows a host accepts from one guest: as many as tools can strike, and not many more.
#include "engine/math/Random.h"
#include "engine/net/Call.h"
#include "game/effects/PooledEffectInstance.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/settings/DebugConsole.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/PowerTool.h"
#include "game/tools/SwingItem.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

namespace {
// A dig raises the density's version by one, so the difference between two calls is the number of
// digs.
int Digs(PlayingMember& host) {
    return host.Do([] { return GameObject::Find<EggTerrain>()->DensityVersion(); });
}

// Counts the clouds of dust and the like that a member sees appear.
class Clouds {
public:
    int count = 0;

    explicit Clouds(PlayingMember& member) : _member(member) {}

    void Look() { // in each frame
        auto now = _member.Do([] { return GameObject::FindAll<PooledEffectInstance>(); });
        // New are those that weren't there at the last look. A cloud that comes and goes between
        // two looks is missed, and the first look counts whatever is already there.
        count +=
            int(std::ranges::count_if(now, [&](auto* each) { return !std::ranges::count(_before, each); }));
        _before = std::move(now);
    }

private:
    PlayingMember& _member;
    std::vector<PooledEffectInstance*> _before;
};
}

TEST_CASE("no blow of a power tool is lost over a bad connection, even after a long silence") {
    AtTheEgg<PowerTool> at("Chainsaw", 0.6f);
    OpenTheEgg(at.crew, at.host);
    at.crew.Run(1);
    int digs = Digs(at.host), durability = at.Tool(at.host).Durability();
    at.worker.transport.Line() = {.delay = 0.1, .loss = 0.1};
    at.worker.HoldButton();
    // A second of slight loss, then 20 in which nothing gets through, then 5 to catch up. The
    // button stays down all the while.
    for (auto [loss, seconds] : {std::pair(0.1, 1), {1.0, 20}, {0.1, 5}}) {
        at.worker.transport.Line().loss = loss;
        at.crew.Run(seconds);
    }
    at.worker.HoldButton("leftButton", false);
    at.crew.Run(2);
    int blows = durability - at.Tool(at.host).Durability();
    // Keeps the next check from passing with no blows at all: there, one blow has to mean one unit
    // of wear and one dig.
    CHECK(blows > 40);
    CHECK(Digs(at.host) - digs == blows);
}

TEST_CASE("a guest who asks for hundreds of digs and hits gets few of them, and the egg stays in sync") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there
    int blows = 0;
    host.Do([&] {
        // Both kinds of accepted blow go into one count on the host.
        EggTerrain::Dug().AddStatic(&crew, [&](Vector3, float) { ++blows; });
        EggShellSync::ServerShellMined().AddStatic(&crew, [&](Vector3) { ++blows; });
    });
    Random random(1);
    // Sends this many requests of each kind at once, so 250 makes 500, and returns how many the
    // host accepted within a second. The count then starts again from 0.
    auto ask = [&](int times) {
        guest.Do([&] {
            auto& shell = *GameObject::Find<EggShellSync>();
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            std::vector<int> chunks;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(chunks);
            for (int i = 0; i < times; ++i) {
                shell.RequestHitChunk(chunks[size_t(random.Int(0, int(chunks.size())))], 0.5f);
                flesh.RequestDig(flesh.transform.ToWorldPoint(random.OnSphere() * 3), 1, 0.3f, {}, {});
            }
        });
        crew.Run(1);
        return std::exchange(blows, 0);
    };
    CHECK(ask(250) < 150);
    // The first burst has used up what was saved, so far fewer of the same 500 may get through.
    CHECK(ask(250) < 20);
    crew.Run(1);
    CHECK(ask(3) == 6); // the guest can continue like anyone else
    auto egg = [](PlayingMember& member) {
        std::vector<int> chunks;
        member.Do([&] { GameObject::Find<EggShellManager>()->CollectActiveChunkIds(chunks); });
        return std::pair(chunks, member.Do([] { return GameObject::Find<EggTerrain>()->Field().density; }));
    };
    // The second pair of parentheses hands doctest a plain bool instead of two lists of samples to
    // take apart.
    CHECK((egg(host) == egg(guest)));
}

TEST_CASE(
    "each blow of the fastest hands wears out their tool and is seen by a friend, over a bad connection") {
    AtTheEgg<SwingItem> at("Chisel");
    CrackShell(at.crew, at.host);
    for (PlayingMember* member : {&at.host, &at.worker})
        member->Do([&] {
            // Set on both peers, as each has its own shell: the chunk has to stay in place under
            // the blows of the whole test.
            constexpr float Endless = 1000;
            auto& shell = *GameObject::Find<EggShellManager>();
            shell.PeelableChunk(LooseShell(*member).at(0))->SetPeelResistance(Endless);
        });
    at.host.Do([&] { at.host.Body(1)->GetPillEffects()->ServerApply(PillEffect::SwingSpeed); });
    at.crew.Run(1);
    int uses = 0, durability = at.Tool(at.host).Durability();
    at.worker.Do([&] { HeldItem::LocalEffectiveUse().AddStatic(&at, [&](auto&&...) { ++uses; }); });
    Clouds own(at.worker), friends(at.host);
    auto work = [&](double loss, double seconds) {
        at.worker.transport.Line() = {.delay = 0.2, .loss = loss};
        for (double end = at.crew.Now() + seconds; at.crew.Now() < end; at.crew.Frame())
            own.Look(), friends.Look();
    };
    auto workFor = [&](std::initializer_list<double> losses) { // 20 seconds each
        at.worker.HoldButton();
        for (double loss : losses) work(loss, 20);
        at.worker.HoldButton("leftButton", false);
        // Time for what is still under way to arrive before anything is compared.
        work(0.05, 3);
    };
    workFor({0.05, 0.05});
    CHECK(own.count > 70);
    CHECK(friends.count == own.count);
    workFor({1, 0.05}); // dust that is late needn't be seen
    CHECK(uses > 150);
    // Covers both rounds, including the 20 seconds in which nothing got through.
    CHECK(durability - at.Tool(at.host).Durability() == uses);
}

TEST_CASE("a guest who reports blows that nobody strikes neither wears out tools nor blinds a friend") {
    AtTheEgg<SwingItem> at("Chisel");
    // Until the way from the last teleport no longer counts as within reach.
    at.crew.Run(2);
    constexpr int Saved = 100, SavedDust = 20; // as many blows count, and are shown, after a silence
    const int durability = at.Tool(at.host).Durability();
    Clouds clouds(at.host);
    // Sends a command by its name, without the tool striking. The arguments go as bare pointers,
    // so their types have to be exactly those of the command, and a name that isn't in the table
    // sends nothing.
    auto report = [&](const char* name, auto... arguments) {
        SwingItem& tool = at.Tool(at.worker);
        const void* values[] = {&arguments...};
        for (const Call* call : CallTable::Find(tool.GetClass())->calls)
            if (std::string_view(call->name) == name) SendCall(tool, call, nullptr, values);
    };
    auto flood = [&](Vector3 place) { // for a second
        // 50 frames with 10 reports each: 500 of either kind.
        for (int frame = 0; frame < 50; ++frame) {
            at.worker.Do([&] {
                for (int i = 0; i < 10; ++i) {
                    report("CmdUseDurability", 1);
                    report("CmdImpactEffects", place, Vector3::Up(), false, SurfaceType::Default, -1, true);
                }
            });
            at.crew.Frame();
            clouds.Look();
        }
        // Counted from the start of the test, so the wear from the three floods together has to
        // stay below the limit.
        REQUIRE(durability - at.Tool(at.host).Durability() < Saved);
        return std::exchange(clouds.count, 0);
    };
    CHECK(flood(at.target + Vector3{20, 0, 0}) == 0);
    CHECK(flood(at.target) < SavedDust);
    // Right after the last flood, hardly anything is saved up any more.
    CHECK(flood(at.target) < 4);
}
