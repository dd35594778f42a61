// A thread of its own for work that lasts or waits: an export, a connection to another program. Short work
// belongs to Job.h.
//
// Such a thread never keeps the program alive: when the program ends, so does the thread, wherever it is. It
// may outlive the object that started it, so it shares what it uses through std::shared_ptr.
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
    bool Wait(double seconds) const; // until its end, for so long at most; whether it has ended

private:
    struct End;
    std::shared_ptr<End> _end;
};

// Lets a thread sleep until it is wanted. A signal that nobody waited for yet is kept; it wakes once.
class WakeSignal {
public:
    void Set();
    bool Wait(double seconds); // whether it was signalled in that time

private:
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _set = false;
};
