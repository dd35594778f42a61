// The holiday season that the host has chosen for the session. A one-day holiday's event runs on one day and is
// remembered under the holiday and the year.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/Event.h"

#include <string>

enum class Holiday : uint8_t { None, Halloween };
ENUM(Holiday);
const char* NameOf(Holiday holiday);

namespace Season {

struct Date {
    int year, month, day;
    static Date Today(); // in local time
};

bool IsKnown();
Holiday Current();
bool IsOneDay();
const std::string& OneDayHistoryId(); // empty if there is none; only the server knows it
Event<>& Changed();

void Set(Holiday holiday, bool oneDay);
void Clear();

Holiday OnCalendar(Date date);
bool IsOneDayIn(Holiday holiday, int year);
void ServerDecide(Date today = Date::Today());
}
