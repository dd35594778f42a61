#include "game/save/SaveManager.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"
#include "engine/jobs/Job.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/economy/FinanceManager.h"
#include "game/notices/Tips.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveFile.h"
#include "game/save/SavePart.h"
#include "game/save/SaveSlots.h"
#include "game/save/UnsavedDay.h"
#include "game/save/WorldFormat.h"
#include "game/services/LocalPlayerIdentity.h"
#include "game/session/JoinSync.h"
#include "game/session/WorldSeed.h"
#include "game/settings/DebugConsole.h"

#include <algorithm>
#include <filesystem>

COMPONENT_CLASS(SaveManager) {}

namespace {
PeerLocal<Event<>> s_groundItemsRestored;
PeerLocal<Event<int>> s_checkpointBegins;

// What the file says about the world as a whole. The seed is read before the world is created, see SaveSlots.
std::optional<int> CaptureFormat() { return WorldFormat::Current(); }
PeerLocal<int> s_dayToWrite;
std::optional<int> CaptureDay() { return *s_dayToWrite; }
std::optional<int> CaptureSeed() { return WorldSeed::IsKnown() ? WorldSeed::Value() : 0; }
std::optional<bool> CaptureHasSeed() { return WorldSeed::IsKnown() && !WorldSeed::IsLegacy(); }
template <class T>
void IsReadElsewhere(const T*) {}

SavePart s_format(SaveMember::format, &CaptureFormat, &IsReadElsewhere<int>);
SavePart s_day(SaveMember::dayNumber, &CaptureDay, &IsReadElsewhere<int>);
SavePart s_seed(SaveMember::worldSeed, &CaptureSeed, &IsReadElsewhere<int>);
SavePart s_hasSeed(SaveMember::hasWorldSeed, &CaptureHasSeed, &IsReadElsewhere<bool>);

std::string_view NameOf(SaveMember member) { return TypeOf<SaveMember>().Names()[size_t(member)]; }

using Members = std::vector<std::pair<SaveMember, SavePart::WriteText>>;

Members CaptureWorld() {
    Members members;
    for (SaveMember member : SaveOrder::Capture())
        if (const SavePart* part = SavePart::Of(member))
            if (SavePart::WriteText text = part->Capture()) members.emplace_back(member, std::move(text));
    std::sort(members.begin(), members.end(), [](auto& a, auto& b) { return a.first < b.first; });
    return members;
}

// The next save replaces the file without touching other links to it. Not all disks support links.
std::error_code Copy(const std::string& path, const std::string& copy) {
    std::error_code error, ignored;
    std::filesystem::create_hard_link(path, copy, error);
    if (error) std::filesystem::copy_file(path, copy, error);
    if (error) std::filesystem::remove(copy, ignored); // an incomplete copy
    return error;
}

std::string WriteWorld(const Members& members) {
    std::string text = "{";
    for (auto& [member, write] : members) {
        if (text.size() > 1) text += ',';
        text += fmt::format("\"{}\":", NameOf(member));
        text += write();
    }
    return text + "}";
}
}

bool SaveManager::LoadInProgress() { return Instance() && Instance()->_loading; }
float SaveManager::LoadProgress() { return Instance() ? Instance()->_loadProgress : 1; }
std::string_view SaveManager::Reloading() { return Instance() ? Instance()->_reloading : ""; }
int SaveManager::Today() { return Instance() ? Instance()->_currentDay : 0; }
Event<>& SaveManager::GroundItemsRestored() { return *s_groundItemsRestored; }
Event<int>& SaveManager::CheckpointBegins() { return *s_checkpointBegins; }

void SaveManager::Awake() {
    *s_instance = this;
    DebugConsole::RegisterCommand("reload", [](std::string_view which) {
        if (!NetworkServer::IsActive() || !Instance()) return;
        which == "baseline" ? Instance()->LoadBaseline() : Instance()->LoadCheckpoint();
    });
}

// Saving

bool SaveManager::HasBaseline() const {
    return SaveSlots::KeepsFiles() && FileExists(SaveSlots::BaselinePath(SaveSlots::Current().selectedSlot));
}

