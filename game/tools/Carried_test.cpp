// Small things that look the same to the whole crew.
#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/Microphone.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/broadcast/music/MusicSource.h"
#include "game/effects/ToggleableLight.h"
#include "game/facility/BoardedDoor.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/Settings.h"
#include "game/tools/Blowtorch.h"
#include "game/tools/Clipboard.h"
#include "game/tools/Dynamite.h"
#include "game/tools/Flashlight.h"
#include "game/tools/Radio.h"

#include <doctest/doctest.h>

namespace {
template <class Kind>
Kind& On(PlayingMember& member, uint32_t netId) {
    return member.Do([&]() -> Kind& { return *NetworkClient::Find(netId)->gameObject.Get<Kind>(); });
}

// Puts one into a member's hands, and returns its id.
uint32_t Give(PlayerCrew& crew, PlayingMember& member, const std::string& tool) {
    uint32_t player = member.Body()->NetId();
    uint32_t id = crew.Host().Do([&] {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/" + tool), {0, 1, -15}, {});
        NetworkServer::Spawn(item);
        On<NetworkItemSync>(crew.Host(), player).ServerGiveItem(item.Get<HeldItem>());
        return item.Get<HeldItem>()->NetId();
    });
    crew.Run(0.4);
    return id;
}
}

TEST_CASE("a flashlight shines for everyone, and goes out on the floor" * doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    uint32_t id = Give(crew, guest, "Tools/Flashlight");
    auto isLit = [&](PlayingMember& member) {
        return member.Do([&] { return On<ToggleableLight>(member, id).IsOn(); });
    };
    guest.Click();
    crew.Frame();
    CHECK(isLit(guest)); // before anybody else knows
    crew.Run(0.5);
    CHECK(isLit(host));
    guest.Tap(Key::Q);
    crew.Run(7);
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    CHECK(isLit(late));
    crew.Run(4);
    for (size_t i = 0; i < 3; ++i) CHECK(!isLit(crew[i]));

    // One that waits behind boards lights up when they are gone, and keeps waiting, even in a saved world.
    host.Do([&] {
        const BoardedDoor& boards = *GameObject::Find<BoardedDoor>();
        auto lamps = GameObject::FindAll<Flashlight>();
        auto waiting = std::ranges::find_if(lamps, [](Flashlight* lamp) {
            auto data = lamp->GetItemSaveData();
            return data.contains("awaitingPickup") && data["flashlightOn"] == "0";
        });
        REQUIRE(waiting != lamps.end());
        id = (*waiting)->NetId();
        AllBoardedDoorsSaveData open;
        open.doors.push_back({boards.SaveId(), std::vector<int32_t>(64, 9)});
        BoardedDoor::ApplySaveData(&open);
    });
    crew.Run(11);
    CHECK(isLit(guest));
    host.Do([&] {
        auto& lamp = On<Flashlight>(host, id);
        CHECK(lamp.GetItemSaveData() == HeldItem::SaveData{{"flashlightOn", "1"}, {"awaitingPickup", "1"}});
        lamp.ApplyItemSaveData({{"flashlightOn", "1"}, {"awaitingPickup", "0"}});
    });
    crew.Run(11);
    CHECK(!isLit(guest));
}

TEST_CASE("a flashlight lights what its holder is aiming at, near and far" * doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    constexpr Vector3 feet{0, 0, -18};
    host.Stand(feet, feet + Vector3{0, 1.4f, 3});
    uint32_t id = Give(crew, host, "Tools/Flashlight");
    host.Click();
    for (float distance : {1.0f, 1.5f, 2.5f, 6.0f}) {
        CAPTURE(distance);
        GameObject& wall = host.Do([&]() -> GameObject& {
            GameObject& made = GameObject::Create("Wall");
            made.transform.SetPosition(feet + Vector3{0, 1.5f, distance + 0.05f});
            made.Add<BoxCollider>().SetBox({}, {6, 3, 0.1f});
            return made;
        });
        crew.Run(1.5);
        host.Do([&] {
            auto onWall = [&](const Transform& from) {
                return from.Position() +
                       from.Forward() * ((feet.z + distance - from.Position().z) / from.Forward().z);
            };
            const Transform& beam = *On<Flashlight>(host, id).transform.FindChild("Beam");
            CHECK(Distance(onWall(beam), onWall(Player::Local()->GetCamera()->transform)) < 0.15f);
            Destroy(wall);
        });
    }
}

TEST_CASE("crouching players hold a tool as low as others see it" * doctest::test_suite("carried")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    guest.Stand({0, 0, -16}, {0, 1.4f, -5});
    uint32_t id = Give(crew, guest, "Tools/Pickaxe");
    auto height = [&](PlayingMember& member) { return On<HeldItem>(member, id).transform.Position().y; };
    crew.Run(1);
    float standing = height(guest);
    CHECK(height(host) == doctest::Approx(standing).epsilon(0.05));
    guest.Hold(Key::LeftCtrl);
    crew.Run(1);
    CHECK(height(guest) < standing - 0.3f);
    CHECK(height(host) == doctest::Approx(height(guest)).epsilon(0.05));
}

