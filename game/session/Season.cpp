#include "game/session/Season.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "game/settings/Settings.h"

DESCRIBE_ENUM(Holiday, None, Halloween)
const char* NameOf(Holiday holiday) { return TypeOf<Holiday>().Names()[size_t(holiday)]; }

namespace {
struct SeasonState {
    bool known = false, oneDay = false;
    Holiday current = Holiday::None;
    std::string oneDayHistoryId;
    Event<> changed;
};
PeerLocal<SeasonState> s_season;
}

namespace Season {

Date Date::Today() {
    std::tm now = LocalTime();
    return {now.tm_year + 1900, now.tm_mon + 1, now.tm_mday};
}

bool IsKnown() { return s_season->known; }
Holiday Current() { return s_season->current; }
bool IsOneDay() { return s_season->oneDay; }
const std::string& OneDayHistoryId() { return s_season->oneDayHistoryId; }
Event<>& Changed() { return s_season->changed; }

void Set(Holiday holiday, bool oneDay) {
    s_season->current = holiday;
    s_season->oneDay = holiday != Holiday::None && oneDay;
    s_season->known = true;
    LogInfo("[Season] {}{}", NameOf(holiday), IsOneDay() ? ", one day" : "");
    Changed().Raise();
}

void Clear() {
    if (!IsKnown()) return;
    s_season->known = s_season->oneDay = false;
    s_season->current = Holiday::None;
    s_season->oneDayHistoryId.clear();
    Changed().Raise();
}

Holiday OnCalendar(Date date) {
    int opening = date.year == 2026 ? 31 : 24; // of October
    bool open = (date.month == 10 && date.day >= opening) || (date.month == 11 && date.day < 2);
    return open ? Holiday::Halloween : Holiday::None;
}

bool IsOneDayIn(Holiday holiday, int year) { return holiday == Holiday::Halloween && year == 2026; }

void ServerDecide(Date today) {
    const Settings* settings = SettingsManager::Current();
    Holiday holiday = settings && settings->holidayTheme == 0 ? Holiday::None : OnCalendar(today);
    Set(holiday, IsOneDayIn(holiday, today.year));
    s_season->oneDayHistoryId = IsOneDay() ? fmt::format("{}{}", NameOf(holiday), today.year) : "";
}
}
