#include "game/fleet/robots/Wrench.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/items/ClientHands.h"
#include "game/services/Achievements.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(Wrench) {
    FIELDS(conditionPerHit, repairHitSound, repairDoneSound, repairPitch);
    COMMAND(CmdRepairHit);
    RPC(RpcRepairFeedback);
}

bool Wrench::WouldAffect(const RaycastHit& hit) const {
    const auto* robot = hit.collider->gameObject.GetInParents<BotBreakdown>();
    return robot && robot->NeedsRepair();
}

HoverOutlineTarget* Wrench::GetActionPreview() const {
    RaycastHit hit;
    return IsOwner() && TryGetSwingHit(hit) && WouldAffect(hit)
               ? hit.collider->gameObject.GetInParents<HoverOutlineTarget>()
               : nullptr;
}

SwingOutcome Wrench::OnSwingHit(const RaycastHit& hit) {
    if (!WouldAffect(hit)) return SwingOutcome::Ineffective;
    Send<&Wrench::CmdRepairHit>(hit.collider->gameObject.GetInParents<NetworkIdentity>(), hit.point);
    return SwingOutcome::Effective;
}

void Wrench::CmdRepairHit(Connection& sender, Ref<NetworkIdentity> target, Vector3 point) {
    auto* robot = target ? target->gameObject.Get<BotBreakdown>() : nullptr;
    if (!robot || !robot->NeedsRepair()) return;
    if (!ClientHands::Strike(sender, {SwingToolKind::Wrench}, robot->transform.Position())) return;
    bool finished = robot->ServerRepair(conditionPerHit);
    if (finished) {
        ShiftSummaryManager::ServerReportWork(&sender, WorkCategory::RepairBot, 1);
        Achievements::ServerAddStat(&sender, "BOTS_REPAIRED", 1);
    }
    Send<&Wrench::RpcRepairFeedback>(target, finished, robot->Condition01(), point);
}

void Wrench::RpcRepairFeedback(Ref<NetworkIdentity> target, bool finished, float condition01, Vector3 point) {
    if (!target) return;
    if (auto* robot = target->gameObject.Get<BotBreakdown>())
        robot->PlayRepairEffect(point, finished, condition01);
    SoundFX::PlayAt(finished ? repairDoneSound : repairHitSound, target->transform.Position(),
                    finished ? 1 : Lerp(repairPitch.x, repairPitch.y, Clamp01(condition01)));
}

// What it reports

void Wrench::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Repair"));
}

void Wrench::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    int hits = CeilToInt(1 / conditionPerHit - 0.0001f);
    lines.push_back(LocalizationManager::Get("Item_Stat_HitsToFixBot", {hits}));
}
