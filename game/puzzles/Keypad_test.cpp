// The vault's keypad, opened with the help of notes in other rooms. With EGGSHIFT_PICTURES=FOLDER, pictures are saved
// there.
#include "game/puzzles/Keypad.h"

#include "engine/data/Unicode.h"
#include "engine/ui/canvas/UiText.h"
#include "game/facility/Door.h"
#include "game/player/testing/TakePicture.h"
#include "game/puzzles/KeypadClueMark.h"
#include "game/puzzles/KeypadKey.h"
#include "game/session/WorldSeed.h"

#include <doctest/doctest.h>

#include <algorithm>

namespace {
// The search runs inside Do, so host and guest each give the keypad of their own world, and the
// test can act on one and check the other.
Keypad& KeypadOf(PlayingMember& member) {
    return member.Do([]() -> Keypad& { return *GameObject::Find<Keypad>(); });
}
// Takes the first text with this name. An empty answer means either that there is no such text or
// that it is blank.
std::string TextBelow(const GameObject& object, const std::string& name) {
    for (const UiText* text : object.GetAllInChildren<UiText>(true))
        if (text->gameObject.name == name) return text->text->c_str();
    return "";
}

// What the notes in a member's world add up to, read as players do.
std::string PieceTogether(PlayingMember& member) {
    return member.Do([] {
        // A place that no note fills keeps its question mark, so the comparison with the real code
        // fails.
        std::string code(6, '?');
        for (const KeypadClueMark* mark : GameObject::FindAll<KeypadClueMark>()) {
            std::string words = TextBelow(mark->gameObject, "Words");
            size_t place = 0;
            for (char32_t letter : ToUtf32(words)) {
                // Spaces only separate the symbols and take up no place. Any other symbol that
                // isn't a digit holds a place open: "4 _ _ 7 _ _" puts 4 at place 0 and 7 at place
                // 3. Counting in UTF-32 makes a symbol of several bytes one place.
                if (letter == ' ') continue;
                REQUIRE(place < code.size());
                if (letter >= '0' && letter <= '9') {
                    // Fails when two notes give the digit for the same place, even if they agree.
                    CHECK(code[place] == '?');
                    code[place] = char(letter);
                }
                ++place;
            }
            CHECK(place == code.size());
        }
        return code;
    });
}
}

