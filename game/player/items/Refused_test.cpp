// Why nothing happens when somebody reaches for a thing.
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/notices/TipPanel.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Bucket.h"
#include "game/tools/Pickaxe.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

TEST_CASE("the log says why a thing couldn't be taken, once") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    uint32_t id = host.Do([] {
        Pickaxe* pickaxe = GameObject::Find<Pickaxe>();
        pickaxe->PickupLocked = true;
        return pickaxe->NetId();
    });
    crew.Run(1);
    host.log.clear();
    for (int i = 0; i < 3; ++i) {
        guest.Do([&] {
            for (Pickaxe* pickaxe : GameObject::FindAll<Pickaxe>())
                if (pickaxe->NetId() == id)
                    guest.Body()->gameObject.Get<NetworkItemSync>()->RequestPickUp(*pickaxe);
        });
        crew.Run(1);
    }
    CHECK(host.log.size() == 1);
}

TEST_CASE("players who reach for loose pieces are told what to put them into") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    me.BeginShift();
    me.Do([] {
        GenericPickup::ServerSpawn(Assets::LoadTemplate("Prefabs/Pickups/Crystal"), {0, 0.5f, -15}, {}, {},
                                   0.5f);
    });
    crew.Run(5);
    Vector3 place = me.Do([] { return GameObject::Find<ResourcePickup>()->transform.Position(); });
    me.Stand({place.x, 0, place.z - 1.2f}, place);
    crew.Run(1);
    auto isTold = [&](HeldItem* inHand) {
        if (inHand) me.Do([&] { me.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(inHand); });
        crew.Run(12); // the same answer isn't repeated at once
        me.Tap(Key::E);
        crew.Run(2);
        return me.Do([&] {
            if (inHand) Destroy(inHand->gameObject);
            const TipPanel& panel = *GameObject::Find<TipPanel>();
            return panel.canvasGroup->alpha > 0 && panel.label->Id() == "Info_NeedsBucket";
        });
    };
    CHECK(isTold(nullptr));
    CHECK_FALSE(isTold(me.Do([] { return GameObject::Find<Bucket>(); })));
    CHECK(isTold(me.Do([] { return GameObject::Find<Pickaxe>(); })));
}

TEST_CASE("hands reach through a railing, and nobody is sent closer to what is behind a wall") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.AwaitWorlds();
    HeldItem* toolbox = me.Do([] { return FindItem("kit-toolbox-1"); });
    Vector3 place = toolbox->transform.Position();
    auto takes = [&](Vector3 feet) {
        me.Stand(feet, place + Vector3{0, 0.1f, 0});
        crew.Run(0.8);
        me.Tap(Key::E);
        crew.Run(0.6);
        return me.Do([&] { return toolbox->holder == me.Body()->GetItemHolder(); });
    };
    auto lay = [&](Vector3 there) {
        place = there;
        me.Do([&] {
            toolbox->ServerTakeFromHolder();
            toolbox->ServerRecoverTo(place, {});
        });
        crew.Run(1);
    };
    CHECK(takes({place.x, -1.5f, -12.9f})); // from the pit
    lay({3, 0.3f, -17.6f});
    CHECK_FALSE(takes({3, 0, -19.2f})); // from the lobby
    CHECK_FALSE(LastTip(me) == "Info_OutOfReach");
    lay({7, 0.3f, -16.4f});
    CHECK_FALSE(takes({7, -1.5f, -12.9f})); // the pit's wall is in the way
    CHECK_FALSE(LastTip(me) == "Info_OutOfReach");
    CHECK_FALSE(takes({10, 0, -16.4f})); // and here nothing is
    CHECK(LastTip(me) == "Info_OutOfReach");
}

TEST_CASE("looking at a crown that can't be worn explains why, and doesn't take the box next to it") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.AwaitWorlds();
    HeldItem* toolbox = me.Do([] { return FindItem("kit-toolbox-1"); });
    Vector3 crown = me.Do([&] {
        HatItem* paper = GameObject::FindById("paper-crown")->Get<HatItem>();
        std::vector<HatItem*> hats = GameObject::FindAll<HatItem>();
        HatItem* other = *std::ranges::find_if(hats, [&](HatItem* hat) { return !hat->IsLike(*paper); });
        me.Body()->gameObject.Get<PlayerHatWearer>()->ServerWear(*other, false);
        Vector3 place = paper->transform.Position();
        toolbox->ServerRecoverTo(place + Vector3{0.45f, 0.2f, 0}, {});
        return place;
    });
    crew.Run(2);
    auto answer = [&](Vector3 place) {
        me.Stand(crown - Vector3{0, 0, 1.2f}, place);
        crew.Run(0.8);
        me.Tap(Key::E);
        crew.Run(1);
        return LastTip(me);
    };
    CHECK(answer(crown + Vector3{0, 0.06f, 0}) == "Tip_HatOnHead");
    CHECK(!toolbox->holder);
    answer(toolbox->transform.Position());
    CHECK(toolbox->holder);
}
