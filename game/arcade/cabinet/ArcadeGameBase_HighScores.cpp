// The cabinet's table: who has won most often, or who has the best score. It is saved with the world.
#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/text/TextMarkup.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/save/SavePart.h"
#include "game/services/Leaderboards.h"
#include "game/words/LocalizationManager.h"
#include "game/words/WorkerName.h"

#include <algorithm>

DESCRIBE_RECORD(ArcadeScoreEntry, board, steamId, name, value)
DESCRIBE_RECORD(ArcadeSaveData, entries)
DESCRIBE_RECORD(ArcadeGameBase::HighScoreRecord, steamId, name, value)

static std::optional<ArcadeSaveData> Capture() { return ArcadeGameBase::GetAllSaveData(); }
static SavePart s_save(SaveMember::arcade, &Capture, &ArcadeGameBase::LoadAllSaveData);

void ArcadeGameBase::RecordHighScores(Winner winner) {
    if (!IsSinglePlayer()) {
        const Side& side = winner == Winner::Left ? _left : _right;
        if (winner != Winner::Tie && side.human)
            SetRecord(side.steamId, side.steamName, [](int wins) { return wins + 1; });
        return;
    }
    int score = HighScore();
    if (score < 1) return;
    for (const Side* side : {&_left, &_right}) {
        if (!side->human) continue;
        SetRecord(side->steamId, side->steamName, [&](int best) { return std::max(best, score); });
        if (LeaderboardId()) Leaderboards::ServerSubmitBest(side->steamId, LeaderboardId(), score);
    }
}

void ArcadeGameBase::SetRecord(uint64_t steamId, const std::string& name,
                               const std::function<int(int)>& next) {
    if (steamId == 0) return;
    for (size_t i = 0; i < _highScores.Size(); ++i)
        if (_highScores[i].steamId == steamId) {
            HighScoreRecord now{steamId, name, next(_highScores[i].value)};
            if (!(now == _highScores[i])) _highScores.Set(i, now);
            return;
        }
    if (int value = next(0); value >= 1) _highScores.Add({steamId, name, value});
}

// On the screen

// Never cuts through a letter.
std::string ArcadeGameBase::ShortName(const std::string& name) const {
    std::u32string letters = ToUtf32(name);
    letters.resize(std::min(letters.size(), size_t(highScoreNameLength)));
    return letters.empty() ? "?" : ToUtf8(letters);
}

void ArcadeGameBase::RefreshHighScores() {
    if (!_cabinet->highScoreText) return;
    constexpr size_t MostPlayers = 1000; // more than any world has, though a host may claim more
    const std::vector<HighScoreRecord>& all = _highScores;
    std::vector<HighScoreRecord> best(all.begin(),
                                      all.begin() + ptrdiff_t(std::min(all.size(), MostPlayers)));
    std::ranges::stable_sort(best, std::greater(), &HighScoreRecord::value);
    if (best.size() > size_t(highScoreRows)) best.resize(size_t(highScoreRows));
    std::string text =
        "<align=center>" + LocalizationManager::Get(IsSinglePlayer() ? "Arcade_HighScores_Title"
                                                                     : "Arcade_HighScores_WinsTitle");
    for (size_t i = 0; i < best.size(); ++i)
        text += fmt::format("\n<align=left><line-height=0>{}. {}</line-height>\n<align=right>{}", i + 1,
                            EscapeMarkup(WorkerName::Localize(ShortName(best[i].name))), best[i].value);
    _cabinet->highScoreText->text = text;
}

// Saved worlds

ArcadeSaveData ArcadeGameBase::GetAllSaveData() {
    ArcadeSaveData data;
    for (ArcadeGameBase* cabinet : GameObject::FindAll<ArcadeGameBase>(true))
        for (const auto& [steamId, name, value] : cabinet->_highScores)
            data.entries.push_back({cabinet->gameNameKey, steamId, name, value});
    return data;
}

void ArcadeGameBase::LoadAllSaveData(const ArcadeSaveData* data) {
    for (ArcadeGameBase* cabinet : GameObject::FindAll<ArcadeGameBase>(true)) {
        cabinet->_highScores.Clear();
        if (!data) continue;
        for (const ArcadeScoreEntry& entry : data->entries)
            if (entry.board == cabinet->gameNameKey)
                cabinet->SetRecord(entry.steamId, entry.name,
                                   [&](int value) { return std::max(value, entry.value); });
    }
}

void ArcadeGameBase::DebugSetDummyScores(bool fill) {
    if (!NetworkServer::IsActive())
        return LogError("[ArcadeGameBase] Dummy high scores need a running host.");
    constexpr const char* names[] = {"Ada", "Shellfish", "Night Shift", "WHO_TOUCHED_MY_PICKAXE"};
    Random& random = Dice();
    for (ArcadeGameBase* cabinet : GameObject::FindAll<ArcadeGameBase>(true)) {
        cabinet->_highScores.Clear();
        for (uint64_t i = 0; fill && i < 4; ++i)
            cabinet->_highScores.Add(
                {i + 1, names[i], cabinet->IsSinglePlayer() ? random.Int(100, 25000) : random.Int(1, 40)});
    }
    LogInfo("[ArcadeGameBase] {}",
            fill ? "Filled every cabinet with dummy high scores." : "Cleared every cabinet's high scores.");
}
