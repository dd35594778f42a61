// A separate thread for work that lasts or waits: an export, a connection to another program. For short work,
// see Job.h.
//
// Such a thread never keeps the program alive: when the program ends, so does the thread, wherever it is. It
// can outlive the object that started it, so it shares what it uses through std::shared_ptr.
#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

class BackgroundThread {
public:
    BackgroundThread() = default;
    BackgroundThread(std::string name, std::function<void()> run); // an error ends it and is logged

    bool IsDone() const { return Wait(0); }
    bool Wait(double seconds) const; // for its end, at most this long; returns whether it has ended

private:
    struct End;
    std::shared_ptr<End> _end;
};

// Lets a thread sleep until it is needed. A signal that nobody is waiting for yet is kept for the next wait.
class WakeSignal {
public:
    void Set();
    bool Wait(double seconds); // returns whether it was signalled in that time

private:
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _set = false;
};
