// Building with the toolbox, as players do. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/scaffold/Toolbox.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/flight/FlightVolume.h"
#include "game/notices/TipPanel.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/ScaffoldVisual.h"
#include "game/session/SessionMessages.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

namespace {
// A crew of two: the worker holds the tool and acts through input, while the host prepares and
// inspects the server's scaffold. The helpers run the crew for a moment after acting, so that both
// peers have caught up before a test checks anything.
struct Builder {
    PlayerCrew crew{2};
    PlayingMember &worker = crew[1], &host = crew.Host();
    Vector3 place; // the foot of the first pole, in the pit

    explicit Builder(const char* tool = "Toolbox") {
        place = host.Do([] { return ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 7}); });
        worker.Stand(place + Vector3{1.2f, 0.05f, -2.6f}, place);
        crew.Run(1);
        host.Do([&] {
            // The item has to be spawned on the server before it can be given. The worker's net id
            // leads to the same player's object on the host, whose hands receive it.
            GameObject& item =
                Instantiate(*Assets::LoadTemplate(std::string("Prefabs/Tools/") + tool), place, {});
            NetworkServer::Spawn(item);
            GameObject& hands = NetworkClient::Find(worker.Body()->NetId())->gameObject;
            hands.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        });
        // The item must reach the worker before Box() can find it in the hands.
        crew.Run(0.5);
    }
    // The cast is unchecked, so this, Choose and Status are only for builders who were given a
    // toolbox, not a hammer.
    Toolbox& Box() {
        return worker.Do([&]() -> Toolbox& {
            return *static_cast<Toolbox*>(worker.Body()->GetItemHolder()->CurrentItem());
        });
    }
    PlacementGhost& Ghost() {
        return worker.Do([]() -> PlacementGhost& { return *GameObject::Find<PlacementGhost>(true); });
    }
    // The box must offer the type, as the loop ends only when it comes up.
    void Choose(PieceType type) {
        worker.Do([&] {
            while (Box().CurrentPieceType() != type) Box().CycleSelection(1);
        });
    }
    // The wait lets the previews follow the new aim, so that Ghost() and Status() don't describe
    // the old one.
    void Aim(Vector3 at) {
        worker.LookAt(at);
        crew.Run(0.6);
    }
    // The button is down for only 0.06 s, which makes it a click; tests that want repeated blows
    // use HoldButton themselves. The longer wait afterwards is for the server's answer.
    void Press(const char* button) {
        worker.HoldButton(button);
        crew.Run(0.06);
        worker.HoldButton(button, false);
        crew.Run(0.4);
    }
    // Gives the text's id instead of its words, so checks don't depend on the language. It is
    // empty while no tip is shown.
    std::string Tip() {
        return worker.Do([] {
            const TipPanel& panel = *GameObject::Find<TipPanel>();
            return panel.IsFree() ? "" : panel.label->Id();
        });
    }
    // Takes the last row, so Toolbox::GetItemAttributes has to keep adding the placement status
    // last.
    std::string Status() { // on the box's card
        std::vector<ItemAttribute> rows;
        worker.Do([&] { Box().GetItemAttributes(rows); });
        return rows.back().valueText;
    }
    // Asks for full tightness in one request per bolt, for every piece in the grid, without
    // needing a hammer or a worker within reach.
    void BoltAll() {
        host.Do([] {
            auto& sync = *GameObject::Find<ScaffoldSync>();
            for (const auto& [id, piece] : ScaffoldManager::Instance()->Grid().pieces)
                for (int bolt = 0; bolt < int(piece.boltPlaced.size()); ++bolt)
                    sync.RequestPlaceBolt(id, bolt, 1);
        });
        crew.Run(0.3);
    }
    void Picture(const char* name) { TakePicture(crew, worker, name); }
};
}

