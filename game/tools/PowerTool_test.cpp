// Tools with a motor, held by a member of somebody else's session.
#include "engine/effects/CameraShaker.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Camera.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/testing/TakePicture.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/Dynamite.h"
#include "game/tools/PowerTool.h"
#include "game/tools/ToolStrike.h"
#include "game/tools/testing/AtTheEgg.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

namespace {
// Three pairs of pictures, 0.05 seconds apart, show different moments of the motion. The place is
// read once, so the friend's camera stays put even if the worker moves.
void Film(AtTheEgg<PowerTool>& at, const std::string& name) {
    Vector3 place = at.worker.Body()->WorldPosition();
    for (int i = 0; i < 3; ++i) {
        at.crew.Run(0.05);
        TakePicture(at.crew, at.host, fmt::format("{}-friend-{}", name, i),
                    place + Vector3{-1.6f, 1.5f, -0.9f}, at.target + Vector3{0, -0.9f, -0.4f});
        TakePicture(at.crew, at.worker, fmt::format("{}-own-{}", name, i));
    }
}

// A loose one, on a shelf.
void LayPiece(AtTheEgg<PowerTool>& at, Vector3 place) {
    // Each peer gets a shelf of its own, because an object made by Create here isn't spawned over
    // the network. The piece on it is spawned by the host alone.
    for (PlayingMember* member : {&at.host, &at.worker})
        member->Do([&] {
            GameObject& shelf = GameObject::Create("Shelf");
            shelf.transform.SetPosition(place - Vector3{0, 0.25f, 0});
            shelf.Add<BoxCollider>().SetBox({}, {0.5f, 0.1f, 0.5f});
        });
    at.host.Do([&] {
        GenericPickup::ServerSpawn(Assets::LoadTemplate("Prefabs/Pickups/Crystal"), place, {}, {}, 0);
    });
}
}

TEST_CASE("a jackhammer splits and pulls off shell while the button is held, and the others see it run") {
    AtTheEgg<PowerTool> at("Jackhammer", 1);
    auto chunks = [&] {
        return at.host.Do([] {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(ids);
            return ids.size();
        });
    };
    // A split turns one chunk into several, so the number of active chunks must rise although some
    // are pulled off.
    size_t before = chunks();
    int durability = at.Tool(at.host).Durability();
    TakePicture(at.crew, at.worker, "jackhammer-rest");
    at.worker.HoldButton();
    at.crew.Run(4);
    // This asks the host, who doesn't hold the tool, so it also shows that the running state has
    // reached another peer.
    CHECK(at.host.Do([&] { return at.Tool(at.host).IsRunning(); }));
    CHECK(chunks() > before);
    int strikes = durability - at.Tool(at.host).Durability();
    // Four seconds at that rate make about 9.3 working strikes at full speed. The range leaves
    // room for spinning up and for the way to the host.
    CHECK(strikes >= 6); // 14 / 6 per second
    CHECK(strikes <= 10);
    Film(at, "jackhammer");
    at.worker.HoldButton("leftButton", false);
    at.crew.Run(0.5);
    CHECK(!at.host.Do([&] { return at.Tool(at.host).IsRunning(); }));

    // It shakes its holder's view, until it is taken away.
    auto isViewSteady = [&] {
        // Without a shake the shaker's position doesn't change at all, so an exact comparison over
        // a tenth of a second is enough.
        auto shift = [] { return CameraShaker::Current()->transform.LocalPosition(); };
        Vector3 before = at.worker.Do(shift);
        at.crew.Run(0.1);
        return at.worker.Do(shift) == before;
    };
    // The button was released above, so the motor has to be started again before there is a shake
    // to lose.
    at.worker.HoldButton();
    at.crew.Run(0.5);
    CHECK_FALSE(isViewSteady());
    // The button stays down throughout, so no release can end the shake. It has to end because the
    // worker no longer owns the tool, which is what ShakeView looks at.
    at.host.Do([&] { // like a magnet does
        PowerTool& tool = at.Tool(at.host);
        tool.ServerTakeFromHolder();
        tool.ServerGiveToHost();
    });
    at.crew.Run(0.5);
    CHECK(isViewSteady());
}

