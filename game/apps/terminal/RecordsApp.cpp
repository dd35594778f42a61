#include "game/apps/terminal/RecordsApp.h"

#include "engine/data/Unicode.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/apps/terminal/CrewHistory.h"
#include "game/apps/terminal/LabLore.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"

#include <algorithm>

COMPONENT_CLASS(RecordsApp) {}

namespace {
constexpr int SecondsSinceInput = 872; // when the world begins

// Each text has three columns: "Shell|40 t|Ceramics".
const char* const Manifest[] = {
    "Rec_Manifest_Shell",        "Rec_Manifest_Membrane", "Rec_Manifest_Tissue",    "Rec_Manifest_TissueFeed",
    "Rec_Manifest_PrimeTissue",  "Rec_Manifest_Plating",  "Rec_Manifest_Hatchite",  "Rec_Manifest_Calcite",
    "Rec_Manifest_Nodule",       "Rec_Manifest_Blight",   "Rec_Manifest_Chalazite", "Rec_Manifest_Parasite",
    "Rec_Manifest_Bone",         "Rec_Manifest_Gold",     "Rec_Manifest_Egg",       "Rec_Manifest_Unknown",
    "Rec_Manifest_Unregistered", "Rec_Manifest_Effects",  "Rec_Manifest_Personnel", "Rec_Manifest_Specimen"};
}

std::string RecordsApp::SubHeader() const {
    return L("Rec_LastInput", {TerminalText::Clock(SecondsSinceInput + int(Time::SinceScene()))});
}

int RecordsApp::RowCount(int tab) const {
    return tab == 0 ? int(OlderCrew::All().size()) + 2 : int(std::size(Manifest));
}

std::string RecordsApp::ListHeader(int tab) const {
    if (tab == 0)
        return TerminalText::Columns(
            {{L("Rec_Col_Team"), 10}, {L("Rec_Col_Status"), Inner() - 26}, {L("Rec_Col_Specimen"), 16}});
    return TerminalText::Columns(
        {{L("Rec_Col_Item"), 26}, {L("Rec_Col_Qty"), 12}, {L("Rec_Col_Dest"), Inner() - 38}});
}

std::string RecordsApp::ListRow(int tab, int row) const {
    if (tab == 0) {
        Crew crew = GetCrew(row);
        return TerminalText::Columns({{crew.team, 10}, {crew.status, Inner() - 26}, {crew.specimen, 16}});
    }
    std::string text = L(Manifest[row]), cells[3];
    size_t cell = 0;
    for (char c : text)
        if (c != '|')
            cells[cell] += c;
        else if (++cell == 3)
            break;
    return TerminalText::Columns({{cells[0], 26}, {cells[1], 12}, {cells[2], Inner() - 38}});
}

RecordsApp::Crew RecordsApp::GetCrew(int row) const {
    if (row == 0)
        return {LabLore::Team(LabLore::CurrentTeam), L("Rec_Status_Active", {CurrentDay()}),
                L(SpecimenKey())};
    std::string packaged = L("Rec_Specimen_Packaged");
    if (row == 1)
        return {LabLore::Team(LabLore::PreviousTeam), L("Rec_Status_Unaccounted", {3, 4, 1}), packaged};
    const OlderCrew& crew = OlderCrew::All()[size_t(row - 2)];
    const char* status = crew.remembered.status ? crew.remembered.status : "Rec_Status_Disposed";
    return {LabLore::Team(crew.team), L(status, {crew.size, crew.size}) + (crew.remembered.note ? " *" : ""),
            packaged};
}

// A crew's page

void RecordsApp::DrawDetail(int, int row) {
    const OlderCrew* older = row > 1 ? &OlderCrew::All()[size_t(row - 2)] : nullptr;
    const OlderCrew::Note remembered = older ? older->remembered : OlderCrew::Note();
    Crew crew = GetCrew(row);
    auto add = [&](const std::string& text) { _rows.push_back(Row(text)); };
    auto addPerson = [&](const std::string& name, const char* state) {
        add(TerminalText::Columns({{"  " + name, Inner() - 16}, {L(state), 16}}));
    };
    auto person = [&](const char* key, int number) { return L(key, {FormatValue(number, "D2")}); };

    add(L("Rec_Detail_Team", {crew.team}));
    add(L("Rec_Detail_Facility", {LabLore::Facility}));
    add("");
    add(L("Rec_Detail_Personnel"));
    int number = 0;
    if (row == 0) {
        for (const PlayerController* player : GameManager::GetAllPlayerControllers()) {
            ++number;
            addPerson(player->steamName->empty() ? person("Rec_Detail_Person", number)
                                                 : UpperCase(player->steamName.Get()),
                      "Rec_Person_Active");
        }
    } else {
        const char* name = remembered.person ? remembered.person : "Rec_Detail_Person";
        const char* state = remembered.personState ? remembered.personState : "Rec_Person_Disposed";
        while (++number <= (older ? older->size : 4))
            addPerson(person(name, number),
                      row == 1 && number == LabLore::UnaccountedEmployee ? "Rec_Person_Unaccounted" : state);
    }
    add("");
    add(L("Rec_Detail_Specimen", {crew.specimen}));

    std::vector<const char*> texts;
    if (row == 1) texts = {"Rec_Detail_Annotation", "Rec_Detail_Remedial"};
    if (remembered.note) texts = {remembered.note};
    if (!texts.empty()) add("");
    for (const char* text : texts)
        for (const std::string& line : TerminalText::Wrap(L(text), Inner())) add(line);
}
