/*
 * Describes tracks as data; the tag names follow the enum's order.
 */
#include "game/broadcast/music/MusicTrack.h"

DESCRIBE_ENUM(MusicTrack::Tag, Calm, Tense, Unused, Cinematic)
DESCRIBE_RECORD(MusicTrack, name, tag, background, foreground, loop, volume, preferAtShiftStart, startOffset)
