/*
 * Runs the hold-to-continue prompt, from hurrying the results to reporting this player as ready.
 * Hide resets it, OfferHurry makes it visible, and Open then lets the hold count; Open leaves the
 * visibility alone, so it relies on OfferHurry. Update fills the bar and Confirm tells
 * ShiftSummaryManager, whose count comes back through Refresh.
 */
#include "game/menus/ContinueGate.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/input/ActiveInput.h"
#include "game/input/InputPromptHelper.h"
#include "game/menus/RollingFigure.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <algorithm>

COMPONENT_CLASS(ContinueGate) {
    FIELDS(group, fill, countText, controlText, hint, confirmSound, readySound, holdLoop, holdDuration);
}

static auto* OwnInput() {
    // Null while there is no local player; callers then treat the keys as not pressed.
    Player* player = Player::Local();
    return player ? player->GameplayInput() : nullptr;
}

InputAction* ContinueGate::Action() {
    auto* input = OwnInput();
    return input ? &input->Jump : nullptr;
}

bool ContinueGate::IsHurried() {
    const auto* input = OwnInput();
    return input &&
           (input->Jump.WasPressed() || input->Interact.WasPressed() || input->LeftHandUse.WasPressed());
}

void ContinueGate::Awake() {
    Hide();
    ActiveInput::Changed().Add(this, [this] { Refresh(); });
}

void ContinueGate::Hide() {
    _open = _ready = _ownIsNew = false;
    _shownCount = 0;
    _held = 0;
    fill->fillAmount = 0;
    group->alpha = 0;
    _loop.Stop();
}

void ContinueGate::OfferHurry() {
    group->alpha = 1;
    hint->SetKey("Shift_Faster");
    Refresh();
}

void ContinueGate::Open() {
    _open = true;
    hint->SetKey("Shift_Hold");
    Refresh();
}

void ContinueGate::Update() {
    const ShiftSummaryManager* manager = ShiftSummaryManager::Instance();
    if (!manager) return;
    if (manager->ReadyCount() != _shownCount) Refresh(); // others can be ready before the results are done
    if (!_open) return;
    if (!_ready) {
        const InputAction* action = Action();
        float step = Time::Delta() / holdDuration;
        // Drains twice as fast as it fills. With 1.2 seconds to fill, a bar released at half is
        // empty after 0.3.
        _held = Clamp01(_held + (action && action->IsHeld() ? step : -2 * step));
        if (_held >= 1) return Confirm();
        if (_held > 0 && !_loop.IsPlaying()) _loop = SoundFX::PlayLoop(holdLoop);
        if (_held > 0) _loop.SetPitch(RollingFigure::Pitch(5 * _held));
        if (_held <= 0) _loop.Stop(0.08f);
    }
    fill->fillAmount = _held;
}

void ContinueGate::Confirm() {
    // Set before the manager is told, so that the rise this causes finds the flag. _ready also
    // ends the filling until Hide.
    _ready = _ownIsNew = true;
    fill->fillAmount = 1;
    _loop.Stop(0.08f);
    SoundFX::Play(confirmSound);
    ShiftSummaryManager::Instance()->SetLocalReady(true);
}

void ContinueGate::Refresh() {
    const ShiftSummaryManager* manager = ShiftSummaryManager::Instance();
    if (!manager) return;
    int count = manager->ReadyCount();
    // The flag is used up only when the count rises, and silences that one rise, as confirmSound
    // has already played.
    if (count > _shownCount && !std::exchange(_ownIsNew, false)) SoundFX::Play(readySound);
    _shownCount = count;
    countText->text =
        LocalizationManager::Get("Shift_ContinueCount", {count, std::max(1, manager->TotalPlayers())});
    // Run again when the input device changes, so the glyph fits the one in use.
    if (const InputAction* action = Action()) controlText->text = InputPromptHelper::GetGlyph(*action);
}
