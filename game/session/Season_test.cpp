#include "game/session/Season.h"

#include "engine/objects/Peer.h"
#include "game/settings/Settings.h"

#include <doctest/doctest.h>

TEST_CASE("the host's calendar decides the season") {
    Peer peer({});
    Peer::Scope scope(peer);
    struct {
        Season::Date date;
        Holiday holiday;
        const char* oneDayHistoryId;
    } cases[] = {{{2025, 10, 23}, Holiday::None, ""},
                 {{2025, 10, 24}, Holiday::Halloween, ""},
                 {{2025, 11, 1}, Holiday::Halloween, ""},
                 {{2025, 11, 2}, Holiday::None, ""},
                 {{2026, 10, 30}, Holiday::None, ""},
                 {{2026, 10, 31}, Holiday::Halloween, "Halloween2026"},
                 {{2026, 11, 1}, Holiday::Halloween, "Halloween2026"}};
    for (auto& [date, holiday, id] : cases) {
        Season::ServerDecide(date);
        CHECK(Season::Current() == holiday);
        CHECK(Season::IsOneDay() == (*id != 0));
        CHECK(Season::OneDayHistoryId() == id);
    }
    peer.Start();
    SettingsManager::Instance()->GetSettings().holidayTheme = 0;
    Season::ServerDecide({2026, 10, 31});
    CHECK(Season::Current() == Holiday::None);

    int changes = 0;
    Season::Changed().AddStatic(&changes, [&] { ++changes; });
    Season::Clear();
    Season::Clear();
    CHECK(changes == 1);
}