TEST_CASE("builders place what they mean to, climb it, and take back what they don't want") {
    Builder builder;
    PlayingMember &worker = builder.worker, &host = builder.host;
    using enum PieceType;
    // The rows are built in order, and each needs the ones it is attached to. The order also
    // decides the ids, which count from 0.
    struct {
        PieceType type;
        Vector3 aim; // at the place itself, from the first pole's foot
        // Poles count cells of 3 m across, the other pieces cells of 1.5 m. Pole {11, 0, 7} is
        // thus at x 23 and z 15 in the finer count, and a beam 1.5 m further along x is at {24, 2,
        // 15}. Height goes in steps of 1.5 m for both, so 3 m up is 2.
        Vector3Int cell;
        // For level beams, 1 lies along x and 0 along z.
        int rotation = 0;
    } plan[] = {
        {Pole, {0, 0, 0}, {11, 0, 7}},
        {Pole, {3, 0, 0}, {12, 0, 7}},
        {Pole, {0, 0, 3}, {11, 0, 8}},
        {Pole, {3, 0, 3}, {12, 0, 8}},
        {CrossBeamH, {1.5f, 3, 0}, {24, 2, 15}, 1},
        {CrossBeamH, {0, 3, 1.5f}, {23, 2, 16}, 0},
        {CrossBeamH, {1.5f, 3, 3}, {24, 2, 17}, 1},
        {FullFloor, {1.5f, 3, 1.5f}, {24, 2, 16}},
        {CrossBeamH, {3, 3, 1.5f}, {25, 2, 16}, 0}, // even below a floor
        {Ladder, {1.5f, 3, 0}, {24, 2, 15}},
        {Pole, {0, 3, 0}, {11, 2, 7}},
        {CrossBeamDiag, {0, 2.2f, 1.5f}, {23, 1, 16}},
    };
    // Players can't build through a cart, which would be stuck there.
    auto putCart = [&](Vector3 at) {
        host.Do([&] { GolfCart::Find("cart_1")->ServerTeleportTo(at, {}); });
        builder.crew.Run(0.3);
        builder.Aim(builder.place);
    };
    builder.Choose(Pole);
    putCart(builder.place);
    CHECK(!builder.Ghost().IsValid());
    // With the cart 6 m aside the same aim is valid, so it was the cart that blocked the pole and
    // nothing else.
    putCart(builder.place + Vector3{-6, 0, 0});
    CHECK(builder.Ghost().IsValid());

    // Nor where a step would bury the bolt.
    GameObject& step = worker.Do([&]() -> GameObject& {
        GameObject& object = GameObject::Create("Step");
        // The box is 0.2 m high around a centre 0.1 m up, so it covers the ground beside the pole
        // from x 0 to 0.6. It exists only for the worker, whose ghost does the checking.
        object.transform.SetPosition(builder.place + Vector3{0.3f, 0.1f, 0});
        object.Add<BoxCollider>().SetBox({}, {0.6f, 0.2f, 0.6f});
        return object;
    });
    builder.Aim(builder.place);
    CHECK(!builder.Ghost().IsValid());
    worker.Do([&] { Destroy(step); });
    builder.Aim(builder.place);

    for (auto& piece : plan) {
        builder.Choose(piece.type);
        builder.Aim(builder.place + piece.aim);
        CHECK(builder.Ghost().IsValid());
        CHECK(builder.Ghost().TargetCell() == piece.cell);
        CHECK(int(builder.Ghost().TargetRotation()) == piece.rotation);
        builder.Picture(("build-" + std::to_string(&piece - plan)).c_str());
        builder.Press("leftButton");
        // Without this the next row would find only a plan, to which nothing can be attached.
        builder.BoltAll();
    }
    // The 12 rows cost one piece each, out of 20.
    CHECK(builder.Box().RemainingPieces() == 8);

    // Looking at the floor past a pole doesn't mean the pole's top.
    builder.Choose(Pole);
    // The level direction from the worker to the first pole. The aim goes 1.5 m beyond the pole on
    // the ground and 0.3 m to the side, so the view passes close to the pole without ending on it.
    Vector3 past = ProjectOnPlane(builder.place - worker.Body()->WorldPosition(), Vector3::Up()).Normalized();
    builder.Aim(builder.place + past * 1.5f + Vector3{past.z, 0, -past.x} * 0.3f);
    // No valid place is fine, and so is one on the ground. Only a cell higher up, such as the
    // pole's top at y 2, is a failure.
    CHECK((!builder.Ghost().IsValid() || builder.Ghost().TargetCell().y == 0));

    // Under the floor a ladder leads nowhere, and the climber is told why.
    worker.Stand(builder.place + Vector3{1.5f, 0.05f, 1}, builder.place + Vector3{1.5f, 1.6f, -3});
    builder.crew.Run(0.6);
    worker.Hold(Key::W);
    builder.crew.RunUntil([&] { return builder.Tip() == "Tip_LadderUnderFloor"; }, 3);
    worker.Release(Key::W);
    builder.Picture("under-the-floor");
    CHECK(builder.Tip() == "Tip_LadderUnderFloor");

    // Now from the outer side, where the ladder leads up to the floor's edge.
    worker.Stand(builder.place + Vector3{1.5f, 0.05f, -0.6f}, builder.place + Vector3{1.5f, 1.6f, 3});
    builder.crew.Run(0.6);
    worker.Hold(Key::W);
    // Walking stops once the worker is 0.4 m past the ladder and so on the floor; going on could
    // lead off its far side.
    builder.crew.RunUntil([&] { return worker.Body()->WorldPosition().z > builder.place.z + 0.4f; }, 4);
    worker.Release(Key::W);
    builder.crew.Run(1);
    Vector3 feet = worker.Body()->WorldPosition() - builder.place;
    builder.Picture("on-top");
    // The epsilon of doctest is relative: 0.01 * (1 + 3.085) allows about 4 cm either way.
    CHECK(feet.y == doctest::Approx(3.085f).epsilon(0.01));

    // This piece is never bolted, so it is still a plan and can be taken back for its full price:
    // 8 to 7 and back to 8.
    builder.Choose(HalfPole);
    builder.Aim(builder.place + Vector3{3, 3, 0});
    builder.Press("leftButton");
    CHECK(builder.Box().RemainingPieces() == 7);
    builder.Aim(builder.place + Vector3{3, 3.7f, 0});
    builder.Press("rightButton");
    CHECK(builder.Box().RemainingPieces() == 8);
    CHECK(host.Do([] { return ScaffoldManager::Instance()->Grid().pieces.Size(); }) == std::size(plan));

    // Players standing on a floor go down with it, and earn an achievement.
    std::string heard;
    // Listening has to start before the floor goes. The ids are joined, so an achievement sent
    // twice would fail the check too.
    worker.Do([&] {
        NetworkClient::OnMessage<AchievementMessage>(
            [&](const AchievementMessage& message) { heard += message.id; });
    });
    // The floor is the eighth row of the plan, and ids count from 0.
    host.Do([] { GameObject::Find<ScaffoldSync>()->ServerRemove(7); }); // the floor
    builder.crew.Run(2);
    CHECK(heard == "SCAFFOLD_COLLAPSE");
    CHECK(worker.Body()->WorldPosition().y < builder.place.y + 0.5f);
}

