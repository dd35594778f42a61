/*
 * Redraws the danger screen each frame from what the egg, the agitation manager and the event
 * directors report. Update sets the alarm first and goes on to the crew list, the meter and the
 * step marks only while the screen is in view. The egg, the manager and the station may be absent,
 * and the text and marks that need them are then shortened or left out.
 */
#include "game/apps/DangerApp.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/text/TextMarkup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/agitation/AgitationManager.h"
#include "game/computer/ScreenView.h"
#include "game/computer/TerminalAlarm.h"
#include "game/events/EventDirector.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(DangerApp) {
    FIELDS(maxViewDistance, inspectText, threatText, threatFill, threatGradient, warnFlashHz, stepLinePrefab,
           stepLineAvailable, stepLineUsed, hazardAlarm);
}

namespace {
std::string InRed(const std::string& text) { return "<color=#FF4040>" + text + "</color>"; }
}

void DangerApp::Update() {
    bool isUrgent = EventDirector::HazardRunning() || EventDirector::HeatEventLeadingIn();
    // Comes before the view check, so the alarm also changes while nobody is near enough to read
    // the screen.
    hazardAlarm->SetLit(isUrgent);
    if (!IsScreenInView(inspectText->rect, maxViewDistance)) return;
    if (!_egg) _egg = GameObject::Find<EggMeshGenerator>(); // it appears with the shift
    inspectText->text = InspectCrew();
    // True for the first half of each cycle: at 4 flashes a second, 0.125 seconds on and 0.125
    // off. Unscaled time keeps the rhythm independent of the game's speed.
    ShowThreat(isUrgent && Repeat(float(Time::Unscaled()) * warnFlashHz, 1) < 0.5f);
    ShowSteps();
}

std::string DangerApp::InspectCrew() const {
    std::vector<Player*> crew = Player::All();
    // Sorting by id keeps each player's entry in a steady place, whatever order the list arrives
    // in.
    std::ranges::sort(crew, {}, &Player::NetId);
    std::string text;
    for (const Player* player : crew) text += Inspect(*player) + "\n\n";
    return text;
}

// A player's place as a direction from the middle of the egg, how high its surface is there, and how much it minds.
std::string DangerApp::Inspect(const Player& player) const {
    std::string name = player.playerController ? player.playerController->DisplayName()
                                               : LocalizationManager::Get("Danger_UnknownPlayer");
    // Cuts by code points, because cutting bytes could split a character. Escaping comes after the
    // cut, so that no escape is cut in half and the name is not read as markup.
    std::string text = EscapeMarkup(ToUtf8(ToUtf32(name).substr(0, 16))) + ":";
    if (!_egg) return text;
    Vector3 way = _egg->transform.ToLocalPoint(player.WorldPosition());
    // A player right at the middle has no direction, so up stands in and nothing near zero is
    // normalized.
    way = way.SqrLength() > 1e-6f ? way.Normalized() : Vector3::Up();
    float angle = Atan2(way.z, way.x) * RadToDeg;
    // Atan2 gives -180 to 180 degrees; a negative angle gets a full turn added, so -90 shows as
    // 270.
    text += "\n" + LocalizationManager::Get("Danger_Location", {RoundToInt(angle < 0 ? angle + 360 : angle),
                                                                RoundToInt(_egg->SurfaceHeight(way))});
    const AgitationManager* agitation = AgitationManager::Instance();
    float danger = agitation ? agitation->DangerInDirection(way) : 0;
    std::string threat = LocalizationManager::Get("Danger_Threat", {RoundToInt(danger * 100)});
    return text + "\n" + (danger > 0.5f ? InRed(threat) : threat);
}

void DangerApp::ShowThreat(bool flashes) {
    float agitation = AgitationManager::Agitation01();
    threatFill->fillAmount = agitation;
    threatFill->color = flashes ? Color() : threatGradient.Evaluate(agitation);
    threatText->text = ThreatText(flashes);
}

// The second line shows one message, and the order of the tests decides which: the station's
// warning hides a hazard, a hazard hides a full meter, and the points still missing come last.
std::string DangerApp::ThreatText(bool flashes) const {
    const AgitationManager* egg = AgitationManager::Instance();
    if (!egg) return "";
    float agitation = egg->Agitation(), most = egg->MaxAgitation();
    std::string text =
        LocalizationManager::Get("Danger_Agitation", {RoundToInt(agitation), RoundToInt(most)}) + "\n";
    const CreatureWarningDirector* station = CreatureWarningDirector::Instance();
    if (station && station->WarningActive())
        return text + "<color=#FFA040>" + LocalizationManager::Get("Danger_StationLit") + "</color>";
    if (EventDirector::HazardRunning()) {
        std::string hazard = LocalizationManager::Get("Danger_HazardImpact");
        return text + (flashes ? InRed(hazard) : hazard);
    }
    if (AgitationManager::IsFull()) return text + InRed(LocalizationManager::Get("Danger_WarningImminent"));
    // Rounding could show 0 before the meter is full: at 99.7 of 100 it says 1 instead.
    return text + LocalizationManager::Get("Danger_ToWarning", {std::max(1, RoundToInt(most - agitation))});
}

void DangerApp::ShowSteps() {
    const CreatureWarningDirector* station = CreatureWarningDirector::Instance();
    if (!station || !stepLinePrefab) return;
    // Starts from the marks already made, so each step gets its mark once, and more are added if
    // the count grows.
    for (int i = int(_steps.size()); i < station->StepCount(); ++i) {
        RectTransform& line = Instantiate(*stepLinePrefab, stepLinePrefab->transform.Parent());
        // Equal anchors pin the mark to one spot on its parent: a step at 0.25 sits a quarter of
        // the way along, at half the height.
        line.anchorMin = line.anchorMax = Vector2(station->StepLightAt01(i), 0.5f);
        line.gameObject.SetActive(true);
        _steps.push_back(line.gameObject.Get<Graphic>());
    }
    // Colours are set anew each time, because a step can change between used and available after
    // its mark was made.
    for (int i = 0; i < int(_steps.size()); ++i)
        _steps[size_t(i)]->color = station->StepUsed(i) ? stepLineUsed : stepLineAvailable;
}
