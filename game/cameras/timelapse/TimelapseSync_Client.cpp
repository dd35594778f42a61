#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/jobs/Job.h"
#include "engine/objects/GameObject.h"
#include "game/cameras/timelapse/TimelapseSync.h"

#include <algorithm>
#include <filesystem>

static PeerLocal<Event<FrameKey>> s_received;
Event<FrameKey>& TimelapseSync::ClientFrameReceived() { return *s_received; }

// Folders

std::string TimelapseSync::CacheRoot() {
    const std::string& data = Peer::Current().options.dataFolder;
    return data.empty() ? "" : data + "/timelapse_cache";
}

// The id from the server becomes the name of a folder only if it is valid.
std::string TimelapseSync::ClientCacheDir() {
    const TimelapseSync* sync = Instance();
    bool isKnown = sync && !sync->IsServer() && IsRandomId(sync->_timelapseId.Get()) && !CacheRoot().empty();
    return isKnown ? CacheRoot() + "/" + sync->_timelapseId.Get() : "";
}

// The worlds that were played last keep their pictures, but each session keeps only one world's: a server that names
// one world after another must not push out all the others.
void TimelapseSync::TouchAndPruneCaches(const std::string& current) {
    namespace fs = std::filesystem;
    constexpr size_t KeepCachedWorlds = 3;
    try {
        std::string former = std::exchange(_cache, current);
        if (!former.empty() && former != current) fs::remove_all(former);
        fs::create_directories(current);
        fs::last_write_time(current, fs::file_time_type::clock::now());
        std::vector<std::pair<fs::file_time_type, fs::path>> folders;
        for (const fs::directory_entry& entry : fs::directory_iterator(CacheRoot()))
            if (entry.is_directory()) folders.emplace_back(entry.last_write_time(), entry.path());
        std::ranges::sort(folders, std::greater());
        for (size_t i = KeepCachedWorlds; i < folders.size(); ++i) fs::remove_all(folders[i].second);
    } catch (const std::exception& error) {
        LogError("[TimelapseSync] Cache cleanup failed: {}", error.what());
    }
}

// Hundreds of days fit, but a server that never stops sending must not fill the disk, or the folder with tiny files.
static bool HasRoom(const std::string& folder) {
    constexpr uintmax_t MostOfAWorld = 1 << 30; // bytes
    uintmax_t used = 0;
    size_t count = 0;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error))
        if (uintmax_t size = entry->file_size(error); !error) used += size, ++count;
    return used < MostOfAWorld && count < TimelapseSync::MostPictures;
}

// What the server has

void TimelapseSync::OnClientStart() {
    if (!IsServer() && !CacheRoot().empty()) Send<&TimelapseSync::CmdHello>();
}

void TimelapseSync::TargetManifest(Connection&, std::string timelapseId, std::vector<int> days,
                                   std::vector<int> hours, std::vector<uint32_t> uids) {
    if (!IsRandomId(timelapseId) || CacheRoot().empty() || _writing) return;
    std::string folder = CacheRoot() + "/" + timelapseId;
    TouchAndPruneCaches(folder);

    std::vector<FrameKey> cached = TimelapseStore::List(folder), missing;
    std::vector<FrameKey> onServer = Keys(days, hours, uids);
    std::ranges::sort(onServer);
    for (FrameKey key : cached)
        if (!std::ranges::binary_search(onServer, key)) TimelapseStore::Delete(folder, key);
    std::ranges::set_difference(onServer, cached, std::back_inserter(missing));
    LogInfo("[TimelapseSync] Manifest has {} picture(s), {} already here, fetching {}", onServer.size(),
            onServer.size() - missing.size(), missing.size());
    if (missing.empty()) return;
    KeyLists keys(missing);
    Send<&TimelapseSync::CmdRequest>(keys.days, keys.hours, keys.uids);
}

void TimelapseSync::TargetFrameChunk(Connection&, int day, int hour, uint32_t uid, int total, int offset,
                                     Bytes data) {
    constexpr int MostBytes = 16 << 20; // of a picture; the server can't claim more memory
    if (total < 1 || total > MostBytes) return;
    FrameKey key{day, hour, uid};
    if (TimelapseStore::TryParse(TimelapseStore::FileName(key)) != key) return; // nobody would find it again
    if (offset == 0) _arriving = {key, size_t(total), {}};
    Bytes& bytes = _arriving.bytes;
    if (_arriving.key != key || _arriving.total != size_t(total) || offset != int(bytes.size())) return;
    if (data.size() > _arriving.total - bytes.size()) return;
    bytes.insert(bytes.end(), data.begin(), data.end());
    if (bytes.size() < _arriving.total) return;

    // A server must not fill the memory with more than the disk can keep up with.
    constexpr size_t MostWaiting = 100;
    size_t waitingBytes = bytes.size();
    for (const Arrived& each : _arrived) waitingBytes += each.jpg.size();
    if (_arrived.size() < MostWaiting && waitingBytes <= MostBytes)
        _arrived.push_back({ClientCacheDir(), key, std::move(bytes)});
    _arriving = {};
    StoreNext();
}

// One at a time, in the background, because the game must not wait for a disk.
void TimelapseSync::StoreNext() {
    if (_writing || _arrived.empty()) return;
    auto [folder, key, jpg] = std::move(_arrived.front());
    _arrived.pop_front();
    if (folder.empty() || folder != ClientCacheDir()) return StoreNext(); // another world was loaded
    std::error_code ignored;
    if (!std::filesystem::exists(folder, ignored)) TouchAndPruneCaches(folder);
    _storing = key;
    _writing = true;
    RunInBackground(
        *this,
        [folder = folder, key = key, jpg = std::move(jpg)] {
            return HasRoom(folder) && TimelapseStore::Write(folder, key, jpg);
        },
        [this, folder = folder, key = key](const bool* written) {
            _writing = false;
            if (!std::exchange(_storing, {}))
                TimelapseStore::Delete(folder, key); // dropped while it was being written
            else if (written && *written)
                ClientFrameReceived().Raise(key);
            StoreNext();
        });
}

void TimelapseSync::Drop(const std::function<bool(FrameKey)>& isGone) {
    if (isGone(_arriving.key)) _arriving = {};
    std::erase_if(_arrived, [&](const Arrived& each) { return isGone(each.key); });
    if (_storing && isGone(*_storing)) _storing.reset();
}

// What the server drops

void TimelapseSync::RpcDiscard(std::vector<int> days, std::vector<int> hours, std::vector<uint32_t> uids) {
    if (IsServer()) return;
    std::string folder = ClientCacheDir();
    for (FrameKey key : Keys(days, hours, uids)) {
        Drop([key](FrameKey each) { return each == key; });
        if (!folder.empty()) TimelapseStore::Delete(folder, key);
    }
}

void TimelapseSync::RpcRewind(int day) {
    if (IsServer()) return;
    Drop([day](FrameKey key) { return key.day >= day; });
    if (std::string folder = ClientCacheDir(); !folder.empty()) TimelapseStore::DeleteFromDay(folder, day);
}
