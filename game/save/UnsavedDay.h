// Whether the host's program ended in the midst of a day, such as in a power cut. He learns then why it is the same
// morning again; and at the start of a day, if the disk takes nothing.
#pragma once

namespace UnsavedDay {
void ServerBegin(); // a shift starts
void ServerEnd();   // its night is saved, or the host leaves and knows what that costs
void ServerCheck(); // the last night's world is there again
}