TEST_CASE("players who can't find a place for a piece are told what it needs") {
    Builder builder;
    auto clickWith = [&](PieceType type) {
        builder.Choose(type);
        builder.Aim(builder.place + Vector3{0, 1.5f, 0});
        builder.Press("leftButton");
        return builder.Tip();
    };
    using enum PieceType;
    // The scaffold grows between the checks, and with it the advice: nothing there yet, one
    // planned pole, two planned poles, then two bolted ones.
    CHECK(clickWith(Ladder) == "Tip_ScaffoldStartWithPole");
    builder.host.Do([] { GameObject::Find<ScaffoldSync>()->ServerPlace(Pole, {11, 0, 7}, 0); });
    CHECK(clickWith(FullFloor) == "Tip_ScaffoldHologram");
    builder.host.Do([] { GameObject::Find<ScaffoldSync>()->ServerPlace(Pole, {12, 0, 7}, 0); });
    builder.Choose(CrossBeamH);
    builder.Aim(builder.place + Vector3{1.5f, 2, 0}); // between two that are only planned
    // The status is already translated, so this looks for the English words, unlike the checks of
    // tip ids. Planned poles count here because a beam attaches to poles.
    CHECK(builder.Status().find("Hammer the bolts first") != std::string::npos);
    builder.Picture("beam-between-plans");
    builder.BoltAll();
    // Both poles are bolted now, so no plan stands in the way and each piece is told what it lacks
    // itself.
    CHECK(clickWith(Ladder) == "Tip_ScaffoldLadder");
    CHECK(clickWith(FullFloor) == "Tip_ScaffoldNeedsConnections");
}

