// Passes log lines on to game code, on the main thread and in order, including those that workers wrote.
#pragma once

#include "engine/base/Log.h"
#include "engine/objects/Event.h"

#include <string>

struct LogNotice {
    LogLevel level = LogLevel::Info;
    std::string message;
    std::string trace; // for an error: the code that was running, as "Door.Update on 'Door'"
};

// The notices come along with the answers of background work, at the start of a frame. Listeners must not
// log.
Event<const LogNotice&>& LogNotices();
void TellLogNotices(); // delivers waiting ones at once: for listeners that are about to stop
