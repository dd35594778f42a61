// The program's worker threads. There is one pool for all peers, with a thread for each processor core but
// the caller's.
//
// Waiting never blocks the pool: whoever waits first does any work that no worker has begun. So work can
// itself call ParallelFor or wait for jobs, and whole peers can be stepped side by side.
//
// Messages that work logs appear on the thread that waits for it, once it is done and in a fixed order.
#pragma once

#include "engine/base/Log.h"

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// Calls body(0) to body(count - 1), spread over the workers and the calling thread, and returns when all have
// ended. If any failed, it then throws the error with the lowest index.
//
// The order is undefined: calls must not depend on each other, and no result may depend on the number of
// workers. Sum whole numbers, not floats; collect lists separately for each index and join them afterwards.
void ParallelFor(int count, const std::function<void(int index)>& body);

// A piece of background work, see Job.h.
class BackgroundWork {
public:
    explicit BackgroundWork(std::function<void()> function) : _function(std::move(function)) {}

    static void Enqueue(const std::shared_ptr<BackgroundWork>& work);
    bool IsDone() const { return _state == Done; }
    void Finish(); // runs it here if no worker has begun, otherwise waits for it; passes on what it logged

    std::exception_ptr error; // once it is done

private:
    enum State { Waiting, Running, Done };
    friend class WorkerPool;
    bool RunIfWaiting();

    std::function<void()> _function; // released before the work counts as done
    std::vector<std::pair<LogLevel, std::string>> _log;
    std::atomic<State> _state = Waiting;
};