TEST_CASE("a second click on a pole's place says that the pole is only a plan, even from the hall") {
    Builder builder;
    builder.worker.Stand({16.3f, 0.05f, 0}, {8, 0, 0});
    builder.Choose(PieceType::Pole);
    builder.Aim({7.7f, builder.place.y, 0});
    REQUIRE(builder.Ghost().IsValid());
    builder.Press("leftButton");
    // The first pole brings up the same tip. It has to be gone, which the check below confirms, or
    // the second click would prove nothing.
    builder.worker.Do([] { Tips::Withdraw("Tip_ScaffoldHologram"); }); // shown with the first one
    builder.crew.Run(10);
    CHECK(builder.Tip() == "");
    builder.Press("leftButton");
    CHECK(builder.Tip() == "Tip_ScaffoldHologram");
    // The ghost is not valid here but reports no issue either, which leaves the dash.
    CHECK(builder.Status().find("—") != std::string::npos);
}

TEST_CASE("a second click builds nothing where the player isn't looking") {
    Builder builder;
    builder.host.Do([] {
        for (int x : {11, 12}) GameObject::Find<ScaffoldSync>()->ServerPlace(PieceType::Pole, {x, 0, 7}, 0);
    });
    builder.BoltAll();
    builder.Choose(PieceType::CrossBeamH);
    // The two poles have ids 0 and 1. Ids of removed plans aren't used again, so the beams of the
    // four rounds are 2 to 5.
    int beam = 2; // its id
    // All four heights are below the lowest place for a beam, 1.5 m up, and all should lead to it.
    for (float height : {0.0f, 0.5f, 1.0f, 1.4f}) {
        CAPTURE(height);
        builder.Aim(builder.place + Vector3{1.5f, height, 0});
        CHECK(builder.Ghost().IsValid());
        CHECK(builder.Ghost().TargetCell() == Vector3Int{24, 1, 15});
        builder.Press("leftButton");
        builder.crew.Run(0.5);
        // With that place taken, the ghost mustn't jump to another one further up, where a second
        // click would build.
        CHECK(!builder.Ghost().IsValid());
        builder.host.Do([&] { GameObject::Find<ScaffoldSync>()->ServerRemovePendingPiece(beam++); });
        builder.crew.Run(0.5);
    }
}

TEST_CASE("builders can look past a near pole at the egg, and mean what is between") {
    Builder builder;
    builder.host.Do([] {
        for (int x : {11, 12})
            for (int z : {9, 10})
                GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {x, 0, z}, 0, nullptr);
    });
    builder.Choose(PieceType::CrossBeamH);
    Vector3 foot = builder.host.Do([] {
        return ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 9});
    });
    // The pole at {3, 0, 3} from the foot is right in front of the worker, and the aim passes it
    // towards the far side, between the poles at z 0 and 3. The beam there is at z 20: 2 * 9 + 1
    // for the pole, and one more for half the distance.
    builder.worker.Stand(foot + Vector3{3.6f, 0.05f, 2.9f}, foot);
    builder.Aim(foot + Vector3{0, 3.2f, 1.8f});
    builder.Picture("past-a-pole");
    CHECK(builder.Ghost().IsValid());
    CHECK(builder.Ghost().TargetCell() == Vector3Int{23, 2, 20});
}

