#include "game/menus/DreamUI.h"

#include "engine/data/Unicode.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/events/EventSystem.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/hud/AnimatedText.h"
#include "game/hud/BedtimeUI.h"
#include "game/input/ActiveInput.h"
#include "game/input/InputPromptHelper.h"
#include "game/menus/DreamEgg.h"
#include "game/menus/SleepScreen.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/PlayerKeys.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(DreamUI) {
    FIELDS(content, preface, prefaceText, hintText, sleepersText, gasText, multiplierText, boardText,
           eggField, eggTemplate, maxEggs);
}

namespace {
constexpr float FadeSeconds = 0.45f;

bool IsInBed() { return Player::Local() && Player::Local()->IsSleepingInBed(); }
}

void DreamUI::Awake() {
    for (const Ref<CanvasGroup>& group : {content, preface}) group->gameObject.SetActive(false);
}

void DreamUI::Update() {
    bool wanted = ShouldDream();
    if (wanted && !_dreaming) Begin();
    if (!wanted && _dreaming) End();
    if (_dreaming) Tick();

    // Nights without gas have no dreams, only the cover.
    const ShiftSummaryManager* results = ShiftSummaryManager::Instance();
    bool coversChill = BreakManager::SleepsStanding() && IsInBed() && !(results && results->IsPresented());
    if (std::exchange(_coversChill, coversChill) == coversChill) return;
    if (coversChill)
        SleepScreen::Request(this);
    else
        SleepScreen::Release(this);
}

bool DreamUI::ShouldDream() {
    return BreakManager::IsSleepPhase() && !BreakManager::IsChill() && !BreakManager::GasTriggered() &&
           IsInBed() && !BreakManager::AllPlayersAsleep();
}

// From bed to bed

void DreamUI::Begin() {
    _dreaming = true;
    _ready = false;
    _shownEggs = -1;
    PlayerKeys::HoldCursor(PlayerKeys::Dream, true);
    if (DreamEggLedger* ledger = DreamEggLedger::Instance()) ledger->BeginDream();
    _sequence.Stop();
    _sequence = StartRoutine(FallAsleep());
}

Routine DreamUI::FallAsleep() {
    float seconds = SleepScreen::Request(this);
    co_await RealSeconds{seconds * 0.6f};
    co_await Type(LocalizationManager::Get("Dream_Preface"));
    co_await Fade(*content, 1);
    _ready = true;
}

Routine DreamUI::Type(std::string text) {
    constexpr float PopSeconds = 0.35f, CharacterSeconds = 0.055f, HoldSeconds = 0.9f;
    prefaceText->text = "";
    co_await Fade(*preface, 1);
    float typing = CharacterSeconds * float(Utf16Length(text));
    prefaceText->gameObject.Get<AnimatedText>()->TransitionText(std::move(text), PopSeconds,
                                                                CharacterSeconds);
    co_await RealSeconds{typing + HoldSeconds};
    co_await Fade(*preface, 0);
}

// With the gas, the cover stays for the night's results.
void DreamUI::End() {
    _dreaming = _ready = false;
    _sequence.Stop();
    if (IsActive()) _sequence = StartRoutine(WakeUp(BreakManager::GasTriggered()));
}

Routine DreamUI::WakeUp(bool linger) {
    preface->gameObject.SetActive(false);
    if (content->gameObject.IsActive()) co_await Fade(*content, 0);
    for (const Ref<DreamEgg>& egg : _eggs)
        if (egg) Destroy(egg->gameObject);
    _eggs.clear();
    PlayerKeys::HoldCursor(PlayerKeys::Dream, false);
    SleepScreen::Release(this, linger);
}

Routine DreamUI::Fade(CanvasGroup& group, float alpha) {
    group.gameObject.SetActive(true);
    group.interactable = alpha > 0;
    CancelTweens(group.gameObject);
    StartTween(group.gameObject, 1 - alpha, alpha, FadeSeconds,
               [&group](float value) { group.alpha = value; }, {.ease = Ease::OutQuad, .realTime = true});
    co_await RealSeconds{FadeSeconds};
    group.gameObject.SetActive(alpha > 0);
}

