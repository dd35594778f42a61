// An HTTP POST that is sent in the background and polled each frame.
//
//     HttpPost post(url, json, "application/json");
//     co_await Until{[&] { return post.IsDone(); }};
//     if (post.Status() == 200) ...
#pragma once

#include "engine/jobs/BackgroundThread.h"

#include <string>

class HttpPost {
public:
    HttpPost(std::string url, std::string body, std::string contentType);

    bool IsDone() const { return _thread.IsDone(); } // after 15 s at the latest

    // Once it is done. Redirects aren't followed: they are the answer. Status 0 means there was none.
    int Status() const;
    const std::string& Body() const; // at most the first MiB

private:
    struct Exchange;
    std::shared_ptr<Exchange> _exchange;
    BackgroundThread _thread;
};
