// A member of a crew who lives by the real clock, as players' programs do: what takes too long counts.
#pragma once

#include "engine/net/testing/Crew.h"

struct RealTimeMember : CrewMember {
    explicit RealTimeMember(Options options) : CrewMember(InRealTime(options)) {}

private:
    static const Options& InRealTime(Options& options) {
        options.realTime = true;
        return options;
    }
};
