// Hides what the screen tells of the game while something else has it: a menu, the credits, or a cutscene, in which
// only the announcer's words stay; or as long as a developer likes. Closed eyes stay closed. Behind the menu, whatever
// else fills the screen is hidden, too.
#pragma once

namespace HudCurtain {
enum Owner { Cutscene, Menu, Developer, Credits };
void Draw(Owner owner, bool closed);
}
