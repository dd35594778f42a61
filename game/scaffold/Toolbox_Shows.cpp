/*
 * Shows the holder where a piece would go, and tells everyone how full the box is. UpdatePreviews
 * makes the ghost and the pole spots when they are first needed and hands them the current aim;
 * HidePreviews switches them off but keeps them for the next call. The status text reads what the
 * ghost found and the aim saved by UpdatePreviews, so it is only as fresh as the last preview.
 * Changes of the piece count drive the fill level and the jingle.
 */
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Tween.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/input/ControlGlyphs.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/PoleSpotMarkers.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/SmartPlacer.h"
#include "game/scaffold/Toolbox.h"
#include "game/words/LocalizationManager.h"

// Only the holder can build, so only the holder sees them.
void Toolbox::UpdatePreviews(const HoldContext& context) {
    // IsPlanInSight measures from this aim later, outside the preview call.
    _lastAimOrigin = context.aimOrigin, _lastAimDirection = context.aimDirection;
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    if (!manager) return;
    if (!_ghost)
        _ghost = PlacementGhost::Create({ghostValidMaterial, ghostInvalidMaterial, ghostWarningMaterial});
    // The spots are optional: without a material or a mesh none are made, and the ghost works
    // alone.
    if (!_poleSpots && poleSpotMaterial && poleSpotMesh)
        _poleSpots = PoleSpotMarkers::Create(poleSpotMaterial, poleSpotMesh);

    // An empty box switches the ghost off, which also turns the status text into the idle dash.
    // The pole spots stay on.
    _ghost->gameObject.SetActive(!IsEmpty());
    if (!IsEmpty())
        _ghost->UpdatePreview({.origin = context.aimOrigin,
                               .direction = context.aimDirection,
                               .range = placementRange,
                               .layers = Layers::Mask(placementLayers),
                               .overlapLayers = Layers::Mask(overlapLayers)},
                              CurrentPieceType(), manager->Grid());
    if (!_poleSpots) return;
    _poleSpots->gameObject.SetActive(true);
    _poleSpots->Refresh(*manager, context.aimOrigin, poleSpotRadius);
}

void Toolbox::HidePreviews() {
    // Both are null until the first UpdatePreviews, so a box can be pocketed or dropped before it
    // ever showed anything.
    if (_ghost) _ghost->gameObject.SetActive(false);
    if (_poleSpots) _poleSpots->gameObject.SetActive(false);
}

void Toolbox::OnRemainingChanged(int before, int now) {
    // Refills and pieces taken back raise the count and jingle; placing a piece lowers it and only
    // moves the fill level.
    if (now > before) Jingle();
    UpdateFillDisplay();
}

// _Level is the empty part.
void Toolbox::UpdateFillDisplay() {
    // With 15 of 20 pieces left, the fraction is 0.75 and _Level 0.25. A capacity below 1 counts
    // as empty instead of dividing by zero.
    float fraction = maxPieces < 1 ? 0 : float(_remainingPieces) / float(maxPieces);
    if (fillRenderer) fillRenderer->Overrides().Set("_Level", 1 - fraction);
}

void Toolbox::Jingle() {
    SoundFX::PlayAt(jingleSound, transform.Position());
    if (!jingleMesh) return;
    GameObject& owner = jingleMesh->gameObject;
    // A second refill during a jingle would otherwise leave two tweens writing the same shape.
    CancelTweens(owner);
    StartTween(owner, 0.0f, jinglePeak, jingleDuration,
               [this](float weight) { jingleMesh->SetShape(0, weight); }, {.ease = Ease::Punch});
}

// Descriptions and prompts

ItemAttribute Toolbox::PartsMeter() const {
    return ItemAttribute::Meter("Attr_Parts", _remainingPieces, maxPieces);
}

void Toolbox::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    const ScaffoldPieceDefinition* piece = CurrentDefinition();
    attributes.push_back(ItemAttribute::Text(
        "Attr_CurrentPiece", piece ? LocalizationManager::Get(piece->nameId)
                                   : TypeOf<PieceType>().Names()[size_t(CurrentPieceType())]));
    attributes.push_back(PartsMeter());
    attributes.push_back(ItemAttribute::Text("Attr_Placement", PlacementStatusText()));
}

void Toolbox::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    attributes.push_back(PartsMeter());
}

void Toolbox::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Place"));
    prompts.push_back(ControlGlyphs::Prompt("secondary", "Prompt_Cancel"));
    prompts.push_back(ControlGlyphs::Prompt("ScrollStep", "Prompt_CyclePiece"));
}

void Toolbox::GetShopDescription(std::vector<std::string>& lines) const {
    lines.push_back(LocalizationManager::Get("Item_Stat_CapacityPieces", {std::to_string(maxPieces)}));
}

// Ladders are attached to beams and everything else to poles, but nothing can be attached to a plan.
bool Toolbox::IsPlanInSight() const {
    constexpr float Beside = 2.5f; // metres
    const ScaffoldManager* manager = ScaffoldManager::Instance();
    return manager && std::ranges::any_of(manager->Grid().pieces, [&](const auto& each) {
               const ScaffoldPieceData& piece = each.value;
               // Skips finished pieces and the wrong kind: with a ladder in hand poles are
               // skipped, with anything else all but poles.
               if (piece.AllBoltsPlaced() || PlacementValidator::IsPole(piece.type) == HoldsLadder())
                   return false;
               Vector3 way = SmartPlacer::MiddleOf(manager->Grid(), piece) - _lastAimOrigin;
               // Finds the nearest point on the aim line, from the eye to the end of the range. A
               // plan 6 m ahead and 2 m aside is 2 m from it and counts; one behind the player is
               // measured from the eye.
               float ahead = Clamp(Dot(way, _lastAimDirection), 0.0f, placementRange);
               return Distance(way, _lastAimDirection * ahead) < Beside;
           });
}

std::string Toolbox::PlacementStatusText() const {
    std::string text = "—";
    Color color = idleColor;
    if (_ghost && _ghost->gameObject.IsActive()) {
        PlacementIssue issue = _ghost->Issue();
        if (issue != PlacementIssue::None) {
            std::string name(TypeOf<PlacementIssue>().Names()[size_t(issue)]);
            bool isAlone = issue == PlacementIssue::NothingToAttach;
            // The later lines win: a plan in sight replaces the advice about beams or poles, since
            // bolting it comes first.
            if (isAlone && HoldsLadder()) name = "WantsBeam";
            if (isAlone && HoldsFloor()) name = "WantsPoles";
            if (isAlone && IsPlanInSight()) name = "WantsBolts";
            std::string key = "Scaffold_Issue_" + name;
            color = issue == PlacementIssue::WillCollapse ? warningColor : issueColor;
            text = issue == PlacementIssue::NeedsConnections
                       ? LocalizationManager::Get(key, {std::to_string(_ghost->IssueConnected()),
                                                        std::to_string(_ghost->IssueNeeded())})
                       : LocalizationManager::Get(key);
        } else if (_ghost->IsValid()) {
            color = validColor;
            text = LocalizationManager::Get("Scaffold_Status_Valid");
        }
    }
    // The default issueColor {1, 0.42, 0.36} becomes FF6B5C. Clamping keeps each share within two
    // hex digits.
    auto byte = [](float share) { return RoundToInt(Clamp01(share) * 255); };
    return fmt::format("<color=#{:02X}{:02X}{:02X}>{}</color>", byte(color.r), byte(color.g), byte(color.b),
                       text);
}