TEST_CASE("on a very slow line, a jackhammer's blows still count") {
    // The delay makes each strike reach the host late, after the shell or the tool may have
    // changed there.
    AtTheEgg<PowerTool> at("Jackhammer", 1, {.delay = 0.25});
    auto counted = [&] {
        return at.host.Do([] { return GameObject::Find<EggShellManager>()->OperationCount(); });
    };
    // Both are read on the host before the first strike, so the two differences below cover the
    // same time.
    int before = counted(), durability = at.Tool(at.host).Durability();
    at.worker.HoldButton();
    at.crew.Run(3);
    at.worker.HoldButton("leftButton", false);
    // The strikes that are still on their way when the button is released get a second to arrive
    // before anything is counted.
    at.crew.Run(1);
    // Wear without an operation on the shell would be a lost blow. One is tolerated: if 7 points
    // of durability are gone, at least 6 operations must have been counted.
    CHECK(counted() - before >= durability - at.Tool(at.host).Durability() - 1);
}

TEST_CASE("a jackhammer digs the flesh that its holder sees in a narrow gap between loose pieces of shell") {
    AtTheEgg<PowerTool> at("Jackhammer", 1.2f);
    auto work = [&](auto&& how) {
        // Finds the chunk in front of the worker by a ray that starts a metre before the target.
        // The hit isn't checked, so each step relies on there being shell in the way. The chunk is
        // looked up anew each time, because the step before may have replaced it.
        at.host.Do([&] {
            RaycastHit hit;
            Physics::Raycast(at.target - Vector3{0, 0, 1}, {0, 0, 1}, hit, 2);
            how(*GameObject::Find<EggShellSync>(), hit.collider->gameObject.Get<EggShellChunk>()->ChunkId());
        });
        at.crew.Run(0.5);
    };
    work([](EggShellSync& shell, int chunk) { shell.RequestHitChunk(chunk, 0); }); // into several
    work([](EggShellSync& shell, int) {
        // The ids are collected before the first hit, so the loop doesn't walk a list that its own
        // hits are changing.
        std::vector<int> pieces;
        GameObject::Find<EggShellManager>()->CollectActiveChunkIds(pieces, 1);
        for (int piece : pieces) shell.RequestHitChunk(piece, 100);
    });
    // This takes away the piece in front of the target, which leaves a gap with flesh behind it
    // and loose pieces around it.
    work([](EggShellSync& shell, int chunk) { shell.RequestPeelHit(chunk, 1000, nullptr); });

    // Right beside one of them
    auto sees = [&](float thick) {
        // Tells whether an aim of this thickness meets shell first, as the worker's own peer sees
        // it. The thicker the aim, the sooner it catches on the edge of the gap.
        return at.worker.Do([&] {
            RaycastHit hit;
            bool hits = ToolStrike::TryGetAimHit(at.Tool(at.worker), thick, 3, hit);
            return hits && hit.collider->gameObject.Get<EggShellChunk>();
        });
    };
    Vector3 place = at.target;
    // The gaze moves sideways by 2 cm at a time until a thick aim touches the edge. The REQUIRE
    // inside ends the search if there is no edge to be found.
    while (!sees(0.05f)) {
        place.x += 0.02f;
        REQUIRE(place.x < 1);
        at.worker.LookAt(place);
        at.crew.Run(0.1);
    }
    // The thin aim must still pass through the gap. Only then do the two disagree, which is the
    // case this test is about: the holder sees flesh, while a thick cast would report shell.
    REQUIRE_FALSE(sees(0.01f));
    int digs = 0;
    // The handler runs on the host and counts what was really mined there, not what the worker's
    // peer predicted.
    at.host.Do([&] { EggTerrainSync::ServerMined().AddStatic(&digs, [&](Vector3, float) { ++digs; }); });
    at.worker.HoldButton();
    at.crew.Run(2);
    // Two seconds at 14 / 6 per second make about 4.7 working strikes, so nearly every one of them
    // has to dig.
    CHECK(digs >= 4);
}

