/*
 * Describes the moments and their entries as data and finds the entry for a moment.
 */
#include "game/broadcast/music/MusicMoments.h"

// The director indexes these names with the enum's value, so they must keep its order; None, at
// -1, is left out.
DESCRIBE_ENUM(MusicMoment, EggDelivery, CookedEnding, EscapedEnding, SecretDoorOpened, VentOpened,
              ChickenReleased, GatewayOpened, KeypadUnlocked, YolkExposed)
DESCRIBE_ENUM(MusicMomentAfter, Silence, Calm, FollowUp, KeepLooping)
DESCRIBE_RECORD(MusicMomentEntry, name, moment, track, foreground, delay, duration, then, followUp,
                followUpStartOffset, ending)
DESCRIBE_RECORD(MusicMoments, name, moments)

const MusicMomentEntry* MusicMoments::Get(MusicMoment moment) const {
    // With duplicates the first entry wins. The pointer is into the vector and lasts only until
    // that changes.
    for (const MusicMomentEntry& entry : moments)
        if (entry.moment == moment) return &entry;
    return nullptr;
}
