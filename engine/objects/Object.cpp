#include "engine/objects/Object.h"

#include "engine/objects/Peer.h"

#include <fmt/format.h>
#include <mutex>
#include <stdexcept>
#include <string_view>
#include <vector>

namespace {

std::mutex s_sharedMutex;
// Free cells left behind by peers that have ended. Neither they nor this list are ever freed, since handles
// can outlive everything.
std::vector<LifeCell*>& s_shared = *new std::vector<LifeCell*>;

struct ObjectNumbers {
    std::vector<LifeCell*> free;
    int32_t lastInstanceId = 0;

    LifeCell* TakeCell() {
        if (free.empty()) {
            std::lock_guard lock(s_sharedMutex);
            free.swap(s_shared);
        }
        if (free.empty()) {
            constexpr size_t count = 1024;
            LifeCell* cells = new LifeCell[count];
            for (size_t i = count; i-- > 0;) free.push_back(&cells[i]);
        }
        LifeCell* cell = free.back();
        free.pop_back();
        return cell;
    }

    ~ObjectNumbers() {
        std::lock_guard lock(s_sharedMutex);
        s_shared.insert(s_shared.end(), free.begin(), free.end());
    }
};
PeerLocal<ObjectNumbers> s_numbers;
}

Object::Object() {
    ObjectNumbers& numbers = *s_numbers;
    _cell = numbers.TakeCell();
    _life = ++_cell->life;
    _instanceId = ++numbers.lastInstanceId;
}

Object::~Object() {
    EndLife();
    s_numbers->free.push_back(_cell);
}

void Object::EndLife() {
    if (IsAlive()) ++_cell->life;
}

void ThrowMissingReference(const char* function) {
    // The compiler writes the function as "… [T = Door]".
    std::string_view text = function;
    size_t from = text.find("[T = ");
    std::string_view type = from == text.npos ? text : text.substr(from + 5, text.size() - from - 6);
    throw std::runtime_error(fmt::format("a reference to {} {} is empty or its object was destroyed",
                                         std::string_view("AEIOU").find(type[0]) == text.npos ? "a" : "an",
                                         type));
}