TEST_CASE("an item dropped at a wall stays on this side of it" * doctest::test_suite("carried")) {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    constexpr float Wall = -15;
    for (size_t i = 0; i < crew.Size(); ++i)
        crew[i].Do([&] {
            GameObject& wall = GameObject::Create("Wall");
            wall.transform.SetPosition({0, 1.5f, Wall + 0.05f});
            wall.Add<BoxCollider>().SetBox({}, {6, 3, 0.1f});
        });
    for (const char* name : {"Tools/Toolbox", "Items/Marker"}) {
        INFO(std::string(name));
        guest.Stand({0, 0, Wall - 0.4f}, {0, 1.4f, Wall});
        uint32_t id = Give(crew, guest, name);
        guest.Hold(Key::W);
        crew.Run(0.8);
        guest.Tap(Key::Q);
        crew.Run(3);
        guest.Release(Key::W);
        for (size_t i = 0; i < crew.Size(); ++i)
            CHECK(On<HeldItem>(crew[i], id).transform.Position().z < Wall);
    }
}

TEST_CASE("a blowtorch lights dynamite, but not through a wall" * doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    uint32_t torch = Give(crew, guest, "Tools/Blowtorch");
    constexpr Vector3 place{-11, 0.1f, -15};
    Dynamite& stick = host.Do([&]() -> Dynamite& {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), place, {});
        NetworkServer::Spawn(item);
        return *item.Get<Dynamite>();
    });
    // It is outlined, though players don't look at it: at first it is right before them, then out of reach.
    for (float away : {0.8f, 2.4f}) {
        guest.Stand(place + Vector3{0, 0, -away}, place + Vector3{0.45f, 0, 0});
        crew.Run(1);
        guest.Tap(Key::E);
        crew.Run(0.5);
        CHECK((LastTip(guest) == "Info_OutOfReach") == (away > 2));
    }

    GameObject& wall = guest.Do([&]() -> GameObject& {
        GameObject& object = GameObject::Create("wall");
        object.transform.SetPosition(place + Vector3{0, 0, -0.35f});
        object.Add<BoxCollider>().SetBox({0, 0.5f, 0}, {2, 1, 0.1f});
        return object;
    });
    guest.Stand(place + Vector3{0, 0, -0.9f}, place); // upright, as nobody wants to kneel for it
    crew.Run(1);
    guest.LookAt(place);
    crew.Run(0.5);
    auto burns = [&](PlayingMember& member) {
        return member.Do(
            [&] { return On<Blowtorch>(member, torch).transform.FindChild("Flame")->gameObject.IsActive(); });
    };
    guest.HoldButton();
    crew.Frame();
    CHECK(burns(guest));
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(0.5);
    CHECK(burns(late));
    CHECK(!stick.IsLit());
    guest.Do([&] { Destroy(wall); });
    crew.Run(0.5);
    CHECK(stick.IsLit());
    guest.Tap(Key::Q);
    crew.Run(0.5);
    for (size_t i = 0; i < 3; ++i) CHECK(!burns(crew[i]));
}

TEST_CASE("a blowtorch lights dynamite right in front of its holder" * doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return host.InWorld(); }, 30);
    constexpr Vector3 place{-11, 0, -15};
    Give(crew, host, "Tools/Blowtorch");
    host.Stand(place, place + Vector3{0, 0, 1});
    crew.Run(0.5);
    Vector3 eyes = host.Do([] { return Player::Local()->GetCamera()->transform.Position(); });
    auto hang = [&](Vector3 where) -> Dynamite& {
        return host.Do([&]() -> Dynamite& {
            GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), where, {});
            item.Get<Rigidbody>()->SetKinematic(true);
            NetworkServer::Spawn(item);
            return *item.Get<Dynamite>();
        });
    };
    Dynamite &behind = hang(eyes - Vector3{0, 0, 0.35f}), &ahead = hang(eyes + Vector3{0, 0.05f, 0.35f});
    host.HoldButton();
    crew.Run(0.5);
    CHECK(ahead.IsLit());
    CHECK(!behind.IsLit());
}

