#include "game/facility/Bed.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Hammer.h"
#include "game/tools/Shovel.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

TEST_CASE("players can only go to bed from right beside it") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    crew.Run(1);
    Vector3 bed = guest.Do([] { return Bed::GetForPlayer(1)->SleepPoint()->Position(); });
    auto reach = [&] {
        guest.Stand({bed.x, 0, bed.z + 1.1f}, bed);
        crew.Run(0.7);
        guest.Tap(Key::E);
        crew.Run(0.5);
    };
    reach();
    CHECK(LastTip(guest) == "Tip_BedTooEarly");
    CHECK(guest.Do([] { // it says the time
        std::string hour = DayClock::FormatTime(float(BreakManager::Clock()->SleepHour()) * 60);
        return LocalizationManager::Get("Tip_BedTooEarly").find(hour) != std::string::npos;
    }));
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    crew.Run(0.5);
    auto sleeps = [&] { return host.Do([&] { return host.Body(1)->IsSleepingInBed(); }); };

    guest.Stand({-30, 0, 5}, {-26, 1.6f, 5});
    crew.Run(3); // until a request from beside the bed would be too old
    guest.Do([] { Player::Local()->gameObject.Get<PlayerDeviceSync>()->RequestSleepInBed(); });
    crew.Run(0.5);
    CHECK_FALSE(sleeps());

    HeldItem& shovel = host.Do([&]() -> HeldItem& {
        auto* tool = GameObject::Find<Shovel>();
        auto& hands = *host.Body(1)->gameObject.Get<NetworkItemSync>();
        hands.ServerGiveItem(tool);
        hands.ServerPutInPocket(GameObject::Find<Hammer>()); // the only one
        return *tool;
    });
    reach();
    CHECK(sleeps());
    CHECK(shovel.holder);
    crew.Run(4);
    host.Do([&] { host.Body(1)->ServerWakeUp(); });

    // While they get up, their view turns to the door without a jolt.
    auto view = [&] { return guest.Do([] { return Camera::PlayerView()->transform.Rotation(); }); };
    float fastest = 0; // degrees a frame
    for (double end = crew.Now() + 8; crew.Now() < end;) {
        Quaternion before = view();
        crew.Frame();
        fastest = Max(fastest, Angle(before, view()));
    }
    CHECK(fastest < 20);
    CHECK(guest.Do([] { return dynamic_cast<Shovel*>(Player::Local()->GetItemHolder()->CurrentItem()); }));
}
