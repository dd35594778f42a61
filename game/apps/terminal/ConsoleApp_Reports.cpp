// What the console's server answers.
#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/ui/canvas/UiText.h"
#include "game/agitation/AgitationManager.h"
#include "game/apps/terminal/ConsoleApp.h"
#include "game/apps/terminal/LabLore.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/fleet/robots/BotFleetManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

#include <algorithm>

using namespace LocalizedSyncedString;

// Lines

void ConsoleApp::Append(ConsoleLine line) {
    _log.Add(std::move(line));
    while (_log.Size() > size_t(maxLog)) _log.RemoveAt(0);
}

void ConsoleApp::Say(std::string_view key, std::initializer_list<Argument> arguments) {
    Append({{Pack(key, arguments)}});
}

void ConsoleApp::SayItem(std::string_view key, std::initializer_list<Argument> arguments) {
    Append({{Pack(key, arguments)}, true});
}

void ConsoleApp::Table(std::initializer_list<Argument> cells) {
    ConsoleLine line;
    for (const Argument& cell : cells) line.cells.push_back(Pack("Con_Cell", {cell}));
    Append(std::move(line));
}

void ConsoleApp::ServerOnLogout() {
    _log.Clear();
    _syncInput = "";
    _pendingConfirm.clear();
}

// Commands

const ConsoleApp::Command ConsoleApp::Commands[] = {
    {"HELP", nullptr, &ConsoleApp::Help},
    {"STATUS", "Con_HelpDesc_Status", &ConsoleApp::Status},
    {"SCHEDULE", "Con_HelpDesc_Schedule", &ConsoleApp::Schedule},
    {"BOTS", "Con_HelpDesc_Bots", &ConsoleApp::Bots},
    {"CREW", "Con_HelpDesc_Crew", &ConsoleApp::Crew},
    {"LEDGER", "Con_HelpDesc_Ledger", &ConsoleApp::Ledger},
    {"CLEAR", "Con_HelpDesc_Clear"},
    {"AUDIT", "Con_HelpDesc_Audit"},
    {"DISTRIBUTE_WEALTH", "Con_HelpDesc_Wealth"},
    {"CUT_POWER", "Con_HelpDesc_CutPower"},
    {"RESTORE_POWER", "Con_HelpDesc_RestorePower"},
    {"SLEEP_AID", "Con_HelpDesc_SleepAid"},
    {"CONFIRM"}};

void ConsoleApp::ServerRun(const std::string& command) {
    Say("Con_Echo", {command});
    if (command.empty()) return;
    std::string verb = command.substr(0, command.find(' '));
    std::string pending = std::exchange(_pendingConfirm, ""); // anything but CONFIRM cancels it
    if (verb == "CLEAR") return _log.Clear();

    auto found = std::ranges::find(Commands, verb, &Command::name);
    if (found == std::end(Commands))
        Say("Con_Unknown", {verb});
    else if (found->report)
        (this->*found->report)();
    else if (verb == "SLEEP_AID")
        AskToConfirm(verb);
    else if (verb == "CONFIRM")
        Confirm(pending);
    else
        ServerRequest(verb);
    Append({});
}

void ConsoleApp::Help() {
    Say("Con_Help_Title");
    for (const Command& each : Commands) {
        if (each.name == std::string_view("AUDIT")) Say("Con_Help_Controls"); // the controls start here
        if (each.help) Append({{Pack("Con_Cell", {each.name}), each.help}, true});
    }
}

void ConsoleApp::Status() {
    const DayClock* clock = BreakManager::Clock();
    Say("Con_Status_Facility", {LabLore::Facility, FormatValue(CurrentDay(), "D2"),
                                clock ? DayClock::FormatTime(clock->InGameMinutes()) : "--:--"});
    Say("Con_Status_Shift", {KeyArg(BreakManager::IsSleepPhase() ? "Con_Shift_Sleep" : "Con_Shift_Work")});
    Say("Con_Status_Specimen", {KeyArg(SpecimenKey())});
    float agitation = AgitationManager::Agitation01();
    constexpr int barWidth = 12;
    size_t bars = size_t(Clamp(RoundToInt(agitation * barWidth), 0, barWidth));
    Say("Con_Status_Agitation",
        {std::string(bars, '|') + std::string(barWidth - bars, '.'), RoundToInt(agitation * 100)});
    Say("Con_Status_Personnel", {GameManager::GetAllPlayerControllers().size()});
}

void ConsoleApp::Schedule() {
    const DayClock* clock = BreakManager::Clock();
    if (!clock) return Say("Con_Unavailable");
    Say("Con_Sched_Wake", {DayClock::FormatTime(float(clock->WakeHour()) * 60)});
    Say("Con_Sched_Sleep", {DayClock::FormatTime(float(clock->SleepHour()) * 60)});
    Say("Con_Sched_Disposal");
}

void ConsoleApp::Bots() {
    const BotFleetManager* fleet = BotFleetManager::Instance();
    auto report = [&](const char* key, BotType type) {
        SayItem(key, {fleet ? fleet->OwnedCount(type) : 0, fleet ? fleet->PadCount(type) : 0});
    };
    Say("Con_Bots_Crew");
    report("Con_Bots_CrewCollectors", BotType::Collector);
    report("Con_Bots_CrewDrones", BotType::Drone);
    Append({});
    Say("Con_Bots_Facility");
    SayItem("Con_Bots_FacilityCollectors", {facilityCollectors});
    SayItem("Con_Bots_FacilityDrones", {facilityDrones});
}

// The crew

std::string ConsoleApp::NameOf(const PlayerController& player) {
    return player.steamName->empty() ? "P" + std::to_string(player.index + 1)
                                     : UpperCase(player.steamName.Get());
}

void ConsoleApp::Crew() {
    Table({KeyArg("Con_Col_Name"), KeyArg("Con_Col_State"), KeyArg("Con_Col_Location"),
           KeyArg("Con_Col_Balance")});
    for (const PlayerController* each : GameManager::GetAllPlayerControllers()) {
        const Player* player = each->player.Get();
        const PlayerAccount* account = FinanceManager::GetAccount(each->steamId);
        bool isHome = player && BreakManager::IsInQuarters(player->WorldPosition());
        Table({NameOf(*each), KeyArg(player && player->IsAsleep() ? "Con_Crew_Asleep" : "Con_Crew_Active"),
               KeyArg(isHome ? "Con_Crew_Quarters" : "Con_Crew_Lab"),
               account ? MoneyArg(account->balance) : Argument("-")});
    }
}

void ConsoleApp::Ledger() {
    Table({KeyArg("Con_Col_Name"), KeyArg("Con_Col_Balance"), KeyArg("Con_Col_Income"),
           KeyArg("Con_Col_Expenses")});
    for (const PlayerController* each : GameManager::GetAllPlayerControllers()) {
        if (const PlayerAccount* account = FinanceManager::GetAccount(each->steamId))
            Table({NameOf(*each), MoneyArg(account->balance), MoneyArg(account->totalIncome),
                   MoneyArg(-account->totalExpenses)});
        else
            Table({NameOf(*each), "-", "-", "-"});
    }
}