TEST_CASE("a hammer bolts a piece tight, and brings it down again") {
    Builder builder("Hammer");
    PlayingMember &worker = builder.worker, &host = builder.host;
    host.Do([] { GameObject::Find<ScaffoldSync>()->ServerPlace(PieceType::Pole, {11, 0, 7}, 0); });
    auto tightness = [&] {
        return host.Do([] {
            const ScaffoldPieceData* pole = ScaffoldManager::Instance()->Grid().GetPiece(0);
            // A missing pole gives -1, which the end of this test uses to see that it came down; 0
            // means that it stands there unbolted.
            return pole ? pole->Tightness(0) : -1;
        });
    };
    // Players who are too far away are told why nothing happens, even if the floor in front of the bolt is within
    // reach.
    for (auto [from, at] : {std::pair(3.6f, 0.1f), {3.0f, 0.55f}}) {
        // Both numbers are distances along z. In the second pair the floor aimed at is 2.45 m
        // away, closer than the bolt behind it.
        worker.Stand(builder.place + Vector3{0.2f, 0.05f, from}, builder.place + Vector3{0.2f, 0, at});
        builder.crew.Run(0.6);
        builder.Press("leftButton");
        builder.crew.Run(0.6);
        worker.Do([] {
            const TipPanel& panel = *GameObject::Find<TipPanel>();
            CHECK(!panel.IsFree());
            CHECK(panel.label->Id() == "Info_OutOfReach");
        });
        // The tip must be gone before the next round, or it would be taken for a new one.
        builder.crew.Run(15);
        CHECK(worker.Do([] { return GameObject::Find<TipPanel>()->IsFree(); }));
    }
    CHECK(tightness() == 0);
    // Drones fly through a pole that is only planned, and around one that stands.
    auto isInTheWay = [&] {
        return host.Do([&] { return !FlightVolume::Instance()->IsFree(builder.place + Vector3{0, 2, 0}); });
    };
    builder.crew.RunUntil([&] { return !isInTheWay(); }, 20);

    // Not quite at the bolt, or at the pole itself: the bolt is still found.
    worker.Stand(builder.place + Vector3{0.9f, 0.05f, 1}, builder.place + Vector3{0.2f, 0.3f, 0.1f});
    builder.crew.Run(0.6);
    builder.Press("leftButton");
    builder.crew.Run(0.6);
    // One blow is a quarter turn of the scale, so a bolt needs four.
    CHECK(tightness() == 0.25f);
    builder.Picture("hammer");
    builder.Aim(builder.place + Vector3{0, 1.6f, 0});
    builder.Picture("hammer-at-pole");
    worker.HoldButton();
    // Waits for the first change only, so that the next check sees exactly one more blow from the
    // held button.
    builder.crew.RunUntil([&] { return tightness() > 0.25f; }, 2);
    CHECK(tightness() == 0.5f);
    builder.crew.RunUntil([&] { return tightness() == 1; }, 4);
    worker.HoldButton("leftButton", false);
    CHECK(worker.Do([] { return !ScaffoldManager::Instance()->GetVisual(0)->IsPending(); }));
    builder.crew.Run(1);
    CHECK(isInTheWay());

    // Loosening needs a better aim, and says so.
    Vector3 bolt = worker.Do([] { return ScaffoldManager::Instance()->GetVisual(0)->Bolt(0)->AimPoint(); });
    builder.crew.Run(5);
    for (Vector3 aside : {Vector3{0.3f, 0, 0}, {-0.4f, 2.2f, 0}}) { // in front of the floor, and in the air
        builder.Aim(bolt + aside);
        builder.Press("rightButton");
        builder.crew.Run(0.4);
        CHECK(builder.Tip() == "Tip_LoosenBolts");
        builder.crew.Run(15);
    }
    CHECK(tightness() == 1);

    // From the side, the hammer's head would touch the pole first.
    worker.Stand(builder.place + Vector3{0.05f, 0.05f, -1.2f}, builder.place + Vector3{0.07f, 0.1f, 0.04f});
    builder.crew.Run(0.6);
    builder.Picture("bolt-from-the-side");
    builder.Press("rightButton");
    builder.crew.Run(0.6);
    CHECK(tightness() == 0.75f);

    // As the bolt comes out, only its thread stays under the crosshair.
    worker.Stand(builder.place + Vector3{0.8f, 0.05f, -0.8f}, bolt - Vector3{0.02f, 0, 0.02f});
    builder.crew.Run(0.6);
    worker.HoldButton("rightButton");
    // Once its bolt is out, the pole is removed, and tightness() turns to -1.
    builder.crew.RunUntil([&] { return tightness() < 0; }, 6);
    worker.HoldButton("rightButton", false);
}

