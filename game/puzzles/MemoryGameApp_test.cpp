// With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/puzzles/MemoryGameApp.h"

#include "engine/math/Random.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/puzzles/testing/PuzzleDesk.h"

#include <algorithm>
#include <doctest/doctest.h>

TEST_CASE("each picture is on two cards") {
    Random random(1);
    // The card counts of the three difficulties. The largest needs 8 pictures, so 10 are enough
    // for none to appear on four cards.
    for (int cards : {6, 12, 16})
        for (int deal = 0; deal < 2000; ++deal) {
            std::vector<uint8_t> dealt = MemoryGameApp::DealCards(random, cards, 10);
            REQUIRE(int(dealt.size()) == cards);
            for (uint8_t card : dealt) REQUIRE(std::ranges::count(dealt, card) == 2);
        }
}

TEST_CASE("cards are shown, remembered and found by mouse" * doctest::test_suite("games")) {
    PuzzleDesk desk;
    for (int difficulty : {1, 2, 3}) {
        desk.Open("Memory", difficulty);
        auto pictures = [&](PlayingMember& member) { // empty for cards that are face down
            std::vector<Sprite*> seen;
            // Ends at the first number that has no card, so it works for all board sizes.
            for (int i = 0; GameObject* card = desk.Find(member, "Card " + std::to_string(i)); ++i)
                seen.push_back(member.Do([&] {
                    const GameObject& picture = card->transform.FindChild("Front/Picture")->gameObject;
                    return picture.IsActive() ? picture.Get<UiImage>()->sprite.get() : nullptr;
                }));
            return seen;
        };
        auto isUp = [](Sprite* picture) { return picture != nullptr; };

        std::vector<Sprite*> remembered;
        for (bool isAnother : {false, true}) { // a board that the player asks for is shown first, too
            if (isAnother) desk.Click("Another");
            // If this click were accepted, card 0 would still be up after the preview, and the
            // check that all are down would fail.
            desk.Click("Card 0"); // too early
            // All cards have to be up at the same moment, which happens between the last column's
            // turn and the first one's return.
            desk.crew.RunUntil([&] { return std::ranges::all_of(pictures(desk.player), isUp); }, 5);
            remembered = pictures(desk.player);
            CHECK(pictures(desk.watcher) == remembered);
            if (difficulty == 3) TakePicture(desk.crew, desk.player, "cards-shown");
            desk.crew.Run(3);
            CHECK(std::ranges::none_of(pictures(desk.player), isUp));
        }

        // Two different cards turn back for everybody, and so does a third one that came too early.
        int other = 1;
        while (remembered[size_t(other)] == remembered[0]) ++other;
        // Picks a card that is neither 0 nor the other one. If other is 2, card 1 is the twin of
        // card 0 and serves as the third.
        int third = other == 1 ? 2 : 1;
        for (int card : {0, other}) desk.Click("Card " + std::to_string(card));
        // Sends the command without a click, passing by the checks in OnTileClicked, so the server
        // itself has to refuse it.
        desk.player.Do(
            [&] { desk.App<MemoryGameApp>(desk.player).Send<&MemoryGameApp::CmdFlipTile>(third); });
        desk.crew.Run(0.2);
        // The watcher sees just the two mismatched cards; the third never reached the synced
        // faces.
        CHECK(std::ranges::count_if(pictures(desk.watcher), isUp) == 2);
        desk.crew.Run(1.5);
        CHECK(std::ranges::none_of(pictures(desk.player), isUp));
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));

        // Each picture is on two cards, so every pair is found once, from its lower card. The
        // board must stay unsolved until the last pair.
        for (int card = 0; card < int(remembered.size()); ++card)
            for (int twin = card + 1; twin < int(remembered.size()); ++twin)
                if (remembered[size_t(card)] == remembered[size_t(twin)]) {
                    CHECK_FALSE(desk.IsSolved());
                    desk.Click("Card " + std::to_string(card));
                    desk.Click("Card " + std::to_string(twin));
                }
        desk.crew.Run(1);
        CHECK(desk.IsSolved());
        CHECK(desk.Looks(desk.watcher) == desk.Looks(desk.player));
    }
}
