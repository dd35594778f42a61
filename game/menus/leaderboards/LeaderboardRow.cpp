/*
 * Writes one entry into the texts of a row and remembers whose it is, so that LeaderboardPanel can
 * find the row again when a name arrives late.
 */
#include "game/menus/leaderboards/LeaderboardRow.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/words/ShownName.h"

COMPONENT_CLASS(LeaderboardRow) { PRIVATE_FIELDS(rank, name, value, youHighlight); }

void LeaderboardRow::Awake() {
    if (!_rank || !_name || !_value)
        return LogError("[LeaderboardRow] '{}' is missing Rank, Name or Value text", gameObject.name);
    _name->readsTags = false;
}

void LeaderboardRow::Set(uint64_t steamId, const std::string& rank, const std::string& name,
                         const std::string& value, bool you) {
    _steamId = steamId;
    if (_rank) _rank->text = rank;
    // Goes through SetName so that early and late names get the same treatment by ShownName.
    SetName(name);
    if (_value) _value->text = value;
    if (_youHighlight) _youHighlight->SetActive(you);
}

void LeaderboardRow::SetName(const std::string& name) const {
    if (_name) _name->text = ShownName(name);
}