TEST_CASE("a code opens the vault permanently, and a save shuts it again") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Keypad &keypad = KeypadOf(host), &guests = KeypadOf(guest);
    crew.Run(1);
    const Door& door =
        host.Do([]() -> const Door& { return *GameObject::FindById("vault-door")->GetInChildren<Door>(); });
    REQUIRE_FALSE(door.IsOpen());

    std::string code = PieceTogether(guest);
    CHECK(code == PieceTogether(host));
    CHECK(code == host.Do([&] { return keypad.Code(); }));
    auto entry = [&] { return guest.Do([&] { return TextBelow(guests.gameObject, "Entry"); }); };
    // Read before the first press, so later checks for an empty display don't depend on how it is
    // drawn.
    const std::string none = entry();

    // By hand, from where a player would stand.
    auto key = [&](char digit) -> KeypadKey& {
        return guest.Do([&]() -> KeypadKey& {
            // The clear key is told apart by IsClear before Digit is compared, so it can't be
            // taken for a number.
            for (KeypadKey* each : guests.gameObject.GetAllInChildren<KeypadKey>())
                if (digit == 'C' ? each->IsClear() : !each->IsClear() && each->Digit() == digit - '0')
                    return *each;
            throw std::runtime_error("no such key");
        });
    };
    // A point 0.7 in front of the keypad, in its own space. Only x and z are used for standing;
    // the height is set to 0.
    Vector3 before = guest.Do([&] { return guests.transform.ToWorldPoint({0, 0, 0.7f}); });
    auto press = [&](char digit) {
        guest.Stand({before.x, 0, before.z}, guest.Do([&] { return key(digit).transform.Position(); }));
        crew.Run(0.3);
        guest.Tap(Key::E);
        crew.Run(0.3);
    };
    press('7');
    CHECK(entry().front() == '7');
    TakePicture(crew, guest, "keypad-pressed");
    press('C');
    CHECK(entry() == none);

    // Calls RequestPress directly instead of aiming at keys. The pause after each digit matters,
    // because presses made at the same moment count as one.
    auto enter = [&](const std::string& digits) {
        for (char digit : digits) {
            guest.Do([&] { guests.RequestPress(digit - '0'); });
            crew.Run(0.2);
        }
    };
    std::string wrong = code;
    // Changes a single digit and keeps it between 0 and 9: a 4 becomes 5, and a 9 becomes 0. The
    // entry is therefore wrong in just one place.
    wrong[3] = wrong[3] == '9' ? '0' : char(wrong[3] + 1);
    enter(wrong);
    CHECK(entry() == wrong);
    TakePicture(crew, guest, "keypad-denied");
    guest.Do([&] { guests.RequestPress(1); }); // it is busy
    crew.Run(0.2);
    CHECK(entry() == wrong);
    crew.Run(1);
    CHECK(entry() == none);

    guest.Do([&] { // two presses at once count as one, and there is no such key
        guests.RequestPress(1), guests.RequestPress(1);
        guests.RequestPress(-1), guests.RequestPress(11);
    });
    crew.Run(0.2);
    CHECK(std::ranges::count(entry(), '1') == 1);
    // Key 10 clears the entry. Without this the 1 left from the double press would stand before
    // the code, and the right digits would be refused.
    guest.Do([&] { guests.RequestPress(10); });
    crew.Run(0.2);

    enter(code);
    CHECK(door.IsOpen());
    TakePicture(crew, guest, "keypad-granted");
    crew.Run(1.5);
    CHECK(entry() == none);
    CHECK(guests.IsUnlocked());
    // Once unlocked, the keypad takes no more digits, so the display stays empty.
    enter("12");
    CHECK(entry() == none);

    AllKeypadsSaveData saved = host.Do([] { return Keypad::CollectSaveData(); });
    REQUIRE(saved.keypads.size() == 1);
    CHECK(saved.keypads[0].unlocked);
    // Applying no data puts the keypad back to locked. This is done on the host, and the guest's
    // keypad must follow.
    host.Do([] { Keypad::ApplySaveData(nullptr); });
    crew.Run(1);
    CHECK_FALSE(door.IsOpen());
    CHECK_FALSE(guests.IsUnlocked());
    // The saved state alone must open the door again, with no code entered.
    host.Do([&] { Keypad::ApplySaveData(&saved); });
    crew.Run(1);
    CHECK(door.IsOpen());
    CHECK(guests.IsUnlocked());

    // The viewpoint is given in the object's own space, and the picture looks at the object's
    // position.
    auto takePictureOf = [&](const Transform& object, Vector3 from, const std::string& name) {
        TakePicture(crew, guest, name, object.ToWorldPoint(from), object.Position());
    };
    for (KeypadClueMark* mark : guest.Do([] { return GameObject::FindAll<KeypadClueMark>(); })) {
        takePictureOf(mark->transform, {0.1f, 0.1f, 0.6f}, mark->gameObject.id + "-near");
        takePictureOf(mark->transform, {1.2f, 0.3f, 3}, mark->gameObject.id);
    }
    takePictureOf(guests.transform, {-0.2f, 0.2f, 1}, "keypad");
    takePictureOf(guests.transform, {-1.2f, 0.4f, 2.6f}, "vault-open");
    TakePicture(crew, guest, "vault", {16.5f, 1.9f, -24.2f}, {13.5f, 0.8f, -27});
}

TEST_CASE("every world has its own code, and its clues show each digit once") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    Keypad& keypad = GameObject::Create("Keypad").Add<Keypad>();
    std::map<std::string, int> codes;
    int withLeadingZero = 0;
    LogListener quiet([](LogLevel, std::string_view) {});
    for (int seed = 1; seed <= 500; ++seed) {
        WorldSeed::Set(seed, false);
        std::string code = keypad.Code();
        CHECK(code.size() == 6);
        ++codes[code];
        withLeadingZero += code[0] == '0';
        for (int clue = 0; clue < 3; ++clue) {
            int shown = 0;
            for (int place = 0; place < 6; ++place) shown += keypad.ClueShowsPosition(clue, place);
            // Three clues with two places each make six, one for each digit of the code.
            CHECK(shown == 2);
        }
        for (int place = 0; place < 6; ++place) {
            int times = 0;
            // Goes one past the real clues 0 to 2 at both ends. Those three already show six
            // places in total, so with one showing for each place, clues -1 and 3 must show none.
            for (int clue = -1; clue <= 3; ++clue) times += keypad.ClueShowsPosition(clue, place);
            CHECK(times == 1);
        }
    }
    // Leaves room for a few seeds that share a code by chance.
    CHECK(codes.size() > 495);
    // If digits are drawn evenly, about 50 of 500 codes start with 0. A count near none would mean
    // that leading zeros get lost.
    CHECK(withLeadingZero > 20);
}
