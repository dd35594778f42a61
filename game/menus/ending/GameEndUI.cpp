#include "game/menus/ending/GameEndUI.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/broadcast/PADirector.h"
#include "game/cameras/timelapse/TimelapseCreditsPlayer.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/economy/FinanceManager.h"
#include "game/hud/HudCurtain.h"
#include "game/menus/GameMenu.h"
#include "game/menus/ending/EndCredits.h"
#include "game/menus/ending/EndStatRows.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/player/PlayerKeys.h"
#include "game/services/LeaderboardIds.h"
#include "game/services/SteamLeaderboards.h"
#include "game/services/SteamManager.h"
#include "game/settings/DebugConsole.h"
#include "game/words/LocalizationManager.h"
#include "game/words/WorkerName.h"

COMPONENT_CLASS(GameEndUI) {
    FIELDS(content, group, roll, menu, endingLabel, speedrunText, cursor, rollSpeed, stats, statsParent,
           teamRowTemplate, playerRowTemplate, credits, timelapse, timelapsePanel, cookedColor, escapedColor,
           cookedStartDelay, escapedStartDelay, fadeDuration, holdBeforeRoll, delayBeforeMenu);
    OPERATION(BackToMenu);
}

static constexpr size_t MostNames = 16;

void GameEndUI::Awake() {
    CheckScene();
    if (speedrunText) speedrunText->text = "";
    if (content) content->SetActive(false);
    for (const Ref<CanvasGroup>& each : {group, roll, menu, timelapsePanel})
        if (each) each->alpha = 0, each->interactable = each->blocksRaycasts = false;
}

void GameEndUI::OnEnable() {
    SteamLeaderboards::Uploaded().Add(this, [this](const std::string& board, int, bool changed, int rank) {
        if (board.starts_with(LeaderboardIds::SpeedrunPrefix))
            _rankState = RankState::Got, _rank = rank, _newBest = changed;
    });
    SteamLeaderboards::UploadFailed().Add(this, [this](const std::string& board) {
        if (board.starts_with(LeaderboardIds::SpeedrunPrefix)) _rankState = RankState::Failed;
    });
}

void GameEndUI::OnDisable() {
    SteamLeaderboards::Uploaded().Remove(this);
    SteamLeaderboards::UploadFailed().Remove(this);
    PlayerKeys::Hold(PlayerKeys::Credits, false);
    PlayerKeys::HoldCursor(PlayerKeys::Credits, false);
}

void GameEndUI::CheckScene() const {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("[GameEndUI] '{}' has no {}", gameObject.name, what);
    };
    check(bool(content), "Content."), check(bool(group), "Group."), check(bool(roll), "Roll panel.");
    check(bool(menu), "Menu"), check(bool(endingLabel), "Ending Label."), check(bool(credits), "Credits");
    check(bool(speedrunText), "Speedrun Text");
    if (stats.empty()) return;
    check(bool(statsParent), "Stats Parent.");
    check(teamRowTemplate && playerRowTemplate, "row templates");
}

// What the crew did

static std::string FreeWorkerName(const std::vector<std::string>& taken, int first) {
    for (int number = first;; ++number)
        if (std::string name = WorkerName::Numbered(number); std::ranges::find(taken, name) == taken.end())
            return name;
}

// Those who are present, then everyone else who has earned something in this world.
EndStatistics GameEndUI::ServerCollectStats() const {
    EndStatistics collected;
    std::vector<uint64_t> crew;
    for (PlayerController* player : GameManager::GetAllPlayerControllers()) {
        crew.push_back(player->steamId);
        collected.names.push_back(player->SyncedName());
    }
    const FinanceManager* finance = FinanceManager::Instance();
    for (const PlayerAccount& account :
         finance ? finance->GetSaveData().accounts : std::vector<PlayerAccount>()) {
        bool isThere = std::ranges::find(crew, account.steamId) != crew.end();
        if (isThere || account.totalIncome <= 0 || crew.size() >= MostNames) continue;
        crew.push_back(account.steamId);
        const std::string& name = account.displayName;
        const int number = account.room.value_or(0) + 1; // while they were here
        collected.names.push_back(name.empty() ? FreeWorkerName(collected.names, number) : name);
    }
    for (const EndStat& stat : stats)
        for (uint64_t player : crew) collected.values.push_back(stat.ServerValue(player));
    return collected;
}