void DreamUI::OnDisable() {
    if (_dreaming || _coversChill) SleepScreen::Release(this);
    _dreaming = _coversChill = false;
    PlayerKeys::HoldCursor(PlayerKeys::Dream, false);
}

// The dream

void DreamUI::Tick() {
    ShowTexts();
    std::erase_if(_eggs, [](const Ref<DreamEgg>& egg) { return !egg; });
    SelectEgg();
    if (!_ready || int(_eggs.size()) >= maxEggs || Time::Unscaled() < _nextEggAt) return;
    SpawnEgg();
    _nextEggAt = Time::Unscaled() + double(DreamEggLedger::EggRespawnDelay);
}

// Without a pointer, there is always an egg selected to hit.
void DreamUI::SelectEgg() const {
    EventSystem* events = EventSystem::Current();
    if (!events || !ActiveInput::UsingGamepad() || events->Selected() || _eggs.empty()) return;
    auto& egg = *_eggs.front()->gameObject.Get<Button>();
    if (egg.IsUsable()) egg.Select(); // not behind the menu
}

void DreamUI::ShowTexts() {
    using Words = LocalizationManager;
    sleepersText->text = BedtimeUI::Sleepers();
    gasText->text = Words::Get("Sleep_GasTimer", {CeilToInt(BreakManager::SecondsUntilGas())});

    const DreamEggLedger* ledger = DreamEggLedger::Instance();
    if (!ledger) return;
    std::string board;
    for (const PlayerController* player : GameManager::GetKnownPlayers())
        board +=
            Words::Get("Dream_LifetimeEntry", {player->DisplayName(), ledger->LifetimeFor(player->steamId)}) +
            "\n";
    boardText->text = board;

    // Until the player breaks their first egg ever.
    bool isNew = ledger->LifetimeFor(Player::Local()->playerController->steamId) == 0;
    hintText->text = isNew ? InputPromptHelper::Prompt(*_controls.FindAction("Click"), "Prompt_Click") : "";

    if (std::exchange(_shownEggs, ledger->DreamEggs()) == ledger->DreamEggs()) return;
    multiplierText->text = Words::Get("Dream_Multiplier", {_shownEggs});
    GameObject& figure = multiplierText->gameObject;
    CancelTweens(figure);
    StartTween(figure, 1.25f, 1.0f, 0.28f,
               [&figure](float scale) { figure.transform.SetLocalScale(Vector3::One() * scale); },
               {.ease = Ease::OutBack, .realTime = true});
}

void DreamUI::SpawnEgg() {
    GameObject& egg = Instantiate(*eggTemplate, &eggField->transform);
    auto& place = *egg.Get<RectTransform>();
    place.SetAnchoredPosition(ClearSpot(1.05f * Max(place.Size().x, place.Size().y)));
    egg.SetActive(true);
    auto& shell = *egg.Get<DreamEgg>();
    if (const DreamEggLedger* ledger = DreamEggLedger::Instance())
        shell.hitsToBreak += DreamEggLedger::ExtraHits(ledger->DreamEggs() + int(_eggs.size()));
    shell.shattered.Add(this, [] {
        if (DreamEggLedger* ledger = DreamEggLedger::Instance()) ledger->ReportCrackedEgg();
    });
    _eggs.push_back(shell);
}

// Away from the others, or the farthest place of a few tries.
Vector2 DreamUI::ClearSpot(float separation) {
    constexpr int Tries = 24;
    constexpr float Inset = 0.15f; // from the edges
    Random& dice = Dice();
    Vector2 reach = eggField->Size() * (0.5f - Inset), best;
    float farthest = -1;
    for (int i = 0; i < Tries && farthest < separation; ++i) {
        Vector2 spot(dice.Float(-reach.x, reach.x), dice.Float(-reach.y, reach.y));
        float nearest = 1e9f;
        for (const Ref<DreamEgg>& egg : _eggs)
            nearest =
                Min(nearest, (egg->gameObject.Get<RectTransform>()->AnchoredPosition() - spot).Length());
        if (nearest > farthest) farthest = nearest, best = spot;
    }
    return best;
}
