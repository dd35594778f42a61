// Remembers the last result of a long computation, and what went into it. The next world is usually made from
// the same values, and all peers in a process share the result.
//
//     static Latest<Flesh> latest;
//     std::shared_ptr<const Flesh> flesh = latest.Get(allThatMatters, [&] { return MakeFlesh(); });
#pragma once

#include <memory>
#include <mutex>
#include <string>

template <class Result>
class Latest {
public:
    template <class Make>
    std::shared_ptr<const Result> Get(const std::string& madeFrom, Make&& make) {
        std::lock_guard lock(_mutex); // anyone who comes in the meantime waits for the result
        if (_result && _madeFrom == madeFrom) return _result;
        _result = nullptr; // keeping both would take twice the memory
        _result = std::make_shared<const Result>(make());
        _madeFrom = madeFrom;
        return _result;
    }

private:
    std::mutex _mutex;
    std::string _madeFrom;
    std::shared_ptr<const Result> _result;
};