EndStatistics GameEndUI::DebugFakeStats(std::vector<std::string> names) const {
    Random& random = Dice();
    int days = random.Int(3, 21), time = random.Int(3600000, 32400000);
    auto value = [&](const EndStat& stat) -> int64_t {
        switch (stat.kind) {
        case EndStatKind::DaysWorked: return days;
        case EndStatKind::MoneyEarned: return random.Int(20000, 900000);
        case EndStatKind::MoneySpent: return random.Int(10000, 600000);
        case EndStatKind::Productivity: return random.Int(2000, 60000);
        case EndStatKind::Work:
            return stat.IsShown() ? int64_t(2 * WorkCategories::AwardThreshold(stat.category) *
                                            random.Value() * random.Value() * float(days))
                                  : 0;
        case EndStatKind::DreamEggs: return days * random.Int(0, 30);
        case EndStatKind::TotalTime: return time;
        }
        return 0;
    };
    EndStatistics fake{std::move(names), {}};
    for (const EndStat& stat : stats)
        for (size_t i = 0; i < fake.names.size(); ++i) fake.values.push_back(value(stat));
    return fake;
}

// Each name is repeated in most rows, and a host could send thousands.
void GameEndUI::ReceiveStats(EndStatistics received) {
    if (received.names.size() <= MostNames) _stats = std::move(received);
}

void GameEndUI::BuildStatRows() const {
    if (stats.empty() || !statsParent) return;
    if (!_stats || _stats->values.size() != stats.size() * _stats->names.size())
        return LogError("[GameEndUI] stats never arrived from server");
    size_t count = _stats->names.size();
    std::vector<std::string> names;
    for (const std::string& name : _stats->names) names.push_back(WorkerName::Localize(name));
    auto isCrews = [&](const EndStat& own) { // players who work alone are the crew
        return count == 1 && own.scope == EndStatScope::EachPlayer &&
               std::ranges::any_of(stats, [&](const EndStat& other) {
                   return other.scope == EndStatScope::Team && other.kind == own.kind &&
                          other.category == own.category;
               });
    };
    for (size_t i = 0; i < stats.size(); ++i) {
        const EndStat& stat = stats[i];
        if (!stat.IsShown() || isCrews(stat)) continue;
        std::span values(_stats->values.data() + i * count, count);
        std::string title = LocalizationManager::Get(stat.TitleKey());
        bool isOfAll =
            stat.kind == EndStatKind::DaysWorked || stat.kind == EndStatKind::TotalTime; // the same for all
        bool isTeam = isOfAll || stat.scope == EndStatScope::Team;
        const Ref<GameObject>& original = isTeam ? teamRowTemplate : playerRowTemplate;
        if (!original) continue;
        GameObject& row = Instantiate(*original, &statsParent->transform);
        if (isTeam) {
            int64_t value = 0;
            for (int64_t each : values) value = isOfAll ? each : int64_t(uint64_t(value) + uint64_t(each));
            row.Get<EndTeamStatRow>()->Set(title, stat.Format(value));
        } else {
            std::vector<std::string> texts;
            for (int64_t each : values) texts.push_back(stat.Format(each));
            row.Get<EndPlayerStatRow>()->Set(title, names, texts);
        }
        row.SetActive(true);
    }
}

// The sequence

void GameEndUI::Play(GameEnding ending) {
    if (std::exchange(_playing, true)) return;
    PlayerKeys::Hold(PlayerKeys::Credits, true);
    constexpr int Endings = 2;
    if (endingLabel) endingLabel->text = LocalizationManager::Get("End_EndingNumber", {int(ending), Endings});
    StartRoutine(Sequence(ending));
}

Routine GameEndUI::Sequence(GameEnding ending) {
    bool isCooked = ending == GameEnding::Cooked;
    co_await Seconds{isCooked ? cookedStartDelay : escapedStartDelay};
    co_await LastWords();
    HudCurtain::Draw(HudCurtain::Credits, true);

    BuildStatRows();
    if (credits) credits->Build();
    Tint(isCooked ? cookedColor : escapedColor);
    if (content) content->SetActive(true);
    if (group) {
        group->interactable = group->blocksRaycasts = true;
        StartRoutine(Fade(*group));
    }
    if (roll) co_await Roll();
    StartTimelapse();
    co_await Until{[this] { return _timelapseDone; }};

    co_await Seconds{delayBeforeMenu};
    PlayerKeys::HoldCursor(PlayerKeys::Credits, true);
    if (menu) {
        menu->interactable = menu->blocksRaycasts = true;
        co_await Fade(*menu);
    }
}

