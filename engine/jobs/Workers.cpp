#include "engine/jobs/Workers.h"

#include <condition_variable>
#include <deque>
#include <pthread.h>
#include <thread>

namespace {

// One call of ParallelFor. Each helping thread takes the next index until none are left. Threads that come
// too late find none, and touch nothing but this.
struct Loop {
    const std::function<void(int)>& body; // lives until all indices are done
    const int count;
    std::atomic<int> next = 0, done = 0;
    std::mutex mutex;
    int failedIndex = INT_MAX;
    std::exception_ptr error;
    struct Line {
        int index;
        LogLevel level;
        std::string text;
    };
    std::vector<Line> log;

    Loop(const std::function<void(int)>& body, int count) : body(body), count(count) {}

    void Help() {
        int index;
        LogListener listener(
            [&](LogLevel level, std::string_view text) {
                std::lock_guard lock(mutex);
                log.push_back({index, level, std::string(text)});
            },
            true);
        while ((index = next++) < count) {
            try {
                body(index);
            } catch (...) {
                std::lock_guard lock(mutex);
                if (index < failedIndex) failedIndex = index, error = std::current_exception();
            }
            if (++done == count) done.notify_all();
        }
    }

    void WaitForAll() {
        for (int seen; (seen = done) < count;) done.wait(seen);
        std::stable_sort(log.begin(), log.end(),
                         [](const Line& a, const Line& b) { return a.index < b.index; });
        for (const Line& line : log) LogLine(line.level, line.text);
    }
};
}

class WorkerPool {
public:
    static WorkerPool& Instance() {
        static WorkerPool pool;
        return pool;
    }

    int Size() const { return int(_threads.size()); }

    void Add(const std::shared_ptr<Loop>& loop, int helpers) {
        {
            std::lock_guard lock(_mutex);
            _loops.insert(_loops.end(), size_t(helpers), loop);
        }
        WakeHelpers(size_t(helpers));
    }

    void Add(const std::shared_ptr<BackgroundWork>& work) {
        {
            std::lock_guard lock(_mutex);
            _works.push_back(work);
        }
        _wake.notify_one();
    }

private:
    // Waking a thread takes longer than a short loop, so each thread that is awake wakes at most two others.
    void WakeHelpers(size_t wanted) {
        for (size_t i = 0; i < std::min<size_t>(wanted, 2); ++i) _wake.notify_one();
    }

    WorkerPool() {
        int count = std::max(1, int(std::thread::hardware_concurrency()) - 1);
        for (int i = 0; i < count; ++i) {
            _threads.emplace_back([this] { Work(); });
            pthread_setname_np(_threads.back().native_handle(), "Worker");
        }
    }

    ~WorkerPool() {
        {
            std::lock_guard lock(_mutex);
            _ending = true;
        }
        _wake.notify_all();
        for (std::thread& thread : _threads) thread.join();
    }

    void Work() {
        std::unique_lock lock(_mutex);
        while (true) {
            _wake.wait(lock, [&] { return _ending || !_loops.empty() || !_works.empty(); });
            if (_ending) return;
            // Loops come first, because somebody is waiting for them.
            if (!_loops.empty()) {
                std::shared_ptr<Loop> loop = std::move(_loops.front());
                _loops.pop_front();
                size_t wanted = _loops.size();
                lock.unlock();
                WakeHelpers(wanted);
                loop->Help();
            } else {
                std::shared_ptr<BackgroundWork> work = std::move(_works.front());
                _works.pop_front();
                lock.unlock();
                work->RunIfWaiting();
            }
            lock.lock();
        }
    }

    std::mutex _mutex;
    std::condition_variable _wake;
    std::deque<std::shared_ptr<Loop>> _loops; // one entry for each helper wanted
    std::deque<std::shared_ptr<BackgroundWork>> _works;
    bool _ending = false;
    std::vector<std::thread> _threads;
};

void ParallelFor(int count, const std::function<void(int)>& body) {
    if (count <= 0) return;
    if (count == 1) return body(0);
    WorkerPool& pool = WorkerPool::Instance();
    auto loop = std::make_shared<Loop>(body, count);
    pool.Add(loop, std::min(pool.Size(), count - 1));
    loop->Help();
    loop->WaitForAll();
    if (loop->error) std::rethrow_exception(loop->error);
}

void BackgroundWork::Enqueue(const std::shared_ptr<BackgroundWork>& work) {
    WorkerPool::Instance().Add(work);
}

bool BackgroundWork::RunIfWaiting() {
    State waiting = Waiting;
    if (!_state.compare_exchange_strong(waiting, Running)) return false;
    LogListener listener([&](LogLevel level, std::string_view text) { _log.emplace_back(level, text); },
                         true);
    try {
        _function();
    } catch (...) {
        error = std::current_exception();
    }
    _function = nullptr;
    _state = Done;
    _state.notify_all();
    return true;
}

void BackgroundWork::Finish() {
    if (!RunIfWaiting()) _state.wait(Running);
    for (auto& [level, text] : std::exchange(_log, {})) LogLine(level, text);
}