// A session that has ended leaves an empty world behind, which must not replace the one in the file.
void SaveManager::SaveCheckpoint() {
    SERVER_ONLY();
    if (_loading) return; // the world that would be saved is being replaced
    ++_currentDay;
    _saved = false;
    CheckpointBegins().Raise(SaveSlots::Current().selectedSlot);
    if (!SaveSlots::KeepsFiles()) return;
    _writing = StartRoutine(
        WriteSnapshot(SaveSlots::WorldPath(SaveSlots::Current().selectedSlot), _currentDay, true));
}

void SaveManager::EnsureBaseline() {
    SERVER_ONLY();
    if (!SaveSlots::KeepsFiles() || HasBaseline() || IsSaving()) return;
    _writing =
        StartRoutine(WriteSnapshot(SaveSlots::BaselinePath(SaveSlots::Current().selectedSlot), 0, false));
}

SlotSaveMeta SaveManager::MetaOf(int dayNumber, const FinanceSaveData& finance) {
    int64_t balance = 0; // of the whole crew
    for (const PlayerAccount& account : finance.accounts) balance += account.balance;
    return {dayNumber + 1, int(std::min<int64_t>(balance, INT32_MAX)), SaveSlots::SaveVersion};
}

SlotSaveMeta SaveManager::MetaOf(const Json& world) {
    FinanceSaveData finance;
    if (const Json* saved = world.Find(NameOf(SaveMember::finance)))
        TypeOf<FinanceSaveData>().ReadJson(*saved, &finance, {});
    return MetaOf(DayOf(world), finance);
}

static FinanceSaveData Finance() {
    const FinanceManager* finance = FinanceManager::Instance();
    return finance ? finance->GetSaveData() : FinanceSaveData();
}

// The world is captured at once; the rest happens in the background.
Routine SaveManager::WriteSnapshot(std::string path, int dayNumber, bool writeMeta) {
    if (!WorldSeed::IsKnown()) LogError("[SaveManager] saving with no world seed");
    *s_dayToWrite = dayNumber;
    Members members = CaptureWorld();
    SlotSaveMeta meta = MetaOf(dayNumber, Finance());
    std::string metaPath = SaveSlots::MetaPath(SaveSlots::Current().selectedSlot);
    std::string nightBefore = SaveSlots::NightBeforePath(SaveSlots::Current().selectedSlot);

    if (writeMeta) KeepForeign(path);
    bool keepsNight = writeMeta && !_wholeWorld.empty() && StampOf(path) == _wholeWorld;
    size_t size = 0;
    Job writing([&, file = SaveFile::Current(), host = SaveFile::LocalHostId()] {
        std::string world = WriteWorld(members);
        members.clear(); // here, as freeing it all could take a whole frame
        size = world.size();
        std::string lastNight = nightBefore + ".tmp"; // until the new save is written
        std::error_code ignored;
        std::filesystem::remove(lastNight, ignored);
        if (keepsNight) Copy(path, lastNight);
        file.Write(path, world, host);
        std::filesystem::rename(lastNight, nightBefore, ignored);
        if (writeMeta) ReplaceFile(metaPath, AsBytes(ToJson(meta)));
    });
    co_await Until{[&] { return writing.IsDone(); }};
    if (writeMeta) _saved = !writing.Failed();
    if (writing.Failed()) {
        LogError("[SaveManager] Save failed: {}", writing.Error());
        co_return;
    }
    if (writeMeta) {
        _knownWorld = _wholeWorld = StampOf(path);
        UnsavedDay::ServerEnd();
    }
    RunRecord::Write(true);
    LogInfo("[SaveManager] Saved to {} ({}KB)", path, size / 1024);
    if (writeMeta)
        LogInfo("[SaveManager] Checkpoint saved (Day {})", dayNumber);
    else
        LogInfo("[SaveManager] Day-zero baseline captured");
}

// Loading

SaveManager::Loading::Loading(SaveManager& manager, const char* reloading) : manager(manager) {
    manager._loading = true;
    manager._reloading = reloading;
    manager._loadProgress = 0;
    manager._hasLosses = false;
}

