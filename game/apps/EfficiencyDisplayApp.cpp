#include "game/apps/EfficiencyDisplayApp.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/WorkerName.h"

#include <algorithm>

DESCRIBE_RECORD(Standing, name, points)
COMPONENT_CLASS(EfficiencyDisplayApp) { FIELDS(rowPrefab, maxRows, refreshInterval); }

void EfficiencyDisplayApp::OnClientStart() {
    Super::OnClientStart();
    ShowRows();
}

void EfficiencyDisplayApp::Update() {
    if (!IsServer() || SaveManager::LoadInProgress()) return;
    if ((_timer -= Time::Delta()) > 0) return;
    _timer = refreshInterval;
    ServerRank();
}

int EfficiencyDisplayApp::ServerPointsOf(uint64_t player) const {
    return ShiftStatistics::Productivity(ShiftSummaryManager::Instance()->GetLifetimeWork(player));
}

std::string EfficiencyDisplayApp::Figure(int points) const {
    return FormatValue(points, "N0", LocalizationManager::CurrentCulture());
}

void EfficiencyDisplayApp::ServerRank() {
    std::vector<Standing> now;
    for (const PlayerController* player : GameManager::GetKnownPlayers())
        now.push_back({player->SyncedName(), ServerPointsOf(player->steamId)});
    std::stable_sort(now.begin(), now.end(),
                     [](const Standing& a, const Standing& b) { return a.points > b.points; });
    if (maxRows > 0 && now.size() > size_t(maxRows)) now.resize(size_t(maxRows));
    if (std::ranges::equal(now, standings)) return;
    standings.Clear();
    for (Standing& each : now) standings.Add(std::move(each));
}

void EfficiencyDisplayApp::ShowRows() {
    size_t count = maxRows > 0 ? std::min(standings.Size(), size_t(maxRows)) : standings.Size();
    while (_rows.size() < count) _rows.emplace_back(Instantiate(*rowPrefab, rowPrefab->transform.Parent()));
    for (size_t i = 0; i < _rows.size(); ++i) {
        _rows[i]->SetActive(i < count);
        if (i >= count) continue;
        auto show = [&](const char* text, std::string words) {
            _rows[i]->transform.FindChild(text)->gameObject.Get<UiText>()->text = std::move(words);
        };
        show("Rank", std::to_string(i + 1));
        show("Name", WorkerName::Localize(standings[i].name));
        show("Score", Figure(standings[i].points));
    }
}
