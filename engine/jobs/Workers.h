// The worker threads of the program. There is one pool for all peers, one thread for each processor core but
// that of the caller.
//
// Waiting never blocks the pool: whoever waits first does what no worker has begun. So work may itself call
// ParallelFor or wait for jobs, and whole peers can be stepped side by side.
//
// What work logs is told on the thread that waits for it, once it is done and in a fixed order.
#pragma once

#include "engine/base/Log.h"

#include <atomic>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// Calls body(0) to body(count - 1), spread over the workers and the calling thread, and returns when all have
// ended. If some fail, the error of the lowest index is thrown then.
//
// The order is any: calls must not depend on each other, and no result may depend on the number of workers.
// Sum whole numbers, not floats; collect lists in a place of the index's own and join them afterwards.
void ParallelFor(int count, const std::function<void(int index)>& body);

// A piece of background work, see Job.h.
class BackgroundWork {
public:
    explicit BackgroundWork(std::function<void()> function) : _function(std::move(function)) {}

    static void Enqueue(const std::shared_ptr<BackgroundWork>& work);
    bool IsDone() const { return _state == Done; }
    void Finish(); // runs it here if no worker has begun, else waits for its end; tells what it logged

    std::exception_ptr error; // once it is done

private:
    enum State { Waiting, Running, Done };
    friend class WorkerPool;
    bool RunIfWaiting();

    std::function<void()> _function; // released before the work counts as done
    std::vector<std::pair<LogLevel, std::string>> _log;
    std::atomic<State> _state = Waiting;
};
