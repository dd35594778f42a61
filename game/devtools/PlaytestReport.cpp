#include "game/devtools/PlaytestReport.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"
#include "game/save/SavePart.h"

DESCRIBE_RECORD(PlaytestSaveData, saveId, playSeconds, stepIndex, stepSeconds)

namespace {
enum class Role { None, Host, Client };
struct Recorder {
    Role role = Role::None; // none while no report runs
    std::optional<PlaytestSaveData> save;
};
PeerLocal<Recorder> s_recorder;

PlaytestSaveData NewRecord(int stepIndex) {
    std::array<uint8_t, 16> id;
    FillWithSecretBytes(id);
    return {.saveId = fmt::format("{:02x}", fmt::join(id, "")), .stepIndex = stepIndex};
}

void Begin(Role role) {
    *s_recorder = {.role = role};
    NOT_BUILT("playtest reports");
}
}

void PlaytestReport::BeginHost(bool newGame) {
    Begin(Role::Host);
    if (newGame) s_recorder->save = NewRecord(0);
}

void PlaytestReport::BeginClient() { Begin(Role::Client); }

void PlaytestReport::ConnectFailed() {
    if (s_recorder->role == Role::Client) s_recorder->role = Role::None;
}

void PlaytestReport::End(std::string_view) { s_recorder->role = Role::None; }

bool PlaytestReport::IsHost() { return s_recorder->role == Role::Host && NetworkServer::IsActive(); }

std::optional<PlaytestSaveData> PlaytestReport::ServerCollectSaveData() { return s_recorder->save; }

void PlaytestReport::ServerLoadSaveData(const std::optional<PlaytestSaveData>& data) {
    s_recorder->save = data && !data->saveId.empty() ? *data : NewRecord(-1);
}

void PlaytestReport::StepFinished(int index, std::string_view, std::string_view, int, std::string_view) {
    if (!IsHost() || !s_recorder->save) return;
    s_recorder->save->stepIndex = index + 1;
    s_recorder->save->stepSeconds = 0;
}

static void Restore(const PlaytestSaveData* data) {
    PlaytestReport::ServerLoadSaveData(data ? std::optional(*data) : std::nullopt);
}
static SavePart s_save(SaveMember::playtest, &PlaytestReport::ServerCollectSaveData, &Restore);