TEST_CASE("looking up from a ladder at a bolt too far away doesn't strike the one right ahead") {
    Builder builder("Hammer");
    PlayingMember &worker = builder.worker, &host = builder.host;
    auto tightness = [&](int piece) {
        return host.Do([&] { return ScaffoldManager::Instance()->Grid().GetPiece(piece)->Tightness(0); });
    };
    // Ids follow the order of building: two poles, a beam, the ladder, two poles, and the planned
    // beam.
    const int ladder = 3, beam = 6;
    host.Do([] {
        using enum PieceType;
        auto& sync = *GameObject::Find<ScaffoldSync>();
        auto build = [&](PieceType type, Vector3Int cell, uint8_t rotation = 0) {
            CHECK(sync.ServerPlacePreBuilt(type, cell, rotation, nullptr));
        };
        build(Pole, {11, 0, 7}), build(Pole, {12, 0, 7});
        build(CrossBeamH, {24, 2, 15}, 1), build(Ladder, {24, 2, 15});
        build(Pole, {11, 2, 7}), build(Pole, {12, 2, 7});
        CHECK(sync.ServerPlace(CrossBeamH, {24, 4, 15}, 1));
        // A full bolt couldn't show a stray blow. At half tightness, one would raise it to 0.75.
        sync.RequestLoosenBolt(ladder, 0, 0.5f);
    });
    worker.Stand(builder.place + Vector3{1.5f, 0.05f, -0.6f}, builder.place + Vector3{1.5f, 1.6f, 3});
    builder.crew.Run(0.6);
    auto climbAndStrike = [&](double seconds) {
        worker.Hold(Key::W);
        builder.crew.Run(seconds);
        worker.Release(Key::W);
        Vector3 bolt =
            worker.Do([&] { return ScaffoldManager::Instance()->GetVisual(beam)->Bolt(0)->AimPoint(); });
        builder.Aim(bolt);
        builder.Press("leftButton");
        builder.crew.Run(0.6);
        builder.Picture(seconds < 1 ? "bolt-too-far" : "bolt-from-top");
    };
    // A short climb leaves the worker low on the ladder, with its bolt ahead and the beam's far
    // above. Being told so must not come with a blow to the ladder.
    climbAndStrike(0.4);
    CHECK(builder.Tip() == "Info_OutOfReach");
    CHECK(tightness(ladder) == 0.5f);
    climbAndStrike(4); // the player stays at the top of the ladder, as there is no floor
    CHECK(tightness(beam) == 0.25f);
}

