// Whether the host's program ended in the middle of a day, for example in a power cut. If so, everyone who joins is
// told why the same day begins again. The host is also told at the start of a day if the disk can't be written to.
#pragma once

#include <cstdint>

namespace UnsavedDay {
void ServerBegin();                   // a shift starts
void ServerEnd();                     // its night is saved, or the host leaves and knows what that costs
void ServerCheck();                   // the last night's world has been loaded
bool ServerMustTell(uint64_t player); // once, if today was started before, and lost
}
