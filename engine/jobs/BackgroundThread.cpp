#include "engine/jobs/BackgroundThread.h"

#include "engine/base/Log.h"

#include <atomic>
#include <chrono>
#include <cstdio>
#include <pthread.h>
#include <thread>
#include <unistd.h>

namespace {

std::atomic<int> s_running = 0;

// Running threads can be using what the program is about to destroy. If so, it ends right here.
void EndProgram(int status, void*) {
    if (s_running == 0) return;
    std::fflush(nullptr);
    _exit(status);
}
}

struct BackgroundThread::End {
    std::mutex mutex;
    std::condition_variable changed;
    bool reached = false;
};

BackgroundThread::BackgroundThread(std::string name, std::function<void()> run)
    : _end(std::make_shared<End>()) {
    static const int registered = on_exit(&EndProgram, nullptr);
    (void)registered;

    ++s_running;
    std::thread([end = _end, name = std::move(name), run = std::move(run)]() mutable {
        pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
        try {
            run();
        } catch (const std::exception& error) {
            LogError("[{}] the thread ended with an error: {}", name, error.what());
        }
        run = nullptr;
        --s_running;
        std::lock_guard lock(end->mutex);
        end->reached = true;
        end->changed.notify_all();
    }).detach();
}

bool BackgroundThread::Wait(double seconds) const {
    if (!_end) return true;
    std::unique_lock lock(_end->mutex);
    return _end->changed.wait_for(lock, std::chrono::duration<double>(seconds),
                                  [&] { return _end->reached; });
}

void WakeSignal::Set() {
    std::lock_guard lock(_mutex);
    _set = true;
    _changed.notify_one();
}

bool WakeSignal::Wait(double seconds) {
    std::unique_lock lock(_mutex);
    bool set = _changed.wait_for(lock, std::chrono::duration<double>(seconds), [&] { return _set; });
    _set = false;
    return set;
}
