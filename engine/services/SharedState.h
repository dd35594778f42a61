// What the users of a SharedPlatform share: a file that only one of them can change at a time, under a lock.
#pragma once

#include "engine/data/FileLock.h"
#include "engine/data/Type.h"
#include "engine/services/PlayersPlatform.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <vector>

struct SharedText {
    std::string key, value;
    RECORD(SharedText);
};

struct SharedInvitation {
    uint64_t from = 0, lobby = 0;
    RECORD(SharedInvitation);
};

struct SharedUser {
    uint64_t id = 0;
    std::string name, circle; // of friends
    std::vector<std::string> achievements;
    std::vector<SharedText> stats, floatStats;

    // While a program is playing as this user.
    uint32_t app = 0;
    std::vector<SharedText> presence;
    std::vector<SharedInvitation> invitations;
    RECORD(SharedUser);
};

struct SharedLobby {
    uint64_t id = 0, owner = 0;
    LobbyType type = LobbyType::Private;
    bool joinable = true;
    int seats = 0;
    int version = 0; // of its data
    std::vector<uint64_t> members, invited;
    std::vector<SharedText> data;
    RECORD(SharedLobby);
};

struct SharedScore {
    uint64_t user = 0;
    int score = 0;
    std::vector<int> details;
    RECORD(SharedScore);
};

struct SharedBoard { // scores in the order they were achieved
    uint64_t id = 0;
    std::string name;
    std::vector<SharedScore> scores;
    RECORD(SharedBoard);
};

struct SharedState {
    // As long as real ones, so that any code that truncates them shows.
    uint64_t lastUser = 70'000'000'000'000'000, lastLobby = 100'000'000'000'000'000, lastBoard = 0;
    std::vector<SharedUser> users;
    std::vector<SharedLobby> lobbies;
    std::vector<SharedBoard> boards;
    RECORD(SharedState);
};

class SharedFile {
public:
    explicit SharedFile(std::string folder) : _folder(std::move(folder)) {}

    SharedState state; // as last read
    SharedUser self;   // who is playing here; without an id, nobody yet

    void Read();
    void Change(const std::function<void(SharedState&)>& change); // reads, changes and writes it as one step

    // Each user holds a lock for as long as their program runs; the kernel releases it at the end. Null if
    // somebody else has it.
    std::unique_ptr<FileLock> LockUser(uint64_t user) const;

private:
    const std::string _folder;
    std::string _text;      // as last read
    bool _isBroken = false; // if the text makes no sense
};

void SignOut(SharedState& state, uint64_t user); // and out of all lobbies

auto* FindById(auto& list, uint64_t id) {
    auto found = std::find_if(list.begin(), list.end(), [&](const auto& each) { return each.id == id; });
    return found == list.end() ? nullptr : &*found;
}
bool Contains(const auto& list, const auto& value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}
std::string TextOf(const std::vector<SharedText>& texts, const std::string& key);
void SetText(std::vector<SharedText>& texts, const std::string& key, const std::string& value);
