/*
 * Polls the time left until the power returns and slides a countdown in or out; _showAt is set
 * once per outage and cleared when no time is left.
 */
#include "game/events/mishaps/PowerOutageUI.h"

#include "engine/objects/Time.h"
#include "game/events/EventDirector.h"
#include "game/words/LocalizedText.h"

COMPONENT_CLASS(PowerOutageUI) { FIELDS(appearDelay, messageText, messageKey); }

void PowerOutageUI::Update() {
    if (!EventDirector::Instance()) return; // not yet known to a joiner
    int seconds = CeilToInt(EventDirector::PowerRestoreSecondsLeft());
    if (seconds <= 0) {
        _showAt.reset();
        Show(false);
        return;
    }
    if (!_showAt) _showAt = HasShown() ? Time::Unscaled() + appearDelay : 0; // joiners see it at once
    if (Time::Unscaled() < *_showAt) return;
    // Sets the text again just when the second changes: 75 becomes 1:15.
    if (_shownSeconds != seconds)
        messageText->SetKey(messageKey, {fmt::format("{}:{:02}", seconds / 60, seconds % 60)});
    _shownSeconds = seconds;
    Show(true);
}
