#include "game/menus/ShiftCompleteUI.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/cameras/timelapse/TimelapseSlideshow.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/menus/ContinueGate.h"
#include "game/menus/RollingFigure.h"
#include "game/menus/ShiftOverviewGraph.h"
#include "game/menus/ShiftPlayerRow.h"
#include "game/menus/ShiftTaskPanel.h"
#include "game/menus/SleepScreen.h"
#include "game/player/GameManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(ShiftCompleteUI) {
    FIELDS(content, graphGroup, bonusGroup, dayText, earnedText, bonusText, rowTemplate, rowContainer, graph,
           timelapse, hourTemplate, hourContainer, unlockTemplate, unlockContainer, catalogIcon, areaIcon,
           tasks, gate, playerColors, fastForwardSpeed, arriveSound, tickSound, graphLoop, unlockSound,
           bonusSound, departSound);
}

namespace {
constexpr float PanelFadeSeconds = 0.35f;

GameObject& MakeUnder(GameObject& parent, const GameObject& original) {
    GameObject& made = Instantiate(original, &parent.transform);
    made.SetActive(true);
    return made;
}
UiText& TextOf(GameObject& object, const char* part) {
    return *object.transform.FindChild(part)->gameObject.Get<UiText>();
}
}

// Showing and hiding

void ShiftCompleteUI::Awake() { content->gameObject.SetActive(false); }

void ShiftCompleteUI::Update() {
    const ShiftSummaryManager* manager = ShiftSummaryManager::Instance();
    const ShiftSummaryData* summary = manager && manager->IsPresented() ? manager->CurrentSummary() : nullptr;
    if (summary && !_shown) Show(*summary);
    if (!summary && _shown) Hide();
    if (_reveal.IsRunning() && ContinueGate::IsHurried()) _clock.speed = fastForwardSpeed;
}

// There is a row for each player and each unlock, and a host could name thousands.
static void Limit(ShiftSummaryData& summary) {
    constexpr size_t MostPlayers = GameManager::MaxPlayers, MostUnlocks = 50, MostTasks = 100;
    summary.players.resize(std::min(summary.players.size(), MostPlayers));
    summary.newUnlocks.resize(std::min(summary.newUnlocks.size(), MostUnlocks));
    summary.tasks.resize(std::min(summary.tasks.size(), MostTasks));
}

void ShiftCompleteUI::Show(const ShiftSummaryData& summary) {
    _shown = true;
    _summary = summary;
    Limit(_summary);
    _clock.speed = 1;
    StopRoutines(); // from the last time
    float screenSeconds = SleepScreen::Request(this);
    Prepare();
    _reveal = StartRoutine(Reveal(screenSeconds));
}

void ShiftCompleteUI::Hide() {
    _shown = false;
    _reveal.Stop();
    _graphSound.Stop(0.06f);
    gate->Hide();
    SoundFX::Play(departSound);
    StartRoutine(Leave());
}

Routine ShiftCompleteUI::Leave() {
    StartTween(gameObject, content->alpha, 0.0f, PanelFadeSeconds,
               [this](float alpha) { content->alpha = alpha; }, {.ease = Ease::InQuad, .realTime = true});
    co_await RealSeconds{PanelFadeSeconds};
    content->gameObject.SetActive(false);
    SleepScreen::Release(this);
}

// What is shown, still hidden

void ShiftCompleteUI::Prepare() {
    CancelTweens(gameObject);
    content->gameObject.SetActive(true);
    content->alpha = 0;
    graphGroup->alpha = bonusGroup->alpha = 0;
    tasks->Hide();
    gate->Hide();
    dayText->text = LocalizationManager::Get("Shift_Day", {_summary.day});
    earnedText->text = Money::Rounded(0);

    for (const Ref<GameObject>& object : _made)
        if (object) Destroy(*object);
    _made.clear();
    BuildRows();
    BuildHours();
    BuildUnlocks();
    graph->SetLines(_summary, playerColors);
    PrepareTimelapse();
    SetDrawProgress(0);
}

void ShiftCompleteUI::BuildRows() {
    _rows.clear();
    for (size_t i = 0; i < _summary.players.size(); ++i) {
        GameObject& row = MakeUnder(*rowContainer, *rowTemplate);
        row.Get<ShiftPlayerRow>()->Bind(_summary.players[i], playerColors.at(i % playerColors.size()));
        _rows.push_back(*row.Get<ShiftPlayerRow>());
        _made.push_back(row);
    }
}

// Every third hour under the graph.
void ShiftCompleteUI::BuildHours() {
    const std::vector<float>& minutes = _summary.graphMinutes;
    constexpr int Step = 180, Day = 24 * 60; // a host that claims more is lying
    bool isDay = minutes.size() >= 2 && minutes.front() >= 0 && minutes.front() < minutes.back() &&
                 minutes.back() <= Day;
    if (!isDay) return;
    for (int minute = CeilToInt(minutes.front() / Step) * Step; float(minute) <= minutes.back();
         minute += Step) {
        GameObject& hour = MakeUnder(*hourContainer, *hourTemplate);
        float share = (float(minute) - minutes.front()) / (minutes.back() - minutes.front());
        auto& place = *hour.Get<RectTransform>();
        place.anchorMin = Vector2(share, 0);
        place.anchorMax = Vector2(share, 1);
        hour.Get<UiText>()->text = DayClock::FormatTime(float(minute));
        _made.push_back(hour);
    }
}

