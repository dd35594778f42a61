// Tells game code of log lines, on the main thread and in their order, also of those that workers wrote.
#pragma once

#include "engine/base/Log.h"
#include "engine/objects/Event.h"

#include <string>

struct LogNotice {
    LogLevel level = LogLevel::Info;
    std::string message;
    std::string trace; // of an error: the code that was running, as "Door.Update on 'Door'"
};

// The notices come with the answers of background work, at the start of a frame. Listeners must not log.
Event<const LogNotice&>& LogNotices();
void TellLogNotices(); // those that wait, at once: for whoever is about to stop listening