SaveManager::Loading::~Loading() {
    if (!manager) return;
    manager->_loadProgress = 1;
    manager->_reloading = "";
    manager->_loading = false;
}

void SaveManager::Load() { StartRoutine(LoadAsync()); }

Routine SaveManager::LoadAsync() {
    Loading loading(*this);
    const SaveSlots& slots = SaveSlots::Current();
    std::string lastNight = SaveSlots::WorldPath(slots.selectedSlot);
    _knownWorld = StampOf(lastNight);
    for (const std::string& path : slots.Unreadable()) KeepDamaged(path);
    if (slots.Readable().empty()) { // the world starts from scratch, with a new first day
        std::error_code ignored;
        std::filesystem::remove(SaveSlots::BaselinePath(slots.selectedSlot), ignored);
    }

    File file{.path = slots.Readable()};
    if (!file.path.empty()) co_await ReadWorld(&file);
    _sealedToHost = file.sealedToHost;
    if (file.world) {
        co_await WaitForGeneratedParts();
        co_await RestoreParts(&file, SaveOrder::Load());
        EndRestoring(file.path);
        _saved = true;
        LogInfo("[SaveManager] Load complete");
    } else {
        // The world keeps its scene's initial state.
        if (!file.path.empty()) KeepDamaged(file.path); // it could be read a moment ago
        RunRecord::ServerBeginUnreadable(slots.selectedSlot);
        // All tips would otherwise wait for their history, even if the file with it is lost.
        co_await SavePart::Of(SaveMember::tips)->Restore(nullptr, {});
    }
    if (file.world && file.path == lastNight) co_return UnsavedDay::ServerCheck();
    SaveSlots::WriteMeta(slots.selectedSlot, MetaOf(_currentDay, Finance())); // it describes the lost night
    Tips::ShowUnremembered(file.world && file.path == SaveSlots::NightBeforePath(slots.selectedSlot)
                               ? "Tip_SaveNightLost"
                               : "Tip_SaveLost");
}

// The host's id can differ from the one in the file, if Steam is running now but wasn't then, or the other way round.
// Ids are numbers; a name is a text, even if it looks like a number.
static bool Holds(const Json& value, const std::string& id) {
    auto holds = [&](const Json& each) { return Holds(each, id); };
    if (value.IsList()) return std::ranges::any_of(value.Elements(), holds);
    if (value.IsObject())
        return std::ranges::any_of(value.GetMembers(), holds, &Json::Members::value_type::second);
    return value.IsNumber() && value.Dump() == id;
}
static Json Renamed(const Json& value, const std::string& former, uint64_t now) {
    if (!value.IsList() && !value.IsObject()) return Holds(value, former) ? Json(now) : value;
    Json changed = value.IsList() ? Json::List() : Json::Object();
    if (value.IsList())
        for (const Json& each : value.Elements()) changed.Add(Renamed(each, former, now));
    else
        for (const auto& [name, each] : value.GetMembers()) changed.Append(name, Renamed(each, former, now));
    return changed;
}

// Reads the day too, which others need early.
Routine SaveManager::ReadWorld(File* file) {
    if (file->path == SaveSlots::WorldPath(SaveSlots::Current().selectedSlot)) {
        _knownWorld = StampOf(file->path);
        _wholeWorld.clear();
    }
    uint64_t player = LocalPlayerIdentity::GetId(), otherId = LocalPlayerIdentity::GetOtherId();
    Job reading([=, codec = SaveFile::Current(), host = SaveFile::LocalHostId()] {
        SaveFile::ReadResult read = codec.Read(file->path, host);
        file->error = read.error;
        file->sealedToHost = read.sealedToHost;
        if (!read.ok) return;
        Json world = WorldFormat::Parse(read.json);
        if (otherId != 0 && !Holds(world, std::to_string(player)))
            world = Renamed(world, std::to_string(otherId), player);
        file->world = std::make_shared<Json>(std::move(world));
    });
    co_await Until{[&] { return reading.IsDone(); }};
    if (reading.Failed()) file->error = reading.Error();
    if (!file->world) {
        LogError("[SaveManager] can't load {}: {}", std::filesystem::path(file->path).filename().string(),
                 file->error);
        co_return;
    }
    _currentDay = DayOf(*file->world);
}

