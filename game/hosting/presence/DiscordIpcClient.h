// Shows an activity in the Discord client on this machine, if one is running. Its thread does all the waiting: it
// looks for the client now and then, sends the newest activity, and sends it again after a lost connection.
//
// On the socket, each frame is its kind (4 bytes), its size (4 bytes) and JSON of that size.
#pragma once

#include "engine/data/Json.h"
#include "engine/jobs/BackgroundThread.h"

#include <memory>
#include <optional>

class DiscordIpcClient {
public:
    struct Pace { // seconds
        double betweenSends = 4, retry = 15;
    };
    explicit DiscordIpcClient(std::string applicationId)
        : DiscordIpcClient(std::move(applicationId), Pace()) {}
    DiscordIpcClient(std::string applicationId, Pace pace);
    ~DiscordIpcClient(); // clears the activity; waits a second at most

    void SetActivity(std::optional<Json> activity); // empty: nothing is shown

private:
    class Talk;
    std::shared_ptr<Talk> _talk;
    BackgroundThread _thread;
};