TEST_CASE("players who hold a jackhammer against a loose piece aren't sent to the shell behind it") {
    AtTheEgg<PowerTool> at("Jackhammer", 5.3f);
    Vector3 eye = at.worker.Do([] { return Camera::Viewer()->transform.Position(); });
    // Presses for a second and returns the last tip the worker was shown. It releases the button
    // again, so that each call is a new press.
    auto answer = [&] {
        at.worker.HoldButton();
        at.crew.Run(1);
        at.worker.HoldButton("leftButton", false);
        return LastTip(at.worker);
    };
    // With nothing in between, the egg is simply too far away. The later answers differ only
    // because of what is put in front of it.
    CHECK(answer() == "Info_OutOfReach");
    // This is 1.5 m from the eye on the line to the target, so whatever lies there is met before
    // the shell.
    Vector3 before = MoveTowards(eye, at.target, 1.5f);
    LayPiece(at, before);
    at.crew.Run(15);
    CHECK(answer() == "Info_NeedsBucket");
    // A loose deposit in the same place needs another answer than the crystal did.
    at.host.Do([&] {
        auto kind = Assets::Load<TerrainDepositType>("Deposits/Membrane");
        FreedDeposit::ServerSpawnLoose(kind.get(), before, {}, {}, 0);
    });
    at.crew.Run(15);
    CHECK(answer() == "Tip_DepositLoose");
    // With a shovel in the pocket, the answer for the same deposit changes from Tip_DepositLoose
    // to Info_HandsFull.
    at.host.Do([&] {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Shovel"), before, {});
        NetworkServer::Spawn(item);
        at.Hands(at.host).ServerPutInPocket(item.Get<HeldItem>());
    });
    at.crew.Run(1);
    CHECK(answer() == "Info_HandsFull");

    // Once all orders are done, there are more important things to say.
    while (at.host.Do([] { return DailyTaskManager::Instance()->ServerCompleteStep(); })) at.crew.Frame();
    at.crew.Run(15);
    // What is said instead is left open, so the returned tip is ignored. Only the absence of the
    // old one is checked.
    answer();
    CHECK_FALSE(IsTold(at.worker, "Info_HandsFull"));
}

TEST_CASE("once all orders are done, nobody is sent closer to the egg any more") {
    // This is the distance at which the test above gets Info_OutOfReach, so the finished orders
    // make the difference.
    AtTheEgg<PowerTool> at("Jackhammer", 5.3f);
    while (at.host.Do([] { return DailyTaskManager::Instance()->ServerCompleteStep(); })) at.crew.Frame();
    at.worker.HoldButton();
    at.crew.Run(3);
    CHECK_FALSE(LastTip(at.worker) == "Info_OutOfReach");
}

TEST_CASE("a jackhammer digs ever deeper, and its holder is told when the hole is as deep as it can reach") {
    AtTheEgg<PowerTool> at("Jackhammer", 1.3f);
    Vector3 eye = at.worker.Do([] { return Camera::Viewer()->transform.Position(); });
    // A loose piece close to the line of sight gives the tool a second thing to talk about, which
    // matters for the last two checks.
    LayPiece(at, MoveTowards(eye, at.target, 0.9f));
    at.crew.Run(3);
    int durability = at.Tool(at.host).Durability();
    at.worker.HoldButton();
    at.crew.RunUntil([&] { return IsTold(at.worker, "Tip_HoleTooDeep"); }, 60);
    // More than 15 points of wear show that the tip came after real digging and not at the first
    // strikes.
    CHECK(at.Tool(at.host).Durability() < durability - 15);
    // The button is still held, so any other tip would have had 12 seconds to replace this one.
    at.crew.Run(12);
    // The piece still has a reason of its own to be mentioned. That the last tip is nevertheless
    // about the hole shows which of them wins.
    Tips::Tip piece = at.worker.Do([&] { return at.worker.Body()->GetItemHolder()->Aim().WhyNotByHand(); });
    CHECK(piece.key == "Info_NeedsBucket");
    CHECK(LastTip(at.worker) == "Tip_HoleTooDeep");
    TakePicture(at.crew, at.worker, "jackhammer-hole");
}

