// Drawing together, and handling what others send.
#include "game/facility/Whiteboard.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/facility/WhiteboardSync.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/DebugConsole.h"

#include <doctest/doctest.h>

#include <algorithm>
#include <limits>

TEST_CASE("packed pictures have two pixels per byte") {
    using Bytes = std::vector<uint8_t>;
    CHECK(Whiteboard::PackNibbles(Bytes{0, 8, 9, 17, 255}) == Bytes{0x00, 0x11, 0xF0});
    CHECK(Whiteboard::UnpackNibbles(Bytes{0xA3, 0xF0}, 3) == Bytes{0xAA, 0x33, 0xFF});
}

TEST_CASE("everyone sees the same drawing, whoever draws and whatever they send") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // so that nobody has to go there
    auto boardOf = [](PlayingMember& member) {
        return member.Do([] {
            auto boards = GameObject::FindAll<WhiteboardSync>();
            return *std::find_if(boards.begin(), boards.end(),
                                 [](auto* board) { return board->WhiteboardId() == "office_window"; });
        });
    };
    auto picture = [&](PlayingMember& member) {
        return member.Do([&] {
            return boardOf(member)->gameObject.template Get<Whiteboard>()->GetPackedBytesImmediate();
        });
    };
    auto isBlank = [](const std::vector<uint8_t>& picture) {
        return std::all_of(picture.begin(), picture.end(), [](uint8_t pair) { return pair == 0; });
    };
    CHECK(isBlank(picture(guest)));

    float endless = std::numeric_limits<float>::infinity(), none = std::numeric_limits<float>::quiet_NaN();
    guest.Do([&] {
        boardOf(guest)->RequestDraw({{{none, 5}, 3, 1}, {{5, 5}, endless, 1}, {{-1e30f, 1e30f}, 8, 2}});
    });
    crew.Run(0.3);
    CHECK(isBlank(picture(host)));

    // Thousands of stamps that each fill the board would freeze the host.
    guest.Do([&] {
        std::vector<BrushStamp> flood(16000, {{200, 100}, 1e6f, 3});
        flood.back().uv = {400, 100};
        boardOf(guest)->RequestDraw(flood);
    });
    crew.Run(0.3);
    auto flooded = picture(host);
    CHECK(flooded[100 * 256 + 100] == 0x33);
    CHECK(flooded[100 * 256 + 110] == 0); // too far from the middle
    CHECK(flooded[100 * 256 + 200] == 0); // one too many
    guest.Do([&] { boardOf(guest)->RequestClear(); });
    crew.Run(0.3);

    guest.Do([&] {
        boardOf(guest)->RequestDraw({{{100, 50}, 12, 3}, {{511, 255}, 6, 200}, {{104, 50}, 4, 0}});
    });
    crew.Run(0.3);
    auto drawn = picture(host);
    CHECK_FALSE(isBlank(drawn));
    CHECK(drawn[50 * 256 + 46] == 0x33); // pixels 92 and 93 of row 50
    CHECK(drawn[50 * 256 + 52] == 0);    // wiped
    CHECK(drawn.back() == 0xFF);         // the last colour
    CHECK(picture(guest) == drawn);

    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(0.5);
    CHECK(picture(late) == drawn);

    auto saved = host.Do([&] { return boardOf(host)->GetSaveData(); });
    late.Do([&] { boardOf(late)->RequestClear(); });
    crew.Run(0.3);
    CHECK(isBlank(picture(guest)));
    host.Do([&] { boardOf(host)->LoadSaveData(saved); });
    crew.Run(0.3);
    CHECK(picture(late) == drawn);
}

TEST_CASE("a marker draws where its holder is looking") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.Run(1);
    auto board = [](PlayingMember& member) -> Whiteboard& {
        return member.Do([]() -> Whiteboard& { return *GameObject::FindAll<Whiteboard>().back(); });
    };
    host.Do([&] {
        GameObject& marker = Instantiate(*Assets::LoadTemplate("Prefabs/Items/MarkerRed"));
        NetworkServer::Spawn(marker);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(marker.Get<HeldItem>());
    });
    auto at = [&](Vector3 place) {
        return guest.Do([&] { return board(guest).transform.ToWorldPoint(place); });
    };
    Vector3 feet = at({0, 0, 1.1f});
    guest.Stand({feet.x, 0, feet.z}, at({0.3f, 0, 0}));
    crew.Run(0.6);
    guest.HoldButton();
    crew.Run(0.2);
    guest.LookAt(at({-0.3f, 0, 0}));
    crew.Run(0.3);
    guest.HoldButton("leftButton", false);
    crew.Run(0.3);
    auto drawn = host.Do([&] { return board(host).GetPackedBytesImmediate(); });
    int red = 0;
    for (uint8_t pair : drawn) red += (pair >> 4 == 2) + ((pair & 15) == 2);
    CHECK(red > 600); // a line of 150 pixels, 6 high
    CHECK(guest.Do([&] { return board(guest).GetPackedBytesImmediate(); }) == drawn);
}
