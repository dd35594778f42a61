// Hides what the screen tells of the game while something else has it: a menu, or a cutscene, in which only the
// announcer's words stay; or as long as a developer likes. Closed eyes stay closed.
#pragma once

namespace HudCurtain {
enum Owner { Cutscene, Menu, Developer };
void Draw(Owner owner, bool closed);
}
