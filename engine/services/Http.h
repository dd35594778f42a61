// One HTTP POST, sent in the background and asked for its answer each frame.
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

    // Once it is done. Redirects are not followed: they are the answer. Status 0: there was none.
    int Status() const;
    const std::string& Body() const; // at most its first MiB

private:
    struct Exchange;
    std::shared_ptr<Exchange> _exchange;
    BackgroundThread _thread;
};
