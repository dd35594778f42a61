// Who has the player's keys and the cursor. A menu, the console or a cutscene holds them under its own name for as long
// as it needs them. The player has them back once everyone has let go.
#pragma once

namespace PlayerKeys {
enum Holder { Menu, Console, Cutscene, FreeCam, Dream, Credits };
void Hold(Holder holder, bool holds);
void HoldCursor(Holder holder, bool holds); // to point at something
bool OnlyHeldBy(Holder holder);             // the cursor, too
void Refresh();                             // when the player has come or gone
}
