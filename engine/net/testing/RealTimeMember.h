// A member of a crew who runs on the real clock, as players' programs do: it matters if something takes too
// long.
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
