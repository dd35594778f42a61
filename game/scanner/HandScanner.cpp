/*
 * Counts the terrain types in a cone ahead of the scanner at intervals while it is on, and lists
 * their shares. OnTurned switches the light and resets the timer; Update turns the dish and starts
 * Scan when the timer has run out. Scan gets its counts from the tunnel at once, or asks the egg
 * and gets them through a callback; both ways end in Show, which fills the rows.
 */
#include "game/scanner/HandScanner.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Light.h"
#include "engine/ui/canvas/UiText.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/input/ControlGlyphs.h"
#include "game/scanner/ScannerLayerRow.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/tunnel/TunnelTerrain.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <numeric>

COMPONENT_CLASS(HandScanner) {
    FIELDS(scanOrigin, scanRange, scanHalfAngle, scanLight, scanInterval, rowTemplate, emptyText, maxRows,
           radarDish, dishAxis, dishSpeed, dishAcceleration);
}

void HandScanner::Awake() {
    Super::Awake();
    // The light shows the cone that is scanned, and its angle is the full one: a half angle of 30
    // makes 60.
    scanLight->angle = 2 * scanHalfAngle;
    scanLight->range = scanRange;
    scanLight->SetEnabled(false);
    ClearReadout();
}

void HandScanner::OnTurned(bool on) {
    if (!scanLight) return; // it ends with the scanner
    scanLight->SetEnabled(on);
    // With no time left to wait, the next Update scans right away instead of an interval later.
    _untilScan = 0;
    if (!on) ClearReadout();
}

void HandScanner::Update() {
    Super::Update();
    float time = Time::Delta();
    // The dish has its own speed, so it runs on after the scanner is switched off: from 360
    // degrees a second, it stops in half a second.
    _dishSpin = MoveTowards(_dishSpin, IsOn() ? dishSpeed : 0, dishAcceleration * time);
    Transform& dish = radarDish->transform;
    if (_dishSpin > 0)
        dish.SetLocalRotation(dish.LocalRotation() * Quaternion::AngleAxis(_dishSpin * time, dishAxis));
    // The order matters: time runs only while the scanner is on, but it also runs while an answer
    // is awaited. A late answer is therefore followed by the next scan at once, and two requests
    // never overlap.
    if (!IsOn() || (_untilScan -= time) > 0 || _isCounting) return;
    _untilScan = scanInterval;
    Scan();
}

void HandScanner::Scan() {
    Vector3 from = scanOrigin->transform.Position(), ahead = scanOrigin->transform.Forward();
    const auto* tunnel = TunnelTerrain::Instance();
    if (tunnel && tunnel->Covers(from, scanRange))
        return Show(tunnel->CountLayers(from, ahead, scanRange, scanHalfAngle), tunnel->GetTypes());
    if (!_egg) _egg = GameObject::Find<EggTerrain>();
    if (!_egg) return;
    // Set before the request, so that an answer given within the call still clears it.
    _isCounting = true;
    _egg->RequestTypeCounts(from, ahead, scanRange, scanHalfAngle,
                            [self = Ref(*this)](std::vector<int>* counts) {
                                if (!self) return;
                                // Cleared even when there are no counts; otherwise one failed
                                // request would stop all later scans. An answer that comes after
                                // switching off isn't shown, as the readout has been cleared by
                                // then.
                                self->_isCounting = false;
                                if (counts && self->IsOn())
                                    self->Show(*counts, self->_egg->TypeRegistry()->types);
                            });
}

// The most first; what makes up less than half a percent is left out.
void HandScanner::Show(const std::vector<int>& counts, Types types) {
    int total = std::accumulate(counts.begin(), counts.end(), 0);
    std::vector<std::pair<float, size_t>> shares;
    // The index of a count is also the index of its type, so that is kept beside the share. Of
    // 1000 samples, 3 round to 0 percent and are dropped, while 6 round to 1 and stay.
    for (size_t type = 0; type < counts.size(); ++type)
        if (float share = float(counts[type]) / float(std::max(total, 1)); RoundToInt(share * 100) > 0)
            shares.emplace_back(share, type);
    // Being stable, the sort keeps equal shares in the order of their types, so rows don't swap
    // places from scan to scan.
    std::ranges::stable_sort(shares, std::greater(), &std::pair<float, size_t>::first);
    shares.resize(std::min(shares.size(), size_t(maxRows)));

    emptyText->gameObject.SetActive(total == 0);
    emptyText->text = LocalizationManager::Get("Scanner_NoTerrain");
    // Rows are made when first needed and then reused; those beyond the current shares are only
    // hidden.
    while (_rows.size() < shares.size())
        _rows.emplace_back(Instantiate(*rowTemplate, rowTemplate->transform.Parent()));
    for (size_t i = 0; i < _rows.size(); ++i) {
        _rows[i]->gameObject.SetActive(i < shares.size());
        if (i >= shares.size()) continue;
        const TerrainType& type = *types[shares[i].second];
        _rows[i]->Set(LocalizationManager::Get(ResourceTypeNames::NameKey(type.resourceType)),
                      shares[i].first, type.scanColor);
    }
}

void HandScanner::ClearReadout() {
    emptyText->gameObject.SetActive(false);
    for (const Ref<ScannerLayerRow>& row : _rows) row->gameObject.SetActive(false);
}

void HandScanner::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Scan"));
}

void HandScanner::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    lines.push_back(LocalizationManager::Get("Item_Stat_ScanRange", {scanRange}));
}
