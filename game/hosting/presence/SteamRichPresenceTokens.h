// The words of Steam's side of it: texts in many languages stand there under these tokens. Those of crews show what
// the crew keys hold.
#pragma once

#include <string>

namespace SteamRichPresenceTokens {
inline constexpr const char* CrewKeys[] = {"crew1", "crew2", "crew3"};
inline const std::string MainMenu = "#MainMenu", Alone = "#Alone",
                         CrewPrefix = "#Crew"; // and the number of others, up to 3
}
