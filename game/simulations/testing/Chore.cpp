#include "game/simulations/testing/Chore.h"

#include <algorithm>
#include <cstdlib>

static std::vector<Chore*>& List() {
    static std::vector<Chore*> list;
    return list;
}

// In an order that doesn't depend on the linker, so that a seed produces the same days in every build
Chore::Chore(std::string name, Shares shares, Routine (*work)(Worker& me))
    : name(std::move(name)), shares(shares), work(work) {
    if (const char* wanted = std::getenv("EGGSHIFT_CHORES")) {
        if (("," + std::string(wanted) + ",").find("," + this->name + ",") == std::string::npos) return;
        this->shares = {1, 1, 1};
    }
    auto after = std::ranges::find_if(List(), [&](Chore* each) { return each->name > this->name; });
    List().insert(after, this);
}

const std::vector<Chore*>& Chore::All() { return List(); }
