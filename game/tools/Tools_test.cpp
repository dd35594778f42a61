// Tools at work: what a strike does to shell and flesh, and what a friend sees of it.
#include "engine/render/Image.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/SwingItem.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

TEST_CASE("a pickaxe splits the shell where the player is looking, and a friend sees the swing") {
    AtTheEgg<SwingItem> at("Pickaxe");
    auto& crew = at.crew;
    int durability = at.Tool(at.host).Durability();
    auto chunks = [&](PlayingMember& member) {
        return member.Do([] {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(ids);
            return ids.size();
        });
    };
    size_t before = chunks(at.host);
    at.worker.HoldButton();
    // The swing is read from the host's copy of the worker's tool, so it has to cross the network
    // first.
    auto isSwinging = [&] { return at.host.Do([&] { return at.Tool(at.host).IsSwinging(); }); };
    crew.RunUntil(isSwinging, 1);
    int strikes = 0;
    // Twelve steps of 0.06 seconds cover 0.72 seconds of the swing, and the first ten are pictured
    // from both sides.
    for (int i = 0; i < 12; ++i) {
        crew.Run(0.06);
        Vector3 place = at.worker.Body()->WorldPosition();
        if (i < 10)
            TakePicture(crew, at.host, fmt::format("pickaxe-friend-{}", i), place + Vector3{-1.9f, 1.6f, -1},
                        at.target);
        if (i < 10)
            TakePicture(crew, at.worker, fmt::format("pickaxe-own-{}", i),
                        at.worker.Do([] { return Player::Local()->ViewCamera()->transform.Position(); }),
                        at.target);
        strikes = durability - at.Tool(at.host).Durability();
    }
    // The button is still down, so the strikes go on for these six seconds.
    crew.Run(6);
    strikes = durability - at.Tool(at.host).Durability();
    at.worker.HoldButton("leftButton", false);
    // The last swing needs time to end, and its results to reach the worker, before both sides are
    // compared.
    crew.Run(1);
    CHECK(strikes >= 2); // until the piece is loose
    CHECK(chunks(at.host) > before);
    CHECK(chunks(at.worker) == chunks(at.host));
    CHECK(!isSwinging());
    CHECK(at.Tool(at.worker).Durability() == at.Tool(at.host).Durability());
}

TEST_CASE("the other side of a mattock peels loose shell off the egg") {
    AtTheEgg<SwingItem> at("Maddock");
    CrackShell(at.crew, at.host);
    // The worker must already know of the loose piece, and exactly one makes index 0 below
    // unambiguous.
    REQUIRE(LooseShell(at.worker).size() == 1);
    at.host.Do([&] { // a big piece that needs two more strokes
        int chunk = LooseShell(at.host)[0];
        float resistance = GameObject::Find<EggShellManager>()->PeelableChunk(chunk)->PeelResistance();
        // With a resistance of 4, this hit is 2.5 and leaves 1.5 for the mattock.
        GameObject::Find<EggShellSync>()->RequestPeelHit(chunk, resistance - 1.5f, nullptr);
    });
    at.worker.HoldButton("rightButton");
    // Both lists must be empty, so peeling on one side alone doesn't pass.
    at.crew.RunUntil([&] { return LooseShell(at.host).empty() && LooseShell(at.worker).empty(); }, 10);
}
