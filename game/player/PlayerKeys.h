// Decides who gets the player's keys and the cursor. A menu, the console or a cutscene holds them under its own name
// for as long as it needs them. The player gets them back once everyone has let go.
#pragma once

namespace PlayerKeys {
enum Holder { Menu, Console, Cutscene, FreeCam, Dream, Credits };
void Hold(Holder holder, bool holds);
void HoldCursor(Holder holder, bool holds); // to point at something
bool OnlyHeldBy(Holder holder);             // neither the keys nor the cursor are held by others
void Refresh();                             // call when the player appears or disappears
}
