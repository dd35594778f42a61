// Lists the living objects of a class, across all threads, to find out what piles up:
//
//     class Mesh : public Counted<Mesh> { … };
//     Counted<Mesh>::Count();
//     Counted<Mesh>::ForEach([](const Mesh& mesh) { … }); // while no other thread creates or changes any
#pragma once

#include <cstddef>
#include <mutex>

template <class T>
class Counted {
public:
    static size_t Count() {
        std::lock_guard lock(s_all.mutex);
        return s_all.count;
    }
    template <class Function>
    static void ForEach(Function&& function) {
        std::lock_guard lock(s_all.mutex);
        for (const Counted* each = s_all.first; each; each = each->_next)
            function(static_cast<const T&>(*each));
    }

protected:
    Counted() {
        std::lock_guard lock(s_all.mutex);
        ++s_all.count;
        _next = s_all.first;
        if (_next) _next->_before = this;
        s_all.first = this;
    }
    Counted(const Counted&) : Counted() {}
    Counted& operator=(const Counted&) { return *this; }
    ~Counted() {
        std::lock_guard lock(s_all.mutex);
        --s_all.count;
        (_before ? _before->_next : s_all.first) = _next;
        if (_next) _next->_before = _before;
    }

private:
    struct All {
        std::mutex mutex;
        size_t count = 0;
        Counted* first = nullptr;
    };
    static inline All s_all;

    Counted *_before = nullptr, *_next = nullptr;
};