TEST_CASE("bolts of a floor without a pole below them take one blow and stay red, until a pole comes") {
    Builder builder("Hammer");
    PlayingMember &worker = builder.worker, &host = builder.host;
    auto place = [&](PieceType type, Vector3Int cell) {
        CHECK(host.Do([&] { return GameObject::Find<ScaffoldSync>()->ServerPlace(type, cell, 0); }));
    };
    // The poles stand at opposite corners, {0, 0} and {3, 3}, so two of the floor's four bolts
    // have nothing below them.
    place(PieceType::Pole, {11, 0, 7}), place(PieceType::Pole, {12, 0, 8});
    builder.BoltAll();
    place(PieceType::FullFloor, {24, 2, 16});
    builder.crew.Run(0.3);
    const ScaffoldVisual& floor =
        worker.Do([]() -> const ScaffoldVisual& { return *ScaffoldManager::Instance()->GetVisual(2); });
    // Finds the bolt nearest to a corner, so the test needn't know in which order a floor numbers
    // its bolts.
    auto boltAt = [&](Vector3 corner) -> const ScaffoldBoltVisual& {
        return worker.Do([&]() -> const ScaffoldBoltVisual& {
            auto distance = [&](int i) {
                return Distance(floor.Bolt(i)->AimPoint(), builder.place + corner);
            };
            return *floor.Bolt(std::ranges::min({0, 1, 2, 3}, {}, distance));
        });
    };
    const ScaffoldBoltVisual &held = boltAt({0, 3, 0}), &loose = boltAt({3, 3, 0}),
                             &lastHeld = boltAt({3, 3, 3}); // after it, only a red one is missing
    builder.Picture("floor-on-two-poles");
    for (const ScaffoldBoltVisual* bolt : {&loose, &held, &lastHeld}) {
        Vector3 at = worker.Do([&] { return bolt->AimPoint(); });
        worker.Stand(Vector3{at.x, builder.place.y + 0.05f, at.z} + Vector3{0.4f, 0, -0.8f}, at);
        builder.crew.Run(0.6);
        worker.HoldButton();
        // Long enough for a held bolt to become tight, while a loose one stops after the first
        // blow, at 0.25.
        builder.crew.Run(5);
        worker.HoldButton("leftButton", false);
        CHECK((builder.Tip() == "Tip_BoltWithoutHold") == (bolt != &held));
        builder.Picture(bolt == &loose ? "bolt-without-pole" : "bolt-at-pole");
        builder.crew.Run(15);
    }
    CHECK(held.Tightness() == 1);
    // The loose bolt is in, but the floor as a whole is still a plan.
    CHECK(floor.IsPending());
    CHECK(!loose.IsPending());
    CHECK(!loose.CanTighten());
    CHECK(loose.Tightness() == 0.25f);

    // With some bolts in, striking one that is missing doesn't take back the plan.
    const ScaffoldBoltVisual& missing = boltAt({0, 3, 3});
    Vector3 at = worker.Do([&] { return missing.AimPoint(); });
    worker.Stand(Vector3{at.x, builder.place.y + 0.05f, at.z} + Vector3{0.4f, 0, -0.8f}, at);
    builder.crew.Run(0.6);
    builder.Press("rightButton");
    builder.crew.Run(0.4);
    CHECK(builder.Tip() == "Tip_ScaffoldBegun");

    place(PieceType::Pole, {12, 0, 7});
    // A planned pole holds nothing yet; only bolting it lets the bolt above be tightened.
    CHECK(!loose.CanTighten());
    builder.BoltAll();
    CHECK(loose.CanTighten());
    // The corner at {0, 3, 3} still has no pole, yet the floor is finished.
    CHECK(!floor.IsPending());
    builder.Picture("floor-on-three-poles");
}

TEST_CASE("players standing in a finished piece are told why it isn't solid") {
    Builder builder("Hammer");
    builder.host.Do([] { GameObject::Find<ScaffoldSync>()->ServerPlace(PieceType::Pole, {11, 0, 7}, 0); });
    // The worker stands exactly where the pole is planned, and is still inside when its only
    // needed bolt goes in.
    builder.worker.Stand(builder.place + Vector3{0, 0.05f, 0}, builder.place + Vector3{0, 1, 3});
    builder.crew.Run(0.6);
    builder.host.Do([] { GameObject::Find<ScaffoldSync>()->RequestPlaceBolt(0, 0, 1); });
    builder.crew.Run(1);
    CHECK(builder.Tip() == "Tip_ScaffoldOccupied");
}

TEST_CASE("players who open the toolbox in the shop are told where scaffolds can go") {
    Builder builder;
    builder.worker.Stand({-14, 0, -21}, {-14, 0, -24});
    builder.crew.Run(0.6);
    for (PieceType type : {PieceType::Pole, PieceType::FullFloor}) {
        // There is no Aim here: the look set by Stand is enough, as no place in the shop will do
        // for either piece.
        builder.Choose(type);
        builder.Press("leftButton");
        CHECK(builder.Tip() == "Tip_ScaffoldAtEgg");
    }
    builder.Picture("toolbox-in-the-shop");
}
