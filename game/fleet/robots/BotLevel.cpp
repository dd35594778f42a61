/*
 * Teaches robots: a level is held by the server, synced to the peers, and raised when a player
 * gives up a crystal. RequestLevelUp on a client sends CmdLevelUp; the server checks the offer
 * again, sets the level, reports the gain, sends out the effect and destroys the crystal. A change
 * of the synced level raises LevelChanged, which other components listen to. The remaining
 * functions turn a level into curve values, names and save ids, and count the levels still to be
 * learnt for work orders.
 */
#include "game/fleet/robots/BotLevel.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/deposits/BotUpgradeItem.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/IFleetBot.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/services/Achievements.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(BotLevel) {
    FIELDS(maxLevel, levelUpEffect, levelUpSound);
    COMMAND(CmdLevelUp, AnyClient);
    RPC(RpcPlayLevelUp);
}

void BotLevel::Awake() {
    _bot = gameObject.Get<IFleetBot>();
    if (!levelUpSound) LogError("[BotLevel] '{}' has no Level Up Sound", gameObject.name);
}

// Without an IFleetBot there is nothing to buy, so only maxLevel limits such a robot.
bool BotLevel::CanRaiseLevel() const { return _level < maxLevel && (!_bot || _bot->IsPurchased()); }

float BotLevel::SampleOn(const BotLevel* level, const BotLevelCurve& curve) {
    if (!level) return curve.atLevel1;
    // With maxLevel 10, level 1 samples at 0, level 4 at 3/9 and level 10 at 1. With maxLevel 1
    // the division would be by zero, so the curve's end value is taken.
    return curve.Evaluate(level->maxLevel < 2 ? 1 : float(level->_level - 1) / float(level->maxLevel - 1));
}

// Its name

std::string BotLevel::FormatName(const std::string& baseName, const BotLevel* level) {
    return level ? LocalizationManager::Get("Bot_Name_Leveled", {ToRoman(level->_level), baseName})
                 : baseName;
}

std::string BotLevel::ToRoman(int value) {
    if (value < 1) return std::to_string(value);
    constexpr std::pair<int, const char*> numerals[] = {
        {1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"}, {90, "XC"}, {50, "L"},
        {40, "XL"},  {10, "X"},   {9, "IX"},  {5, "V"},    {4, "IV"},  {1, "I"}};
    std::string text;
    for (auto [worth, numeral] : numerals)
        for (; value >= worth; value -= worth) text += numeral;
    return text;
}

// Learning

bool BotLevel::AcceptsLevelUpItem(const HeldItem* item) const {
    return item && CanRaiseLevel() && item->gameObject.Get<BotUpgradeItem>();
}

void BotLevel::RequestLevelUp(HeldItem& item) { Send<&BotLevel::CmdLevelUp>(&item); }

// No client owns a robot, so whoever is holding the crystal can give it.
void BotLevel::CmdLevelUp(Connection& sender, Ref<HeldItem> crystal) {
    if (!AcceptsLevelUpItem(crystal.Get()) || !crystal->holder) return;
    const auto* player = crystal->holder->gameObject.GetInParents<NetworkIdentity>();
    // Any client may send this command, so the sender must own the player who holds the crystal,
    // and the robot must be within reach.
    if (!player || player->Owner() != &sender || !ClientHands::Reach(sender, transform.Position())) return;

    const auto& lesson = *crystal->gameObject.Get<BotUpgradeItem>();
    // The gain is measured, not taken from the crystal, because ServerSetLevel clamps: at level 8
    // of 10, a crystal worth 3 reports 2.
    int before = _level;
    ServerSetLevel(before + lesson.levels);
    DailyTaskManager::ServerReport(WorkOrderVerb::UpgradeBots, _level - before);
    ShiftSummaryManager::ServerReportWork(player, WorkCategory::UpgradeBot, float(_level - before));
    if (_level >= maxLevel) Achievements::ServerGrant(&sender, "FULLY_UPGRADED");
    // `lesson` refers into the crystal, so its colour has to be read before the crystal is
    // destroyed.
    Send<&BotLevel::RpcPlayLevelUp>(lesson.effectColor);
    if (PlayerController* teacher = crystal->holder->GetPlayer()->playerController.Get())
        teacher->ServerShowTip("Tip_RobotLearnt");
    crystal->ServerTakeFromHolder();
    Destroy(crystal->gameObject);
}

void BotLevel::RpcPlayLevelUp(Color color) {
    if (levelUpEffect) {
        for (auto* system : levelUpEffect->gameObject.GetAllInChildren<ParticleSystem>(true))
            system->color = color;
        levelUpEffect->Play();
    }
    SoundFX::PlayAt(levelUpSound, transform.Position());
}

void BotLevel::ServerSetLevel(int level) {
    SERVER_ONLY();
    // Clamped before it is narrowed: 300 with maxLevel 10 becomes 10, where a bare cast would wrap
    // to 44.
    _level = uint8_t(Clamp(level, 1, maxLevel));
}

int BotLevel::ServerLevelsLeft() {
    int ofCrew = 0, forSale = 0;
    bool hasAny = false;
    for (const BotLevel* each : GameObject::FindAll<BotLevel>()) {
        const GarageTerminal* seller = each->_bot ? each->_bot->PurchaseTerminal() : nullptr;
        // A robot that no terminal sells counts as the crew's.
        if (!seller || seller->IsUnlocked()) {
            hasAny = true;
            ofCrew += std::max(0, each->maxLevel - each->_level);
        } else if (!seller->IsWorkOrderGated()) {
            // An unsold robot counts from level 1, so maxLevel 10 leaves 9. Robots gated by a work
            // order count in neither sum.
            forSale += std::max(0, each->maxLevel - 1);
        }
    }
    // One robot of the crew is enough to leave out those for sale, even if it has nothing left to
    // learn and the result is 0.
    return hasAny ? ofCrew : forSale;
}
static int LevelsLeft(const WorkOrderStep&) { return BotLevel::ServerLevelsLeft(); }
static WorkOrderSupply s_botUpgrades(WorkOrderVerb::UpgradeBots, {.left = &LevelsLeft});

std::string BotLevel::SaveId() const {
    const GarageTerminal* seller = _bot ? _bot->PurchaseTerminal() : nullptr;
    return seller ? seller->TerminalId() : "";
}
