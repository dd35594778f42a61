#include "game/broadcast/ObjectiveBanner.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/LayoutElement.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

TEST_CASE("subtitles keep step with the voice, fill their box and leave") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    peer.Start();
    auto& banner = *Instantiate(*Assets::LoadTemplate("Prefabs/Hud/ObjectiveBanner")).Get<ObjectiveBanner>();
    auto run = [&](float seconds) {
        for (float t = 0; t < seconds - 0.001f; t += 0.02f) peer.Frame(0.02);
    };
    LocalizationManager::Instance()->SetLanguage("ENGLISH");
    const char* key = "PA_DayStart_1"; // three sentences, in two lines
    auto& segments = PAScript::SegmentsFor(key);
    REQUIRE(segments.size() == 3);
    banner.ShowSpeech({key}, 4, 7, 2, true, segments);
    run(segments[1].start - 0.05f);
    CHECK(banner.label->visibleCharacters == segments[0].characters);
    float height = banner.labelLayout->preferredHeight;
    CHECK(height > 20);
    run(7.5f - segments[1].start);
    CHECK(banner.label->visibleCharacters == segments[2].characters);
    CHECK(banner.labelLayout->preferredHeight > height * 1.5f);
    CHECK(banner.canvasGroup->alpha == 1);
    run(1);
    CHECK(banner.IsShowing());
    run(1);
    CHECK(!banner.IsShowing());
    CHECK(banner.canvasGroup->alpha == 0);

    banner.ShowSpeech({key}, 1, 1, 5, false, {}); // without any timings
    run(1.1f);
    CHECK(banner.label->visibleCharacters == segments[2].characters);
    banner.EndSpeech();
    run(0.4f);
    CHECK(!banner.IsShowing());
}

TEST_CASE("other languages take their timing from the recording") {
    using Ends = std::vector<int>;
    CHECK(ObjectiveBanner::SentenceEnds(u"Ten chars. And next!") == Ends{11, 20});
    CHECK(ObjectiveBanner::SentenceEnds(u"Two line\nof eight") == Ends{9, 17});
    CHECK(ObjectiveBanner::SentenceEnds(u"About 3.5 eggs") == Ends{14});

    ObjectiveBanner::Segments spoken{{10, 0, 1}, {20, 1.5f, 3}};
    auto counts = [&](const char* shown, const char* said) {
        Ends counts;
        for (auto& segment : ObjectiveBanner::RetargetToShownText(spoken, shown, said))
            counts.push_back(segment.characters);
        return counts;
    };
    const char* said = "It broke. Excellent!";
    CHECK(counts("Es ist kaputt. Hervorragend!", said) == Ends{15, 28});   // sentence by sentence
    CHECK(counts("Es ist kaputt, und das ist gut", said) == Ends{15, 30}); // otherwise by length, at a word
    CHECK(counts("Es ist kaputt.", "other") == Ends{10, 20}); // recordings that don't fit stay as they are
}
