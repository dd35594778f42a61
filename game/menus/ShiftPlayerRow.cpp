#include "game/menus/ShiftPlayerRow.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftAward.h"
#include "game/daycycle/ShiftSummaryData.h"
#include "game/menus/RevealClock.h"
#include "game/menus/RollingFigure.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"
#include "game/words/WorkerName.h"

COMPONENT_CLASS(ShiftPlayerRow) {
    FIELDS(group, awardGroup, multiplierGroup, nameText, statusText, earningsText, multiplierText, awardIcon,
           colorSwatch, winnerIcon, nobodyIcon, appearSound, awardSound, multiplierSound, payoutSound,
           feeSound, appearDuration, bonusHoldSeconds, bonusCountDuration);
}

// The key of what is said about a player. Without an award it is one of several remarks, the same for everyone who
// reads it, but different on other days.
static std::string StatusKey(const ShiftPlayerResult& player) {
    switch (ShiftAward(player.featuredAward)) {
    case ShiftAward::CrashTestDummy: return "Shift_Award_MostRagdolls";
    case ShiftAward::Baller: return "Shift_Award_MostBasketsScored";
    case ShiftAward::HighRoller: return "Shift_Award_MostGambled";
    case ShiftAward::ArcadeAddict: return "Shift_Award_MostArcadeGames";
    case ShiftAward::Demolitionist: return "Shift_Award_MostChargesDetonated";
    case ShiftAward::Puzzler: return "Shift_Award_MostPuzzlesSolved";
    case ShiftAward::Rockbreaker: return "Shift_Award_MostTerrainMined";
    case ShiftAward::Shellcracker: return "Shift_Award_MostShellSplit";
    case ShiftAward::Peeler: return "Shift_Award_MostShellPeeled";
    case ShiftAward::GreaseMonkey: return "Shift_Award_MostBotsRepaired";
    case ShiftAward::Technician: return "Shift_Award_MostBotLevelsBought";
    case ShiftAward::Scaffolder: return "Shift_Award_MostScaffoldPlaced";
    case ShiftAward::BoltWrangler: return "Shift_Award_MostBoltsTightened";
    case ShiftAward::Packhorse: return "Shift_Award_MostBucketsDeposited";
    case ShiftAward::Scrapper: return "Shift_Award_MostItemsShredded";
    case ShiftAward::LongHauler: return "Shift_Award_MostMetresDriven";
    case ShiftAward::HardestWorker: return "Shift_Award_MostProductive";
    case ShiftAward::TopEarner: return "Shift_Award_MostEarned";
    case ShiftAward::BiggestSpender: return "Shift_Award_MostSpent";
    case ShiftAward::Slacker: return "Shift_Award_LeastProductive";
    case ShiftAward::None: break;
    }
    constexpr int Remarks = 6;
    return fmt::format("Shift_NoAward_{}", (player.steamId + uint32_t(player.incomeCents)) % Remarks);
}

void ShiftPlayerRow::Bind(const ShiftPlayerResult& player, Color color) {
    _income = player.incomeCents;
    _bonus = player.dreamBonusCents;
    _dreamt = player.dreamEggs > 0;
    nameText->text = UpperCase(WorkerName::Localize(player.name));
    earningsText->text = Money::Rounded(0);
    statusText->text = LocalizationManager::Get(StatusKey(player));
    awardIcon->sprite = player.featuredAward != 0 ? winnerIcon : nobodyIcon;
    awardIcon->color = player.featuredAward != 0 ? color : statusText->color;
    colorSwatch->color = color;
    _paysForGas = player.sleepFeeCents > 0;
    multiplierText->text =
        _paysForGas ? LocalizationManager::Get("Shift_SleepFee", {Money::Rounded(-player.sleepFeeCents)})
                    : LocalizationManager::Get("Shift_DreamMultiplier", {player.dreamEggs});
    for (const Ref<CanvasGroup>& each : {group, awardGroup, multiplierGroup}) each->alpha = 0;
}

Routine ShiftPlayerRow::Reveal(RevealClock& clock, float pitch) {
    SoundFX::Play(appearSound, pitch);
    co_await clock.Play(appearDuration, [&](float share) {
        group->alpha = Min(1, 2 * share);
        earningsText->text = Money::Rounded(RollingFigure::At(_income, share));
    });
    SoundFX::Play(awardSound);
    co_await clock.Pop(*awardGroup);
    if (!_dreamt && !_paysForGas) co_return;

    SoundFX::Play(_paysForGas ? feeSound : multiplierSound);
    co_await clock.Pop(*multiplierGroup);
    if (_bonus < 1) co_return;
    co_await clock.Wait(bonusHoldSeconds);
    SoundFX::Play(payoutSound);
    co_await clock.Play(bonusCountDuration, [&](float share) {
        earningsText->text = Money::Rounded(Money::Add(_income, RollingFigure::At(_bonus, share)));
    });
}
