#include "engine/services/SharedState.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"

#include <filesystem>
#include <fstream>

DESCRIBE_RECORD(SharedText, key, value)
DESCRIBE_RECORD(SharedInvitation, from, lobby)
DESCRIBE_RECORD(SharedUser, id, name, circle, achievements, stats, floatStats, app, presence, invitations)
DESCRIBE_RECORD(SharedLobby, id, owner, type, joinable, seats, version, members, invited, data)
DESCRIBE_RECORD(SharedScore, user, score, details)
DESCRIBE_RECORD(SharedBoard, id, name, scores)
DESCRIBE_RECORD(SharedState, lastUser, lastLobby, lastBoard, users, lobbies, boards)

std::unique_ptr<FileLock> SharedFile::LockUser(uint64_t user) const {
    auto lock = std::make_unique<FileLock>(fmt::format("{}/user-{}", _folder, user));
    return lock->IsHeld() ? std::move(lock) : nullptr;
}

void SharedFile::Read() {
    std::string path = _folder + "/platform.json", text;
    try {
        if (FileExists(path)) text = ReadTextFile(path);
        if (text == _text) return;
        _isBroken = false;
        state = text.empty() ? SharedState() : FromJson<SharedState>(text, "platform.json");
    } catch (const std::runtime_error& error) {
        if (!std::exchange(_isBroken, true)) LogWarning("[SharedPlatform] starts over: {}", error.what());
        state = {};
    }
    _text = std::move(text);
}

void SharedFile::Change(const std::function<void(SharedState&)>& change) {
    FileLock lock(_folder + "/lock", FileLock::IfTaken::Wait);
    Read();
    std::string path = _folder + "/platform.json", next = path + ".tmp";
    std::error_code error;
    // It holds everything that its users have earned, and somebody might be able to repair it.
    if (std::exchange(_isBroken, false)) std::filesystem::rename(path, path + ".corrupt", error);

    // If a user's lock is free, their program has crashed.
    std::vector<uint64_t> gone;
    for (const SharedUser& user : state.users) {
        if (user.app == 0 || user.id == self.id) continue;
        if (LockUser(user.id)) gone.push_back(user.id);
    }
    for (uint64_t user : gone) SignOut(state, user);
    if (self.id != 0 && !FindById(state.users, self.id)) { // the file was broken, and starts over
        state.users.push_back(self);
        state.lastUser = std::max(state.lastUser, self.id);
    }

    change(state);
    _text = ToJson(state);
    std::ofstream file(next);
    file << _text;
    file.close();
    // A full disk must not cost what is already there.
    if (file) std::filesystem::rename(next, path, error);
    if (!file || error) LogError("[SharedPlatform] cannot write {}", path);
}

void SignOut(SharedState& state, uint64_t user) {
    if (SharedUser* found = FindById(state.users, user))
        found->app = 0, found->presence.clear(), found->invitations.clear();
    for (SharedLobby& lobby : state.lobbies) {
        std::erase(lobby.members, user);
        if (lobby.owner == user && !lobby.members.empty()) lobby.owner = lobby.members.front();
    }
    std::erase_if(state.lobbies, [](const SharedLobby& lobby) { return lobby.members.empty(); });
}

std::string TextOf(const std::vector<SharedText>& texts, const std::string& key) {
    for (const SharedText& text : texts)
        if (text.key == key) return text.value;
    return "";
}

void SetText(std::vector<SharedText>& texts, const std::string& key, const std::string& value) {
    std::erase_if(texts, [&](const SharedText& text) { return text.key == key; });
    if (!value.empty()) texts.push_back({key, value});
}
