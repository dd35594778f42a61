// Hides what the screen shows about the game while something else has the screen: a menu, the credits, or a cutscene,
// in which only the announcer's words stay. A developer can hide it for as long as they like. Closed eyes stay closed.
// Behind the menu, everything else that fills the screen is hidden, too.
#pragma once

namespace HudCurtain {
enum Owner { Cutscene, Menu, Developer, Credits, Sleep };
void Draw(Owner owner, bool closed);
}