int SaveManager::DayOf(const Json& world) {
    const Json& day = world["dayNumber"];
    bool isDay = day.IsNumber() && day.GetKind() != Json::Kind::Real;
    return isDay ? int(std::clamp<int64_t>(day.AsInteger(), 0, 1000000)) : 0;
}

Routine SaveManager::WaitForGeneratedParts() {
    std::vector<GeneratedPart*> generated = GameObject::FindAll<GeneratedPart>();
    co_await Until{[&] {
        return std::all_of(generated.begin(), generated.end(),
                           [](GeneratedPart* part) { return part->IsInitialized(); });
    }};
}

static Routine TryRestore(const SavePart* part, const Json* data, SavePart::Progress progress,
                          std::string* error) {
    try {
        co_await part->Restore(data, progress);
    } catch (const std::exception& problem) {
        *error = problem.what();
    }
}

// If a part fails, only that part is lost, and starts as in a new world.
Routine SaveManager::RestoreParts(const File* file, std::span<const SaveMember> order) {
    constexpr float MostOfIt = 0.95f; // the egg takes nearly all of the time
    std::string steps;
    for (SaveMember member : order) {
        const SavePart* part = SavePart::Of(member);
        if (!part) continue;
        double begin = Time::Unscaled();
        auto show = [this, member](float progress) {
            if (member == SaveMember::egg) _loadProgress = MostOfIt * progress;
        };
        std::string error;
        co_await TryRestore(part, file->world->Find(NameOf(member)), show, &error);
        if (!error.empty()) {
            ReportLoss(fmt::format("[SaveManager] '{}' could not be restored: {}", NameOf(member), error));
            co_await TryRestore(part, nullptr, show, &error);
        }
        if (member == SaveMember::groundItems) GroundItemsRestored().Raise();
        if (double seconds = Time::Unscaled() - begin; seconds >= 0.05)
            steps += fmt::format("{}{} {:.1f}s", steps.empty() ? "" : ", ", NameOf(member), seconds);
    }
    if (!steps.empty()) LogInfo("[SaveManager] Load steps: {}", steps);
}

void SaveManager::ReportLoss(std::string_view what) {
    LogError("{}", what);
    if (LoadInProgress()) Instance()->_hasLosses = true;
}

void SaveManager::EndRestoring(const std::string& path) {
    if (_hasLosses) {
        KeepDamaged(path);
        Tips::ShowUnremembered("Tip_SaveDamaged");
    } else if (path == SaveSlots::WorldPath(SaveSlots::Current().selectedSlot)) {
        _wholeWorld = _knownWorld;
    }
}

std::string SaveManager::KeepAside(const std::string& path, const char* why) {
    std::error_code error;
    if (!std::filesystem::exists(path, error)) {
        LogWarning("[SaveManager] no save file at {}", path);
        return "";
    }
    std::string kept;
    for (int number = 1; kept.empty() || std::filesystem::exists(kept, error); ++number)
        kept = fmt::format("{}.{}-{}", path, why, number);
    error = Copy(path, kept);
    if (error) std::filesystem::rename(path, kept, error); // it can't even be read
    if (!error) return kept;
    LogError("[SaveManager] couldn't set {} aside: {}", path, error.message());
    return "";
}

void SaveManager::KeepDamaged(const std::string& path) {
    std::string kept = KeepAside(path, "damaged");
    if (kept.empty()) return;
    LogWarning("[SaveManager] kept the unreadable file as {}", kept);
}

std::string SaveManager::StampOf(const std::string& path) {
    std::error_code error;
    auto time = std::filesystem::last_write_time(path, error).time_since_epoch().count();
    return error ? "" : std::to_string(time);
}

// If two programs play the same slot, neither loses its days.
void SaveManager::KeepForeign(const std::string& path) {
    if (!FileExists(path) || StampOf(path) == _knownWorld) return;
    LogWarning("[SaveManager] kept another program's save as {}", KeepAside(path, "other"));
}
