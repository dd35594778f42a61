// How an app looks on each peer: it slides onto its station's screen, and off again.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ComputerStation.h"
#include "game/notices/HudWaypoints.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <algorithm>

void ComputerApp::OnClientStart() {
    ApplyDifficulty();
    Attach();
    if (!waypointTargetId.empty() && !WaypointTarget::Find(waypointTargetId))
        LogError("[{}] no WaypointTarget with 'waypointTargetId' '{}'", GetClass().name, waypointTargetId);
    ShowInstructions();
    ApplyHeading();
    LocalizationManager::LanguageChanged().Add(this, [this] {
        ShowInstructions();
        OnLanguageChanged();
    });
    _isShown = true;
}

void ComputerApp::OnClientStop() {
    LocalizationManager::LanguageChanged().Remove(this);
    if (ComputerStation* station = OwnerStation()) station->UnregisterApp(*this);
}

// On the screen

RectTransform* ComputerApp::Rect() const { return gameObject.Get<RectTransform>(); }

float ComputerApp::ScreenWidth() const {
    const RectTransform* screen = OwnerStation() ? OwnerStation()->GetAppContainer() : nullptr;
    float width = screen ? screen->Size().x : 0;
    return width > 0 ? width : Rect()->Size().x;
}

void ComputerApp::Attach() {
    ComputerStation* station = OwnerStation();
    if (!station) return;
    if (RectTransform* screen = station->GetAppContainer()) {
        transform.SetParent(&screen->transform, false);
        transform.SetLocalPose({}, {}); // joiners get the app with its pose on the screen
        transform.SetLocalScale(Vector3::One());
        if (RectTransform* rect = Rect()) {
            rect->anchorMin = Vector2(), rect->anchorMax = Vector2(1, 1), rect->size = Vector2();
            rect->SetAnchoredPosition({});
            if (slideDuration > 0 && !closing && screen->Size().x > 0) {
                PlayAppSound(startSound);
                Slide(screen->Size().x, 0);
            }
        }
    }
    station->RegisterApp(*this);
}

void ComputerApp::Slide(float from, float to) {
    CancelTweens(gameObject);
    auto place = [rect = Rect()](float x) { rect->SetAnchoredPosition({x, 0}); };
    place(from);
    StartTween(gameObject, from, to, slideDuration, place, {.ease = Ease::InOutCubic});
}

void ComputerApp::OnClosingChanged() {
    if (!closing) return;
    if (Rect() && slideDuration > 0 && ScreenWidth() > 0)
        Slide(Rect()->AnchoredPosition().x, closeSlideForward ? -ScreenWidth() : ScreenWidth());
    if (_isShown && !closeSlideForward && !completed) PlayAppSound(failSound);
}

// A solved app keeps its looks and takes no more clicks.
void ComputerApp::OnCompletedChanged() {
    if (completed && _isShown) PlayAppSound(completeSound);
    for (const Ref<Selectable>& locked : std::exchange(lockedSelectables, {}))
        if (locked) locked->SetInteractable(true);
    if (!completed) return;
    for (Selectable* control : gameObject.GetAllInChildren<Selectable>(true)) {
        if (!control->Interactable()) continue;
        control->tints.disabled = {};
        control->SetInteractable(false);
        lockedSelectables.emplace_back(control);
    }
}

void ComputerApp::ShowInstructions() {
    if (instructionsText)
        instructionsText->text = instructionsKey.empty() ? "" : LocalizationManager::Get(instructionsKey);
}

void ComputerApp::ApplyHeading() {
    if (!_headerText && !_subText)
        for (LocalizedText* text : gameObject.GetAllInChildren<LocalizedText>(true)) {
            if (text->Id() == "Puzzle_Header") _headerText = text;
            if (text->Id() == "Puzzle_VerificationExam") _subText = text;
        }
    auto show = [&](const char* header, const char* sub, int argument) {
        if (_headerText) _headerText->SetKey(header);
        if (_subText) _subText->SetKey(sub, {argument});
    };
    if (!containment) {
        if (discountPercent >= 1) show("Puzzle_Header_Discount", "Puzzle_Sub_Discount", discountPercent);
        return;
    }
    show("Puzzle_Header_Containment", "Puzzle_Sub_Containment", RoundToInt(containmentCalmTo01 * 100));
    for (Button* button : gameObject.GetAllInChildren<Button>(true))
        for (const BoundOperation& bound : button->onClick.bindings)
            if (bound.operation == "RequestCancel") button->gameObject.SetActive(false);
}

// News from the station

bool ComputerApp::IsBadgeInserted() const { return OwnerStation() && OwnerStation()->IsBadgeInserted(); }

void ComputerApp::SetLocalUser(bool active) {
    isLocalUser = active;
    OnLocalUserChanged(active);
}

void ComputerApp::NotifyBadgeState(bool inserted) {
    if (inserted) MarkWaypointDone();
    OnBadgeStateChanged(inserted);
}

void ComputerApp::MarkWaypointDone() {
    if (!waypointTargetId.empty()) HudWaypoints::MarkDone(waypointTargetId);
}

void ComputerApp::PlayAppSound(const Sound& sound, float pitch) const {
    if (sound)
        SoundFX::PlayAt(sound, (OwnerStation() ? OwnerStation()->transform : transform).Position(), pitch);
}

void ComputerApp::WhenClicked(const Ref<Button>& button, std::function<void()> action) {
    if (button)
        button->clicked.Add(this, [this, action = std::move(action)] {
            if (isLocalUser) action();
        });
}

void ComputerApp::WhenRefused(const Ref<Button>& button, std::function<void()> action) {
    if (button)
        button->refused.Add(this, [this, action = std::move(action)] {
            if (isLocalUser) action();
        });
}

void ComputerApp::LabelShopDiscountButton(Button& button) {
    if (auto* label = button.gameObject.GetInChildren<LocalizedText>(true))
        label->SetKey("Shop_GetDiscount", {ShopDiscountPercent});
    else
        LogError("[{}] discount button has no LocalizedText label", GetClass().name);
}