TEST_CASE("a megaphone carries a voice across the hall while it is pressed" *
          doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    guest.Do([] {
        Microphone::StandIn(LoadAsset(Json::Parse(R"({"length": 60, "loudness": -20, "layers": [
            {"tone": [800, 1000], "wave": "saw", "hold": 0.2, "decay": 0.1, "times": 300, "every": 0.2}]})"),
                                      static_cast<const AudioClip*>(nullptr)));
    });
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    host.Do([] { SettingsManager::Instance()->GetSettings().showTips = 0; }); // they make sounds
    Give(crew, guest, "Tools/Megaphone");
    host.Stand({-13, 0, 13}, {13, 1, -15});
    guest.Stand({13, 0, -15}, {-13, 1, 13});
    auto hear = [&] {
        crew.Run(0.8);
        float power = 0;
        host.Do([&] {
            Audio::Record([&](const float* stereo, int frames) {
                for (int i = 0; i < 2 * frames; ++i) power += stereo[i] * stereo[i];
            });
        });
        crew.Run(0.6);
        host.Do([] { Audio::Record(nullptr); });
        return power;
    };
    float before = hear();
    guest.HoldButton();
    float pressed = hear();
    CHECK(pressed > 10 * before);
    guest.Tap(Key::Digit2); // into the pocket
    CHECK(hear() < pressed / 5);
}

TEST_CASE("everyone sees a clipboard's page turned, and its text fits the paper" *
          doctest::test_suite("carried")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    uint32_t id = Give(crew, guest, "Tools/Clipboard");
    auto page = [&](PlayingMember& member) { return On<Clipboard>(member, id).Page(); };
    for (int i = 0; i < 4; ++i) guest.Click(), crew.Run(0.2);
    CHECK(page(guest) == 2); // the last one
    CHECK(page(host) == 2);
    guest.Click("rightButton");
    crew.Run(0.2);
    CHECK(page(host) == 1);
    host.Do([&] {
        auto& board = On<Clipboard>(host, id);
        CHECK(board.GetItemSaveData()["page"] == "1");
        board.ApplyItemSaveData({{"page", "x"}});
        CHECK(board.Page() == 1);
        board.ApplyItemSaveData({{"page", "70"}});
        CHECK(board.Page() == 2);
    });

    // As it could be in another language.
    UiText& text = guest.Do([&]() -> UiText& {
        return *On<Clipboard>(guest, id).transform.FindChild("Page")->gameObject.Get<UiText>();
    });
    Vector2 paper = guest.Do([&] {
        std::string words;
        for (int i = 0; i < 16; ++i) words += "Eierschalensollbruchstelle ";
        text.text = words;
        return text.gameObject.Get<RectTransform>()->Size();
    });
    auto height = [&] { return guest.Do([&] { return text.PreferredSize(paper.x).y; }); };
    CHECK(height() > paper.y);
    crew.Frame();
    CHECK(height() <= paper.y * 1.001f);
}

TEST_CASE("a radio plays the same to everyone, whenever they tune in" * doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    uint32_t id = Give(crew, guest, "Tools/Radio");
    auto plays = [&](PlayingMember& member) -> std::string {
        return member.Do([&]() -> std::string {
            const AudioSource& source = *On<Radio>(member, id).gameObject.Get<AudioSource>();
            return source.IsPlaying() && source.volume > 0 ? source.clip->name : "";
        });
    };
    auto time = [&](PlayingMember& member) {
        return member.Do([&] { return On<Radio>(member, id).gameObject.Get<AudioSource>()->ClipTime(); });
    };
    CHECK(plays(guest) == "");
    guest.Click(); // wakes the display
    crew.Run(0.2);
    CHECK(plays(guest) == "Canteen");
    for (int i = 0; i < 5; ++i) guest.Click(), crew.Run(0.3);
    CHECK(plays(guest) == "Yolk");
    crew.Run(0.5);
    CHECK(plays(host) == "Yolk");
    CHECK(Abs(time(host) - time(guest)) < 0.5f);

    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    CHECK(plays(late) == "Yolk");
    CHECK(Abs(time(late) - time(host)) < 0.5f);
    CHECK(late.Do([&] { // its name scrolls through six letters
        return On<Radio>(late, id).gameObject.GetInChildren<UiText>()->text->size();
    }) == 6);

    auto silencesMusic = [&] {
        return guest.Do([&] {
            const Radio& radio = On<Radio>(guest, id);
            return radio.gameObject.Get<MusicSource>()->ScoreGain(&radio.transform) < 1;
        });
    };
    CHECK(silencesMusic());
    guest.Tap(Key::Digit2); // into a pocket
    crew.Run(0.5);
    CHECK_FALSE(silencesMusic());
    guest.Tap(Key::Digit1);
    crew.Run(0.5);
    CHECK(silencesMusic());

    guest.Click("rightButton");
    crew.Run(1);
    for (PlayingMember* member : {&host, &guest, &late}) CHECK(plays(*member) == "");
    host.Do([&] {
        Radio& radio = On<Radio>(host, id);
        auto saved = radio.GetItemSaveData();
        CHECK(saved["radioStation"] == "1");
        saved["radioStation"] = "9", saved["radioOn"] = "1";
        radio.ApplyItemSaveData(saved);
        CHECK(radio.GetItemSaveData()["radioStation"] == "3");
    });
    guest.Tap(Key::Q);
    crew.Run(1);
    CHECK(plays(late) == "Hatch");
}