TEST_CASE("from the egg's cup a jackhammer gets through the plating, and opens the yolk even if aimed past it") {
    const Vector3 yolk{0, 4.08f, 0};
    for (float beside : {0.0f, 2.0f}) { // from the middle and from the rim
        CAPTURE(beside);
        // Each starting place gets a session of its own, since the first pass leaves the egg
        // opened.
        AtTheEgg<PowerTool> at("Jackhammer");
        const Vector3 feet{0, -0.4f, -beside};
        at.host.Do([&] { // somebody has made room there
            // The orders have to stand at this step, or the wait for BreachLayer to be no longer
            // asked for would end at once.
            DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Breach"});
            for (EggShellChunk* chunk : GameObject::FindAll<EggShellChunk>())
                if (Distance(chunk->gameObject.Get<Collider>()->GetBounds().ClosestPoint(feet), feet) < 3)
                    Destroy(chunk->gameObject);
            // The mask is built from these two tissues alone, so the plating is left for the
            // jackhammer.
            std::vector<std::shared_ptr<TerrainType>> soft{
                Assets::Load<TerrainType>("Terrain/EggTissue"),
                Assets::Load<TerrainType>("Terrain/EggPrimeTissue")};
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            // Seven steps, from 0 to 1.8 above the feet, clear a column instead of a single spot.
            for (float height = 0; height < 2; height += 0.3f)
                flesh.RequestTerraform(feet + Vector3::Up() * height, 1, 1, flesh.BuildBreakMask(soft));
        });
        at.crew.Run(3);
        at.worker.Stand(feet, yolk);
        at.worker.Tap(Key::LeftCtrl);
        at.crew.Run(1);
        at.worker.LookAt(yolk);
        // The button stays down to the end of the pass, so the yolk has to be opened without a new
        // press.
        at.worker.HoldButton();
        auto isAsked = [&](WorkOrderVerb verb) {
            return at.host.Do([&] { return DailyTaskManager::AsksFor(verb); });
        };
        at.crew.RunUntil([&] { return !isAsked(WorkOrderVerb::BreachLayer); }, 30);
        TakePicture(at.crew, at.worker, "jackhammer-plating");
        // The aim is now 0.55 beside the yolk's centre, and the order to find it must still be
        // fulfilled within 40 seconds.
        at.worker.LookAt(yolk + Vector3{0.55f, 0, 0});
        at.crew.Run(1);
        at.crew.RunUntil([&] { return !isAsked(WorkOrderVerb::FindYolk); }, 40);
    }
}

TEST_CASE("a chainsaw cuts flesh, and nothing else") {
    AtTheEgg<PowerTool> at("Chainsaw", 0.6f);
    int durability = at.Tool(at.host).Durability();
    at.worker.HoldButton();
    at.crew.Run(2);
    // The egg is still closed here. Unchanged durability on the host means that two seconds
    // against it counted as no work at all.
    CHECK(at.Tool(at.host).Durability() == durability);
    at.worker.HoldButton("leftButton", false);
    OpenTheEgg(at.crew, at.host);
    at.crew.Run(1);
    at.worker.HoldButton();
    at.crew.Run(3);
    // The same saw must now lose at least 3 points, which rules out that it merely failed to run
    // before.
    CHECK(at.Tool(at.host).Durability() < durability - 2);
    Film(at, "chainsaw");
}

TEST_CASE("a jackhammer breaks geodes, and dynamite a whole one at once") {
    AtTheEgg<PowerTool> at("Jackhammer");
    Vector3 place{0, 0.4f, -16};
    auto gold = [&] { return at.host.Do([] { return GameObject::FindAll<ResourcePickup>().size(); }); };
    // A Ref is kept because the last wait of this test asks whether the geode still exists.
    Ref<FreedDeposit> geode = at.host.Do([&] {
        auto kind = Assets::Load<TerrainDepositType>("Deposits/Geode");
        return Ref<FreedDeposit>(FreedDeposit::ServerSpawnLoose(kind.get(), place, {}, {}, 0));
    });
    at.crew.Run(1);
    place = at.host.Do([&] { return geode->transform.Position(); }); // where it came to rest
    at.worker.Stand({place.x, 0, place.z - 1.5f}, place);
    at.crew.Run(0.6);
    at.worker.HoldButton();
    // The first piece of gold is enough. Stopping there keeps the jackhammer from using up the
    // geode before the dynamite gets its turn.
    at.crew.RunUntil([&] { return gold() > 0; }, 5);
    at.worker.HoldButton("leftButton", false);

    // The worker stands 7 m away before the stick is lit, 0.7 m beside the geode.
    at.worker.Stand({place.x + 7, 0, place.z}, place);
    at.host.Do([&] {
        GameObject& stick =
            Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), place + Vector3{0.7f, 0, 0}, {});
        NetworkServer::Spawn(stick);
        stick.Get<Dynamite>()->Ignite(0);
    });
    // The geode itself has to be gone; more gold alone wouldn't do.
    at.crew.RunUntil([&] { return !geode; }, 7);
}
