// Whether the host's program ended in the midst of a day, such as in a power cut. All who join learn then why it is the
// same day again; and the host at the start of a day, if the disk takes nothing.
#pragma once

namespace UnsavedDay {
void ServerBegin();      // a shift starts
void ServerEnd();        // its night is saved, or the host leaves and knows what that costs
void ServerCheck();      // the last night's world is there again
bool ServerIsRepeated(); // today was begun before, and lost
}
