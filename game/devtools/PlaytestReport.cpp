/*
 * Records one session at a time for each peer and hands its report to PlaytestUploader. Begin ends
 * a session still running, fills in what is known at the start and writes a first snapshot; Tick
 * then measures frames, crew and world, and End completes the report and queues it. Finish
 * computes the derived figures for both End and Snapshot. The record in Recorder::save belongs to
 * the host's world rather than to the session: it goes into the savegame and comes back through
 * the SavePart at the bottom.
 */
#include "game/devtools/PlaytestReport.h"

#include "engine/data/Crypto.h"
#include "engine/data/Format.h"
#include "engine/data/Machine.h"
#include "engine/data/Preferences.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/devtools/FrameTimes.h"
#include "game/devtools/PlaytestLog.h"
#include "game/devtools/PlaytestUploader.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/session/Version.h"
#include "game/settings/DebugConsole.h"
#include "game/settings/Settings.h"

#include <fmt/ranges.h>

DESCRIBE_RECORD(PlaytestSaveData, saveId, playSeconds, stepIndex, stepSeconds)

namespace PlaytestReport {
namespace {

constexpr int CleanSessionSampleOneIn = 10;

// One session, from its beginning to its end.
struct Session {
    Report report;
    PrivateTexts privateTexts;
    // Holds references to the two members above, so it has to stay below them: it is then made
    // after them and destroyed before them.
    PlaytestLog log{report, privateTexts};
    double start = Time::Unscaled();
    bool suppressed = false;
    bool startCaptured = false; // where the host's world was at the start
    // Together they give an average weighted by time: a minute alone and a minute with three
    // players are 240 / 120 = 2.
    double crewSeconds = 0, crewWeighted = 0;
    float uncounted = 0; // seconds that the world's record doesn't have yet
    FrameTimes frames;