void ShiftCompleteUI::BuildUnlocks() {
    _unlocks.clear();
    for (const ShiftUnlock& unlock : _summary.newUnlocks) {
        GameObject& item = MakeUnder(*unlockContainer, *unlockTemplate);
        TextOf(item, "Kind").text =
            LocalizationManager::Get(unlock.isCatalog ? "Shift_NewCatalog" : "Shift_NewArea");
        TextOf(item, "Name").text = LocalizationManager::Get(unlock.nameKey);
        item.transform.FindChild("Icon")->gameObject.Get<UiImage>()->sprite =
            unlock.isCatalog ? catalogIcon : areaIcon;
        item.Get<CanvasGroup>()->alpha = 0;
        _unlocks.push_back(*item.Get<CanvasGroup>());
        _made.push_back(item);
    }
}

void ShiftCompleteUI::PrepareTimelapse() {
    const std::vector<float>& minutes = _summary.graphMinutes;
    bool hasGraph = minutes.size() >= 2;
    if (timelapse)
        timelapse->Prepare(_summary.day - 1, hasGraph ? minutes.front() : 0,
                           hasGraph ? minutes.back() : 1440);
}

// The reveal

Routine ShiftCompleteUI::Reveal(float screenSeconds) {
    co_await RealSeconds{screenSeconds * 0.6f};
    SoundFX::Play(arriveSound);
    StartTween(gameObject, 0.0f, 1.0f, PanelFadeSeconds, [this](float alpha) { content->alpha = alpha; },
               {.ease = Ease::OutQuad, .realTime = true});
    co_await RealSeconds{PanelFadeSeconds};

    gate->OfferHurry();
    StartRoutine(CountEarnings());
    co_await RevealRows();
    co_await DrawGraph();
    for (size_t i = 0; i < _unlocks.size(); ++i) {
        SoundFX::Play(unlockSound, RollingFigure::Pitch(2 * float(i)));
        co_await _clock.Pop(*_unlocks[i]);
    }
    co_await tasks->Reveal(_clock, _summary.tasks);
    co_await RevealBonus();
    co_await _clock.Wait(0.3f);
    gate->Open();
    co_await _clock.Pop(*gate->group);
}

Routine ShiftCompleteUI::CountEarnings() {
    RisingTicks ticks(tickSound);
    co_await _clock.Play(1.8f, [&](float share) {
        ShowEarned(RollingFigure::At(_summary.earnedCents, share));
        if (_summary.earnedCents > 0) ticks.At(share);
    });
}

void ShiftCompleteUI::ShowEarned(int cents) {
    std::string longest = Money::Rounded(Money::Add(_summary.earnedCents, DreamBonus()));
    earnedText->text = RollingFigure::FixedWidth(Money::Rounded(cents), longest);
}

int ShiftCompleteUI::DreamBonus() const {
    int bonus = 0;
    for (const ShiftPlayerResult& player : _summary.players)
        bonus = Money::Add(bonus, player.dreamBonusCents);
    return bonus;
}

// Each begins shortly after the one before.
Routine ShiftCompleteUI::RevealRows() {
    std::vector<RoutineHandle> entrances;
    for (size_t i = 0; i < _rows.size(); ++i) {
        entrances.push_back(
            _rows[i]->StartRoutine(_rows[i]->Reveal(_clock, RollingFigure::Pitch(2 * float(i)))));
        co_await _clock.Wait(0.6f);
    }
    for (const RoutineHandle& entrance : entrances) co_await entrance;
}

Routine ShiftCompleteUI::DrawGraph() {
    co_await _clock.Pop(*graphGroup, 0.04f); // more would cover what the players earned
    if (timelapse) co_await _clock.Play(0.4f, [this](float share) { timelapse->SetVisibility(share); });
    _graphSound = SoundFX::PlayLoop(graphLoop);
    co_await _clock.Play(3.4f, [this](float share) { SetDrawProgress(share); });
    _graphSound.Stop(0.08f);
}

void ShiftCompleteUI::SetDrawProgress(float progress) {
    graph->SetProgress(progress);
    if (timelapse) timelapse->SetPosition(progress);
}

Routine ShiftCompleteUI::RevealBonus() {
    if (_summary.players.size() < 2) co_return; // players who sleep alone don't dream
    int bonus = DreamBonus();
    bonusText->text = Money::Rounded(0);
    co_await _clock.Pop(*bonusGroup);
    if (bonus < 1) co_return;
    SoundFX::Play(bonusSound);
    RisingTicks ticks(tickSound);
    co_await _clock.Play(1.6f, [&](float share) {
        int paid = RollingFigure::At(bonus, share);
        bonusText->text = Money::Rounded(paid);
        ShowEarned(Money::Add(_summary.earnedCents, paid));
        ticks.At(share);
    });
}