// Waits for the announcer's last lie before the credits roll, but not for ever, as a host could keep talking.
Routine GameEndUI::LastWords() {
    constexpr double Longest = 12;
    double latest = Time::Now() + Longest;
    auto isSaying = [] { return PADirector::Instance() && PADirector::Instance()->IsOnBanner(); };
    co_await Until{[&] { return !isSaying() || Time::Now() >= latest; }};
}

Routine GameEndUI::Fade(CanvasGroup& element) {
    float from = element.alpha;
    for (float t = 0; t < fadeDuration; t += Time::Delta()) {
        element.alpha = Lerp(from, 1, t / fadeDuration);
        co_await NextFrame{};
    }
    element.alpha = 1;
}

// Scrolls up until its last line has left the screen.
Routine GameEndUI::Roll() {
    co_await Fade(*roll);
    co_await Seconds{holdBeforeRoll};
    auto& panel = *roll->gameObject.Get<RectTransform>();
    auto& screen = *panel.RootCanvas()->gameObject.Get<RectTransform>();
    for (Vector3 own[4], whole[4];;) {
        panel.WorldCorners(own), screen.WorldCorners(whole);
        if (own[0].y >= whole[1].y) co_return;
        if (HaveCreditsPassed()) StartTimelapse();
        panel.SetAnchoredPosition(panel.AnchoredPosition() + Vector2(0, rollSpeed * Time::Delta()));
        co_await NextFrame{};
    }
}

bool GameEndUI::HaveCreditsPassed() const {
    if (!credits || !timelapsePanel) return false;
    Vector3 lines[4], panel[4];
    credits->gameObject.Get<RectTransform>()->WorldCorners(lines);
    timelapsePanel->gameObject.Get<RectTransform>()->WorldCorners(panel);
    return lines[0].y > panel[1].y;
}

void GameEndUI::StartTimelapse() {
    if (!std::exchange(_timelapseStarted, true)) StartRoutine(PlayTimelapse());
}

Routine GameEndUI::PlayTimelapse() {
    if (timelapse && timelapsePanel && timelapse->Begin()) {
        co_await timelapse->ShowFirst();
        co_await Fade(*timelapsePanel);
        co_await timelapse->Play();
        StartRoutine(timelapse->Loop());
    }
    _timelapseDone = true;
}

void GameEndUI::Tint(Color color) const {
    for (const Ref<CanvasGroup>& part : {roll, timelapsePanel}) {
        if (!part) continue;
        for (Graphic* graphic : part->gameObject.GetAllInChildren<Graphic>(true))
            if (!timelapse || graphic != timelapse->image.Get())
                graphic->color = {color.r, color.g, color.b, graphic->color.a};
    }
}

void GameEndUI::Update() {
    if (_playing && speedrunText) speedrunText->text = SpeedrunLine();
    if (cursor && menu) cursor->SetActive(menu->interactable && !GameMenu::IsOpen());
}

std::string GameEndUI::SpeedrunLine() const {
    const SpeedrunTimer* timer = SpeedrunTimer::Instance();
    if (!timer || !timer->IsFinal()) return "";
    std::string time = LocalizationManager::Get("Speedrun_Time", {SpeedrunTimer::Format(timer->Elapsed())});
    switch (timer->Result()) {
    case SpeedrunTimer::Verdict::AlreadyFinished:
        return time + "\n" + LocalizationManager::Get("Speedrun_AlreadyFinished");
    case SpeedrunTimer::Verdict::Submitted: return time + "\n" + RankLine();
    case SpeedrunTimer::Verdict::Unranked:
        return time + "\n" + LocalizationManager::Get("Speedrun_NotRanked");
    default: return time;
    }
}

std::string GameEndUI::RankLine() const {
    if (!SteamManager::Platform() || DebugConsole::CheatsUnlocked()) // nothing is sent
        return LocalizationManager::Get("Speedrun_NotRanked");
    if (_rankState == RankState::Waiting) return LocalizationManager::Get("Speedrun_Uploading");
    if (_rankState == RankState::Failed) return LocalizationManager::Get("Speedrun_UploadFailed");
    return LocalizationManager::Get(_newBest ? "Speedrun_RankNewBest" : "Speedrun_Rank",
                                    {FormatValue(_rank, "N0", LocalizationManager::CurrentCulture())});
}

void GameEndUI::BackToMenu() {
    if (GameManager* manager = GameManager::Instance()) manager->BackToMenu();
}
