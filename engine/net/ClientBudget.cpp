#include "engine/net/ClientBudget.h"

#include <algorithm>

bool ClientBudget::Allows(size_t bytes, double now) {
    double elapsed = now - _filledAt;
    _filledAt = now;
    auto fill = [&](double& left, double rate) { left = std::min(left + elapsed * rate, rate * Reserve); };
    fill(_messages, Messages);
    fill(_bytes, Bytes);
    fill(_seconds, Seconds);
    if (_messages < 1 || _bytes < double(bytes) || _seconds <= 0) return false;
    --_messages;
    _bytes -= double(bytes);
    return true;
}
