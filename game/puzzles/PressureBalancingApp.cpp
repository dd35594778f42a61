/*
 * Runs a puzzle of sliders that move each other, all of which have to rest in their zones
 * together. The server deals rules and starting values, and each peer shows its own copy,
 * localValues. While the seated player drags, the rules change that copy, and the whole list is
 * sent now and then, and once more on release, which is when the server checks for a solution.
 * Other peers take over the synced values.
 */
#include "game/puzzles/PressureBalancingApp.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/controls/Slider.h"
#include "game/computer/ScreenMotion.h"

#include <algorithm>

COMPONENT_CLASS(PressureSliderUI) { FIELDS(slider, targetZone, inZoneIndicator, inZoneFadeDuration); }
COMPONENT_CLASS(PressureBalancingApp) {
    FIELDS(sliderRowPrefab, difficulties, syncSendInterval, matchSound, unmatchSound, matchPitches);
    COMMAND(CmdSetState, AnyClient);
}

void PressureSliderUI::SetTargetZone(float center, float halfWidth) {
    // Anchors are fractions of the parent's height: centre 0.5 and half width 0.1 give 0.4 to 0.6.
    // A zone at 0.95 is cut off at 1 instead of sticking out.
    targetZone->anchorMin = {targetZone->anchorMin->x, Clamp01(center - halfWidth)};
    targetZone->anchorMax = {targetZone->anchorMax->x, Clamp01(center + halfWidth)};
}

void PressureSliderUI::SetInZone(bool inZone) {
    // Fades just when the state changes, since RefreshZones calls this for every row with each
    // movement.
    if (std::exchange(_isLit, inZone) != inZone)
        ScreenMotion::Fade(*inZoneIndicator, inZone ? 1 : 0, inZoneFadeDuration);
}

// On the server

void PressureBalancingApp::Deal() {
    PressureRules rules;
    PressureRules::Places start = rules.Deal(Dice(), difficulties.at(size_t(DifficultyIndex())));
    size_t parked = 0;
    // Sliders that start in their zones are counted for the log, but the deal is kept.
    for (size_t i = 0; i < start.size(); ++i) parked += rules.InZone(start, i);
    if (parked)
        LogWarning("[PressureBalancingApp] {} of {} sliders opened parked in zone", parked, start.size());
    // The rules come first because they have no callback, while new values can lead to
    // RefreshZones, which reads them.
    _syncedRules = rules;
    syncedValues = start;
}

void PressureBalancingApp::CmdSetState(Connection& sender, std::vector<float> values, bool checkSolved) {
    // The values are matched to sliders by position, so a list of another length is refused as a
    // whole.
    if (!ServerAccepts(sender) || values.size() != syncedValues->size()) return;
    for (float& value : values) value = value > 0 ? std::min(value, 1.0f) : 0; // NaN becomes 0 too
    syncedValues = values;
    // Passing through a solution during a drag isn't enough, as checkSolved is sent as true on
    // release.
    if (checkSolved && _syncedRules->AllInZone(values)) Solve();
}

// The screen

void PressureBalancingApp::Build() {
    localValues = syncedValues;
    rows.clear();
    wasInZone.clear();
    for (size_t i = 0; i < localValues.size(); ++i) {
        auto& row = AddPiece(sliderRowPrefab, int(i));
        row.slider->SetInteractable(IsLocalUser() && !IsCompleted());
        row.slider->changed.Add(this, [this, i](float value) { OnSliderChanged(i, value); });
        row.slider->released.Add(this, [this] { OnSliderReleased(); });
        row.SetTargetZone(_syncedRules->targetCenters.at(i), _syncedRules->targetHalfWidths.at(i));
        rows.emplace_back(row);
        // Starting from the real state keeps the first ShowValues from playing sounds for sliders
        // already in their zones.
        wasInZone.push_back(_syncedRules->InZone(localValues, i));
    }
    ShowValues();
}

void PressureBalancingApp::OnLocalUserChanged(bool active) {
    Super::OnLocalUserChanged(active);
    // Build sets this for whoever is seated at that time, so it has to be renewed when that
    // changes.
    for (const Ref<PressureSliderUI>& row : rows) row->slider->SetInteractable(active && !IsCompleted());
}

void PressureBalancingApp::OnSliderChanged(size_t index, float value) {
    if (!CanMove()) return;
    _syncedRules->Drag(localValues, index, value);
    ShowValues();
    // At the default interval of 0.05 seconds, at most 20 messages a second are sent. A skipped
    // one isn't missed, since the next carries all values and the release sends the last ones.
    if (Time::Unscaled() < nextSyncTime) return;
    nextSyncTime = Time::Unscaled() + syncSendInterval;
    Send<&PressureBalancingApp::CmdSetState>(localValues, false);
}

void PressureBalancingApp::OnSliderReleased() {
    if (!CanMove()) return;
    // Shows the result without waiting for the server, which checks again before it solves the
    // puzzle.
    ShowSuccess(_syncedRules->AllInZone(localValues));
    Send<&PressureBalancingApp::CmdSetState>(localValues, true);
}

void PressureBalancingApp::OnSyncedValuesChanged() {
    // The seated player's own values are ahead of the synced ones, which would pull the sliders
    // back during a drag.
    if (!IsBuilt() || IsLocalUser() || syncedValues->size() != rows.size()) return;
    localValues = syncedValues;
    ShowValues();
}

void PressureBalancingApp::ShowValues() {
    for (size_t i = 0; i < rows.size(); ++i) rows[i]->slider->SetValueSilently(localValues[i]);
    RefreshZones();
}

// Each slider that enters its zone sounds one step higher than the one before.
void PressureBalancingApp::RefreshZones() {
    for (size_t i = 0; i < rows.size(); ++i) {
        bool inZone = _syncedRules->InZone(localValues, i);
        rows[i]->SetInZone(inZone);
        if (wasInZone[i] == inZone) continue;
        // Leaves out the slider itself, so entering and leaving use the same pitch: with two
        // others in their zones it is 1.26 both ways. From five others on, the last default pitch,
        // 2, is used.
        size_t others = size_t(std::ranges::count(wasInZone, true)) - wasInZone[i];
        PlayAppSound(inZone ? matchSound : unmatchSound,
                     matchPitches[std::min(others, matchPitches.size() - 1)]);
        // Updated within the loop, so that two sliders entering in the same pass get successive
        // pitches, such as 1 and 1.122.
        wasInZone[i] = inZone;
    }
}
