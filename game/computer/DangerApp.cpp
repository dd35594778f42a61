#include "game/computer/DangerApp.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/computer/ScreenView.h"
#include "game/computer/TerminalAlarm.h"
#include "game/events/AgitationManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(DangerApp) {
    FIELDS(maxViewDistance, inspectText, threatText, threatFill, threatGradient, hazardAlarm);
}

void DangerApp::Start() { NOT_BUILT("hazards and warnings on the danger screen"); }

void DangerApp::Update() {
    if (!IsScreenInView(inspectText->rect, maxViewDistance)) return;
    if (!_egg) _egg = GameObject::Find<EggMeshGenerator>(); // it comes with the shift
    inspectText->text = InspectCrew();
    ShowThreat();
}

// Everybody's place as a direction from the middle of the egg, and how high its surface is there.
std::string DangerApp::InspectCrew() const {
    std::vector<Player*> crew = Player::All();
    std::sort(crew.begin(), crew.end(), [](Player* a, Player* b) { return a->NetId() < b->NetId(); });
    std::string text;
    for (const Player* player : crew) {
        std::string name = player->playerController ? player->playerController->DisplayName()
                                                    : LocalizationManager::Get("Danger_UnknownPlayer");
        text += ToUtf8(ToUtf32(name).substr(0, 16)) + ":\n";
        if (!_egg) continue;
        Vector3 way = _egg->transform.ToLocalPoint(player->WorldPosition());
        way = way.SqrLength() > 1e-6f ? way.Normalized() : Vector3::Up();
        float angle = Atan2(way.z, way.x) * RadToDeg;
        text += LocalizationManager::Get("Danger_Location", {RoundToInt(angle < 0 ? angle + 360 : angle),
                                                             RoundToInt(_egg->SurfaceHeight(way))}) +
                "\n\n";
    }
    return text;
}

void DangerApp::ShowThreat() {
    float agitation = AgitationManager::Agitation01();
    threatFill->fillAmount = agitation;
    threatFill->color = threatGradient.Evaluate(agitation);
    threatText->text = LocalizationManager::Get("Danger_Agitation", {RoundToInt(agitation * 100), 100});
}
