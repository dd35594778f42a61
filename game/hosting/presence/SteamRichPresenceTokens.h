// The tokens under which Steam has our texts in many languages. Those about crews include the values of the crew
// keys.
#pragma once

#include <string>

namespace SteamRichPresenceTokens {
inline constexpr const char* CrewKeys[] = {"crew1", "crew2", "crew3"};
inline const std::string MainMenu = "#MainMenu", Alone = "#Alone",
                         CrewPrefix = "#Crew"; // and the number of others, up to 3
}