    double Seconds() const { return Time::Unscaled() - start; }
};
struct Recorder {
    std::unique_ptr<Session> current;
    std::optional<PlaytestSaveData> save; // of the host's world; outlives the report
    int connectFailures = 0;              // since the last report began
};
PeerLocal<Recorder> s_recorder;

std::string NewId() {
    std::array<uint8_t, 16> id;
    FillWithSecretBytes(id);
    // Two digits for each byte, with a leading zero where needed, so an id always has 32.
    return fmt::format("{:02x}", fmt::join(id, ""));
}

std::string InstallId() {
    constexpr const char* name = "playtest_install_id";
    Preferences& preferences = Peer::Current().GetPreferences();
    if (const std::string* known = preferences.Find(name); known && !known->empty()) return *known;
    std::string id = NewId();
    preferences.Set(name, id);
    // Written at once, so that a crash later in the session doesn't cost this machine its id.
    preferences.Flush();
    return id;
}

Tech DescribeMachine() {
    const Machine& machine = Machine::This();
    const Graphics::Device& graphics = Graphics::GetDevice();
    return {.gpu = graphics.name,
            .cpu = machine.processor,
            .os = machine.system,
            .graphicsApi = graphics.version,
            .gpuMemMB = graphics.memoryMB,
            .cores = machine.cores,
            .ramMB = machine.memoryMB,
            .screenW = int(Screen::Size().x),
            .screenH = int(Screen::Size().y)};
}

SettingsSnapshot DescribeSettings() {
    const Settings* settings = SettingsManager::Current();
    if (!settings) return {};
    return {.language = settings->language,
            .fullscreenMode = settings->fullscreenMode,
            .resolutionW = settings->resolutionWidth,
            .resolutionH = settings->resolutionHeight,
            .vSync = settings->vSyncIndex,
            .antiAliasing = settings->antiAliasingIndex,
            .ambientOcclusion = settings->ambientOcclusionIndex,
            .shadows = settings->shadowsIndex,
            .volumetrics = settings->volumetricsQuality,
            .pushToTalk = settings->pushToTalk,
            .showTips = settings->showTips,
            .mouseSensitivity = settings->mouseSensitivity};
}

// Today counts from 0, so the first day is told as 1, and 0 means that there is no SaveManager.
int CurrentDay() { return SaveManager::Instance() ? SaveManager::Today() + 1 : 0; }
// -1 stands for no manager, because 0 is the first step.
int CurrentStep() { return DailyTaskManager::Instance() ? DailyTaskManager::Instance()->StepIndex() : -1; }
float SaveHours() { return s_recorder->save ? s_recorder->save->playSeconds / 3600 : 0; }

void Begin(const char* role) {
    // Has to come before save is reset: the old report still takes its hours and step time from
    // that record.
    End("restarted");
    s_recorder->current = std::make_unique<Session>();
    s_recorder->save.reset();
    Report& report = s_recorder->current->report;
    report.sessionId = NewId();
    report.installId = InstallId();
    report.build = ApplicationVersion();
    report.role = role;
    report.startedUtc = FormatValue(UtcTime(), "yyyy-MM-dd HH:mm:ss");
    // Failures from before this session go into its report, and the count starts again.
    report.connectFailures = std::exchange(s_recorder->connectFailures, 0);
    report.tech = DescribeMachine();
    report.settings = DescribeSettings();
    // The cheats may have been unlocked before this session, so the new log has to be told.
    NoteCheatState();
    // Something is on record from the start, even if End is never reached; endedCleanly is set
    // only there.
    PlaytestUploader::WriteSnapshot(report);
}

void MeasureCrew(Session& session, float seconds) {
    int players = GameManager::Instance() ? GameManager::PlayerCount() : 0;
    if (players <= 0) return;
    Report& report = session.report;
    // Only players beyond the largest crew so far count as joins, so this has to precede the next
    // line. From 2 to 4 players are 2 joins; if one leaves and comes back, that adds none. The
    // crew that is there at first isn't counted.
    if (report.crewMax > 0) report.joins += Max(players - report.crewMax, 0);
    report.crewMax = Max(report.crewMax, players);
    session.crewSeconds += seconds;
    session.crewWeighted += seconds * float(players);
    // The session's log removes these names from its lines, so they are gathered all the time, as
    // players can join late.
    for (const PlayerController* player : GameManager::GetKnownPlayers())
        if (session.privateTexts.Add(player->steamName))
            PlaytestUploader::KeepPrivate(report, player->steamName);
}

void MeasureWorld(Session& session, float seconds) {
    std::optional<PlaytestSaveData>& save = s_recorder->save;
    // A world that brought no record gets one here, so the report always has a saveId from now on.
    if (!save) save = {.saveId = NewId()};
    Report& report = session.report;
    // Done once, and again after ServerLoadSaveData clears the flag, so that the start values are
    // those of the loaded world.
    if (!std::exchange(session.startCaptured, true)) {
        report.saveId = save->saveId;
        report.dayStart = CurrentDay();
        report.stepStart = CurrentStep();
        report.saveHoursStart = SaveHours();
    }
    session.uncounted += seconds;
    if (session.uncounted < 1) return; // added frame by frame, a float stops growing after days
    // Hands over a second or more at a time. At 262144 seconds, about three days, a float moves in
    // steps of 1/32, and a frame of 0.01 seconds would be rounded away.
    float passed = std::exchange(session.uncounted, 0);
    save->playSeconds += passed;
    const DailyTaskManager* orders = DailyTaskManager::Instance();
    if (!orders) return;
    // The time is reset before the next line adds to it, so what has just passed counts for the
    // new step. After the last step there is no current one, and nothing is added.
    if (orders->StepIndex() != save->stepIndex) save->stepIndex = orders->StepIndex(), save->stepSeconds = 0;
    if (orders->CurrentStep()) save->stepSeconds += passed;
}

void DescribeOrders(Report& report) {
    const DailyTaskManager* orders = DailyTaskManager::Instance();
    if (!orders) return;
    // Keeps the count below from running on if StepAt has a step for every index.
    constexpr int most = 500;
    const WorkOrderStep* step = orders->CurrentStep();
    report.stepEnd = orders->StepIndex();
    report.trackLength = 0;
    while (report.trackLength < most && orders->StepAt(report.trackLength)) ++report.trackLength;
    report.trackComplete = !step;
    report.curStepKey = step ? step->descriptionKey : "";
    report.curStepTarget = step ? orders->StepTarget() : 0;
    report.curStepProgress = step ? orders->Progress() : 0;
    report.curStepMinutes = s_recorder->save ? s_recorder->save->stepSeconds / 60 : 0;
}

// Brings the report up to date.
void Finish(Session& session) {
    // Sets values and never adds to them, so it can run any number of times in a session.
    Report& report = session.report;
    report.minutes = float(session.Seconds() / 60);
    report.crewAvg = session.crewSeconds > 0 ? float(session.crewWeighted / session.crewSeconds) : 0;
    report.fpsAvg = session.frames.Average();
    report.fps1Low = session.frames.OnePercentLow();
    report.hitches = session.frames.Hitches();
    // IsHost also wants a running server. If End comes after the server has stopped, the day,
    // hours and orders stay as an earlier call left them.
    if (!IsHost()) return;
    report.dayEnd = CurrentDay();
    report.saveHoursEnd = SaveHours();
    DescribeOrders(report);
}

bool HadProblem(const Report& report) {
    return report.crashed || report.endReason == "disconnect" || report.connectFailures > 0 ||
           report.errorCount > 0 || std::ranges::any_of(report.errors, [](const ErrorLine& line) {
               // Corrected egg clusters alone are no problem. Every other line is one, even the
               // note about cheats.
               return !line.message.starts_with("[EggClusters] corrected");
           });
}
}

// From its beginning to its end

void BeginHost(bool newGame) {
    Begin("host");
    Report& report = s_recorder->current->report;
    report.newGame = newGame;
    // A continued game gets its record from ServerLoadSaveData instead.
    if (!newGame) return;
    s_recorder->save = {.saveId = NewId(), .stepIndex = 0};
    report.saveId = s_recorder->save->saveId;
}

void BeginClient() { Begin("client"); }

void ConnectFailed() {
    // Kept in the recorder, not in the session, which is thrown away below; the next Begin puts it
    // into its report. A host's session goes on.
    ++s_recorder->connectFailures;
    if (!Recording() || s_recorder->current->report.role != "client") return;
    PlaytestUploader::Discard(s_recorder->current->report.sessionId);
    s_recorder->current.reset();
}

void End(std::string_view reason) {
    if (!Recording()) return;
    TellLogNotices(); // the last errors might be why it ends
    // Has to run while the session is still in the recorder, because IsHost looks for it there and
    // the host's part would be skipped.
    Finish(*s_recorder->current);
    // From here on Recording() is false. The session, with its log listener, lives until this
    // function returns.
    std::unique_ptr<Session> ended = std::move(s_recorder->current);
    Report& report = ended->report;
    report.endReason = reason;
    report.endedCleanly = true;
    if (ended->suppressed) return;
    if (!HadProblem(report)) {
        // Only some of the sessions without a problem are marked as full, and their weight of 10
        // makes up for the others. A session with a problem skips the dice.
        report.full = Dice().Int(0, CleanSessionSampleOneIn) == 0;
        if (report.full) report.weight = CleanSessionSampleOneIn;
    }
    PlaytestUploader::WriteSnapshot(report);
    PlaytestUploader::Enqueue(report.sessionId);
}

void Suppress() {
    // The session itself goes on until End, but Snapshot gives nothing and End neither writes nor
    // queues it. A second call does nothing.
    if (!Recording() || std::exchange(s_recorder->current->suppressed, true)) return;
    PlaytestUploader::Discard(s_recorder->current->report.sessionId);
}

void NoteCheatState() {
    if (Recording() && DebugConsole::CheatsUnlocked())
        s_recorder->current->log.NoteOnce("[Cheats] debug console unlocked");
}

bool Recording() { return s_recorder->current != nullptr; }

bool IsHost() {
    return Recording() && s_recorder->current->report.role == "host" && NetworkServer::IsActive();
}

void Tick() {
    constexpr float warmUp = 20; // seconds; a lot is still loading then
    if (!Recording()) return;
    Session& session = *s_recorder->current;
    float seconds = Time::UnscaledDelta();
    bool isLoading = SaveManager::LoadInProgress();
    // Loading would spoil the frame times, so neither the first 20 seconds nor a load in progress
    // counts. Below, loading doesn't count as time played in the world either, while the crew is
    // measured throughout.
    if (session.Seconds() >= warmUp && !isLoading) session.frames.Add(seconds);
    MeasureCrew(session, seconds);
    if (IsHost() && !isLoading) MeasureWorld(session, seconds);
}

// The report belongs to the session, so the pointer is only good until that ends. Its figures are
// brought up to date first.
const Report* Snapshot() {
    if (!Recording() || s_recorder->current->suppressed) return nullptr;
    Finish(*s_recorder->current);
    return &s_recorder->current->report;
}

// The host's world

void StepFinished(int index, std::string_view, std::string_view, int, std::string_view) {
    if (!IsHost() || !s_recorder->save) return;
    // After step 4 the record is at step 5 with no time spent. MeasureWorld then finds the same
    // index and doesn't reset the time again.
    s_recorder->save->stepIndex = index + 1;
    s_recorder->save->stepSeconds = 0;
}

std::optional<PlaytestSaveData> ServerCollectSaveData() { return s_recorder->save; }

void ServerLoadSaveData(const std::optional<PlaytestSaveData>& data) {
    bool isLegacy = !data || data->saveId.empty();
    // Set even while nothing is recorded, because the record belongs to the world and is saved
    // with it again.
    s_recorder->save = isLegacy ? PlaytestSaveData{.saveId = NewId()} : *data;
    if (!Recording()) return;
    s_recorder->current->report.saveId = s_recorder->save->saveId;
    s_recorder->current->report.legacySave = isLegacy;
    s_recorder->current->startCaptured = false;
}

void ServerRolledBack(const std::optional<PlaytestSaveData>& data, std::string_view kind) {
    if (!Recording()) return;
    Report& report = s_recorder->current->report;
    // The choice yields the counter itself, so exactly one of the two goes up.
    ++(kind == "baseline" ? report.resets : report.rollbacks);
    std::optional<PlaytestSaveData>& save = s_recorder->save;
    // Back within the same step, its time stays too. From step 5 back to step 4 with 300 seconds,
    // the record takes both of these values and keeps its saveId.
    if (!data || !save || data->stepIndex == save->stepIndex) return;
    save->stepIndex = data->stepIndex;
    save->stepSeconds = data->stepSeconds; // the time played stays, because it was really played
}
}

static void Restore(const PlaytestSaveData* data) {
    std::optional<PlaytestSaveData> record;
    if (data) record = *data;
    // An empty text means an ordinary load, which replaces the record. Otherwise it names the kind
    // of rollback, and the record is only set back.
    std::string_view reload = SaveManager::Reloading();
    reload.empty() ? PlaytestReport::ServerLoadSaveData(record)
                   : PlaytestReport::ServerRolledBack(record, reload);
}
// Ties the record to the savegame: the first function supplies it for saving, and Restore takes it
// back, with null if the savegame has none.
static SavePart s_save(SaveMember::playtest, &PlaytestReport::ServerCollectSaveData, &Restore);
