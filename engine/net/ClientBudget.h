// How much of the server one client may take up: messages, bytes and time, which fill up again all the while.
// What comes beyond is dropped. The game's own clients stay far below.
#pragma once

#include <cstddef>

class ClientBudget {
public:
    bool Allows(size_t bytes, double now); // one more message of that size
    void Spend(double seconds) { _seconds -= seconds; }

private:
    static constexpr double Messages = 600, Bytes = 256 << 10, Seconds = 0.25; // each second
    static constexpr double Reserve = 3;                                       // seconds that may be saved up

    double _filledAt = 0;
    double _messages = Messages * Reserve, _bytes = Bytes * Reserve, _seconds = Seconds * Reserve;
};
